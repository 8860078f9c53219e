/*
 * Declares the dialog and the command that opens it. The methods share the two ion lists, the full
 * network these are filtered by, and the optional results, whose presence decides which outputs
 * can be opened.
 */
#pragma once

#include "reactions/residues/residuerun.h"
#include "windows/choosers/cnsdlg.h"

enum { OpenRadiationCalculator = 10703 };
void BindRadiationCalculator(Host host);

// What is implanted, for how long, and what is left of it later. It starts from a copy of the nucleus.
class TRadiationCalculatorDlg : public TCNSDlg {
public:
    // Entries without a value count on from the one before: DecayTime is 9092, so another entry
    // placed right after it would collide with TotalYield at 9093.
    enum {
        OneNucleus = 4873, FromFile, FromDetector,
        HalfLife = 4870, Rate = 9090, IrradiationTime, DecayTime,
        YieldAtIT = 4871, YieldAtFT = 9094, TotalYield = 9093, IsotopesAtIT = 4879, IsotopesAtFT = 4878,
        FileButton = 23027, Detectors = 23028, RefreshDetectors = 3026, FileCount = 23025, DetectorCount = 23026,
        RateGroup = 3040, TotalRate = 3042, LeftOut = 3046, ImplantNote = 3044, DecayNote = 3045, Elapsed = 3027,
        Sketch = 3071, EscapeNote = 3076, Calculate = 9095, OptionsButton = 4877,
        ResiduesPlot = 9096, ActivityPlot = 3034, FinalPlot = 9097, ResultsText = 3077
    };
    TRadiationCalculatorDlg(Host host, Celement& firstNucleus);
    void accept() override { Refresh(); }    // Enter closes nothing

    const std::optional<ResidueResults>& GetResults() const { return results; }

private:
    void ArrangeControls();
    void BindControls();
    void OnNucleusValid() override;
    void OnNucleusInvalid() override { Invalidate(); }

    void ReadList();
    void FillDetectorList();
    void CalcDetectorRates();
    void CmCalculate();
    void ShowResultsText();

    void Invalidate() { results.reset(), Refresh(); }
    void Refresh();
    void ShowSource();
    void ShowResults();

    Radiation fullNetwork;
    ImplantList fileIons, detectorIons;
    // Held only while they fit the source and the inputs; changed options alone leave them in
    // place.
    std::optional<ResidueResults> results;
    bool optionsChanged = false;    // since those results
    std::string elapsed;
};
