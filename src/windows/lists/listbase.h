#pragma once

#include "ui/commands.h"

#include <QWidget>
#include <functional>
#include <map>
#include <string>
#include <vector>

class QPagedPaintDevice;
class QPlainTextEdit;
class QPushButton;
class QVBoxLayout;

// What both kinds of output windows are made of: a window of its own with lines of text that can be printed and saved,
// and a column of buttons beside them. Esc closes it.
class TListBaseWin : public QWidget {
public:
    enum { FileSave = 14321 };

    bool AddLine(const std::string& line);    // without its line feed; an empty text is ignored
    const std::vector<std::string>& GetLines() const { return lines; }
    QString GetPageText() const;              // as it is shown
    QPushButton* Button(int id) const { return buttons.at(id); }

    void CmPrint();
    void CmFileSave();

protected:
    TListBaseWin(Host host, const std::string& title);
    void AddButton(int id, const std::string& text, std::function<void()> act);
    void keyPressEvent(QKeyEvent*) override;
    virtual std::string GetPlainText(const std::string& line) const { return line; }    // for files and paper

    User& user;
    Commands& commands;
    std::vector<std::string> lines;
    QPlainTextEdit* page;

private:
    std::map<int, QPushButton*> buttons;
    QVBoxLayout* column;
};

// Lines on paper, as many on a page as fit, in a small fixed font that shrinks for wide tables. Other long lines wrap.
class TListPrintout {
public:
    explicit TListPrintout(const std::vector<std::string>& lines) : lines(lines) {}
    static int CountPages(int lineCount, int linesPerPage);
    void Print(QPagedPaintDevice& page, int from = 1, int to = 0) const;    // the last page 0: all from there

private:
    std::vector<std::string> Wrap(size_t columns) const;
    size_t GetTableWidth() const;    // in characters

    const std::vector<std::string>& lines;
};
