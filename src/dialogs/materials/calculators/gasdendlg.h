#pragma once

#include "ui/dialog.h"

class Compound;

// The density of a material as an ideal gas. "Fix" writes all four values, Cancel none. A pressure of NoValue stands
// for 760 Torr that cannot be changed.
class TGasDenDlg : public Dialog {
public:
    enum { Formula = 18600, Temperature, Pressure, Density, DensityAt760, UnitsConverter };
    TGasDenDlg(Host host, const Compound& material, double& temperature_K, double& pressure_Torr, double& density_gcm3,
               double& densityAt760_gcm3);

private:
    double GetDensityAt(double pressure_Torr) const;    // g/cm3
    void Compute();

    const Compound& material;
    double temperature_K, pressure_Torr;
};
