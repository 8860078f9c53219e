#pragma once

#include "dialogs/optics/opticblockdlg.h"

class BLOCK_Delay;
struct EfficiensyStruct;

// Delay time and efficiencies for light, medium and heavy fragments.
class TDelayDlg : public TOpticBlockDlg {
public:
    static constexpr int TimeSection = 3100, EfficiencySection = 3200, RateSection = 3300;    // the box "Use" of each
    static constexpr int Limit = 1, Echo = 5, RegionValue = 10, RegionPlot = 20;              // + section + region
    TDelayDlg(Host host, BLOCK_Delay& block);

private:
    QWidget* SectionBox(int section, const char* title, const char* quantity, EfficiensyStruct& table,
                        const std::function<Row(int region)>& cells);
    void UpdateControls() override;

    BLOCK_Delay& delay;
};
