/*
 * Checks the chain of blocks that makes up a beam line and what is worked out from it: numbers and
 * names, labels in plot options, charge sections, result columns and acceptance. Tests on the Line
 * fixture start with target and stripper only and add blocks with CreateBlock, which puts a block
 * at the end unless told where. Line and options are global, so the order of the statements is the
 * order of the edits. The tests of LossCounters and SlitLimits work on local objects instead.
 */
#include "beamline/blocks/block_optic.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/calcblock.h"
#include "beamline/lastchoice.h"
#include "beamline/plotblocks.h"
#include "line.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>

using testing::ElementsAre;

// What must hold whatever was done: links in both directions, numbers 1, 2, ... in beam order, names that follow them.
static void ExpectSound(const std::vector<BLOCK*>& expected)
{
    std::vector<BLOCK*> forward, backward;
    // One counter for each kind, raised before the comparison, so the first block of a kind must
    // carry 1 whatever other kinds stand before it.
    int count[BlockKindCount] = {};
    for (BLOCK* b = Blocks().First(); b; b = b->GetNext()) {
        forward.push_back(b);
        EXPECT_EQ(b->GetKindNumber(), ++count[int(b->GetKind())]);
        if (!b->IsNameGiven()) {
            EXPECT_EQ(b->GetName(), b->GetKindName() + (" " + std::to_string(b->GetKindNumber())));
        }
    }
    // Inserting at the front restores beam order, so one expected list serves both directions and
    // a broken back link shows by itself.
    for (BLOCK* b = Blocks().Last(); b; b = b->GetPrev()) backward.insert(backward.begin(), b);
    EXPECT_EQ(forward, expected);
    EXPECT_EQ(backward, expected);
}

TEST_F(Line, FortyBlocksOfAllKindsSurviveEditing)
{
    // Mirror of the chain. Indices 0 and 1 stay fixed: insertion goes behind index 1 at the
    // earliest, while swaps, switching and deletion pick from index 2.
    std::vector<BLOCK*> line = {Blocks().First(), Blocks().Last()};
    std::mt19937 random(1);
    // Gives an index from the argument up to the last one; the list has to be longer than the
    // argument, or the remainder would divide by zero.
    const auto place = [&](size_t from) { return from + random() % (line.size() - from); };
    for (int i = 0; i < 40; ++i) {
        const size_t before = place(1);
        // Every third block gets a name of its own, such as user 3. The last argument is the block
        // behind which the new one goes, hence the + 1 in the mirror list.
        BLOCK* b = CreateBlock(BlockKind(i % BlockKindCount), i % 3 ? "" : "user " + std::to_string(i), line[before]);
        line.insert(line.begin() + long(before) + 1, b);
        ExpectSound(line);
    }
    for (int i = 0; i < 200; ++i) {
        // Both indices may be equal, so swapping a block with itself is covered too.
        const size_t a = place(2), b = place(2);
        SwapBlocks(line[a], line[b]);
        std::swap(line[a], line[b]);
        // One call in four disables, at i = 0, 4, 8, ...; the numbers are expected to count
        // disabled blocks as well.
        line[place(2)]->SetEnabled(i % 4);
    }
    ExpectSound(line);
    RecalculateOptics();    // any order of any kinds
    ResultColumns().Rebuild();
    while (line.size() > 2) {
        const size_t i = place(2);
        DeleteBlock(line[i]);
        line.erase(line.begin() + long(i));
        ExpectSound(line);
    }
}

// The swap makes first number 2 and second number 1. Once second is deleted, first becomes 1 and
// third moves from 3 to 2, although its given name does not show it.
TEST_F(Line, NamesFollowTheNumbers)
{
    BLOCK* first = CreateBlock(BlockKind::Dipole);
    BLOCK* second = CreateBlock(BlockKind::Dipole);
    BLOCK* third = CreateBlock(BlockKind::Dipole, "big one");
    EXPECT_EQ(second->GetShortLabel(), "D2");
    EXPECT_EQ(FindBlockByLabel("D2"), second);
    SwapBlocks(first, second);
    EXPECT_EQ(first->GetName(), "Dipole 2");
    DeleteBlock(second);
    EXPECT_EQ(first->GetName(), "Dipole 1");
    EXPECT_EQ(third->GetName(), "big one");
    EXPECT_EQ(third->GetKindNumber(), 2);
    third->SetName("");
    EXPECT_EQ(third->GetName(), "Dipole 2");
}

// The labels are texts that have to follow their block. The detector starts as M2 and A2, becomes
// M3 and A3 by a material put in front, and returns to 2 by the swap with the foil. The dE label
// counts disabled materials too, the gate label only enabled ones, so they part at M2 and A1.
TEST_F(Line, PlotOptionsStayOnTheirBlocks)
{
    BLOCK* const magnet = CreateBlock(BlockKind::Dipole);
    BLOCK *const foil = CreateBlock(BlockKind::Material), *const detector = CreateBlock(BlockKind::Material);
    PlotBlocks& plots = Settings().plots;
    plots.dE = "M2";
    plots.brhoPlot = "D1";
    plots.yieldGate = "A2";
    plots.useYieldGate = 1;
    const auto expect = [&](const char* dE, const char* gate) {
        EXPECT_EQ(plots.dE, dE);
        EXPECT_EQ(GetYieldGateBlock(magnet), detector);
        EXPECT_EQ(plots.yieldGate, gate);
    };
    BLOCK* const upstream = CreateBlock(BlockKind::Material, "", magnet);
    expect("M3", "A3");
    SwapBlocks(foil, detector);
    expect("M2", "A2");
    upstream->SetEnabled(false);
    expect("M2", "A1");
    DeleteBlock(upstream);
    expect("M1", "A1");
    EXPECT_EQ(plots.brhoPlot, "D1");
    // The foil now becomes the first material, but the label M1 must not pass to it: the choice is
    // lost together with its block.
    DeleteBlock(detector);
    EXPECT_EQ(plots.dE, "??");
    EXPECT_EQ(GetYieldGateBlock(magnet), nullptr);
}

// Each LastChoice falls back to the default 7 once its key has changed. A new fragment changes the
// fragment key alone, a new target material the reaction key but not the document.
TEST_F(Line, WhatAToolRemembersBelongsToTheDocumentAndTheReaction)
{
    struct Range { int first = 7; };
    LastChoice<Range> ofDocument;
    LastChoice<Range, GetReactionKey> ofReaction;
    LastChoice<Range, GetFragmentKey> ofFragment;
    const auto change = [&] { ofDocument->first = ofReaction->first = ofFragment->first = 1; };
    SettingFragment().SetBareZN(16, 26);
    change();
    SettingFragment().SetBareZN(16, 27);
    EXPECT_EQ(ofReaction->first, 1);
    EXPECT_EQ(ofFragment->first, 7) << "42S and 43S";
    Blocks().Target().material = Compound(6, 100);
    EXPECT_EQ(ofReaction->first, 7);
    EXPECT_EQ(ofDocument->first, 1);
    // Sets 1 again, so that the 7 expected below for the reaction can only come from the new
    // document number.
    change();
    ++DocumentNumber();
    EXPECT_EQ(ofReaction->first, 7);
    EXPECT_EQ(ofDocument->first, 7);
}

// GetNextEnabled skips the disabled dipole, GetNextActive also the fit block. The argument true
// makes a search stop at an enabled cup: from the fit block, the dipole behind the cup is found
// without it and not with it.
TEST_F(Line, WalksPassOverDisabledBlocksAndStopAtCups)
{
    BLOCK* drift = CreateBlock(BlockKind::Drift);
    BLOCK* off = CreateBlock(BlockKind::Dipole);
    BLOCK* wien = CreateBlock(BlockKind::Wien);
    BLOCK* fit = CreateBlock(BlockKind::Fit);
    BLOCK* cup = CreateBlock(BlockKind::FaradayCup);
    BLOCK* behind = CreateBlock(BlockKind::Dipole);
    off->SetEnabled(false);
    EXPECT_EQ(drift->GetNextEnabled(), wien);
    EXPECT_EQ(wien->GetNextActive(), cup);
    EXPECT_EQ(FindFirstTuned(true), wien);
    EXPECT_EQ(FindTunedDownstream(fit, true), nullptr);
    EXPECT_EQ(FindTunedDownstream(fit), behind);
    EXPECT_EQ(FindTunedDownstream(cup, true), nullptr);
    EXPECT_EQ(FindEndOfLine(), cup);
    EXPECT_TRUE(behind->IsBehindFaradayCup());
    EXPECT_FALSE(cup->IsBehindFaradayCup());
    EXPECT_FALSE(IsInBlockList(cup, true));    // it ends the walk and is not matched itself
    EXPECT_EQ(LaterOfTwoBlocks(wien, drift), wien);
    EXPECT_EQ(LaterOfTwoBlocks(wien, wien), wien);
    EXPECT_EQ(LaterOfTwoBlocks(wien, nullptr), wien);
    // A disabled block has no place in the order, so the answer is null, whereas a null argument
    // leaves the other block as the answer.
    EXPECT_EQ(LaterOfTwoBlocks(wien, off), nullptr);
    EXPECT_EQ(EarlierOfTwoBlocks(wien, drift), drift);
    cup->SetEnabled(false);
    EXPECT_EQ(FindEndOfLine(), behind);
    behind->SetEnabled(false);    // a line ends with what is in use, or no time of flight would lead there
    EXPECT_EQ(FindEndOfLine(), fit);
    EXPECT_EQ(FindLastTuned(), wien);
    Blocks().DeleteSpectrometer();
    EXPECT_EQ(FindEndOfLine(), &Blocks().Stripper());
}

// The first dipole sets the electrons of section 0, which also takes in the drift in front of it.
// The second dipole opens section 1, and a drift behind a dipole shares the section of that
// dipole.
TEST_F(Line, ChargeStateSections)
{
    BLOCK_Optic *before = &Add<BLOCK_Optic>(BlockKind::Drift), *d1 = &Add<BLOCK_Optic>(BlockKind::Dipole),
                *between = &Add<BLOCK_Optic>(BlockKind::Drift), *d2 = &Add<BLOCK_Optic>(BlockKind::Dipole),
                *behind = &Add<BLOCK_Optic>(BlockKind::Drift);
    Options().chargeStatesOn = 1;
    d1->SetZmQ(1);
    d2->SetZmQ(3);
    AssignChargeSections();
    EXPECT_THAT(Options().sectionElectrons, ElementsAre(1, 3));
    EXPECT_EQ(before->GetChargeSection(), 0);
    EXPECT_EQ(d1->GetChargeSection(), 0);
    EXPECT_EQ(between->GetChargeSection(), 0);
    EXPECT_EQ(d2->GetChargeSection(), 1);
    EXPECT_EQ(behind->GetChargeSection(), 1);
    // what has no setting of its own sees the rigidity of the magnet before it, whatever the charge
    d2->SetBrho(3);
    // Each new block goes behind the earlier ones, so from the second on the rigidity has to be
    // found through blocks without a setting, back to d2.
    for (BlockKind kind : {BlockKind::Drift, BlockKind::Rotate, BlockKind::Shift, BlockKind::Delay, BlockKind::Fit}) {
        SettingFragment().SetChargesFromStrippers();
        EXPECT_NEAR(Add<BLOCK_Optic>(kind).GetBrho(), 3, 1e-9) << int(kind);
    }

    // With Z = 16 the charges give 16 - 16 = 0 electrons in section 0 and 16 - 14 = 2 in section
    // 1.
    SettingFragment().SetCharge(0, 16);
    SettingFragment().SetCharge(1, 14);
    AssignChargeStatesFromSetting();
    EXPECT_THAT(Options().sectionElectrons, ElementsAre(0, 2));
    EXPECT_EQ(d2->GetZmQ(), 2);

    Options().chargeStatesOn = 0;
    AssignChargeSections();
    EXPECT_THAT(Options().sectionElectrons, ElementsAre(0, 0));
    Options().mechanism = Mechanism::Isol;    // all ions leave the source with the charge of the beam
    // The three electrons expected must be those of the beam, as a fragment with Z = 16 cannot
    // have the charge 17.
    Projectile().SetQ(17);
    AssignChargeSections();
    EXPECT_EQ(between->GetZmQ(), 3);
    Blocks().DeleteSpectrometer();
    AssignChargeSections();
    EXPECT_THAT(Options().sectionElectrons, ElementsAre(3));
}

// One of five wedges is disabled, so four count. GetChargeChangeIndex runs one ahead of
// FindChargeChangingBlock: layers[2], the second enabled wedge, is 2 in the one and 1 in the
// other, and null gives 5, the index after the last. The limit takes the production mark from the
// last wedge and leaves it on layers[3].
TEST_F(Line, ThreeMaterialsMayChangeTheCharge)
{
    BLOCK_Compound_CS* layers[5];
    for (auto& layer : layers) {
        layer = static_cast<BLOCK_Compound_CS*>(CreateBlock(BlockKind::Wedge));
        layer->material.SetThickness(10, ThicknessUnit::MgCm2);
        layer->SetProductionTarget(true);
    }
    layers[1]->SetEnabled(false);
    EXPECT_EQ(GetChargeChangeIndex(nullptr), 5);
    EXPECT_EQ(GetChargeChangeIndex(layers[2]), 2);
    EXPECT_EQ(FindChargeChangingBlock(1), layers[2]);
    EXPECT_EQ(LimitChargeChangingBlocks(), 4);
    EXPECT_FALSE(layers[4]->IsProductionTarget());
    EXPECT_TRUE(layers[3]->IsProductionTarget());
}

// A block behind the wedge is accepted even while the wedge is disabled; the production target,
// upstream of it, is refused. FindTargetBlock goes by the present state and gives null once the
// chosen block is disabled.
TEST_F(Line, TheBlockForWhichAnotherIsCalculated)
{
    auto* wedge = static_cast<BLOCK_Wedge*>(CreateBlock(BlockKind::Wedge));
    BLOCK* slits = CreateBlock(BlockKind::Drift, "focus");
    EXPECT_TRUE(wedge->SetTargetBlock(slits));
    EXPECT_EQ(wedge->FindTargetBlock(), slits);
    EXPECT_TRUE(wedge->IsTargetBlock(slits));
    wedge->SetEnabled(false);
    EXPECT_TRUE(wedge->SetTargetBlock(slits)) << "chosen for a wedge that is out of the beam";
    wedge->SetEnabled(true);
    slits->SetEnabled(false);
    EXPECT_EQ(wedge->FindTargetBlock(), nullptr);
    EXPECT_FALSE(wedge->SetTargetBlock(&Blocks().Target()));
    EXPECT_EQ(wedge->GetTargetName(), "");
}

TEST_F(Line, ResultColumns)
{
    CreateBlock(BlockKind::Dipole);
    BLOCK* drift = CreateBlock(BlockKind::Drift);
    CreateBlock(BlockKind::FaradayCup);
    CalcBlock& table = ResultColumns();
    table.Rebuild();
    // Nine columns come before those of the blocks; then target starts at 9, stripper at 18,
    // dipole at 26, drift at 31 and cup at 36, which makes 38.
    EXPECT_EQ(table.GetCount(), 9 + 9 + 8 + 5 + 5 + 2);
    EXPECT_EQ(table.GetFirstCupColumn(), 36);
    EXPECT_FALSE(table.IsChainUnchanged());

    // What a target writes: the whole, four cuts of the planes, three factors of the material, the gain by reactions.
    BLOCK_Cible& target = Blocks().Target();
    target.planes[0].spaceFactor = 0.9;
    target.planes[1].spaceFactor = 0.8;
    target.planes[0].angularFactor = 0.7;
    target.planes[1].angularFactor = 0.6;
    target.unreactedFactor = 0.5;
    target.chargeFactor = 0.4;
    target.unstoppedFactor = 0.3;
    target.SetReactionFactor(2);
    // Filled with -1, so that a column left unwritten cannot pass for a factor.
    std::vector<double> row(size_t(table.GetCount()), -1.0);
    const double whole = target.GetTransmission(row.data());
    EXPECT_NEAR(whole, 0.9 * 0.8 * 0.7 * 0.6 * 0.5 * 0.4 * 0.3 * 2, 1e-12);
    EXPECT_THAT(std::vector<double>(row.begin() + 9, row.begin() + 18),
                ElementsAre(whole, 0.9, 0.8, 0.7, 0.6, 0.5, 0.4, 0.3, 2));
    for (BLOCK* b = Blocks().Stripper().GetNext(); b; b = b->GetNext()) b->GetTransmission(row.data());
    EXPECT_EQ(row.back(), 1);    // the cup wrote its two columns and nothing behind them
    // A reaction factor of 0 must not bring the transmission to zero, as plain multiplication
    // would.
    target.SetReactionFactor(0);
    EXPECT_GT(target.GetTransmission(), 0);

    drift->SetEnabled(false);
    table.Build();
    // Columns 31 to 35 belong to the drift; without these five, 33 of the 38 remain.
    for (int i = 0; i < 5; ++i) EXPECT_EQ(table[31 + i].state, ColumnState::DoesNotApply);
    EXPECT_TRUE(table.IsChainUnchanged());    // it had changed
    EXPECT_EQ(table.GetCount(), 33);
}

// Of several layers in a row the last one decides on the charge state that the next dipole selects.
TEST_F(Line, ChargeRatioColumn)
{
    Options().chargeStatesOn = 1;
    const auto layer = [] {
        auto* b = static_cast<BLOCK_Compound*>(CreateBlock(BlockKind::Material));
        b->material.SetThickness(1, ThicknessUnit::MgCm2);
        return b;
    };
    const BLOCK *first = layer(), *last = layer();
    CreateBlock(BlockKind::Dipole);
    CalcBlock& table = ResultColumns();
    table.Rebuild();
    // The charge ratio is column 6, counted from 0, among those of a material.
    EXPECT_EQ(table[first->firstColumn + 6].state, ColumnState::DoesNotApply);
    EXPECT_EQ(table[last->firstColumn + 6].state, ColumnState::Applies);
}

TEST_F(Line, MomentumAcceptance)
{
    EXPECT_EQ(CalcMomentumAcceptance(), 100);
    auto* dipole = static_cast<BLOCK_Optic*>(CreateBlock(BlockKind::Dipole));
    dipole->SetDispersion(20, 0);
    // With the dipole's own slits off in both planes, the slits of the drift alone decide.
    dipole->planes[0].slits.SetUsed(false);
    dipole->planes[1].slits.SetUsed(false);
    BLOCK* slits = CreateBlock(BlockKind::Drift);
    slits->planes[0].slits.SetSlits(-30, 30, false);
    slits->planes[0].slits.Enable();
    RecalculateOptics();
    EXPECT_NEAR(CalcMomentumAcceptance(), 3, 1e-12);    // 60 mm by 20 mm/%
    dipole->matrix(1, 5) = 10;
    slits->planes[0].useAngularAcceptance = true;
    // The limit holds to either side, so the full width is 10 mrad; the position slits go off so
    // that only the angle cuts.
    slits->planes[0].angularAcceptance_mrad = 5;
    slits->planes[0].slits.SetUsed(false);
    RecalculateOptics();
    EXPECT_NEAR(CalcMomentumAcceptance(), 1, 1e-12);    // 10 mrad by 10 mrad/%
}

// The ray gets through the matrix, which shows 100 percent, and ends at the slits, which show 0.
// CountLoss is called twice, yet no count exceeds 1.
TEST(LossCounters, OneRayLostAtTheSlits)
{
    LossCounters c;
    EXPECT_EQ(c.CountLoss(LossCounters::Slits), -2);
    c.CountPassage();
    EXPECT_EQ(c.CountLoss(LossCounters::Slits), 1);
    const int arrived[] = {1, 0, 1, 1, 1, 0, 0, 0, 0, 0};
    for (int i = 0; i < 10; ++i) EXPECT_EQ(c.GetArrived(i), arrived[i]) << i;
    EXPECT_EQ(c.GetPassPercent(LossCounters::Block), 0);
    EXPECT_EQ(c.GetPassPercent(LossCounters::Matrix), 100);
    EXPECT_EQ(c.GetPassPercent(LossCounters::Slits), 0);
}

TEST(SlitLimits, CrossingAndClamping)
{
    struct Case {
        const char* what;
        double left, right;
        CrossingRule rule;
        double expectedLeft, expectedRight;
    };
    // Fresh limits have an aperture from -50 to 50. For crossed ends 5 and -5, MoveLeft puts the
    // left end 1 below the right one, at -6, and MoveRight puts the right end 1 above the left
    // one, at 6.
    const Case cases[] = {
        {"swapped", 5, -5, CrossingRule::Swap, -5, 5},
        {"left moves", 5, -5, CrossingRule::MoveLeft, -6, -5},
        {"right moves", 5, -5, CrossingRule::MoveRight, 5, 6},
        {"as given, even beyond the aperture", 70, -5, CrossingRule::AsGiven, 70, -5},
        {"kept within the aperture", -60, 60, CrossingRule::Swap, -50, 50},
        {"beyond the aperture nothing passes", 60, 70, CrossingRule::Swap, 50, 50},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        SlitLimits s;
        // Except for AsGiven the stored pair differs from the given one, which SetSlits has to
        // report by true; for AsGiven either result will do.
        EXPECT_TRUE(s.SetSlits(c.left, c.right, false, c.rule) || c.rule == CrossingRule::AsGiven);
        EXPECT_EQ(s.GetLeft(), c.expectedLeft);
        EXPECT_EQ(s.GetRight(), c.expectedRight);
    }
}

TEST(SlitLimits, SymmetricMode)
{
    SlitLimits s;
    s.SetLeftBound(-30);
    // The bounds are -30 and 50 at this point, and the wider one is taken for both sides.
    EXPECT_TRUE(s.SetSymmetric(true));
    EXPECT_EQ(s.GetLeftBound(), -50);
    EXPECT_TRUE(s.SetLeft(7));
    EXPECT_EQ(s.GetLeft(), -7);
    EXPECT_EQ(s.GetRight(), 7);
    // The half opening cannot fall below 1, so centring at 10 puts the left end at 10 - 1 = 9; it
    // also ends the symmetric mode.
    s.SetHalfOpening(0);
    EXPECT_EQ(s.GetRight(), 1);
    s.CenterAt(10);
    EXPECT_FALSE(s.IsSymmetric());
    EXPECT_EQ(s.GetLeft(), 9);
    s.SetLeftBound(50);    // meets the other end, which gives way
    EXPECT_EQ(s.GetRightBound(), 51);
}
