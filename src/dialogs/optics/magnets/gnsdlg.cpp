/*
 * Edits a gas-filled separator and shows the rigidity of the setting fragment behind the gas, for
 * the setting charge and for the mean charge. UpdateControls does the work in a fixed order: it
 * settles which charge may be used, updates the gas, then derives the energy after the gas, the
 * mean charge at that energy and both rigidities. The gas and density dialogs work on local
 * values, which reach the separator only when they are accepted.
 */
#include "dialogs/optics/magnets/gnsdlg.h"

#include "beamline/blocks/block_gfs.h"
#include "dialogs/materials/calculators/gasdendlg.h"
#include "dialogs/materials/thicknessdlg.h"
#include "nucdata/kinematics.h"
#include "nucdata/reglage.h"
#include "platform/options.h"

#include <QtWidgets>

TGNSDlg::TGNSDlg(Host host, BLOCK_GFS& block) : TBrhoDlg(host, block, 0), separator(block)
{
    Arrange({{Rows({{FieldBox()}, {BendBox()}, {Rows(CommonRows())}}), Rows({{GasBox()}, {ChargeBox()}})}}, WithHelp);
    OnHelpPage("6_2/kova++_6_2.pdf#page=16");
    Enable(BySettingCharge, Options().chargeStatesOn);
    Start();
}

QWidget* TGNSDlg::GasBox()
{
    // Entry 0 of the choice is "Yes", so the value is inverted: 0 stands for gas present and 1 for
    // none.
    const Live empty([this] { return !separator.IsGasEnabled(); },
                     [this](double no) { separator.SetGasEnabled(no == 0); });
    const Live pressure([this] { return separator.GetPressure(); },
                        [this](double Torr) { separator.SetPressure(Torr); });
    // The separator keeps g/cm3 while the cell shows mg/cm3, hence the factor 1000 below: 0.00125
    // is shown as 1.25.
    const Live density([this] { return separator.GetDensity(); }, [this](double gcm3) { separator.SetDensity(gcm3); });
    QWidget* const system = Group(
        "Gas system",
        {{"Choose gas", ActionButton(ChooseGas, "", "material", [this] { CmChooseGas(); })},
         {"Pressure =", LiveCell(Pressure, Positive, "%.3g", pressure, IsPositive), "Torr"},
         {"Density (P=760 Torr) =", LiveCell(Density, Positive, "%.3g", density.Times(1000), IsPositive), "mg/cm3"},
         {Gap(), ActionButton(CalculateDensity, "Calculate density", "calculator", [this] { CmCalculateDensity(); })},
         {LiveBox(AutomaticLength, "Calculate length automatically (from angle && radius)", separator.lengthFromArc)},
         {"deduced gas Length =", LiveCell(GasLength, Positive, "%.3f", separator.gasLength_m), "m"},
         {"deduced gas Thickness =", Label(GasThickness), "mg/cm2"},
         {"Charge exchange coefficient =", LiveCell(Exchange, Positive, "%.3f", separator.exchangeCoefficient),
          Gap()}});
    return Group("GAS", {{InLine(LiveChoice(GasYes, {"Yes", "No"}, empty))}, {Add(GasSystem, system)}});
}

QWidget* TGNSDlg::ChargeBox()
{
    // LiveChoice returns one row per button. Only the first cell of each is taken, to set the
    // button beside its charge and rigidity.
    const QList<Row> choice = LiveChoice(BySettingCharge, {"Setting Charge state\nfor the Block (Z-Q)",
                                                           "Mean Charge of setting\nfragment after the separator"},
                                         separator.tuneOnMeanCharge);
    return Group("Charge states", {{"Calculate Brho AFTER GFS using:"},
                                   {Gap(), "Q", "Brho"},
                                   {choice[0][0], Gap(), Label(SettingBrho), "Tm"},
                                   {choice[1][0], Label(MeanCharge), Label(MeanBrho), "Tm"}});
}

void TGNSDlg::UpdateControls()
{
    TBrhoDlg::UpdateControls();
    const bool filled = separator.IsGasEnabled();
    // The user's choice survives only with gas and charge states both on. Without gas the setting
    // charge is forced, and with gas but no charge states the mean charge is.
    if (!filled || !Options().chargeStatesOn) separator.tuneOnMeanCharge = filled;
    // Rows are switched only on a change. isVisibleTo also answers properly while the dialog
    // itself is not yet on the screen.
    if (Control(GasSystem)->isVisibleTo(this) != filled) {
        Show(GasSystem, filled);
        ShowRow(ByMeanCharge, filled);
    }
    SetReadOnly(BlockCharge, !Options().chargeStatesOn || separator.tuneOnMeanCharge);
    SetReadOnly(GasLength, separator.lengthFromArc);
    // UpdateGas returns the thickness and also brings the gas up to date, so it stays ahead of the
    // energy calculation below.
    SetNumber(GasThickness, "%.3g", separator.UpdateGas());
    SetText(ChooseGas, separator.gas.GetTitle(-1));

    const Creglage& fragment = SettingFragment();
    const double energy_MeVu = separator.CalcEnergyAfterGas(fragment);
    const double mean = separator.CalcMeanCharge(fragment, energy_MeVu, true);
    // Both rigidities share one momentum and differ by the charge alone: at mean charge 16 the
    // value is 1.25 times that at charge 20.
    const auto rigidity = [&](double Q) { return BrhoFromMomentum(MomentumFromEnergy(fragment, energy_MeVu), Q); };
    SetNumber(MeanCharge, "%.2f", mean);
    // The setting charge is Z minus Z-Q: Z = 50 with Z-Q = 2 gives Q = 48.
    if (Options().chargeStatesOn || !filled)
        SetNumber(SettingBrho, "%.4f", rigidity(fragment.GetZ() - separator.GetZmQ()));
    else SetText(SettingBrho, "");    // the ions have no charge but the mean one
    SetNumber(MeanBrho, "%.4f", rigidity(mean));
}

void TGNSDlg::CmChooseGas()
{
    // The dialog gets a separate compound with the separator's current density, so a cancel
    // changes nothing.
    Compound gas = separator.gas;
    gas.SetDensity(separator.GetDensity());
    if (!TThicknessDlg(Here(), gas, "Gas to fill", TThicknessDlg::GasToFill).exec()) return;
    // The same formula and molar mass mean the same gas, and the density set in the separator is
    // kept. Another gas brings its own density.
    if (gas.BuildFormula() == separator.gas.BuildFormula() && gas.GetMolarMass() == separator.gas.GetMolarMass())
        return;
    separator.gas = gas;
    separator.SetDensity(gas.UpdateDensity());
}

void TGNSDlg::CmCalculateDensity()
{
    // Both densities are results. Only the one at 760 Torr is stored, because the separator holds
    // pressure separately and its density cell refers to 760 Torr.
    double pressure_Torr = separator.GetPressure(), density_gcm3 = 0, at760_gcm3 = 0;
    if (!TGasDenDlg(Here(), separator.gas, temperature_K, pressure_Torr, density_gcm3, at760_gcm3).exec()) return;
    separator.SetPressure(pressure_Torr);
    separator.SetDensity(at760_gcm3);
}
