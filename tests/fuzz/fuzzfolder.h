#pragma once

// Each fuzzer includes this once: it gets a user directory of its own.

#include "platform/files.h"
#include "platform/paths.h"
#include "programfiles.h"

#include <cstdlib>
#include <filesystem>

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    std::string folder = (std::filesystem::temp_directory_path() / "kova-fuzz-XXXXXX").string();
    if (mkdtemp(folder.data()) == nullptr) std::abort();
    SetDirectories(Paths(), ProgramFolder(), folder + "/");
    return 0;
}

// For the readers that take a path.
inline std::string WriteSample(const std::string& text)
{
    const std::string path = Paths().userDir + "a.dat";
    if (!WriteWholeFile(path, text)) std::abort();
    return path;
}
