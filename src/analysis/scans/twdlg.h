#pragma once

#include "nucdata/reglage.h"
#include "platform/options.h"
#include "ui/dialog.h"

// The grid of the optimisation of target and wedge, or of two wedges.
class T_TW_Dlg : public Dialog {
public:
    enum {
        Keep = 9201, FirstWedge = 9202, SecondWedge = 9203, SecondRow = 9206, CalcMinMax = 9209, Protons = 9215,
        Neutrons = 9216, FileName = 9217, Browse = 9218, Reaction = 9220, PrimaryBeam = 9221, Weight = 9231,
        MakeDefault = 10519, FirstRow = 19203,    // minimum, maximum, points
        WedgeLabel = 19210, RowLabel = 19215, WedgeProperties = 19217,    // and the next one
        CalculateAngle = 19220, ScaleAngle = 19221, TargetAndWedge = 19232, WedgeAndWedge = 19233
    };
    // With a search for charge states no block can keep its setting.
    T_TW_Dlg(Host host, const Creglage& fragment, bool chargeSearch);
    void accept() override;

private:
    struct Range {
        double &low, &high;
        int& points;
    };
    Range GetRange(int layer);    // 0 target, 1 and 2 the wedges
    void FillLists(bool chargeSearch);
    void ShowMode();
    void ShowRanges();
    void ReadRangeCell(int row, int column);
    bool CheckWedges();

    const Creglage fragment;
    TWOptimizationSettings& settings = Settings().twOptimization;
};
