#pragma once

#include "platform/options.h"
#include "platform/paths.h"
#include "programfiles.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

// A fresh program for every test: default options, the package files of the build, an empty user directory that is
// removed afterwards.
//
//     using Masses = TestExperiment;
//     TEST_F(Masses, OfTheProton) { ... }
class TestExperiment : public ::testing::Test {
protected:
    TestExperiment()
    {
        folder = (std::filesystem::temp_directory_path() / "kova-test-XXXXXX").string();
        if (mkdtemp(folder.data()) == nullptr) std::abort();
        Settings() = {};
        Paths() = {};
        SetDirectories(Paths(), ProgramFolder(), folder + "/");
        for (const char* name : {"bin", "calibrations", "config", "CrossSections", "degrader", "files", "options", "results",
                                 "spectra"}) {
            std::filesystem::create_directory(Paths().userDir + name);
        }
    }

    ~TestExperiment() override
    {
        std::error_code error;
        std::filesystem::remove_all(folder, error);
    }

    std::string folder;    // of the user, without its final slash
};
