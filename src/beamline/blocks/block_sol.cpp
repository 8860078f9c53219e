/*
 * Calculates the map of a solenoid and tunes its field until one chosen quantity is smallest.
 * TakeIncomingBeam fills the sizes, the central ray and the correlation in front of the solenoid.
 * CalcIonMatrix carries them through it and on to the target block, and SetEnergy repeats that for
 * one trial field after another. These steps share the beam members and tuningMatrix, so the
 * incoming beam must be filled before the outgoing sizes mean anything, and each trial overwrites
 * the results of the one before.
 */
#include "beamline/blocks/block_sol.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/optics/lineoptics.h"
#include "beamline/optics/testrays.h"
#include "beamline/transmissionanswers.h"
#include "nucdata/kinematics.h"
#include "numerics/distribution/distribution2.h"
#include "numerics/numericutilities.h"

#include <algorithm>
#include <cmath>
#include <utility>

BLOCK_Sol::BLOCK_Sol() : BLOCK_Optic(BlockKind::Solenoid), ClassCalculateForBlock(this)
{
    SetSlitsInUse(false, false);
    elementMode = ElementMode::Element;
    SetLength();
}

// Both arguments are ignored, as the cell alone decides the length. A coil of 0.5 m in a cell of 2
// m gives a coefficient of 0.25; the lower limit avoids a division by zero for an empty cell.
void BLOCK_Sol::SetLength(double, bool)
{
    length_m = OwnLength();
    fieldLengthCoefficient = solenoid.coilLength / std::max(length_m, 1e-5);
}

// ---- map

bool BLOCK_Sol::UpdateMatrix(bool onlyWhenPermitted)
{
    if (onlyWhenPermitted && !CanRecalculate()) return false;
    UpdateSolenoidMatrix();
    return true;
}

void BLOCK_Sol::UpdateSolenoidMatrix(const Cproj* ion)
{
    if (ion) solenoid.CalcMatrix(*ion, direction, softCorrections);
    else {
        // The setting fragment is taken with the energy it has behind the previous enabled block,
        // or 0 if there is none.
        const BLOCK* before = GetPrevEnabled();
        const double energy = before ? before->CalcEnergyAfter(SettingFragment()) : 0;
        const TravellingIon fragment = SettingIon();
        solenoid.CalcMatrixAt(BrhoFromEnergy(energy, fragment.GetIonMassAtOwnQ(), fragment.charge), direction,
                              softCorrections);
    }
    matrix = solenoid.matrix;    // m and rad are mm and mrad
}

void BLOCK_Sol::CalcIonMatrix(const Creglage& ion, double energy_MeVu, bool updateGeometry, BLOCK* targetBlock)
{
    const TravellingIon charged = IonInBlockAt(*this, ion, energy_MeVu);
    const double brho_Tm = BrhoFromEnergy(energy_MeVu, charged.GetIonMassAtOwnQ(), charged.charge);
    solenoid.CalcMatrixAt(brho_Tm, direction, softCorrections, nullptr, -1, updateGeometry);
    tuningMatrix = solenoid.matrix;
    // Only a target further down extends the map. Each later block multiplies from the left
    // because it acts after the ones before it, and blocks that are not optical are passed over.
    if (targetBlock && targetBlock != this && IsBefore(targetBlock))
        for (BLOCK* b = GetNextEnabled(); b; b = b->GetNextEnabled()) {
            if (b->IsOptical()) tuningMatrix = static_cast<BLOCK_Optic*>(b)->matrix.Multiply(tuningMatrix);
            if (b == targetBlock) break;
        }
    for (int i = 0; i < 6; ++i) {
        // The square of the size is the sum over all pairs of coordinates, with their correlation.
        // Elements 1 and 2 with sizes 3 and 2 contribute 3 and 4: uncorrelated they give 5, with
        // correlation 1 they give 7, with -1 only 1. The limit at 0 keeps rounding from giving the
        // root a negative number.
        double variance = 0;
        for (int j = 0; j < 6; ++j)
            for (int k = 0; k < 6; ++k)
                variance += tuningMatrix(i, j) * incomingSigmas[j] * incomingCorrelation(j, k) * incomingSigmas[k] *
                            tuningMatrix(i, k);
        outgoingSigmas[i] = std::sqrt(std::max(variance, 0.0));
    }
    outgoingRay = tuningMatrix.Multiply(incomingRay);
    for (BEAM* beam : {&outgoingSigmas, &outgoingRay}) {
        const double size = beam->Norm2of13(), angle = beam->Norm2();
        (*beam)[4] = size;
        (*beam)[5] = angle;
    }
    // The incoming beam has the line before the solenoid behind it already; only the matrix elements still need it.
    if (const BLOCK_Optic* before = useGlobalMatrix ? FindOpticalUpstream(GetPrevEnabled()) : nullptr)
        tuningMatrix = tuningMatrix.Multiply(before->cumulative);
}

// ---- tuning

void BLOCK_Sol::SplitSelection(int& group, int& index) const
{
    // 18 gives group 2 and index 6, which SetEnergy reads as row 1, column 2 of the 4 x 4
    // transverse part, both counted from 0.
    group = tuningParameter < 6 ? 0 : tuningParameter < 12 ? 1 : 2;
    index = tuningParameter - 6 * group;
}

namespace
{
// The minimum nearest to the middle of a grid with the points 0 to last: downhill in both directions at once.
template <class Function>
int FindNearestMinimum(int last, double atMiddle, Function value)
{
    // The walks take turns, one step each, and a walk stops at the first value that is not lower.
    // The search ends when a walk that has moved stops, when both stop or when one reaches the end
    // of the grid, so no point outside is asked for. With 6, 5, 4, 4.5 at the points 1 to 4 and
    // the middle at 2, the upward walk returns 3. If neither walk moves, the middle itself is
    // returned.
    struct Walk {
        int direction, place;
        double best;
        bool stopped, found;
    };
    Walk walks[2] = {{1, last / 2, atMiddle, false, false}, {-1, last / 2, atMiddle, false, false}};
    const auto done = [&] {
        const auto& [up, down] = walks;
        return up.place == last || down.place == 0 || (up.stopped && down.stopped) || (up.stopped && up.found) ||
               (down.stopped && down.found);
    };
    while (!done())
        for (Walk& walk : walks) {
            if (walk.stopped || done()) continue;
            const double next = value(walk.place + walk.direction);
            walk.stopped = !(next < walk.best);
            if (walk.stopped) continue;
            walk.place += walk.direction;
            walk.best = next;
            walk.found = true;
        }
    return walks[1].best < walks[0].best ? walks[1].place : walks[0].place;
}
}    // namespace

void BLOCK_Sol::SetEnergy(double momentum)
{
    const Creglage& fragment = SettingFragment();
    const double energy = EnergyFromMomentum(fragment, momentum);
    int group, index;
    SplitSelection(group, index);
    // Keeps a selection out of range from reading beyond the beam or the matrix.
    index = std::clamp(index, 0, group == 2 ? 15 : 5);
    BLOCK* target = FindTargetBlock();
    if (group != 2) {    // the beam as it is now, not as it was when somebody last asked
        RecalculateOptics();
        Incoming beam;
        TakeIncomingBeam(beam);
    }

    // fields from a tenth to ten times the present one
    constexpr int last = 1024;
    // The lower limit gives a solenoid without field a range to search. Point 0 is a tenth of the
    // present field, 512 the field itself and 1024 ten times it; neighbours differ by about 0.45
    // %.
    const double present = std::max(solenoid.maxField, 0.1);
    const auto fieldAt = [&](int i) { return present * std::pow(10, 2. * i / last - 1); };
    // Each call leaves its trial field in the solenoid, so the field has to be assigned again once
    // the search is over.
    const auto quantity = [&](double field) {
        solenoid.maxField = field;
        CalcIonMatrix(fragment, energy, false, target);
        if (group == 2) return std::abs(tuningMatrix(index / 4, index % 4));
        return std::abs((group == 0 ? outgoingSigmas : outgoingRay)[index]);
    };

    const double start = quantity(present);
    const int best = FindNearestMinimum(last, start, [&](int i) { return quantity(fieldAt(i)); });
    // The grid only finds the right valley. One step to either side of its best point encloses the
    // minimum for the fine search, cut off at the ends of the grid.
    double low = fieldAt(std::max(best - 1, 0)), high = fieldAt(std::min(best + 1, last));
    if (quantity(low) == start && quantity(high) == start) low = high = present;    // no incoming beam, nothing to focus
    solenoid.maxField = FindMinimum(low, high, 1e-7 * high, quantity);
    const int mode = std::exchange(solenoid.fieldMode, int(o_solenoid::FieldGiven));    // the current follows this once
    solenoid.UpdateGeometry();
    solenoid.fieldMode = mode;
    // The trials changed tuningMatrix and the solenoid, not the matrix of this block, so the line
    // learns of the final field only here.
    RecalculateOptics();
}

// ---- incoming beam

// The optics since the start, where the coordinates do not depend on each other.
void BLOCK_Sol::FindCorrelation(const BEAM& atStart)
{
    // Stays the unit matrix, that is no correlation, when no optical block lies before. The
    // diagonal remains 1 even for a coordinate without any spread.
    incomingCorrelation.SetUnit();
    const BLOCK_Optic* const before = FindOpticalUpstream(GetPrevEnabled());
    if (!before) return;
    BEAM sizes;
    sizes.TransportSizes(before->cumulative, atStart);
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) {
            // Covariance of two coordinates that grow from the same independent start values.
            // Divided by both sizes it becomes the correlation: 8 with sizes 5 and 2 gives 0.8.
            double sum = 0;
            for (int k = 0; k < 6; ++k) sum += before->cumulative(i, k) * Sqr(atStart[k]) * before->cumulative(j, k);
            if (i != j) incomingCorrelation(i, j) = sum / std::max(sizes[i] * sizes[j], 1e-30);
        }
}

bool BLOCK_Sol::TakeIncomingBeam(Incoming& beam)
{
    incomingSigmas = BEAM();
    incomingRay = BEAM();
    BEAM atStart = BeamEmittance();
    const Creglage& fragment = SettingFragment();
    BLOCK* before = GetPrevEnabled();
    bool transmitted = false;
    if (before && AskTransmission().transmitSettingFragment) {
        // Cleared first, or a distribution left from an earlier calculation would pass for a
        // transmitted fragment.
        before->planes[0].positionOut.Clear();
        AskTransmission().transmitSettingFragment();
        transmitted = before->planes[0].positionOut.GetMaxValue() > 0;
    }
    if (transmitted) {
        for (int p = 0; p < 2; ++p) {
            BLOCK_Component& plane = before->planes[p];
            incomingRay[2 * p] = plane.positionOut.GetMean();
            incomingSigmas[2 * p] = plane.positionOut.GetSigma();
            incomingRay[2 * p + 1] = plane.angle.GetMean();
            incomingSigmas[2 * p + 1] = plane.angle.GetSigma();
            // The correlation has to start from the same transmitted beam, so the sizes found at
            // the stripper replace those of the emittance.
            BLOCK_Component& behindTarget = Blocks().Stripper().planes[p];
            atStart[2 * p] = behindTarget.positionOut.GetSigma();
            atStart[2 * p + 1] = behindTarget.angle.GetSigma();
        }
        beam.momentum = before->momentumOut.GetMean();
        const double spread = before->momentumOut.GetSigma();
        beam.energy_MeVu = EnergyFromMomentum(fragment, beam.momentum);
        beam.energySpread_MeVu = EnergyFromMomentum(fragment, beam.momentum + spread) - beam.energy_MeVu;
        // Limited only after the spread has been taken, which is a difference from the energy as
        // it was found.
        beam.energy_MeVu = std::max(beam.energy_MeVu, 0.1);
        beam.momentumSpread_percent = spread;
    } else {
        TestRayRequest request;
        request.ion = &fragment;
        request.energyBlock = request.x = request.y = before;
        TraceTestRays(request);
        // A ray without a result counts as 0, so that the marker for a missing value does not
        // enter the beam.
        const auto known = [](double value) { return HasValue(value) ? value : 0; };
        incomingRay[0] = known(request.positionX_mm.mean);
        incomingRay[2] = known(request.positionY_mm.mean);
        incomingSigmas[0] = known(request.positionX_mm.width);
        incomingSigmas[2] = known(request.positionY_mm.width);
        for (int angle : {1, 3}) incomingSigmas[angle] = before->GetBeamValueAt(angle);
        beam.energy_MeVu = std::max(known(request.energyThere_MeVu.mean), 0.1);
        beam.energySpread_MeVu = known(request.energyThere_MeVu.width);
        beam.momentum = MomentumFromEnergy(fragment, beam.energy_MeVu);
        beam.momentumSpread_percent =
            MomentumFromEnergy(fragment, beam.energy_MeVu + beam.energySpread_MeVu) - beam.momentum;
    }
    // Up to here both branches hold the spread in units of momentum. A spread of 5 at a momentum
    // of 500 becomes 1 %.
    beam.momentumSpread_percent *= 100 / std::max(beam.momentum, 0.01);
    incomingSigmas[4] = BeamEmittance()[4];
    incomingSigmas[5] = atStart[5] = beam.momentumSpread_percent;
    // Comes last because it needs the final start values, including the momentum spread in
    // percent.
    FindCorrelation(atStart);
    return transmitted;
}
