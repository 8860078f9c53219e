/*
 * Edits the charges on a private copy of the fragment, which is written back to the caller's when
 * the dialog stores its result. A tuned block finds its charge through the number of its charge
 * section, so the rows are views of that one copy. A possible charge goes into the copy as soon as
 * it is typed, and the rows and the ion's name are then shown anew.
 */
#include "dialogs/optics/design/setupqdlg.h"

#include "beamline/blocks/block_optic.h"
#include "platform/options.h"
#include "ui/windowtools.h"

#include <QtWidgets>

// The cast needs an optical block, so this is meant for tuned blocks; the charge controls are
// hidden for the others.
static int SectionOf(const BLOCK& block) { return static_cast<const BLOCK_Optic&>(block).GetChargeSection(); }

TSetupQDlg::TSetupQDlg(Host host, Creglage& caller)
    : TBlockListDlg(host, "Charge states of the selected nucleus",
                    {{"Block", 90, false}, {"Given Name", 100, false}, {"Z-Q", 40, true}, {"Q", 50, true}}),
      fragment(caller)
{
    auto* all = new QVBoxLayout;
    Label(Ion)->setWordWrap(true);
    all->addWidget(Control(Ion));
    all->addWidget(BlockTable(12), 1);
    all->addWidget(Group("Selected block", {{"Block name =", Edit(Name, Anything, 100)},
                                            {Label(ChargeLabel, "Charge (Q) ="), Edit(Charge, Digits, 3)},
                                            {Button(SetFollowing, "Set the same charge for following blocks")}}));
    ArrangeList(all, QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help);
    for (int id : {int(ChargeLabel), int(Charge), int(SetFollowing)}) KeepPlaceWhenHidden(Control(id));
    SetReadOnly(Name);
    SetReadOnly(Charge, !Options().chargeStatesOn);
    Enable(SetFollowing, Options().chargeStatesOn);

    On(Charge, [this] { SetCharges(false); });
    On(SetFollowing, [this] { SetCharges(true); });
    On(Help, [this] { user.OpenPage(ManualPage("6_1/kova++_6.pdf#page=28")); });
    Require([this] { return Control(Charge)->isHidden() || GetTypedCharge() > 0; });
    Store([this, &caller] { caller = fragment; });

    const std::vector<BLOCK*> rows = FindBlocks();
    // Without a tuned block the search ends behind the last row, and the remainder leads back to
    // row 0: 5 rows give 5 % 5 = 0. It needs at least one row.
    FillBlockList(int(std::ranges::find_if(rows, &BLOCK::IsTuned) - rows.begin()) % int(rows.size()));
}

void TSetupQDlg::done(int result)
{
    // Raised for Cancel too, and before the base class takes over.
    refreshPending = true;
    TBlockListDlg::done(result);
}

std::vector<BLOCK*> TSetupQDlg::FindBlocks() const
{
    std::vector<BLOCK*> used;
    for (BLOCK* b = Blocks().First(); b; b = b->GetNextEnabled()) used.push_back(b);
    return used;
}

std::vector<std::string> TSetupQDlg::DescribeBlock(BLOCK& block) const
{
    if (!block.IsTuned()) return {block.GetKindName(), block.GetName(), " ", " "};
    const int charge = fragment.GetCharge(SectionOf(block));
    return {block.GetKindName(), block.GetName(), std::to_string(fragment.GetZ() - charge), std::to_string(charge)};
}

bool TSetupQDlg::HasDialog(BlockKind kind) const
{
    using enum BlockKind;
    // Relies on the order of the enumeration: a kind added behind CompDip gets no dialog here.
    return kind <= CompDip && kind != FaradayCup && kind != Rotate && kind != Shift;
}

void TSetupQDlg::ShowIon() { SetText(Ion, "Selected ion : " + fragment.GetName(4)); }

void TSetupQDlg::ShowSelectedBlock(BLOCK* block)
{
    const bool tuned = block && block->IsTuned();
    ShowIon();
    SetText(Name, block ? block->GetName() : "");
    for (int id : {int(ChargeLabel), int(Charge), int(SetFollowing)}) Show(id, tuned);
    if (!tuned) return;
    // Kept as the value SetCharges falls back to while an impossible charge stands in the cell.
    chargeShown = fragment.GetCharge(SectionOf(*block));
    SetText(Charge, std::to_string(chargeShown));
}

int TSetupQDlg::GetTypedCharge() const { return Number(Charge) <= fragment.GetZ() ? int(Number(Charge)) : 0; }

// On the way to 17 for sulfur lies 1, which must not stay: an impossible charge brings back the one first shown.
void TSetupQDlg::SetCharges(bool following)
{
    // With 4 charge states and section 1 selected, following sets sections 1, 2 and 3. An
    // impossible charge resets the selected section alone.
    const int first = SectionOf(*GetSelected()), last = following ? fragment.GetNumChargeStates() - 1 : first;
    if (GetTypedCharge() == 0) fragment.SetCharge(first, chargeShown);
    else for (int section = first; section <= last; ++section) fragment.SetCharge(section, GetTypedCharge());
    ShowRows();
    ShowIon();
}
