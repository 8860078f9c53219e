#pragma once

#include "windows/lists/listbase.h"

// How a line begins says how it looks; the markers are not shown, though they are saved and printed.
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

// A report in colours. A right click closes it, too.
//
//     auto* list = new TListShowWindow(host, "Fusion Details");
//     list->AddLine("__Settings");
//     list->UpdateMetrics();
//     list->show();
class TListShowWindow : public TListBaseWin {
public:
    enum { Print = 12043 };

    // With one marker a derived window adds all buttons itself.
    TListShowWindow(Host host, const std::string& title, Markers markers = Markers::Two);
    void UpdateMetrics();    // shows the lines; after the last one was added

private:
    void contextMenuEvent(QContextMenuEvent*) override { close(); }

    Markers markers;
};
