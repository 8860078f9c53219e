#pragma once

#include "platform/files.h"
#include "testexperiment.h"

// Tests with files in the "bin" of the user.
class UserFiles : public TestExperiment {
protected:
    static std::string InUserBin(const std::string& name) { return Paths().userBinDir + "/" + name; }
    static std::string Content(const std::string& path) { return ReadWholeFile(path).value_or("(no file)"); }
};
