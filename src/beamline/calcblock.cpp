/*
 * Lays out the columns of the result table and decides which of them apply to the present
 * settings. InitTable creates the columns of the whole line first, then those of the blocks in
 * use, and stores in each block where its own begin. Build then changes nothing but column states
 * and the rotation stored in the blocks, finding a column as firstColumn plus a fixed offset. It
 * walks the line once, carrying along the rotation, whether a cup was passed and whether the
 * charge state is fixed.
 */
#include "beamline/calcblock.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_delay.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_gfs.h"
#include "platform/options.h"

namespace
{
struct Template {
    const char* title;
    const char* format;
    bool percent;
    ColumnState state;
};

using enum ColumnState;
// The order is a contract with Build, which addresses the columns by offset: 1 and 2 slits, 3 and
// 4 angles, 5 and 7 matter, 6 charge, 8 secondary reactions. A block with fewer columns gets the
// first ones of this list.
constexpr Template BlockColumns[9] = {
    {"Block transmission     (%)", "%.2f", true, Header},
    {"X space transmission   (%)", "%.2f", true, Applies},
    {"Y space transmission   (%)", "%.2f", true, Applies},
    {"X angular transmission (%)", "%.2f", true, Applies},
    {"Y angular transmission (%)", "%.2f", true, Applies},
    {"Unreacted in material  (%)", "%.2f", true, Applies},
    {"Q (Charge) ratio       (%)", "%.2f", true, Applies},
    {"Unstopped in material  (%)", "%.2f", true, Applies},
    {"Secondary Reactions    (coef)", "%.2f", false, Line},
};
constexpr Template DelayColumns[3] = {    // in place of the three of materials
    {"Surviver coefficient   (%)", "%.2f", true, Applies},
    {"Regular Efficiency     (%)", "%.2f", true, Applies},
    {"Efficiency from Rate   (%)", "%.2f", true, Applies},
};
// Indexed by LineColumn, so the rows must stand in the order of its values.
constexpr Template LineColumns[LineColumn::Count] = {
    {"Ion Production Rate    (pps)", "%.2e", false, Line},
    {"Total: this reaction   (pps)", "%.2e", false, Line},
    {"Reaction", "%s", false, Text},
    {"Total: All reactions   (pps)", "%.2e", false, Line},
    {"X-Section in target    (mb)", "%.2e", false, Line},
    {"X-Section in stripper  (mb)", "%.2e", false, Line},
    {"Total ion transmission (%)", "%.3f", true, Line},
    {"Energy After Target   (MeV/u)", "%.2f", false, Line},
    {"Energy deviation      (MeV/u)", "%.2f", false, Line},
};

bool HasThickLayer(const BLOCK* b)
{
    const Compound* layer = LayerOf(*b);
    return layer && layer->GetEntry3() > 0;
}

bool CountsForCharges(const BLOCK* b)
{
    return b->IsMaterialBlock() && static_cast<const BLOCK_Compound*>(b)->GetUseForChargeStates();
}
}    // namespace

CalcBlock& ResultColumns()
{
    static CalcBlock table;
    return table;
}

void CalcBlock::Clear()
{
    columns.clear();
    layout.clear();
    firstCupColumn = -1;
}

void CalcBlock::InitTable()
{
    Clear();
    layout.push_back(LineColumn::Count);
    for (int i = 0; i < LineColumn::Count; ++i) {
        const Template& t = LineColumns[i];
        columns.push_back({"", t.title, t.format, t.percent, t.state, i < LineColumn::EnergyAfterTarget});
    }
    // Blocks that are not in use keep this -1, by which Build recognises that they have no
    // columns.
    for (BLOCK* b = Blocks().First(); b; b = b->GetNext()) b->firstColumn = b->columnCount = -1;
    for (BLOCK* b = Blocks().First(); b; b = b->GetNextEnabled()) {
        if (b->IsFaradayCup() && firstCupColumn < 0) firstCupColumn = GetCount();
        b->firstColumn = GetCount();
        b->columnCount = BlockKinds[int(b->GetKind())].resultColumns;
        layout.push_back(b->columnCount);
        for (int i = 0; i < b->columnCount; ++i) {
            // A delay shares the first five columns with the other blocks and has its own three at
            // offsets 5 to 7.
            const bool delay = b->GetKind() == BlockKind::Delay && i >= 5;
            const Template& t = delay ? DelayColumns[i - 5] : BlockColumns[i];
            columns.push_back({b->GetName(), t.title, t.format, t.percent, t.state, true});
        }
    }
    Build();
}

bool CalcBlock::IsChainUnchanged()
{
    const std::vector<int> before = layout;
    InitTable();
    return before != layout;
}

void CalcBlock::Build()
{
    const OptionRecord& options = Options();
    const bool charges = options.chargeStatesOn;
    const auto setState = [this](int column, bool applies) { columns[column].state = applies ? Applies : DoesNotApply; };
    const BLOCK_Stripper& stripper = Blocks().Stripper();

    setState(LineColumn::StripperCrossSection,
             stripper.GetThickness() > 0 && options.mechanism == Mechanism::Fragmentation);
    setState(LineColumn::ThisReactionRate, charges);

    // Without charge states there is nothing to decide, so the search counts as finished from the
    // start.
    bool closed = !charges;    // the charge state was fixed by a tuned block or a cup
    double rotation_deg = 0;
    bool behindCup = false;
    for (BLOCK* b = Blocks().First(); b; b = b->GetNext()) {
        const bool inUse = b->IsEnabled() || b == Blocks().First();
        if (b->firstColumn < 0) continue;    // switched on or inserted since
        if (inUse && b->GetKind() == BlockKind::Rotate) rotation_deg += static_cast<BLOCK_Rotate*>(b)->GetAngle();
        // The angles add up along the line: after rotations by 90 and -30 degrees the blocks carry
        // 60. This stands before the test for the cup, so the sum goes on behind it.
        b->SetCumulativeRotation(rotation_deg);
        if (behindCup && inUse) continue;

        const int first = b->firstColumn;
        const bool thick = HasThickLayer(b);
        const bool slits = b->planes[0].slits.IsUsed() || b->planes[1].slits.IsUsed();
        // A material block with neither a layer nor slits does nothing to the beam. The target is
        // exempt and keeps its columns even without thickness.
        const bool empty = b->IsMaterialBlock() && b != &Blocks().Target() && !thick && !slits;
        // Here the header column is switched off too, unlike for a block that merely lacks slits
        // or matter.
        if (!b->IsEnabled() || empty || b->GetKind() == BlockKind::Fit) {
            for (int i = 0; i < b->columnCount; ++i) setState(first + i, false);
            continue;
        }
        columns[first].state = Header;
        if (b->IsFaradayCup()) {
            behindCup = true;
            continue;
        }
        for (int p = 0; p < 2; ++p) {
            setState(first + 1 + p, b->planes[p].slits.IsUsed());
            setState(first + 3 + p, b->planes[p].useAngularAcceptance);
        }
        if (b->GetKind() == BlockKind::Delay) {
            const auto* delay = static_cast<const BLOCK_Delay*>(b);
            setState(first + 5, delay->time.use);
            setState(first + 6, delay->efficiency.use);
            setState(first + 7, delay->rateEfficiency.use);
        }
        // From here on the columns of matter are meant. A delay must not get this far, as its
        // offsets 5 to 7 mean something else.
        if (!b->IsMaterialBlock() && !b->IsGasFilledSeparator()) continue;

        setState(first + 5, thick);
        setState(first + 7, thick);
        // Of several layers in a row only the last one decides on the charge.
        bool decides = charges && thick && (b->IsGasFilledSeparator() || CountsForCharges(b));
        closed |= decides && b->IsGasFilledSeparator();
        // Looks downstream for whichever comes first. Another thick layer that counts for charges
        // takes the decision away from this one; a tuned block or a cup confirms it and fixes the
        // charge. With layers A and B before a tuned block, A meets B and loses its column, while
        // B meets the tuned block and keeps it.
        if (decides && !b->IsGasFilledSeparator())
            for (const BLOCK* later = b->GetNextEnabled(); later; later = later->GetNextEnabled()) {
                // The layer of a cup is left out, so that a cup ends the search below instead of
                // taking over the decision.
                const bool changes = later->IsGasFilledSeparator() || (CountsForCharges(later) && !later->IsFaradayCup());
                if (changes && HasThickLayer(later)) {
                    decides = false;
                    break;
                }
                if (later->IsTuned() || later->IsFaradayCup()) {
                    closed = true;
                    break;
                }
            }
        setState(first + 6, decides);
        if (b->GetKind() == BlockKind::Target) setState(first + 8, options.SecondaryReactions);
    }
    // Reached with closed unset when charge states are on but no deciding layer was followed by a
    // tuned block or a cup, and no thick gas-filled separator was met. The charge ratio is then
    // shown at the stripper, or at the target if the stripper has no thickness. This has to come
    // after the loop, which may have switched that column off.
    if (closed) return;
    const BLOCK* source = stripper.GetThickness() > 0 ? static_cast<const BLOCK*>(&stripper) : &Blocks().Target();
    if (source->firstColumn >= 0) setState(source->firstColumn + 6, true);
}
