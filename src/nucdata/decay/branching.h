#pragma once

#include <string>
#include <vector>

class Celement;
class s_me_table;

// Nuclei that decay in two ways, and the share of the first. The table is BranchingRatios() of mass.h.

// By the code of the map of isotopes, eight characters each; the second is null for a single branch.
struct BranchNames {
    const char *first, *second = nullptr;
};
BranchNames GetBranchNames(int code);

double GetFirstBranch(const Celement& nucleus);    // 0 to 1; a half for a nucleus that is not in the table

// The user's own table, otherwise the one that came with the program.
s_me_table ReadBranchingRatios();
// Into the table and the user's file. The text says why that failed, "" for success; both are then as they were.
std::string SaveFirstBranch(const Celement& nucleus, double share);

// All isotopes of an element with their branches, half-lives and abundances.
std::vector<std::string> MakeZWallet(int Z);
