/*
 * Checks the decay network: which nuclides it takes in, the rates of change it gives, and the
 * branchings it uses. Most tests build a short chain from 24Ne to 24Mg, set the implantation rate
 * and the end of irradiation, and put atom numbers into values. Derivative then turns time and
 * atom numbers into changes per second, either for one direct check or inside a numerical
 * integration that is compared with the exact solution. The full network is held against a table
 * of evaluated decays instead. Half-life limits in the options are set before the network is
 * constructed, as the constructor reads them.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "../tools/table.h"
#include "beamontarget.h"
#include "nucdata/decay/branching.h"
#include "nucdata/tables/isotopemap.h"
#include "numerics/ode/integrators.h"
#include "programfiles.h"
#include "reactions/radiation.h"

using RadiationTest = BeamOnTarget;

// 24Ne (3.38 min) decays to 24Na (14.96 h) and that to stable 24Mg.
TEST_F(RadiationTest, Chain)
{
    const int ne = NuclideCode(10, 14), na = NuclideCode(11, 13), mg = NuclideCode(12, 12);
    // Z = 50 with one neutron is skipped without leaving a gap, so 24Na and 24Mg get the indices 1
    // and 2. 12C stands behind the 0 and is not read.
    Radiation network({ne, NuclideCode(50, 1), na, mg, 0, NuclideCode(6, 6)});
    ASSERT_EQ(network.GetCount(), 3) << "a nucleus that does not exist is left out, and the list ends at 0";
    EXPECT_EQ(network.FindNuclideIndex(mg), 2);
    EXPECT_EQ(network.IndexOfNuclide(6, 6), Radiation::Absent);
    // Decay constants are per second, so ln 2 divided by one gives the half-life in seconds, here
    // 3.38 * 60 = 203.
    EXPECT_NEAR(std::log(2) / network.GetNuclide(0).decayConstant, 3.38 * 60, 1);
    EXPECT_NEAR(std::log(2) / network.GetNuclide(1).decayConstant / 3600, 14.96, 0.05);
    EXPECT_EQ(network.GetNuclide(2).decayConstant, 0);

    network.irradiationEnd = 10;
    network.GetNuclide(0).implantationRate = 1e6;
    network.values = {1e8, 2e9, 0};
    double change[3];
    // At 5 s the beam is still on, as irradiationEnd is 10. What one nuclide loses the next one
    // gains, so the sum of the changes leaves just the implantation rate.
    network.Derivative(5, network.values.data(), change);
    EXPECT_NEAR(change[0] + change[1] + change[2], 1e6, 1e-3) << "decays neither make nor lose nuclei";
    // 24Mg is stable and gains exactly the decays of 24Na, about 1.29e-5 * 2e9 = 2.6e4 per second.
    EXPECT_NEAR(change[2], network.GetNuclide(1).decayConstant * 2e9, 1e-3);
    network.Derivative(15, network.values.data(), change);
    EXPECT_NEAR(change[0] + change[1] + change[2], 0, 1e-3) << "after the irradiation";
    // The weighted sum is the activity: each atom number times its decay constant. 24Mg adds
    // nothing with its constant of 0.
    EXPECT_NEAR(network.WeightedSum(),
                network.GetNuclide(0).decayConstant * 1e8 + network.GetNuclide(1).decayConstant * 2e9, 1e-3);
}

// 10 minutes of beam and 20 hours of waiting: number of 24Na by the exact solution for a constant rate.
TEST_F(RadiationTest, IrradiationAndDecay)
{
    Radiation network({NuclideCode(10, 14), NuclideCode(11, 13), NuclideCode(12, 12)});
    const double rate = 1e6, beamOn = 600, end = 72000;
    const double ne = network.GetNuclide(0).decayConstant, na = network.GetNuclide(1).decayConstant;
    network.GetNuclide(0).implantationRate = rate;
    network.irradiationEnd = beamOn;
    const auto derivative = [&](double t, const double* atoms, double* change) {
        network.Derivative(t, atoms, change);
    };
    std::vector<double> slopes(3);
    double time = 0, accuracy = 1e-8;
    // The integration stops at the end of the beam, where the implantation rate jumps to zero, so
    // that no step has to cross the jump. The variable time carries on from the first leg to the
    // second.
    for (const double until : {beamOn, end}) {
        int flag = 1;
        // Flag 1 starts the solver afresh for each leg; 2 comes back when it has reached the
        // requested time.
        flag = R8_RKF45(derivative, 3, network.values.data(), slopes.data(), time, until, accuracy, 1, flag);
        ASSERT_EQ(flag, 2);
    }
    // While the beam is on, 24Ne grows towards rate / ne. After 600 s, about three half-lives,
    // some 2.5e8 of the 6e8 implanted nuclei are still 24Ne.
    const double neon = rate * (1 - std::exp(-ne * beamOn)) / ne;
    const double sodium = rate * (1 - std::exp(-na * beamOn)) / na + rate * (std::exp(-na * beamOn) - std::exp(-ne * beamOn)) / (na - ne);
    const double wait = end - beamOn;
    // The 24Na present at the end of the beam decays, and the remaining 24Ne still feeds it. Both
    // formulas divide by na - ne and so need two different decay constants.
    const double expected = sodium * std::exp(-na * wait) + neon * ne * (std::exp(-ne * wait) - std::exp(-na * wait)) / (na - ne);
    EXPECT_NEAR(network.values[1] / expected, 1, 1e-6);
    // The chain ends at stable 24Mg, which is part of the network, so all 6e8 implanted nuclei
    // must still be there.
    EXPECT_NEAR(network.SumValues() / (rate * beamOn), 1, 1e-6);
}

TEST_F(RadiationTest, UnboundNucleiPassTheirRateOn)
{
    Radiation network({NuclideCode(10, 14), NuclideCode(11, 13), NuclideCode(12, 12)});
    // The second limit, 1e-3 per second, lies between the decay constants of 24Ne (3.4e-3) and
    // 24Na (1.3e-5), so just the first one counts as too short-lived.
    network.SetLimits(1e-20, 1e-3);    // 24Ne counts as unbound
    network.irradiationEnd = 10;
    network.GetNuclide(0).implantationRate = 1e6;
    double change[3];
    network.Derivative(0, network.values.data(), change);
    EXPECT_NEAR(change[1], 1e6, 1e-6);
    // Without conservation the rate implanted into an unbound nucleus is dropped instead of going
    // to its daughter.
    Options().Conservation = 0;
    network.Derivative(0, network.values.data(), change);
    EXPECT_EQ(change[1], 0);
}

TEST_F(RadiationTest, FullNetwork)
{
    Radiation network;
    EXPECT_GT(network.GetCount(), 2000);
    for (int i = 0; i < network.GetCount(); ++i) {
        const Radiation::Nuclide& nuclide = network.GetNuclide(i);
        // Looking up a code must lead back to the index it came from, which also rules out a
        // nuclide listed twice.
        ASSERT_EQ(network.FindNuclideIndex(nuclide.code), i);
        double branching = 0;
        for (int k = 0; k < nuclide.modeCount; ++k) branching += nuclide.daughters[k].branching;
        // The comparison turns into 1 or 0: shares add up to 1 where there are decay modes, and to
        // 0 for a nuclide without any.
        ASSERT_NEAR(branching, nuclide.modeCount > 0, 1e-6) << nuclide.code;
    }
    network.values[5] = 3;
    network.values[7] = 1e-5;
    // The limit lies between the two values set, so 3 stays and 1e-5 goes, and the statistics must
    // find one nuclide.
    network.ClearBelow(1e-3);
    std::vector<int> codes;
    EXPECT_EQ(network.CollectStatistics(&codes).count, 1);
    EXPECT_EQ(codes, std::vector<int>{network.GetNuclideCode(5)});
}

// Percent of the decays of a nuclide that go each way, by the names of the branches.
static std::map<std::string, double> GetBranches(const Radiation& network, int Z, int N)
{
    const int code = GetIsotopeCodeZN(Z, N), index = network.IndexOfNuclide(Z, N);
    const BranchNames names = GetBranchNames(code);
    double first = names.second ? GetFirstBranch(Celement(Z, N)) : 1;
    if (index >= 0) first = network.GetNuclide(index).daughters[0].branching;
    std::map<std::string, double> branches = {{names.first, 100 * first}};
    if (names.second) branches[names.second] = 100 * (1 - first);
    return branches;
}

// The evaluated decays of all nuclides against the network: measured shares, limits, and what they leave to the others.
TEST_F(RadiationTest, BranchesAsMeasured)
{
    // Several modes of the table lead to one branch, and their shares are added there. The blanks
    // belong to the names, which are compared as they stand.
    const std::map<std::string, std::string> names = {
        {"B+", "Beta +  "}, {"EC", "Beta +  "}, {"e+", "Beta +  "}, {"B-", "Beta -  "},
        {"A", "Alpha   "},  {"p", "Proton  "},  {"2p", "Proton  "}, {"SF", "SFission"}};
    const Radiation network;
    int compared = 0;
    for (const Row& row : ReadTable(SourceFolder() + "data/nuclides.tsv")) {
        const int Z = Int(row.at("Z")), N = Int(row.at("N")), code = GetIsotopeCodeZN(Z, N);
        if (Z == 0 || code <= IsotopeCode::Stable || code == IsotopeCode::Unbound || code == IsotopeCode::Unknown) continue;
        const std::string& list = row.at("decay");
        SCOPED_TRACE(std::to_string(Z + N) + row.at("sym") + " " + list);
        std::map<std::string, double> branches = GetBranches(network, Z, N);
        // Beta decays followed by a neutron or proton are branches of their own in the network but
        // part of B- or B+ in the table. They are added here and also kept under their own names
        // for the check of emission further down.
        branches["Beta -  "] += branches["Beta - n"], branches["Beta +  "] += branches["Beta + p"];
        std::map<std::string, double> shares;
        double delayed = 0, sum = 0;    // percent
        for (const std::string& item : Split(list, ';')) {
            // Cuts an item at its first relation sign, so "A=10" gives the mode A and 10 percent.
            // An item without a sign has no number and is skipped.
            const size_t end = std::min(item.find_first_of("=~<>?"), item.size());
            const std::string mode = item.substr(0, end);
            const std::optional<double> percent = end < item.size() ? ReadNumber(item.substr(end + 1)) : std::nullopt;
            // Counting e+ beside B+ would add the same decays twice, so it is used just where B+
            // is missing and the value is no upper limit.
            if (!percent || (mode == "e+" && (item[end] == '<' || list.find("B+") != list.npos))) continue;    // a part of B+
            const auto name = names.find(mode);
            if (name == names.end()) {
                const bool emits = (mode.starts_with("B-") && mode.ends_with("n")) || (mode.starts_with("B+") && mode.ends_with("p"));
                delayed += emits && item[end] != '<' ? *percent : 0;
            } else if (item[end] == '<') {
                // An upper limit cannot be compared as a share. The branch just has to stay below
                // it, with one percent to spare.
                EXPECT_LE(branches[name->second], *percent + 1) << mode;
            } else {
                shares[name->second] += *percent;
                sum += *percent;
            }
        }
        // The network knows two ways for each nuclide, and none below one percent; a weaker third one's share falls to them.
        const BranchNames ways = GetBranchNames(code);
        double third = 0;
        if (ways.second && names.end() != std::ranges::find(names, ways.second, [](const auto& name) { return name.second; })) {
            // Both ways must have measured shares for this to count. If they add up to 97 percent,
            // the missing 3 widen the tolerance of the comparison below.
            third = std::abs(100 - sum) * (shares.count(ways.first) && shares.count(ways.second));
            for (const auto& [name, percent] : shares) {
                if (branches[name] > 0) continue;
                third += percent;
                // A way the network does not have must be weaker than both ways it has, apart from
                // one percent; otherwise the network left out the wrong one.
                EXPECT_LE(percent, 1 + std::min(branches[ways.first], branches[ways.second])) << name;
            }
        }
        for (const auto& [name, percent] : shares) {
            EXPECT_NEAR(branches[name], std::min(percent, 100.0), 1 + third) << name;
            ++compared;
        }
        const double emitting = branches["Beta - n"] + branches["Beta + p"];
        // Emission gets no allowance for a third way, as these shares have to agree with the table
        // directly.
        if (emitting > 0) { EXPECT_NEAR(emitting, std::min(delayed, 100.0), 0.01); }
    }
    // Guards against a test that passes because the table was empty or its items were not
    // understood.
    EXPECT_GT(compared, 2500);

    struct Case { const char* what; int Z, N; const char* branch; double percent; };
    const Case cases[] = {{"207At: alpha decay in 10 percent", 85, 122, "Beta +  ", 90},
                          {"202Po", 84, 118, "Alpha   ", 1.92},
                          {"138Tb emits no protons", 65, 73, "Beta +  ", 100},
                          {"45Fe emits two protons or decays by beta plus", 26, 19, "Beta +  ", 43},
                          {"54Zn", 30, 24, "Beta +  ", 13},
                          {"67Kr", 36, 31, "Beta +  ", 63},
                          {"59Ge, discovered in 2015", 32, 27, "Beta +  ", 100},
                          {"49S, discovered in 2018", 16, 33, "Beta -  ", 100}};
    for (const Case& c : cases) EXPECT_NEAR(GetBranches(network, c.Z, c.N)[c.branch], c.percent, 0.01) << c.what;
}

TEST_F(RadiationTest, LimitsInOrder)
{
    // The limits are given in the wrong order. The constructor must exchange them in the options
    // too, so the shorter half-life of 1 s gives the ceiling ln 2 / 1 and the longer one the
    // threshold ln 2 / 1e5.
    Options().T12min = 1e5;
    Options().T12max = 1;
    Radiation network({NuclideCode(12, 12)});
    EXPECT_EQ(Options().T12min, 1);
    EXPECT_NEAR(network.GetUnboundCeiling(), std::log(2), 1e-12);
    EXPECT_NEAR(network.GetStableThreshold(), std::log(2) * 1e-5, 1e-16);
}
