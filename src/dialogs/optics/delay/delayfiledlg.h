#pragma once

#include "beamline/blocks/block_delay.h"
#include "dialogs/optics/tablefiledlg.h"

// Chooses the ".eff" file of one mass region of a delay block.
class TDelayFileDlg : public TTableFileDlg {
public:
    enum { RateScale = 17498, EfficiencyScale = 17499 };
    TDelayFileDlg(Host host, EfficiensyRegion& region);

private:
    void Load() override;
    void ShowFacts() override;

    EfficiensyRegionFile file;
};
