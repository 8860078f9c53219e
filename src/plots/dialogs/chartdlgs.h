#pragma once

#include "plotdata/identtext.h"
#include "ui/dialog.h"

// The texts in the cells of a chart, their borders and the lines over them.
class TIdentDlg : public Dialog {
public:
    enum {
        MakeDefault = 10519, ShowDimension = 15311, LabelSettings, ValueSettings, LabelDescription, ValueDescription,
        AllInSeconds = 15321, SecondAsSec = 15326, ProjectileLines = 15350, CellBorders, Grids, BorderColour
    };
    TIdentDlg(Host host, IdentTextOptions& options);
    static std::string DescribeStyle(const TextStyle& style);

private:
    void Describe();

    IdentTextOptions edited;
};

// One of the two lines in a cell.
class TIdentOptionDlg : public Dialog {
public:
    enum { ShowAlways = 15301, BlackColour = 15321, Italic = 15330, Bold, Underline, Height = 15340, Width, Shift };
    TIdentOptionDlg(Host host, TextStyle& style, const std::string& caption);
};

// The known nuclei behind the cells; their colour belongs to the whole program.
class TTableOfNuclidesOptDlg : public Dialog {
public:
    enum { Swatch = 11350, UseBackground };
    TTableOfNuclidesOptDlg(Host host, bool& shown);
};
