#pragma once

#include "experiment/document.h"

#include <string>

// The document as it would be saved now, without its head, which holds the date. Whoever only tries something out
// leaves it the same:
//
//     const std::string before = SavedText();
//     ...
//     EXPECT_EQ(SavedText(), before);
inline std::string SavedText(FilePart part = FilePart::Document)
{
    const std::string text = MakeDocumentText(part);
    return text.substr(text.find("\r\n["));
}
