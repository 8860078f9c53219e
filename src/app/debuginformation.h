#pragma once

#include <string>
#include <vector>

// How the ions of the last calculation were spread behind each block in use: a table of lines, in MeV/c and mm.
std::vector<std::string> MakeDebugInformation();
