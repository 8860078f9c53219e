#pragma once

#include <string>

// The set-up in words, to see whether it has changed: an edit that was taken back leaves the same ones. What documents keep
// for plots and single rays is no part of it.
struct SetupText {
    std::string rates;    // all that calculated rates rest on
    std::string notes;    // names, calibrations, what the optics shall be fitted to

    bool operator==(const SetupText&) const = default;
};
SetupText DescribeSetup();
