#pragma once

#include "calculators/decay/isotopdlg.h"
#include "nucdata/decay/decayanalysis.h"

// The decay analysis of one nucleus, and the search for those that the map of isotopes lists otherwise.
class TIsotopExDlg : public TIsotopDlg {
public:
    enum {
        FissionDialog = 9119, AlphaDialog, ProtonDialog, NuclideInfo, NuclideData, ElementData, NuclideTable,
        NextConflict, PreviousConflict, Conflict = 9129, StableThreshold, BranchRatio,
        FissionClosed = 9170, FissionOpen, Predicted = 9181, About = 9195,
        QBetaMinus = 16686, QBetaPlus, S2n, S2p, QAlpha, S1n, S1p,
        Measured = 18120, BetaHalfLife, AlphaHalfLife, ProtonHalfLife, FissionHalfLife
    };
    explicit TIsotopExDlg(Host host);

private:
    QWidget* HalfLifeBox();
    QWidget* EnergyBox();
    QWidget* ConflictBox();
    QWidget* LinkBox();
    QWidget* LimitCell(int id, const char* format, double& option, double lowest, double highest);
    template <class D> QWidget* CalculatorButton(int id, const char* text);
    QLayout* ChannelMarkers(int first);    // closed, open, unbound
    void ShowChannel(int firstMarker, ChannelState state);
    void ShowHalfLives(const DecayAnalysis& analysis);
    void OnNucleusValid() override;
    void FindConflict(SearchDirection direction);
};
