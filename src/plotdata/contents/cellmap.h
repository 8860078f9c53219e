#pragma once

#include "plotdata/colourscale.h"
#include "plotdata/identtext.h"

#include <optional>
#include <string>
#include <vector>

class Celement;

struct MapCell {
    double x, halfWidth, y, halfHeight, value;
    double extra = 0;          // a percentage, say a branching ratio; shown with the cell labels
    std::string label = {};    // up to 18 characters, in place of the value; shown with the cell labels
};

// A class of nuclei, say a decay mode or a decade of discovery.
struct color35_class {
    std::string name;
    Colour colour = PlotColour::White;
};
// The list of a map of isotopes (".isolist"): a name in double quotes and a colour in each line. Empty without a file.
std::vector<color35_class> ReadChartClasses(const std::string& path);

struct MapRegion {
    double x, y, radius;
};

// Charts of nuclides, and scans over two parameters.
class CellMap {
public:
    CellMap() = default;
    // Leaves out NoValue. The colour levels span the values; they are linear also when those lie between 1 and 25.
    CellMap(std::vector<MapCell> cells, Scale colours);

    // What the axes are (Axis::Z ...): the cells get the names of their nuclei.
    void SetNuclideAxes(int xKind, int yKind) { xAxisKind = xKind, yAxisKind = yKind; }
    bool FindNucleus(const MapCell& cell, Celement& nucleus) const;    // false: the cell is none
    // All known nuclei behind the cells. It also sets the axes, and gives the window the tool for this background.
    void BuildNuclideCells(int xKind, int yKind);
    // Colours by class, not by value: the code of the nucleus in ChosenIsotopes(), from 1. After SetNuclideAxes.
    void SetClasses(std::vector<color35_class> list);
    int AddRegion(double x, double y, double radius);    // a sixth replaces the fifth; returns how many there are

    void ToggleChartColouring() { sizedCells = !sizedCells; }
    void SetShowCellLabels(bool on) { showCellLabels = on; }
    void ToggleColour() { colours.colour = !colours.colour; }
    void ToggleLogScale(PlotAxes&) { colours.ToggleLog(); }
    void SwapAxes();

    template <class F> void ForEachBin(F&& f) const    // f(x, y, content)
    {
        for (const MapCell& cell : cells) f(cell.x, cell.y, cell.value);
    }

    std::vector<MapCell> cells;
    ColourScale colours;
    bool byClass = false;
    std::vector<color35_class> classes;
    std::vector<int> cellClasses;             // place in the list, one for each cell
    int xAxisKind = -1, yAxisKind = -1;       // -1: no chart of nuclides
    std::vector<MapCell> knownNuclei;
    bool showKnownNuclei = true;
    std::vector<MapRegion> regions;
    bool sizedCells = false;                  // the size of a cell grows with its level
    bool showCellLabels = false;              // values are half-lives; labels and percentages take their place
    std::optional<IdentTextOptions> texts;    // none: the window takes the user's default
};
