#pragma once

#include "beamline/blocks/block_wedge.h"
#include "dialogs/materials/blocks/matdlg.h"

// A degrader: its matter, its profile, and what it does at the edges of the slits around it.
class TWedgeDlg : public TThicknessBlockDlg {
public:
    enum {
        Profile = 3642,    // + WedgeProfile
        WedgeAngle = 3648, CalculateWedgeAngle = 9580, CurvedProfileDialog = 9583, CustomShapeDialog = 9585,
        ProfileFile = 9582, CustomFile = 9584, CalculateThickness = 13638,
        LeftSlit = 18724, RightSlit = 18725, RightThickness = 18726, LeftThickness = 18727, EdgeUnit = 8223,
        NoProfileWarning = 8224, EdgeWarning = 18723, EnergyWarning = 8221, WideSlitWarning = 8225
    };
    TWedgeDlg(Host host, BLOCK_Wedge& wedge);
    void accept() override;

private:
    QWidget* ProfileBox();
    QWidget* EdgeBox();
    QWidget* Warning(int id, const char* text);
    template <class Degrader> void OnDesign(int button);

    void UpdateDerivedValues() override;
    void ShowSlitEdges();
    void ShowSlope();
    void CmCalculateThickness();

    BLOCK_Wedge& wedge;
    BLOCK_Wedge_Dlg data;
    bool edgesValid = true, energyValid = true, slitInsideProfile = true;
};
