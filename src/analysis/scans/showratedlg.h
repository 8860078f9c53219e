#pragma once

#include "beamline/lastchoice.h"
#include "studies/scans/ratestatistics.h"
#include "windows/choosers/cnsdlg.h"

// Rate, losses and distributions of one nucleus, block by block. Modeless; it follows the set-up.

// The base edits a nucleus of its caller; this dialog has no caller who waits.
struct OwnFragment {
    Creglage start;
};

class TShowRateDlg : private OwnFragment, public TCN2Dlg {
public:
    enum {
        Block = 693, Reaction = 5695, PreviousBlock = 23250, NextBlock = 23251,
        IntoYAngle = 23200, IntoCharge = 23201, IntoUnstopped = 23202, IntoUnreacted = 23203, IntoXAngle = 23204,
        IntoYSpace = 23205, IntoXSpace = 23206, IntoTotal = 23207, LostChargeStates = 23208, Lost = 23209,
        AfterCharge = 23210, AfterUnstopped = 23211, AfterUnreacted = 23212, AfterAngle = 23213, AfterSpace = 23214,
        AfterTotal = 23215, RateChargeStates = 23216, Rate = 23217, AfterSecondary = 23218, IntoSecondary = 23219,
        RateReactions = 23242, LostReactions = 23243, ShareReactions = 23730, ShareChargeStates = 23731, Share = 23732,
        Quantity = 23700, Mean = 23701, Peak = 23702, Fwhm = 23703, Sigma = 23704, Unit = 23705,
        LossMean = 23708, LossPeak = 23709, LossFwhm = 23710, LossSigma = 23711, PlotLoss = 23715, LossFrame = 23720, RatesFrame = 23721
    };
    static inline LastChoice<int> quantity;
    TShowRateDlg(Host host, const Creglage& nucleus);

private:
    void OnNucleusValid() override;
    void OnOtherReaction(int mechanism) override { Choose(Reaction, ownReaction = mechanism); }
    void FollowSetup();
    bool HoldStatistics();    // for the set-up as it is
    void ShowStatistics();
    void ShowFactors(const RateStatistics::AtBlock& at);
    void ShowSpread(int mean, const std::optional<SpreadSummary>& spread, const char* otherwise);
    void StepBlock(int step);

    std::optional<RateStatistics> statistics;
    unsigned revision = 0;    // of the set-up for which they hold
    unsigned document = DocumentNumber();
    int ownReaction;          // of the nucleus, when it was last looked at
};
