#include "dialogs/materials/blocks/defectdlg.h"

#include "beamline/blocks/block_compound.h"
#include "plots/dialogs/channelcalibrationdlg.h"

#include <QtWidgets>

TDefectDlg::TDefectDlg(Host host, Ctarget& layer) : LayerDialog(host, "Thickness defect", layer)
{
    RestoreOnCancel(layer);
    Arrange({{DefectGroup("Thickness defect", "%.4f")}});
}

TCalibrThickDlg::TCalibrThickDlg(Host host, BLOCK_M& block) : LayerDialog(host, "Calibration", block.material)
{
    Ctarget& layer = block.material;
    RestoreOnCancel(layer);
    const auto energy = [&](int mode) {
        return Resolution(PercentResolution + mode, "0-9.", layer.GetEntry(mode),
                          [&layer, mode](double value) { layer.SetEntry(mode, value); });
    };
    const auto other = [&](int id, double value, void (Ctarget::*set)(double)) {
        return Resolution(id, Real, value, std::bind_front(set, &layer));
    };
    auto* eitherUnit = new QHBoxLayout;
    for (int mode : {0, 1}) eitherUnit->addWidget(energy(mode));
    Arrange({{Group("Detector",
                    {{Gap(), "Calibration", "Resolution (sigma)"},
                     {"Energy loss", CalibrationButton(Calibrate, "dE", block.calibrEnergy, "Energy loss"), eitherUnit,
                      Beside({Radio(EnergyInPercent, "%"), Radio(EnergyInMeV, "MeV")})},
                     {"Time of flight", CalibrationButton(Calibrate + 1, "TOF", block.calibrTime, "Time of flight"),
                      other(TimeResolution, layer.GetResolutionCoef0(), &Ctarget::SetResolutionCoef0), "ns"},
                     {"Horizontal", CalibrationButton(Calibrate + 2, "X", block.calibrX, "X (horizontal space)"),
                      other(XResolution, layer.GetResolutionCoef1(), &Ctarget::SetResolutionCoef1), "mm"},
                     {"Vertical", CalibrationButton(Calibrate + 3, "Y", block.calibrY, "Y (vertical space)"),
                      other(YResolution, layer.GetResolutionCoef2(), &Ctarget::SetResolutionCoef2), "mm"}})},
             {DefectGroup("Thickness defect", "%.3f")}});
    Check(EnergyInPercent + layer.GetResolutionMode());
    ShowEnergyMode();
    for (int id : {EnergyInPercent, EnergyInMeV}) On(id, &TCalibrThickDlg::ShowEnergyMode);
    Store([this, &layer] { layer.SetResolutionMode(IsChecked(EnergyInMeV)); });
}

QWidget* TCalibrThickDlg::Resolution(int id, const char* characters, double value, std::function<void(double)> store)
{
    QWidget* cell = Edit(id, characters, 12);
    SetNumber(id, "%.3f", value);
    Store([=, this, shown = Text(id)] {
        if (Text(id) != shown && !Text(id).empty()) store(Number(id));
    });
    return cell;
}

QWidget* TCalibrThickDlg::CalibrationButton(int id, const char* text, Calibration& calibration, const char* name)
{
    QWidget* button = Button(id, text, "calibration");
    On(id,
       [=, this, &calibration] { calibrated |= TChannelCalibrationDlg(Here(), calibration, name).exec() == Accepted; });
    return button;
}

void TCalibrThickDlg::ShowEnergyMode()
{
    const bool inMeV = IsChecked(EnergyInMeV);
    Show(inMeV ? PercentResolution : MeVResolution, false);
    Show(inMeV ? MeVResolution : PercentResolution);
}
