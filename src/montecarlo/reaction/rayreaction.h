#pragma once

#include "montecarlo/rays/ray.h"
#include "numerics/rayrandom.h"

// Turns a ray of the beam into one of the product.
struct RayReaction {
    virtual ~RayReaction() = default;
    virtual bool React(Ray& ray, RayRandom& random) = 0;    // false: the product has no energy, or flies backwards
};

// Energies (MeV/u) that the beam has where it reacts.
struct BeamEnergies {
    double lowest, middle, highest;
};
