#pragma once

#include <optional>
#include <string>
#include <vector>

class Radiation;

// Nuclei that are implanted, and their files (".radlist"): Z, N and the rate in each line; a line that begins with "!"
// or ";" is a comment, and so is what follows the rate.

struct ImplantedIsotope {
    int Z, N;
    double rate_pps;
};
using ImplantList = std::vector<ImplantedIsotope>;

double GetTotalRate(const ImplantList& list);

// Takes out those whose decay the network cannot follow, and returns them.
ImplantList RemoveOutsiders(ImplantList& list, const Radiation& network);
std::string TellOutsiders(const ImplantList& outsiders);    // "" for none

// Lines that make no sense are passed over, and told where numbers are readable only in part. Nothing when the file cannot be
// read.
std::optional<ImplantList> ReadImplantedIsotopeList(const std::string& path, std::string* leftOut = nullptr);
bool WriteImplantedIsotopeList(const std::string& path, const ImplantList& list);
