/*
 * Tests the calculator for nuclei implanted in a material and decaying there, with its three
 * sources: one nucleus, a detector of the beamline and a list in a file. The detector case builds
 * a stopper, computes the rates, and checks the dialog against a separate ray count. It then saves
 * the same nuclei as a list, and the calculation from that list has to agree with the direct one.
 */
#include "calculators/radiation/radiationcalculatordlg.h"

#include "../calculatortest.h"
#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_d.h"
#include "beamline/calcblock.h"
#include "calculators/radiation/radcalcfiledlg.h"
#include "calculators/radiation/radiationsettingsdlg.h"
#include "montecarlo/matter/raylayer.h"
#include "transport/area.h"
#include "transport/registry.h"

using RadiationCalculator = CalculatorTest;
using D = TRadiationCalculatorDlg;

// Of rays that come with the rigidity of the last dipole before the block.
static double GetStoppedShareOfRays(const Celement& ion, const BLOCK_M& block)
{
    double brho = 0;
    // The block must be an active one of the beamline, since the loop ends only on meeting it. The
    // last dipole passed wins.
    for (const BLOCK* b = Blocks().First(); b != &block; b = b->GetNextActive())
        if (b->GetKind() == BlockKind::Dipole) brho = static_cast<const BLOCK_D*>(b)->GetBrho();
    const double energy = EnergyFromMomentum(ion, MomentumFromBrho(brho, ion.GetZ()));
    const RayLayer layer(ion, block.material, {true, false, false, false, true}, 1000);
    RayRandom random(1);
    constexpr int Rays = 20000;
    int stopped = 0;
    for (int i = 0; i < Rays; ++i) {
        Ray ray;
        ray.SetEnergy(energy);
        // Evenly spaced probabilities replace random ones, so the path lengths follow the
        // exponential law with little scatter. They run from 10.6 free paths down to 0.000025, and
        // the half keeps the logarithm away from zero.
        ray.freePaths = -std::log((i + 0.5) / Rays);
        stopped += layer.Cross(ray, block.material.GetEntry3(), random).fate == RayLayer::Fate::Stops;
    }
    return double(stopped) / Rays;
}

TEST_F(RadiationCalculator, OneNucleus)
{
    Celement sodium(11, 13);
    D d(host, sodium);
    Press(d, D::OneNucleus);
    // An unfinished exponent is no number, so Calculate stays disabled.
    Type(d, D::IrradiationTime, "1e");
    EXPECT_FALSE(d.Control(D::Calculate)->isEnabled());
    Type(d, D::IrradiationTime, "1e6");
    Type(d, D::Rate, "1e4");
    Press(d, D::Calculate);
    // 1e6 s is many half-lives of 24Na, 15 hours each. Decay then balances production, and the
    // number present is the rate times the mean life, half-life / ln 2.
    EXPECT_NEAR(d.Number(D::YieldAtIT) / (1e4 * d.Number(D::HalfLife) / std::log(2)), 1, 0.005);
    EXPECT_EQ(d.Text(D::TotalYield), "1e+10");
    EXPECT_EQ(d.Text(D::IsotopesAtIT), "2");
    Photograph(d, "radiation");

    using S = TRadiationSettingsDlg;
    NextDialog<S>([](S& s) {
        // Values out of range are moved to the nearest limit: 1 point becomes 2, and an error of
        // 0.5 becomes 0.1.
        Type(s, S::ImplantPoints, "1");
        Type(s, S::RelativeError, "0.5");
        Press(s, S::Model + 1);
        Photograph(s, "radiationsettings");
        Press(s, S::Ok);
    });
    Press(d, D::OptionsButton);
    EXPECT_EQ(Options().Nimplant, 2);
    EXPECT_EQ(Options().RelErr, 0.1);
    EXPECT_TRUE(d.Control(D::Calculate)->isEnabled());
    // The plot still describes the run already made, with 100 points and not the 2 just set.
    Press(d, D::ActivityPlot);
    EXPECT_THAT(LastPlot().GetPlot().lines[2], testing::HasSubstr("\"ODE\", N~Implant~=100"));

    Press(d, D::NUp);
    EXPECT_FALSE(d.Control(D::ActivityPlot)->isEnabled());
    EXPECT_EQ(d.Text(D::TotalYield), " ");
    Press(d, D::Cancel);
    // Stepping to another nucleus changed the dialog's own copy; after Cancel the caller still has
    // 24Na.
    EXPECT_EQ(sodium.GetA(), 24);
    EXPECT_EQ(LastPlot().parentWidget(), &owner) << "plots stay";
}

TEST_F(RadiationCalculator, DetectorAndTheListSavedFromIt)
{
    auto* stopper = static_cast<BLOCK_M*>(CreateBlock(BlockKind::Material, "Stopper"));
    stopper->material = Compound(14, 30, ThicknessUnit::Mm);
    // Columns and optics must know the new block before the rates are calculated through it.
    ResultColumns().Rebuild();
    RecalculateOptics();
    RunMonitorThatNeverStops monitor;
    CalcArea({17, 28}, {15, 24}, monitor);
    double arriving = 0, stopped = 0;
    for (const Ccalc& nucleus : CalculatedNuclei().nuclei) {
        const double rate = CalcRateAfterBlock(nucleus, stopper);
        arriving += rate;
        // Weights the arriving rate with the share that stops. Reactions in the silicon remove the
        // rest, and the check below makes sure that this loss is large enough to be noticed.
        if (rate > 0) stopped += rate * GetStoppedShareOfRays(nucleus, *stopper);
    }
    ASSERT_GT(arriving, 0);
    EXPECT_LT(stopped / arriving, 0.98) << "some react first";

    D d(host, SettingFragment());
    Press(d, D::FromDetector);
    Pick(d, D::Detectors, 0);
    EXPECT_THAT(d.Text(D::LeftOut), testing::HasSubstr("missing")) << "the wedge stands before two dipoles";
    Pick(d, D::Detectors, 1);
    EXPECT_EQ(d.Text(D::LeftOut), "");
    EXPECT_EQ(d.Text(D::Detectors), "Stopper");
    EXPECT_NEAR(d.Number(D::TotalRate) / stopped, 1, 0.005);
    Press(d, D::Calculate);
    // A copy, because the run from the file replaces the results of the dialog.
    const Radiation direct = d.GetResults().value().network;
    EXPECT_NEAR(direct.GetStatistics().sum / d.Number(D::TotalRate), 1, 0.002) << "one second of beam";

    using F = TRadCalcFileDlg;
    Press(d, D::FromFile);
    user.names = {Paths().filesDir + "/stopper.radlist"};
    NextDialog<F>([](F& f) {
        Press(f, F::SaveFile);
        Photograph(f, "radlist");
        Press(f, F::Ok);
    });
    Press(d, D::FileButton);
    EXPECT_EQ(Paths().radiationCalculatorFile, "stopper.radlist");
    Press(d, D::Calculate);
    const Radiation& listed = d.GetResults().value().network;
    ASSERT_EQ(listed.GetCount(), direct.GetCount());
    // The absolute part lets nuclei with almost no yield pass.
    for (int i = 0; i < listed.GetCount(); ++i)
        EXPECT_NEAR(listed.values[i], direct.values[i], 0.01 * direct.values[i] + 1e-9);
    Photograph(d, "radiationfile");
    for (const auto& [button, name] : {std::pair(D::ResiduesPlot, "residues"), {D::ActivityPlot, "activity"},
                                       {D::FinalPlot, "finalresidues"}}) {
        Press(d, button);
        Photograph(LastPlot(), name);
    }

    user.names = {ProgramFolder() + "files/examples/ca48_stopper.radlist"};
    NextDialog<F>([](F& f) {
        // The example is read and shown in the file dialog, but Cancel must keep the earlier list
        // and its results.
        Press(f, F::OpenFile);
        EXPECT_EQ(f.Text(F::RowCount), "8");
        Press(f, F::Cancel);
    });
    Press(d, D::FileButton);
    EXPECT_EQ(d.Text(D::FileButton), "\"stopper.radlist\"");
    EXPECT_TRUE(d.GetResults());
    Press(d, D::OneNucleus);
}
