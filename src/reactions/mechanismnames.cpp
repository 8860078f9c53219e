/*
 * Constant display texts looked up with a code as the index, so the order of the entries carries
 * meaning: an entry inserted in the middle would give each later code its neighbour's text.
 */
#include "reactions/mechanismnames.h"

const char* const ReactionMechanismNames[12] = {
    "Projectile Fragmentation", "Fusion -> Residual", "Fusion -> Fission", "Coulomb fission", "Abrasion-Fission (Low Ex)",
    "Abrasion-Fission (Mid Ex)", "Abrasion-Fission (High Ex)", "Two body reaction", "ISOL method",
    "Secondary Target ~1", "Secondary Target ~2", "Secondary Target ~3"};

// The number that opens each text repeats its index: code 2 reads "2 - EPAX 2.15".
const char* const CrossSectionMethodNames[5] = {"0 - Abrasion/Ablation v.6.4", "1 - EPAX 1.00", "2 - EPAX 2.15",
                                                "3 - EPAX 2.15 + user modifications", "4 - EPAX 3.1a"};

const char* const VelocityMethodNames[6] = {"Constant",    "Calculation(Borrel)",  "Calculation(Rami)",
                                            "Convolution", "from 2-body reaction", "Calculation(EMV)"};

const char* const WidthMethodNames[4] = {"[0] Goldhaber", "[1] Morrissey", "[2] Friedman", "[3] Convolution"};

const char* const FusionMethodName = "KovaFus v.4.0";
