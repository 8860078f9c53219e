#pragma once

#include <string>

struct FoilSetup;

// ".foil" files. Reading returns "" or why the file is refused; then nothing changes.
std::string ReadFoilFile(const std::string& path, FoilSetup& setup);
bool WriteFoilFile(const std::string& path, FoilSetup setup);
