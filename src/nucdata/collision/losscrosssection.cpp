#include "nucdata/collision/losscrosssection.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "nucdata/collision/basspotential.h"
#include "nucdata/compound.h"

// Radii in fm, energies in MeV. Below 200 MeV/u the nuclei are less transparent to each other.
double TotalReactionCrossSection(int zp, int ap, int zt, double at, double energy)
{
    if (ap < 1 || at < 1 || energy <= 0) return 0;
    const double ap13 = std::cbrt(ap), at13 = std::cbrt(at);
    const double transparency = energy < 200 ? 1.94087 * std::exp(-std::exp(-0.04798 * (energy - 31.41065))) : 1.94087;
    // The skin was fitted to heavy ions. Nucleons and targets lighter than 4He have none: with it a nucleus would hardly
    // ever react with hydrogen.
    const double neutronSkin = ap > 1 && at > 3.5 ? 5. * zp * (at - 2 * zt) / (ap * at) : 0;
    const double radius = 1.1 * (ap13 + at13 + 1.9 * ap13 * at13 / (ap13 + at13) - transparency + neutronSkin);
    const double barrier = 1.438 * zp * zt / (1.36 * (ap13 + at13) + 0.5);
    const double eCm = energy * ap * at / (ap + at);
    if (eCm <= barrier || radius <= 0) return 0;
    return 10 * std::numbers::pi * radius * radius * (1 - barrier / eCm);
}

double FusionCrossSectionOnMaterial(const Celement& ion, const Compound& material, double energy)
{
    if (ion.IsGamma() || energy <= 0) return 0;
    const NuclearWell well = GetNuclearWell();
    double sum = 0;
    for (int i = 0; i < Compound::MaxIngredients; ++i) {
        if (!material.IsIngredientUsed(i)) continue;
        const int zt = material.GetIngredientZ(i), at = material.GetIngredientA(i);
        double loss = TotalReactionCrossSection(ion.GetZ(), ion.GetA(), zt, at, energy);

        // The sharp cut-off form has the transparency that the smooth one lacks. It is never above its value at the
        // touching distance, which spares the search for the barrier nearly always.
        const FusionPotential potential(ion.GetZ(), ion.GetA(), zt, at, well);
        const double eCm = energy * ion.GetA() * at / (ion.GetA() + at), r = potential.TouchingRadius();
        if (10 * std::numbers::pi * r * r * (1 - potential.Total(r, 0) / eCm) > loss)
            loss = std::max(loss, potential.ClassicalCrossSection(eCm, potential.Barrier(0)));
        sum += material.GetComponentFraction(i) * loss;
    }
    return sum;
}
