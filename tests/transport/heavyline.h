#pragma once

#include "transport/ca48line.h"

// 208Pb at 90 MeV/u in the same line, set on 203Hg. At some 80 MeV/u it carries a few electrons, and others behind the
// degrader.
struct HeavyLine : Ca48Line {
    HeavyLine() : Ca48Line(40)
    {
        Projectile() = Cproj(82, 126, 82, 90, 1, IntensityUnit::pnA);
        Blocks().Target().material.SetThickness(50, ThicknessUnit::MgCm2);
        Options().chargeStatesOn = 1;
        SettingFragment().SetBareZN(80, 123);
        SetSlit(*dipoles[3], 15);
        SetCharges(78, 78);
        MakeAchromatic();
    }

    // Before and behind the degrader; the line is tuned to them.
    static void SetCharges(int before, int behind)
    {
        for (int section = 0; section < 4; ++section)
            SettingFragment().SetCharge(section, section < 2 ? before : behind);
        AssignChargeStatesFromSetting();
        TuneForSettingFragment();
    }
};
