/*
 * Works the three dialogs that list the blocks of a line and checks that blocks, maps, charges and
 * names follow each change. A test prepares the line, presses buttons or types into cells, then
 * compares the rows shown with the blocks behind them. The fixture turns a line or a row into one
 * string, so that order and contents are checked at one go. Blocks, options, gates and the table
 * of block dialogs are shared state outside the dialogs. Tests that fill the gates or replace
 * block dialogs therefore put them back at their end.
 */
#include "beamline/blocks/block_wedge.h"
#include "dialogs/optics/design/setupqdlg.h"
#include "dialogs/optics/design/setupquaddlg.h"
#include "dialogs/optics/design/spectrometerdlg.h"
#include "montecarlo/gates.h"
#include "../designtest.h"
#include "windows/blockdialogs.h"

namespace {

using S = TSpectrometerDlg;
using F = TSetupQuadDlg;
using Q = TSetupQDlg;

// Rows of the example: target, stripper, D1, D2, wedge, D3, D4.
struct BlockLists : DesignTest {
    static std::string Letters()
    {
        std::string letters;
        for (BLOCK* b = Blocks().First(); b; b = b->GetNext()) letters += b->GetKindLetter();
        return letters;
    }
    // Each cell is closed by a bar, so empty cells and blanks at the edges show up in a
    // comparison. Columns count from the left.
    static std::string RowText(const TBlockListDlg& dialog, int row, int columns)
    {
        std::string text;
        for (int i = 0; i < columns; ++i) text += dialog.GetCell(row, i) + "|";
        return text;
    }
    // Keep the order: the charge sections have to be laid out before the fragment gets its charges
    // for them.
    static void SwitchChargeStatesOn()
    {
        Options().chargeStatesOn = true;
        AssignChargeSections();
        SettingFragment().SetChargesFromStrippers();
    }
};

TEST_F(BlockLists, TargetAndStripperStayFirst)
{
    Blocks().DeleteSpectrometer();
    S dialog(host);
    EXPECT_EQ(dialog.Chosen(S::List), 0);
    const int drift = S::Insert + int(BlockKind::Drift);
    for (int row : {0, 1}) {
        Pick(dialog, S::List, row);
        // Two rows with four refused buttons make eight messages. The drift to be put behind the
        // target, and so ahead of the stripper, makes the ninth.
        for (int id : {int(S::Delete), int(S::Up), int(S::Down), drift}) Press(dialog, id);
    }
    Press(dialog, S::After);
    Pick(dialog, S::List, 0);
    Press(dialog, drift);
    EXPECT_EQ(user.heard.size(), 9u);
    EXPECT_EQ(Letters(), "TR");

    Pick(dialog, S::List, 1);
    Press(dialog, drift);
    Press(dialog, S::Down);    // the last one, without a word
    EXPECT_EQ(user.heard.size(), 9u);
    // The drift is right behind the stripper, so one step up would break the fixed start of the
    // line and is refused.
    Press(dialog, S::Up);
    EXPECT_TRUE(LastHeard().ends_with("O-oops!"));
    Press(dialog, S::Before);
    Press(dialog, S::Insert + int(BlockKind::Solenoid));
    EXPECT_TRUE(LastHeard().ends_with("O-oops!")) << "there is nothing to tell of a solenoid";
    // No answer was prepared, and the block has to stay. In the letters the solenoid, L, now
    // stands before the drift, S.
    Press(dialog, S::Delete);    // not confirmed
    EXPECT_EQ(Letters(), "TRLS");
    EXPECT_EQ(RowText(dialog, 3, 5), "_slits_|Drift 1| |0|+|");
}

TEST_F(BlockLists, MapsAndSectionsFollowEveryChange)
{
    SwitchChargeStatesOn();
    S dialog(host);
    // A charge of 99 is more than the fragment can have; the cell falls back to 15.
    Type(dialog, S::Charge, "99");
    EXPECT_EQ(dialog.Text(S::Charge), "15");
    Press(dialog, S::Down);
    EXPECT_EQ(SettingFragment().GetCharge(1), 1);
    EXPECT_EQ(Dipole(1).cumulative(0, 5), -30);
    Press(dialog, S::Enabled);
    EXPECT_EQ(SettingFragment().GetNumChargeStates(), 3);
    EXPECT_EQ(RowText(dialog, 3, 5), "= Dipole|Dipole 2|15|0|NO|");
    Press(dialog, S::Insert + int(BlockKind::Drift));
    // Ok must refuse such a length and keep the dialog open, and the number must not reach the
    // block.
    Type(dialog, S::Length, "200000");    // more than a document holds
    Press(dialog, S::Ok);
    EXPECT_NE(dialog.result(), QDialog::Accepted);
    EXPECT_LT(dialog.GetSelected()->GetLength(), 200000);
    // A valid length reaches the map and the sum at once: 26.25 m of other blocks and 2.5 m make
    // 28.75 m.
    Type(dialog, S::Length, "2.5");
    EXPECT_EQ(Optics().matrix(0, 1), -2.5);
    EXPECT_EQ(dialog.Text(S::TotalLength), "28.75");

    // Leaving a dialog in which the line was changed refreshes once, even by way of reject. A new
    // dialog accepted without a change adds nothing.
    const int before = refreshes;
    dialog.reject();
    EXPECT_EQ(refreshes, before + 1);
    S(host).accept();
    EXPECT_EQ(refreshes, before + 1);
}

TEST_F(BlockLists, AWedgeStaysCalculatedForTheSameBlock)
{
    auto& wedge = *static_cast<BLOCK_Wedge*>(FindBlockOfKind(BlockKind::Wedge, 1));
    // The pointer tells which block is meant, whatever name it gets. The new dipole moves it from
    // Dipole 4 to Dipole 5, and the wedge has to follow.
    BLOCK* const last = &Dipole(4);
    wedge.SetTargetBlock(last);
    Dipole(3).SetName("F");
    S dialog(host);
    Press(dialog, S::Insert + int(BlockKind::Dipole));
    EXPECT_EQ(wedge.GetTargetName(), "Dipole 5");
    Pick(dialog, S::List, 7);
    // Switches the block off, moves it two places up and back down, and switches it on again. It
    // ends in row 7, where it began, and is still the target.
    for (int id : {S::Enabled, S::Up, S::Up, S::Down, S::Down, S::Enabled}) Press(dialog, id);
    Press(dialog, S::AutoName);
    // While F2 is being typed, the name is F for one key, the same as that of Dipole(3). A search
    // by name alone could pass the wedge to the wrong block there.
    Type(dialog, S::Name, "F2");    // by way of the name of its neighbour
    EXPECT_EQ(wedge.FindTargetBlock(), last);
    Press(dialog, S::AutoName);
    EXPECT_EQ(wedge.GetTargetName(), "Dipole 5");
    Press(dialog, S::Up);
    user.answers = {Answer::Yes};
    Press(dialog, S::Delete);
    // With its target deleted, the wedge must name none and not take over another dipole. The
    // selection went from row 7 to 6 by Up, and to 5 by the deletion.
    EXPECT_EQ(wedge.GetTargetName(), "");
    EXPECT_EQ(dialog.Chosen(S::List), 5);
}

TEST_F(BlockLists, AGateDoesNotPassToTheBlockThatReplacesItsOwn)
{
    Blocks().DeleteSpectrometer();
    BLOCK* const drift = CreateBlock(BlockKind::Drift);
    // The first gate holds pointers to the drift, the second names no block. A new block may be
    // allocated at the address of a deleted one, so the first gate has to be switched off when its
    // drift goes, or it would act on the replacement.
    MonteCarloGates()[0] = {-1, 1, {RayQuantity::X, drift, drift, drift}, true, o_gate::Inside};
    MonteCarloGates()[1] = {-1, 1, {RayQuantity::X}, true, o_gate::Inside};
    S dialog(host);
    Pick(dialog, S::List, 2);
    user.answers = {Answer::Yes};
    for (int id : {int(S::Delete), int(S::After), S::Insert + int(BlockKind::Drift)}) Press(dialog, id);
    EXPECT_FALSE(MonteCarloGates()[0].IsActive());
    EXPECT_TRUE(MonteCarloGates()[1].IsActive());
    // The gates outlive the test, and their pointers would pass to the next one.
    MonteCarloGates().fill(o_gate());
}

TEST_F(BlockLists, EachOpensItsKinds)
{
    Blocks().DeleteSpectrometer();
    std::vector<BlockDialog> bound;
    std::string opened;
    // Runs from the last kind down to 2, so target and stripper are left out. Each dialog function
    // is exchanged for one that notes the letter of the block and changes nothing.
    for (int kind = BlockKindCount - 1; kind >= 2; --kind) {
        Append<BLOCK>(BlockKind(kind));
        bound.push_back(std::exchange(BlockDialogOf(BlockKind(kind)), [&](Host, BLOCK& block) {
            opened += block.GetKindLetter();
            return false;
        }));
    }
    const auto openAll = [&](const TBlockListDlg& dialog) {
        for (int row = 0; row < static_cast<QTreeWidget*>(dialog.Control(S::List))->topLevelItemCount(); ++row)
            DoubleClick(dialog, S::List, row);
        // Hands over the letters and empties the text, so the next dialog starts afresh.
        return std::exchange(opened, "");
    };
    EXPECT_EQ(openAll(S(host)), "FZLBKCGEHOSNDAMW");
    EXPECT_EQ(openAll(F(host)), "FLKCGEOSND");
    EXPECT_EQ(openAll(Q(host, SettingFragment())), "CGESNDMW");
    // The functions were stored from the last kind down, so kind k is found at BlockKindCount - 1
    // - k. They must be put back, since the replacements refer to a local string.
    for (int kind = 2; kind < BlockKindCount; ++kind) BlockDialogOf(BlockKind(kind)) = bound[BlockKindCount - 1 - kind];
}

TEST_F(BlockLists, FastEditingListsTheOpticsUpToTheCup)
{
    auto& quadrupole = Append<BLOCK_Drift>(BlockKind::Drift);
    quadrupole.SetLength(0.5);
    quadrupole.SetElementType(DriftMode::Multipole);
    quadrupole.quadField_kG = -4;
    Append<BLOCK_Fit>(BlockKind::Fit);
    Append<BLOCK>(BlockKind::FaradayCup);
    Append<BLOCK>(BlockKind::Dipole);
    Dipole(2).SetEnabled(false);
    Dipole(1).SetBrho(3);
    quadrupole.quadField_kG = -4;
    quadrupole.matchingBrho_Tm = 2;
    F dialog(host);
    // Five rows: D1, D3, D4, the quadrupole and the fit block. The disabled D2, the wedge, the cup
    // and the dipole behind the cup are not listed.
    EXPECT_EQ(static_cast<QTreeWidget*>(dialog.Control(F::List))->topLevelItemCount(), 5);
    EXPECT_EQ(RowText(dialog, 0, 14), "= Dipole|Dipole 1|0.000|8.7500| +10.0000|* 3.0000|*  +45.0|* 3.0000|* 2.3562|-|"
                                      "* 0|--   HV   --|-|S|");
    Pick(dialog, F::List, 3);
    Press(dialog, F::FitSextupole);
    EXPECT_EQ(RowText(dialog, 3, 14), "<Quad>|Drift 1|26.250|0.5000|  -4.0000|  2.0000|QUAD|  5.0000|  0.5000|no|1 R|"
                                      "--   HV   --|fit - S|e|");
    Pick(dialog, F::List, 4);
    Press(dialog, F::FitQuadrupole);
    // A fit block has no quadrupole to fit, so the button must leave its cell at no.
    EXPECT_EQ(dialog.GetCell(4, 13), "no");
    EXPECT_FALSE(dialog.Control(F::Cuts)->isEnabled());
    EXPECT_FALSE(dialog.Control(F::MatrixPlot)->isEnabled());

    Blocks().DeleteSpectrometer();
    // Without a spectrometer the list is empty. Nothing is selected then, and Ok has to work all
    // the same.
    F empty(host);
    EXPECT_EQ(empty.GetSelected(), nullptr);
    Press(empty, F::Ok);
    EXPECT_EQ(empty.result(), QDialog::Accepted);
}

TEST_F(BlockLists, LimitsTakeTheWholeTextAndNotItsFirstKeys)
{
    using Limits = std::array<double, 4>;    // slits, then aperture
    // Each case starts from slits at 10 and 30 inside an aperture of -50 to 50. Typing 100 passes
    // through 1, which would squeeze the slits if it were applied for good. A left slit of 40
    // pushes the right one from 30 to 41, and -700 stops at the aperture, -50.
    const struct { const char* what; bool symmetric; int cell; const char* typed; Limits limits; } cases[] = {
        {"wider aperture", false, F::Aperture + 1, "100", {10, 30, -50, 100}},
        {"wider aperture on both sides", true, F::Aperture + 1, "100", {-10, 10, -100, 100}},
        {"the other slit stays", false, F::Slit + 1, "25", {10, 25, -50, 50}},
        {"the other slit gives way", false, F::Slit, "40", {40, 41, -50, 50}},
        {"by way of 0", true, F::Slit + 1, "0.5", {-0.5, 0.5, -50, 50}},
        {"beyond the aperture", false, F::Slit, "-700", {-50, 30, -50, 50}},
        {"no number yet", false, F::Slit, "-", {10, 30, -50, 50}}};
    SlitLimits& slits = Dipole(1).planes[0].slits;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // The cases share one block, so its limits are set anew before the dialog opens and reads
        // them.
        slits.Init(10, 30, true);
        slits.SetSymmetric(c.symmetric);
        F dialog(host);
        Type(dialog, c.cell, c.typed);
        const std::array limits = {slits.GetLeft(), slits.GetRight(), slits.GetLeftBound(), slits.GetRightBound()};
        EXPECT_EQ(limits, c.limits);
        EXPECT_EQ(dialog.Number(F::Slit + 1), c.limits[1]);
    }

    F dialog(host);
    Press(dialog, F::UseSlits + 1);
    Press(dialog, F::SlitShape + 1);
    EXPECT_EQ(Dipole(1).slitShape, 1);
    // Slits out of use lose their shape as well: it returns to 0, and the cell of the limit shows
    // a blank.
    Press(dialog, F::UseSlits);
    EXPECT_EQ(Dipole(1).slitShape, 0);
    EXPECT_EQ(dialog.Text(F::Slit), " ");
}

TEST_F(BlockLists, ChargesOfAFragment)
{
    SwitchChargeStatesOn();
    // The dialog edits this copy, so the setting fragment stays as the measure of what Cancel has
    // to restore.
    Creglage fragment = SettingFragment();
    const auto edit = [&](int last) {
        Q dialog(host, fragment);
        Pick(dialog, Q::List, 3);
        Type(dialog, Q::Charge, "14");
        Press(dialog, Q::SetFollowing);
        Pick(dialog, Q::List, 6);
        // Sulphur has 16 protons, so 17 is impossible: the cell keeps the 14 passed on from row 3,
        // and Ok is refused until a valid charge is typed.
        Type(dialog, Q::Charge, "17");
        EXPECT_EQ(RowText(dialog, 6, 4), "Dipole|Dipole 4|2|14|");
        Press(dialog, Q::Ok);
        EXPECT_EQ(LastHeard(), "Check cells! | Error!");
        Type(dialog, Q::Charge, "13");
        Press(dialog, last);
    };
    edit(Q::Cancel);
    EXPECT_TRUE(fragment.IsSame(SettingFragment()));
    edit(Q::Ok);
    // The charge ahead of row 3 stays 16+, the two sections from there on have 14+, and the last
    // one the 13+ typed at the end.
    EXPECT_EQ(fragment.GetName(4), "42S 16+ 14+ 14+ 13+");
    EXPECT_EQ(refreshes, 2);
}

}    // namespace
