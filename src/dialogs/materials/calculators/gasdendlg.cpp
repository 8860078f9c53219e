#include "dialogs/materials/calculators/gasdendlg.h"

#include "nucdata/compound.h"
#include "platform/novalue.h"

#include <QtWidgets>

static constexpr double Atmosphere_Torr = 760, Coldest_K = 0.1;

TGasDenDlg::TGasDenDlg(Host host, const Compound& material, double& temperature, double& pressure, double& density_gcm3,
                       double& densityAt760_gcm3)
    : Dialog(host, "Gas density"), material(material), temperature_K(temperature),
      pressure_Torr(HasValue(pressure) ? pressure : Atmosphere_Torr)
{
    const char* const unit = "mg/cm3 = kg/m3 = g/L";
    Arrange({{"Formula", Label(Formula, material.BuildFormula().c_str())},
             {"Temperature (K)", Edit(Temperature, Positive), Gap()},
             {"Pressure (Torr)", Edit(Pressure, "0-9.eE -"), Button(UnitsConverter, "Units converter", "units")},
             {"Density", Label(Density), unit},
             {"at 760 Torr", Label(DensityAt760), unit},
             {"The formula is that of one molecule, or of\na mixture of common gases: Ar 9, C 1, H 4"}});
    SetText(Ok, "Fix");
    SetNumber(Temperature, "%.3f", temperature_K);
    SetNumber(Pressure, "%.5g", pressure_Torr);
    SetReadOnly(Pressure, !HasValue(pressure));
    pressure = pressure_Torr;
    On(Temperature, [this] { temperature_K = Number(Temperature), Compute(); });
    On(Pressure, [this] { pressure_Torr = Number(Pressure), Compute(); });
    On(UnitsConverter, [this] { commands.Run(21479); });
    Compute();

    Require([this] { return pressure_Torr > 0; });
    Store([&, this] {
        density_gcm3 = GetDensityAt(pressure_Torr);
        densityAt760_gcm3 = GetDensityAt(Atmosphere_Torr);
        temperature = std::max(temperature_K, Coldest_K);
        pressure = pressure_Torr;
    });
}

double TGasDenDlg::GetDensityAt(double pressure) const
{
    return material.CalcGasDensity(std::max(temperature_K, Coldest_K), pressure);
}

void TGasDenDlg::Compute()
{
    SetNumber(Density, "%.3g", 1000 * GetDensityAt(pressure_Torr));
    SetNumber(DensityAt760, "%.3g", 1000 * GetDensityAt(Atmosphere_Torr));
}
