#include "windows/blockdialogs.h"

#include "beamline/blocks/block_drift.h"
#include "beamline/targetnames.h"
#include "platform/options.h"
#include "windows/blockdialogs/accdlg.h"

#include <array>
#include <utility>

BlockDialog& BlockDialogOf(BlockKind kind)
{
    static std::array<BlockDialog, BlockKindCount> dialogs;
    return dialogs[int(kind)];
}

bool& MaterialDialogAccepted()
{
    static bool accepted = false;
    return accepted;
}

static std::vector<std::string> ListBlockNames()
{
    std::vector<std::string> names;
    for (const BLOCK* block = Blocks().First(); block; block = block->GetNext()) names.push_back(block->GetName());
    return names;
}

static bool RunDialog(Host host, BLOCK& block)
{
    const BlockDialog& dialog = BlockDialogOf(block.GetKind());
    // The dialog may rename its block, which wedges and menus know by its name.
    TargetNames names;
    const std::vector<std::string> before = ListBlockNames();
    const bool confirmed = dialog && dialog(host, block);
    names.Follow();
    if (ListBlockNames() != before) host.commands.Post(RefreshAll);
    return confirmed;
}

// By a command that refreshes the set-up itself.
static bool EditTargetOrStripper(Host host, BlockKind kind)
{
    MaterialDialogAccepted() = false;
    host.commands.Run(kind == BlockKind::Target ? 18843 : 18844);
    host.commands.Post(RedrawViews);
    return std::exchange(MaterialDialogAccepted(), false);
}

// Dialogs edit their block live, so the views follow a cancelled one as well.
static bool Finish(Host host, bool confirmed)
{
    if (confirmed) host.commands.Run(RefreshSetup);
    host.commands.Post(RedrawViews);
    return confirmed;
}

bool EditBlock(Host host, BLOCK& block)
{
    const BlockKind kind = block.GetKind();
    if (kind == BlockKind::Target || kind == BlockKind::Stripper) return EditTargetOrStripper(host, kind);
    return Finish(host, RunDialog(host, block));
}

bool EditSlits(Host host, BLOCK& block) { return Finish(host, TAccDlg(host, block).exec() == QDialog::Accepted); }

const char* BlockIcon(BlockKind kind)
{
    static constexpr const char* icons[BlockKindCount] = {
        "target", "stripper", "wedge", "material", "faradaycup", "dipole", "wien", "drift", "rotation",
        "shift", "electricdipole", "gasfilled", "dipole", "rf", "rf", "solenoid", "delay", "fit"};
    return icons[int(kind)];
}

const char* BlockIcon(const BLOCK& block)
{
    if (block.IsEmptyDrift()) return "slits";
    if (block.GetKind() == BlockKind::Drift && static_cast<const BLOCK_Drift&>(block).GetMode() >= DriftMode::Multipole)
        return "quadrupole";
    return BlockIcon(block.GetKind());
}
