#pragma once

// Any quantity of nuclei as a plot: a curve for each chain of the chart of nuclides, one curve of sums or means over the
// chains, or a map.
//
//     ChainPlot chains{.choice = choice, .range = range, .title = "Mass Excess", .valueTitle = "Mass Excess, MeV"};
//     chains.quantities = {{"table", [](const Celement& nucleus) { return nucleus.GetMassExcess(); }}};
//     Plot plot = MakeChainPlot(chains);

#include "nucdata/tables/isotopemap.h"
#include "plotdata/chains/plottype.h"
#include "plotdata/plot.h"

#include <functional>

struct NucleusValue {
    NucleusValue(double value = NoValue, double error = 0) : value(value), error(error) {}

    double value, error;
    double weight = 1;            // in a mean over a chain
    double abscissa = NoValue;    // on a curve, in place of the variable along the chain
    bool counts = true;           // false: a point of its curve, but no cell, and without a say in the limits
    double extra = NoValue;       // of its cell
    std::string label;
};

// One way to get the quantity: a model, a table, a file.
struct ChainQuantity {
    std::string name;    // in the legend where there are several, and for sums
    std::function<NucleusValue(const Celement&)> of;
    bool withErrors = false;
};

// From the smallest and largest value to the limits of their axis.
struct ValueMargins {
    double lowFactor = 1, highFactor = 1;
    double below = 0, above = 0;
    Headroom headroom = Headroom::Slight;
    bool notNegative = false;
};

struct ChainPlot {
    PlotTypeChoice choice;
    PlotTypeRange range;
    std::vector<ChainQuantity> quantities = {};    // a map shows the first

    // A chain reaches from its first to its last nucleus with a code above 0.
    std::function<int(const Celement&)> known = GetIsotopeCode;
    bool unboundToo = false;
    bool oneBeyond = false;    // curves go on for one point that does not count
    bool means = false;        // the kinds from Axis::MeanN on give weighted means of the values, not sums

    std::string title = {}, valueTitle = {}, unit = {};
    std::string abscissaTitle = {};    // of curves; "": the long name of their axis
    Scale scale = Scale::Linear;       // of values and colours
    Scale abscissaScale = Scale::Linear;
    ValueMargins margins = {};
    double rightMargin = 0.4;
    CurveMethod method = CurveMethod::Line;
    std::optional<Celement> marked = {};    // bands through this nucleus: the projectile, the compound nucleus
    bool background = true;                 // known nuclei behind the cells of a map
    std::string classList = {};             // an ".isolist" file: the cells take the colours of ChosenIsotopes()

    bool IsSummary() const { return choice.kind >= Axis::MeanN && !choice.twoDimensional; }
};

Plot MakeChainPlot(const ChainPlot& chains);    // with one pane; its three lines of text are the caller's

// Chain by chain, each with all quantities; for sums and means one curve for each quantity.
std::vector<Curve> MakeChainCurves(const ChainPlot& chains);

// Makes the pane a map of these cells, which are nuclei on two axes of the chart.
CellMap& SetNuclideMap(TMyPlot& pane, std::vector<MapCell> cells, int xKind, int yKind, Scale colours,
                       double margin = 0.4);

std::string GetChainsText(const PlotTypeChoice& choice, const PlotTypeRange& range);    // "Z=20", "Z=20-28 even"
