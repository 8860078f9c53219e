#pragma once

#include "nucdata/reglage.h"

#include <functional>

// What only the transmission knows and blocks have to ask. Whoever links both fills in the answers.
struct TransmissionAnswers {
    struct Optimum {
        double momentum = 0;    // MeV/c, the most probable one behind target and stripper; 0: there is no such ion
        double energy_MeVu = 0, width_MeVu = 0;
    };
    // The given ion takes the place of the setting fragment for it; nothing else may change.
    std::function<Optimum(const Creglage& ion)> settingOptimum;

    struct Secondary {
        Creglage primary;                           // as it arrives at the reaction
        double primaryEnergy_MeVu, primaryWidth_MeVu;
        double energy_MeVu, width_MeVu;             // of the product
    };
    // stage 0, 1, 2: the charge-changing block; false when the ion is not produced there.
    std::function<bool(int stage, const Creglage& ion, Secondary& result)> secondaryReaction;

    // Carries the setting fragment through the line and leaves the distributions of every block filled.
    std::function<void()> transmitSettingFragment;
};
TransmissionAnswers& AskTransmission();
