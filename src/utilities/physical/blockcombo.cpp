#include "utilities/physical/blockcombo.h"

#include "beamline/block.h"
#include "ui/dialog.h"

void BlockCombo::Follow(const std::vector<BLOCK*>& blocks)
{
    std::vector<std::string> newLabels, newLines;
    std::vector<unsigned> newIdentities;
    for (const BLOCK* block : blocks) {
        newIdentities.push_back(block->GetIdentity());
        newLabels.push_back(block->GetShortLabel());
        newLines.push_back(before + block->GetName());
    }
    if (newLabels == labels && newLines == lines && newIdentities == identities) return;
    // The chosen block may have a new label now, or be another one of the same label in a new document.
    const std::string chosen = GetChosenLabel();
    const BLOCK* const same = chosen.empty() ? nullptr : FindBlock(identities.at(dialog.Chosen(id)));
    labels = std::move(newLabels);
    identities = std::move(newIdentities);
    dialog.SetLines(id, lines = std::move(newLines));
    Choose(same ? same->GetShortLabel() : chosen);
}

void BlockCombo::Choose(const std::string& label)
{
    const auto found = std::ranges::find(labels, label);
    dialog.Choose(id, found == labels.end() ? 0 : static_cast<int>(found - labels.begin()));
}

std::string BlockCombo::GetChosenLabel() const { return dialog.Chosen(id) < 0 ? "" : labels.at(dialog.Chosen(id)); }

BLOCK* BlockCombo::Find() const { return dialog.Chosen(id) < 0 ? nullptr : FindBlockByLabel(GetChosenLabel()); }
