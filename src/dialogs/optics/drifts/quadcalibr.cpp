#include "dialogs/optics/drifts/quadcalibr.h"

#include "beamline/blocks/block_drift.h"
#include "dialogs/optics/blockcalibrationdlg.h"

#include <QtWidgets>

TQuadCalibr::TQuadCalibr(Host host, BLOCK_Drift& block, double& field_kG)
    : Dialog(host, block.GetName() + " : quadrupole filed calibration"), block(block), edited_kG(field_kG)
{
    Arrange({{Radio(ByField, "B"), Edit(Field), Label(FieldUnit, "kG")},
             {Radio(ByCurrent, "I"), Edit(Current), Label(CurrentUnit, "A")},
             {Beside({Button(CalibrationFile, "C&alibration file", "calibration")})}});
    SetText(Ok, "Accept value && Exit");
    SetText(Cancel, "Quit");
    SetNumber(Field, "%.4f", edited_kG);
    ReadCalibration();

    for (const int id : {ByField, ByCurrent}) On(id, &TQuadCalibr::SelectRow);
    On(Field, [this] {
        edited_kG = Number(Field);
        ShowCurrent();
    });
    On(Current, [this] {
        edited_kG = calibration.LookupSigned(CalibrationTable::Current, CalibrationTable::FieldRead, Number(Current));
        SetNumber(Field, "%.5f", edited_kG);
    });
    On(CalibrationFile, [this] {
        if (TBlockCalibrationDlg(Here(), this->block).exec()) ReadCalibration();
    });
    Store([this, &field_kG] { field_kG = edited_kG; });
}

void TQuadCalibr::ReadCalibration()
{
    ReadBlockCalibration(user, block, calibration, {CalibrationTable::Current, CalibrationTable::FieldRead});
    for (const int id : {ByCurrent, CurrentUnit}) Enable(id, !calibration.IsEmpty());
    Show(Current, !calibration.IsEmpty());
    Check(ByField);
    SelectRow();
    ShowCurrent();
}

void TQuadCalibr::SelectRow()
{
    SetReadOnly(Field, !IsChecked(ByField));
    SetReadOnly(Current, IsChecked(ByField));
    Control(IsChecked(ByField) ? Field : Current)->setFocus();
}

void TQuadCalibr::ShowCurrent()
{
    SetNumber(Current, "%.3f",
              calibration.LookupSigned(CalibrationTable::FieldRead, CalibrationTable::Current, edited_kG));
}
