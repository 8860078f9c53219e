#pragma once

#include "evaporation/abrasionablation.h"
#include "evaporation/initialsetstatistics.h"
#include "evaporation/prefragmentscan.h"
#include "plotdata/plot.h"

// The plots of the evaporation calculator.

// What all of them say about the run: the nucleus in the crossing of the markers, and the three lines of text.
struct EvaporationCaption {
    EvaporationCaption(const AblationTask& task, const InitialSetStatistics& statistics);

    Celement initial;
    std::string lines[3];
};

// One quantity over all nuclei of a run.
enum class EvaporationMap { Residues, Temperature, FissionExcitation, Fission, Breakup };
Plot MakeEvaporationMap(EvaporationMap map, const ManagementAbrationAblation& run, const EvaporationCaption& caption);

// One cross section of one channel, as it is or divided by a total.
struct DecayChannelSelection {
    enum Value { Parent, Residue, Evaporated, TotalEvaporated };
    enum Denominator { OfParent, Incoming, Residues, Outgoing };
    int channel = DecayChannel::Neutron;    // up to DecayChannel::Initial
    int value = Residue;
    int ratio = 0;
    int denominator = OfParent;

    double GetValue(const AbraAbla& nucleus) const;    // NoValue for a ratio to nothing
    std::string GetText() const;                       // "Current mode:  1n  ->    [ S residue ]"
};
extern const std::vector<const char*> ChannelValueNames, ChannelDenominatorNames;
Plot MakeDecayChannelMap(const DecayChannelSelection& selection, const ManagementAbrationAblation& run,
                         const EvaporationCaption& caption);

// Four panes for the nucleus whose spectra the run has kept; nothing when it never reached it.
std::optional<Plot> MakeExcitationDistributionPlot(const ManagementAbrationAblation& run,
                                                   const EvaporationCaption& caption);

Plot MakePrefragmentPlot(const PrefragmentScan& scan, const Celement& fragment, const EvaporationCaption& caption);
std::vector<std::string> MakePrefragmentLog(const PrefragmentScan& scan, const Plot& plot);
