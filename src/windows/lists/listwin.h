#pragma once

#include "windows/lists/listbase.h"

// Lines of text: a report that was just written, or a list that grows line by line. "$" and "~" in a line raise and lower
// what follows.
//
//     ShowTextFile(host, path);
//     auto* list = new TListWin(host, "Yields");      // is shown at once and stays until the user closes it
//     list->AddLine("...");
class TListWin : public TListBaseWin {
public:
    enum { Print = 12038 };
    static constexpr int MostLines = 32000, LongestLine = 1023;    // of a file; what is longer becomes several lines

    TListWin(Host host, const std::string& title);

    bool ReadFile(const std::string& path);             // false: cannot be read, and the list is empty
    bool AddLine(const std::string& line);
    void Clear();

private:
    std::string GetPlainText(const std::string& line) const override;
};

// Opens the window for a file; its name is the title.
TListWin* ShowTextFile(Host host, const std::string& path);
TListWin* ShowLines(Host host, const std::string& title, const std::vector<std::string>& lines);

// Each tab becomes blanks up to the next column that is a multiple of ten.
std::string ExpandTabs(const std::string& line);
