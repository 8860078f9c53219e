#pragma once

#include "montecarlo/rays/ray.h"
#include "numerics/rayrandom.h"
#include "nucdata/compound.h"
#include "nucdata/reglage.h"

#include <optional>
#include <unordered_map>
#include <vector>

class BLOCK;

// How rays get their charge.
enum class ChargeMode {
    Given,            // that of the nucleus in each section of the line
    Equilibrium,      // drawn behind the last layer before a magnet
    NonEquilibrium    // drawn behind every layer, from the charge before it and the thickness crossed
};
ChargeMode GetChargeMode();    // by the options

// What the layer of one block does to the charge of one nucleus.
class RayCharges {
public:
    RayCharges() = default;    // nothing
    RayCharges(const Creglage& ion, const BLOCK& block, ChargeMode mode);

    void KeepAll() { required = 0; }    // whatever the next section selects
    bool Draws() const { return material.has_value(); }
    // Behind the layer. False when the next section of the line selects another charge.
    bool Apply(Ray& ray, double path_mgcm2, RayRandom& random)
    {
        if (material) ray.charge = Draw(ray, path_mgcm2, random);
        return required == 0 || ray.charge == required;
    }

private:
    int Draw(const Ray& ray, double path_mgcm2, RayRandom& random);

    Celement ion;
    std::optional<Compound> material;
    bool equilibrium = true;
    int required = 0;
    // Summed fractions from the bare ion on. The models are slow and a run meets few energies, so each entry is
    // calculated when a ray first comes near it.
    std::unordered_map<uint64_t, std::vector<double>> known;
};
