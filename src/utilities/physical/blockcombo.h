#pragma once

#include <string>
#include <vector>

class BLOCK;
class Dialog;

// A combo box of blocks in a window that outlives them: it keeps their labels, and the choice as long as its block is there.
class BlockCombo {
public:
    BlockCombo(Dialog& dialog, int id, std::string before = {}) : dialog(dialog), id(id), before(std::move(before)) {}

    void Follow(const std::vector<BLOCK*>& blocks);    // fills the box anew when they are others than it shows
    void Choose(const std::string& label);             // the first one when there is no such block
    BLOCK* Find() const;                               // null without a choice

private:
    std::string GetChosenLabel() const;

    Dialog& dialog;
    const int id;
    const std::string before;    // each name
    std::vector<std::string> labels, lines;
    std::vector<unsigned> identities;
};
