// The other reactions through a line of one dipole, against numbers worked out by hand and single fragments.

#include "nucdata/collision/fusioncompound.h"
#include "onedipole.h"
#include "reactions/matrixkinem.h"

#include <gtest/gtest.h>

#include <random>

namespace {

Compound Target(int Z, double mgcm2) { return Compound(Z, mgcm2, ThicknessUnit::MgCm2); }

}  // namespace

TEST(Mechanisms, ResidueMovesWithTheCompoundNucleus)
{
    const OneDipole line(Mechanism::FusionResidue, Cproj(18, 22, 18, 5, 1, IntensityUnit::pnA), Target(28, 0.001));
    const Ccalc record = line.Transmit(40, 50);
    const double share = 39.96 / (39.96 + 58.69);    // of the momentum's mass: 40Ar, and nickel as it is found
    EXPECT_NEAR(record.Get(ColEnergyAfterTarget), 5 * share * share, 0.02);
    EXPECT_GT(record.Get(ColRate), 0);
}

// A hot residue evaporates particles to all sides, so its momentum spreads across the beam as much as along it.
TEST(Mechanisms, ResidueRecoilsToAllSides)
{
    const Cproj beam(20, 20, 20, 4.2, 1, IntensityUnit::pnA);
    const Compound target = Target(28, 0.001);
    FusionCompound().Set(beam, target);
    const OneDipole line(Mechanism::FusionResidue, beam, target);
    line.Transmit(45, 49);
    BLOCK_Cible& there = Blocks().Target();
    const double along = there.momentumOut.GetSigma() / there.momentumOut.GetMean();
    const double across = 0.001 * distribution(there.planes[0].angle).GetSigma();
    EXPECT_GT(across, 0.02);
    EXPECT_NEAR(across, along, 0.03 * along);
}

// The fragments fill a sphere around the velocity of the nucleus that splits. Its radius is known from the total kinetic
// energy, 0.1189 Z^2 / A^(1/3) + 7.3 MeV: V. E. Viola et al., Phys. Rev. C 31 (1985) 1550. Compact pairs with 132Sn have
// up to a tenth more.
TEST(Mechanisms, FissionFragmentsFillASphere)
{
    struct Case {
        const char* what;
        int mechanism;
        double beam_MeVu;
        int targetZ;
        int Z, N;                        // fragment
        double mass, charge, hotMass;    // of the nucleus that splits; of the fragment before it loses its neutrons
        double velocity;                 // of the nucleus that splits over that of the beam
    };
    const Case cases[] = {
        {"fusion with 9Be, then fission", Mechanism::FusionFission, 24, 4, 48, 72, 247, 96, 132, 238.0 / 247},
        {"238U split by the field of lead", Mechanism::CoulombFission, 80, 82, 50, 82, 238, 92, 132, 1},
        {"238U after a soft abrasion", Mechanism::AbrasionFissionLow, 80, 4, 50, 82, 237, 91, 133, 1},
        {"232Ra, after a medium one", Mechanism::AbrasionFissionMiddle, 80, 4, 46, 70, 232, 88, 122, 1},
        {"226Po, after a violent one", Mechanism::AbrasionFissionHigh, 80, 4, 40, 60, 226, 84, 112, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const OneDipole line(c.mechanism, Cproj(92, 146, 92, c.beam_MeVu, 1, IntensityUnit::pnA), Target(c.targetZ, 0.01));
        const Ccalc record = line.Transmit(c.Z, c.N);
        const double total = 0.1189 * c.charge * c.charge / std::cbrt(c.mass) + 7.3;
        const double own = total * (c.mass - c.hotMass) / c.mass / c.hotMass;    // MeV/u, in the frame of that nucleus
        const double moving = c.beam_MeVu * c.velocity * c.velocity;
        EXPECT_NEAR(record.Get(ColEnergyAfterTarget), moving + own, 0.012 * moving);
        // evenly spread energies, from the slowest to the fastest
        const double gamma = 1 + moving / 931.5;
        const double half = 2 * std::sqrt(own * moving * (gamma + 1) / 2);
        EXPECT_NEAR(record.Get(ColEnergyDeviation), half / std::sqrt(3), 0.05 * half / std::sqrt(3));
        EXPECT_GT(record.Get(ColCrossSectionTarget), 0);
        EXPECT_NEAR(record.Get(ColTotalTransmission), 1, 0.01);
    }
}

// Angular acceptance and slit cut the sphere together: directions and momenta belong to each other.
TEST(Mechanisms, CutsOfTheSphereAgreeWithSingleFragments)
{
    struct Case {
        double acceptance_mrad, slit_mm, offset;    // relative, of the magnet from the middle of the sphere
        double divergence_mrad = 0, beam_mrad = 0;    // of the beam, and its angle to the axis
    };
    const Case cases[] = {{0, 60, 0},     {0, 30, 0.05},   {60, 0, 0},      {20, 0, 0},      {60, 60, 0.05},
                          {60, 30, 0.05}, {20, 60, 0.085}, {20, 60, -0.09}, {10, 60, 0.085}, {10, 60, -0.09},
                          {60, 0, 0, 50}, {20, 0, 0, 50},  {60, 0, 0, 0, 70}};
    for (const Case& c : cases) {
        SCOPED_TRACE("+-" + std::to_string(c.acceptance_mrad) + " mrad, +-" + std::to_string(c.slit_mm) + " mm");
        const OneDipole line(Mechanism::CoulombFission, Cproj(92, 146, 92, 80, 1, IntensityUnit::pnA), Target(82, 1));
        Options().FisMomCutForAngDist = 2;
        if (c.divergence_mrad > 0) BeamEmittance()[1] = BeamEmittance()[3] = c.divergence_mrad;
        BeamAxisOffset()[1] = c.beam_mrad;
        for (BLOCK_Component& plane : line.dipole->planes) {
            plane.useAngularAcceptance = c.acceptance_mrad > 0;
            plane.angularAcceptance_mrad = c.acceptance_mrad;
        }
        line.dipole->planes[0].slits.SetSymmetricBounds(1000);
        if (c.slit_mm > 0) line.dipole->planes[0].slits.SetSlits(-c.slit_mm, c.slit_mm, true);
        line.dipole->planes[0].slits.SetUsed(c.slit_mm > 0);

        const Celement fragment(50, 82);
        SettingFragment().SetBare(fragment);
        Ccalc record(SettingFragment());
        record.SetResultsToOne();
        TransmitNucleus(record, {.store = true, .keepAllRates = true});
        const MatrixKinem::EnergyRecord sphere = TargetKinematics().GetRecord(MatrixKinem::AfterTarget);
        const double set = MomentumFromEnergy(fragment, (sphere.lowest + sphere.highest) / 2) * (1 + c.offset);

        line.dipole->SetEnergy(set);
        const double transmission = TransmitNucleus(record, {.store = true, .keepAllRates = true});

        // rapidities add along the beam
        const double mass = fragment.GetNuclearMass() * MassUnit_MeV;
        const auto rapidity = [&](double E) { return std::asinh(MomentumFromEnergy(fragment, E) / mass); };
        const double low = rapidity(sphere.lowest), high = rapidity(sphere.highest);
        const double frame = (low + high) / 2, own = (high - low) / 2;
        std::mt19937 random(1);
        std::uniform_real_distribution<double> even(-1, 1);
        std::normal_distribution<double> gauss;
        constexpr int Count = 200000;
        int passed = 0;
        for (int i = 0; i < Count; ++i) {
            const double cosine = even(random), azimuth = M_PI * even(random);
            const double across = mass * std::sinh(own) * std::sqrt(1 - cosine * cosine);
            const double along = mass * (std::cosh(frame) * std::sinh(own) * cosine + std::sinh(frame) * std::cosh(own));
            const double x_mrad = 1000 * across * std::cos(azimuth) / along + c.beam_mrad + c.divergence_mrad * gauss(random);
            const double y_mrad = 1000 * across * std::sin(azimuth) / along + c.divergence_mrad * gauss(random);
            const double position = 30 * 100 * (std::hypot(across, along) / set - 1);
            passed += (c.acceptance_mrad == 0 || std::max(std::abs(x_mrad), std::abs(y_mrad)) < c.acceptance_mrad) &&
                      (c.slit_mm == 0 || std::abs(position) < c.slit_mm);
        }
        const double expected = static_cast<double>(passed) / Count;
        EXPECT_NEAR(transmission, expected, 0.07 * expected + 3 * std::sqrt(expected / Count));
    }
}

// An RF separator before the first magnet asks for the momentum of the setting fragment while the fragments are under
// way. Its aperture must cut the same cone as that of any other block.
TEST(Mechanisms, ApertureBeforeTheFirstMagnet)
{
    ConnectTransmission();
    const OneDipole line(Mechanism::CoulombFission, Cproj(92, 146, 92, 80, 1, IntensityUnit::pnA), Target(82, 1));
    BLOCK* const separator = CreateBlock(BlockKind::RFsepar, "", &Blocks().Stripper());
    line.dipole->acceptanceShape = static_cast<BLOCK_Optic*>(separator)->acceptanceShape;
    AssignChargeSections();
    RecalculateOptics();
    ResultColumns().InitTable();
    const auto transmit = [&](BLOCK& narrow) {
        for (BLOCK* block : {separator, static_cast<BLOCK*>(line.dipole)})
            for (BLOCK_Component& plane : block->planes) {
                plane.useAngularAcceptance = block == &narrow;
                plane.angularAcceptance_mrad = 20;
                plane.slits.SetUsed(false);
            }
        return line.Transmit(50, 82).Get(ColTotalTransmission);
    };
    const double atDipole = transmit(*line.dipole);
    EXPECT_GT(atDipole, 0.01);
    EXPECT_NEAR(transmit(*separator), atDipole, 0.02 * atDipole);
}

// An acceptance of angles lets the same fragments pass before a momentum slit and behind it.
TEST(Mechanisms, AnglesAreCutBeforeOrBehindTheSlit)
{
    for (const auto& [Z, N] : {std::pair(50, 82), {51, 82}, {40, 60}}) {
        double before = 0, set = 0;
        for (const bool behind : {false, true}) {
            const OneDipole line(Mechanism::AbrasionFissionLow, Cproj(92, 146, 92, 345, 1, IntensityUnit::pnA), Target(4, 740));
            BLOCK* place = line.dipole;
            if (behind) {
                place = CreateBlock(BlockKind::Drift);
                place->SetLength(0);
                static_cast<BLOCK_Optic*>(place)->acceptanceShape = 0;
                AssignChargeSections();
                ResultColumns().InitTable();
                RecalculateOptics();
            }
            for (BLOCK_Component& plane : place->planes) {
                plane.slits.SetUsed(false);
                plane.useAngularAcceptance = true;
                plane.angularAcceptance_mrad = 15;
            }
            line.dipole->planes[0].slits.SetSlits(-45, 45, true);
            line.dipole->planes[0].slits.SetUsed(true);
            const double tuned = line.Transmit(Z, N).Get(ColTotalTransmission);
            if (!behind) {
                before = tuned;
                set = line.dipole->GetBrho();
                continue;
            }
            line.dipole->SetBrho(set);
            Ccalc record(SettingFragment());
            record.SetResultsToOne();
            EXPECT_NEAR(TransmitNucleus(record, {.store = true, .keepAllRates = true}), before, 0.1 * before) << record.GetName();
        }
    }
}

// A narrow acceptance leaves a fast and a slow group. The line is set where most fragments come through.
TEST(Mechanisms, TunedOnTheStrongerGroup)
{
    struct Case {
        int mechanism;
        Cproj beam;
        Compound target;
        int Z, N;
        double acceptance_mrad;
    };
    const Cproj lithium(3, 4, 3, 5, 1, IntensityUnit::pnA), uranium(92, 146, 92, 345, 1, IntensityUnit::pnA);
    for (const Case& c : {Case{Mechanism::TwoBody, lithium, Target(1, 0.5), 4, 3, 10},
                          {Mechanism::AbrasionFissionLow, uranium, Target(4, 740), 40, 60, 10},
                          {Mechanism::AbrasionFissionLow, uranium, Target(4, 740), 50, 82, 20}}) {
        SCOPED_TRACE(Celement(c.Z, c.N).GetName() + " within " + std::to_string(c.acceptance_mrad) + " mrad");
        const OneDipole line(c.mechanism, c.beam, c.target);
        BeamEmittance() = BEAM(1, 1, 1, 1, 0, 0.07);
        for (BLOCK_Component& plane : line.dipole->planes) {
            plane.useAngularAcceptance = true;
            plane.angularAcceptance_mrad = c.acceptance_mrad;
        }
        line.dipole->planes[0].slits.SetSlits(-30, 30, true);
        line.dipole->planes[0].slits.SetUsed(true);
        const double tuned = line.Transmit(c.Z, c.N).Get(ColTotalTransmission);
        const double set = line.dipole->GetBrho();
        Ccalc record(SettingFragment());
        double best = 0;
        for (double shift = -0.2; shift < 0.2; shift += 0.01) {
            line.dipole->SetBrho(set * (1 + shift));
            record.SetResultsToOne();
            best = std::max(best, TransmitNucleus(record, {.store = true, .keepAllRates = true}));
        }
        EXPECT_GT(tuned, 0.9 * best);
    }
}

// 9Be(12C,13N)8Li: the energies of the fragment at 0 and 180 degrees by hand, from the masses.
TEST(Mechanisms, TwoBodyReaction)
{
    const double E = 10 * 12.0, mp = 12.0, mt = 9.01218, mf = 13.00574, mr = 8.02249;    // MeV, u
    const double Q = (mp + mt - mf - mr) * 931.494;
    const double inFrame = (E * mt / (mp + mt) + Q) * mr / (mf + mr) / mf;    // MeV/u
    const double ofFrame = E / 12 * (mp / (mp + mt)) * (mp / (mp + mt));
    const OneDipole line(Mechanism::TwoBody, Cproj(6, 6, 6, 10, 1, IntensityUnit::pnA), Target(4, 0.01));
    const Ccalc record = line.Transmit(7, 6);
    const MatrixKinem::EnergyRecord& sphere = TargetKinematics().GetRecord(MatrixKinem::AfterTarget);
    EXPECT_NEAR(sphere.highest, std::pow(std::sqrt(ofFrame) + std::sqrt(inFrame), 2), 0.1);
    EXPECT_NEAR(sphere.lowest, std::pow(std::sqrt(ofFrame) - std::sqrt(inFrame), 2), 0.02);
    EXPECT_NEAR(record.Get(ColEnergyAfterTarget), ofFrame + inFrame, 0.1);
}

// The regions of an abrasion-fission group are calculated in one call, the requested one first.
TEST(Mechanisms, AbrasionFissionGroup)
{
    OneDipole line(Mechanism::AbrasionFissionMiddle, Cproj(92, 146, 92, 80, 1, IntensityUnit::pnA), Target(4, 10));
    Options().HML_show = 7;
    ClearCalculatedNuclei();
    RunMonitorThatNeverStops monitor;
    SettingFragment().SetBareZN(46, 70);
    TuneForSettingFragment();
    CurrentNucleus().SetBareZN(46, 70);
    EXPECT_TRUE(CalcNucleusTransmission(monitor));
    ASSERT_EQ(CalculatedNuclei().nuclei.size(), 3u);
    const int order[] = {5, 4, 6};
    double sum = 0;
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(CalculatedNuclei()[i].GetMechanism(), order[i]);
        sum += CalculatedNuclei()[i].Get(ColRate);
    }
    for (const Ccalc& entry : CalculatedNuclei().nuclei) EXPECT_NEAR(entry.Get(ColAllReactionsTotal), sum, 1e-9 * sum);
    EXPECT_EQ(Options().mechanism, 5);
}

// Ions of a source: the voltage gives the energy, and nothing is lost on the way out.
TEST(Mechanisms, IonSource)
{
    const OneDipole line(Mechanism::Isol, Cproj(36, 42, 1, 60.0 * 0.001 / 78, 1, IntensityUnit::pnA), Target(4, 1));
    Ccalc record(Creglage(37, 43));
    record.SetResultsToOne();
    record.SetAllCharges(1);
    TransmitNucleus(record, {.store = true, .keepAllRates = true});
    EXPECT_NEAR(record.Get(ColEnergyAfterTarget), 0.060 / 79.9225, 1e-6);    // MeV/u of 80Rb1+
    EXPECT_EQ(record.GetOfBlock(Blocks().Target(), BlockColUnreacted), 1);

    // The magnet follows the voltage, too: the target that is left from another reaction does not stop these ions.
    SettingFragment().Assign(record);
    EXPECT_EQ(TuneForSettingFragment(), 1);
    EXPECT_NEAR(line.dipole->GetBrho(), std::sqrt(2 * 0.060 * 79.9225 * 931.494) / 299.792, 3e-4);
    EXPECT_GT(TransmitNucleus(record, {.store = true, .keepAllRates = true}), 0.99);
}

// Gaussian angles through a square and through a circle.
TEST(Mechanisms, AngularAcceptance)
{
    for (const bool circle : {false, true}) {
        const OneDipole line(Mechanism::Fragmentation, Cproj(20, 28, 20, 140, 1, IntensityUnit::pnA), Target(4, 100));
        Ccalc record = line.Transmit(16, 26);
        const double sigma = distribution(Blocks().Target().planes[0].angle).GetSigma();
        line.dipole->acceptanceShape = circle;
        for (BLOCK_Component& plane : line.dipole->planes) {
            plane.useAngularAcceptance = true;
            plane.angularAcceptance_mrad = 1.5 * sigma;
        }
        TransmitNucleus(record, {.store = true, .keepAllRates = true});
        const double expected = circle ? 1 - std::exp(-1.5 * 1.5 / 2) : std::pow(std::erf(1.5 * M_SQRT1_2), 2);
        EXPECT_NEAR(record.Get(ColTotalTransmission) / record.GetOfBlock(Blocks().Target(), BlockColTransmission), expected, 0.01);
    }
}

// Transverse momenta of 200 MeV/c turn fast fragments by a few mrad: by hand, 200 over sqrt(2 m T), times sqrt(2 ln 2) for
// the half maximum and sqrt(2 ln 500) for 0.2 %.
TEST(Mechanisms, AnglesOfFragmentsNarrowWithTheirMomentum)
{
    struct Case {
        double mass_u, energy_MeVu, half_mrad, end_mrad;
    };
    for (const Case& c : {Case{42, 1000, 4.108, 12.30}, {42, 140, 10.98, 32.87}, {200, 1000, 0.8626, 2.583}}) {
        const auto find = [&](double fraction) {
            return FindProductAngle(c.mass_u, 200 * 200, 200 * 200, c.mass_u * c.energy_MeVu, fraction);
        };
        EXPECT_NEAR(find(0.5), c.half_mrad, 0.003 * c.half_mrad);
        EXPECT_NEAR(find(0.002), c.end_mrad, 0.003 * c.end_mrad);
    }
}
