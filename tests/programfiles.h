#pragma once

#include <string>

// Where tests and timings find files; both end with a slash.
std::string ProgramFolder();    // the program of this build with all that it ships
std::string SourceFolder();     // the top of the repository
