/*
 * Computes how long ions take along the line, in two ways. CalcFlightTime takes the energies from
 * the settings of the line, block by block. CalcFlightTimes instead starts from a given energy and
 * lets a Flight carry ion, energy and time through the blocks, downstream or back upstream, with
 * an optional change of ion on the way. CalcFlightTimeModRF is the same walk with a single ion.
 */
#include "beamline/block.h"
#include "beamline/optics/lineoptics.h"
#include "beamline/optics/rffolding.h"
#include "nucdata/compound.h"
#include "nucdata/constants.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "platform/options.h"

#include <algorithm>
#include <cmath>

namespace
{
// By the period of the RF, where times are measured against it.
double Reduce(double time_ns, int bunch)
{
    return Settings().plots.acquisitionStart == 0 ? time_ns : RfFolding::OfBeam().Fold(time_ns, bunch);
}

// An ion on its way along the line.
struct Flight {
    const Celement* ion;
    double energy_MeVu;
    double time_ns = 0;

    bool Pass(const BLOCK* b, bool forward)    // false: it stands still
    {
        // Taken before the layer changes the energy, since the mean velocity below needs both ends
        // of the block.
        const double atStart = BetaFromEnergy(energy_MeVu);
        if (const Compound* layer = LayerOf(*b))
            energy_MeVu = GetEnergyAfterLayer(*ion, energy_MeVu, *layer, (forward ? 1 : -1) * layer->GetEntry3());
        // A block without length costs energy in its layer but no time.
        if (const double length = b->GetLength(); length > 0) {
            const double beta = (atStart + BetaFromEnergy(energy_MeVu)) / 2;    // the two differ in a gas
            if (!(atStart > 0 && energy_MeVu > 0)) return false;
            time_ns += length / beta * NsPerMetre;
        }
        return true;
    }
};
}    // namespace

double CalcFlightTime(double* path_m, const Creglage& ion, const BLOCK* a, const BLOCK* b, double* proper_ns)
{
    // Cleared before the early returns, so that the caller finds defined values in each case.
    if (proper_ns) *proper_ns = 0;
    if (path_m) *path_m = 0;
    if (a == b) return 0;
    if (!IsInBlockList(a) || !IsInBlockList(b)) return -1;
    const BLOCK* first = EarlierOfTwoBlocks(a, b);
    const BLOCK* last = first == a ? b : a;
    if (path_m) *path_m = GetPathLengthBetween(a, b);
    double time_ns = 0;
    for (const BLOCK* block = first; block; block = block->GetNextEnabled()) {
        if (block->IsOptical()) {
            // before the first dipole by its setting
            const double beta = BetaFromEnergy(block->CalcEnergyAfter(ion, -1, true));
            // An ion that stands still sets the sum to 99999 ns; blocks behind it in which it
            // moves still add to that.
            time_ns = beta > 0 ? time_ns + block->GetLength() / beta * NsPerMetre : 99999;
            // The ion's own clock runs slower by gamma: 3 m at beta 0.6 take 16.7 ns in the
            // laboratory and 16.7 / 1.25 = 13.3 ns for the ion.
            if (proper_ns)
                *proper_ns = beta > 0 ? *proper_ns + block->GetLength() / (beta * GammaFromBeta(beta)) * NsPerMetre : 99999;
        }
        if (block == last) break;
    }
    // Only the returned time carries the sign of the direction; the proper time stays positive.
    return first == a ? time_ns : -time_ns;
}

FlightTime CalcFlightTimeModRF(const Creglage& ion, int bunch, double energy_MeVu, const BLOCK* from, const BLOCK* to,
                               bool forward)
{
    double times[3];
    // With no block to switch at, the walk keeps its first ion and energy to the end.
    const double reduced = CalcFlightTimes(ion, ion, bunch, times, energy_MeVu, energy_MeVu, from, nullptr, to, forward);
    return {times[2], reduced};
}

double CalcFlightTimes(const Creglage& ion1, const Creglage& ion2, int bunch, double out[3], double energy1_MeVu,
                       double energy2_MeVu, const BLOCK* from, const BLOCK* switchAt, const BLOCK* to, bool forward)
{
    // Going back, the walk begins with the ion that arrives at the end, which is the second one.
    Flight flight = forward ? Flight{&ion1, energy1_MeVu} : Flight{&ion2, energy2_MeVu};
    double atSwitch_ns = 0;
    const auto next = [forward](const BLOCK* b) { return forward ? b->GetNextEnabled() : b->GetPrevEnabled(); };
    // The block "to" is left out in both directions: forward the loop stops in front of it,
    // backward it starts one block before it. Equal ends give no step and a time of 0.
    for (const BLOCK* b = forward || from == to ? from : next(to); b && b != to; b = next(b)) {
        if (!flight.Pass(b, forward)) {
            out[0] = out[1] = out[2] = NoValue;
            return NoValue;
        }
        if (b == switchAt) {
            atSwitch_ns = flight.time_ns;
            flight.ion = forward ? &ion2 : &ion1;
            // The new ion starts with the energy given for it, not with what the first one had
            // left.
            flight.energy_MeVu = forward ? energy2_MeVu : energy1_MeVu;
        }
        if (!forward && b == from) break;
    }
    out[2] = flight.time_ns;
    // out[0] belongs to ion1 and out[1] to ion2 whichever way the walk went. Forward with 120 ns
    // in all and the switch at 50 ns gives 50, 70, 120; backward the same line reaches the switch
    // at 70 ns and fills in the same three.
    out[forward ? 0 : 1] = atSwitch_ns;
    out[forward ? 1 : 0] = flight.time_ns - atSwitch_ns;
    return Reduce(flight.time_ns, bunch);
}
