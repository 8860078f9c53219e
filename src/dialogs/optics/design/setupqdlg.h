#pragma once

#include "dialogs/optics/design/blocklistdlg.h"
#include "nucdata/reglage.h"

// The charge of a fragment in every tuned block. The fragment changes on OK only.
class TSetupQDlg : public TBlockListDlg {
public:
    enum { Ion = 201, SetFollowing = 203 };
    TSetupQDlg(Host host, Creglage& fragment);
    void done(int result) override;

private:
    std::vector<BLOCK*> FindBlocks() const override;
    std::vector<std::string> DescribeBlock(BLOCK& block) const override;
    void ShowSelectedBlock(BLOCK* block) override;
    void ShowPositions(const BLOCK&) override {}
    bool HasDialog(BlockKind kind) const override;

    int GetTypedCharge() const;    // 0 for one that the nucleus cannot have
    void SetCharges(bool following);
    void ShowIon();

    Creglage fragment;
    int chargeShown = 0;    // when the block was selected
};
