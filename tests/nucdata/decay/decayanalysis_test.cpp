/*
 * Checks the predicted decay modes against the map of known isotopes, the searches for wrong or
 * missing map entries, half-lives for fission and cluster emission, and the saving of branching
 * ratios. AnalyseDecay weighs the open channels, gives a code and flags a conflict where the map
 * says otherwise. Options, map and branching table are shared state that the tests change in
 * place, so the order of steps inside a test matters.
 */
#include "nucdata/decay/decayanalysis.h"

#include "nucdata/decay/branching.h"
#include "nucdata/decay/clusterdecay.h"
#include "nucdata/decay/mapedits.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "nucdata/userfiles.h"
#include "platform/text.h"
#include "scripteduser.h"

#include <gmock/gmock.h>

#include <cmath>

using testing::Contains;
using testing::HasSubstr;

namespace {

Celement Nucleus(const char* name)
{
    Celement nucleus;
    nucleus.Parse(name);
    return nucleus;
}

bool Holds(const std::vector<Celement>& nuclei, const char* name)
{
    return std::ranges::any_of(nuclei, [&](const Celement& one) { return one.IsSameNucleus(Nucleus(name)); });
}

}    // namespace

using DecayPrediction = UserFiles;

TEST_F(DecayPrediction, WellKnownNucleiDecayAsTheMapSays)
{
    const std::pair<const char*, const char*> cases[] = {
        {"60Co", "Beta- decay"},       {"64Cu", "Beta+ and Beta- decay"}, {"212Po", "Alpha decay"},
        {"212Bi", "Alpha and Beta- decay"}, {"208Pb", "Stable"},          {"22Na", "Beta+ decay"},
        {"1H", "Stable"},              {"40Ca", "Stable"}};
    for (const auto& [name, mode] : cases) {
        const DecayAnalysis analysis = AnalyseDecay(Nucleus(name));
        EXPECT_STREQ(DecayModeNames[analysis.predictedCode], mode) << name;
        EXPECT_FALSE(analysis.conflict) << name;
    }
    // Nuclei that fall apart at once: the prediction is None and the map agrees, so there is no
    // conflict.
    for (const char* name : {"5He", "2He", "16F"}) {
        const DecayAnalysis analysis = AnalyseDecay(Nucleus(name));
        EXPECT_EQ(analysis.predictedCode, IsotopeCode::None) << name;
        EXPECT_FALSE(analysis.conflict) << name;
    }
}

TEST_F(DecayPrediction, ThresholdsDecideWhatExistsAndWhatIsStable)
{
    const Celement emitter = Nucleus("151Lu");    // 80 ms, by a proton
    EXPECT_EQ(AnalyseDecay(emitter).S1p.state, ChannelState::Open);
    // The limit of 1000 s is far above the 80 ms of this nucleus, so its open proton channel now
    // counts as unbound. The map still lists the nucleus, hence the conflict.
    Options().HalflifeThresholdUnbound = 1e3;
    EXPECT_EQ(AnalyseDecay(emitter).S1p.state, ChannelState::Unbound);
    EXPECT_EQ(AnalyseDecay(emitter).predictedCode, IsotopeCode::None);
    EXPECT_TRUE(AnalyseDecay(emitter).conflict);

    // The limit for stable drops below the half-life of 60Co, so the prediction turns to Stable
    // while the map keeps its decay.
    Options().HalflifeThresholdStable = 1e7;    // 60Co lives 1.7e8 s
    EXPECT_EQ(AnalyseDecay(Nucleus("60Co")).predictedCode, IsotopeCode::Stable);
    EXPECT_TRUE(AnalyseDecay(Nucleus("60Co")).conflict);
}

TEST(DecayChannels, TheTwoFastestWithinTheRatioGiveTheCode)
{
    // NoValue marks a closed channel; the other numbers are partial half-lives in seconds.
    constexpr double x = NoValue;
    const struct { const char* what; PartialHalfLives open; const char* mode; } cases[] = {
        // beta-, beta+, protons, alpha, fission
        {"5 % still counts",            {x, 20, x, 1, x},   "Alpha and Beta+ decay"},
        {"less does not",               {x, 21, x, 1, x},   "Alpha decay"},
        {"the slowest of three goes",   {x, 3, x, 1, 2},    "SF and Alpha decay"},
        {"slower than stable",          {2e14, x, x, x, x}, "Stable"},
        {"protons, then beta-",         {2, x, 1, x, x},    "Proton decay"},
        {"fission, then protons",       {x, x, 2, x, 1},    "Spontaneous fission"}};
    // 1e14 s is the limit for stable and 5 the smallest share in percent, relative to the fastest
    // channel. With alpha at 1 s, beta+ at 20 s has 1/20 = 5 % and stays, at 21 s it has 4.8 % and
    // goes. In the last two cases the faster channel alone gives the name.
    for (const auto& c : cases)
        EXPECT_STREQ(DecayModeNames[GetDecayCode(KeepMainChannels(c.open, 1e14, 5))], c.mode) << c.what;
    EXPECT_TRUE(IsOptionInGroup(17, DecayGroup::BetaMinus));
    EXPECT_FALSE(IsOptionInGroup(17, 5));
}

TEST_F(DecayPrediction, SearchFindsAWrongEntryFromBothSides)
{
    const Celement cobalt = Nucleus("60Co");
    // A deliberate error in the shared map. The search must stop at it both from a lighter and
    // from a heavier cobalt isotope.
    SetIsotopeCode(cobalt, IsotopeCode::Stable);
    EXPECT_EQ(FindDecayConflict(Nucleus("58Co"), SearchDirection::Forward)->GetName(), "60Co");
    EXPECT_EQ(FindDecayConflict(Nucleus("62Co"), SearchDirection::Back)->GetName(), "60Co");
    // An Unknown entry claims nothing, so no prediction can contradict it.
    SetIsotopeCode(cobalt, IsotopeCode::Unknown);
    EXPECT_FALSE(AnalyseDecay(cobalt).conflict);
    SetIsotopeCode(cobalt, 3);
    // Near the two ends of the map the search runs out of nuclei and returns an empty result.
    EXPECT_FALSE(FindDecayConflict(Nucleus("2H"), SearchDirection::Back));
    EXPECT_FALSE(FindDecayConflict(Celement(MaxZ, MaxN), SearchDirection::Forward));
}

TEST_F(DecayPrediction, SearchForBoundIsotopes)
{
    const std::vector<Celement> hidden = {Nucleus("60Co"), Nucleus("151Lu"), Nucleus("5He")};
    // A copy taken before the entries are wiped, since the last line of the test restores the
    // codes from it.
    const IsotopeMap before = KnownIsotopes();
    for (const Celement& nucleus : hidden) SetIsotopeCode(nucleus, IsotopeCode::None);

    const std::vector<Celement> found = *SearchParticleBoundIsotopes();
    EXPECT_TRUE(Holds(found, "60Co"));
    EXPECT_TRUE(Holds(found, "151Lu"));
    // 5He was wiped too but is not bound, and 59Co is still in the map, so neither is a find.
    for (const char* name : {"5He", "2He", "59Co"}) EXPECT_FALSE(Holds(found, name)) << name;
    for (const Celement& nucleus : found) ASSERT_TRUE(nucleus.GetZ() > 0 && nucleus.GetN() > 0);
    Options().IncludeUnbound = 0;
    // 151Lu emits protons, so it is reported only as long as unbound nuclei are included.
    EXPECT_FALSE(Holds(*SearchParticleBoundIsotopes(), "151Lu"));

    ScriptedUser user;
    // The user breaks off during the search. The result is then empty, which differs from a
    // finished search with an empty list.
    user.escapeAfter = 3;
    EXPECT_FALSE(SearchParticleBoundIsotopes(user.Watch("").get()));
    for (const Celement& nucleus : hidden) SetIsotopeCode(nucleus, before.Get(nucleus.GetZ(), nucleus.GetN()));
}

// Partial half-lives for fission from the half-lives and branches of the table that we ship.
TEST(SpontaneousFission, MeetsTheEvenNucleiFromThoriumToHassium)
{
    double squares = 0;
    int count = 0;
    const std::string table = ReadTextFile(SourceFolder() + "data/nuclides.tsv").value();
    for (LineReader lines(table); lines.Next();) {
        int Z = 0, N = 0;
        // The inner call reads Z and returns the place behind it, where the outer call reads N.
        ScanInt(N, ScanInt(Z, lines.line.c_str()));
        // npos is the largest size_t, so the minimum picks the mark that is present and stays npos
        // if both are missing. Branches given with other signs, such as limits, are passed over.
        const size_t place = std::min(lines.line.find("SF="), lines.line.find("SF~"));
        if (Z < 90 || Z > 108 || Z % 2 || N % 2 || place == std::string::npos) continue;
        const std::optional<double> percent = ReadNumber(lines.line.substr(place + 3));
        const double halfLife_s = GetNuclearProperty(Celement(Z, N), Property::HalfLife);
        // A branch without a readable number or a nucleus without a half-life gives nothing to
        // compare with.
        if (!percent || halfLife_s <= 0) continue;
        // The partial half-life is the total one divided by the branch: a branch of 10 % makes it
        // ten times longer and adds 1 to the logarithm.
        const double measured = std::log10(halfLife_s / (*percent / 100) / Year_s);
        squares += std::pow(SpontaneousFissionLogYears(Celement(Z, N), 2) - measured, 2);
        ++count;
    }
    // Guards against a pass on few or no nuclei, for example if the format of the table changes.
    ASSERT_GT(count, 45);
    RecordProperty("rms", Format("%.2f of %d", std::sqrt(squares / count), count));
    // The deviation is in powers of ten, so 2.2 means a factor of about 160.
    EXPECT_LT(std::sqrt(squares / count), 2.2);
}

TEST_F(DecayPrediction, Clusters)
{
    const Celement radium = Nucleus("222Ra"), carbon = Nucleus("14C");
    Options().clusterRadius = 1.0475;
    const ClusterDecay decay = CalcClusterDecay(radium, carbon);
    EXPECT_EQ(decay.residue->GetName(), "208Pb");
    EXPECT_NEAR(decay.q_MeV, 33.05, 0.02);
    EXPECT_NEAR(decay.logHalfLife, 11.01, 0.3);
    // The third argument adds to the decay energy. Here it lifts the system just over the barrier,
    // class -1; with -34 MeV the 33.05 MeV are used up, class 1.
    EXPECT_EQ(CalcClusterDecay(radium, carbon, -decay.overBarrier_MeV + 1e-9).barrierClass, -1);
    EXPECT_EQ(CalcClusterDecay(radium, carbon, -34).barrierClass, 1);
    // Taking 14C out of 16O would leave two protons without a neutron, so there is no residue.
    EXPECT_FALSE(CalcClusterDecay(Nucleus("16O"), carbon).residue);

    Options().clusterRadius = 1.02;
    EXPECT_NEAR(CalcClusterDecay(Nucleus("238U"), Nucleus("12C")).logHalfLife, 53, 2) << "no floor under the width";
    // A radius of zero gives no half-life instead of a division or a wild number.
    Options().clusterRadius = 0;
    EXPECT_EQ(CalcClusterDecay(radium, carbon).logHalfLife, NoValue);
}

using Branching = UserFiles;

TEST_F(Branching, SavesIntoTheUsersFolderAndReadsFromThere)
{
    const Celement bismuth = Nucleus("212Bi");
    const s_me_table before = BranchingRatios();
    const std::string file = InUserBin("branching_ratio.lbase"), shipped = Content(Paths().branchingRatioFile);
    EXPECT_NEAR(GetFirstBranch(bismuth), 0.3594, 0.001);

    // A directory under the name of the temporary file makes the save fail. The message must name
    // the file, and the ratio in memory must stay as it was.
    std::filesystem::create_directory(TemporaryNameOf(file));
    EXPECT_THAT(SaveFirstBranch(bismuth, 0.3), HasSubstr("branching_ratio.lbase"));
    EXPECT_NEAR(GetFirstBranch(bismuth), 0.3594, 0.001);
    std::filesystem::remove(TemporaryNameOf(file));

    // An empty message means success. The value is then read afresh from the user's file, while
    // the shipped file keeps its content.
    EXPECT_EQ(SaveFirstBranch(bismuth, 0.3), "");
    EXPECT_EQ(ReadBranchingRatios().GetForNucleus(bismuth), 0.3);
    EXPECT_EQ(Content(Paths().branchingRatioFile), shipped);

    // The line in the middle is no entry. Saving over such a file would lose it, so the save must
    // refuse and leave every byte alone.
    const std::string damaged = "83129 0.3\nmy note\n84128 0.5\n";
    WriteWholeFile(file, damaged);
    BranchingRatios() = ReadBranchingRatios();
    EXPECT_NE(SaveFirstBranch(bismuth, 0.4), "");
    EXPECT_EQ(Content(file), damaged);
    BranchingRatios() = before;
}

TEST_F(Branching, WalletOfAnElement)
{
    const std::vector<std::string> lines = MakeZWallet(29);
    EXPECT_EQ(lines[1], "  Z=29  (Copper)");
    EXPECT_THAT(lines, Contains("| 63 | Stable   |..100...|..........|........|...........|.. 69.150..|"));
    // The two modes share 100 %, and the half-life is in seconds: 4.572e4 s are 12.7 hours.
    EXPECT_THAT(lines, Contains("| 64 | Beta +   |  61.50 | Beta -   |  38.50 | 4.572e+04 |...........|"));
    // 5He is unbound and gets no row.
    EXPECT_THAT(MakeZWallet(2), testing::Not(Contains(HasSubstr("|  5 |"))));
}
