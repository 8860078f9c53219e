#pragma once

#include "beamline/block.h"
#include "utilities/rangeoptimiser/rangescan.h"
#include "utilities/tooldialog.h"

// "Range optimizer". The blocks that are chosen are remembered in the document.
class TRangeOptimDlg : public ToolDialog {
public:
    enum {
        Varying = 100,
        Mode = 102,
        Straggling = 104,  // + the choice
        Degrader = 110,
        Stopper,
        Wedge,
        Intensity,
        AutoTune,
        RangeGroup,
        Minimum,
        MinimumUnit,
        Maximum,
        MaximumUnit,
        Steps,
        WedgeMinimum,
        WedgeMaximum,
        WedgeSteps,
        Backward,
        BackwardUnit,
        Calculate
    };
    explicit TRangeOptimDlg(Host host);

private:
    // A list of blocks, with the label that the document keeps of the chosen one.
    struct BlockChoice {
        int id;
        std::string& label;
        std::vector<BLOCK*> blocks = {};
    };
    QComboBox* ChoiceList(BlockChoice& choice);
    BLOCK* FillList(BlockChoice& choice, BlockKind kind, const BLOCK* behind);    // returns the chosen block
    Row StepsRow(int id, const char* label, int& steps);
    QLayout* DegraderColumn();
    QLayout* ModeColumn();

    void FindBlocks();
    void ShowRange();
    void UpdateModeControls();
    void CmCalculate();

    RangeOptimSettings& settings = RememberedRangeSettings();
    BlockChoice degraders, stoppers, wedges;
    GasCellLine line;
    DegraderFigures figures;
    int straggling;
};
