#pragma once

#include "platform/files.h"
#include "platform/paths.h"

#include <gtest/gtest.h>

#include <filesystem>

// A user directory with a "bin" of its own for each test, gone afterwards.
class UserFiles : public testing::Test {
protected:
    void SetUp() override { std::filesystem::create_directories(Paths().userBinDir); }
    void TearDown() override { std::filesystem::remove_all(Paths().userDir); }

    static std::string InUserBin(const std::string& name) { return Paths().userBinDir + "/" + name; }
    static std::string Content(const std::string& path) { return ReadWholeFile(path).value_or("(no file)"); }
};
