#pragma once

#include "beamline/optics/lineoptics.h"
#include "experiment/document.h"
#include "experiment/experimentstate.h"
#include "programfiles.h"
#include "scripteduser.h"
#include "transport/transmission.h"

#include <gtest/gtest.h>

// A document becomes the experiment, with its optics calculated.
inline void OpenSetup(const std::string& path)
{
    CreateDefaultSetup();
    ScriptedUser user;
    const std::optional<DocumentFile> file = OpenDocument(path);
    ASSERT_TRUE(file) << path;
    ASSERT_EQ(ReadDocumentFile(user, *file, FilePart::Document), 0);
    EXPECT_EQ(user.heard, std::vector<std::string>());
    RecalculateOptics();
}

inline void OpenExample(const std::string& name = "ca48_wedge.kpp") { OpenSetup(SourceFolder() + "examples/" + name); }

// Of the setting fragment at the end of the line, pps; calculated anew and not added to the calculated nuclei.
inline double FreshRate()
{
    Ccalc record(SettingFragment());
    TransmitNucleus(record, {.store = true});
    return record.Get(ColRate);
}
