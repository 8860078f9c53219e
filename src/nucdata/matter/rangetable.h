#pragma once

#include <array>
#include <cmath>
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

// Finds the place of a number among ascending positive ones. It is computed from the exponent and five more bits, not
// searched; a few steps may be left.
class PlaceFinder
{
public:
    void Build(const double* points, int count);
    // The first point, but not that with the index 0, that is not below x. x lies within the points.
    int Find(double x) const
    {
        int i = first[Bits(x) - offset];
        while (points[i] < x) ++i;
        return i;
    }

private:
    static int64_t Bits(double x);
    const double* points = nullptr;
    std::array<uint16_t, 2304> first;
    int64_t offset = 0;
};

// A table between two of its points: the parabola through them and the point before.
struct Parabola {
    double x, y, slope, bend;    // from the lower point
    double Value(double at) const { return y + (at - x) * (slope + (at - x) * bend); }
    double Place(double value) const
    {
        const double d = value - y;
        return x + 2 * d / (slope + std::sqrt(slope * slope + 4 * bend * d));
    }
};
using EnergyTable = std::array<Parabola, RangeGridSize>;

// Ranges of the ions of one element in one material, for the reference mass.
class RangeTable
{
public:
    RangeTable(int Z, const Mixture& mixture, const LossOptions& options) { Build(Z, mixture, options); }
    RangeTable(const RangeTable&) = delete;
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
    double ranges[RangeGridSize];
    double highestPower;
    PlaceFinder rangeFinder;
    EnergyTable range, variance, coefficient;
};

// The table of the ion's element in the material, made now if there is none for the present options. At most 100 are
// kept; it stays valid until the next call, or as long as the caller holds it.
const std::shared_ptr<RangeTable>& FindRangeTable(int Z, const Compound& material);
