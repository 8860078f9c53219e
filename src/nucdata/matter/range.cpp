/*
 * Answers questions about ranges and layers by one route: energy to range, take off the thickness,
 * range back to energy. The tables hold for a reference mass, so a range is multiplied by the mass
 * ratio on its way out of a table and divided by it on its way in. IonRange keeps a share in one
 * table for repeated questions, while the free functions look their table up again.
 */
#include "nucdata/matter/range.h"

#include <algorithm>
#include <cmath>

#include "nucdata/compound.h"
#include "nucdata/matter/ionmass.h"
#include "nucdata/matter/rangetable.h"
#include "nucdata/matter/stopping.h"
#include "nucdata/matter/straggling.h"

// ---- one ion in one material ----

// The table holds for one isotope; at the same energy per nucleon the range of the others goes with their mass.
IonRange SelectRangeTable(const Celement& ion, const Compound& material)
{
    IonRange range;
    if (ion.GetZ() >= 1) {
        range.table = FindRangeTable(ion.GetZ(), material);
        range.scale = MassInMatter(ion) / range.table->referenceMass;
    }
    return range;
}

static double EnergyAfterLayer(const RangeTable& table, double scale, double E, double thickness_mgcm2)
{
    // The negated comparison also sends NaN to 0.
    if (!(E > 0)) return 0;
    if (thickness_mgcm2 == 0) return E;
    // The thickness is converted to the reference mass, not the range to that of the ion: with a
    // scale of 1.1, a layer of 11 mg/cm2 takes 10 off the range in the table.
    const double rest = table.GetRange(E) - thickness_mgcm2 / scale;
    return rest > 0 ? table.GetEnergy(rest) : 0;
}

double IonRange::GetRange(double E) const { return E > 0 && table ? table->GetRange(E) * scale : 0; }

double IonRange::GetEnergyFromRange(double range_mgcm2) const
{
    return range_mgcm2 > 0 && table ? table->GetEnergy(range_mgcm2 / scale) : 0;
}

double IonRange::GetEnergyAfterLayer(double E, double thickness_mgcm2) const
{
    return table ? EnergyAfterLayer(*table, scale, E, thickness_mgcm2) : std::max(E, 0.);
}

double IonRange::GetEnergyAfterLayerSigned(double E, double thickness_mgcm2) const
{
    if (E == 0) E = -1e-5;
    if (E < 0) {
        const double before = GetEnergyAfterLayer(-E, -std::fabs(thickness_mgcm2));
        return thickness_mgcm2 < 0 ? before : -before;
    }
    const double after = GetEnergyAfterLayer(E, thickness_mgcm2);
    // With a range of 20 and a layer of 30 mg/cm2 the ion stops, and the result is minus the
    // energy whose range is the remaining 10.
    return after > 0 ? after : -GetEnergyFromRange(thickness_mgcm2 - GetRange(E));
}

double IonRange::GetRangeStraggling(double E) const
{
    // The variance goes with the mass as the range does, so the scale belongs under the root.
    return E > 0 && table ? std::sqrt(table->GetRangeVariance(E) * scale) : 0;
}

double IonRange::GetStragglingCoefficient(double E) const { return table ? table->GetStragglingCoefficient(E) : 0; }

// ---- the same, asked once ----

static double MassScale(const Celement& ion, const RangeTable& table)
{
    return MassInMatter(ion) / table.referenceMass;
}

double GetRange(const Celement& ion, double E, const Compound& material)
{
    if (!(E > 0) || ion.GetZ() < 1) return 0;
    // This is a reference without a share in the table, so no other table may be looked up before
    // its last use.
    const RangeTable& table = *FindRangeTable(ion.GetZ(), material);
    return table.GetRange(E) * MassScale(ion, table);
}

double GetRangeSigned(const Celement& ion, double E, const Compound& material)
{
    return std::copysign(GetRange(ion, std::fabs(E), material), E);
}

double GetEnergyFromRange(const Celement& ion, double range_mgcm2, const Compound& material)
{
    if (!(range_mgcm2 > 0) || ion.GetZ() < 1) return 0;
    const RangeTable& table = *FindRangeTable(ion.GetZ(), material);
    return table.GetEnergy(range_mgcm2 / MassScale(ion, table));
}

double GetEnergyAfterLayer(const Celement& ion, double E, const Compound& material, double thickness_mgcm2)
{
    if (!(E > 0)) return 0;
    if (thickness_mgcm2 == 0 || ion.GetZ() < 1) return E;
    const RangeTable& table = *FindRangeTable(ion.GetZ(), material);
    return EnergyAfterLayer(table, MassScale(ion, table), E, thickness_mgcm2);
}

double GetEnergyAfterMaterial(const Celement& ion, double E, const Compound& material)
{
    return GetEnergyAfterLayer(ion, E, material, material.GetEntry3());
}

double GetEnergyAfterLayerSigned(const Celement& ion, double E, const Compound& material, double thickness_mgcm2)
{
    return SelectRangeTable(ion, material).GetEnergyAfterLayerSigned(E, thickness_mgcm2);
}

double GetRangeStraggling(const Celement& ion, double E, const Compound& material)
{
    if (!(E > 0) || ion.GetZ() < 1) return 0;
    // The IonRange holds a share in its table, so FindRangeTable cannot rebuild it in place while
    // the calls below run.
    const IonRange range = SelectRangeTable(ion, material);
    // Above the grid the variance stays at its value for 50000 MeV/u, so this covers only the way
    // from there down to rest.
    const double inTable = range.GetRangeStraggling(E), highest = RangeEnergyGrid.back();
    if (E <= highest) return inTable;
    // what the way down to the highest energy of the tables adds
    const double energy_MeV =
        MassInMatter(ion) * GetEnergyStragglingTable(ion, E, material, range.GetRange(E) - range.GetRange(highest));
    // Dividing by the stopping power turns the energy spread into one of path length; the two
    // parts add as squares.
    return std::hypot(inTable, energy_MeV / GetStoppingPower(ion, material, highest));
}
