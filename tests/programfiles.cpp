#include "programfiles.h"

#include "platform/paths.h"

#include <filesystem>
#include <unistd.h>

std::string ProgramFolder() { return KOVA_PROGRAM_DIR "/"; }
std::string SourceFolder() { return KOVA_SOURCE_DIR "/"; }

// Every test program finds the files that come with the program, and a user directory of its own that does not exist
// until somebody needs it.
static const bool DirectoriesSet = [] {
    const std::filesystem::path user = std::filesystem::temp_directory_path() / ("kova-test-" + std::to_string(getpid()));
    SetDirectories(Paths(), ProgramFolder(), user.string() + "/");
    return true;
}();
