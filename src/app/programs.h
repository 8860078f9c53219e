#pragma once

#include <string>

class User;

// Other programs.

// Starts a program that stands in the program directory, with that as its working directory. Says so when it is missing.
bool StartProgram(User& user, const std::string& name, const std::string& parameter);
// Opens a file of the program directory with the program that belongs to it.
bool OpenWithItsProgram(User& user, const std::string& file);
