#pragma once

// Names of production mechanisms and of cross-section methods, by their codes.

extern const char* const ReactionMechanismNames[9];     // "Projectile Fragmentation" ...
extern const char* const CrossSectionMethodNames[5];    // "0 - Abrasion/Ablation v.6.4" ...
extern const char* const FusionMethodName;              // "KovaFus v.4.0"
