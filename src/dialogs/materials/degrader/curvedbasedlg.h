#pragma once

#include "beamline/blocksnapshot.h"
#include "transport/degrader/wedgeangles.h"
#include "ui/dialog.h"

std::string DescribeSlitBound(bool exists, double x_mm);

// Base of the three dialogs that design a degrader for a block further down: the plane, what the line allows, and the
// scan of the wedge angle. The wedge is edited live, and Quit takes back all that was done here. Stored rates are left
// to the wedge dialog, whose Cancel takes back an OK given here.
class TCurvedBaseDlg : public Dialog {
public:
    enum {
        PlaneX = 16361, PlaneY = 16362, TargetBlock = 16374, PointCount = 16393,
        BlockName = 16365, ProfileName = 16327, Fragment = 16341, Degrader = 16370, EnergyBefore = 16371, EnergyAfter,
        LeftSlit = 16363, RightSlit = 16364, MinAngle = 16263, MaxAngle = 16264,
        ScannedAngle = 16355, FormulaAngle = 6394,    // + ProfileAim
        WedgeAngle = 16357, PlotScan = 16373, Run = 16336, SecondHelp = 6396
    };
    void done(int result) override;

protected:
    enum class Scanning { OnEveryChange, OnRequest };
    TCurvedBaseDlg(Host host, BLOCK_Wedge_Dlg& data, const char* title, Scanning scanning);

    // With a button beside each of the four angles, where given: the scanned ones first. The dialog's own rows follow.
    void ArrangeWith(const QList<Row>& own, const QList<QWidget*>& besideAngles = {},
                     const char* helpPage = "6_1/kova++_6.pdf#page=19");
    void PlaneChanged();    // also the first calculation, at the end of the constructor
    void CalcWedgeAngles();
    bool FindTarget();      // into the data; tells the user when there is none
    void ShowAngles(int firstCell, DegraderAngles angles);
    void Complain(Box box, const std::string& text);
    virtual void UpdateProfileView() = 0;

    BLOCK_Wedge_Dlg& data;
    BLOCK_Wedge& wedge;
    std::optional<WedgeAngleScan> scan;    // complete, and for the present settings
    DegraderAngles formula;                // of that scan
    bool changed = true;                   // since the profile was calculated

private:
    void FillCells();
    void SettingsChanged();
    void ForgetAngles();

    const Scanning scanning;
    std::vector<BLOCK*> blocks;    // of the list
    BlockSnapshot snapshot;
};
