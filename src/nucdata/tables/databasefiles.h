#pragma once

#include <string>

// Why a file that the user has chosen cannot take the place of the one in use; "" when it can. Nothing changes.
std::string FindMassFileFault(const std::string& path);
std::string FindIsomerDatabaseFault(const std::string& path);
