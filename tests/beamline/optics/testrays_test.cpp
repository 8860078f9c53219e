/*
 * Checks what a beam line tells about ions on their way: the momentum at a block, the flight time,
 * and the outcome of a traced bundle of rays. A test first builds a short line block by block,
 * mostly in beam order, then sets fields and lengths, and compares the answers with kinematics and
 * energy loss worked out separately. Where matrices matter, RecalculateOptics comes before the
 * trace. TraceTestRays takes its input from a TestRayRequest and writes its results into the same
 * object.
 */
#include "beamline/optics/testrays.h"

#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/line.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"

struct Flights : Line {};

// 0.299792458 is the speed of light in m/ns, so the result is in ns: 15 m at 80 MeV/u, where beta
// is 0.390, take about 128.4 ns.
static double TimeOfFlight(double length_m, double energy_MeVu) { return length_m / 0.299792458 / BetaFromEnergy(energy_MeVu); }

TEST_F(Flights, MomentumAtABlock)
{
    // CalcEnergyAt is compared with momenta throughout, despite its name. At the layer it gives
    // the value on entry; the loss shows only from the next block on.
    const Creglage& ion = SettingFragment();
    auto& layer = Add<BLOCK_M>(BlockKind::Material);
    layer.material.SetThickness(100, ThicknessUnit::MgCm2);
    BLOCK* drift = CreateBlock(BlockKind::Drift);
    const double before = MomentumFromEnergy(ion, 100);
    EXPECT_NEAR(layer.CalcEnergyAt(ion, 100), before, 1e-9);
    const double behind = drift->CalcEnergyAt(ion, 100);
    EXPECT_NEAR(behind, MomentumFromEnergy(ion, GetEnergyAfterMaterial(ion, 100, layer.material)), 1e-9);

    // a dipole behind fixes the same momenta from its side
    auto& dipole = Add<BLOCK_D>(BlockKind::Dipole);
    dipole.SetBrho(BrhoFromMomentum(behind, ion.GetZ()));
    // The 50 MeV/u passed in must not count here: the momentum follows from the dipole, traced
    // backwards through the layer to the 100 MeV/u before it.
    EXPECT_NEAR(layer.CalcEnergyAt(ion, 50, true) / before, 1, 1e-5);
    // and once it lies before, it is what counts
    SwapBlocks(&layer, &dipole);
    EXPECT_NEAR(layer.CalcEnergyAt(ion, 50), behind, 1e-6);
    // Solenoids and RF separators select no momentum: the loss in the layer before them holds for what follows.
    const double lost = MomentumFromEnergy(ion, GetEnergyAfterMaterial(ion, EnergyFromMomentum(ion, behind), layer.material));
    // The order is now dipole, layer, drift, so the blocks created in the loop all stand behind
    // the layer.
    SwapBlocks(drift, &layer);
    for (BlockKind kind : {BlockKind::Solenoid, BlockKind::RFsepar, BlockKind::Drift})
        EXPECT_NEAR(CreateBlock(kind)->CalcEnergyAt(ion), lost, 1e-6);
}

TEST_F(Flights, TimesAndTheRf)
{
    const Creglage& ion = SettingFragment();
    BLOCK* first = CreateBlock(BlockKind::Drift);
    BLOCK* second = CreateBlock(BlockKind::Drift);
    first->SetLength(10);
    second->SetLength(5);
    BLOCK* end = CreateBlock(BlockKind::Material);
    const double time = TimeOfFlight(15, 80);
    FlightTime t = CalcFlightTimeModRF(ion, 0, 80, first, end);
    EXPECT_NEAR(t.raw, time, 1e-9);
    EXPECT_NEAR(t.reduced, time, 1e-9);
    EXPECT_NEAR(CalcFlightTimeModRF(ion, 0, 80, first, end, false).raw, time, 1e-9);

    // 10 MHz means a period of 100 ns. The 128.4 ns leave a rest of 28.4 ns, and bunch 2 adds two
    // periods, which gives 228.4 ns.
    Settings().plots.acquisitionStart = 1;
    Projectile().rfFrequency_MHz = 10;
    t = CalcFlightTimeModRF(ion, 2, 80, first, end);
    EXPECT_NEAR(t.reduced, std::fmod(time, 100) + 200, 1e-9);
    Options().TofShift = -time - 30;    // a negative rest would be outside the period
    // Time and shift add up to -30 ns, which one period brings back to 70 ns.
    EXPECT_NEAR(CalcFlightTimeModRF(ion, 0, 80, first, end).reduced, 70, 1e-9);
    EXPECT_EQ(CalcFlightTimeModRF(ion, 1, 0, first, end).reduced, NoValue);    // no time stays no time

    EXPECT_EQ(CalcFlightTimeModRF(ion, 0, 80, end, end, false).raw, 0);

    double parts[3];
    // The first leg ends behind the block given as the middle one, so the 10 m are flown at 80
    // MeV/u and the remaining 5 m at 20. The third entry holds the sum.
    CalcFlightTimes(ion, ion, 0, parts, 80, 20, first, first, end);
    EXPECT_NEAR(parts[0], TimeOfFlight(10, 80), 1e-9);
    EXPECT_NEAR(parts[1], TimeOfFlight(5, 20), 1e-9);
    EXPECT_NEAR(parts[2], parts[0] + parts[1], 1e-9);

    // Both blocks count in full, 10 + 5 m, and the sign is negative because the second argument
    // lies upstream of the first.
    EXPECT_EQ(GetPathLengthBetween(second, first), -15);
    double inside = 0;
    EXPECT_EQ(FindBlockAtPosition(12, &inside), second);
    EXPECT_NEAR(inside, 2, 1e-12);
}

TEST_F(Flights, PathOfTheReferenceRay)
{
    BLOCK* before = CreateBlock(BlockKind::Drift);
    BLOCK* block = CreateBlock(BlockKind::Drift);
    before->SetLength(1);
    block->SetLength(2);
    // Without reference rays there is nothing to interpolate, so the answer is NoValue and not 0.
    EXPECT_EQ(block->GetTrajectoryPosition(1, 0), NoValue);
    // A block stores the ray at its exit, positions first and angles second. The entrance of a
    // block therefore takes its values from the block before: 5 and 10 at 0 m, 8 and -3 at 2 m.
    before->referenceRay = {{5, 0}, {10, 0}};
    block->referenceRay = {{8, 0}, {-3, 0}};
    EXPECT_NEAR(block->GetTrajectoryPosition(0, 0), 5, 1e-9);
    EXPECT_NEAR(block->GetTrajectoryPosition(2, 0), 8, 1e-9);
    EXPECT_NEAR(block->GetTrajectoryAngle(0, 0), 10, 1e-9);
    EXPECT_NEAR(block->GetTrajectoryAngle(2, 0), -3, 1e-9);
    EXPECT_EQ(block->GetTrajectoryPosition(2.1, 0), NoValue);
}

TEST_F(Flights, BundleThroughDipoleSlitsAndDetector)
{
    auto& dipole = Add<BLOCK_D>(BlockKind::Dipole);
    dipole.planes[0].slits.SetUsed(false);
    dipole.planes[1].slits.SetUsed(false);
    BLOCK* slits = CreateBlock(BlockKind::Drift);
    auto& detector = Add<BLOCK_M>(BlockKind::Material);
    detector.material.SetThickness(300, ThicknessUnit::Micron);
    const Creglage& ion = SettingFragment();
    const double p = MomentumFromEnergy(ion, 90);
    dipole.SetBrho(BrhoFromMomentum(p, ion.GetZ()));
    dipole.SetDispersion(20, 0);
    RecalculateOptics();

    TestRayRequest request;
    request.ion = &ion;
    request.energy_MeVu = 90;
    request.width_MeVu = 0.9;
    request.dE = request.x = request.tofStop = request.energyBlock = &detector;
    request.tofStart = &Blocks().Target();
    TraceTestRays(request);
    const double behind = GetEnergyAfterMaterial(ion, 90, detector.material);
    // Energies are per mass unit, the loss is for the whole ion, hence the factor of the nuclear
    // mass.
    EXPECT_NEAR(request.loss_MeV.mean, ion.GetNuclearMass() * (90 - behind), 0.02);
    EXPECT_NEAR(request.energyThere_MeVu.mean, behind, 0.01);
    EXPECT_NEAR(request.rawTof_ns, TimeOfFlight(12, 90), 0.01);
    EXPECT_NEAR(request.positionX_mm.mean, 0, 0.1);
    // 1 % of energy is 0.52 % of momentum here, both one sigma
    const double dp = 100 * (MomentumFromEnergy(ion, 90.9) / p - 1);
    // 0.52 % times 20 mm/% is 10.4 mm; the two small terms, added in quadrature, raise it only to
    // about 10.45 mm.
    EXPECT_NEAR(request.positionX_mm.width, std::hypot(dp * 20, 1, 0.3), 0.05);
    EXPECT_GT(request.survival, 0.9);
    EXPECT_LT(request.survival, 1);

    // Slits that let only the upper half pass leave a higher energy and a narrower one.
    slits->planes[0].slits.SetSlits(0, 50, false);
    slits->planes[0].slits.Enable();
    // Kept aside because the next trace overwrites the results in the same request.
    const double widthBefore = request.energyThere_MeVu.width;
    TraceTestRays(request);
    EXPECT_GT(request.energyThere_MeVu.mean, behind + 0.3);
    // Half of a Gaussian has about 0.6 of its full width, so 0.8 leaves a margin.
    EXPECT_LT(request.energyThere_MeVu.width, 0.8 * widthBefore);

    TestRayRequest unknown;    // nobody answers what the transmission would know
    unknown.ion = &ion;
    unknown.energyBlock = &detector;
    TraceTestRays(unknown);
    EXPECT_EQ(unknown.energyThere_MeVu.mean, NoValue);
}

// A sector of 90 degrees and 3 m radius between two drifts of 3 m makes an image with 60 mm/% (Barber's rule). Half of
// that comes from the angle behind the magnet.
TEST_F(Flights, SlitsBehindSingleElementsSelectTheMomentum)
{
    const Creglage& ion = SettingFragment();
    const double p = MomentumFromEnergy(ion, 90);
    // The slits sit at 60 mm, which is 1 % at 60 mm/%. A turn by 90 degrees brings x into y with
    // the sign reversed, so plane 1 selects -1 %. A shift of 30 mm is taken off the position: 1.5
    // % arrives at 90 mm and passes at 60.
    const struct { double turn_deg, shift_mm; int plane; double expected_percent; } cases[] = {
        {0, 0, 0, 1}, {90, 0, 1, -1}, {180, 0, 0, -1}, {0, 30, 0, 1.5}};
    for (const auto& [turn_deg, shift_mm, plane, expected_percent] : cases) {
        // Each case needs an empty line, or the blocks of the case before would stay in front.
        Blocks().DeleteSpectrometer();
        CreateBlock(BlockKind::Drift)->SetLength(3);
        auto& dipole = Add<BLOCK_D>(BlockKind::Dipole);
        for (BLOCK_Component& own : dipole.planes) own.slits.Disable();
        dipole.angle_deg = 90;
        dipole.SetBrho(BrhoFromMomentum(p, ion.GetZ()));
        dipole.UpdateMatrix();
        Add<BLOCK_Rotate>(BlockKind::Rotate).SetAngle(turn_deg);
        Add<BLOCK_Shift>(BlockKind::Shift).shift[0] = shift_mm;
        BLOCK* const image = CreateBlock(BlockKind::Drift);
        image->SetLength(3);
        SlitLimits& slits = image->planes[plane].slits;
        slits.SetSymmetricBounds(100);
        slits.SetSlits(58, 62, false);
        slits.Enable();
        RecalculateOptics();

        TestRayRequest request;
        request.ion = &ion;
        request.energy_MeVu = 90;
        // One sigma is 3.3 % of energy or about 1.7 % of momentum, wide enough to fill the slits
        // even at 1.5 %.
        request.width_MeVu = 3;
        request.energyBlock = image;
        TraceTestRays(request);
        EXPECT_NEAR(100 * (MomentumFromEnergy(ion, request.energyThere_MeVu.mean) / p - 1), expected_percent, 0.01)
            << turn_deg << " degrees, " << shift_mm << " mm";
    }
}

TEST_F(Flights, GasOfASeparatorSlowsTheRays)
{
    const Creglage& ion = SettingFragment();
    auto& separator = Add<BLOCK_GFS>(BlockKind::GasFS);
    for (BLOCK_Component& plane : separator.planes) plane.slits.Disable();
    separator.SetPressure(10);
    // The block becomes as long as its gas, so that the flight path and the stopping path are the
    // same.
    separator.SetLength(separator.gasLength_m);
    BLOCK* const detector = CreateBlock(BlockKind::Material);
    TestRayRequest request;
    request.ion = &ion;
    request.energy_MeVu = 1.5;
    request.width_MeVu = 0.01;
    request.tofStart = &Blocks().Target();
    request.tofStop = request.energyBlock = detector;
    TraceTestRays(request);

    // An independent integration in 200 thin slices: each takes its share of the gas thickness,
    // and its time is that at the reduced energy.
    double energy = 1.5, time = 0;
    for (int slice = 0; slice < 200; ++slice) {
        energy = GetEnergyAfterLayer(ion, energy, separator.gas, separator.gas.GetEntry3() / 200);
        time += TimeOfFlight(separator.gasLength_m / 200, energy);
    }
    // Makes sure that the gas takes more than 0.2 MeV/u; with a tiny loss the comparisons below
    // would prove little.
    ASSERT_LT(energy, 1.3);
    EXPECT_NEAR(request.energyThere_MeVu.mean, energy, 0.002);
    EXPECT_NEAR(request.rawTof_ns / time, 1, 0.003);
}

TEST_F(Flights, RfSeparatorIsTunedByThePhase)
{
    Add<BLOCK_D>(BlockKind::Dipole).SetBrho(2.5);
    auto& separator = Add<BLOCK_Kicker>(BlockKind::RFsepar);
    // The request below names no energy, so the ion's 90 MeV/u have to come from this answer.
    AskTransmission().settingOptimum = [](const Creglage& ion) {
        return TransmissionAnswers::Optimum{MomentumFromEnergy(ion, 90), 90, 0.5};
    };
    RecalculateOptics();
    const Creglage& ion = SettingFragment();
    TestRayRequest request;
    request.ion = &ion;
    request.bunch = 1;
    request.tofStart = &Blocks().Target();
    request.tofStop = request.energyBlock = &separator;
    TraceTestRays(request);
    // Energy and time at the separator come from the one trace above; only the phase varies. Each
    // call leaves its phase set in the separator.
    const auto kickAt = [&](double phase) {
        separator.phaseShift_deg = phase;
        return separator.CalcKick(ion, request.energyThere_MeVu.mean, request.tof_ns.mean);
    };
    double highest = -1e9;
    // In steps of half a degree the maximum of a sine is missed by about 1e-5 of its height at
    // most, far below the 2e-3 allowed later.
    for (double phase = 0; phase < 360; phase += 0.5) highest = std::max(highest, kickAt(phase));
    separator.planes[1].slits.SetSlits(-2, 8, false);
    const double expected[] = {0, 0, -highest, highest, 3, 3};
    // Targets 4 and 5 aim at the slit centre, (-2 + 8) / 2 = 3 mm, so they have to run before the
    // others, which move the slits.
    for (int target : {4, 5, 0, 1, 2, 3}) {
        separator.tuneOnPosition = target;
        // This call does the tuning and leaves the phase it finds in phaseShift_deg, so the target
        // has to be chosen before it.
        separator.SetEnergy(0);
        EXPECT_NEAR(kickAt(separator.phaseShift_deg), expected[target], 2e-3 * highest) << target;
        if (target >= 4) continue;    // the slits stay where they are
        EXPECT_NEAR(separator.planes[1].slits.GetCenter(), std::clamp(expected[target], -50.0, 50.0), 5.1);
    }
}
