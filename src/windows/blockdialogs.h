#pragma once

#include "beamline/block.h"
#include "ui/commands.h"

#include <functional>

// Which dialog edits a block. The folders of the dialogs fill the table; a kind without an entry opens nothing:
//
//     BlockDialogOf(BlockKind::Dipole) = [](Host host, BLOCK& block) {
//         return TBrhoDlg(host, static_cast<BLOCK_D&>(block)).exec() == QDialog::Accepted;
//     };
using BlockDialog = std::function<bool(Host, BLOCK&)>;    // true: the user confirmed
BlockDialog& BlockDialogOf(BlockKind kind);

// Opens the dialog of a block; target and stripper have commands of the main window. After a confirmation optics and
// rates follow and all views are drawn again.
bool EditBlock(Host host, BLOCK& block);
bool EditSlits(Host host, BLOCK& block);    // the same for "Acceptances & Slits"

// Set by the dialogs of target and stripper when the user has confirmed a material.
bool& MaterialDialogAccepted();

// Icon of a kind of block for Icon(); a drift has one for each of its uses.
const char* BlockIcon(const BLOCK& block);
const char* BlockIcon(BlockKind kind);
