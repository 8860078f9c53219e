/*
 * Works out the radiation length of each element by one of two formulas and combines the elements
 * of a material through the inverse lengths.
 */
#include "nucdata/matter/radiationlength.h"

#include <cmath>

#include "nucdata/compound.h"
#include "nucdata/constants.h"

// g/cm2
static double OfElement(int Z, double A, int mode)
{
    if (Z < 1 || A <= 0) return 0;
    constexpr double constant = 716.408;
    if (mode == 1) return constant * A / (Z * (Z + 1) * std::log(287 / std::sqrt(Z)));

    // Y.S. Tsai, Rev. Mod. Phys. 46 (1974) 815, with the Coulomb correction f
    constexpr double light[4][2] = {{5.31, 6.144}, {4.79, 5.621}, {4.74, 5.805}, {4.71, 5.924}};
    // The logarithms serve only from Z = 5 on; the four lightest elements take both values from
    // the table, where row Z - 1 belongs to Z.
    const double elastic = Z <= 4 ? light[Z - 1][0] : std::log(184.15 / std::cbrt(Z));
    const double inelastic = Z <= 4 ? light[Z - 1][1] : std::log(1194 / std::cbrt(Z * Z));
    const double a2 = std::pow(FineStructure * Z, 2);
    const double f = a2 * (1 / (1 + a2) + 0.20206 - a2 * (0.0369 - a2 * (0.0083 - a2 * 0.002)));
    return constant * A / (Z * Z * (elastic - f) + Z * inelastic);
}

double RadiationLength(const Compound& material, int mode)
{
    // Inverse lengths add up, so an element without a length contributes 0 here instead of an
    // infinite term.
    const double sum = material.SumByMass([mode](int Z, double A) {
        const double length_mgcm2 = 1000 * OfElement(Z, A, mode);
        return length_mgcm2 > 1e-20 ? 1 / length_mgcm2 : 0;
    });
    return sum > 1e-20 ? 1 / sum : 0;
}
