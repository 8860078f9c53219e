#pragma once

#include <array>
#include <cstdint>

#include "nucdata/matter/range.h"

// What a material is for passing ions: elements and their shares of the mass. Density and thickness do not matter,
// since all thicknesses are in mg/cm2.
struct Mixture {
    Mixture() = default;
    explicit Mixture(const Compound& material);
    bool IsOf(const Compound& material) const;

    int count = 0;
    bool gas = false;
    struct Element {
        int Z = 0;
        double mass_u = 0;
        double fraction = 0;
    };
    std::array<Element, 5> elements;
};

// The options on which a range table depends.
struct LossOptions {
    static LossOptions Current();
    bool operator==(const LossOptions&) const = default;

    int lossMethod, stragglingMethod;
    double K1, K2;
};

// A function on ascending points with a parabola through the three points at and before each place. The place is
// computed from the number, not searched.
class ParabolaTable
{
public:
    void Build(const double* x, const double* y, int count);
    double operator()(double x) const;  // within the points

private:
    // The first point that is not below a number is found from its exponent and five more bits, up to a few steps.
    static int64_t Bits(double x);
    struct Piece {
        double last, x0, x1, y0, slope, bend;
    };
    std::array<Piece, RangeGridSize> pieces;
    std::array<uint16_t, 2304> first;
    int64_t offset = 0;
};

// Ranges of the ions of one element in one material, for the reference mass.
class RangeTable
{
public:
    RangeTable(int Z, const Mixture& mixture, const LossOptions& options) { Build(Z, mixture, options); }
    void Build(int Z, const Mixture& mixture, const LossOptions& options);

    double GetRange(double E) const;  // mg/cm2
    double GetEnergy(double range_mgcm2) const;
    double GetRangeVariance(double E) const;          // (mg/cm2)^2, up to 50000 MeV/u
    double GetStragglingCoefficient(double E) const;  // MeV2 per mg/cm2, within the energy grid

    int Z;
    Mixture mixture;
    LossOptions options;
    double referenceMass;

private:
    double lowestRange, highestRange, highestPower;
    double lowestVariance, highestVariance;
    ParabolaTable rangeOfEnergy, energyOfRange, varianceOfEnergy, coefficientOfEnergy;
};

// The table of the ion's element in the material, made now if there is none for the present options. At most 100 are
// kept; it stays valid until the next call, or as long as the caller holds it.
const std::shared_ptr<RangeTable>& FindRangeTable(int Z, const Compound& material);
