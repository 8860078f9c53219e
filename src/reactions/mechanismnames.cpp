#include "reactions/mechanismnames.h"

const char* const ReactionMechanismNames[9] = {
    "Projectile Fragmentation", "Fusion -> Residual", "Fusion -> Fission", "Coulomb fission", "Abrasion-Fission (Low Ex)",
    "Abrasion-Fission (Mid Ex)", "Abrasion-Fission (High Ex)", "Two body reaction", "ISOL method"};

const char* const CrossSectionMethodNames[5] = {"0 - Abrasion/Ablation v.6.4", "1 - EPAX 1.00", "2 - EPAX 2.15",
                                                "3 - EPAX 2.15 + user modifications", "4 - EPAX 3.1a"};

const char* const FusionMethodName = "KovaFus v.4.0";
