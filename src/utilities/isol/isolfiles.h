#pragma once

#include <string>

struct o_isol_catcher;

// ---- ".isol": the set-up of the catcher utility

// "" or why the file is refused; then nothing changes. The excitation file gets its name and is not read yet.
std::string ReadCatcherSettings(const std::string& path, o_isol_catcher& setup);
bool WriteCatcherSettings(const std::string& path, o_isol_catcher setup);

// ---- ".exfunc": a row for each point, with the energy (MeV/u) and the cross section (mb); "!" and ";" begin comments

// Reads the file that the set-up names and sorts it by energy. 1, or a negative code, and the set-up has no file; the fault tells the line.
int LoadExcitationFunction(o_isol_catcher& setup, std::string* fault = nullptr);
const char* GetExcitationErrorText(int code);
