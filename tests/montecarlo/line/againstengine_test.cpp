// Single rays as a second opinion on the distribution method.

#include "../raytest.h"

#include "beamline/blocks/block_delay.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocks/block_sol.h"
#include "beamline/blocks/block_wien.h"
#include "beamline/optics/testrays.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/matter/chargestates.h"
#include "numerics/random.h"
#include "transport/area.h"

namespace {

using AgainstEngine = RayTest;

Compound Foil(int Z, double mgcm2) { return Compound(Z, mgcm2, ThicknessUnit::MgCm2); }

void SetAcceptance(BLOCK_Optic& block, double half_mrad)
{
    block.acceptanceShape = 0;
    for (BLOCK_Component& plane : block.planes)
        plane.useAngularAcceptance = true, plane.angularAcceptance_mrad = half_mrad;
}

// A block without slits behind another one.
template <class Block>
Block& InsertOpen(BlockKind kind, BLOCK* behind)
{
    auto& block = static_cast<Block&>(*CreateBlock(kind, "", behind));
    for (BLOCK_Component& plane : block.planes) plane.slits.SetUsed(false);
    AssignChargeSections();
    ResultColumns().InitTable();
    return block;
}

// Of distributions over rays, behind a block.
double CompareRates(const Ccalc& record, BLOCK& block, int rays)
{
    const double transmission = CalcRateAfterBlock(record, &block, true) /
                                CalcProduction(record, Projectile().GetIntensity(IntensityUnit::pps));
    return transmission /
           RaySample(record, At(RayQuantity::X, &block), At(RayQuantity::Y, &block), rays).Transmission();
}

}    // namespace

TEST_F(AgainstEngine, OtherModelsOfVelocityAndAStripperThatMakesFragments)
{
    const struct { const char* what; int velocity, width; double asymmetry, stripper_mgcm2; } cases[] = {
        {"Borrel", 1, 0, 0, 0}, {"convolution", 3, 3, 0, 0}, {"asymmetric", 5, 1, 30, 0}, {"stripper", 0, 0, 0, 300}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Options().velocityMethod = c.velocity;
        Options().widthMethod = c.width;
        Options().Asymmetry = c.asymmetry;
        Blocks().Stripper().material = Foil(13, c.stripper_mgcm2);
        CompareWithEngine(line.Transmit(16, 26), Blocks().Stripper(), 0.03, 0.1);
    }
}

TEST_F(AgainstEngine, MomentumSpreadOfTheBeamGrowsInTheWholeTarget)
{
    BeamEmittance()[5] = 2;
    CompareWithEngine(line.Transmit(16, 26), Blocks().Stripper(), 0.03, 0.05, 20000);
}

// The fragments from the front of the target begin to stop at 1740 mg/cm2.
TEST_F(AgainstEngine, RateFallsSmoothlyWhereFragmentsBeginToStopInTheTarget)
{
    double before = 1;
    for (double thickness = 1690; thickness <= 1770; thickness += 10) {
        const OneDipole one(Mechanism::Fragmentation, Cproj(20, 28, 20, 140, 1, IntensityUnit::pnA), Foil(4, thickness));
        Ca48Line::SetSlit(*one.dipole, 15);
        const Ccalc record = one.Transmit(20, 20);
        const RaySample rays(record, At(RayQuantity::X, one.dipole), At(RayQuantity::Y, one.dipole), 60000);
        const double transmission = record.Get(ColTotalTransmission);
        EXPECT_NEAR(transmission / rays.Transmission(), 1, 0.15) << thickness;
        EXPECT_LT(transmission, before) << thickness;
        before = transmission;
    }
}

// Behind 20 cm of liquid hydrogen the spot is wider by what the angles have made of it, and a beam that comes askew has moved.
TEST_F(AgainstEngine, IonsFlyOnInALongTarget)
{
    Compound hydrogen = Foil(1, 1);
    hydrogen.SetSolid();
    hydrogen.SetDensity(0.0708);
    hydrogen.SetThickness(1416, ThicknessUnit::MgCm2);
    const OneDipole one(Mechanism::Fragmentation, Cproj(8, 10, 8, 200, 1, IntensityUnit::pnA), hydrogen);
    one.dipole->matrix(0, 5) = 0;
    for (const double askew_mrad : {0, 20}) {
        BeamAxisOffset()[1] = askew_mrad;
        one.dipole->planes[0].slits.SetUsed(false);
        const Ccalc record = one.Transmit(6, 8);
        distribution places = one.dipole->planes[0].positionOut;
        const RaySample rays(record, At(RayQuantity::X, one.dipole), At(RayQuantity::AngleX, one.dipole), 20000);
        EXPECT_NEAR(places.ComputeMoments() / rays.x.Width(), 1, 0.06);
        EXPECT_NEAR(places.GetMean(), rays.x.Mean(), 0.15);
        Ca48Line::SetSlit(*one.dipole, 5);
        EXPECT_NEAR(CompareRates(one.Transmit(6, 8), *one.dipole, 20000), 1, 0.1);
    }
}

// 18O comes to rest behind 3.7 g/cm2, and 11Li from there does not get out.
TEST_F(AgainstEngine, FragmentsOfABeamThatStopsInTheTarget)
{
    double rate = 1, rigidity = 10;
    for (double thickness = 5700; thickness <= 6200; thickness += 100) {
        const OneDipole one(Mechanism::Fragmentation, Cproj(8, 10, 8, 120, 1, IntensityUnit::pnA), Foil(4, thickness));
        Ca48Line::SetSlit(*one.dipole, 30);
        const Ccalc record = one.Transmit(3, 8);
        const RaySample rays(record, At(RayQuantity::X, one.dipole), At(RayQuantity::Y, one.dipole), 60000);
        const double transmission = record.Get(ColTotalTransmission);
        EXPECT_NEAR(transmission / rays.Transmission(), 1, 0.12) << thickness;
        EXPECT_LT(transmission, rate) << thickness;
        EXPECT_LT(one.dipole->GetBrho(), rigidity + 0.005) << thickness;
        rate = transmission;
        rigidity = one.dipole->GetBrho();
    }
}

// Some micrometres stop the recoils of a light beam, so only the back of the foil counts.
TEST_F(AgainstEngine, ResiduesOfALightBeamFromAThickTarget)
{
    const struct { const char* what; Cproj beam; double silver_mgcm2; int Z, N; } cases[] = {
        {"alpha particles", Cproj(2, 2, 2, 7, 1, IntensityUnit::pnA), 20, 49, 60},
        {"thin", Cproj(2, 2, 2, 7, 1, IntensityUnit::pnA), 0.1, 49, 60},
        {"protons", Cproj(1, 0, 1, 12, 1, IntensityUnit::pnA), 5, 48, 60}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const OneDipole one(Mechanism::FusionResidue, c.beam, Foil(47, c.silver_mgcm2));
        Blocks().Target().material.SetDefect(10, false);
        const Ccalc record = one.Transmit(c.Z, c.N);
        BLOCK* const stripper = &Blocks().Stripper();
        const RaySample rays(record, At(RayQuantity::Energy, stripper), At(RayQuantity::X, stripper), 100000);
        EXPECT_NEAR(record.Get(ColEnergyAfterTarget) / rays.x.Mean(), 1, 0.35);
        EXPECT_NEAR(CalcRateAfterBlock(record, stripper, true) /
                        CalcProduction(record, Projectile().GetIntensity(IntensityUnit::pps)) / rays.Transmission(),
                    1, 0.25);
        EXPECT_GT(CalcUsefulTargetThickness(record), 0);
    }
}

TEST_F(AgainstEngine, SlitBehindAThickDegraderNarrowsTheEnergies)
{
    line.wedge->material.SetThickness(1500, ThicknessUnit::MgCm2);
    TuneForSettingFragment();
    line.MakeAchromatic();
    Ca48Line::SetSlit(*line.dipoles[1], 3);
    const Ccalc record = line.Transmit(16, 26);
    const RaySample rays(record, At(RayQuantity::Momentum, end), At(RayQuantity::X, end), 200000);
    ASSERT_LT(rays.x.Width(), 0.6 * line.wedge->momentumOut.GetSigma());
    EXPECT_NEAR(end->momentumOut.GetSigma() / rays.x.Width(), 1, 0.25);
}

TEST_F(AgainstEngine, IonsThatStopInADetectorReactOnTheirWay)
{
    BLOCK_M& detector = AddDetector(20);
    const Ccalc record = line.Transmit(16, 26);
    const double stopping = CalcImplantationRateInBlock(record, &detector) / CalcRateAfterBlock(record, &detector);
    ASSERT_LT(stopping, 0.94);
    const RaySample rays(record, At(RayQuantity::Range, &detector), At(RayQuantity::Range, &detector), 40000);
    EXPECT_NEAR(rays.x.count / detector.losses.GetArrived(0), stopping, 0.012);
}

// The residue has 4 % of the beam's energy per nucleon, and as little of what an uneven target does to the beam.
TEST_F(AgainstEngine, ResidueFromAnUnevenTarget)
{
    const OneDipole one(Mechanism::FusionResidue, Cproj(18, 22, 18, 4.5, 1, IntensityUnit::pnA), Foil(66, 0.3));
    Blocks().Target().material.SetDefect(20, false);
    CompareWithEngine(one.Transmit(84, 116), Blocks().Stripper(), 0.03, 0.07, 20000);
}

TEST_F(AgainstEngine, ResidueInAGasFilledSeparator)
{
    const Cproj beam(20, 28, 20, 4.6, 1, IntensityUnit::pnA);
    FusionCompound().Set(beam, Foil(62, 0.4));
    const OneDipole one(Mechanism::FusionResidue, beam, Foil(62, 0.4));
    DeleteBlock(one.dipole);
    auto& separator = *static_cast<BLOCK_GFS*>(CreateBlock(BlockKind::GasFS));
    separator.SetPressure(1);
    separator.tuneOnMeanCharge = true;
    separator.matrix.SetUnit();
    for (int k = 0; k < 4; ++k) separator.matrix(k, k) = -1;
    separator.matrix(0, 5) = 10;
    separator.planes[0].slits.SetSlits(-40, 40, true);
    separator.planes[0].slits.SetUsed(true);
    separator.planes[1].slits.SetUsed(false);
    ResultColumns().InitTable();
    AssignChargeSections();
    RecalculateOptics();
    const Ccalc record = one.Transmit(82, 112);
    CompareWithEngine(record, Blocks().Stripper(), 0.05, 0.1, 20000);
    CompareWithEngine(one.Transmit(82, 112), separator, 0.05, 0.1, 20000);

    // Those from the front of the target are slower and fly farther apart: an acceptance prefers the fast ones.
    SetAcceptance(separator, 40);
    const double before = EnergyFromMomentum(record, separator.momentumOut.GetMean());
    CompareWithEngine(one.Transmit(82, 112), separator, 0.08, 0.1, 40000);
    EXPECT_GT(EnergyFromMomentum(record, separator.momentumOut.GetMean()), 1.01 * before);
}

TEST_F(AgainstEngine, FissionFragmentBehindAnAngularAcceptance)
{
    const OneDipole one(Mechanism::CoulombFission, Cproj(92, 146, 92, 80, 1, IntensityUnit::pnA), Foil(82, 20));
    for (BLOCK_Component& plane : one.dipole->planes)
        plane.useAngularAcceptance = true, plane.angularAcceptance_mrad = 50;
    // The mean energy lies between those of two caps of the sphere, and moves with their shares.
    CompareWithEngine(one.Transmit(50, 82), *one.dipole, 0.1, 0.1, 60000, 0.015);
}

// The forward and the backward cap of the sphere pass; an ellipse has pi/4 of the rectangle's area.
TEST_F(AgainstEngine, FissionFragmentInAnEllipseWithAndWithoutAMomentumSlitBefore)
{
    for (const bool slit : {false, true}) {
        const OneDipole one(Mechanism::CoulombFission, Cproj(92, 146, 92, 345, 1, IntensityUnit::pnA), Foil(82, 200));
        if (slit) Ca48Line::SetSlit(*one.dipole, 30);
        auto& drift = *static_cast<BLOCK_Optic*>(CreateBlock(BlockKind::Drift));
        drift.acceptanceShape = 1;
        for (BLOCK_Component& plane : drift.planes) plane.slits.SetUsed(false), plane.useAngularAcceptance = true;
        drift.planes[0].angularAcceptance_mrad = 25;
        drift.planes[1].angularAcceptance_mrad = 15;
        ResultColumns().InitTable();
        AssignChargeSections();
        RecalculateOptics();
        const Ccalc record = one.Transmit(50, 82);
        const RaySample rays(record, At(RayQuantity::X, &drift), At(RayQuantity::Y, &drift), 60000);
        EXPECT_NEAR(record.Get(ColTotalTransmission) / rays.Transmission(), 1, 0.06) << "slit " << slit;
    }
}

// The acceptance takes some momenta only; the others must keep their places, or the last magnet has no focus.
TEST_F(AgainstEngine, FissionFragmentInAnAcceptanceBehindAngularDispersion)
{
    Options().mechanism = Mechanism::CoulombFission;
    Projectile() = Cproj(92, 146, 92, 200, 1, IntensityUnit::pnA);
    Blocks().Target().material = Foil(82, 300);
    line.wedge->material.SetThickness(0, ThicknessUnit::MgCm2);
    line.dipoles[0]->matrix(1, 5) = 10;
    BLOCK_Component& second = line.dipoles[1]->planes[0];
    second.slits.SetUsed(false);
    second.useAngularAcceptance = true;
    second.angularAcceptance_mrad = 30;
    line.dipoles[1]->acceptanceShape = 0;
    RecalculateOptics();
    const Ccalc record = OneDipole::Transmit(50, 82);
    const RaySample rays(record, At(RayQuantity::X, end), At(RayQuantity::Y, end), 20000);
    EXPECT_NEAR(record.Get(ColTotalTransmission) / rays.Transmission(), 1, 0.15);
    EXPECT_NEAR(end->planes[0].positionIn.GetSigma(), rays.x.Width(), 0.1);
}

// The fragments are far faster than the compound nucleus, and a quarter of them flies backwards.
TEST_F(AgainstEngine, FusionFissionOfALightBeamOnAHeavyTarget)
{
    const OneDipole one(Mechanism::FusionFission, Cproj(20, 28, 20, 6, 1, IntensityUnit::pnA), Foil(82, 1));
    SetAcceptance(*one.dipole, 200);
    CompareWithEngine(one.Transmit(51, 77), *one.dipole, 0.1, 0.2);
}

// The fragments have a range of some 12 mg/cm2: only those from the back of the target get out.
TEST_F(AgainstEngine, FusionFissionInATargetThatStopsTheFragmentsFromItsMiddle)
{
    for (const double thickness : {20, 40}) {
        const OneDipole one(Mechanism::FusionFission, Cproj(2, 2, 2, 15, 1, IntensityUnit::pnA), Foil(92, thickness));
        SetAcceptance(*one.dipole, 200);
        one.dipole->SetBrho(1);
        Ccalc record(Creglage(52, 80));
        TransmitNucleus(record, {.store = true, .keepAllRates = true});
        EXPECT_NEAR(CompareRates(record, *one.dipole, 150000), 1, 0.15) << thickness;
    }
}

// A narrow acceptance takes the fragments sent forward and backward, in two peaks: 2 to 1, at 30 and 15 MeV/u.
TEST_F(AgainstEngine, BothPeaksOfFissionKeepTheirSharesBehindAnAcceptance)
{
    const OneDipole one(Mechanism::FusionFission, Cproj(92, 146, 92, 24, 1, IntensityUnit::pnA), Foil(4, 1));
    SetAcceptance(*one.dipole, 45);
    CompareWithEngine(one.Transmit(48, 72), *one.dipole, 0.05, 0.05, 150000, 0.015);
}

// The backward peak is about to stop. What the spectrum loses of it must not come back in the forward one.
TEST_F(AgainstEngine, ForwardPeakOfFissionWhereTheBackwardOneStops)
{
    const OneDipole one(Mechanism::FusionFission, Cproj(92, 146, 92, 24, 1, IntensityUnit::pnA), Foil(4, 40));
    SetAcceptance(*one.dipole, 45);
    EXPECT_NEAR(CompareRates(one.Transmit(48, 72), *one.dipole, 200000), 1, 0.15);
}

// Behind two dipoles the beam is dispersed; turned, the next two no longer take that back.
TEST_F(AgainstEngine, DispersionTurnedByAnyAngle)
{
    auto& turn = InsertOpen<BLOCK_Rotate>(BlockKind::Rotate, line.wedge);
    for (const double angle_deg : {30., -60., 89.9}) {
        SCOPED_TRACE(angle_deg);
        turn.SetAngle(angle_deg);
        RecalculateOptics();
        const Ccalc record = line.Transmit(16, 26);
        const RaySample rays(record, At(RayQuantity::X, end), At(RayQuantity::Y, end), 100000);
        EXPECT_NEAR(record.Get(ColTotalTransmission) / rays.Transmission(), 1, 0.08);
        EXPECT_NEAR(end->planes[1].positionOut.GetSigma() / rays.y.Width(), 1, 0.1);
    }
}

TEST_F(AgainstEngine, SolenoidNarrowsTheAnglesOfBothPlanes)
{
    const OneDipole one(Mechanism::Fragmentation, Cproj(20, 28, 20, 30, 1, IntensityUnit::pnA), Foil(4, 10));
    Ca48Line::SetSlit(*one.dipole, 3);
    auto& solenoid = InsertOpen<BLOCK_Sol>(BlockKind::Solenoid, one.dipole);
    solenoid.solenoid.firstHalf = 1, solenoid.solenoid.secondHalf = 6;
    solenoid.solenoid.maxField = 4;
    solenoid.solenoid.UpdateGeometry();
    solenoid.SetLength();
    solenoid.tuningParameter = 13;    // (x|a)
    auto& drift = InsertOpen<BLOCK_Drift>(BlockKind::Drift, &solenoid);
    drift.SetLength(0);
    SetAcceptance(drift, 6);
    const Ccalc record = one.Transmit(16, 26);
    EXPECT_NEAR(drift.planes[1].angularFactor / drift.planes[0].angularFactor, 1, 0.1);
    EXPECT_NEAR(CompareRates(record, drift, 100000), 1, 0.15);
}

// Only the ions sent forward pass the slit. Scattering takes some beyond the cone of the reaction; those go too.
TEST_F(AgainstEngine, MomentumSlitNarrowsTheAnglesOfATwoBodyReaction)
{
    const OneDipole one(Mechanism::TwoBody, Cproj(3, 4, 3, 8, 1, IntensityUnit::pnA), Foil(1, 0.1));
    BeamEmittance()[1] = BeamEmittance()[3] = 15;
    Options().BrhoMeMaLeRi = 3;
    one.dipole->planes[0].slits.SetSlits(0, 300, true);
    one.dipole->planes[0].slits.SetUsed(true);
    const Ccalc record = one.Transmit(4, 3);
    const RaySample rays(record, At(RayQuantity::AngleY, one.dipole), At(RayQuantity::Y, one.dipole), 40000);
    distribution& angles = one.dipole->planes[1].angle;
    EXPECT_NEAR(angles.GetMean(), 0, 0.5);
    EXPECT_NEAR(angles.GetSigma() / rays.x.Width(), 1, 0.25);
}

// A square acceptance and a momentum slit at one magnet.
static void LimitAnglesAndMomenta(BLOCK_Optic& dipole, double angle_mrad, double slit_mm)
{
    for (BLOCK_Component& plane : dipole.planes)
        plane.useAngularAcceptance = true, plane.angularAcceptance_mrad = angle_mrad;
    Ca48Line::SetSlit(dipole, slit_mm);
}

static double EngineOverRays(const Ccalc& record, BLOCK* block, int count)
{
    const RaySample rays(record, At(RayQuantity::X, block), At(RayQuantity::Y, block), count);
    return record.Get(ColTotalTransmission) / rays.Transmission();
}

// The acceptance leaves two peaks, each narrower than a step of the distributions.
TEST_F(AgainstEngine, PeakOfATwoBodyReactionPassesItsSlitWithFewPointsToo)
{
    for (const int points : {32, 64}) {
        const OneDipole one(Mechanism::TwoBody, Cproj(3, 4, 3, 8, 1, IntensityUnit::pnA), Foil(1, 0.5));
        Options().BrhoMeMaLeRi = 3;
        Options().NP = points;
        for (BLOCK* block = Blocks().First(); block; block = block->GetNext()) block->ResetDistributions();
        LimitAnglesAndMomenta(*one.dipole, 40, 30);
        EXPECT_NEAR(EngineOverRays(one.Transmit(4, 3), one.dipole, 80000), 1, 0.1) << points;
    }
}

// The acceptance prefers the fastest fragments, and those are bare more often than the others.
TEST_F(AgainstEngine, AcceptanceOfFissionFragmentsDependsOnTheirCharge)
{
    const OneDipole one(Mechanism::FusionFission, Cproj(92, 146, 92, 24, 1, IntensityUnit::pnA), Foil(6, 2));
    Options().chargeStatesOn = Options().charge = 1;
    for (BLOCK_Component& plane : one.dipole->planes)
        plane.useAngularAcceptance = true, plane.angularAcceptance_mrad = 60;
    ResultColumns().InitTable();
    const Ccalc record = one.Transmit(42, 64);
    const RaySample rays(record, At(RayQuantity::X, &Blocks().Stripper()), At(RayQuantity::Y, one.dipole), 100000);
    const RaySample made(record, At(RayQuantity::X, &Blocks().Stripper()), At(RayQuantity::Y, &Blocks().Stripper()),
                         20000);
    const double accepted = rays.Transmission() / made.Transmission();
    EXPECT_NEAR(record.GetOfBlock(*one.dipole, BlockColTransmission) / accepted, 1, 0.12);
}

// The forward fragments have twice the energy of the compound nucleus, and other charges.
TEST_F(AgainstEngine, ChargesOfFissionFragmentsAreThoseOfThePeakThatTheMagnetSelects)
{
    for (const int atAllPoints : {0, 1})
        for (const int charge : {40, 42}) {
            const OneDipole one(Mechanism::FusionFission, Cproj(92, 146, 92, 24, 1, IntensityUnit::pnA), Foil(6, 5));
            Options().chargeStatesOn = Options().charge = 1;
            Options().UseChargeForEnergy = atAllPoints;
            LimitAnglesAndMomenta(*one.dipole, 45, 60);
            ResultColumns().InitTable();
            SettingFragment().SetBareZN(42, 64);
            SettingFragment().SetCharge(0, charge);
            AssignChargeStatesFromSetting();
            TuneForSettingFragment();
            Ccalc record(SettingFragment());
            TransmitNucleus(record, {.store = true, .keepAllRates = true});
            EXPECT_NEAR(EngineOverRays(record, one.dipole, 200000), 1, 0.15) << charge << "+, " << atAllPoints;
        }
}

// The beam stops after 900 mg/cm2, a fragment of its velocity after 1740. The cone is that of the fast beam. Energies are up to
// a quarter too low there, which a momentum slit shows.
TEST_F(AgainstEngine, FissionFragmentsFromATargetThatStopsTheBeam)
{
    for (const double thickness : {900, 1300, 1500, 1700}) {
        const OneDipole one(Mechanism::AbrasionFissionLow, Cproj(92, 146, 92, 200, 1, IntensityUnit::pnA),
                            Foil(4, thickness));
        LimitAnglesAndMomenta(*one.dipole, 45, 90);
        const Ccalc record = one.Transmit(50, 82);
        EXPECT_NEAR(std::log(EngineOverRays(record, one.dipole, 100000)), 0, std::log(2)) << thickness;
        BLOCK& behind = Blocks().Stripper();
        const RaySample rays(record, At(RayQuantity::AngleX, &behind), At(RayQuantity::Energy, &behind), 40000);
        EXPECT_NEAR(distribution(behind.planes[0].angle).GetSigma() / rays.x.Width(), 1, 0.12) << thickness;
    }
}

// Acceptances much narrower than the angles: few directions of a wide cone lead into them, and the middle of a wide
// distribution has few points.
TEST_F(AgainstEngine, NarrowAcceptancesOfBothShapes)
{
    struct Reaction { int mechanism; Cproj beam; Compound target; int Z, N, rays; };
    const Reaction uranium{Mechanism::CoulombFission, {92, 146, 92, 345, 1, IntensityUnit::pnA}, Foil(82, 50), 50, 82, 200000};
    const Reaction lithium{Mechanism::TwoBody, {3, 4, 3, 8, 1, IntensityUnit::pnA}, Foil(1, 0.1), 4, 3, 800000};
    const Reaction calcium{Mechanism::Fragmentation, {20, 28, 20, 140, 1, IntensityUnit::pnA}, Foil(4, 700), 16, 26, 60000};
    constexpr int Rectangle = 0, Ellipse = 1;
    const struct { const Reaction& reaction; double x_mrad, y_mrad; int shape; } cases[] = {
        {uranium, 1, 40, Rectangle}, {uranium, 40, 1, Ellipse}, {uranium, 5, 5, Ellipse}, {lithium, 2, 40, Rectangle},
        {lithium, 8, 8, Ellipse}, {calcium, 10, 10, Rectangle}, {calcium, 1, 40, Ellipse}, {calcium, 3, 3, Ellipse}};
    for (const auto& [r, x_mrad, y_mrad, shape] : cases) {
        SCOPED_TRACE(testing::Message() << r.beam.GetName() << ", " << x_mrad << " x " << y_mrad << ", shape " << shape);
        const OneDipole one(r.mechanism, r.beam, r.target);
        Options().NP = 32;
        for (BLOCK* block = Blocks().First(); block; block = block->GetNext()) block->ResetDistributions();
        SetAcceptance(*one.dipole, x_mrad);
        one.dipole->planes[1].angularAcceptance_mrad = y_mrad;
        one.dipole->acceptanceShape = shape;
        EXPECT_NEAR(EngineOverRays(one.Transmit(r.Z, r.N), one.dipole, r.rays), 1, 0.08);
    }
}

// 7Be from 7Li on protons spreads by its angles as far as by its momenta. So the momenta behind slits differ as much however
// narrow these are.
TEST_F(AgainstEngine, NarrowSlitsInAWideConeLeaveManyMomenta)
{
    const OneDipole one(Mechanism::TwoBody, Cproj(3, 4, 3, 8, 1, IntensityUnit::pnA), Foil(1, 0.02));
    auto& drift = InsertOpen<BLOCK_Drift>(BlockKind::Drift, one.dipole);
    drift.SetLength(2);
    SlitLimits& slits = drift.planes[0].slits;
    slits.SetSymmetricBounds(1000);
    slits.SetUsed(true);
    double ofRays = 0;
    for (const double half_mm : {5., 2., 0.5, 0.05}) {
        slits.SetSlits(-half_mm, half_mm, false);
        const Ccalc record = one.Transmit(4, 3);
        if (ofRays == 0)
            ofRays = RaySample(record, At(RayQuantity::Momentum, &drift), At(RayQuantity::X, &drift), 400000).x.Width();
        EXPECT_NEAR(drift.momentumOut.GetSigma() / ofRays, 1, 0.25) << half_mm;
    }
}

// The ions fly on in it, and scatter on the way.
TEST_F(AgainstEngine, AGasDetectorHasALength)
{
    line.wedge->material.SetThickness(0, ThicknessUnit::MgCm2);
    auto& detector = InsertOpen<BLOCK_M>(BlockKind::Material, line.dipoles[1]);
    detector.material = Compound(6, 1, ThicknessUnit::MgCm2);
    detector.material.SetGas();
    detector.material.UpdateDensity();
    detector.material.SetThickness(200, ThicknessUnit::Mm);
    TuneForSettingFragment();
    line.SetSlit(*end, 1);
    const Ccalc record = line.Transmit(16, 26);
    const RaySample rays(record, At(RayQuantity::Y, &detector), At(RayQuantity::X, end), 400000);
    EXPECT_NEAR(detector.planes[1].positionOut.GetSigma() / rays.x.Width(), 1, 0.05);
    EXPECT_NEAR(record.Get(ColTotalTransmission) / rays.Transmission(), 1, 0.1);
}

// Light ions of a slow beam reach the wedge with angles of up to a tenth, and their way through it is as much longer.
TEST_F(AgainstEngine, IonsThatFlyAskewLoseMoreEnergy)
{
    Projectile() = Cproj(4, 5, 4, 20, 1, IntensityUnit::pnA);
    Blocks().Target().material = Foil(4, 20);
    SettingFragment().SetBareZN(3, 4);
    line.wedge->material.SetThickness(60, ThicknessUnit::MgCm2);
    TuneForSettingFragment();
    line.MakeAchromatic();
    line.SetSlit(*end, 8);
    const Ccalc record = line.Transmit(3, 4);
    const RaySample rays(record, At(RayQuantity::X, end), At(RayQuantity::Momentum, end), 200000);
    EXPECT_NEAR(record.Get(ColTotalTransmission) / rays.Transmission(), 1, 0.1);
}

TEST_F(AgainstEngine, FissionOfCompoundNucleiAndAfterAbrasion)
{
    const struct { int mechanism; double beam_MeVu; int Z, N; } cases[] = {
        {Mechanism::FusionFission, 24, 48, 72}, {Mechanism::AbrasionFissionMiddle, 80, 46, 70}};
    for (const auto& c : cases)
        for (const int atMiddle : {0, 1}) {
            SCOPED_TRACE(c.mechanism);
            const OneDipole one(c.mechanism, Cproj(92, 146, 92, c.beam_MeVu, 1, IntensityUnit::pnA), Foil(4, 2));
            Options().reaction_mom = Options().reaction_ang = atMiddle;
            CompareWithEngine(one.Transmit(c.Z, c.N), Blocks().Stripper(), 0.02, 0.1, 10000);
        }
}

// Slow ions beside the setting fragment, which electric fields tell apart.
TEST_F(AgainstEngine, ElectricFieldsAndAShiftedAxis)
{
    for (const BlockKind kind : {BlockKind::Wien, BlockKind::ElecDip, BlockKind::Shift, BlockKind::RFbuncher}) {
        const OneDipole one(Mechanism::Fragmentation, Cproj(20, 28, 20, 30, 1, IntensityUnit::pnA), Foil(4, 5));
        Ca48Line::SetSlit(*one.dipole, 20);
        one.dipole->planes[0].slits.SetSymmetricBounds(1000);
        auto& block = *static_cast<BLOCK_Optic*>(CreateBlock(kind));
        for (BLOCK_Component& plane : block.planes) plane.slits.SetUsed(false), plane.useAngularAcceptance = false;
        if (kind == BlockKind::Shift) static_cast<BLOCK_Shift&>(block).shift = BEAM(3, 0, 0, 0, 0, 0);
        if (kind == BlockKind::ElecDip) block.matrix(0, 5) = 10;
        if (auto* wien = dynamic_cast<BLOCK_Wien*>(&block)) wien->plane = 0, wien->field_kVm = 3000;
        ResultColumns().InitTable();
        AssignChargeSections();
        RecalculateOptics();
        one.Transmit(16, 26);
        const Ccalc record = Ca48Line::Transmit(17, 27);
        distribution positions = block.planes[0].positionOut;
        CompareWithEngine(record, block, 0.05, 0.1);
        const RaySample rays(record, At(RayQuantity::X, &block), At(RayQuantity::Y, &block), 60000);
        EXPECT_NEAR(rays.x.Mean(), positions.GetMean(), 0.5 + 0.03 * std::abs(positions.GetMean()));
    }
}

// Of the fragments from a thick target some have nearly stopped, and any field takes those far away. The others pass the slits as
// if there were none, and nearly all pass a filter that is off.
TEST_F(AgainstEngine, VelocityFilterBehindAThickTarget)
{
    const OneDipole one(Mechanism::Fragmentation, Cproj(4, 5, 4, 60, 1, IntensityUnit::pnA), Foil(4, 1));
    Compound& target = Blocks().Target().material;
    target.SetThickness(0.8 * GetRange(Projectile(), 60, target), ThicknessUnit::MgCm2);
    auto& filter = InsertOpen<BLOCK_Wien>(BlockKind::Wien, one.dipole);
    DeleteBlock(one.dipole);
    filter.plane = 0, filter.dispersionCoef = 1e-3;
    Ca48Line::SetSlit(filter, 10);
    for (const double field_kVm : {3000., 0.01, 0.}) {
        SCOPED_TRACE(field_kVm);
        filter.field_kVm = filter.field_G = field_kVm;
        AssignChargeSections();
        ResultColumns().InitTable();
        SettingFragment().SetBareZN(3, 4);
        if (field_kVm > 0) TuneForSettingFragment();
        RecalculateOptics();
        const Ccalc record = Ca48Line::Transmit(3, 4);
        EXPECT_NEAR(CompareRates(record, filter, 60000), 1, 0.15);
        EXPECT_EQ(filter.planes[0].spaceFactor > 0.9, field_kVm < 1);
    }
    // One field without the other turns all ions away.
    for (const auto& [field_kVm, field_G] : {std::pair(3000., 0.), {0., 300.}}) {
        filter.field_kVm = field_kVm, filter.field_G = field_G;
        RecalculateOptics();
        const Ccalc record = Ca48Line::Transmit(3, 4);
        EXPECT_EQ(record.Get(ColRate), 0);
        EXPECT_EQ(RaySample(record, At(RayQuantity::X, &filter), At(RayQuantity::X, &filter), 1000).Transmission(), 0);
    }
}

// 217Ac lives for 69 ns by its own clock.
TEST_F(AgainstEngine, IonsDecayInFlightUnlessADelayBlockCountsTheirTime)
{
    const OneDipole one(Mechanism::Fragmentation, Cproj(92, 146, 92, 1000, 1, IntensityUnit::pnA), Foil(4, 1000));
    auto& hall = InsertOpen<BLOCK_Drift>(BlockKind::Drift, one.dipole);
    hall.SetLength(72 - one.dipole->GetLength());
    const auto transmit = [&](int Z, int N) {
        const Ccalc record = one.Transmit(Z, N);
        const RaySample rays(record, At(RayQuantity::X, &hall), At(RayQuantity::Y, &hall), 40000);
        EXPECT_NEAR(record.Get(ColTotalTransmission) / rays.Transmission(), 1, 0.03);
        return record;
    };
    const double ofLongLived = transmit(89, 136).Get(ColTotalTransmission);    // 225Ac
    const Ccalc shortLived = transmit(89, 128);
    const double betaGamma = hall.momentumOut.GetMean() / (217.009 * 931.494);
    const double survives = std::exp2(-72 / 0.299792458 / betaGamma / 69);
    EXPECT_LT(survives, 0.3);
    EXPECT_NEAR(shortLived.Get(ColTotalTransmission) / ofLongLived / survives, 1, 0.03);
    EXPECT_NEAR(shortLived.GetSurvivalInFlight() / survives, 1, 0.01);

    auto& delay = InsertOpen<BLOCK_Delay>(BlockKind::Delay, &hall);
    delay.SetLength(30);
    delay.time.use = true;
    for (EfficiensyRegion& region : delay.time.regions) region.value = 69e-9;
    const double waited = one.Transmit(89, 128).Get(ColTotalTransmission) / shortLived.Get(ColTotalTransmission);
    EXPECT_NEAR(waited, 0.5, 0.01);
}

TEST_F(AgainstEngine, ThinFoilLeavesMostOfTheChargeAsItCame)
{
    Options().chargeStatesOn = Options().charge = Options().globalEquilibriumMode = 1;
    Options().chargeModel = 3;
    Projectile() = Cproj(92, 146, 88, 400, 1, IntensityUnit::pnA);
    DeleteBlock(line.wedge);
    for (BLOCK* dipole : line.dipoles) DeleteBlock(dipole);
    AssignChargeSections();
    ResultColumns().InitTable();
    for (const double thickness : {0.05, 20.0}) {
        Blocks().Target().material = Foil(13, thickness);
        BLOCK* const stripper = &Blocks().Stripper();
        const RaySample rays(Creglage(92, 146), At(RayQuantity::Charge, stripper),
                             At(RayQuantity::Energy, stripper), 5000);
        const double mean = CalcChargeStateDistribution(Projectile(), rays.y.Mean(), Foil(13, thickness),
                                                        OneCharge(Projectile(), 88));
        EXPECT_NEAR(rays.x.Mean(), mean, 0.05);
        EXPECT_EQ(rays.x.Mean() < 88.2, thickness < 1);
    }
}

// Most fragments cross only a part of the target, so fewer of them have caught electrons than of ions that come from before.
TEST_F(AgainstEngine, FragmentsCatchElectronsFromWhereTheyAreMade)
{
    const OneDipole one(Mechanism::Fragmentation, Cproj(79, 118, 79, 500, 1, IntensityUnit::pnA), Foil(4, 200));
    Options().chargeStatesOn = Options().charge = Options().globalEquilibriumMode = 1;
    Options().chargeModel = 3;
    AssignChargeSections();
    ResultColumns().Rebuild();
    for (const int charge : {73, 72, 71}) {
        SettingFragment().SetBareZN(73, 110);
        SettingFragment().SetCharge(0, charge);
        TuneForSettingFragment();
        Ccalc record(SettingFragment());
        TransmitNucleus(record, {.store = true, .keepAllRates = true});
        const RaySample rays(record, At(RayQuantity::X, one.dipole), At(RayQuantity::Y, one.dipole), 40000);
        EXPECT_NEAR(rays.Transmission() / record.Get(ColTotalTransmission), 1, charge == 71 ? 0.1 : 0.03) << charge;
    }
}

TEST_F(AgainstEngine, HeavyBeamInOneChargeState)
{
    const OneDipole one(Mechanism::Fragmentation, Cproj(92, 146, 80, 80, 1, IntensityUnit::pnA), Foil(4, 50));
    Options().chargeStatesOn = Options().charge = 1;
    one.dipole->SetZmQ(3);
    AssignChargeSections();
    ResultColumns().Rebuild();
    SettingFragment().SetBareZN(92, 146);
    SettingFragment().SetCharge(0, 89);
    TuneForSettingFragment();
    Ccalc record(SettingFragment());
    TransmitNucleus(record, {.store = true, .keepAllRates = true});
    ASSERT_LT(record.Get(ColTotalTransmission), 0.6);
    CompareWithEngine(record, *one.dipole, 0.05, 0.1);
}

TEST_F(AgainstEngine, ProductOfASecondTarget)
{
    line.wedge->material = Foil(4, 200);
    line.wedge->SetProfileMode(WedgeProfile::Homogeneous);
    line.wedge->SetProductionTarget(true);
    Settings().secTarget.method = 2;
    BLOCK_Optic& magnifying = *line.dipoles[1];    // what lies before the second target must not act on its products
    magnifying.matrix(2, 2) *= 3;
    magnifying.matrix(3, 3) /= 3;
    RecalculateOptics();
    ResetSecondaryProductRange();
    ResultColumns().InitTable();
    RunMonitorThatNeverStops monitor;
    CurrentNucleus().SetBareZN(16, 26);
    CalcNucleusTransmission(monitor);

    Options().mechanism = MechanismSecondaryTarget;
    const Ccalc record = line.Transmit(15, 25);
    const double momentum = distribution(line.wedge->momentumOut).GetMean();
    const RaySample rays(record, At(RayQuantity::Momentum, line.wedge), At(RayQuantity::X, line.wedge), 20000);
    EXPECT_NEAR(rays.x.Mean() / momentum, 1, 0.005);
    EXPECT_NEAR(rays.record.GetProduction() * rays.Transmission() / CalcRateAfterBlock(record, line.wedge, true), 1,
                0.05);
    const RaySample behind(record, At(RayQuantity::Y, line.dipoles[2]), At(RayQuantity::AngleY, line.dipoles[2]), 20000);
    BLOCK_Component& vertical = line.dipoles[2]->planes[1];
    EXPECT_NEAR(behind.x.Width() / vertical.positionOut.GetSigma(), 1, 0.1);
    EXPECT_NEAR(behind.y.Width() / vertical.angle.GetSigma(), 1, 0.1);
    EXPECT_FALSE(RaySample(Creglage(17, 30), At(0, end), At(0, end), 1).record.IsPrepared());
}

// An achromatic line brings the parents of all momenta to one spot. That of their products is as wide, so that a slit in its
// image takes as much of them.
TEST_F(AgainstEngine, ProductsOfASecondTargetHaveTheSpotOfTheirParents)
{
    for (const int method : {DistributionMethod, GaussianMethod, DispersionMethod}) {
        SCOPED_TRACE(method);
        const Ca48Line line(0);
        line.SetSlit(*line.dipoles[3], 50);
        BeamEmittance() = BEAM(2, 1, 1, 1, 0, 0.07);
        auto& second = InsertOpen<BLOCK_Compound_CS>(BlockKind::Material, line.dipoles[3]);
        second.material = Foil(4, 500);
        second.SetProductionTarget(true);
        auto& image = InsertOpen<BLOCK_D>(BlockKind::Dipole, &second);
        image.SetBrho(line.dipoles[3]->GetBrho());
        image.matrix.SetUnit();
        line.SetSlit(image, 2);
        Settings().secTarget.method = method;
        ResetSecondaryProductRange();
        ResultColumns().InitTable();
        RecalculateOptics();
        ClearCalculatedNuclei();
        RunMonitorThatNeverStops monitor;
        CurrentNucleus().SetBareZN(16, 26);
        CalcNucleusTransmission(monitor);

        Options().mechanism = MechanismSecondaryTarget;
        const Ccalc record = line.Transmit(15, 25);
        const double ofTwoSigma = std::erf(M_SQRT1_2);    // the part of a normal distribution within one sigma to both sides
        EXPECT_NEAR(image.planes[0].spaceFactor, ofTwoSigma, 0.02);
        if (method != DispersionMethod) continue;    // rays need the momenta and places of the products together
        const RaySample rays(record, At(RayQuantity::X, &image), At(RayQuantity::Y, &image), 20000);
        EXPECT_NEAR(rays.Transmission(), ofTwoSigma, 0.02);
    }
}

// Behind the wedge a product stands where its parent did, with the energy that depth and reaction leave it.
TEST_F(AgainstEngine, ProductsOfTheWedgeBehindANarrowSlit)
{
    line.wedge->SetProductionTarget(true);
    Settings().secTarget.method = 2;
    ResetSecondaryProductRange();
    ResultColumns().InitTable();
    RunMonitorThatNeverStops monitor;
    const Creglage parents[] = {{17, 28}, {17, 27}, {17, 26}, {16, 26}, {16, 25}};
    std::vector<RaySample> arriving;
    for (const Creglage& parent : parents) {
        CurrentNucleus() = parent;
        CalcNucleusTransmission(monitor);
        arriving.emplace_back(parent, At(RayQuantity::X, line.dipoles[1]), At(RayQuantity::Energy, line.dipoles[1]), 60000);
    }

    const auto passes = [&](const Celement& parent, const Celement& product, double x_mm, double energy_MeVu) {
        const Compound& matter = line.wedge->material;
        const double thickness = line.wedge->GetThicknessAt(x_mm, 0), depth = RandomUniform() * thickness;
        const double made = GetEnergyAfterLayer(parent, energy_MeVu, matter, depth);
        const double removed = parent.GetA() - product.GetA();
        const double width_MeVc = 90 * std::sqrt(product.GetA() * removed / (parent.GetA() - 1));    // Goldhaber
        const double p = MomentumFromEnergy(product, made) + GammaFromEnergy(made) * RandomGauss(0, width_MeVc);
        const double behind = GetEnergyAfterLayer(product, EnergyFromMomentum(product, p), matter, thickness - depth);
        const double brho = BrhoFromMomentum(MomentumFromEnergy(product, behind), product.GetZ());
        return std::abs(x_mm + 60 * 100 * (brho / line.dipoles[2]->GetBrho() - 1)) < 5;
    };
    const std::pair<Celement, double> products[] = {{{16, 25}, 0.08}, {{16, 24}, 0.4 /* a tail */}, {{15, 23}, 0.08}};
    for (const auto& [product, tolerance] : products) {
        D2calc& made = *FindD2calcForNucleus(CalculatedNuclei().productionTargets[0].products, product);
        double expected = 0;
        for (const P2D& link : made.links) {
            const std::vector<std::array<double, 2>>& points = arriving[std::ranges::find_if(parents, [&](auto& parent) {
                                                                            return parent.IsSameNucleus(*link.parent);
                                                                        }) - parents].points;
            const auto passed = std::ranges::count_if(
                points, [&](auto& point) { return passes(*link.parent, product, point[0], point[1]); });
            expected += link.rate_pps / made.SumRate() * double(passed) / double(points.size());
        }
        const RaySample rays(Creglage(product.GetZ(), product.GetN()), At(RayQuantity::X, end), At(RayQuantity::X, end),
                             100000, MechanismSecondaryTarget);
        EXPECT_NEAR(rays.Transmission() / expected, 1, tolerance) << product.GetName() << " " << expected;

        const Temporarily<int> mechanism(Options().mechanism, MechanismSecondaryTarget);
        const double transmission = Ca48Line::Transmit(product.GetZ(), product.GetN()).Get(ColRate) / made.SumRate();
        EXPECT_NEAR(transmission / expected, 1, std::max(tolerance, 0.15)) << product.GetName() << " " << expected;
    }
}

// Four test rays stand for all.
TEST_F(AgainstEngine, EnergiesAndPlacesOfTheTestRays)
{
    for (BLOCK* const block : {static_cast<BLOCK*>(line.dipoles[0]), static_cast<BLOCK*>(line.dipoles[1]),
                               static_cast<BLOCK*>(line.wedge), static_cast<BLOCK*>(line.dipoles[2])}) {
        SCOPED_TRACE(block->GetName());
        TestRayRequest request;
        request.ion = &sulphur;
        request.energyBlock = request.x = block;
        TraceTestRays(request);
        const RaySample rays(sulphur, At(RayQuantity::Energy, block), At(RayQuantity::X, block), 40000);
        EXPECT_NEAR(request.energyThere_MeVu.width / rays.x.Width(), 1, 0.04);
        EXPECT_NEAR(request.positionX_mm.width / rays.y.Width(), 1, 0.04);
    }
}

TEST_F(AgainstEngine, SecondaryReactionsRaiseTheRateBeforeAnyOtherCalculation)
{
    Projectile().energy_MeVu = 345;
    Blocks().Target().material = Foil(4, 4000);
    SettingFragment().SetBareZN(14, 28);
    TuneForSettingFragment();
    line.MakeAchromatic();
    const auto rateOfRays = [&] {
        const auto run = MakeTransmissionRun(user, {At(0, end), At(2, end), {}, SettingFragment()});
        CountGrid grid(CountGrid::Holds::Events, 10, {-20, 20}, 10, {-20, 20});
        run->Run(50000, grid);
        return run->GetRate();
    };
    const double direct = rateOfRays();
    Options().SecondaryReactions = 1;
    const double first = rateOfRays();
    EXPECT_GT(first, 1.05 * direct);

    RunMonitorThatNeverStops monitor;
    CurrentNucleus().SetBareZN(14, 28);
    ASSERT_TRUE(CalcNucleusAllMechanisms(monitor));
    const double engine = CalculatedNuclei().nuclei.at(0).Get(ColRate);
    EXPECT_NEAR(first / engine, 1, 0.06);
    EXPECT_NEAR(rateOfRays() / engine, 1, 0.06);
}

TEST_F(AgainstEngine, BuncherNarrowsOrWidensTheEnergies)
{
    for (const double phase_deg : {0, 90, 180, 270}) {
        const OneDipole one(Mechanism::Fragmentation, Cproj(20, 28, 20, 30, 1, IntensityUnit::pnA), Foil(4, 5));
        Ca48Line::SetSlit(*one.dipole, 10);
        Projectile().bunchWidth_ns = 0;
        auto& buncher = *static_cast<BLOCK_Buncher*>(CreateBlock(BlockKind::RFbuncher));
        buncher.phaseShift_deg = phase_deg;
        ResultColumns().InitTable();
        AssignChargeSections();
        RecalculateOptics();
        SCOPED_TRACE(phase_deg);
        const Ccalc record = one.Transmit(16, 26);
        CompareWithEngine(record, buncher, 0.05, 0.1, 60000, 0.0005);
    }
}
