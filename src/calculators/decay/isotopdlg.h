#pragma once

#include "calculators/decay/isotopemapdialog.h"

// "Isotopes": what the chart of nuclides knows of a nucleus, and how it shows the isotopes. "Quit" takes back the
// options, but neither the colours nor what was written into the maps.
class TIsotopDlg : public IsotopeMapDialog {
public:
    enum {
        AtomicMass = 2667, ShowUnbound, ShowUnknown, MassSource, DecayText, TransformUnknown, SearchBound,
        UnboundThreshold, IncludeEmitters, Discovered = 2678, SeeHistory, ShowDiscovery, Extended, Branching = 7199,
        ColourMode = 9190, BackgroundColour = 9192, ElementColour, RateColour, MakeDefault = 10519
    };
    explicit TIsotopDlg(Host host);

protected:
    TIsotopDlg(Host host, const std::string& title);    // for another layout

    void Open(QList<Row> rows, QDialogButtonBox::StandardButtons more = {});
    QList<Row> MassRows();
    QWidget* ShowOptionsBox();
    QCheckBox* ChartOption(int id, const char* text, int& option);
    QWidget* ThresholdCell();
    void OnNucleusValid() override;

private:
    QWidget* DiscoveryBox();
    QWidget* UnknownBox();
    QWidget* ColourBox();
    void RefreshChart();
    void ShowModeColours();
    void CmSearch();
    void CmDiscoveryFlag();
    template <class D> void GoOnWith();
};
