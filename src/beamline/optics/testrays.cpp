/*
 * Follows an ion through the beam line with four test rays of different energy and fills in the
 * energy, time of flight, loss and position that a request asks for, with their widths. The rays
 * carry what goes with the energy, a matrix of second moments carries the spot, and one number the
 * energy spread within each ray. A Tracer serves one request: Start sets the energies, then Run
 * takes the blocks in order, and each step changes the bundle that the next one reads. Reactions
 * and energies left open need the functions held by AskTransmission.
 */
#include "beamline/optics/testrays.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/detectorresolution.h"
#include "beamline/optics/deviation.h"
#include "beamline/optics/lineoptics.h"
#include "beamline/transmissionanswers.h"
#include "beamline/travellingion.h"
#include "nucdata/collision/losscrosssection.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "nucdata/proj.h"
#include "numerics/numericutilities.h"
#include "platform/options.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr double SigmaPerDistance = 0.5;    // the rays E - dE and E + dE stand at one sigma

double Quadrature(double a, double b, double c = 0, double d = 0) { return std::sqrt(a * a + b * b + c * c + d * d); }
}    // namespace

// ---- the bundle

PhysLine::PhysLine(const Creglage& ion, double halfX_mm, double halfY_mm, double energy_MeVu, double width_MeVu)
    : ion(ion)
{
    SetEnergies(energy_MeVu, width_MeVu);
    Widen(0, halfX_mm);
    Widen(1, halfY_mm);
}

// Places and spot stay, so a reaction product goes on from where its parent arrived; only the
// energies start anew.
void PhysLine::SetIon(const Creglage& newIon, double energy_MeVu, double width_MeVu)
{
    ion = newIon;
    SetEnergies(energy_MeVu, width_MeVu);
}

void PhysLine::SetEnergies(double energy_MeVu, double width_MeVu)
{
    // In widths from the centre: rays 0 and 1 are the inner pair, 2 and 3 the outer ones on the
    // same sides. Energy 100 and width 1 give 99, 101, 97 and 103. Transport and ApplySlits rely
    // on this numbering.
    constexpr double place[4] = {-1, 1, -3, 3};
    for (int i = 0; i < 4; ++i) rays[i].energy_MeVu = std::max(energy_MeVu + place[i] * width_MeVu, 0.0);
    energySpread_MeVu = 0;    // the width stands in the rays
}

void PhysLine::ChangeEnergies(double energy_MeVu, double width_MeVu)
{
    // The rays keep their relative distances: from mean 100 and width 2 to mean 101 and width 1
    // the stretch is 0.5, and a ray at 106 comes to 104. The floor avoids a division by zero for a
    // bundle without width.
    const double before = GetMeanEnergy(), stretch = width_MeVu / std::max(GetEnergyWidth(), 1e-30);
    for (TestRay& ray : rays) ray.energy_MeVu = std::max(energy_MeVu + stretch * (ray.energy_MeVu - before), 0.0);
    energySpread_MeVu *= stretch;
}

void PhysLine::Shift(int coordinate, double by)
{
    for (TestRay& ray : rays) ray.place[coordinate] += by;
}

// The diagonal holds squares, so widths add in quadrature: 3 mm and then 4 mm give 5 mm.
void PhysLine::Widen(int plane, double width_mm) { spread[2 * plane][2 * plane] += Sqr(width_mm); }

double PhysLine::GetMomentum(int i) const { return MomentumFromEnergy(ion, rays[i].energy_MeVu); }

double PhysLine::GetEnergyWidth() const
{
    return Quadrature(energySpread_MeVu, SigmaPerDistance * (rays[0].energy_MeVu - rays[1].energy_MeVu));
}

double PhysLine::GetLowEnergy() const { return std::max(GetMeanEnergy() - GetEnergyWidth(), 0.0); }

double PhysLine::GetMean(int plane) const { return (Position(0, plane) + Position(1, plane)) / 2; }

double PhysLine::GetWidth(int plane) const
{
    // Two independent parts: the spot that belongs to each ray, and half the distance between the
    // inner rays, which comes from their different energies.
    return Quadrature(GetSpread(plane), SigmaPerDistance * (Position(0, plane) - Position(1, plane)));
}

double PhysLine::GetSpread(int plane) const { return std::sqrt(std::max(spread[2 * plane][2 * plane], 0.0)); }

// What the spot and the spread of the energy become behind a block.
void PhysLine::TransportSpread(const MATRIX& own, const std::function<double(double)>& deviation)
{
    const double mean = GetMeanEnergy();
    // How much further from the setting an ion lies that is faster than the mean by the spread
    // within a ray. Only this difference widens the spot; the deviation of the mean itself already
    // moves the rays.
    const double delta = deviation(MomentumFromEnergy(ion, mean + energySpread_MeVu)) -
                         deviation(MomentumFromEnergy(ion, mean));
    // The product own * spread is finished before spread is overwritten, since each new element
    // needs the old ones of a whole row and column.
    double half[4][4] = {};
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 4; ++k)
            for (int j = 0; j < 4; ++j) half[i][j] += own(i, k) * spread[k][j];
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) {
            // The dispersion contributes to position and angle together, so the mixed terms are
            // kept; a later drift turns an angle into width through them.
            spread[i][j] = own(i, 5) * own(j, 5) * delta * delta;
            for (int k = 0; k < 4; ++k) spread[i][j] += half[i][k] * own(j, k);
        }
}

void PhysLine::Transport(const MATRIX& own, const std::function<double(double)>& deviation)
{
    double momentum[4];
    for (int i = 0; i < 4; ++i) {
        momentum[i] = GetMomentum(i);
        const double delta = deviation(momentum[i]);
        // With the angles: a drift behind a single magnet adds to its dispersion, and a turn takes it to the other plane.
        const std::array<double, 4> before = rays[i].place;
        for (int j = 0; j < 4; ++j) {
            rays[i].place[j] = own(j, 5) * delta;
            for (int k = 0; k < 4; ++k) rays[i].place[j] += own(j, k) * before[k];
        }
    }
    TransportSpread(own, deviation);

    // The outer rays stay outside; one that slits had moved can come to lie between the others.
    for (int p = 0; p < 2; ++p) {
        const double direction = Position(1, p) - Position(0, p);
        for (int outer = 2; outer < 4; ++outer) {
            const int inner = outer - 2;
            // Positive when the outer ray lies beyond its inner neighbour on its own side, for a
            // dispersion that goes up with the energy; direction below brings in the real sign.
            const double outwards = (Position(outer, p) - Position(inner, p)) * (outer == 2 ? -1 : 1);
            const bool wrong = direction == 0 ? outwards != 0 : outwards * direction < 0;
            // Without this order of momenta the inner rays say nothing about where the outer one
            // belongs, so it is left alone.
            const bool inOrder = outer == 2 ? momentum[2] <= momentum[0] : momentum[3] >= momentum[1];
            if (!wrong || !inOrder) continue;
            // Position and angle are both put on the line through the inner rays. With momenta 99
            // and 101 at -1 and 1 mm, an outer ray of momentum 103 that had come to 0.5 mm goes to
            // 3 mm.
            for (const int j : {2 * p, 2 * p + 1})
                rays[outer].place[j] =
                    InterpolateLinear(momentum[0], rays[0].place[j], momentum[1], rays[1].place[j], momentum[outer]);
        }
    }
}

// Moves the rays to where the beam stands behind the slits, one plane after the other, so the
// second plane starts from what the first one left. The spot in the matrix of moments is not
// changed.
void PhysLine::ApplySlits(const BLOCK& block)
{
    constexpr int order[4] = {2, 0, 1, 3};    // by energy
    for (int p = 0; p < 2; ++p) {
        const SlitLimits& slits = block.planes[p].slits;
        const double width = std::abs(Position(1, p) - Position(0, p));
        if (!slits.IsUsed() || width < 1e-6) continue;    // without dispersion the slits select no energy
        double left = std::min(slits.GetLeft(), slits.GetRight()), right = std::max(slits.GetLeft(), slits.GetRight());
        // A narrower window is opened by 0.5 mm on both sides, which keeps room for four separate
        // rays.
        if (right - left < 1) left -= 0.5, right += 0.5;

        double momentum[4], coordinates[4][4];
        for (int k = 0; k < 4; ++k) {
            momentum[k] = GetMomentum(order[k]);
            // Copies, because the rays are rewritten one by one below while the interpolation
            // still needs all the old values.
            for (int j = 0; j < 4; ++j) coordinates[j][k] = rays[order[k]].place[j];
        }
        const double* const x = coordinates[2 * p];
        const double sign = x[3] < x[0] ? -1 : 1;    // of the dispersion
        const double low = std::min(x[0], x[3]), high = std::max(x[0], x[3]);
        if (low >= left && high <= right) continue;

        // The place tells the momentum where most of the width comes from it. At an image at which all momenta meet, the slits
        // cut the spot and select no energy; nor does a momentum far from all others come to slits that lie far off.
        const double slope = (x[2] - x[1]) / (momentum[2] - momentum[1]);    // mm per MeV/c
        // The part of the width, in mm, that one energy width makes through the dispersion.
        const double ofMomentum = slope * (MomentumFromEnergy(ion, GetHighEnergy()) - MomentumFromEnergy(ion, GetMeanEnergy()));
        const double centre = (x[1] + x[2]) / 2, middle = (left + right) / 2;
        const bool beside = high <= left || low >= right;
        // Measured from the middle of the slits to the nearer edge of the bundle. For rays from -3
        // to 3 mm and slits from 8 to 12 mm the distance is 7 mm, more than the 6 mm of the
        // bundle, so this is far off.
        const bool farOff = beside && std::max(middle - high, low - middle) > high - low;
        // The squares say that momentum makes more than half of the variance. For a width of 5 mm
        // a part of 4 mm is enough (32 > 25), one of 3 mm is not (18 < 25).
        const bool selects = !farOff && 2 * ofMomentum * ofMomentum > GetWidth(p) * GetWidth(p);

        double cut[4];
        if (beside) {
            // No ray passes, so the bundle is placed as a narrow group, 1 mm wide in all, about
            // the middle of the slits. The sign keeps the low energies on their side.
            constexpr double place[4] = {-0.5, -0.2, 0.2, 0.5};
            for (int k = 0; k < 4; ++k) cut[k] = middle + sign * place[k];
        } else {
            if (high - low < 0.05) continue;
            // mean and width of the part of a Gaussian between the slits
            const double a = std::max(low, left), b = std::min(high, right);
            const double sigma = std::max(SigmaPerDistance * width, 1e-3);
            const double u = (a - centre) / sigma, v = (b - centre) / sigma;
            const auto density = [](double t) { return std::exp(-t * t / 2) * 0.3989422804014327; };
            const double share = (std::erf(v * M_SQRT1_2) - std::erf(u * M_SQRT1_2)) / 2;
            double mean = (a + b) / 2, rms = (b - a) / 3.4641016151377544;    // so far out it is flat
            if (share > 1e-6) {
                // For rays at -3, -1, 1 and 3 mm and slits at +-1 mm, u and v are -1 and 1. The
                // share is 0.68, the mean stays at 0 and the rms falls from 1 to 0.54 mm, so the
                // rays go to -1, -0.54, 0.54 and 1 mm.
                const double shift = (density(u) - density(v)) / share;
                mean = centre + sigma * shift;
                const double variance = 1 + (u * density(u) - v * density(v)) / share - shift * shift;
                rms = sigma * std::sqrt(std::max(variance, 0.0));
            }
            // Keeps the inner rays off the edges, where the outer ones stand; the quarter leaves
            // room for this in a very narrow cut too.
            const double inside = std::min(0.01, (b - a) / 4);
            const double lower = std::clamp(mean - rms, a + inside, b - inside);
            const double upper = std::clamp(mean + rms, a + inside, b - inside);
            const double ascending[4] = {a, lower, upper, b};
            // With a negative dispersion the lowest energy stands at the largest coordinate, so
            // the list is read backwards.
            for (int k = 0; k < 4; ++k) cut[k] = ascending[sign > 0 ? k : 3 - k];
        }

        // what stands at the new places
        for (int k = 0; k < 4; ++k) {
            // Three neighbouring rays carry each parabola: the lower three on the low-energy side
            // of the centre, the upper three on the other.
            const int i = (cut[k] - centre) * sign < 0 ? 0 : 1;    // the rays on this side of the centre
            const auto at = [&](const double* y) {
                return InterpolateQuadratic(x[i], y[i], x[i + 1], y[i + 1], x[i + 2], y[i + 2], cut[k]);
            };
            TestRay& ray = rays[order[k]];
            // If the slits only cut the spot, energy and angle stay and just the position changes.
            if (selects) {
                for (int j = 0; j < 4; ++j) ray.place[j] = at(coordinates[j]);
                ray.energy_MeVu = std::max(EnergyFromMomentum(ion, std::max(at(momentum), 0.0)), 0.0);
            }
            // Set directly after the interpolation, so the ray stands exactly at its new place.
            ray.place[2 * p] = cut[k];
        }
    }
}

// ---- the way through the line

void TestRayRequest::ClearTableRange() { dE = dE2 = TKE = x = x2 = y = tofStart = tofStop = energyBlock = nullptr; }

namespace
{
class Tracer {
public:
    explicit Tracer(TestRayRequest& request) : request(request) {}
    bool Run(const BLOCK* end = nullptr);    // up to the entrance of that block; false: the ion does not start
    RFArrival GetArrival(const BLOCK* b) const;

private:
    TestRayRequest& request;
    // Needs request.ion, and request must stay declared before it, as members are initialised in
    // the order of declaration. The energies here are placeholders that Start replaces.
    PhysLine bundle{*request.ion, BeamEmittance()[0], BeamEmittance()[2], 0, 0};
    double startEnergy = 0;
    BLOCK* reactionBlock = nullptr;
    TransmissionAnswers::Secondary secondary{};
    bool reacted = false;
    double parentLow_MeVu = 0, parentHigh_MeVu = 0;    // as it arrives at the reaction
    double energyStraggling2 = 0, angularStraggling2 = 0, survival = 1;
    double lastEnergyStraggling = 0, lastAngularStraggling = 0, lastSurvival = 1;

    bool Start();
    void PassOptics(BLOCK_Optic* b);
    void PassRf(BLOCK_Optic* b);
    void PassMaterial(const BLOCK* b);    // or the gas of a separator
    void MeasureTof(const BLOCK* b);
    void MeasureTotalEnergy(const BLOCK* b);
    void MeasurePositions(const BLOCK* b);
    void ReportEnergy(const BLOCK* b);
    TravellingIon IonAt(const BLOCK* b, Side side = Side::Before) const
    {
        return IonInBlockAt(*b, bundle.GetIon(), bundle.GetMeanEnergy(), side);
    }

    struct Times {
        FlightTime low, high;    // of the low and the high energy of the bundle
        bool Defined() const { return HasValue(low.raw) && HasValue(high.raw); }
        double Mean() const { return std::abs(low.reduced + high.reduced) / 2; }
        // From the raw times, since the reduced ones can jump by a period of the RF between the
        // two energies.
        double Spread() const { return std::abs(high.raw - low.raw) / 2; }
    };
    Times GetTimes(const BLOCK* from, const BLOCK* to) const;
};

// Settles ion, energies and starting place. Returns false when a reaction or an optimum is needed
// and cannot be had.
bool Tracer::Start()
{
    const TransmissionAnswers& ask = AskTransmission();
    double energy = request.energy_MeVu, width = request.width_MeVu;
    if (request.mode >= 9 && request.mode <= 11) {
        // Modes 9 to 11 stand for stages 0 to 2. The bundle then starts as the primary beam, and
        // the ion of the request takes over at the reaction block.
        const int stage = request.mode - 9;
        reactionBlock = FindChargeChangingBlock(stage);
        if (!reactionBlock || !ask.secondaryReaction || !ask.secondaryReaction(stage, *request.ion, secondary)) return false;
        energy = secondary.primaryEnergy_MeVu;
        width = secondary.primaryWidth_MeVu;
        bundle.SetIon(secondary.primary, energy, width);
    } else {
        // A negative energy or width asks for the values of the setting; both are then replaced,
        // even if only one was negative.
        if (energy < 0 || width < 0) {
            if (!ask.settingOptimum) return false;
            const TransmissionAnswers::Optimum optimum = ask.settingOptimum(*request.ion);
            if (!(optimum.momentum > 0)) return false;
            energy = optimum.energy_MeVu;
            width = optimum.width_MeVu;
        }
        bundle.SetEnergies(energy, width);
    }
    startEnergy = energy;
    for (const int position : {0, 2}) bundle.Shift(position, BeamAxisOffset()[position]);
    bundle.ApplySlits(Blocks().Target());
    return true;
}

// The order within a block matters: optics and slits first, then the measurements at its entrance,
// then the loss in its material, and last the energy behind it. A skipped block measures nothing,
// and its part of the request keeps the values it had.
bool Tracer::Run(const BLOCK* end)
{
    if (!Start()) return false;
    if (request.energyBlock == &Blocks().Stripper()) ReportEnergy(request.energyBlock);
    for (BLOCK* b = Blocks().Stripper().GetNext(); b && b != end; b = b->GetNext()) {
        if (!b->IsEnabled() || b->GetKind() == BlockKind::Fit) continue;
        // Done first, because the optics and the RF devices are handed this ion and work with its
        // charge.
        bundle.GetIon().SetQ(IonAt(b).GetQ());
        if (b->IsOptical()) PassOptics(static_cast<BLOCK_Optic*>(b));
        bundle.ApplySlits(*b);
        if (b == request.tofStop && bundle.GetMeanEnergy() > 0) MeasureTof(b);
        if (b == request.TKE && b->IsMaterialBlock()) MeasureTotalEnergy(b);
        MeasurePositions(b);
        // Before the material, as the flight time of the primary ends with the energy it arrives
        // with.
        if (b == reactionBlock) parentLow_MeVu = bundle.GetLowEnergy(), parentHigh_MeVu = bundle.GetHighEnergy();
        if (b->IsMaterialBlock()) PassMaterial(b);
        if (b == request.energyBlock) ReportEnergy(b);
        // After the report, so an energy asked for at the reaction block is still that of the
        // primary. Straggling and survival go on adding up across the change.
        if (b == reactionBlock) {
            bundle.SetIon(*request.ion, secondary.energy_MeVu, secondary.width_MeVu);
            startEnergy = secondary.energy_MeVu;
            reacted = true;
        }
    }
    return true;
}

void Tracer::PassOptics(BLOCK_Optic* b)
{
    const Creglage& ion = bundle.GetIon();
    if (b->IsGasFilledSeparator()) PassMaterial(b);    // it is set for the momentum behind its gas
    // The axis of the line moves, not the beam, so the rays get the opposite sign in the new
    // coordinates.
    if (b->GetKind() == BlockKind::Shift)
        for (int i = 0; i < 4; ++i) bundle.Shift(i, -static_cast<const BLOCK_Shift*>(b)->shift[i]);
    // The units are changed on a copy; the block keeps its own matrix as it is.
    MATRIX own = b->matrix;
    own.SetUnits(OpticsUnits::Mm);
    // The reference energy belongs to the block and the starting energy; where there is none, the
    // bundle passes without transport.
    if (const double onAxis = b->CalcEnergyAt2(ion, startEnergy); onAxis > 0) {
        Deviation deviation(*b, IonAt(b));
        bundle.Transport(own, [&](double momentum) { return deviation.At(momentum, onAxis); });
    }
    // Comes last, so the kick acts on rays that already stand behind the matrix of the block.
    if (b->GetKind() == BlockKind::RFsepar || b->GetKind() == BlockKind::RFbuncher) PassRf(b);
}

Tracer::Times Tracer::GetTimes(const BLOCK* from, const BLOCK* to) const
{
    // Behind a reaction the way has two legs, the parent's with its own energy and the product's.
    // Low goes with low and high with high, which gives the two ends of the time window.
    const auto time = [&](double energy, double primaryEnergy) -> FlightTime {
        const Creglage& ion = bundle.GetIon();
        if (!reacted) return CalcFlightTimeModRF(ion, request.bunch, energy, from, to, false);
        double parts[3];
        const double reduced = CalcFlightTimes(secondary.primary, ion, request.bunch, parts, primaryEnergy, energy, from,
                                               reactionBlock, to, false);
        return {parts[2], reduced};
    };
    return {time(bundle.GetLowEnergy(), parentLow_MeVu), time(bundle.GetHighEnergy(), parentHigh_MeVu)};
}

// Three points for a field that changes with time, ordered by rising energy and falling time: the
// slow ion comes last. The small least widths keep the points apart when the bundle has no spread.
RFArrival Tracer::GetArrival(const BLOCK* b) const
{
    const Times times = GetTimes(&Blocks().Target(), b);
    if (!times.Defined()) return {};
    const double E = bundle.GetMeanEnergy(), dE = std::max(bundle.GetEnergyWidth(), 1e-6 * E);
    const double t = (times.low.raw + times.high.raw) / 2, dt = std::max(times.Spread(), 1e-8 * t);
    return {{std::max(E - dE, 0.0), E, E + dE}, {t + dt, t, std::max(t - dt, 0.0)}};
}

void Tracer::PassRf(BLOCK_Optic* b)
{
    const RFArrival arrival = GetArrival(b);
    if (!arrival.Arrives()) return;
    // A field that works by the time of arrival: for the mean ion, a fast one and a slow one.
    const Creglage& ion = bundle.GetIon();
    const auto effect = [&](auto&& of) -> TestRayRequest::Value {
        const auto ofRay = [&](int i) { return of(arrival.energy_MeVu[i], arrival.time_ns[i]); };
        const double slow = ofRay(0), mean = ofRay(1), fast = ofRay(2);
        // The mean ion counts twice. Effects of 1, 3 and 5 give a mean of 3 and a width of 2;
        // where the field curves, the outer ions pull the mean to their side.
        return {(2 * mean + fast + slow) / 4, Quadrature(mean - fast, slow - mean) * M_SQRT1_2};
    };
    if (b->GetKind() == BlockKind::RFsepar) {
        const auto& separator = *static_cast<const BLOCK_Kicker*>(b);
        const auto kick = effect([&](double E, double time) { return separator.CalcKick(ion, E, time); });
        bundle.Widen(separator.plane, kick.width);
        // The kick enters as a displacement in mm of the position in the separator's plane, not as
        // an angle.
        bundle.Shift(2 * separator.plane, kick.mean);
    } else {
        const auto& buncher = *static_cast<const BLOCK_Buncher*>(b);
        const auto energy = effect([&](double E, double time) { return buncher.CalcEnergyKick(ion, E, time); });
        // The result is taken as the new mean energy and width, not as a change to be added.
        bundle.ChangeEnergies(energy.mean, energy.width);
    }
}

void Tracer::MeasureTof(const BLOCK* b)
{
    if (!request.tofStart) return;
    const Times times = GetTimes(request.tofStart, b);
    if (!times.Defined()) return;
    const bool withRf = Settings().plots.acquisitionStart != 0;
    const double raw = (times.low.raw + times.high.raw) / 2;
    const double spread = std::max(times.Spread(), 1e-8 * raw);
    double tof = times.Mean();
    // a window that wraps around the period of the RF
    const double reducedStep = times.high.reduced - times.low.reduced, rawStep = times.high.raw - times.low.raw;
    // The slow ion must have the longer time in both counts. With a period of 50 ns, raw times of
    // 103 and 98 ns can be reduced to 3 and 48 ns; their mean, 25.5 ns, lies near neither, so the
    // smaller one is taken, 3 ns, but no less than the spread.
    if (withRf && reducedStep * rawStep < 0) tof = std::max(std::min(times.low.reduced, times.high.reduced), spread);
    const double resolution = TimeResolution(*request.tofStart, *b);

    request.tof_ns = {tof, Quadrature(spread, resolution)};
    request.rawTof_ns = raw;
    request.tofSpread_ns = spread;
    request.timeResolution_ns = resolution;
    const TravellingIon ion = IonAt(b);
    // The charge is kept at 1 or more, as the ratio below divides by it.
    const double mass = ion.GetIonMassAtOwnQ(), Q = std::max(ion.charge, 1.0);
    const double beta = BetaFromEnergy(bundle.GetMeanEnergy());
    request.beta = beta;
    request.betaSpread = raw > 0 ? beta * spread / raw : 0;
    request.betaResolution = raw > 0 ? beta * resolution / raw : 0;
    request.massToCharge = mass / Q;
    request.massMinus2Q = mass - 2 * Q;
    request.massMinus3Q = mass - 3 * Q;
    // Mass over charge goes as 1 / (beta * gamma) at a given rigidity, so a relative error of beta
    // counts gamma squared times. At beta 0.6 the factor is 1 / (1 - 0.36), about 1.56.
    request.massToChargeWidth = beta > 0 && beta < 1 ? mass / Q * request.betaResolution / beta / (1 - beta * beta) : 0;
}

// Called before PassMaterial, so this is the energy at the entrance. Run has checked that the
// block is a material, which the cast relies on.
void Tracer::MeasureTotalEnergy(const BLOCK* b)
{
    const Creglage& ion = bundle.GetIon();
    const Compound& detector = static_cast<const BLOCK_Compound*>(b)->material;
    const double mass = ion.GetNuclearMass();
    const double half = (bundle.GetHighEnergy() - bundle.GetLowEnergy()) / 2;    // MeV/u
    const double mean = (bundle.GetHighEnergy() + bundle.GetLowEnergy()) / 2;
    const double total = mass * mean;
    request.totalEnergy_MeV = {total, Quadrature(mass * half, EnergyResolution(detector, total))};

    // A copy is set to a thickness equal to the range and then read in the detector's unit.
    Compound layer = detector;    // knows how a range looks in the unit that is shown
    const auto shown = [&](double thickness_mgcm2) {
        layer.SetThickness(thickness_mgcm2, ThicknessUnit::MgCm2Path);
        return layer.GetThicknessInUnit(detector.GetUnit());
    };
    const double spread = (GetRange(ion, mean + half, detector) - GetRange(ion, std::max(mean - half, 0.0), detector)) / 2;
    request.range = {shown(GetRange(ion, mean, detector)),
                     shown(Quadrature(spread, GetRangeStraggling(ion, mean, detector)))};
}

void Tracer::MeasurePositions(const BLOCK* b)
{
    const auto measure = [&](const BLOCK* detector, int plane, TestRayRequest::Value& value) {
        if (b != detector) return;
        double resolution = 0;
        if (b->IsMaterialBlock()) {
            const Compound& material = static_cast<const BLOCK_Compound*>(b)->material;
            resolution = plane == 0 ? material.GetResolutionCoef1() : material.GetResolutionCoef2();
        }
        // The traced width is not allowed below the beam size that the block already holds for
        // this plane.
        const double size = std::max(bundle.GetWidth(plane), b->GetBeamValueAt(2 * plane));
        value = {bundle.GetMean(plane), Quadrature(size, resolution)};
    };
    measure(request.x, 0, request.positionX_mm);
    measure(request.x2, 0, request.positionX2_mm);
    measure(request.y, 1, request.positionY_mm);
}

void Tracer::PassMaterial(const BLOCK* b)
{
    const Compound* const layer = LayerOf(*b);
    // Leaves everything as it was, the values for the last layer included.
    if (!layer || !(layer->GetEntry3() > 0)) return;
    const Compound& material = *layer;
    const double t = material.GetEntry3();
    // A shaped layer has another thickness at each place; the gas of a separator counts as even.
    const auto thicknessAt = [&](double x_mm, double y_mm) {
        return b->IsMaterialBlock() ? static_cast<const BLOCK_Compound*>(b)->GetThicknessAt(x_mm, y_mm) : t;
    };
    const Creglage& ion = bundle.GetIon();
    const IonRange range = SelectRangeTable(ion, material);
    const auto behind = [&](double energy, double thickness) {
        return thickness > 0 ? range.GetEnergyAfterLayer(energy, thickness) : energy;
    };
    // Taken before the rays lose energy below; the loss in MeV and the straggling both refer to
    // the energy at the entrance.
    const double E = bundle.GetMeanEnergy(), mass = ion.GetNuclearMass();
    const double energyBehind = behind(E, t), loss = mass * (E - energyBehind);

    lastEnergyStraggling = GetEnergyStraggling(ion, E, material, t);
    lastAngularStraggling = GetAngularStraggling(ion, E, material, t);
    energyStraggling2 += Sqr(lastEnergyStraggling);
    angularStraggling2 += Sqr(lastAngularStraggling);

    // every ray on its own path
    double rayLoss[4];
    // Through a wedge the rays meet different thicknesses, so the layer can narrow or widen the
    // bundle in energy. Places are not changed here.
    for (int i = 0; i < 4; ++i) {
        PhysLine::TestRay& ray = bundle.rays[i];
        const double after = behind(ray.energy_MeVu, thicknessAt(ray.place[0], ray.place[2]));
        rayLoss[i] = ray.energy_MeVu - after;
        ray.energy_MeVu = after;
    }
    const double raySpread = mass * std::abs(rayLoss[0] - rayLoss[1]) / 2;

    // what widens the energy of every ray: uneven thickness, straggling, and the width that came along
    const double W = bundle.energySpread_MeVu, low = std::max(E - W, 0.0), high = E + W;
    // The spot covers a piece of a shaped layer; the change of thickness over one spot width
    // counts as unevenness.
    const double slope = std::abs(t - thicknessAt(bundle.GetSpread(0), bundle.GetSpread(1)));
    const double uneven = Quadrature(slope, material.GetThicknessError3());
    const double thicknessSpread = std::abs(behind(E, t - uneven) - behind(E, t + uneven)) / 2;
    // The spread within a ray grows where slow ions lose more. If 99 and 101 MeV/u come out at
    // 78.8 and 81.2, the half-width goes from 1 to 1.2, and the losses of 20.2 and 19.8 differ by
    // 0.2 to either side.
    const double lowBehind = behind(low, t), highBehind = behind(high, t);
    const double extraSpread = std::abs(highBehind - lowBehind) / 2;
    const double extraLossSpread = mass * std::abs((high - highBehind) - (low - lowBehind)) / 2;
    // The old spread is contained in extraSpread and must not be added again. A bundle that has
    // stopped has no spread left.
    bundle.energySpread_MeVu =
        bundle.GetMeanEnergy() > 0 ? Quadrature(thicknessSpread, lastEnergyStraggling, extraSpread) : 0;

    // The width of the signal without the differences between the rays, which raySpread adds where
    // the full width is asked for.
    const double evenLayer = Quadrature(mass * thicknessSpread, mass * lastEnergyStraggling, extraLossSpread,
                                        EnergyResolution(material, loss));
    if (b == request.dE) {
        request.loss_MeV = {loss, Quadrature(raySpread, evenLayer)};
        request.lossWidthEvenLayer_MeV = evenLayer;
    }
    if (b == request.dE2) request.loss2_MeV = {loss, Quadrature(raySpread, evenLayer)};

    lastSurvival = 0;
    if (E > 0) {
        // An ion with a range of half the layer meets only half of its atoms, so 0.5 enters the
        // exponent below.
        const double passed = std::min(range.GetRange(E) / t, 1.0);    // of the layer, until the ion stops
        lastSurvival = std::exp(-FusionCrossSectionOnMaterial(ion, material, (E + energyBehind) / 2) *
                                material.GetAtomsPerMillibarn() * passed);
    }
    survival *= lastSurvival;
}

// Uses the charge behind the block. For the stripper Run calls this before any block is passed, so
// the straggling is 0 and the survival 1.
void Tracer::ReportEnergy(const BLOCK* b)
{
    const TravellingIon ion = IonAt(b, Side::Behind);
    const double E = bundle.GetMeanEnergy();
    request.energyThere_MeVu = {E, std::max(bundle.GetEnergyWidth(), 1e-6 * E)};
    request.brho_Tm = BrhoFromEnergy(E, ion.GetIonMassAtOwnQ(), ion.charge);
    request.betaThere = BetaFromEnergy(E);
    request.energyStraggling_MeVu = std::sqrt(energyStraggling2);
    request.angularStraggling_mrad = std::sqrt(angularStraggling2);
    request.survival = survival;
    request.lastEnergyStraggling_MeVu = lastEnergyStraggling;
    request.lastAngularStraggling_mrad = lastAngularStraggling;
    request.lastSurvival = lastSurvival;
}
}    // namespace

void TraceTestRays(TestRayRequest& request)
{
    if (request.ion) Tracer(request).Run();
}

// Works on its own copy of the request, so the caller's results stay untouched. The ion must be
// set. A line that cannot start gives an empty arrival.
RFArrival CalcRFArrival(const BLOCK& block, TestRayRequest request)
{
    Tracer tracer(request);
    return tracer.Run(&block) ? tracer.GetArrival(&block) : RFArrival();
}

// One set for the whole program, made at the first call. Callers fill in its functions through the
// reference, and Start takes an empty one as no answer.
TransmissionAnswers& AskTransmission()
{
    static TransmissionAnswers answers;
    return answers;
}
