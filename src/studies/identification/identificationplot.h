#pragma once

// Identification plots: where each calculated nucleus falls in two measured quantities, as an ellipse of one sigma.
//
//     const DetectorTable table = DetectorTable::FromOptions(kind);
//     if (!table.FindFault()) made = TGraph2(table, CalculatedNuclei().nuclei, monitor);

#include "plotdata/plot.h"
#include "studies/identification/detectortable.h"
#include "transport/calculatednucleus.h"

#include <span>

struct RunMonitor;

// What a plot keeps for its cloud. The blocks of the table may be looked at only while IsCurrent().
struct IdentifiedNuclei {
    bool IsCurrent() const;    // the set-up is the one that the plot was made for

    DetectorTable table;
    std::vector<Ccalc> nuclei;    // peak i is nucleus i mod their number, in period i div their number of the RF
    std::string xTitle;           // tells whether the user has swapped the axes
    unsigned revision = 0;
    // From the plot options, which can change without a new revision; the texts of the plot name them.
    const BLOCK* yieldGate = nullptr;
    int acquisitionStart = 0;
};

struct IdentificationPlot {
    Plot plot;
    IdentifiedNuclei contents;
};

// Of those nuclei that the plot options show. Nothing when it was stopped.
std::optional<IdentificationPlot> TGraph2(const DetectorTable& table, std::span<const Ccalc> nuclei,
                                          RunMonitor& monitor);
