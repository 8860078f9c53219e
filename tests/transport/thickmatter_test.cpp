// Fragments from all depths of a target: their momenta, and rates that follow its thickness.

#include "nucdata/momentumconversion.h"
#include "onedipole.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

// Summed by hand over the depths of the reaction and over its momenta, 90 MeV/c sqrt(43 x 5 / 47) wide: the part of 43Cl below
// and above some momenta, down to one in ten million.
TEST(ThickMatter, TailsComeFromTheirOwnDepths)
{
    const Ca48Line line;
    const Celement chlorine(17, 26);
    const Compound& target = Blocks().Target().material;
    Options().Sigma0 = 90;
    Options().VelocityExceed = 0;
    line.Transmit(17, 26);
    distribution momenta = Blocks().Stripper().momentumOut;
    const double all = momenta.IntegralTrapezoid(), mean = momenta.GetMean();

    constexpr int Depths = 50, Steps = 700;
    const double sigma = 90 * std::sqrt(43 * 5 / 47.);
    for (const double offset_MeVc : {-1400., -1150., -700., -300., 300., 700., 1000., 1150.}) {
        double beyond = 0, sum = 0;
        for (int i = 0; i < Depths; ++i) {
            const double depth = (i + 0.5) / Depths * 700, E = GetEnergyAfterLayer(Projectile(), 140, target, depth);
            for (int k = -Steps; k <= Steps; ++k) {
                const double u = 0.01 * k, p = MomentumFromEnergy(chlorine, E) + u * GammaFromEnergy(E) * sigma;
                const double out = GetEnergyAfterLayer(chlorine, EnergyFromMomentum(chlorine, p), target, 700 - depth);
                const double ions = std::exp(-u * u / 2), behind = MomentumFromEnergy(chlorine, out) - mean;
                sum += ions;
                if (offset_MeVc < 0 ? behind < offset_MeVc : behind > offset_MeVc) beyond += ions;
            }
        }
        const double place = mean + offset_MeVc;
        const double found = offset_MeVc < 0 ? momenta.IntegralBetween(momenta.GetLowEdge(), place)
                                             : momenta.IntegralBetween(place, momenta.GetHighEdge());
        EXPECT_GT(beyond / sum, 1e-8) << offset_MeVc;
        EXPECT_NEAR(std::log(found / all / (beyond / sum)), 0, 0.3) << offset_MeVc << " " << beyond / sum;
    }
}

// A slightly thicker target gives the mean of its neighbours, also where the beam or a part of the fragments stops in it.
TEST(ThickMatter, RatesFollowTheThicknessOfATarget)
{
    struct Case { const char* what; Cproj beam; int Z, N, material; double from_mgcm2, to_mgcm2; };
    const Case cases[] = {
        {"6He from a carbon beam that stops", Cproj(6, 6, 6, 100, 1, IntensityUnit::pnA), 2, 4, 4, 500, 4500},
        {"84Nb from lead, which stops before it", Cproj(82, 126, 67, 86, 1, IntensityUnit::pnA), 41, 43, 4, 100, 380},
        {"42S near its range", Cproj(20, 28, 20, 140, 1, IntensityUnit::pnA), 16, 26, 4, 700, 2600},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<double> rates;
        constexpr int Steps = 60;
        for (int i = 0; i <= Steps; ++i) {
            const double thickness = std::lerp(c.from_mgcm2, c.to_mgcm2, double(i) / Steps);
            OneDipole one(Mechanism::Fragmentation, c.beam, Compound(c.material, thickness, ThicknessUnit::MgCm2));
            for (BLOCK_Component& plane : one.dipole->planes)
                plane.useAngularAcceptance = true, plane.angularAcceptance_mrad = 20;
            Options().ang_acceptance = 1;
            Ca48Line::SetSlit(*one.dipole, 60);
            rates.push_back(one.Transmit(c.Z, c.N).Get(ColRate));
        }
        const double most = *std::max_element(rates.begin(), rates.end());
        EXPECT_GT(most, 0);
        for (int i = 1; i < Steps; ++i)
            EXPECT_NEAR(rates[i], (rates[i - 1] + rates[i + 1]) / 2, 0.02 * most) << "step " << i;
    }
}
