#include "utilities/physical/blockcombo.h"

#include "beamline/block.h"
#include "ui/dialog.h"

void BlockCombo::Follow(const std::vector<BLOCK*>& blocks)
{
    std::vector<std::string> newLabels, newLines;
    for (const BLOCK* block : blocks) {
        newLabels.push_back(block->GetShortLabel());
        newLines.push_back(before + block->GetName());
    }
    if (newLabels == labels && newLines == lines && std::ranges::equal(blocks, identities)) return;
    // The chosen block may have a new label now, or be another one of the same label in a new document.
    const std::string chosen = GetChosenLabel();
    const auto same = std::ranges::find(blocks, chosen.empty() ? nullptr : identities.at(dialog.Chosen(id)));
    labels = std::move(newLabels);
    identities.assign(blocks.begin(), blocks.end());
    dialog.SetLines(id, lines = std::move(newLines));
    Choose(same == blocks.end() ? chosen : (*same)->GetShortLabel());
}

void BlockCombo::Choose(const std::string& label)
{
    const auto found = std::ranges::find(labels, label);
    dialog.Choose(id, found == labels.end() ? 0 : static_cast<int>(found - labels.begin()));
}

std::string BlockCombo::GetChosenLabel() const { return dialog.Chosen(id) < 0 ? "" : labels.at(dialog.Chosen(id)); }

BLOCK* BlockCombo::Find() const { return dialog.Chosen(id) < 0 ? nullptr : FindBlockByLabel(GetChosenLabel()); }
