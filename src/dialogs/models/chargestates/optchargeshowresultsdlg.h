#pragma once

#include "nucdata/reglage.h"
#include "ui/dialog.h"

class QTimer;

// The best combination of charge states beside the one that is set, after the optimum target was found. Left alone, it
// accepts the best one after some seconds and asks for another calculation. Accepting tunes the line.
//
//     TOptChargeShowResultsDlg dialog(host, current, best, rate_pps, thickness_mgcm2, batch);
//     dialog.exec();
//     if (dialog.GetOutcome() == TOptChargeShowResultsDlg::Outcome::Repeat) ...
class TOptChargeShowResultsDlg : public Dialog {
public:
    enum {
        CurrentList = 5692,
        CurrentCharges = 7161,
        BestCharges = 7162,
        BestList = 7164,
        Reaction = 7700,
        Fragment = 7701,
        Thickness = 7702,
        Rate = 7703,
        AcceptAndRepeat = 7710,
        Accept = 7711
    };
    enum class Outcome { Nothing = 0, Accepted = 1, Repeat = 2 };

    // Accepting makes the current combination the best one. Unattended it waits for nobody and asks nothing.
    TOptChargeShowResultsDlg(Host host, Creglage& current, const Creglage& best, double rate_pps,
                             double thickness_mgcm2, bool unattended = false);
    Outcome GetOutcome() const { return outcome; }
    void accept() override;    // and repeat

private:
    void ShowCombinations();
    void CmAccept();

    Creglage& current;
    const Creglage best;
    const bool unattended;
    Outcome outcome = Outcome::Nothing;
    QTimer* timer;
};
