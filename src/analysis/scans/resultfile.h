#pragma once

#include <string>

// Result files lie in the user's folder "results" unless their name says otherwise. They are written when the work is
// done, so an earlier one is never lost to a run that fails.

class User;

std::string ResultPath(const std::string& name);
// With a named document the name becomes that of the document with this ending.
void NameAfterDocument(std::string& name, const std::string& document, const char* ending);
// False: cancelled. A name inside the folder is kept relative to it.
bool BrowseResultFile(User& user, const char* filter, std::string& name);

bool CanCreateFile(const std::string& path);    // asked before a long run; nothing changes
// Both tell the user when they return false.
bool CheckResultFile(User& user, const std::string& name, const char* caption);
bool WriteResultFile(User& user, const std::string& name, const std::string& text, const char* caption);
