#pragma once

#include "dialogs/models/fission/regionrowsdlg.h"
#include "platform/options.h"

// The fissile nuclei that stand for the three regions of abrasion-fission, and the estimate that proposes them. All
// cells act at once. Cancel puts them back, and also what a file has replaced, but not what the dialogs of fission and
// evaporation have stored.
class TAbrasionFissionDlg : public ModelDialog<RegionRowsDlg> {
public:
    enum {
        Calculate = 3801, PlotButton,
        HintExcitation = 3803, HintCrossSection = 3810, HintNucleus = 4360,    // + the region, 3 electromagnetic
        Status = 3817, ZbCoefficient = 3820,
        Boundary = 3821, BoundaryEcho = 3824,    // + 0 low, 1 high
        CalculateUseAndPlot = 3831, HintSum = 3840, HintSumLabel = 3844,    // + 1 with electromagnetic fission
        HintSums = 3847, RestorePrevious = 3849, LoadSettings, FissileVelocity = 3852,
        UseAllHints = 4367, UseHint,    // + the region
        FissionProperties = 3385, PrefragmentExcitation = 4375, EvaporationSettingsButton = 16784
    };
    explicit TAbrasionFissionDlg(Host host);
    void accept() override;
    void reject() override;

private:
    QWidget* SettingsBox();
    QLayout* BoundaryBox();
    QLayout* HintBox();
    void ConnectRegion(int region);

    bool IsChanged() const override { return true; }
    void ShowAll();
    void UpdateRegionControls();
    void UpdateHints();
    void SettingsChanged(bool changed = true);
    bool CheckEstimateSettings();
    void UseHints(std::initializer_list<int> which);
    bool CmCalculate();
    void CmCalculateUseAllAndPlot();
    void CmPlot();
    void CmRestorePrevious();
    void CmLoadSettings();

    AF_FissileRegion& regions;
    const AF_FissileRegion regionsBefore;
    std::optional<std::pair<OptionRecord, EvaporationSettings>> beforeLoad;
    bool hintsCurrent = false;
};
