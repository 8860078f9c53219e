/*
 * Tests the run that implants nuclei at a constant rate, lets them decay and reports atoms and
 * activity over time. The fixture writes the two durations into the options and passes the full
 * network to CalcResidues, which returns an empty result on failure. Results are compared with
 * Bateman's formula, with the number of implanted nuclei and with saturation values. Further tests
 * cover tolerances, plots and report, the reading of a list file and the messages the user gets.
 */
#include "reactions/residues/residuerun.h"

#include "platform/files.h"
#include "reactions/residues/exactdecay.h"
#include "reactions/residues/residueplots.h"
#include "scripteduser.h"
#include "testexperiment.h"

#include <gmock/gmock.h>

#include <numbers>
#include <numeric>

using testing::HasSubstr;

namespace {

constexpr double Year = 3.156e7;

struct Residues : TestExperiment {
    // Implants 1e10 nuclei per second of one nuclide, which is where the factor 1e10 in the
    // expected values comes from. Other options must be set before the call to have an effect on
    // the run.
    std::optional<ResidueResults> Run(int Z, int A, double irradiation_s, double decay_s)
    {
        Options().IrrTime = irradiation_s;
        Options().DecayTime = decay_s;
        return CalcResidues(user, full, {ImplantMode::OneNucleus, {{Z, A - Z, 1e10}}});
    }
    ScriptedUser user;
    Radiation full;
};

// Bateman's solution for a constant rate, summed over all paths from the first nuclide of the chain. Those that live
// too short to be counted are stepped over.
void AddBateman(const Radiation& network, int i, std::vector<long double> chain, long double rate, double time,
                std::vector<long double>& atoms)
{
    if (i < 0 || rate <= 0) return;
    const Radiation::Nuclide& nuclide = network.GetNuclide(i);
    if (!network.IsUnbound(i)) {
        chain.push_back(nuclide.decayConstant);
        const long double on = std::min(time, network.irradiationEnd), off = time - on;
        for (const long double& own : chain) {
            // For a stable nuclide the build-up is just the time with beam, which avoids 0 / 0.
            // The function expm1 keeps the digits that 1 - exp(-x) would lose for very small x.
            long double term = rate * (own > 0 ? -std::expm1(-own * on) / own : on) * std::exp(-own * off);
            // Addresses are compared, not values, so that just the term itself is skipped. Two
            // equal constants in a chain would divide by zero.
            for (const long double& other : chain)
                if (&other != &own) term /= other - own;
            atoms[i] += term;
        }
        // Done just for nuclides that are counted. One that lives too short passes its rate to the
        // daughters unchanged, as if they were implanted directly.
        rate *= nuclide.decayConstant;
    }
    for (const Radiation::Link& link : nuclide.daughters)
        AddBateman(network, link.index, chain, rate * link.branching, time, atoms);
}

double Atoms(const ResidueResults& run, int Z, int A)
{
    return run.network.values.at(run.network.IndexOfNuclide(Z, A - Z));
}

}

// 254No, 51 s, goes to 250Fm and by electron capture to 254Md.
TEST_F(Residues, ReachBeyondFermium)
{
    // 1000 s are about 20 half-lives, so 254No is saturated at rate times mean life, 1e10 * 51.2 /
    // ln 2 = 7.4e11 atoms. Of the 1e13 implanted more than half must have become 250Fm.
    const std::optional<ResidueResults> run = Run(102, 254, 1000, 1);
    ASSERT_TRUE(run);
    EXPECT_NEAR(Atoms(*run, 102, 254) / (1e10 * 51.2 / std::numbers::ln2), 1, 0.05);
    EXPECT_GT(Atoms(*run, 100, 250), 5e12);
}

TEST_F(Residues, AgreeWithBateman)
{
    const struct { const char* what; int Z, A; double irradiation_s, decay_s; } cases[] = {
        {"90Sr", 38, 90, Year, 100 * Year},
        {"212Pb branches at 212Bi", 82, 212, 3600, 86400},
        {"222Rn for an hour", 86, 222, 3600, 3600},
        {"238U", 92, 238, 1e9 * Year, 9e9 * Year}};
    for (const auto& [what, Z, A, irradiation, decay] : cases)
        for (const int model : {0, 1, 2}) {
            SCOPED_TRACE(std::string(what) + ", integrator " + std::to_string(model));
            Options().model = model;
            const std::optional<ResidueResults> run = Run(Z, A, irradiation, decay);
            ASSERT_TRUE(run);
            ASSERT_EQ(run->times.size(), 201u);
            // Decays change the kind of nucleus but not the number, so at each point the atoms add
            // up to the nuclei implanted until then.
            for (int k = 1; k <= 200; ++k)
                ASSERT_NEAR(std::reduce(run->atoms[k].begin(), run->atoms[k].end()) /
                                (1e10 * std::min(run->times[k], irradiation)), 1, 1e-3) << k;
            for (const int k : {100, 150, 200}) {
                std::vector<long double> expected(run->network.GetCount());
                AddBateman(run->network, run->network.IndexOfNuclide(Z, A - Z), {}, 1e10, run->times[k], expected);
                // The extra tolerance of one atom is for nuclides of which next to nothing is
                // present, where one percent would be too strict.
                for (size_t i = 0; i < expected.size(); ++i)
                    EXPECT_NEAR(run->atoms[k][i], double(expected[i]), 0.01 * double(expected[i]) + 1)
                        << "nuclide " << run->network.GetNuclideCode(int(i)) << " at point " << k;
            }
            if (A == 238) {
                // Implantation lasts 1e9 years and the decay 9e9, so the mean age is 9.5e9 years.
                // With a half-life of 4.468e9 years 1 - 2^(-2.126) = 0.771 of the uranium has
                // become 206Pb.
                EXPECT_NEAR(Atoms(*run, 82, 206) / (1e10 * irradiation), 1 - std::exp2(-9.5 / 4.468), 0.003);
                EXPECT_GE(run->stiffFrom[0], 0);
            }
        }
}

TEST_F(Residues, ExactSolutionKeepsTheSmallestValues)
{
    Radiation network({NuclideCode(10, 14), NuclideCode(11, 13), NuclideCode(12, 12)});
    network.GetNuclide(0).decayConstant = network.GetNuclide(1).decayConstant = 1;    // where Bateman divides by zero
    const auto atoms = SolveDecay(network, false, {1, 0, 0}, {1e-6, 100});
    // After a short time t the second daughter amounts to t^2 / 2 = 0.5e-12. Taking it as 1 less
    // the other two would leave a rounding error of about 1e-16, far more than the 1e-5 of its
    // size allowed here.
    EXPECT_NEAR(atoms[0][2] / 0.5e-12, 1, 1e-5);
    EXPECT_NEAR(atoms[1][1] / (100 * std::exp(-100.)), 1, 1e-6);
}

TEST_F(Residues, ThoriumReachesLeadThroughWhatLivesTooShort)
{
    const double implanted = 1e10 * Year;
    EXPECT_NEAR(Atoms(*Run(90, 232, Year, 3e11 * Year), 82, 208) / implanted, 1, 1e-3);
    // Now the branch through 212Po is lost to the lead, and what arrives is the share of 212Bi
    // that goes the other way.
    Options().Conservation = 0;
    EXPECT_NEAR(Atoms(*Run(90, 232, Year, 3e11 * Year), 82, 208) / implanted, 0.36, 0.01) << "the rest ends in 212Po";
}

TEST_F(Residues, ActivitySaturatesAndViewsTellTheRun)
{
    Options().Nimplant = 30;
    Options().Nfinal = 20;
    // 30 points with beam and 20 without, plus the start, make 51. The 1e6 s of beam are 18.6
    // half-lives, so at point 30 the activity equals the implantation rate, and one half-life
    // later, at point 50, it is half of that.
    const ResidueResults run = *Run(11, 24, 1e6, 14.96 * 3600);
    ASSERT_EQ(run.times.size(), 51u);
    EXPECT_NEAR(run.activity[30] / 1e10, 1, 0.002);
    EXPECT_NEAR(run.activity[50] / 1e10, 0.5, 0.003);

    Options().model = 2;
    // Set after the run. The plot must still give the threshold of 1.0e-10 the run used and not
    // this one.
    Options().Y_threshold = 1;
    Options().IsotopesToPlot = 2;
    const Plot yields = MakeResidueYieldPlot(run);
    EXPECT_THAT(yields.lines[2], testing::AllOf(HasSubstr("Model=\"ODE\""), HasSubstr("Threshold=1.0e-10")));
    ASSERT_EQ(std::get<CurveSet>(yields.panes[0].content).curves.size(), 1u);
    EXPECT_EQ(std::get<CurveSet>(yields.panes[0].content).curves[0].legend, "$24$Mg");
    const std::vector<std::string> report = MakeResidueReport(run);
    // 1e16 implanted, and half of 7.8e14 still sodium
    EXPECT_THAT(report[report.size() - 2],
                testing::MatchesRegex(".  24Mg .   12  .   12  .   9.61.e.15   .    stable   ."));

    EXPECT_LT(MakeActivityPlot(*Run(11, 24, 1e-5, 1e-4)).panes[0].axes.x.GetLow(), 1e-5);
}

TEST_F(Residues, ThresholdAndTolerancesAct)
{
    Options().Y_threshold = 1000;
    // About 1e12 atoms of 238U times 4.9e-18 decays per second give 5e-6 atoms of 234Th in 100 s,
    // far below the threshold of 1000, so the value is set to 0.
    EXPECT_EQ(Atoms(*Run(92, 238, 1, 100), 90, 234), 0) << "5e-6 atoms";

    Options().Y_threshold = 1e-10;
    Options().model = 1;
    Options().Nimplant = Options().Nfinal = 2;
    // 1e10 per second for 1e-7 s are 1000 atoms, of which 2.6e-3 are left after 1e6 s. So small a
    // rest shows the effect of either tolerance: a loose relative one, or an absolute one of 100
    // atoms, must each spoil it.
    const auto error = [&](double relative, double absolute) {
        Options().RelErr = relative;
        Options().AbsErr = absolute;
        const ResidueResults run = *Run(11, 24, 1e-7, 1e6);
        const double lambda = run.network.GetNuclide(0).decayConstant;
        return std::abs(Atoms(run, 11, 24) / (1e3 * std::exp(-lambda * 1e6)) - 1);
    };
    EXPECT_LT(error(1e-9, 1e-20), 1e-6);
    EXPECT_GT(error(0.1, 1e-20), 1e-3);
    EXPECT_GT(error(1e-9, 100), 1e-3);
}

TEST_F(Residues, ListsAndFailures)
{
    const std::string path = folder + "/a.radlist";
    WriteWholeFile(path,
                   "; 11 13 5\n11, 13, 1.5e3 ! sodium\nNa 11 13 5\n11\t13\t500\n12 12 0\n12 -1 4\n102 99 7\n26\n11 13 30,5\n");
    std::string leftOut;
    const ImplantList list = *ReadImplantedIsotopeList(path, &leftOut);
    ASSERT_EQ(list.size(), 3u);
    EXPECT_EQ(leftOut, "a.radlist, line 9: \"30,5\" is not a number (write 30.5).\n");
    const Plot plot = MakeActivityPlot(*CalcResidues(user, full, {ImplantMode::ListFile, list, "a.radlist"}));
    // The marker is 1500 + 500 for the two entries of 24Na. The lines starting with a semicolon or
    // with Na would add 5 each and must not count.
    EXPECT_EQ(plot.panes[0].yMarker.centre, 2000);
    EXPECT_THAT(plot.lines[0], HasSubstr("1 isotope outside the decay network, 7.000e+00 pps"));

    EXPECT_FALSE(CalcResidues(user, full, {ImplantMode::Detector}));
    EXPECT_FALSE(Run(4, 8, 1, 1));
    user.escapeAfter = 5;
    EXPECT_FALSE(Run(11, 24, 1, 1));
    Options().model = 3;
    EXPECT_FALSE(Run(11, 24, 1, 1));
    // Four calls above fail but three messages are expected, so one failure is silent. ElementsAre
    // also checks their order.
    EXPECT_THAT(user.heard, testing::ElementsAre("No implanted isotopes\n in this mode! | Error!",
                                                 "MODE=1 => \nImplanted isotope is unbound! | Error!",
                                                 "Return Flag is 1 | Integrator Error!"));
}
