#pragma once

#include "beamline/blocks/block_delay.h"
#include "windows/choosers/datafiledlg.h"

// Chooses the ".eff" file of one mass region of a delay block.
class TDelayFileDlg : public DataFileDialog {
public:
    enum { RateScale = 17498, EfficiencyScale = 17499 };
    TDelayFileDlg(Host host, EfficiensyRegion& region);

private:
    void Take(const std::string& chosen) override;
    void ShowFacts() override;

    EfficiensyRegionFile file;
};
