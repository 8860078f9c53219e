#pragma once

#include "beamline/block.h"
#include "ui/commands.h"

#include <functional>

// Which dialog edits a block. The folders of the dialogs fill the table; a kind without an entry opens nothing:
//
//     BindBlockDialog<TBrhoDlg, BLOCK_D>(BlockKind::Dipole);
using BlockDialog = std::function<bool(Host, BLOCK&)>;    // true: the user confirmed
BlockDialog& BlockDialogOf(BlockKind kind);

template <class Editor, class Block> void BindBlockDialog(BlockKind kind)
{
    BlockDialogOf(kind) = [](Host host, BLOCK& block) { return Editor(host, static_cast<Block&>(block)).exec() != 0; };
}

// Opens the dialog of a block; target and stripper have commands of the main window. After a confirmation optics and
// rates follow and all views are drawn again.
bool EditBlock(Host host, BLOCK& block);
bool EditSlits(Host host, BLOCK& block);    // the same for "Acceptances & Slits"

// Set by the dialogs of target and stripper when the user has confirmed a material.
bool& MaterialDialogAccepted();

// Icon of a kind of block for Icon(); a drift has one for each of its uses.
const char* BlockIcon(const BLOCK& block);
const char* BlockIcon(BlockKind kind);
