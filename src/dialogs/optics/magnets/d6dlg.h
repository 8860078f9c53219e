#pragma once

#include "beamline/scans/inclinationscan.h"
#include "dialogs/optics/magnets/brhodlg.h"

class BLOCK_D6;

// Compensating dipole: the geometry of its platform, and the inclination that cancels an element of the map downstream.
class TD6Dlg : public TBrhoDlg {
public:
    enum {
        L1 = 34002, L2 = 34003, Rectangular = 34011, Circular = 34012, Inclination = 34020, MinAngle = 34021,
        MaxAngle = 34022, MatchBlock = 34026, ScanResult = 34027, FindMinimum = 34028, FirstElement = 34035,
        Reminder = 34043, FirstParameter = 34050
    };
    TD6Dlg(Host host, BLOCK_D6& block);

private:
    QWidget* GeometryBox();
    QWidget* CompensationBox();
    void UpdateControls() override;
    bool MayAccept() override;
    bool CmOpticalMatrix() override;
    bool CmMatrixCalculations() override;
    void CmScanInclination();
    void FollowGeometry();
    void StoreRange();

    BLOCK_D6& magnet;
    double range_deg[2];    // as typed, in any order
    std::optional<InclinationScan> scan;
    bool matrixStale = false;
};
