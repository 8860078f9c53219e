#pragma once

#include <string>

// The user's own directory and the files that come with the program.

// Finds program and user directory, fills Paths() and copies files of the package that the user does not have yet.
// Returns their number, 0 when the user works in the program directory or has files of an older version, -1 when no
// user directory can be made: then the files of the program take its place, and the problem tells why.
int SetupUserDirectory(std::string* problem = nullptr);

// Copies the package files into the user directory; returns their number. Replace: files that differ are renewed, with a
// copy of the old one beside them ("name.bak"); "kovapp.ini" is never replaced.
enum class CopyMode { Missing, Replace };
int CopyPackageFiles(CopyMode mode, std::string* problem = nullptr);    // what went wrong first, if anything

std::string GetProgramDir();        // of the executable, with its final slash
std::string GetMyDocumentsDir();    // the user's documents, without it; "" when there are none
