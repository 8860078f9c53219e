/*
 * Tests how fragments that react again in a thick target change the yields.
 * SecondaryReactionsInTarget fills a Base_SR memory for a beam of 48Ca on beryllium, and the
 * memory then gives correction factors, curves over the depth and the parents of a fragment. A
 * factor is the total yield over that of direct production. The tests check it against known
 * values, for thinner targets served from a kept memory, and for nuclei without direct production.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "beamontarget.h"
#include "nucdata/collision/losscrosssection.h"
#include "platform/novalue.h"
#include "reactions/epax.h"
#include "reactions/secondaryreactions.h"

// The filters are set to zero for fragmentation and fission alike, so each test starts from the
// same settings.
struct SecondaryReactions : BeamOnTarget {
    SecondaryReactions()
    {
        SetBeam(20, 28, 300);
        SetTarget(4, 9, 4000);
        Options().crossSectionMethod = EPAX_31a;
        for (auto* filter : {&Settings().secReactions.fragmentation, &Settings().secReactions.fission})
            filter->FilterUse0 = filter->FilterUse1 = filter->FilterUse2 = 0;
    }
};

// 48Ca on 4 g/cm2 beryllium: exact solution of the decay chain by an independent calculation.
TEST_F(SecondaryReactions, Coefficients)
{
    Base_SR memory;
    // An empty memory answers -1 and the neutral factor 1. Once it is filled, a nucleus outside
    // its range, such as one with more protons than the beam, gives -2.
    EXPECT_EQ(memory.FindNucleus(Celement(16, 26)), -1);
    EXPECT_EQ(memory.GetCorrection(Celement(16, 26)), 1);
    // The range runs over Z from 1 to 20 and N from 0 to 28, up to the beam itself, which makes 20
    // * 29 = 580 nuclei.
    EXPECT_EQ(SecondaryReactionsInTarget(memory, nullptr, target, SecondaryProcedure::AllCoefficients, Celement(1, 0)), 20 * 29);
    EXPECT_NEAR(memory.GetCorrection(Celement(16, 26)), 1.140, 0.005);
    EXPECT_NEAR(memory.GetCorrection(Celement(16, 28)), 1.103, 0.005);
    EXPECT_NEAR(memory.GetCorrection(Celement(12, 28)), 8.65, 0.2);
    EXPECT_EQ(memory.FindNucleus(Celement(30, 30)), -2);

    // The same memory serves all thinner targets, and no thicker one.
    const double full = memory.GetCorrection(Celement(12, 28), true);
    SetTarget(4, 9, 2000);
    const double half = memory.GetCorrection(Celement(12, 28), true);
    EXPECT_GT(half, 1.5);
    EXPECT_LT(half, full);
    SetTarget(4, 9, 5000);
    // At 5000 mg/cm2 the target is thicker than the 4000 calculated, so the refresh must empty the
    // memory.
    memory.Refresh();
    EXPECT_EQ(memory.GetSize(), 0);
}

TEST_F(SecondaryReactions, CurvesAddUp)
{
    Base_SR memory;
    const Celement fragment(12, 28);
    ASSERT_GT(SecondaryReactionsInTarget(memory, nullptr, target, SecondaryProcedure::Plots, fragment), 0);
    const auto& curves = memory.fragmentCurves;
    EXPECT_EQ(curves[0].GetLastIndex(), 8);
    EXPECT_EQ(curves[0].GetMax(), 4000);
    // The curves run to 4000 mg/cm2, the full thickness, so their last value is what leaves the
    // target.
    const auto atExit = [&](int curve) { return curves[curve].GetLastValue(); };
    const double total = atExit(Base_SR::TotalOutput);
    EXPECT_NEAR(total, atExit(Base_SR::PrimaryOutput) + atExit(Base_SR::SecondaryOutput), 1e-9 * total);

    // Every fragment was made from something.
    double sum = 0;
    for (const Ccross& parent : memory.parents) sum += parent.value;
    EXPECT_NEAR(sum / total, 1, 1e-6);
    EXPECT_TRUE(memory.parents[0].nucleus.IsSameNucleus(Projectile()));
    // What the projectile makes directly is the primary output, so the first parent must account
    // for that curve.
    EXPECT_NEAR(memory.parents[0].value / atExit(Base_SR::PrimaryOutput), 1, 0.01);
}

// Of a nucleus that needs further steps a target of a twentieth of the thickness makes far less than a twentieth.
TEST_F(SecondaryReactions, AKeptMemoryGivesWhatAThinnerTargetGivesAnew)
{
    const Celement magnesium(12, 28), sulfur(16, 26);
    Options().CrossSection_FitFile = 1;
    // A cross section of 0 takes away the direct production of 42S, so it comes from further steps
    // alone. The fit file option has to be on for the entry to count.
    UserCrossSections().SetEntry(sulfur, 0, 0, Mechanism::Fragmentation);
    Base_SR kept, fresh;
    SecondaryReactionsInTarget(kept, nullptr, target, SecondaryProcedure::AllCoefficients, Celement(12, 26));
    for (double thickness_mgcm2 : {2750, 750, 200, 20}) {
        // The kept memory stays as calculated for 4000 mg/cm2, while the fresh one is calculated
        // anew for each thickness.
        SetTarget(4, 9, thickness_mgcm2);
        SecondaryReactionsInTarget(fresh, nullptr, target, SecondaryProcedure::AllCoefficients, Celement(12, 26));
        EXPECT_NEAR(kept.GetCorrection(magnesium, true) / fresh.GetCorrection(magnesium), 1, 0.05) << thickness_mgcm2;
        EXPECT_NEAR(kept.GetCorrection(sulfur, true) / fresh.GetCorrection(sulfur), 1, 0.1) << thickness_mgcm2;
    }
    // The typed entries are shared between tests and would change the cross sections of later
    // ones.
    UserCrossSections().Clear();
}

// What the beam cannot make itself counts with 1e-99 mb; factor and cross section together give the yield.
TEST_F(SecondaryReactions, WithoutDirectProduction)
{
    Base_SR memory;
    const Celement fragment(12, 28);
    SecondaryReactionsInTarget(memory, nullptr, target, SecondaryProcedure::OptimumTarget, fragment);
    const double direct = EpaxTable(EPAX_31a, 20, 48, 9).Get(12, 40);
    // The factor is total over direct, so the part from further steps is direct times the factor
    // less 1. With 8.65 for this nucleus that is 7.65 times the direct cross section.
    const double secondary = direct * (memory.GetCorrection(fragment) - 1);

    Options().CrossSection_FitFile = 1;
    UserCrossSections().SetEntry(fragment, 0, 0, Mechanism::Fragmentation);
    SecondaryReactionsInTarget(memory, nullptr, target, SecondaryProcedure::OptimumTarget, fragment);
    EXPECT_NEAR(1e-99 * memory.GetCorrection(fragment) / secondary, 1, 1e-3);
    UserCrossSections().Clear();
}

TEST_F(SecondaryReactions, NothingToCalculate)
{
    Base_SR memory;
    SetTarget(4, 9, 0);
    EXPECT_EQ(SecondaryReactionsInTarget(memory, nullptr, target, SecondaryProcedure::Plots, Celement(16, 26)), 0);
    // The thickness is not zero here, so the next result of 0 comes from the fragment, whose 30
    // protons exceed the 20 of the beam.
    SetTarget(4, 9);
    EXPECT_EQ(SecondaryReactionsInTarget(memory, nullptr, target, SecondaryProcedure::Plots, Celement(30, 40)), 0);
    EXPECT_EQ(memory.GetCorrectionAt(0), NoValue);
}
