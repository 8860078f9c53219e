/*
 * Checks how the cross section of a collision is shared among partial waves, and what later steps
 * make of the shares. Collide sets the global beam and target and returns a reaction at a chosen
 * multiple of its barrier. ComputePartialWaves splits the reaction by angular momentum under the
 * options in force at that call, ComputeDeexcitationChannels lets the compound nuclei decay, and
 * the rate correction, report and channel sums build on both results. Some tests also run the rate
 * calculation, which takes beam and target from the global state and keeps its yields there.
 */
#include "reactions/fusion/partialwaves.h"

#include "evaporation/fissioncompare.h"
#include "reactions/fusion/deexcitationchannels.h"
#include "reactions/fusion/fusionplots.h"
#include "reactions/fusion/fusiontexts.h"
#include "reactions/fusiondepths.h"
#include "reactions/modelcrosssections.h"
#include "reactions/reactionnew.h"

#include "beamontarget.h"

#include <algorithm>
#include <numbers>

namespace {

using std::numbers::pi;
namespace Part = FusionPart;

struct FusionWaves : BeamOnTarget {
    // At a centre-of-mass energy in units of the barrier.
    static ReactionNew Collide(int Z1, int A1, int Z2, int A2, double overBarrier)
    {
        // The 5 MeV/u is provisional: the barrier that fixes the real energy is known only once
        // the reaction exists.
        SetBeam(Z1, A1 - Z1, 5);
        SetTarget(Z2, A2, 0.001);
        ReactionNew reaction(0);
        reaction.SetCMEnergy(overBarrier * reaction.barrier.height_MeV);
        // Copies the energy back to the global beam, so that functions that are not passed the
        // reaction work at the same energy. After several calls the global state is that of the
        // last one.
        Projectile().energy_MeVu = reaction.energy_MeVu;
        return reaction;
    }
    // The label has to start at the third character, because the first column carries a mark. A
    // missing line gives an empty string, on which the substr calls of the report test throw.
    static std::string FindLine(const std::vector<std::string>& lines, const std::string& label)
    {
        const auto found = std::ranges::find_if(lines, [&](auto& line) { return line.find(label) == 2; });
        return found == lines.end() ? "" : *found;
    }
};

TEST_F(FusionWaves, EveryWaveIsSharedOutWhole)
{
    // Each bit is one option, so 0 to 7 run through all combinations: 5 is binary 101 and sets
    // BarrierShape and Probabilty_CN but not UseVanishing.
    for (int switches = 0; switches < 8; ++switches)
        for (double energy : {0.9, 1.02, 1.5, 3.})
            for (int heavy : {0, 1}) {
                Options().BarrierShape = switches & 1;
                Options().UseVanishing = switches >> 1 & 1;
                Options().Probabilty_CN = switches >> 2;
                const ReactionNew reaction = heavy ? Collide(20, 48, 82, 208, energy) : Collide(8, 16, 20, 40, energy);
                const PartialWaves waves = ComputePartialWaves(reaction);
                SCOPED_TRACE(testing::Message() << switches << " " << energy << " " << heavy);
                for (int L = 0; L <= waves.GetLastL(); ++L) {
                    const PartialWaves::Parts& p = waves.byL[L];
                    // The geometrical area of one wave, (2L + 1) pi / k^2, with 10 to turn fm^2
                    // into mb. It is the scale of the tolerances too, since a share itself may be
                    // zero.
                    const double area = (2 * L + 1) * 10 * pi / (reaction.waveNumber * reaction.waveNumber);
                    ASSERT_NEAR(p[Part::Elastic] + p[Part::Interaction], area, 1e-12 * area);
                    ASSERT_NEAR(p[Part::Compound] + p[Part::QuasiFission] + p[Part::FastFission] +
                                    p[Part::DeepInelastic] + p[Part::Direct], p[Part::Interaction], 1e-12 * area);
                    // The sums above would still come out right if a negative share were balanced
                    // by one that is too large.
                    ASSERT_GE(*std::ranges::min_element(p), 0);
                }
                // Read as an implication: with the option off the share has to be exactly zero,
                // not just small.
                EXPECT_TRUE(Options().UseVanishing || waves.sum[Part::FastFission] == 0);
                EXPECT_TRUE(Options().Probabilty_CN || waves.sum[Part::QuasiFission] == 0);
            }
}

// Two nuclei may roll on each other and part again.
TEST_F(FusionWaves, ANucleonThatEntersANucleusStays)
{
    // Each pair is tried both ways round, since the result must not depend on which partner is the
    // projectile.
    for (const double energy : {1.2, 2., 3.}) {
        EXPECT_NEAR(ComputePartialWaves(Collide(1, 1, 41, 93, energy)).compound, 1, 1e-3) << energy;
        EXPECT_NEAR(ComputePartialWaves(Collide(41, 93, 1, 1, energy)).compound, 1, 1e-3) << energy;
    }
}

TEST_F(FusionWaves, SharpCutOffGivesTheGeometricalCrossSection)
{
    Options().BarrierShape = 0;
    // Makes the cut in L almost a step, so that the sum over waves can be compared with a disc.
    Options().FusDiffuseness = 0.01;
    const ReactionNew reaction = Collide(18, 40, 67, 165, 1.8);
    // The waves below L add up to L^2, and half of wave L itself adds L + 0.5. For L = 70 that is
    // 4970.5, against 70.5^2 = 4970.25 here.
    const auto disc = [&](int L) { return 10 * pi * std::pow((L + 0.5) / reaction.waveNumber, 2); };

    const PartialWaves limited = ComputePartialWaves(reaction);
    // Makes sure that the vanishing fission barrier is the lowest limit; otherwise the next check
    // would measure a different one.
    ASSERT_LT(limited.LBfis0, std::min(reaction.lCritical, reaction.lDirect));
    EXPECT_NEAR(limited.sum[Part::Compound] / disc(limited.LBfis0), 1, 1e-3);
    // The waves above LBfis0 that the other limits would still let fuse end up here.
    EXPECT_GT(limited.sum[Part::FastFission], 100);

    // The reaction can be reused because the option is read when the waves are computed. The cut
    // then moves up to the next limit.
    Options().UseVanishing = 0;
    EXPECT_NEAR(ComputePartialWaves(reaction).sum[Part::Compound] / disc(std::min(reaction.lCritical,
                                                                                  reaction.lDirect)),
                1, 1e-3);
}

TEST_F(FusionWaves, AroundTheBarrierTheyAddUpToTheFusionOfTheRates)
{
    // Counts in whole percent, so that both ends are hit exactly: 0.90 to 1.10 of the barrier.
    for (int percent = 90; percent <= 110; ++percent)
        for (const ReactionNew& reaction :
             {Collide(8, 16, 82, 208, 0.01 * percent), Collide(20, 48, 20, 48, 0.01 * percent)}) {
            const double factor =
                RateCorrection(FusionMode::Residue, reaction, ComputePartialWaves(reaction), {}).factor;
            EXPECT_GT(factor, 0.9) << reaction.projectile.GetName() << " at " << percent;
            EXPECT_LT(factor, 1.4) << reaction.projectile.GetName() << " at " << percent;
        }
}

TEST_F(FusionWaves, CompoundNucleiDecayOneWayOrAnother)
{
    for (int vanishing : {0, 1})
        for (double energy : {0.75, 1.3}) {
            Options().UseVanishing = vanishing;
            const ReactionNew reaction = Collide(8, 16, 82, 208, energy);
            const PartialWaves waves = ComputePartialWaves(reaction);
            const DeexcitationChannels channels = ComputeDeexcitationChannels(reaction, waves).value();
            for (const auto& wave : channels.byL) {
                EXPECT_NEAR(wave.first[0] + wave.first[1] + wave.first[2], 1, 1e-9);
                // Fission after some evaporation only adds to that of the first step; the 1e-12
                // allows for rounding.
                EXPECT_GE(wave.fission, wave.first[FirstStep::Fission] - 1e-12);
            }
            const ChannelCrossSections sums(waves, channels);
            // The same balance in mb, after each L has been weighted with its compound cross
            // section.
            EXPECT_NEAR((sums.first[0] + sums.first[1] + sums.first[2]) / waves.sum[Part::Compound], 1, 1e-3);
            if (energy > 1) {    // rotation lowers the fission barrier
                // Needs waves up to L = 40, which is asked only of the run above the barrier.
                EXPECT_GT(channels.byL[40].first[FirstStep::Fission], channels.byL[0].first[FirstStep::Fission]);
            }
        }
}

TEST_F(FusionWaves, ReportNamesTheFissionThatTheRatesUse)
{
    Options().mechanism = Mechanism::FusionFission;
    Options().UseVanishing = 0;
    const ReactionNew reaction = Collide(8, 16, 79, 197, 1.25);
    SetTarget(79, 197, 1e-6);    // the report is about its front
    // Called for the yields it keeps, which the next line reads; its return value is not needed.
    FissionCrossSectionFusion(100, 42);
    const double ofRates_mb = GetKeptFissionYields()->GetCrossSection();
    // Fills the depth table, so it has to succeed before the first row is read.
    ASSERT_TRUE(DecayCompoundAtTargetDepths(nullptr));
    // Keeps total and first-chance fission at least 20 percent apart, so that the 1 percent match
    // below can only mean the total.
    ASSERT_GT(ofRates_mb, 1.2 * FusionDepthTable()[0].firstChanceFission_mb);

    const PartialWaves waves = ComputePartialWaves(reaction);
    const DeexcitationChannels channels = ComputeDeexcitationChannels(reaction, waves).value();
    const RateCorrection correction(FusionMode::Fission, reaction, waves, channels);
    EXPECT_NEAR(correction.used_mb / ofRates_mb, 1, 0.01);
    EXPECT_NEAR(correction.factor, 1, 0.1) << "the rates know the waves";

    const std::vector<std::string> report = MakeFusionReport(FusionMode::Fission, reaction, waves, channels);
    // Values start at character 31 of a line, or at 60 in the wider lines, so a change of the
    // report's layout shows up here.
    EXPECT_EQ(FindLine(report, "L (Bfis=0)").substr(31), "not used");
    EXPECT_EQ(FindLine(report, "Fission barrier vanishing").substr(60), "No  (No Fast Fission)");
    // The underscore in the first column marks the process the report was asked for; the other one
    // keeps a blank.
    EXPECT_EQ(FindLine(report, "Fusion-Fission")[0], '_');
    EXPECT_EQ(FindLine(report, "Fusion-Residue")[0], ' ');
    // The tolerance leaves room for the rounding of the printed number: near 1, two decimals are
    // off by up to 0.005.
    EXPECT_NEAR(std::stod(FindLine(report, "Use this factor").substr(31)) / correction.factor, 1, 0.006);
}

TEST_F(FusionWaves, KeptFissionYieldsFollowSmallStepsOfTheEnergy)
{
    Options().mechanism = Mechanism::FusionFission;
    // Only the global beam and target matter here, and the energy is replaced at once.
    Collide(8, 16, 82, 208, 1);
    Projectile().energy_MeVu = 5.0;
    const double below = FissionCrossSectionFusion(110, 45);
    Projectile().energy_MeVu = 5.45;
    // The step leads from about 74 to 81 MeV in the centre of mass, across the barrier near 77
    // MeV. Yields kept from the first call would give a ratio of 1.
    EXPECT_GT(FissionCrossSectionFusion(110, 45), 30 * below);
}

TEST_F(FusionWaves, MapShowsTheSlopeInMeVPerFermi)
{
    const Plot plot = MakeFusionPotentialMap(Collide(8, 16, 82, 208, 0.8));
    const auto& potential = std::get<CellMap>(plot.panes[0].content).cells;
    const auto& slope = std::get<CellMap>(plot.panes[1].content).cells;
    // Rows of 100 radii become rows of 99 differences: 5000 cells would give 4950.
    ASSERT_EQ(slope.size(), potential.size() / 100 * 99) << "the first column has no neighbour";
    // Far outside and at L = 0 only the Coulomb force is left.
    const MapCell& last = slope[98];
    // The derivative of 1.44 x Z1 x Z2 / r. Index 98 is the outermost point of the first row, L =
    // 0; at 20 fm the slope would be -2.36 MeV/fm.
    EXPECT_NEAR(last.value, -1.44 * 8 * 82 / (last.x * last.x), 0.1);
    EXPECT_EQ(plot.panes[1].unit, "MeV/fm");
}

}    // namespace
