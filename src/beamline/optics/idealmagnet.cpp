/*
 * Derives curvature and focusing strengths from the size and field of an ideal element, and from
 * these its maps. SetType fills the derived members and has to run again after a change of an
 * input, because CalcMatrix only reads what it left.
 */
#include "beamline/optics/idealmagnet.h"

#include "beamline/optics/transfermatrix.h"
#include "nucdata/kinematics.h"

#include <algorithm>
#include <cmath>

int IdealMagnetParams::SetType(int newType)
{
    type = newType;
    flags = 0;
    constexpr double least = 1e-5;
    // Stands in for a value too small to divide by and notes that in the flags. The member itself
    // keeps what the user entered.
    const auto checked = [&](double value, int bit) {
        if (value >= least) return value;
        flags |= bit;
        return least;
    };

    if (type == Dipole) {
        radius = length / DegToRad(checked(std::abs(angle), BadAngle));
        // The sign of the angle stays in h, while radius is positive. The defaults, 1 m and
        // 19.0854 degrees (0.3331 rad), give a radius of 3.002 m and h = 0.3331.
        h = DegToRad(angle) / checked(length, BadLength);
        kx2 = (1 - n) * h * h;
        ky2 = n * h * h;
        ks = 0;
    } else if (type == Quadrupole || type == Sextupole) {
        const double a = checked(aperture, BadAperture), rigidity = checked(brho, BadBrho);
        // The sign decides which plane is focused, so only the size is tested.
        const double field = std::abs(poleField) < least ? checked(0, BadField) : poleField;
        if (type == Quadrupole) {
            beta = 0;
            // The 10 converts kG per cm to T per m: 10 kG at 10 cm and 3.336 Tm give 2.998 per m².
            kx2 = 10 * field / a / rigidity;
            ky2 = -kx2;
            ks = 0;
            if (std::abs(n) < 1e-7) flags |= BadN;
            h = flags & BadN ? 1e-12 : std::sqrt(std::abs(kx2 / n));
        } else {
            n = 0;
            kx2 = ky2 = 0;
            ks = 10 * field / a / a / rigidity;
            if (std::abs(beta) < 1e-7) flags |= BadBeta;
            h = flags & BadBeta ? 1e-12 : std::cbrt(std::abs(ks / beta));
        }
    } else if (type == Electrostatic) {
        electrodeRadius = std::max(electrodeRadius, least);
        // Here the length follows from angle and radius, the reverse of the magnetic dipole.
        length = DegToRad(std::abs(angle)) * electrodeRadius;
        if (std::abs(verticalRadius) < 1e-12) verticalRadius = 1e-12;
        radius = electrodeRadius;
        if (electrodeKind == Cylindrical) n = 0;
        if (electrodeKind == Spherical) n = 1;
        if (electrodeKind == Toroidal) n = electrodeRadius / verticalRadius;
        // For slow ions and a radius of 1 m, cylindrical electrodes (n = 0) give 2 and 0 for the
        // two planes, spherical ones (n = 1) give 1 and 1.
        kx2 = (2 - p * p - n) / (electrodeRadius * electrodeRadius);
        ky2 = n / (electrodeRadius * electrodeRadius);
    }
    return flags;
}

void IdealMagnetParams::CalcMatrix(OPTICAL_MATRIX& first, SecondOrderMap& second) const
{
    FieldRegion region{FieldRegion::Bend, n, beta, kx2, ky2, 0, length, h};
    if (type == Sextupole) region = {.type = FieldRegion::Sextupole, .ks = ks, .length = length};
    if (type == Quadrupole) {
        constexpr double straight = 1e-12;    // 1/m; a bend of this curvature has the second order of a quadrupole
        // n * h² has to come out as -kx2, so the tiny curvature is made up for by a huge index.
        region = {FieldRegion::Multipole, -kx2 / (straight * straight), 0, kx2, ky2, 0, length, straight};
    }
    BuildMultipoleMatrix(region, secondOrder, first, second);
}
