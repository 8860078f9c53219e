#pragma once

#include "dialogs/optics/design/blocklistdlg.h"

// The user assembles the line: he inserts, moves, deletes, names and switches its blocks, and opens their dialogs.
class TSpectrometerDlg : public TBlockListDlg {
public:
    enum {
        Before = 102, After = 103, TotalLength = 108, Enabled = 112, Insert = 120,    // + kind
        Up = 140, Down = 141, Delete = 143, SequenceNumber = 330, BlockCount = 331
    };
    explicit TSpectrometerDlg(Host host);

private:
    QLayout* InsertButtons(std::initializer_list<BlockKind> kinds);
    QWidget* InsertBox();

    std::vector<BLOCK*> FindBlocks() const override;
    std::vector<std::string> DescribeBlock(BLOCK& block) const override;
    void ShowSelectedBlock(BLOCK* block) override;
    void ShowPositions(const BLOCK& block) override;

    bool IsFree(int row);    // false after a message: target and stripper stay where they are
    void InsertBlock(BlockKind kind);
    void DeleteSelectedBlock();
    void MoveSelectedBlock(int step);
};
