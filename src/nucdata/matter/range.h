#pragma once

#include <array>
#include <memory>

class Celement;
class Compound;

// Ranges of ions and what follows from them: the energy behind a layer, before it, and the range straggling.
// Energies are kinetic, in MeV/u; thicknesses and ranges in mg/cm2 along the path.
// What was worked out once is kept, so all of this is for one thread.

// The energies of the range tables, from 0.001 to 50000 MeV/u.
constexpr int RangeGridSize = 268;
extern const std::array<double, RangeGridSize> RangeEnergyGrid;

// 0 for an ion at rest.
double GetRange(const Celement& ion, double E, const Compound& material);
// The range with the sign of the energy.
double GetRangeSigned(const Celement& ion, double E, const Compound& material);
double GetEnergyFromRange(const Celement& ion, double range_mgcm2, const Compound& material);

// 0 when the ion stops in the layer. A negative thickness gives the energy before such a layer.
double GetEnergyAfterLayer(const Celement& ion, double E, const Compound& material, double thickness_mgcm2);
// After the whole material, along its tilted path.
double GetEnergyAfterMaterial(const Celement& ion, double E, const Compound& material);
// A stopped ion gives minus the energy that the rest of the layer would take. A negative E is an ion that goes
// backwards: the result is then the energy before the layer, negative too.
double GetEnergyAfterLayerSigned(const Celement& ion, double E, const Compound& material, double thickness_mgcm2);

// One standard deviation, mg/cm2.
double GetRangeStraggling(const Celement& ion, double E, const Compound& material);

class RangeTable;

// One ion in one material, for loops that ask often: found once by SelectRangeTable, then a look-up takes some ten
// nanoseconds. It keeps the options and the material with which it was made.
class IonRange
{
public:
    double GetRange(double E) const;
    double GetEnergyFromRange(double range_mgcm2) const;
    double GetEnergyAfterLayer(double E, double thickness_mgcm2) const;
    double GetEnergyAfterLayerSigned(double E, double thickness_mgcm2) const;
    double GetRangeStraggling(double E) const;
    // Variance of the energy loss, MeV2 per mg/cm2, up to 50000 MeV/u.
    double GetStragglingCoefficient(double E) const;

private:
    friend IonRange SelectRangeTable(const Celement&, const Compound&);
    std::shared_ptr<const RangeTable> table;  // none for an ion without charge: it loses nothing
    double scale = 1;                         // mass of the ion / mass for which the table was made
};
IonRange SelectRangeTable(const Celement& ion, const Compound& material);
