#pragma once

#include "ui/commands.h"

#include <QWidget>
#include <string>
#include <vector>

class QPlainTextEdit;
class QPushButton;

// A window of its own with lines of text that can be printed and saved. Esc closes it. "$" and "~" in a line raise and
// lower what follows.
//
//     ShowTextFile(host, path);
//     auto* list = new TListWin(host, "Yields");      // stays until the user closes it
//     list->AddLine("...");
class TListWin : public QWidget {
public:
    TListWin(Host host, const std::string& title);

    bool ReadFile(const std::string& path);             // false: cannot be opened, and the list is empty
    bool AddLine(const std::string& line);              // without its line feed; an empty text is ignored
    void Clear();
    const std::vector<std::string>& GetLines() const { return lines; }

    void CmPrint();
    void CmFileSave();

protected:
    void keyPressEvent(QKeyEvent*) override;
    virtual void ShowLine(const std::string& line);

    User& user;
    QPlainTextEdit* page;
    std::vector<QPushButton*> buttons;

private:
    std::vector<std::string> lines;
};

// Opens the window for a file that was just written; its name is the title.
TListWin* ShowTextFile(Host host, const std::string& path);

// Each tab becomes blanks up to the next column that is a multiple of ten.
std::string ExpandTabs(const std::string& line);
