#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_gfs.h"
#include "onedipole.h"

#include <gtest/gtest.h>

// Rigidity (Tm) of fully stripped 42S behind layers of beryllium and aluminium, from its energy at the target's exit.
static double RigidityBehind(double energy_MeVu, const Compound* layer)
{
    const Celement sulphur(16, 26);
    if (layer) energy_MeVu = GetEnergyAfterLayer(sulphur, energy_MeVu, *layer, layer->GetEntry3());
    return BrhoFromMomentum(MomentumFromEnergy(sulphur, energy_MeVu), 16);
}

TEST(Tuning, EveryMagnetGetsItsRigidity)
{
    Ca48Line line;
    const double exit = EnergyFromMomentum(Celement(16, 26), CalcSettingFragmentOptimum());
    const FragmentEnergyRange range = CalcFragmentEnergyRange(Ccalc(SettingFragment()), false);
    EXPECT_GT(exit, range.lowest);
    EXPECT_LT(exit, range.highest);
    const double before = RigidityBehind(exit, nullptr), behind = RigidityBehind(exit, &line.wedge->material);
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(line.dipoles[i]->GetBrho(), i < 2 ? before : behind, 1e-4);

    // One block alone, from the magnets on either side.
    line.dipoles[2]->SetBrho(1);
    TuneBlockForFragment(*line.dipoles[2]);
    EXPECT_NEAR(line.dipoles[2]->GetBrho(), behind, 1e-3);
    line.dipoles[1]->SetBrho(1);
    EXPECT_NEAR(GetBlockSettingForFragment(*line.dipoles[1]), before, 1e-3);

    line.wedge->material.SetThickness(9000, ThicknessUnit::MgCm2);    // it stops there
    EXPECT_EQ(TuneForSettingFragment(), 1);
    EXPECT_GT(line.dipoles[1]->GetBrho(), 4);
    EXPECT_LT(line.dipoles[2]->GetBrho(), 1e-3);

    CreateBlock(BlockKind::Wien, "", line.wedge);    // a filter without fields tells nothing about the magnet before it
    AssignChargeSections();
    TuneForSettingFragment();
    EXPECT_EQ(GetBlockSettingForFragment(*line.dipoles[1]), 0);
}

// Fragments of a vanishing target still have the velocity of the beam.
TEST(Tuning, WithoutATarget)
{
    Ca48Line line(0);
    Options().velocityMethod = 0;
    Options().V0 = 1;
    Blocks().Target().material.SetThickness(0, ThicknessUnit::MgCm2);
    EXPECT_EQ(TuneForSettingFragment(), 1);
    const double gamma = 1 + 140 / 931.494, mass_MeV = 41.972 * 931.494;    // of bare 42S
    EXPECT_NEAR(line.dipoles[0]->GetBrho(), std::sqrt(gamma * gamma - 1) * mass_MeV / 16 / 299.792, 0.002);
}

TEST(Tuning, Impossible)
{
    Ca48Line line;
    Projectile().energy_MeVu = 0;
    EXPECT_EQ(TuneForSettingFragment(), -1);
    Projectile().energy_MeVu = 140;
    Blocks().Target().material.SetThickness(1e5, ThicknessUnit::MgCm2);
    EXPECT_EQ(TuneForSettingFragment(), -2);
    EXPECT_EQ(line.dipoles[0]->GetBrho(), 0);
}

// Slits of -10 to 10 and -4 to 6 mm leave -4 to 6: the beam goes to 1 mm.
TEST(Tuning, MiddleOfTheSlits)
{
    Ca48Line line(0);
    auto& slit = static_cast<BLOCK_Drift&>(*CreateBlock(BlockKind::Drift, "", line.dipoles[0]));
    slit.SetLength(0);
    slit.planes[0].slits.SetSlits(-4, 6, false);
    slit.planes[0].slits.SetUsed(true);
    line.SetSlit(*line.dipoles[0], 10);
    AssignChargeSections();
    ResultColumns().InitTable();
    RecalculateOptics();
    TuneForSettingFragment();
    WorkCalc().AssignSetting(SettingFragment());
    WorkCalc().SetResultsToOne();
    const auto centre = [&] {
        TransmitNucleus(WorkCalc(), {.store = true});
        return distribution(line.dipoles[0]->planes[0].positionIn).GetRefinedMaxPosition(1);
    };
    const double before = centre();
    EXPECT_NEAR(before, 0, 0.5);
    EXPECT_TRUE(TuneAtSlitCentre(*line.dipoles[0]));
    EXPECT_NEAR(centre(), 1, 0.5);

    slit.planes[0].slits.SetSlits(15, 20, false);
    const double brho = line.dipoles[0]->GetBrho();
    EXPECT_FALSE(TuneAtSlitCentre(*line.dipoles[0]));
    EXPECT_EQ(line.dipoles[0]->GetBrho(), brho);
}

// Nuclei sent forward and backward arrive in two peaks, nearly as high as each other. Slits on the axis leave the magnet set for the
// one that it was tuned to, and others move that one.
TEST(Tuning, SlitsKeepThePeak)
{
    for (const int option : {0, 2, 3}) {    // the highest, the left and the right peak
        SCOPED_TRACE(option);
        const OneDipole one(Mechanism::TwoBody, Cproj(3, 4, 3, 8, 1, IntensityUnit::pnA),
                            Compound(1, 0.5, ThicknessUnit::MgCm2));
        Options().BrhoMeMaLeRi = option;
        BeamEmittance() = BEAM(1, 1, 1, 1, 0, 0.07);
        for (BLOCK_Component& plane : one.dipole->planes)
            plane.useAngularAcceptance = true, plane.angularAcceptance_mrad = 10;
        one.Transmit(4, 3);
        const double tuned = one.dipole->GetBrho();
        for (const double centre_mm : {0., 9.}) {
            one.dipole->planes[0].slits.SetSlits(centre_mm - 3, centre_mm + 3, false);
            one.dipole->planes[0].slits.SetUsed(true);
            for (int again = 0; again < 2; ++again) {
                EXPECT_TRUE(TuneAtSlitCentre(*one.dipole));
                EXPECT_NEAR(one.dipole->GetBrho() / tuned, 1 - 0.01 * centre_mm / 30, 0.002);
            }
        }
    }
}

TEST(Tuning, BeamEnergyFromTheFirstMagnet)
{
    Ca48Line line;
    const Cproj beam = Projectile();
    const Compound& target = Blocks().Target().material;
    const double behind = GetEnergyAfterLayer(beam, 140, target, target.GetEntry3());
    line.dipoles[0]->SetBrho(BrhoFromMomentum(MomentumFromEnergy(beam, behind), 20));
    EXPECT_NEAR(CalcEnergyFromBrho(20), 140, 0.05);
    EXPECT_NEAR(CalcMaxEnergyFromBrho(20), 700, 1);
    line.dipoles[0]->SetBrho(5);
    EXPECT_EQ(CalcMaxEnergyFromBrho(20), NoValue);
}

// Behind a target of this thickness the fragment, or the beam that still makes it, has nothing left.
TEST(Tuning, UsefulTargetThickness)
{
    Ca48Line line(0);
    const Compound& target = Blocks().Target().material;
    const Ccalc sulphur(Creglage(16, 26));
    const double open = CalcUsefulTargetThickness(sulphur);
    EXPECT_NEAR(open, std::max(GetRange(Projectile(), 140, target), GetRange(sulphur, 140, target)), 1);
    line.wedge->material = Compound(13, 450, ThicknessUnit::MgCm2);
    EXPECT_LT(CalcUsefulTargetThickness(sulphur), open - 100);
}
