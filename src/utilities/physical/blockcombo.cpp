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
    if (newLabels == labels && newLines == lines) return;
    // Labels are numbered anew when a block goes, so a name that is still there says more.
    const std::string chosen = GetChosenLabel(), line = dialog.Text(id);
    labels = std::move(newLabels);
    dialog.SetLines(id, lines = std::move(newLines));
    if (std::ranges::count(lines, line) == 1) dialog.SetText(id, line);
    else Choose(chosen);
}

void BlockCombo::Choose(const std::string& label)
{
    const auto found = std::ranges::find(labels, label);
    dialog.Choose(id, found == labels.end() ? 0 : static_cast<int>(found - labels.begin()));
}

std::string BlockCombo::GetChosenLabel() const { return dialog.Chosen(id) < 0 ? "" : labels.at(dialog.Chosen(id)); }

BLOCK* BlockCombo::Find() const { return dialog.Chosen(id) < 0 ? nullptr : FindBlockByLabel(GetChosenLabel()); }
