#pragma once

#include "nucdata/compound.h"
#include "utilities/physical/blockcombo.h"
#include "windows/choosers/cnsdlg.h"

// "Goodies": what the line, as it is set, does to one fragment, estimated by a bundle of test rays. Modeless.
class TCalculDlg : public TCN2Dlg {
public:
    enum {
        After = 100, TofStart, TofStop, RangeButton, RangeMaterial, LossButton, LossMaterial, Into, Print,
        Energy = 120, EnergyWidth, Brho, EnergyStraggling, AngularStraggling, Velocity, Beta, Survival,
        RangeByMass, RangeByLength, Loss,
        LossInto, LossIntoWidth, EnergyStragglingInto, AngularStragglingInto, ReactionsInto,
        Tof, TofWidth, Length
    };
    explicit TCalculDlg(Host host);
    void accept() override { CheckNucleus(); }

private:
    void OnNucleusValid() override { Recalculate(); }
    void OnNucleusInvalid() override { Recalculate(); }
    QList<Row> ResultRows(int first, int last);
    void FollowLine();
    void Recalculate();
    void ShowResult(int id, double value, double factor = 1);

    Compound rangeMaterial, lossMaterial;
    BlockCombo after{*this, After, "after "}, tofStart{*this, TofStart}, tofStop{*this, TofStop};
};
