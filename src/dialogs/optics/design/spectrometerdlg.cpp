/*
 * Builds the beam line by creating, deleting, swapping and switching blocks, and shows them in one
 * list. The row of a block is its position in the line, and the first two rows stay fixed; IsFree
 * guards them on insert, delete and move. A change runs in a set order: first the line itself,
 * then FollowChange, then FillBlockList with the row to select, so that the list is built from the
 * changed line. Insert and delete also call for a refresh of the program at once.
 */
#include "dialogs/optics/design/spectrometerdlg.h"

#include "beamline/blocks/block_optic.h"
#include "montecarlo/gates.h"
#include "platform/text.h"
#include "windows/blockdialogs.h"

#include <QtWidgets>

// Rows 0 and 1 hold the target and the stripper.
static constexpr int FirstFreeRow = 2;

TSpectrometerDlg::TSpectrometerDlg(Host host)
    : TBlockListDlg(host, "Spectrometer design",
                    {{"Block", 90, false}, {"Given Name", 100, false}, {"Z-Q", 40, true}, {"Length,m", 60, true},
                     {"Enable", 50, true}})
{
    QList<Row> details = {{"Block type", Label(KindName), CheckBox(Enabled, "Enable")}};
    details << BlockRows("Let call automatically", "%.4f");
    details.back() << Gap();
    details << Row{"Sequence number", Label(SequenceNumber)};
    Control(KindName)->setMinimumWidth(fontMetrics().horizontalAdvance("Delay (efficiency) block  "));

    auto* tools = new QHBoxLayout;
    tools->addWidget(Group("Move element", {{Button(Up, "▲ Up"), Button(Down, "▼ Down")}}));
    tools->addWidget(Group("Block", {{Beside({Button(EditButton, "Edit", "settings"),
                                              Button(Delete, "Delete", "erase")})}}), 1);
    auto* left = new QVBoxLayout;
    left->addWidget(BlockTable(10), 1);
    left->addLayout(tools);
    left->addWidget(Group("Selected block", details));

    auto* right = new QVBoxLayout;
    right->addWidget(Group("Insert Mode", {{Radio(Before, "before"), Radio(After, "after")}}));
    right->addWidget(InsertBox(), 1);
    right->addWidget(Group("Total", {{"Number of Blocks", Label(BlockCount), "     Length  [m]", Label(TotalLength)}}));

    auto* both = new QHBoxLayout;
    both->setSpacing(10);
    both->addLayout(left, 1);
    both->addLayout(right);
    ArrangeList(both, QDialogButtonBox::Ok | QDialogButtonBox::Help);

    Check(Before);
    On(Up, [this] { MoveSelectedBlock(-1); });
    On(Down, [this] { MoveSelectedBlock(+1); });
    On(EditButton, [this] { EditSelectedBlock(); });
    On(Delete, &TSpectrometerDlg::DeleteSelectedBlock);
    On(Enabled, [this] {
        GetSelected()->SetEnabled(IsChecked(Enabled));
        FollowChange();
        FillBlockList(Chosen(List));
    });
    On(Help, [this] { user.OpenPage(ManualPage("6_1/kova++_6.htm#_Toc26162442")); });
    FillBlockList(CountBlocks() > FirstFreeRow ? FirstFreeRow : 0);
}

QLayout* TSpectrometerDlg::InsertButtons(std::initializer_list<BlockKind> kinds)
{
    auto* grid = new QGridLayout;
    grid->setSpacing(4);
    const int width = fontMetrics().horizontalAdvance("Delay (efficiency) block") + 2 * fontMetrics().height();
    int place = 0;
    for (BlockKind kind : kinds) {
        const int id = Insert + int(kind);
        grid->addWidget(Button(id, BlockKinds[int(kind)].longName, BlockIcon(kind)), place / 2, place % 2);
        grid->setColumnStretch(place++ % 2, 1);
        Control(id)->setMinimumWidth(width);
        // Kinds up to Stripper in the enumeration are shown but cannot be inserted.
        Enable(id, kind > BlockKind::Stripper);
        On(id, [=, this] { InsertBlock(kind); });
    }
    return grid;
}

QWidget* TSpectrometerDlg::InsertBox()
{
    using enum BlockKind;
    return Group("Insert block",
                 {{Group("Materials", {{InsertButtons({Wedge, Material, FaradayCup, Target, Stripper})}})},
                  {Group("Optical", {{"dispersive"},
                                     {InsertButtons({Dipole, Wien, ElecDip, GasFS, CompDip})},
                                     {"dispersive RF-based"},
                                     {InsertButtons({RFsepar, RFbuncher})},
                                     {"non-dispersive"},
                                     {InsertButtons({Drift, Rotate, Shift, Solenoid})},
                                     {"special (no beam dinamics changes)"},
                                     {InsertButtons({Delay, Fit})}})}});
}

// ---------------------------------------------------------------- what is shown

std::vector<BLOCK*> TSpectrometerDlg::FindBlocks() const
{
    std::vector<BLOCK*> all;
    // Takes disabled blocks as well, or they could not be switched on again here, and the row
    // would no longer be the position in the line.
    for (BLOCK* b = Blocks().First(); b; b = b->GetNext()) all.push_back(b);
    return all;
}

std::vector<std::string> TSpectrometerDlg::DescribeBlock(BLOCK& block) const
{
    return {GetRowLabel(block), block.GetName(),
            block.IsTuned() ? std::to_string(static_cast<BLOCK_Optic&>(block).GetZmQ()) : " ",
            block.IsOptical() ? NumberText("%.3f", block.GetLength()) : " ", block.IsEnabled() ? "+" : "NO"};
}

void TSpectrometerDlg::ShowSelectedBlock(BLOCK* block)
{
    ShowBlockRows(block);
    if (!block) return;
    Check(Enabled, block->IsEnabled());
    // The box still shows the state of target and stripper, but they cannot be switched.
    Enable(Enabled, Chosen(List) >= FirstFreeRow);
    SetText(SequenceNumber, std::to_string(Chosen(List) + 1));
    SetText(BlockCount, std::to_string(CountBlocks()));
}

void TSpectrometerDlg::ShowPositions(const BLOCK& block)
{
    SetNumber(ExitPosition, "%.3f", block.GetExitPosition());
    SetNumber(TotalLength, "%.3f", Blocks().Last()->GetExitPosition());
}

// ---------------------------------------------------------------- changes of the line

bool TSpectrometerDlg::IsFree(int row)
{
    // The question has a side effect: a refusal shows the message. InsertBlock and
    // MoveSelectedBlock therefore test for a missing selection first.
    if (row >= FirstFreeRow) return true;
    user.Show(Box::Note,
              "You can not delete or move\nthe Target or Stripper blocks,\nand insert a new block before\nthem too !",
              "O-oops!");
    return false;
}

void TSpectrometerDlg::InsertBlock(BlockKind kind)
{
    BLOCK* selected = GetSelected();
    // The row that the new block will have. With the stripper selected in row 1, "after" gives 2
    // and passes, while "before" gives 1 and is refused.
    const int row = Chosen(List) + IsChecked(After);
    if (!selected || !IsFree(row)) return;
    // CreateBlock gets the block that shall precede the new one. In the mode "before" the selected
    // row is at least 2 here, so a previous block exists.
    CreateBlock(kind, {}, IsChecked(After) ? selected : selected->GetPrev());
    FollowChange();
    FillBlockList(row);
    RefreshProgram();
}

void TSpectrometerDlg::DeleteSelectedBlock()
{
    const int row = Chosen(List);
    const char* const question = "Do You really want to delete\nthe selected block?";
    if (!IsFree(row) || user.Show(Box::YesNoCancel, question, "KOVA - Attention") != Answer::Yes) return;
    DeleteBlock(GetSelected());
    ReleaseGatesOfDeletedBlocks();
    FollowChange();
    // Selects the block before the deleted one. As row is at least 2, this is at least 1 and stays
    // valid when the last block goes.
    FillBlockList(row - 1);
    commands.Run(RedrawViews);    // the panes let go of the block before a message of the refresh has them painted
    RefreshProgram();
}

void TSpectrometerDlg::MoveSelectedBlock(int step)
{
    BLOCK* block = GetSelected();
    const int row = Chosen(List);
    // Both rows touched by the swap must be free, so the upper one is tested. The block in row 2
    // moved up gives 1 and is refused, as is the stripper moved down.
    if (!block || !IsFree(std::min(row, row + step))) return;
    BLOCK* neighbour = step < 0 ? block->GetPrev() : block->GetNext();
    if (!neighbour) return;
    SwapBlocks(block, neighbour);
    FollowChange();
    // The selection goes along with the block, so that repeated clicks move the same one on.
    FillBlockList(row + step);
}
