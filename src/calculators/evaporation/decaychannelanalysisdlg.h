#pragma once

#include "calculators/evaporation/resultplots.h"
#include "ui/dialog.h"

// Which cross section of which channel shall be mapped. Accepted: plot.
class TDecayChannelAnalysisDlg : public Dialog {
public:
    enum {
        FirstChannel = 13310,
        FirstValue = 13330,
        FirstMode = 13340,
        FirstDenominator = 13350,
        RatioBox = 13360,
        ModeText
    };
    TDecayChannelAnalysisDlg(Host host, DecayChannelSelection& selection);

private:
    QList<Row> LiveChoice(int first, const std::vector<const char*>& texts, int& field);
    void UpdateControls();

    DecayChannelSelection selection;
};

DecayChannelSelection& LastDecayChannelSelection();    // of this document

extern const std::vector<const char*> EvaporationChannelLabels;    // "1n" to "Break-up"
