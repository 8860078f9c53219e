#pragma once

#include "dialogs/optics/magnets/brhodlg.h"

class BLOCK_GFS;

// Gas-filled separator: a dipole, its gas, and the charge for which it is tuned.
class TGNSDlg : public TBrhoDlg {
public:
    enum {
        BySettingCharge = 17470, ByMeanCharge = 17471, MeanCharge = 17472, SettingBrho = 17473, MeanBrho = 17474,
        Exchange = 17475, CalculateDensity = 17476, Density = 17477, GasYes = 17481, GasNo = 17482, Pressure = 17492,
        ChooseGas = 17493, GasThickness = 17496, AutomaticLength = 17497, GasLength = 17498, GasSystem = 19011
    };
    TGNSDlg(Host host, BLOCK_GFS& block);

private:
    QWidget* GasBox();
    QWidget* ChargeBox();
    void UpdateControls() override;
    void CmChooseGas();
    void CmCalculateDensity();

    BLOCK_GFS& separator;
    double temperature_K = 293.15;    // of the density calculator
};
