/*
 * Checks the transmission of nuclei through the 48Ca line against independent answers: traced
 * rays, integrals over a spectrum, stopping powers, and sums that have to close. A test builds a
 * Ca48Line, changes slits, matter or options, transmits a nucleus, and reads the record, the
 * distributions left in the blocks, or CalculatedNuclei(). Blocks, beam, options and that list are
 * global, so the line built last is the one in force. A test that transmits through inserted
 * blocks first renews charge sections, optics and result columns, and one that changes the setting
 * fragment tunes the magnets again.
 */
#include "raybyray.h"

#include "beamline/blocks/block_drift.h"
#include "nucdata/collision/csfile.h"
#include "reactions/epax.h"
#include "reactions/secondaryreactions.h"
#include "transport/chargestates.h"

#include <gtest/gtest.h>

// ---- the physics

TEST(Transmission, AgreesWithSingleRays)
{
    struct Case { const char* what; int Z, N; double wedge_mgcm2; };
    const Case cases[] = {
        {"42S, for which the line is set", 16, 26, 0},     {"39P, lighter", 15, 24, 0},
        {"44Cl, heavier", 17, 27, 0},                      {"41S, off its peak", 16, 25, 0},
        {"42S behind the degrader", 16, 26, 450},          {"39P behind the degrader", 15, 24, 450},
        {"44Cl behind the degrader", 17, 27, 450},
    };
    constexpr int Rays = 40000;
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        Ca48Line line(c.wedge_mgcm2);
        const RayByRay rays(line, Celement(c.Z, c.N), Rays);
        const Ccalc record = line.Transmit(c.Z, c.N);
        for (int i = 0; i < 4; ++i) {
            SCOPED_TRACE("dipole " + std::to_string(i + 1));
            BLOCK_D& dipole = *line.dipoles[i];
            distribution positions = dipole.planes[0].positionIn, momenta = dipole.momentumIn;
            const RayByRay::Plane &x = rays.position[i], &p = rays.momentum[i];
            // Four standard errors: 40000 rays give 0.02 widths, 2500 give 0.08. The count is that
            // of the rays which came to this dipole, so the limits widen where few arrive.
            const double noise = 4 / std::sqrt(x.count);    // of a mean, in widths
            EXPECT_NEAR(positions.GetMean(), x.Mean(), noise * x.Width() + 0.2);
            EXPECT_NEAR(positions.GetSigma(), x.Width(), (noise + 0.03) * x.Width() + 0.01);
            EXPECT_NEAR(momenta.GetMean(), p.Mean(), noise * p.Width() + 1);
            EXPECT_NEAR(momenta.GetSigma(), p.Width(), (noise + 0.03) * p.Width());
            const double passed = static_cast<double>(rays.passed[i]) / x.count;
            // The factor belongs to the slit of this dipole alone, so the rays are counted
            // relative to those that came to it. For half of 40000 the binomial error is 0.0025,
            // which makes the limit 4 x 0.0025 + 0.01 = 0.02.
            EXPECT_NEAR(record.GetOfBlock(dipole, BlockColXSpace), passed, 4 * std::sqrt(passed * (1 - passed) / x.count) + 0.01);
        }
    }
}

// The rate of all nuclei at the end of the line, and the part of one of them.
static double Purity(const Ca48Line&, int wantedZ, int wantedN)
{
    // The Ca48Line is not read: the calculation runs on the global blocks, and the parameter only
    // makes the caller hold a line.
    RunMonitorThatNeverStops monitor;
    ClearCalculatedNuclei();
    for (int Z = 1; Z <= 20; ++Z)
        for (int N = 0; N <= 28; ++N) {
            if (Z == 20 && N == 28) continue;
            CurrentNucleus().SetBareZN(Z, N);
            CalcNucleusTransmission(monitor);
        }
    // A nucleus that left no entry gives a negative index and counts as purity 0, which also
    // avoids a division by the rate of an empty list.
    const int wanted = FindCalculatedElement(Celement(wantedZ, wantedN));
    return wanted < 0 ? 0 : CalculatedNuclei()[wanted].Get(ColRate) / CalculatedNuclei().rateSum;
}

TEST(Transmission, DegraderPurifiesSulphur42)
{
    const Ca48Line with;
    EXPECT_NEAR(with.dipoles[0]->GetBrho(), 4.17, 0.02);
    EXPECT_NEAR(with.dipoles[3]->GetBrho(), 3.88, 0.02);
    EXPECT_GT(Purity(with, 16, 26), 0.97);
    // Built only after the purity with the degrader is known: both lines set up the same global
    // blocks, and Purity() would use the later one whichever object it is given.
    const Ca48Line without(0);
    EXPECT_LT(Purity(without, 16, 26), 0.02);    // most are light nuclei with the same mass-to-charge ratio
}

// What a slit cuts away would have gone through the rest of the opening, and on to the end of the line.
TEST(Transmission, PartsOfASlitAddUp)
{
    struct Case { const char* what; int Z, N; double wedge_mgcm2, tolerance; };
    const Case cases[] = {{"42S", 16, 26, 450, 0.015},
                          {"42S without the degrader", 16, 26, 0, 0.002},
                          {"44Cl, of which the last slit cuts most", 17, 27, 0, 0.002},
                          {"one in 600 of it", 17, 27, 450, 0.05}};
    for (const Case& c : cases)
        for (int place = 0; place < 5; ++place) {    // the four dipoles and the degrader
            SCOPED_TRACE(std::string(c.what) + ", place " + std::to_string(place));
            const auto transmit = [&](double left, double right) {
                Ca48Line line(c.wedge_mgcm2);
                for (BLOCK_D* dipole : line.dipoles) dipole->planes[0].slits.SetUsed(false);
                line.SetSlit(*line.dipoles[3], 5);
                BLOCK& block = place < 4 ? static_cast<BLOCK&>(*line.dipoles[place]) : *line.wedge;
                SlitLimits& slits = block.planes[0].slits;
                slits.SetSymmetricBounds(2000);
                // At the last dipole the slit under test is also the one that selects. Its pieces
                // are clamped to the 5 mm opening: -5 to -2, -2 to 3 and 3 to 5, with -5 to 5 as
                // the whole.
                if (place == 3) left = std::max(left, -5.0), right = std::min(right, 5.0);
                slits.SetSlits(left, right, false);
                slits.SetUsed(true);
                return line.Transmit(c.Z, c.N).Get(ColTotalTransmission);
            };
            const double open = transmit(-2000, 2000);
            const double parts = transmit(-2000, -2) + transmit(-2, 3) + transmit(3, 2000);
            EXPECT_GT(open, 0.001);
            EXPECT_NEAR(parts, open, c.tolerance * open);
        }
}

// A hair more energy, or another current in a magnet, changes the result by a hair, whatever the grids do: the steps from
// one setting to the next follow a parabola, as the logarithm of a Gaussian does.
TEST(Transmission, FollowsTheSettingSmoothly)
{
    // Scans one setting in 40 steps around its value, with the factor 1 + i * step, and looks at
    // the logarithm of the transmission. The callback gets the factor and writes the setting into
    // the global line before each transmission.
    const auto expectSmooth = [](const char* what, int Z, int N, double step, auto set) {
        SCOPED_TRACE(std::string(what) + ", " + Celement(Z, N).GetName(0));
        double last[3] = {};
        for (int i = -20; i < 20; ++i) {
            set(1 + i * step);
            const double transmission = Ca48Line::Transmit(Z, N).Get(ColTotalTransmission), now = std::log(transmission);
            EXPECT_GT(transmission, 1e-5);
            // The first three steps, i = -20 to -18, only fill the history.
            if (i >= -17) {
                // Third difference of four neighbours, zero for a parabola: 1, 4, 9, 16 gives 16 -
                // 27 + 12 - 1 = 0. A jump in a single step shows up in it, a steady slope or
                // curvature does not.
                EXPECT_NEAR(now - 3 * last[2] + 3 * last[1] - last[0], 0, 0.01) << "at " << 1 + i * step;
            }
            std::copy(last + 1, last + 3, last);
            last[2] = now;
        }
    };
    for (const auto& [Z, N] : {std::pair(16, 26), {17, 27}, {15, 25}}) {
        Ca48Line line;
        line.dipoles[1]->planes[0].slits.SetUsed(false);    // 44Cl and 40P: one in 400 and fewer
        const double Brho = line.dipoles[3]->GetBrho();
        expectSmooth("energy of the beam", Z, N, 1e-4, [](double f) { Projectile().energy_MeVu = 140 * f; });
        expectSmooth("thickness of the target", Z, N, 1e-3,
                     [](double f) { Blocks().Target().material.SetThickness(700 * f, ThicknessUnit::MgCm2); });
        expectSmooth("last magnet", Z, N, 2e-5, [&](double f) { line.dipoles[3]->SetBrho(Brho * f); });
    }
}

// The ends of a spectrum that a slit has cut are full of ions. Whether an acceptance keeps them is no matter of rounding.
TEST(Transmission, RoundingDecidesNothing)
{
    Ca48Line line;
    for (BLOCK_D* dipole : line.dipoles)
        for (BLOCK_Component& plane : dipole->planes) {
            plane.useAngularAcceptance = true;
            plane.angularAcceptance_mrad = 15;
        }
    const double first = line.Transmit(14, 25).Get(ColTotalTransmission);
    ASSERT_GT(first, 1e-5);
    for (int i = 0; i < 8; ++i) {
        // The factors pile up to about 1 + 8e-13, far below the 1e-6 by which the result may move.
        // A filled bin at the edge that is kept in one run and dropped in the next could exceed
        // that.
        Projectile().energy_MeVu *= 1 + 1e-13;
        EXPECT_NEAR(line.Transmit(14, 25).Get(ColTotalTransmission), first, 1e-6 * first);
    }
}

// Two slits in a row select momenta by 30 and by 60 mm per percent. What passes both is a piece of the spectrum behind
// the target, even where the edge of the first one lies inside the second.
TEST(Transmission, SecondSlitSeesTheCutOfTheFirst)
{
    struct Case { double left, right; };
    for (const Case& c : {Case{-2000, -2}, {3, 2000}, {-2, 3}, {-2000, 2000}, {-8, -4}}) {
        SCOPED_TRACE("first slit from " + std::to_string(c.left) + " mm");
        Ca48Line line(0);
        line.SetSlit(*line.dipoles[1], 20);
        line.dipoles[3]->planes[0].slits.SetUsed(false);
        SlitLimits& first = line.dipoles[0]->planes[0].slits;
        first.SetSymmetricBounds(2000);
        first.SetSlits(c.left, c.right, false);
        first.SetUsed(true);
        const Ccalc record = line.Transmit(16, 26);

        const double p = MomentumFromBrho(line.dipoles[0]->GetBrho(), 16);
        // Position over dispersion gives the momentum limits, and on each side the narrower slit
        // decides. From -2 to 3 mm that is -0.067 to 0.1 %, well inside the +-0.33 % of the second
        // slit; from -2000 to -2 mm the second one gives the lower limit, -0.33 %.
        const double low = std::max(c.left / 30, -20.0 / 60), high = std::min(c.right / 30, 20.0 / 60);    // percent
        // Taken from the spectrum behind the target, before a slit has touched it, and around the
        // momentum that the first dipole is set for.
        const double expected = Blocks().Target().momentumOut.IntegralFraction(p * (1 + 0.01 * low), p * (1 + 0.01 * high));
        EXPECT_NEAR(record.Get(ColTotalTransmission) / record.GetOfBlock(Blocks().Target(), BlockColTransmission), expected,
                    0.02 * expected + 0.001);
    }
}

// The same opening twice in one place takes nothing more away, even where it is narrower than the image of the spot.
TEST(Transmission, SlitsBehindSlits)
{
    for (const double half_mm : {0.5, 5.0, 30.0})
        for (const bool inDegrader : {false, true}) {
            SCOPED_TRACE("+-" + std::to_string(half_mm) + " mm, then " + (inDegrader ? "the degrader" : "a second pair"));
            Ca48Line line(inDegrader ? 450 : 0);
            line.SetSlit(*line.dipoles[1], half_mm);
            // The degrader already stands behind the second dipole. Without it a drift of zero
            // length takes its place, where x is the same as at the dipole's slit.
            BLOCK* second = line.wedge;
            if (!inDegrader) {
                second = CreateBlock(BlockKind::Drift, "", line.dipoles[1]);
                static_cast<BLOCK_Drift*>(second)->SetLength(0);
                second->planes[1].slits.SetUsed(false);
                // The inserted drift has to get its charge section, its place in the optics and
                // its result columns before the line is transmitted.
                AssignChargeSections();
                RecalculateOptics();
                ResultColumns().InitTable();
            }
            line.SetSlit(*second, half_mm);
            EXPECT_NEAR(line.Transmit(16, 26).GetOfBlock(*second, BlockColXSpace), 1, 0.01);
        }
}

// Chlorine is far beside the last slit. What the one before it takes from 44Cl does not bring more of it there.
TEST(Transmission, ASlitBeforeTheLastPurifies)
{
    Ca48Line line;
    const double open = line.Transmit(17, 27).Get(ColTotalTransmission);
    double before = open;
    EXPECT_GT(open, 0);
    for (const double half_mm : {25, 22, 20, 15, 10, 5}) {
        line.SetSlit(*line.dipoles[2], half_mm);
        const double now = line.Transmit(17, 27).Get(ColTotalTransmission);
        // A narrower slit may gain up to 10 % on the step before. Six such steps could still add
        // up to 1.1^6 = 1.77, so the next line holds each of them against the open slit as well.
        EXPECT_LT(now, 1.1 * before) << half_mm;
        EXPECT_LT(now, 1.1 * open) << half_mm;
        before = now;
    }
}

// One side of a slit takes a few ions of the highest or the lowest momenta. The others are as many and as far apart as before.
TEST(Transmission, ASlitThatTakesFewIonsLeavesTheMomentaOfTheOthers)
{
    const struct { double wedge_mgcm2, atWedge_mm, before_mm, dispersion_mm, edge_mm; int Z, N; } cases[] = {
        {450, 11, 7.39, -51.1, 13.53, 16, 26}, {450, 18.3, 7.93, -45.5, 16.53, 16, 26},
        {450, 6.9, 4.68, -35.6, 0.65, 17, 26}, {0, 6.3, 4.28, -38.1, 5.06, 16, 26}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.edge_mm);
        Ca48Line line(c.wedge_mgcm2);
        line.SetSlit(*line.dipoles[1], c.atWedge_mm);
        line.SetSlit(*line.dipoles[3], c.before_mm);
        // Appended at the end as a fifth dipole. It takes the matrix of the first one with a
        // dispersion of its own, which places the spectrum against the edge.
        BLOCK_D& last = *static_cast<BLOCK_D*>(CreateBlock(BlockKind::Dipole));
        last.SetLength(8.75, true);
        last.StoreSEMethod(ElementMode::Section);
        last.matrix = line.dipoles[0]->matrix;
        last.matrix(0, 5) = c.dispersion_mm;
        for (BLOCK_Component& plane : last.planes) plane.slits.SetUsed(false);
        ResultColumns().InitTable();
        AssignChargeSections();
        RecalculateOptics();
        TuneForSettingFragment();
        line.Transmit(c.Z, c.N);
        // Reference with the last slit off, taken now because the next transmission fills
        // momentumOut anew. The other slits stay the same in both runs, so a change comes from the
        // edge alone.
        const double before = last.momentumOut.ComputeMoments();

        last.planes[0].slits.SetSymmetricBounds(1000);
        last.planes[0].slits.SetSlits(-1000, c.edge_mm, false);
        last.planes[0].slits.SetUsed(true);
        EXPECT_GT(line.Transmit(c.Z, c.N).GetOfBlock(last, BlockColXSpace), 0.93);
        // The ratio may lie between 0.85 and 1.01: a slit that passes more than 93 % of the ions
        // may lower the value a little, but neither let it collapse nor raise it much.
        EXPECT_NEAR(last.momentumOut.ComputeMoments() / before, 0.93, 0.08);
    }
}

TEST(Transmission, FactorsMakeTheTotal)
{
    for (const auto& [Z, N] : {std::pair(16, 26), {15, 26}, {14, 23}}) {
        Ca48Line line;
        const Ccalc record = line.Transmit(Z, N);
        double total = 1;
        for (BLOCK* b = Blocks().First(); b; b = b->GetNextEnabled()) {
            double block = 1;
            // The columns from BlockColXSpace on are the separate factors of a block. Their
            // product must be the block's BlockColTransmission, and the product of those over the
            // enabled blocks must be the total.
            for (int k = BlockColXSpace; k < b->columnCount; ++k) block *= record.GetOfBlock(*b, k);
            // A block without transmission skips the comparison of its factors but still enters
            // the total, which it makes zero.
            if (record.GetOfBlock(*b, BlockColTransmission) > 0) {
                EXPECT_NEAR(record.GetOfBlock(*b, BlockColTransmission), block, 1e-9 * block) << b->GetName();
            }
            total *= record.GetOfBlock(*b, BlockColTransmission);
        }
        EXPECT_NEAR(record.Get(ColTotalTransmission), total, 1e-9 * total);
    }
}

TEST(Transmission, PrimaryBeam)
{
    Ca48Line line;
    Options().primaryBeamScattering = 1;    // of the Monte Carlo alone
    SettingFragment().SetBareZN(20, 28);
    TuneForSettingFragment();
    Ccalc record(SettingFragment());
    EXPECT_GT(TransmitNucleus(record, {.store = true}), 0.5);
    // No cross section enters: the rate of the beam is its intensity in particles per second times
    // the transmission.
    EXPECT_NEAR(record.Get(ColRate), Projectile().GetIntensity(IntensityUnit::pps) * record.Get(ColTotalTransmission), 1);

    Projectile().SetIntensity(0, IntensityUnit::pnA);
    Options().rateThreshold = 0;
    // The same record is used again, so the zero has to replace the rate that the first run wrote.
    TransmitNucleus(record, {.store = true});
    EXPECT_EQ(record.Get(ColRate), 0);
}

// A quarter turn brings the dispersive plane upright; an off-centre slit tells which side it comes to.
TEST(Transmission, SlitBehindATurnedBeam)
{
    const auto transmitted = [](double angle_deg, int plane, double left, double right) {
        Ca48Line line(0);
        BeamAxisOffset()[0] = 3;    // mm: the spot is off the axis too
        // The order along the line is first dipole, turn, slit: each new block is placed behind
        // the one that is handed over.
        auto& turn = static_cast<BLOCK_Rotate&>(*CreateBlock(BlockKind::Rotate, "", line.dipoles[0]));
        turn.SetAngle(angle_deg);
        auto& slit = static_cast<BLOCK_Drift&>(*CreateBlock(BlockKind::Drift, "", &turn));
        slit.SetLength(0);
        slit.planes[0].slits.SetUsed(false);
        slit.planes[1].slits.SetUsed(false);
        slit.planes[plane].slits.SetSlits(left, right, false);
        slit.planes[plane].slits.SetUsed(true);
        AssignChargeSections();
        RecalculateOptics();
        ResultColumns().InitTable();
        return line.Transmit(16, 26).GetOfBlock(slit, plane == 0 ? BlockColXSpace : BlockColYSpace);
    };
    const double straight = transmitted(0, 0, 5, 25);
    EXPECT_GT(straight, 0.05);
    // Half a turn takes x to -x, so the window from 5 to 25 mm becomes -25 to -5.
    EXPECT_NEAR(transmitted(180, 0, -25, -5), straight, 0.01);
    // x and y behind a turn as the matrices of the line have it
    OPTICAL_MATRIX turn;
    {
        Ca48Line line(0);
        auto& block = static_cast<BLOCK_Rotate&>(*CreateBlock(BlockKind::Rotate));
        block.SetAngle(90);
        turn = block.matrix;
    }
    // The element (2, 0) tells how y follows x. If it is positive, 5 to 25 mm in x appears at 5 to
    // 25 mm in y, otherwise at -25 to -5.
    const bool up = turn(2, 0) > 0;    // x becomes y
    EXPECT_NEAR(transmitted(90, 1, up ? 5 : -25, up ? 25 : -5), straight, 0.01);
}

// Stopping powers tell the mean loss, whatever the losses of single ions spread like.
TEST(Transmission, MeanEnergyForEveryShapeOfStraggling)
{
    for (const bool inStripper : {false, true})
        for (const auto& [Z, N, E, target_mgcm2] : {std::tuple(20, 28, 140., 700.), {92, 146, 80., 150.}, {36, 50, 45., 100.}}) {
            SCOPED_TRACE(Celement(Z, N).GetName() + (inStripper ? ", stripper" : ", target"));
            Ca48Line line(0);
            Options().EnergyStragShape = 1;
            Projectile() = Cproj(Z, N, Z, E, 1, IntensityUnit::pnA);
            Compound& layer = inStripper ? Blocks().Stripper().material : Blocks().Target().material;
            // Has to come before the layer is set. Where the layer is the target, the next line
            // replaces this thin one; where it is the stripper, the target stays too thin to
            // matter.
            Blocks().Target().material.SetThickness(0.001, ThicknessUnit::MgCm2);
            layer = Compound(4, target_mgcm2, ThicknessUnit::MgCm2);
            layer.SetDefect(0, true);
            Ccalc beam(Creglage(Z, N));
            TransmitNucleus(beam, {.store = true, .keepAllRates = true});
            const double behind = GetEnergyAfterLayer(Projectile(), E, layer, target_mgcm2);
            EXPECT_NEAR(beam.Get(ColEnergyAfterTarget), behind, 0.001 * behind);
        }
}

// Slow ions lose more, so a beam leaves thick matter with a wider spectrum than it brought.
TEST(Transmission, SpreadOfTheBeamGrowsInTheTarget)
{
    for (const double target_mgcm2 : {100., 400., 560.}) {
        Ca48Line line(0);
        Projectile() = Cproj(18, 22, 18, 69, 1, IntensityUnit::pnA);
        BeamEmittance()[5] = 0.3;
        Compound& target = Blocks().Target().material;
        target.SetThickness(target_mgcm2, ThicknessUnit::MgCm2);
        Ccalc beam(Creglage(18, 22));
        TransmitNucleus(beam, {.store = true, .keepAllRates = true});
        const double p = MomentumFromEnergy(Projectile(), 69);
        const auto behind = [&](double momentum) {
            return GetEnergyAfterLayer(Projectile(), EnergyFromMomentum(Projectile(), momentum), target, target_mgcm2);
        };
        // The beam brings a momentum width of 0.3 %, so one ion that much above the mean and one
        // below are carried through the target. Half their distance in energy is the width behind
        // it.
        const double spread = (behind(1.003 * p) - behind(0.997 * p)) / 2;
        // The spread brought along and the straggling are independent and add in squares, as 3 and
        // 4 make 5.
        const double expected = std::hypot(spread, GetEnergyStraggling(Projectile(), 69, target, target_mgcm2));
        EXPECT_NEAR(beam.Get(ColEnergyDeviation), expected, 0.04 * expected) << target_mgcm2 << " mg/cm2";
    }
}

// It makes no difference how much of the beryllium stands in the target and how much in the stripper behind it.
TEST(Transmission, TargetContinuedInTheStripper)
{
    for (const auto& [Z, N] : {std::pair(16, 26), {10, 15}}) {
        double momentum = 0, width = 0, rate = 0;
        // The shares split the 700 mg/cm2 into 700 + 0, 490 + 210 and 0.7 + 699.3. Share 0 has to
        // come first, since it fills the reference values that the others are compared with.
        for (const double inStripper : {0., 0.3, 0.999}) {
            SCOPED_TRACE(Celement(Z, N).GetName() + ", share of the stripper " + std::to_string(inStripper));
            Ca48Line line(0);
            Options().rateThreshold = 0;
            Blocks().Target().material.SetThickness(700 * (1 - inStripper), ThicknessUnit::MgCm2);
            BLOCK_Stripper& stripper = Blocks().Stripper();
            stripper.material = Compound(4, 700 * inStripper, ThicknessUnit::MgCm2);
            stripper.material.SetDefect(0, true);
            RunMonitorThatNeverStops monitor;
            ClearCalculatedNuclei();
            CurrentNucleus().SetBareZN(Z, N);
            CalcNucleusTransmission(monitor);
            ASSERT_EQ(CalculatedNuclei().GetLastIndex(), 0);
            const Ccalc& record = CalculatedNuclei()[0];
            // Read behind the stripper, so that all the beryllium has been passed however it is
            // shared out.
            distribution& behind = stripper.momentumOut;
            if (inStripper == 0) {
                momentum = behind.GetMean();
                width = behind.GetSigma();
                rate = record.Get(ColRate);
                EXPECT_GT(rate, 0);
            }
            EXPECT_NEAR(behind.GetMean(), momentum, 0.0005 * momentum);
            EXPECT_NEAR(behind.GetSigma(), width, 0.03 * width);
            EXPECT_NEAR(record.Get(ColRate), rate, 0.05 * rate);
        }
    }
}

// Two turns that undo each other leave all as it was.
TEST(Transmission, TurnAndTurnBack)
{
    const auto transmit = [](std::initializer_list<double> angles_deg) {
        Ca48Line line;
        BLOCK* place = line.dipoles[0];
        for (const double angle : angles_deg) {
            // The next turn goes behind this one, so the turns stand in the order of the list. An
            // empty list inserts nothing and gives the plain line.
            place = CreateBlock(BlockKind::Rotate, "", place);
            static_cast<BLOCK_Rotate*>(place)->SetAngle(angle);
        }
        AssignChargeSections();
        RecalculateOptics();
        ResultColumns().InitTable();
        return line.Transmit(16, 26).Get(ColTotalTransmission);
    };
    const double straight = transmit({});
    EXPECT_GT(straight, 0.1);
    // Each set adds up to 0 or 360 degrees.
    for (const auto& turns : {std::initializer_list<double>{180, -180}, {180, 180}, {90, -90}, {90, 270}, {-180, 90, 90}, {360}})
        EXPECT_NEAR(transmit(turns), straight, 0.005) << *turns.begin() << " deg";
}

// ---- the record

TEST(Transmission, TrialWalksChangeNothing)
{
    Ca48Line line;
    RunMonitorThatNeverStops monitor;
    ClearCalculatedNuclei();
    CurrentNucleus().SetBareZN(16, 26);
    CalcNucleusTransmission(monitor);
    ASSERT_EQ(CalculatedNuclei().GetLastIndex(), 0);
    Ccalc& entry = CalculatedNuclei()[0];
    // A copy, because the reference above points into the list, at the record that the trial walks
    // are given.
    const Ccalc before = entry;
    distrFour atWedge;
    atWedge.block = line.wedge;
    // Neither walk asks to store. They give back the transmission and fill the plot set, while the
    // record has to stay exactly equal in each column.
    EXPECT_NEAR(TransmitNucleus(entry, {.init = false}), before.Get(ColTotalTransmission), 1e-12);
    TransmitNucleus(entry, {.init = false, .plotSet = &atWedge});
    EXPECT_TRUE(atWedge.HasIntensity());
    for (int i = 0; i < before.GetColumnCount(); ++i) EXPECT_EQ(entry.Get(i), before.Get(i)) << "column " << i;
}

TEST(Transmission, TrialWalkTellsItsOwnTransmission)
{
    for (int chargeStates : {0, 1}) {
        Ca48Line line;
        Options().chargeStatesOn = chargeStates;
        Ccalc stored(Creglage(16, 26)), fresh(Creglage(16, 26));
        const double open = TransmitNucleus(stored, {.store = true});
        ASSERT_GT(open, 0.01);
        EXPECT_DOUBLE_EQ(TransmitNucleus(fresh, {}), open);
        EXPECT_EQ(fresh.Get(ColTotalTransmission), 0);
        // The momenta are spread far wider than the slit, so half the slit passes half of them.
        Ca48Line::SetSlit(*line.dipoles[1], 15);
        EXPECT_NEAR(TransmitNucleus(stored, {.init = false}), open / 2, 0.03 * open);
        // The walk through the narrower slit returned about half, and the stored column still
        // holds the value of the open line.
        EXPECT_EQ(stored.Get(ColTotalTransmission), open);
    }
}

TEST(Transmission, BlocksTellHowFarTheLastNucleusCame)
{
    Ca48Line line;
    Ca48Line::Transmit(16, 26);
    for (BLOCK* block = Blocks().First(); block; block = block->GetNext()) EXPECT_TRUE(block->WasPassed());

    line.wedge->material.SetThickness(50000, ThicknessUnit::MgCm2);    // more than the range
    Ca48Line::Transmit(16, 26);
    EXPECT_TRUE(line.dipoles[1]->WasPassed());
    // Reached and passed differ at the degrader: the ions enter it and stop there. The dipoles
    // behind it were passed in the first run, so the second one must have cleared their flags.
    EXPECT_TRUE(line.wedge->WasReached());
    EXPECT_FALSE(line.wedge->WasPassed());
    EXPECT_FALSE(line.dipoles[2]->WasReached());
    EXPECT_FALSE(line.dipoles[3]->WasReached());
}

TEST(Transmission, LineEndsAtAFaradayCup)
{
    Ca48Line line;
    BLOCK* const cup = CreateBlock(BlockKind::FaradayCup, "", line.dipoles[1]);
    ResultColumns().InitTable();
    AssignChargeSections();
    RecalculateOptics();
    const Ccalc record = line.Transmit(16, 26);
    EXPECT_GT(record.GetOfBlock(*line.dipoles[1], BlockColTransmission), 0.1);
    EXPECT_EQ(record.GetOfBlock(*cup, BlockColTransmission), 1);
    // Blocks behind the cup keep a factor of 1, unlike those behind a degrader that stops
    // everything, where NothingArrives expects 0. So the total and the rate are those at the cup.
    EXPECT_EQ(record.GetOfBlock(*line.dipoles[3], BlockColTransmission), 1);
    EXPECT_GT(record.Get(ColRate), 0);
}

// Ions that have lost their way: a line set for nothing, a degrader in which everything stops.
TEST(Transmission, NothingArrives)
{
    Ca48Line unset;
    unset.dipoles[0]->SetBrho(0);
    EXPECT_EQ(unset.Transmit(16, 26).Get(ColRate), 0);

    Ca48Line thick;
    thick.wedge->material.SetThickness(9000, ThicknessUnit::MgCm2);
    const Ccalc record = thick.Transmit(16, 26);
    EXPECT_EQ(record.GetOfBlock(*thick.wedge, BlockColTransmission), 0);
    EXPECT_EQ(record.GetOfBlock(*thick.dipoles[3], BlockColTransmission), 0);
    EXPECT_FALSE(TransmitAndStore(*std::make_unique<Ccalc>(Creglage(16, 26)), true));
}

// ---- charge states

TEST(ChargeStates, CombinationsOfAHeavyIon)
{
    Ca48Line line(0);
    Projectile() = Cproj(92, 146, 86, 80, 1, IntensityUnit::pnA);
    Blocks().Target().material = Compound(4, 50, ThicknessUnit::MgCm2);
    Options().chargeStatesOn = 1;
    AssignChargeSections();
    SettingFragment().SetBareZN(90, 140);
    SettingFragment().SetAllCharges(86);
    ResultColumns().InitTable();
    TuneForSettingFragment();
    for (BLOCK_D* dipole : line.dipoles) {
        // With +-1000 mm the slits also pass charges that magnets set for 86+ bend far aside.
        // Otherwise the sums below would miss them.
        dipole->planes[0].slits.SetSymmetricBounds(1000);
        line.SetSlit(*dipole, 1000);
    }

    RunMonitorThatNeverStops monitor;
    ClearCalculatedNuclei();
    CurrentNucleus().SetBareZN(90, 140);
    EXPECT_TRUE(CalcNucleusTransmission(monitor));
    ASSERT_GT(CalculatedNuclei().nuclei.size(), 2u);
    double fractions = 0, rates = 0;
    for (const Ccalc& entry : CalculatedNuclei().nuclei) {
        // without matter behind the target all magnets see the same charge
        for (int i = 1; i < entry.GetNumChargeStates(); ++i) EXPECT_EQ(entry.GetCharge(i), entry.GetCharge(0));
        // An entry stands for one combination of charges, so the shares behind the target add up
        // to nearly 1. The lower limit of 0.95 leaves room for rare charges without an entry, the
        // upper one for rounding.
        fractions += entry.GetOfBlock(Blocks().Target(), BlockColChargeRatio);
        rates += entry.Get(ColRate);
        EXPECT_NEAR(entry.Get(ColReactionTotal), entry.Get(ColAllReactionsTotal), 1e-9 * entry.Get(ColReactionTotal));
    }
    EXPECT_GT(fractions, 0.95);
    EXPECT_LE(fractions, 1.0001);
    // The first entry already carries the total over all charges, which has to match the rates
    // summed one by one.
    EXPECT_NEAR(CalculatedNuclei()[0].Get(ColReactionTotal), rates, 1e-9 * rates);

    struct Stopping : RunMonitorThatNeverStops { bool StopRequested() override { return true; } } stop;
    ClearCalculatedNuclei();
    EXPECT_FALSE(CalcNucleusTransmission(stop));
}

// Whatever charges a degrader makes, open magnets lose none of them.
TEST(ChargeStates, AddUpToAllIons)
{
    Ca48Line line(20);
    line.wedge->SetProfileMode(WedgeProfile::Homogeneous);
    Projectile() = Cproj(92, 146, 86, 80, 1, IntensityUnit::pnA);
    Blocks().Target().material = Compound(4, 50, ThicknessUnit::MgCm2);
    for (BLOCK_D* dipole : line.dipoles) {
        dipole->planes[0].slits.SetSymmetricBounds(10000);
        line.SetSlit(*dipole, 10000);
    }
    const auto rate = [&](bool chargeStates) {
        Options().chargeStatesOn = chargeStates;
        AssignChargeSections();
        SettingFragment().SetBareZN(90, 140);
        // The first two dipoles are set for 86+, the two behind the degrader for 84+.
        if (chargeStates)
            for (int i = 0; i < 4; ++i) SettingFragment().SetCharge(i, i < 2 ? 86 : 84);
        ResultColumns().InitTable();
        TuneForSettingFragment();
        RunMonitorThatNeverStops monitor;
        ClearCalculatedNuclei();
        CurrentNucleus().SetBareZN(90, 140);
        CalcNucleusTransmission(monitor);
        return CalculatedNuclei().rateSum;
    };
    // The run without charge states goes first, so the list still holds the separate charges for
    // the checks below.
    const double all = rate(false), separate = rate(true);
    EXPECT_GT(CalculatedNuclei().nuclei.size(), 20u);
    EXPECT_NEAR(separate, all, 0.002 * all);
    for (const Ccalc& entry : CalculatedNuclei().nuclei) {    // only the degrader changes the charge
        EXPECT_EQ(entry.GetCharge(0), entry.GetCharge(1));
        EXPECT_EQ(entry.GetCharge(2), entry.GetCharge(3));
    }
}

// The beam has one energy, whatever the magnets before a foil are set for: its charges behind the foil stay the same.
TEST(ChargeStates, OfTheBeamDoNotFollowTheMagnets)
{
    Ca48Line line(50);
    line.wedge->SetProfileMode(WedgeProfile::Homogeneous);
    Projectile() = Cproj(92, 146, 86, 80, 1, IntensityUnit::pnA);
    Blocks().Target().material = Compound(4, 50, ThicknessUnit::MgCm2);
    Options().chargeStatesOn = 1;
    AssignChargeSections();
    ResultColumns().InitTable();
    Creglage uranium(92, 146);
    uranium.SetFlag(true);
    uranium.SetAllCharges(86);
    SettingFragment().Assign(uranium);
    TuneForSettingFragment();
    // PutChargeFractions() gets a new record each time and no transmission is run in between, so a
    // difference between two calls can only come from the settings.
    const auto share = [&] {
        Ccalc beam(uranium);
        PutChargeFractions(beam);
        return beam.GetOfBlock(*line.wedge, BlockColChargeRatio);
    };
    const double tuned = share();
    EXPECT_GT(tuned, 0.05);
    // The magnets are not tuned again afterwards. An energy derived from them would be lower by
    // about 28 %, as 0.85^2 = 0.72, and the share of the charge would change with it.
    for (BLOCK_D* dipole : line.dipoles) dipole->SetBrho(0.85 * dipole->GetBrho());
    EXPECT_NEAR(share(), tuned, 1e-3 * tuned);
}

// ---- fragments made in two steps inside the target

TEST(Transmission, SecondaryReactionsInTheTarget)
{
    Ca48Line line(0);
    Options().crossSectionMethod = EPAX_31a;
    Projectile().energy_MeVu = 300;
    Compound& target = Blocks().Target().material;
    target = Compound(4, 4000, ThicknessUnit::MgCm2);
    for (BLOCK_D* dipole : line.dipoles) dipole->planes[0].slits.SetUsed(false);
    const Celement magnesium(12, 28);
    SettingFragment().SetBare(magnesium);
    TuneForSettingFragment();
    const auto calculate = [&] {
        RunMonitorThatNeverStops monitor;
        ClearCalculatedNuclei();
        CurrentNucleus().SetBare(magnesium);
        CalcNucleusTransmission(monitor);
        return CalculatedNuclei().rateSum;
    };
    // Has to run again whenever the cross sections change, and before calculate(), because the
    // coefficients are kept in a global memory.
    const auto fillMemory = [&] {
        SecondaryReactionMemory().Clear();
        SecondaryReactionsInTarget(SecondaryReactionMemory(), nullptr, target, SecondaryProcedure::AllCoefficients, magnesium);
        return SecondaryReactionMemory().GetCorrection(magnesium);
    };

    const double direct = calculate();
    Options().SecondaryReactions = 1;
    const double gain = fillMemory(), together = calculate();
    // A gain above 4 means that more than three quarters of the magnesium come from the second
    // step.
    EXPECT_GT(gain, 4);
    EXPECT_NEAR(together, gain * direct, 0.01 * together);

    // Not made directly at all: what is left is the part of the second step, in all charge states together too.
    UserCrossSections().SetEntry(magnesium, 0, 0, Mechanism::Fragmentation);
    // From here on the entry of 0 made above is used. With a gain of 5, say, the direct part is 1
    // of 5, and 4 have to remain.
    Options().CrossSection_FitFile = 1;
    fillMemory();
    EXPECT_NEAR(calculate(), together - direct, 0.01 * together);
    Options().chargeStatesOn = 1;
    AssignChargeSections();
    EXPECT_NEAR(calculate(), together - direct, 0.01 * together);
    // The user's cross sections and the memory are global and would reach into the next test.
    UserCrossSections() = {};
    SecondaryReactionMemory().Clear();
}
