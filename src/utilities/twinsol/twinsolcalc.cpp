/*
 * Calculates a beam and a ray along the axis on a common grid of points. CalculateSystem() lays
 * the grid, has Trace() follow the ray step by step, and then carries the beam sigmas and the ray
 * values to each point by matrix. Points the trace did not reach hold NoValue, which interpolation
 * and the radii pass on. FindTwinsolObstacle() has to be asked first, because the grid is found by
 * dividing by the step and the distance.
 */
#include "utilities/twinsol/twinsolcalc.h"

#include "numerics/distribution/distribution.h"
#include "numerics/numericutilities.h"
#include "platform/novalue.h"
#include "platform/text.h"
#include "plotdata/grid.h"

#include <algorithm>

constexpr int StepsPerPoint = 20;

// Interpolates linearly between grid points. On a grid of 4 intervals over 2 m, z = 0.75 gives
// place 1.5, halfway between points 1 and 2. The negated test also turns a NaN position away.
double TwinsolResults::ValueAt(const Function& function, double z_m) const
{
    if (!(z_m >= 0 && z_m <= z.back() + SamePlace_m)) return NoValue;
    const int intervals = static_cast<int>(z.size()) - 1;
    const double place = z_m / z.back() * intervals;
    const int i = IndexWithin(place, intervals - 1);
    // A point that is hit exactly needs no neighbour, so the last one the ray reached can still be
    // read when the next holds NoValue.
    if (place == i) return function[i];
    return HasValue(function[i]) && HasValue(function[i + 1]) ? std::lerp(function[i], function[i + 1], place - i)
                                                              : NoValue;
}

std::string FindTwinsolObstacle(const G_twinsol& system)
{
    // The comparisons are negated so that NaN is refused too. The limit on steps also keeps the
    // number of grid intervals well within int: ten million steps make about 500000 intervals.
    if (!(system.maxDistance > 0)) return "The distance to plot rays must be above 0.";
    if (!(system.ion.energy_MeVu > 0)) return "The projectile has no energy.";
    if (!(system.step > 0 && system.maxDistance / system.step <= 1e7))
        return "The trace would take more than ten million steps.\nTake a longer step or a shorter distance.";
    return "";
}

static void Trace(G_twinsol& system, int intervals, TwinsolResults& results)
{
    // Filled with NoValue beforehand, so that bins the trace leaves untouched are known as
    // unreached.
    distribution unreached(0, system.maxDistance, intervals);
    for (int i = 0; i <= intervals; ++i) unreached.SetBin(i, NoValue);
    std::vector<distribution> d(8, unreached);
    system.step = system.maxDistance / (StepsPerPoint * intervals);    // the samples fall on the grid
    const int code = system.TraceRay(d[0], d[1], d[2], d[3], d[4], d[5], d[6], d[7]);
    // This code is negative as well and has to be tested before the others. Those are read as
    // multiples of NoValue: twice NoValue yields solenoid 2.
    if (code == -779) results.ending = TwinsolResults::Ending::InAbsorber;
    else if (code < 0) {
        results.ending = TwinsolResults::Ending::AtElectrode;
        results.electrode = code / int(NoValue);
    }

    auto& trace = results.sets[TwinsolResults::RayTrace];
    TwinsolResults::Function* functions[] = {&trace[0],     &trace[1],        &trace[2],   &trace[3],
                                             &results.beta, &results.time_ns, &results.Br, &results.Bz};
    for (int k = 0; k < 8; ++k) functions[k]->assign(d[k].GetValues(), d[k].GetValues() + intervals + 1);

    // A slow ray far from the axis is mirrored by the field, and steps along the axis cannot follow it.
    for (int i = 1; i <= intervals && HasValue(results.time_ns[i]); ++i) {
        if (results.time_ns[i] > results.time_ns[i - 1] && results.beta[i] < 1 && std::isfinite(trace[0][i])) continue;
        results.ending = TwinsolResults::Ending::TurnedBack;
        for (auto* function : functions) std::fill(function->begin() + i, function->end(), NoValue);
    }
}

std::array<double, 6> TransportByMatrix(G_twinsol& system, TwinsolResults::Set set, double z_m)
{
    const auto withRadii = [](const VECTOR& v) {
        return std::array{v[0], v[1], v[2], v[3], std::hypot(v[0], v[2]), std::hypot(v[1], v[3])};
    };
    const OPTICAL_MATRIX& matrix = system.CalcMatrixAt(z_m);
    // Any set other than RayValues gets the beam sigmas, so values of the trace must be taken from
    // the results instead.
    if (set == TwinsolResults::RayValues) return withRadii(matrix.Multiply(system.ray));
    BEAM sigmas;
    sigmas.TransportSizes(matrix, system.sigmas);
    return withRadii(sigmas);
}

// Takes the system by value, because Trace() changes the step and the caller's setting must stay
// as it was typed.
TwinsolResults CalculateSystem(G_twinsol system)
{
    system.UpdateOffsets();
    // Rounds up to whole intervals, so the step used is not longer than the one asked for: 5 m at
    // 0.003 m gives 83.3, hence 84 intervals and a step of 0.00298 m. The small addition makes a
    // quotient just below a whole number count as that number.
    const int intervals = static_cast<int>(system.maxDistance / (StepsPerPoint * system.step) + 1e-9) + 1;
    TwinsolResults results;
    results.z = LinearGrid(0, system.maxDistance, intervals);
    Trace(system, intervals, results);

    for (const auto set : {TwinsolResults::BeamSigmas, TwinsolResults::RayValues})
        for (const double z : results.z) {
            const std::array<double, 6> values = TransportByMatrix(system, set, z);
            for (int k = 0; k < 6; ++k) results.sets[set][k].push_back(values[k]);
        }
    // The trace yields only X, T, Y and P; R is made from X and Y, A from T and P.
    auto& trace = results.sets[TwinsolResults::RayTrace];
    for (int k = 0; k < 2; ++k)
        for (int i = 0; i <= intervals; ++i)
            trace[TwinsolResults::R + k].push_back(HasValue(trace[k][i]) ? std::hypot(trace[k][i], trace[k + 2][i])
                                                                         : NoValue);
    return results;
}

std::string GetSolenoidItem(int index, const char* what)
{
    return Format("%d-%s solenoid: %s", index + 1, index ? "nd" : "st", what);
}

// The offsets must be up to date. Solenoids not in use are skipped, so an index into the list
// changes its meaning when one is switched; the last entry is there in any case, so the list is
// never empty.
std::vector<TwinsolPosition> ListPositions(const G_twinsol& system)
{
    constexpr double beside_m = 0.001;
    std::vector<TwinsolPosition> positions;
    for (int i = 0; i < 3; ++i) {
        const o_solenoid& s = system.solenoids[i];
        if (!s.enabled) continue;
        const auto add = [&](const char* label, double inCell_m, bool ofCoil = true) {
            positions.push_back({GetSolenoidItem(i, label), s.offset + inCell_m, ofCoil});
        };
        add("x0 ", 0, false);
        // The outer points lie 1 mm off the coil. A coil starting 0.4 mm into its cell would put
        // this one before the cell, so it is held at 0.
        add("x1L", std::max(s.GetCoilStart() - beside_m, 0.0));
        add("x1R", s.GetCoilStartInside());
        add("xC ", s.firstHalf);
        add("x2L", s.GetCoilEndInside());
        add("x2R", s.GetCoilEnd() + beside_m);
        add("xF ", s.GetCellLength(), false);
    }
    positions.push_back({"Distance to plot rays", system.maxDistance, false});
    return positions;
}
