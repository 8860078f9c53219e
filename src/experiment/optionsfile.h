#pragma once

#include <string>

class User;

// The user's options (".kopt") and the settings of the application ("kovapp.ini"). What a file lacks takes its default,
// so a read always gives a complete set. Writers change only their own keys and return "" or what went wrong.

// False when the file cannot be read or is none of options; then nothing changes. The user is told of values that make no sense.
bool ReadOptionsFile(const std::string& name, User* user = nullptr);
// The options as the program starts with them, whatever was chosen since. What belongs to the windows stays.
void ReturnToUserOptions();

enum class Sections { Changed = 0, All = 1 };    // Changed: only what was made a default since the last write
std::string WriteOptionsFile(const std::string& name = "", Sections which = Sections::Changed);    // "": the current file

// The file in the user's directory. A missing one gives the defaults.
void ReadAppIni();
std::string WriteAppIni();
