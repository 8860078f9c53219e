/*
 * Builds, keeps and reads the range tables. FindRangeTable looks for one that fits ion, material
 * and options; on a miss, Build sums stopping and variance over the elements at fixed integration
 * points, integrates them interval by interval and stores parabolas over the energy grid. A
 * look-up then only finds its interval and evaluates one parabola. Speeds, light ion values and
 * tables are static and filled when first needed.
 */
#include "nucdata/matter/rangetable.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <vector>

#include "nucdata/compound.h"
#include "nucdata/matter/ionstopping.h"
#include "nucdata/matter/lossvariance.h"
#include "nucdata/matter/stoppinglibrary.h"
#include "nucdata/matter/straggling.h"
#include "platform/options.h"

// Counted in keV/u, so that each energy is the nearest number to its decimal value.
static constexpr std::array<double, RangeGridSize> MakeGrid()
{
    // Each part goes on from the end of the one before: from 10 to 60 keV in steps of 5 come the
    // ten points 0.015 to 0.06.
    constexpr struct {
        long to, step;
    } parts[] = {{60, 5},           {100, 10},         {200, 20},          {500, 50},           {1000, 100},
                 {2500, 250},       {10000, 500},      {25000, 1000},      {35000, 2000},       {50000, 3000},
                 {200000, 5000},    {500000, 10000},   {1700000, 20000},   {2000000, 50000},    {3000000, 100000},
                 {5000000, 200000}, {5500000, 250000}, {10000000, 500000}, {30000000, 1000000}, {50000000, 2000000}};
    std::array<double, RangeGridSize> grid{0.001, 0.002, 0.005, 0.008, 0.01};
    int i = 5;
    long keV = 10;
    for (const auto& part : parts)
        while (keV < part.to) grid[i++] = (keV += part.step) / 1000.;
    return grid;
}
constexpr std::array<double, RangeGridSize> RangeEnergyGrid = MakeGrid();
// Build relies on index 40 being 2.5 MeV/u, and the last entries show that the parts fill the
// array exactly.
static_assert(RangeEnergyGrid[40] == 2.5 && RangeEnergyGrid[266] == 48000 && RangeEnergyGrid[267] == 50000);

// ---- keys ----

Mixture::Mixture(const Compound& material) : gas(material.IsGas())
{
    // Unused places are skipped, so the elements stand packed in the order of the material, the
    // order in which IsOf compares them.
    for (int i = 0; i < Compound::MaxIngredients; ++i)
        if (material.IsIngredientUsed(i))
            elements[count++] = {material.GetIngredientZ(i), material.GetIngredientMass(i),
                                 material.GetComponentMassFraction(i)};
}

// Compares in place, without making a second Mixture, as this runs in table look-ups. The numbers
// were copied from a material, so exact equality is the right test; the same elements in another
// order do not fit.
bool Mixture::IsOf(const Compound& material) const
{
    if (material.IsGas() != gas) return false;
    int found = 0;
    for (int i = 0; i < Compound::MaxIngredients; ++i) {
        const CIngradient& one = material.GetIngredient(i);
        if (!one.used) continue;
        // The material has more elements than were kept, so stop before reading an entry that was
        // not filled.
        if (found == count) return false;
        const Element& element = elements[found++];
        if (one.GetZ() != element.Z || one.GetElementMass() != element.mass_u || one.massFraction != element.fraction)
            return false;
    }
    return found == count;
}

LossOptions LossOptions::Current()
{
    const OptionRecord& options = Options();
    return {options.energyLossMethod, options.energyStragglingMethod, options.CoefStraggK1, options.CoefStraggK2};
}

// ---- interpolation ----

int64_t PlaceFinder::Bits(double x) { return std::bit_cast<int64_t>(x) >> (52 - 5); }

// The key is the exponent with the five highest bits of the fraction, which cuts each power of two
// into 32 cells and ascends with x for positive numbers. For the energy grid, the cell from 1 to
// 1.03125 holds index 34, the point 1.0; Find(1.01) starts there and takes one step to 35, the
// point 1.25.
void PlaceFinder::Build(const double* ascending, int count)
{
    // Only the pointer is kept, so the points must stay in place as long as the finder is used. A
    // copied RangeTable would look into the ranges of the first one, and its copy constructor is
    // deleted.
    points = ascending;
    offset = Bits(points[0]);
    // Starts at 1 because an entry describes the interval before its point, and Interpolate fills
    // no entry 0.
    int i = 1;
    for (size_t k = 0; k < first.size(); ++k) {
        const double start = std::bit_cast<double>((offset + int64_t(k)) << (52 - 5));    // smallest with these bits
        while (i < count - 1 && points[i] < start) ++i;
        first[k] = i;
    }
}

static int FindEnergy(double E)
{
    static const PlaceFinder finder = [] {
        PlaceFinder grid;
        grid.Build(RangeEnergyGrid.data(), RangeGridSize);
        return grid;
    }();
    return finder.Find(E);
}

// The entry of each point describes what lies before it.
static void Interpolate(EnergyTable& table, const double* y)
{
    const auto& x = RangeEnergyGrid;
    for (int i = 1; i < RangeGridSize; ++i) {
        const double slope = (y[i] - y[i - 1]) / (x[i] - x[i - 1]), width = x[i] - x[i - 1];
        double bend = 0;
        // The first interval has no point before it and stays straight. For y = x * x at 0, 1 and
        // 2, the second interval gets slope 3, bend (3 - 1) / 2 = 1 and a starting slope of 3 - 1
        // = 2, so Value(1.5) = 1 + 0.5 * 2.5 = 2.25.
        if (i > 1) bend = (slope - (y[i - 1] - y[i - 2]) / (x[i - 1] - x[i - 2])) / (x[i] - x[i - 2]);
        table[i] = {x[i - 1], y[i - 1], slope - bend * width, bend};
    }
}

// ---- ranges ----

// Each interval of the grid is integrated over ten steps.
constexpr int Steps = 10, PointCount = (RangeGridSize - 1) * Steps + 1;

// Needs eleven values, both borders included. The weights add up to 30 = 3 * Steps, so a constant
// 1 gives just the width.
static double Simpson(const double* y, double width)
{
    return width / (3 * Steps) *
           (y[0] + 4 * (y[1] + y[3] + y[5] + y[7] + y[9]) + 2 * (y[2] + y[4] + y[6] + y[8]) + y[10]);
}

// Point (k - 1) * Steps + i lies i tenths up the interval k. Neighbours share their border, which
// is why one more point closes the list.
static const std::vector<IonSpeed>& IntegrationPoints()
{
    static const auto points = [] {
        std::vector<IonSpeed> speeds;
        speeds.reserve(PointCount);
        for (int k = 1; k < RangeGridSize; ++k) {
            const double E = RangeEnergyGrid[k - 1], width = RangeEnergyGrid[k] - E;
            for (int i = 0; i < Steps; ++i) speeds.emplace_back(E + width * i / Steps);
        }
        speeds.emplace_back(RangeEnergyGrid.back());
        return speeds;
    }();
    return points;
}

// Protons and helium at all these points, made once for each element.
static const std::vector<LightIons>& LightIonsAtPoints(int Zt, bool gas)
{
    // The outer array never grows, so a reference to one of its vectors stays good while another
    // is filled; AddElement holds two at once.
    static std::vector<LightIons> all[2][101];
    std::vector<LightIons>& points = all[gas][Zt];
    if (points.empty()) {
        points.reserve(PointCount);
        for (const IonSpeed& v : IntegrationPoints()) points.push_back(GetElementStopping(Zt, gas).At(v));
    }
    return points;
}

// Adds what one element of the material does to the ion at all integration points.
static void AddElement(int Zp, double Mp, const Mixture::Element& target, bool gas, const LossOptions& options,
                       double* stopping, double* variance)
{
    const std::vector<IonSpeed>& speeds = IntegrationPoints();
    const std::vector<LightIons>& lightIons = LightIonsAtPoints(target.Z, gas);
    const IonStopping& ion = GetIonStopping(Zp, target.Z, gas);
    const NuclearFormula nuclear(Zp, Mp, target.Z, target.mass_u);
    // Turns values per atom into values per mass. In water, hydrogen gets 0.112 / 1.008 = 0.111
    // and oxygen 0.888 / 15.999 = 0.0555, two atoms to one.
    const double share = target.fraction / target.mass_u, perAtom = PerAtom * share;

    // The variance is that of solids.
    const std::vector<LightIons>& lightInSolid = LightIonsAtPoints(target.Z, false);
    const IonStopping& ionInSolid = GetIonStopping(Zp, target.Z, false);
    const LossVariance& lossVariance = GetLossVariance(Zp, target.Z);

    for (int i = 0; i < PointCount; ++i) {
        const IonSpeed& v = speeds[i];
        const LightIons& light = lightIons[i];
        const CloseCollisions close = GetCloseCollisions(Zp, v.lnE);
        double highEnergy = 0;
        if (options.stragglingMethod == 0) {
            variance[i] += target.fraction * StragglingOwnFormula(Zp, target.Z, target.mass_u, v.E);
        } else if (options.stragglingMethod != 2) {
            highEnergy = ionInSolid.HighEnergy(v, lightInSolid[i], close);
            variance[i] += share * lossVariance(v, close, highEnergy / lightInSolid[i].proton);
        }
        switch (options.lossMethod) {
            case 0:
                stopping[i] += perAtom * ion.Hubert(v, light);
                break;
            case 1:
                stopping[i] += perAtom * (ion.Ziegler(v, light) + nuclear(v));
                break;
            case 2:
                // In a solid the value worked out for the variance is the same one and is used
                // again. In a gas that value was made for the solid, and 0 means that none was
                // made.
                if (gas || highEnergy == 0) highEnergy = ion.HighEnergy(v, light, close);
                stopping[i] += perAtom * (highEnergy + nuclear(v));
                break;
            case 3:
                stopping[i] += perAtom * (ion.HighEnergyBloch(v, light) + nuclear(v));
                break;
        }
    }
}

void RangeTable::Build(int ionZ, const Mixture& material, const LossOptions& lossOptions)
{
    Z = std::clamp(ionZ, 1, 200);
    mixture = material;
    options = lossOptions;
    referenceMass = GetRangeBinMass(Z);

    double path[PointCount] = {}, spread[PointCount] = {};    // stopping and variance of the loss at first
    for (int i = 0; i < mixture.count; ++i)
        AddElement(Z, referenceMass, mixture.elements[i], mixture.gas, options, path, spread);

    const auto& E = RangeEnergyGrid;
    double C[RangeGridSize], T[RangeGridSize], V[RangeGridSize];
    // Must come before the next loop, which turns spread from the variance of the loss into the
    // integrand for the range.
    for (int k = 0; k < RangeGridSize; ++k) C[k] = spread[k * Steps];
    // Range: the integral of M dE / S. Its variance: each loss on the way has one, and shifts the end by 1 / S.
    for (int i = 0; i < PointCount; ++i) {
        // Where nothing stops the ion, 1 stands in and avoids a division by zero.
        path[i] = 1 / (path[i] == 0 ? 1 : path[i]);
        // Two of the factors 1 / S turn a variance of energy into one of range; the third turns
        // the step in energy into a step of path.
        spread[i] *= path[i] * path[i] * path[i];
    }
    // T and V: increments of each interval first
    for (int k = 1; k < RangeGridSize; ++k) {
        T[k] = referenceMass * Simpson(path + (k - 1) * Steps, E[k] - E[k - 1]);
        V[k] = referenceMass * Simpson(spread + (k - 1) * Steps, E[k] - E[k - 1]);
    }
    // Below the grid the range is taken as proportional to the energy. The first interval is as
    // wide as its lower energy, 0.001, so T[0] equals the increment T[1].
    T[0] = T[1] * E[0] / (E[1] - E[0]);
    V[0] = C[0] * T[0] * path[0] * path[0];

    constexpr int anchor = 40;  // 2.5 MeV/u, where the Hubert method begins
    if (options.lossMethod == 0 && !mixture.gas) {
        // Inverse ranges add by mass share: two halves with ranges 2 and 4 give 0.25 + 0.125 =
        // 0.375, a range of 2.67.
        double inverseRange = 0;
        for (int i = 0; i < mixture.count; ++i) {
            const Mixture::Element& one = mixture.elements[i];
            // the range of the natural element, for the isotope that was chosen
            const int target = std::min(one.Z, 92);    // uranium stands for the heavier ones
            inverseRange += one.fraction / (GetRangeBinR(Z, target) * one.mass_u / ElementWeights[target]);
        }
        // T[0] is not stretched and is therefore taken off the goal: with T[0] = 1, increments of
        // 9 in all and a goal of 19, the stretch is 18 / 9 = 2.
        double below = 0;
        for (int k = 1; k <= anchor; ++k) below += T[k];
        // What lies below the anchor is stretched to reach it. A material without atoms has no ranges.
        const double stretch = inverseRange > 0 ? (1 / inverseRange - T[0]) / below : 1;
        for (int k = 1; k <= anchor; ++k) T[k] *= stretch;
    }
    // Only now do the increments become totals from rest; the stretch needed them apart.
    for (int k = 1; k < RangeGridSize; ++k) {
        T[k] += T[k - 1];
        V[k] += V[k - 1];
    }

    constexpr int last = RangeGridSize - 1;
    highestPower = std::log(T[last] / T[last - 1]) / std::log(E[last] / E[last - 1]);
    // The finder keeps a pointer, so it must be built on the member, not on the local T.
    std::copy_n(T, RangeGridSize, ranges);
    rangeFinder.Build(ranges, RangeGridSize);
    Interpolate(range, T);
    Interpolate(variance, V);
    Interpolate(coefficient, C);
}

double RangeTable::GetRange(double E) const
{
    if (E < RangeEnergyGrid.front()) return ranges[0] / RangeEnergyGrid.front() * E;
    // above the grid it goes on with the power of the last interval
    if (E > RangeEnergyGrid.back()) return ranges[RangeGridSize - 1] * std::pow(E / RangeEnergyGrid.back(), highestPower);
    return range[FindEnergy(E)].Value(E);
}

// Inverts GetRange branch by branch with the same line, parabola and power, so that energy to
// range and back returns the starting value up to rounding. The energies behind thin layers depend
// on this.
double RangeTable::GetEnergy(double range_mgcm2) const
{
    const double highest = ranges[RangeGridSize - 1];
    if (range_mgcm2 < ranges[0]) return range_mgcm2 * RangeEnergyGrid.front() / ranges[0];
    if (range_mgcm2 > highest) return RangeEnergyGrid.back() * std::pow(range_mgcm2 / highest, 1 / highestPower);
    return range[rangeFinder.Find(range_mgcm2)].Place(range_mgcm2);
}

double RangeTable::GetRangeVariance(double E) const
{
    const double lowest = RangeEnergyGrid.front();
    // Entry 1 begins at the first grid point, so its y is the variance there. The square makes the
    // deviation proportional to the energy, like the range below the grid.
    if (E < lowest) return variance[1].y * (E / lowest) * (E / lowest);
    E = std::min(E, RangeEnergyGrid.back());
    return variance[FindEnergy(E)].Value(E);
}

double RangeTable::GetStragglingCoefficient(double E) const
{
    E = std::clamp(E, RangeEnergyGrid.front(), RangeEnergyGrid.back());
    return coefficient[FindEnergy(E)].Value(E);
}

// Range at 2.5 MeV/u in the natural solid element by the Hubert method, integrated once for each
// pair and kept; 0 marks a pair not yet worked out. Build uses it as the goal for its anchor.
double GetRangeBinR(int Zp, int Zt)
{
    static double known[201][93];
    Zp = std::clamp(Zp, 1, 200);
    Zt = std::clamp(Zt, 1, 92);
    double& range = known[Zp][Zt];
    if (range == 0) {
        const auto hubert = [&](int i) {
            return GetIonStopping(Zp, Zt, false).Hubert(IntegrationPoints()[i], LightIonsAtPoints(Zt, false)[i]);
        };
        const auto& E = RangeEnergyGrid;
        // The last interval is the one that ends at 2.5, k = 40.
        for (int k = 1; E[k - 1] < 2.5; ++k) {
            double path[Steps + 1];
            for (int i = 0; i <= Steps; ++i) path[i] = ElementWeights[Zt] / (PerAtom * hubert((k - 1) * Steps + i));
            const double bin = GetRangeBinMass(Zp) * Simpson(path, E[k] - E[k - 1]);
            // The first interval also brings the part below the grid, by the same proportion as
            // T[0] in Build, so it counts twice.
            range += k == 1 ? bin * (1 + E[0] / (E[1] - E[0])) : bin;
        }
    }
    return range;
}

// ---- the tables in use ----

const std::shared_ptr<RangeTable>& FindRangeTable(int Z, const Compound& material)
{
    static std::array<std::shared_ptr<RangeTable>, 100> tables;
    // current is the table of the last hit and is tried first. lastBuilt moves round the slots, so
    // the table built longest ago gives way, however often it was used.
    static size_t current = 0, lastBuilt = 0;

    const LossOptions options = LossOptions::Current();
    // Build clamps Z in the same way; without this a heavier ion would never match its own table
    // and would build a new one at each call.
    Z = std::clamp(Z, 1, 200);
    const auto fits = [&](const std::shared_ptr<RangeTable>& table) {
        return table && table->Z == Z && table->options == options && table->mixture.IsOf(material);
    };
    if (fits(tables[current])) return tables[current];
    const auto found = std::find_if(tables.begin(), tables.end(), fits);
    if (found != tables.end()) {
        current = found - tables.begin();
        return *found;
    }
    current = lastBuilt = (lastBuilt + 1) % tables.size();
    std::shared_ptr<RangeTable>& slot = tables[current];
    // A count of 1 means that only this array holds the table, so its memory can be filled anew.
    // Otherwise the slot gets a new object, and an IonRange that shares the old one keeps it
    // unchanged.
    if (slot.use_count() == 1) {
        slot->Build(Z, Mixture(material), options);
    } else {  // none yet, or somebody still works with it
        slot = std::make_shared<RangeTable>(Z, Mixture(material), options);
    }
    return slot;
}
