/*
 * Checks the search for the charge states with the highest rate against tuning by hand, on a line
 * in which a heavy fragment changes its charge in the degrader. The search returns a rate and
 * writes the charges into its second argument, while the magnets and the setting fragment must
 * come out as they went in. The tests therefore take a snapshot of the tuning before the search
 * and compare it afterwards.
 */
#include "transport/chargesearch.h"

#include "testexperiment.h"
#include "transport/heavyline.h"

namespace {

using ChargeSearch = TestExperiment;

// As a physicist would do it: set the charges, tune, calculate the nucleus, read the rate of this combination.
double TuneAndCalculate(int before, int behind)
{
    HeavyLine::SetCharges(before, behind);
    // Without this the lookup below could find the record of an earlier combination.
    ClearCalculatedNuclei();
    CurrentNucleus().Assign(SettingFragment());
    RunMonitorThatNeverStops monitor;
    CalcNucleusTransmission(monitor);
    const int i = FindCalculatedNucleus(SettingFragment(), MatchKind::SameCombination);
    return i < 0 ? 0 : CalculatedNuclei()[i].Get(ColRate);
}

// Electrons of the sections and both values of each dipole in one flat list, so that a single
// comparison shows whether anything was left changed.
std::vector<double> GetTuning(const Ca48Line& line)
{
    std::vector<double> values(Options().sectionElectrons.begin(), Options().sectionElectrons.end());
    for (const BLOCK_D* dipole : line.dipoles)
        values.insert(values.end(), {dipole->GetBrho(), double(dipole->GetZmQ())});
    return values;
}

TEST_F(ChargeSearch, NoCombinationTunedByHandBeatsIt)
{
    HeavyLine line;
    HeavyLine::SetCharges(80, 70);
    const std::vector<double> tuning = GetTuning(line);
    Creglage best = SettingFragment();
    ScriptedUser user;
    user.escapeAfter = 1;
    const double rate = OptimizeChargeStates(&user, best);
    ASSERT_GT(rate, 0);
    EXPECT_EQ(user.watched, std::vector<std::string>{"203Hg charge state optimization"});
    EXPECT_EQ(GetTuning(line), tuning);
    EXPECT_EQ(SettingFragment().GetCharge(2), 70);
    EXPECT_EQ(best.GetCharge(0), best.GetCharge(1)) << "no matter between the first two dipoles";

    // Sections 0 and 1 share one charge, and so do 2 and 3, so two numbers describe the whole
    // result.
    EXPECT_NEAR(TuneAndCalculate(best.GetCharge(0), best.GetCharge(2)) / rate, 1, 0.03);
    // All 64 combinations of zero to seven electrons before and behind; 5 % is left for the
    // difference between the two ways of calculating.
    for (int before = 73; before <= 80; ++before)
        for (int behind = 73; behind <= 80; ++behind)
            EXPECT_LT(TuneAndCalculate(before, behind), 1.05 * rate) << before << "+ " << behind << "+";
}

TEST_F(ChargeSearch, BlocksBehindACupKeepSettingsAndCharges)
{
    HeavyLine line;
    HeavyLine::SetCharges(80, 70);
    // The cup stands behind the second dipole, so only the charges before it can be judged and
    // section 2 has to keep its 70.
    CreateBlock(BlockKind::FaradayCup, {}, line.dipoles[1]);
    ResultColumns().InitTable();
    Options().chargeStatesOn = 0;
    const std::vector<double> tuning = GetTuning(line);
    Creglage best = SettingFragment();
    EXPECT_GT(OptimizeChargeStates(nullptr, best), 0);
    EXPECT_EQ(GetTuning(line), tuning);
    EXPECT_EQ(Options().chargeStatesOn, 0);
    EXPECT_LT(best.GetCharge(0), 80);
    EXPECT_EQ(best.GetCharge(2), 70);
}

// A layer far too thin for an exchange leaves the charge that the first half has chosen.
TEST_F(ChargeSearch, LayerByLayerGoesOnFromTheChosenCharge)
{
    HeavyLine line;
    Options().chargeModel = 3;
    Options().globalEquilibriumMode = 1;
    line.wedge->SetAngle(0);
    line.wedge->material.SetThickness(1e-3, ThicknessUnit::MgCm2);
    Creglage best = SettingFragment();
    ASSERT_GT(OptimizeChargeStates(nullptr, best), 0);
    EXPECT_LT(best.GetCharge(0), 80);
    EXPECT_EQ(best.GetCharge(2), best.GetCharge(0));
}

TEST_F(ChargeSearch, FragmentThatStopsKeepsItsCharges)
{
    HeavyLine line;
    // Thick enough to stop the fragment: the rate is 0 and the charges handed in come back
    // untouched.
    line.wedge->material.SetThickness(5000, ThicknessUnit::MgCm2);
    Creglage best = SettingFragment();
    EXPECT_EQ(OptimizeChargeStates(nullptr, best), 0);
    EXPECT_TRUE(best.IsSame(SettingFragment()));
}

}  // namespace
