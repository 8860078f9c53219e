#pragma once

// Constants of nature that formulas of several subjects share. The mass unit stands in kinematics.h, the masses of particles in
// mass.h.

constexpr double NsPerMetre = 3.335640951981521;    // at the speed of light
constexpr double HbarC_MeVfm = 197.3269718;
constexpr double ChargeSquare_MeVfm = 1.4399650676710507;    // e2 / (4 pi epsilon0)
constexpr double FineStructure = 0.007297352521;    // also the Bohr velocity over that of light
