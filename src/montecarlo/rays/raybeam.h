#pragma once

#include "montecarlo/rays/ray.h"
#include "numerics/rayrandom.h"
#include "montecarlo/rays/raytables.h"

#include <array>

class BEAM;
class Cproj;

// Draws the ions of a primary beam. The card words of the widths give each coordinate its shape, alone or with a
// partner.
class RayBeam {
public:
    RayBeam(const Cproj& projectile, const BEAM& widths, const BEAM& centre);

    // ahead_m gets its place within the bunch.
    Ray Draw(RayRandom& random, double& ahead_m) const;

private:
    struct Rule {
        int coordinate, partner;    // -1: alone
        int shape;
    };
    double DrawAlone(int shape, RayRandom& random) const;

    std::array<double, 6> mean, width;    // mm, mrad, mm, mrad, m, beta gamma
    std::vector<Rule> rules;
    SampledDensity rounded;
    int charge;
};
