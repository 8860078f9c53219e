#pragma once

#include "plotdata/chains/chainplot.h"

// Masses, what follows from them, and half-lives, along chains and over the chart of nuclides: from one table or model,
// from all of them, or as the difference of two.

// What "Choose a Plot Type" asks for such a plot.
struct DataPlotChoice {
    PlotTypeChoice choice;
    PlotTypeRange range;
    DataSetChoice sets;
};

// For any quantity with several sources, each a quantity of the plot given: picks the one, all or the difference that
// the user chose, applies his filter of decay modes and writes the lines of text. Values from the cap on mean "stable".
Plot MakeDataSetPlot(ChainPlot allSets, const DataSetChoice& sets, double cap = HUGE_VAL);

Plot MakePropertyPlot(int property, const DataPlotChoice& chosen);    // Property::S1n and so on
Plot MakeHalfLifePlot(const DataPlotChoice& chosen);
Plot MakeAlphaHalfLifePlot(const DataPlotChoice& chosen);
Plot MakeFissionHalfLifePlot(const DataPlotChoice& chosen);
Plot MakeFissionBarrierPlot(const DataPlotChoice& chosen);    // of nuclei that don't turn; with the factor of the options

ChainPlot DescribeHalfLives(const DataPlotChoice& chosen);    // with all sources of the chosen list

// "Database:  AME2012 (database) + LDM2", "Calculation: 0 - Liquid Drop Model (regular)"
std::string GetMassSourceText();
