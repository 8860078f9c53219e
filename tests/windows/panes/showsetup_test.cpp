/*
 * Checks the pane that shows the beam line and the texts beside it, on the default setup that the
 * fixture makes anew for each test. Some tests compare the summaries of blocks, beam and reaction
 * with fixed strings. The others build a TShowSetup, change global state or click on a block, and
 * then read the pane or the blocks. The pane reaches the rest of the program through commands, so
 * a test registers the refresh commands it needs and lets Qt process events before it looks.
 */
#include "windows/panes/showsetup.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/optics/lineoptics.h"
#include "drive.h"
#include "evaporation/fissioncompare.h"
#include "experiment/changes.h"
#include "experiment/experimentstate.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "scripteduser.h"
#include "transport/registry.h"
#include "transport/temporarily.h"
#include "transport/transmission.h"
#include "ui/glyphbutton.h"
#include "windows/blockdialogs.h"
#include "windows/blockdialogs/accdlg.h"
#include "windows/panes/showblock.h"

#include <gmock/gmock.h>

// The optics are calculated last because they depend on the blocks and options set before. The
// members keep their order too: host is initialised from user and commands, so both have to be
// constructed before it.
struct SetupPane : testing::Test {
    SetupPane()
    {
        ConnectTransmission();
        CreateDefaultSetup();
        Options() = {};
        RecalculateOptics();
    }
    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
};

// Flattens a summary into one string, so that a single comparison covers the texts and their
// order. A line without a label begins with the bar: 55 cm becomes "|55|cm; ".
static std::string Shown(const BLOCK& block)
{
    std::string text;
    for (const auto& [label, value, unit] : BlockSummary(block).lines) text += label + "|" + value + "|" + unit + "; ";
    return text;
}

TEST_F(SetupPane, SaysWhatABlockIsSetTo)
{
    auto* drift = static_cast<BLOCK_Drift*>(CreateBlock(BlockKind::Drift));
    auto* rotation = static_cast<BLOCK_Rotate*>(CreateBlock(BlockKind::Rotate));
    auto* shift = static_cast<BLOCK_Shift*>(CreateBlock(BlockKind::Shift));
    auto* fit = static_cast<BLOCK_Fit*>(CreateBlock(BlockKind::Fit));
    BLOCK* cup = CreateBlock(BlockKind::FaradayCup);
    Blocks().Target().material.SetThickness(94.5, ThicknessUnit::MgCm2);

    // The cases run from top to bottom on the same blocks and nothing is undone between them, so a
    // new case for the drift starts from what the one above left.
    const struct { const char* what; std::function<void()> change; const BLOCK* block; const char* shown; } cases[] = {
        {"isotope of the target", [] {}, &Blocks().Target(), "$ 9$Be||; |94.5|mg/cm2; "},
        {"drift without length", [=] { drift->SetLength(0); }, drift, "slits||; "},
        {"short drift", [=] { drift->SetLength(0.55); }, drift, "standard||; |55|cm; "},
        {"long drift", [=] { drift->SetLength(2.5); }, drift, "standard||; |2.5|m; "},
        {"quadrupole by its field",
         [=] {
             // The drift still has its 2.5 m from the case before, but as a multipole it has to
             // show the field instead.
             drift->StoreMode(DriftMode::Multipole);
             drift->SetShowLength(2);
             drift->quadField_kG = -3.25;
         }, drift, "QUAD||; |-3.25|kG; "},
        {"rotation", [=] { rotation->SetAngle(90); }, rotation, "Angle||; |90|deg; "},
        {"axis that stays", [] {}, shift, "no shifts||; "},
        {"shifted axis", [=] { shift->shift[1] = -5; shift->shift[2] = 12; }, shift, "d T = -5.0 mrad||; d Y = +12.0 mm||; "},
        {"constraint", [=] { fit->constraint = 7; fit->operand = 1; fit->value = 0.5; }, fit, "constraint||; |R22|> 0.5; "},
        {"cup", [] {}, cup, "||; |enable|; "},
    };
    // The change is made just before the comparison, not when the table is built, since several
    // rows share a block.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        c.change();
        EXPECT_EQ(Shown(*c.block), c.shown);
    }
}

TEST_F(SetupPane, SummaryFollowsBeamAndReaction)
{
    Projectile().energy_MeVu = 0.5;
    // Below 1 MeV/u the energy is given in KeV/u, and exactly 1 already counts as MeV. Only the
    // beginning is compared because more text may follow.
    EXPECT_EQ(SetupSummary().beam.substr(0, 9), "500 KeV/u");
    Projectile().energy_MeVu = 1;
    EXPECT_EQ(SetupSummary().beam.substr(0, 7), "1 MeV/u");

    // The beam keeps two electrons while the setting fragment is the same nucleus without any. The
    // text must therefore carry the charge Z+ of the fragment, not Z - 2 of the beam, and still be
    // tagged as the beam.
    Projectile().SetQ(Projectile().GetZ() - 2);
    SettingFragment().SetBare(Projectile());
    const std::string bare = std::to_string(Projectile().GetZ()) + "+";
    const struct { int mechanism; bool compound, fragment; size_t regions; const char* name; } cases[] = {
        {Mechanism::Fragmentation, false, true, 0, "Projectile Fragmentation"},
        {Mechanism::FusionResidue, true, true, 0, "Fusion -> Residual"},
        {Mechanism::CoulombFission, false, true, 0, "Coulomb fission"},
        {Mechanism::AbrasionFissionMiddle, false, true, 2, "Abrasion-Fission (Mid Ex)"},
        {Mechanism::Isol, false, false, 0, "ISOL method"}};
    // 5 has two bits set, and two regions are expected for abrasion-fission. The other mechanisms
    // must show none in spite of it.
    Options().HML_show = 5;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Options().mechanism = c.mechanism;
        // A summary is built anew for each case, after the mechanism has been set, because it
        // takes its contents from the global state.
        const SetupSummary summary;
        EXPECT_EQ(!summary.compound.empty(), c.compound);
        EXPECT_EQ(summary.hasFragment, c.fragment);
        EXPECT_EQ(summary.regions.size(), c.regions);
        EXPECT_EQ(summary.fragmentTag, "=beam=");
        EXPECT_NE(summary.fragment.find(bare), std::string::npos) << summary.fragment;
        EXPECT_EQ(summary.mechanism, c.name);
    }
}

// Each of the three regions is calculated for the same fragment, with the mechanism set to match,
// and the summary has to find three runs.
TEST_F(SetupPane, CountsTheNucleiOfAllFissionRegions)
{
    Projectile().SetNucleus(Celement(92, 146));
    Options().HML_show = 7;
    for (int region : {2, 1, 0}) {
        // This relies on the mechanisms of the three regions having consecutive numbers from
        // AbrasionFissionLow on.
        Options().mechanism = Mechanism::AbrasionFissionLow + region;
        FissionCrossSectionAbrasion(132, 50, region);
    }
    EXPECT_EQ(SetupSummary().runs.size(), 3u);
    // The runs belong to the old beam energy, so after the change the summary must not count them.
    Projectile().energy_MeVu *= 2;
    EXPECT_EQ(SetupSummary().runs.size(), 0u);
}

// Both rounds give the block the same name. Only the first really changes it, so the counter has
// to reach 1 and stay there: a second refresh would show as 2 in round 2.
TEST_F(SetupPane, MenusFollowTheNameOfABlock)
{
    BLOCK& block = *CreateBlock(BlockKind::Delay);
    int refreshes = 0;
    commands.On(RefreshAll, [&] { ++refreshes; });
    for (int round : {1, 2}) {
        // Stands in for the real dialog, which would wait for a user. The previous dialog returns
        // at the end of each round.
        const Temporarily renames(BlockDialogOf(BlockKind::Delay), BlockDialog([](Host, BLOCK& edited) {
            edited.SetName("Gas cell", true);
            return true;
        }));
        EditBlock(host, block);
        // A refresh may wait in the event queue, so the queue is emptied before counting.
        // Otherwise a surplus one could slip past the check.
        QCoreApplication::processEvents();
        EXPECT_EQ(refreshes, 1) << "round " << round;
    }
}

TEST_F(SetupPane, AllBehindAFaradayCupIsGreyUntilItIsTakenOut)
{
    BLOCK* first = FindBlockOfKind(BlockKind::Dipole, 1);
    BLOCK* second = FindBlockOfKind(BlockKind::Dipole, 2);
    // The cup goes behind the first dipole and so before the second, which puts one dipole on each
    // side of it.
    BLOCK* cup = CreateBlock(BlockKind::FaradayCup, "", first);
    TShowSetup pane(host);
    // The click only reaches the pane again through this command. Without it the pane would keep
    // the cup and the grey buttons.
    commands.On(RefreshAll, [&] { pane.ShowSetup(); });
    EXPECT_TRUE(pane.FindPane(*first)->button->isEnabled());
    EXPECT_FALSE(pane.FindPane(*second)->button->isEnabled());

    pane.FindPane(*cup)->cupSwitch->click();
    QCoreApplication::processEvents();
    EXPECT_FALSE(cup->IsEnabled());
    EXPECT_EQ(pane.FindPane(*cup), nullptr);
    EXPECT_TRUE(pane.FindPane(*second)->button->isEnabled());
}

TEST_F(SetupPane, TheTabKeyGoesAlongTheLine)
{
    TShowSetup pane(host);
    // Made after the pane, so its button is younger than those of the blocks behind it. Qt appends
    // new widgets to the end of the focus chain, and the pane has to move this one to its place in
    // the line.
    CreateBlock(BlockKind::Drift, "Q1", FindBlockOfKind(BlockKind::Dipole, 1));
    pane.ShowSetup();
    std::vector<std::string> line, stops;
    for (BLOCK* block = &Blocks().Target(); block; block = block->GetNextEnabled())
        if (pane.FindPane(*block)) line.push_back(block->GetName());
    // The focus chain is a ring, so the walk ends when it is back at the pane. Other widgets on
    // the way are passed over.
    for (QWidget* at = pane.nextInFocusChain(); at != &pane; at = at->nextInFocusChain())
        if (auto* button = dynamic_cast<TMyGlyphButton*>(at)) stops.push_back(button->text().toStdString());
    EXPECT_EQ(stops, line);
}

TEST_F(SetupPane, PaintingOnlyDraws)
{
    TShowSetup pane(host);
    // Everything that would give a reason to act.
    Options().holdAngles = 1;
    Options().mechanism = Mechanism::FusionResidue;
    Blocks().Target().material.SetAngle(30);
    Projectile().Set(1, 0);
    Optics().outdated = true;
    MarkChanged(0);
    CalculatedNuclei().nuclei.resize(3);
    const int recalculations = Optics().recalculations;
    // Grabbing renders the pane without showing it. Several rounds also catch a change that one
    // painting prepares and the next carries out.
    for (int i = 0; i < 4; ++i) EXPECT_FALSE(pane.grab().isNull());

    EXPECT_TRUE(user.heard.empty());
    // With holdAngles set and the target at 30 degrees, the stripper must still stand at 0.
    EXPECT_EQ(Blocks().Stripper().material.GetAngle(), 0);
    EXPECT_EQ(Optics().recalculations, recalculations);
    EXPECT_TRUE(Optics().outdated);
    EXPECT_TRUE(ChangedOptions().Any());
    EXPECT_EQ(CalculatedNuclei().nuclei.size(), 3u);
    // The marks are global and would otherwise reach the next test.
    ChangedOptions() = {};
}

TEST_F(SetupPane, ANarrowerSlitLetsFewerIonsPass)
{
    ASSERT_EQ(TuneForSettingFragment(), 1);
    auto rate = [&] {
        // Without clearing, the first entry could be the one from before the slit was changed. An
        // ion that does not get through counts as rate 0.
        ClearCalculatedNuclei();
        CurrentNucleus() = SettingFragment();
        CalcNucleusTransmission(*user.Watch("one nucleus"));
        return CalculatedNuclei().nuclei.empty() ? 0 : CalculatedNuclei()[0].Get(ColRate);
    };
    BLOCK* block = FindBlockOfKind(BlockKind::Dipole, 2);
    block->planes[0].slits.Init(-40, 40, true);
    const double before = rate();
    ASSERT_GT(before, 0);

    TShowSetup pane(host);
    // The dialog's result arrives by these two commands: first the optics are calculated anew,
    // then the pane shows them.
    commands.On(RefreshSetup, [] { RecalculateOptics(); });
    commands.On(RedrawViews, [&] { pane.ShowSetup(); });
    TShowBlock& shown = *pane.FindPane(*block);
    // The pane is never shown, so no layout gives the block a size. It needs one before the place
    // of its slits can be asked for.
    shown.resize(shown.sizeHint());
    const QPointF place = shown.GetSlitPlace().center();
    QMouseEvent click(QEvent::MouseButtonPress, place, place, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&shown, &click);
    const auto narrow = [](TAccDlg& dialog) {
        // The inner dialog is prepared before the button that opens it is pressed, because the
        // press may not return until that dialog is closed.
        NextDialog<TAccLimitDlg>([](TAccLimitDlg& position) {
            Type(position, TAccLimitDlg::Value, "5");
            Press(position, TAccLimitDlg::Ok);
        });
        Press(dialog, TAccDlg::RightSlit);
        Press(dialog, TAccDlg::Ok);
    };
    RunLater(&pane, [=] { NextDialog<TAccDlg>(narrow); });    // as the dialog opens
    QCoreApplication::processEvents();
    QCoreApplication::processEvents();

    EXPECT_EQ(block->planes[0].slits.GetRight(), 5);
    EXPECT_EQ(shown.GetSummary().slits.at(0).right, "+5");
    // The opening shrinks from 80 to 45, about 56 %. Ions are not spread evenly over it, so the
    // test only asks for a loss of more than a tenth.
    EXPECT_LT(rate(), 0.9 * before);
}
