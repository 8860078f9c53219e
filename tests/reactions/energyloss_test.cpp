/*
 * Sends a narrow Gaussian energy spectrum through silicon and checks the distribution of the
 * energy lost against the loss of a single ion at the mean energy, first in a thin layer and then
 * in one that stops everything.
 */
#include "reactions/energyloss.h"

#include "beamontarget.h"
#include "nucdata/matter/range.h"
#include "numerics/distribution/distribution.h"

using EnergyLoss = BeamOnTarget;

TEST_F(EnergyLoss, OfASpectrum)
{
    SetTarget(14, 28, 200);
    const Celement sulfur(16, 26);
    distribution energy(95, 105, 64);
    energy.FillGauss(-5, 5, 100, 1);
    distribution loss = TransportEnergyDistribution(sulfur, target, energy);
    // Energies are per nucleon but losses are totals, hence the mass factor.
    const double expected = sulfur.GetNuclearMass() * (100 - GetEnergyAfterLayer(sulfur, 100, target, 200));
    EXPECT_NEAR(loss.GetMean(), expected, 0.01 * expected);
    EXPECT_NEAR(loss.Integral() / energy.Integral(), 1, 0.01);

    // In a thick layer everything stays.
    SetTarget(14, 28, 20000);
    distribution all = TransportEnergyDistribution(sulfur, target, energy);
    EXPECT_NEAR(all.GetMean(), 100 * sulfur.GetNuclearMass(), 10);
    EXPECT_NEAR(all.GetSigma(), energy.GetSigma() * sulfur.GetNuclearMass(), 5);
}
