/*
 * Follows one beam through a set of linked distributions, in which intensity, position, energy and
 * deviations are kept against one chosen argument. MakeBeam fills the set against momentum; the
 * tests then change the argument, convert between momentum and energy, and copy between sets of
 * different size. Expected means and widths come straight from the Gaussian that was put in.
 */
#include "nucdata/distrfour.h"

#include <gtest/gtest.h>

#include <cmath>

#include "nucdata/element.h"
#include "nucdata/kinematics.h"
#include "platform/novalue.h"

namespace {

constexpr double Mean = 12000, Sigma = 60;    // MeV/c
const Celement Ion(20, 28);

// A beam of 48Ca whose position follows the momentum by a dispersion.
distrFour MakeBeam()
{
    distrFour set;
    set.SetNucleus(Ion);
    // The limits have to come first, because the loop below reads its momenta from this grid,
    // 11700 to 12300 MeV/c.
    set[e4P].SetLimits(Mean - 5 * Sigma, Mean + 5 * Sigma);
    set.MapToArgument();
    // The last index is the point count itself, so there is one more point than the count says.
    for (int i = 0; i <= set.GetPointCount(); i++) {
        const double d = set[e4P].GetXAt(i) - Mean;
        set[e4I].SetBin(i, std::exp(-d * d / (2 * Sigma * Sigma)));
        // Position falls as momentum rises: one Sigma of 60 MeV/c moves it by -6. Unequal
        // deviations of 5 and 7 below would reveal a swap of lower and upper.
        set[e4X].SetBin(i, -0.1 * d);
        set[e4Pd].SetBin(i, 5);
        set[e4Pu].SetBin(i, 7);
    }
    // Energy is not filled by hand above, yet the tests read it after this call.
    set.CombineComponent2(true);
    return set;
}

}    // namespace

TEST(DistributionSet, TheSameBeamAgainstOtherQuantities)
{
    const distrFour beam = MakeBeam();
    const double energy = EnergyFromMomentum(Ion, Mean);
    // Slope of energy against momentum from a step of 1 MeV/c around the mean. It turns the width
    // in momentum into one in energy.
    const double slope = EnergyFromMomentum(Ion, Mean + 0.5) - EnergyFromMomentum(Ion, Mean - 0.5);
    struct Case { int argument; double mean, sigma; };
    for (const Case& c : {Case{e4E, energy, Sigma * slope}, {e4X, 0, 0.1 * Sigma}}) {
        SCOPED_TRACE(c.argument);
        // A fresh copy, since changing the argument rewrites the whole set.
        distrFour set = beam;
        EXPECT_NEAR(set.GetWidth(c.argument), c.sigma, 0.01 * c.sigma);
        set.SetArgument(c.argument, true);
        EXPECT_EQ(set.GetArgumentIndex(), c.argument);
        EXPECT_TRUE(set.IsRegridded());
        // Against position the points come in reverse order, but the new grid must still run
        // upwards.
        EXPECT_EQ(set[e4I].GetDirection(), 1);
        EXPECT_NEAR(set[e4I].GetMean(), c.mean, 0.02 * c.sigma);
        EXPECT_NEAR(set[e4I].GetSigma(), c.sigma, 0.02 * c.sigma);
        EXPECT_NEAR(set[e4P].Interpolate(c.mean), Mean, 0.02 * Sigma);

        set.SetArgument(e4P, true);    // and back
        // Two changes of grid smear the curves a little, hence tolerances of 0.01 on a peak of
        // height 1 and 0.05 on the position.
        for (const double p : {Mean - 2 * Sigma, Mean, Mean + Sigma}) {
            EXPECT_NEAR(set[e4I].Interpolate(p), beam[e4I].Interpolate(p), 0.01);
            EXPECT_NEAR(set[e4X].Interpolate(p), beam[e4X].Interpolate(p), 0.05);
        }
    }
}

TEST(DistributionSet, MomentumAndEnergyWithTheirDeviations)
{
    distrFour set = MakeBeam();
    const int i = 40;
    const double P = set[e4P].GetValueAt(i), E = set[e4E].GetValueAt(i);
    EXPECT_DOUBLE_EQ(MomentumFromEnergy(Ion, E), P);
    EXPECT_NEAR(E - set[e4Ed].GetValueAt(i), EnergyFromMomentum(Ion, P - 5), 1e-9);
    // With the momentum wiped, CombineComponent1 must rebuild it and both deviations from the
    // energy.
    set[e4P].SetBin(i, 0);
    set.CombineComponent1(true);
    EXPECT_NEAR(set[e4P].GetValueAt(i), P, 1e-6);
    EXPECT_NEAR(set[e4Pd].GetValueAt(i), 5, 1e-6);
    EXPECT_NEAR(set[e4Pu].GetValueAt(i), 7, 1e-6);
    // A negative energy has no momentum, so both are set to 0.
    set[e4E].SetBin(i, -1);
    set.CombineComponent1(true);
    EXPECT_EQ(set[e4E].GetValueAt(i), 0);
    EXPECT_EQ(set[e4P].GetValueAt(i), 0);
}

TEST(DistributionSet, WhatMayBeTheArgument)
{
    for (int kind = 0; kind < 3; kind++) {
        for (int k = 0; k < DistrFourCount; k++) {
            distrFour set(DistrFourCount, kind);
            // Starts from a known argument: a refused component leaves e4P in place.
            set.SetArgument(e4P, false);
            set.SetArgument(k, false);
            // Kind 1 takes anything but three components, the other kinds only the range from e4P
            // to e4AY.
            const bool allowed = kind == 1 ? k != e4I && k != e4Y && k != e4AX : k >= e4P && k <= e4AY;
            EXPECT_EQ(set.GetArgumentIndex(), allowed ? k : e4P) << "component " << k << ", kind " << kind;
        }
    }
}

TEST(DistributionSet, Copies)
{
    distrFour beam = MakeBeam(), small(DistrFourCount, 2), other(14, 0);
    ASSERT_LT(small.GetPointCount(), beam.GetPointCount());
    // Merge carries the curves over to the grid of the receiver, here a coarser one and later
    // back, and returns 1 on success.
    EXPECT_EQ(small.Merge(beam), 1);
    EXPECT_NEAR(small[e4I].GetMean(), Mean, 0.1);
    EXPECT_NEAR(small[e4I].GetSigma(), Sigma, 0.05 * Sigma);
    EXPECT_TRUE(small.GetNucleus().IsSameIon(Ion));
    EXPECT_EQ(beam.Merge(small), 1);
    EXPECT_NEAR(beam[e4I].GetMean(), Mean, 0.1);
    // A set built with 14 components does not fit and is refused.
    EXPECT_EQ(other.Merge(beam), NoValue);

    // a plot's set keeps the block that it asks for
    BLOCK* const wanted = reinterpret_cast<BLOCK*>(&other);
    // The address serves only as a mark to compare with; Assign must copy the curves and leave
    // this pointer alone.
    small.block = wanted;
    small.Assign(beam);
    EXPECT_EQ(small.block, wanted);

    beam.ClearAll();
    EXPECT_FALSE(beam.HasIntensity());
    // Without intensity there is nothing to lay a grid over, so Regrid reports failure.
    EXPECT_FALSE(beam.Regrid());
    EXPECT_FALSE(beam.IsRegridded());
}
