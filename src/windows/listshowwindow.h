#pragma once

#include "ui/commands.h"

#include <QWidget>
#include <functional>
#include <string>
#include <vector>

class QTextEdit;
class QVBoxLayout;

// How a line begins says how it looks; the markers are not shown.
enum class Markers {
    Two,    // "_" bold, "-" underlined; then "+" light red, "_" light blue, "-" green
    One     // "_" bold light blue, "+" bold green; the first two rows are titles
};

struct LineStyle {
    bool bold = false, underlined = false;
    enum Colour { Text, Red, Blue, Green } colour = Text;
};

// Style of row i of all lines.
LineStyle StyleOfLine(const std::vector<std::string>& lines, size_t i, Markers markers);

// A window of its own with coloured lines and a column of buttons. Esc or a right click closes it.
class TListShowWindow : public QWidget {
public:
    enum { Print = 12043, FileSave = 14321 };

    TListShowWindow(Host host, const std::string& title, Markers markers = Markers::Two);

    bool AddLine(const std::string& line);    // an empty text is ignored
    const std::vector<std::string>& GetLines() const { return lines; }
    void UpdateMetrics();                     // shows the lines; after the last one was added

    void CmPrint();
    void CmFileSave();

protected:
    void AddButton(int id, const std::string& text, std::function<void()> act);
    void keyPressEvent(QKeyEvent*) override;
    bool eventFilter(QObject*, QEvent*) override;

    User& user;
    Commands& commands;

private:
    Markers markers;
    std::vector<std::string> lines;
    QTextEdit* page;
    QVBoxLayout* column;
};
