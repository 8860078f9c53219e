#pragma once

#include <string>
#include <vector>

struct DocumentSection;

// The set-up in words, to see whether it has changed: an edit that was taken back leaves the same ones. What documents keep
// for plots and single rays is no part of it.
struct SetupText {
    std::string rates;    // all that calculated rates rest on
    std::string notes;    // names, calibrations, what the optics shall be fitted to

    bool operator==(const SetupText&) const = default;
};
SetupText DescribeSetup();

// Of what the rates in a document rest on: its keys as they stand there, and the tables in use that came from files which it names.
// The present set-up must be that document, just written or just read.
std::string SumOfSetup(const std::vector<DocumentSection>& document);
