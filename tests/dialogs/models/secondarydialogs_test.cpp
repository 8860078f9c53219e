/*
 * Drives three dialogs on secondary reactions through their controls and compares what they show,
 * store and save with the same quantities taken from the models, the memory of coefficients and
 * the calculated rates. A test sets up an experiment, presses and types as a user would, and reads
 * the outcome from dialog texts, written files or the global settings. The memory has to be
 * filled, by CalculateDown or SecondaryReactionsInTarget, before reduced cross sections can be
 * computed from it. Settings, options, user cross sections and this memory are shared, so what one
 * step changes holds for the later steps.
 */
#include "dialogs/models/secondary/secondarytargetdlg.h"
#include "dialogs/models/secondary/secreactdlg.h"
#include "dialogs/models/secondary/sectarstatdlg.h"
#include "evaporation/abrasionfission.h"
#include "nucdata/tables/nuclideaxes.h"
#include "platform/files.h"
#include "platform/text.h"
#include "reactions/epax.h"
#include "reactions/secondaryreactions.h"
#include "reactions/usercs/reducedcrosssections.h"
#include "transport/linktables.h"
#include "windows/choosers/cnsdlg.h"

#include "dialogs/models/plotsetup.h"

#include <ranges>
#include <sstream>

namespace {

using R = TSecReactDlg;
using O = TSecondaryTargetDlg;
using S = TSecTarStatDlg;

// The memory is a shared object held here by reference, so it is emptied before the test body
// runs; values found in it later were put there by the test itself.
struct SecondaryDialogs : PlotSetup {
    SecondaryDialogs() { memory.Clear(); }
    // The block is dereferenced and cast without a check: call this just after an example with a
    // wedge was opened.
    static BLOCK_Compound_CS& Wedge() { return static_cast<BLOCK_Compound_CS&>(*FindBlockOfKind(BlockKind::Wedge, 1)); }
    std::vector<std::vector<std::string>> ReadTable(const char* name) const
    {
        // A file that is absent reads as empty text, so a table that was not written shows up in
        // the checks on its rows. Cells between two tabs may be empty, but a tab at the end of a
        // line adds no cell: "a\t\tb" gives three cells, "a\t" gives one.
        std::vector<std::vector<std::string>> rows;
        const std::string text = ReadWholeFile(folder + "/results/" + name).value_or("");
        for (LineReader lines(text); lines.Next();) {
            std::istringstream cells(lines.line);
            rows.emplace_back();
            for (std::string cell; std::getline(cells, cell, '\t');) rows.back().push_back(cell);
        }
        return rows;
    }
    Base_SR& memory = SecondaryReactionMemory();
};

// Goes round in a circle: rates with the secondary contribution are taken first, then the reduced
// cross sections are saved, read back as user values, and have to give the same rates with the
// contribution switched off.
TEST_F(SecondaryDialogs, ReducedCrossSectionsStandForTheSecondaryReactions)
{
    const Celement nuclei[] = {Celement(16, 26), Celement(15, 24), Celement(15, 25)};
    // The target is 6000 mg/cm2 thick so that secondary reactions matter; the check below wants
    // them to add more than 8 % to the rate of 42S.
    SetReaction(20, 48, 400, 4, 9, 6000);
    TuneForSettingFragment();
    RecalculateOptics();
    R dialog(host);
    // With an empty memory there is nothing to save, so the button has to wait for a calculation.
    EXPECT_FALSE(dialog.Control(R::SaveReduced)->isEnabled());
    const double without = Rate(nuclei[0]);
    Press(dialog, R::UseContribution);
    Press(dialog, R::ApplyButton);
    std::vector<double> with;
    for (const Celement& nucleus : nuclei) with.push_back(Rate(nucleus));
    EXPECT_GT(with[0], 1.08 * without);

    Press(dialog, R::CalculateDown);
    user.names = {folder + "/reduced.cs2"};
    Press(dialog, R::SaveReduced);
    EXPECT_EQ(user.heard, std::vector<std::string>());
    const std::string text = ReadWholeFile(folder + "/reduced.cs2").value_or("");
    EXPECT_NE(text.find("\n! primary reaction \"Projectile Fragmentation\"\n! Total number of SR coefficients = " +
                        dialog.Text(R::MemorySize) + "\n! Protons(Z) Neutrons(N) CS(mb)\n"),
              std::string::npos);

    UserCrossSections().ReadText(text);
    EXPECT_EQ(UserCrossSections().GetReport(), "");
    // The values read from the file already contain the secondary reactions. Left on, this option
    // would count them a second time.
    Options().SecondaryReactions = 0;
    Options().CrossSection_FitFile = 1;
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(Rate(nuclei[i]), with[i], 0.01 * with[i]) << nuclei[i].GetName();
}

TEST_F(SecondaryDialogs, AUserValueOfZeroDoesNotBlowUpTheReducedCrossSection)
{
    const Celement nucleus(16, 26);
    // Fills the memory anew on each call, so the second call works with the user value set in
    // between.
    const auto reduced = [&] {
        CalcSecondaryReactionsDownToHydrogen(nullptr);
        return ComputeReducedCrossSections(ReducedMode::CrossSections).at(memory.FindNucleus(nucleus));
    };
    const double ofModel = reduced();
    // A reduced cross section is the model value times the correction in the memory, which is what
    // the user value of zero puts to the test.
    EXPECT_NEAR(ofModel / CrossSections().CrossSectionOfNucleus(nucleus), memory.GetCorrection(nucleus), 1e-9);
    // With a zero in the list, the product of cross section and correction can no longer be formed
    // in the plain way; the result must still agree with that of the model to one part in a
    // thousand.
    UserCrossSections().SetEntry(nucleus, 0, 0, 0);
    Options().CrossSection_FitFile = 1;
    EXPECT_NEAR(reduced() / ofModel, 1, 1e-3);
}

TEST_F(SecondaryDialogs, PlotsShowTheValuesOfTheMemory)
{
    R dialog(host);
    Press(dialog, R::CalculateDown);
    Press(dialog, R::CoefficientPlots);
    EXPECT_EQ(WindowsOf<TGraph>(dialog).size(), 1u);

    // The vector runs parallel to the memory: element i belongs to memory.GetNucleus(i).
    const std::vector<double> reduced = ComputeReducedCrossSections(ReducedMode::CrossSections);
    double sulfur = 0;
    int isotopes = 0;
    for (int i = 0; i < memory.GetSize(); ++i)
        if (memory.GetNucleus(i)->GetZ() == 16 && reduced[i] > 0) sulfur += reduced[i], ++isotopes;
    // The range 15 to 17 gives one point for each Z, so index 1 is Z = 16, the sum over the sulfur
    // isotopes gathered above.
    const Plot sums = MakeReducedCrossSectionPlot(reduced, {Axis::SumZ, Axis::Z}, {15, 17});
    EXPECT_NEAR(std::get<CurveSet>(sums.panes[0].content).curves.at(0).y.at(1), sulfur, 1e-9 * sulfur);
    // Narrowed to Z = 16, the map must have one cell for each isotope with a value above zero, and
    // name the same number in its caption.
    const Plot map = MakeReducedCrossSectionPlot(reduced, {Axis::Z, Axis::N, true}, {16, 16});
    EXPECT_EQ(std::ssize(std::get<CellMap>(map.panes[0].content).cells), isotopes);
    EXPECT_NE(map.lines[2].find(Format("Number of reduced CS = %d ", isotopes)), std::string::npos);
}

TEST_F(SecondaryDialogs, RegionsAreSummedAndTheUserIsTold)
{
    Open("u238_fission.kpp");
    const Celement tin(50, 82), highest(54, 88);
    // The calculation stops at 142Xe, four protons and six neutrons above 132Sn, which is enough
    // to give the tin a correction.
    ASSERT_GT(SecondaryReactionsInTarget(memory, nullptr, Blocks().Target().material,
                                         SecondaryProcedure::AllCoefficients,
                                         tin, &highest), 0);
    // The first value is that of one fission region, the second the sum over the regions. The test
    // needs them to differ, or it could not tell which one was corrected.
    const double own = CrossSections().CrossSectionOfNucleus(tin), all = SumAbrasionFissionCrossSections(tin);
    EXPECT_GT(all, own);
    // The correction applies to the region's own share, and the other regions are added as they
    // are. With own = 2, all = 5 and a correction of 1.5 the result is 3 + 3 = 6, not 7.5.
    EXPECT_NEAR(ComputeReducedCrossSections(ReducedMode::CrossSections).at(memory.FindNucleus(tin)),
                memory.GetCorrection(tin) * own + all - own, 1e-9 * all);
    R dialog(host);
    EXPECT_EQ(dialog.Text(R::Mode), "FISSION mode");
    user.names = {folder + "/reduced.cs2"};
    Press(dialog, R::SaveReduced);
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_NE(user.heard[0].find("one region only"), std::string::npos);
}

TEST_F(SecondaryDialogs, TheMemoryFollowsAllThatItsCrossSectionsDependOn)
{
    // Each case changes one input that the stored coefficients were calculated from; the flag
    // chooses the example in which that input plays a part. The mass method is put back by the
    // destructor of ModelSetup.
    const struct { const char* what; bool fission; void (*change)(); } cases[] = {
        {"user value", false, [] { UserCrossSections().SetEntry(Celement(17, 27), 1, 0, 0); }},
        {"filter of the optimum target", false, [] { Settings().secReactions.fragmentation.FilterUse0 = 0; }},
        {"filter of the plots", false, [] { Settings().secReactions.fragmentation.FilterUse2 = 0; }},
        {"masses", false, [] { Masses().SetMethod(1, 0, 0), Masses().ApplyMethod(); }},
        {"evaporation", true, [] { Settings().evaporation.stateDensityMode = 0; }},
        {"shell", true, [] { Options().shellSet[1].dU = -3; }},
        {"region", true, [] { AbrasionFissionRegions().nuclei[0].excitation_MeV += 1; }}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Open(c.fission ? "u238_fission.kpp" : "ca48_wedge.kpp");
        // User values count while this is on, so the first case would otherwise change nothing.
        Options().CrossSection_FitFile = 1;
        Options().PostScissionEvaporation = 0;    // quick
        const Celement highest(SettingFragment().GetZ() + 2, SettingFragment().GetN() + 2);
        SecondaryReactionsInTarget(memory, nullptr, Blocks().Target().material, SecondaryProcedure::AllCoefficients,
                                   SettingFragment(), &highest);
        // The first Refresh follows no change and must keep the coefficients; the one after the
        // change must drop them. Without the first check, a Refresh that empties the memory each
        // time would pass too.
        memory.Refresh();
        EXPECT_GT(memory.GetSize(), 0);
        c.change();
        memory.Refresh();
        EXPECT_EQ(memory.GetSize(), 0);
    }
}

TEST_F(SecondaryDialogs, ARefusedCellStoresNothingAndCancelKeepsWhatWasApplied)
{
    const SecReactionFilter& filter = Settings().secReactions.fragmentation;
    Options().NPsecondary_reactions = 20;
    R dialog(host);
    dialog.show();
    EXPECT_EQ(dialog.Text(R::Dimension), "32");
    Press(dialog, R::UseContribution);
    Type(dialog, R::TopN, "9");
    // The 9 typed before is valid by itself. One refused cell must hold back the others as well,
    // so NdeltaTop stays at 5 and no command is sent.
    Type(dialog, R::Ellipse, "-1");
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(user.heard.back(), "Values should be not negative! | Check cells!");
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(std::tuple(filter.NdeltaTop, Options().SecondaryReactions, sent.size()), std::tuple(5, 0, 0u));

    Type(dialog, R::Ellipse, "2");
    Pick(dialog, R::Model, 1);
    Press(dialog, R::ApplyButton);
    // This choice comes after Apply, so Cancel drops it: the stored model remains 1, along with
    // the 9 and the 2.
    Pick(dialog, R::Model, 0);
    Press(dialog, Dialog::Cancel);
    EXPECT_EQ(std::tuple(filter.NdeltaTop, filter.ellipse, Options().secondaryCrossSection), std::tuple(9, 2, 1));
}

TEST_F(SecondaryDialogs, AnOpenDialogDoesNotWriteOldCellsIntoAnotherDocument)
{
    R dialog(host);
    // The 1 is typed for the fragmentation example. When the document changes underneath, Ok must
    // show the new one instead of storing this cell, and the fission setting stays at 25.
    Type(dialog, R::BottomN, "1");
    Open("u238_fission.kpp");
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(dialog.Text(R::Mode), "FISSION mode");
    EXPECT_EQ(Settings().secReactions.fission.NdeltaBot, 25);
}

TEST_F(SecondaryDialogs, EscLeavesTheMemoryEmpty)
{
    R dialog(host);
    Pick(dialog, R::Dimension, 3);
    Press(dialog, R::ApplyButton);
    // A first run that is not stopped counts the questions: escapeAfter goes down from 1000, so
    // 1000 minus the rest is how many were asked. If 940 are left, the last question is number 60.
    user.escapeAfter = 1000;
    Press(dialog, R::CalculateDown);
    // The list is built once, before the loop body overwrites escapeAfter, so the second value
    // still comes from the full run.
    for (int question : {1, 1000 - user.escapeAfter}) {    // the first, and the last
        user.escapeAfter = question;
        Press(dialog, R::CalculateDown);
        EXPECT_EQ(dialog.Text(R::MemorySize), "0");
    }
}

TEST_F(SecondaryDialogs, TheRectangleIsStoredInOrderAndOnlyOnOk)
{
    O dialog(host);
    EXPECT_FALSE(dialog.Control(O::Statistics)->isEnabled());
    // The corners are 130Sn (Z 50, N 80) and 110Ca (Z 20, N 90). Z and N are put in order
    // separately, hence 20 to 50 and 80 to 90 below, although neither corner has the lowest of
    // both.
    for (auto [corner, Z, A] : {std::tuple(0, "50", "130"), std::tuple(1, "20", "110")}) {
        // The handler has to be in place before the press, since the press opens the dialog that
        // it answers.
        NextDialog<TCNSDlg>([Z, A](TCNSDlg& nucleus) {
            Type(nucleus, TCNSDlg::MassNumber, A);
            Type(nucleus, TCNSDlg::ProtonNumber, Z);
            Press(nucleus, Dialog::Ok);
        });
        Press(dialog, O::Corner + corner);
    }
    Press(dialog, O::Fast);
    EXPECT_FALSE(dialog.Control(O::Points16)->isEnabled());
    const SecTargetOptions& stored = Settings().secTarget;
    // A negative number, an unfinished one and an empty cell are each refused with one message,
    // and the fast mode chosen above is not stored yet: NP2 is still 16.
    for (const char* refused : {"-1", "1e", ""}) {
        Type(dialog, O::Threshold, refused);
        user.heard.clear();
        Press(dialog, Dialog::Ok);
        EXPECT_EQ(user.heard, std::vector<std::string>{"Check cells! | Error!"});
        EXPECT_EQ(stored.NP2, 16);
    }
    Type(dialog, O::Threshold, "0.01");
    Press(dialog, Dialog::Ok);
    const FragmentRect& r = stored.daughters;
    EXPECT_EQ(std::tuple(r.z0, r.z1, r.n0, r.n1), std::tuple(20, 50, 80, 90));
    EXPECT_EQ(std::tuple(stored.NP2, stored.tertiary, stored.method, stored.threshold), std::tuple(8, 0, 1, 0.01));
    EXPECT_FALSE(WasSent(CheckRates)) << "no material makes fragments";
}

TEST_F(SecondaryDialogs, WithoutResultsTheStatisticsAreEmpty)
{
    for (const char* example : {"ca48_wedge.kpp", "ca48_wedge_production.kpp"}) {
        Open(example);
        ClearCalculatedNuclei();
        S dialog(host);
        // Three texts of "0" joined together; a dash or an empty cell would show as a different
        // string.
        EXPECT_EQ(dialog.Text(S::Parents) + dialog.Text(S::Links) + dialog.Text(S::Count), "000");
        for (int id : {S::Target, S::AllLinks, S::ShowLinks, S::Matrix}) EXPECT_FALSE(dialog.Control(id)->isEnabled());
    }
}

TEST_F(SecondaryDialogs, LinksAreParentRateTimesCrossSectionTimesAtoms)
{
    Open("ca48_wedge_production.kpp");
    Settings().secTarget.method = 2;
    // A thin aluminium wedge of known thickness, so that the number of atoms can be worked out by
    // hand below.
    SetThickness(Wedge().material, 13, 10);
    RunMonitorThatNeverStops monitor;
    CalcArea(Celement(17, 27), Celement(15, 24), monitor);

    S dialog(host);
    EXPECT_TRUE(dialog.Text(S::Target).starts_with("#1: "));
    Press(dialog, S::AllLinks);
    const auto rows = ReadTable("all_links_target1.txt");
    ASSERT_GT(rows.size(), 20u);
    EXPECT_EQ(rows[0],
              (std::vector<std::string>{"N`", "Daugh.", "Parent", "Rea-n", "Energy", "dEnergy", "P_Intens", "CS",
                                                 "LinkInten"}));
    // The first column numbers the links, so the last row carries their count.
    EXPECT_EQ(rows.back()[0], dialog.Text(S::Links));
    // 10 mg/cm2 of aluminium: 0.010 g / 26.98 g/mol * 6.022e23 is 2.23e20 atoms per cm2, and with
    // 1e-27 cm2 per mb the factor is 2.23e-7.
    const double atoms = 10e-3 / 26.98 * 6.022e23 * 1e-27;    // per mb
    double sum = 0;
    int ofSulfur = 0, intoSulfur = 0;
    for (const auto& row : rows | std::views::drop(1)) {
        // Columns 6, 7 and 8 are parent rate, cross section and link rate. Rounding to three
        // digits shifts a number by up to 0.5 %, so three of them allow 1.5 %.
        EXPECT_NEAR(std::stod(row[6]) * std::stod(row[7]) * atoms / std::stod(row[8]), 1,
                    0.015);    // three digits each
        sum += std::stod(row[8]);
        intoSulfur += row[1] == "42S";
        ofSulfur += row[2] == "42S";
    }
    EXPECT_NEAR(sum / dialog.Number(S::DaughterRate), 1, 0.01);

    // The dialog starts with 42S as the parent; AsDaughter turns the question round, and the count
    // must then match the links that lead into it.
    EXPECT_EQ(dialog.Number(S::Count), ofSulfur);
    Press(dialog, S::ShowLinks);
    EXPECT_EQ(ReadTable("parent_42S_links_target1.txt").back().at(0), std::to_string(ofSulfur));
    Press(dialog, S::AsDaughter);
    EXPECT_EQ(dialog.Number(S::Count), intoSulfur);
    Press(dialog, S::ShowLinks);
    EXPECT_EQ(ReadTable("daughter_42S_links_target1.txt").back().at(0), std::to_string(intoSulfur));
    // One list for the links together and one for each of the two directions.
    EXPECT_EQ(WindowsOf<TListWin>(dialog).size(), 3u);
    Press(dialog, S::Matrix);
    EXPECT_EQ(WindowsOf<TGraph>(dialog).size(), 1u);

    // The stop comes after the parents have been summed: their rate is complete, while the counts
    // that depend on the links show that they were broken off.
    user.escapeAfter = 2;
    S stopped(host);
    EXPECT_EQ(stopped.Text(S::LinkedParentRate), dialog.Text(S::LinkedParentRate));
    EXPECT_EQ(stopped.Text(S::Daughters) + stopped.Text(S::Links), "break!break!");
}

}    // namespace
