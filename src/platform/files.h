#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// File names and whole files. Stored names may separate directories with "\" or "/".

// Takes the directory and its separator off the front of the path; returns the number of characters removed, -1 when
// the path does not lie there. Paths with a drive letter compare without regard to case, as their file systems do.
int MakeRelativePath(std::string& path, const std::string& directory);
// Puts the directory in front of a relative path and drops a line feed; returns the position of that or -1.
int MakeAbsolutePath(std::string& path, const std::string& directory);
// The same as a value, for one look at a stored name.
std::string AbsolutePath(std::string path, const std::string& directory);
std::string RelativePath(std::string path, const std::string& directory);

bool RemoveExtension(std::string& path);                       // true when there was one
std::string ExtractFileName(const std::string& path, bool keepExtension = false);
std::string ExtractExtension(const std::string& path);         // behind the last point; all of a name without one
void StoreFileDirectory(const std::string& path);              // Paths().lastFileDir

// The whole file; nothing when it cannot be read or has more bytes. No file of this program is as long as a gigabyte.
std::optional<std::string> ReadWholeFile(const std::string& path, std::uintmax_t longest = 1 << 30);
// The same as UTF-8: bytes that are no UTF-8 are taken as Windows-1252, as older versions wrote.
std::optional<std::string> ReadTextFile(const std::string& path, std::uintmax_t longest = 1 << 30);
// Written beside the old file and renamed over it: an interrupted save leaves the old one. False: nothing changed.
bool WriteWholeFile(const std::string& path, std::string_view content);
// Where it is written first. Another program, also on another machine, may be saving the same file: each has its own.
std::string TemporaryNameOf(const std::string& path);
// Opens that for writing; -1, and errno, when it cannot be done. It is always a new file: in a folder of several users
// somebody may have put a link to another file under the name.
int OpenTemporary(const std::string& path, int rights = 0666);
// For the user, right after a write that failed: "Cannot write a.kpp: No space left on device".
std::string TellWriteFailure(const std::string& path);
