#include "dialogs/optics/drifts/multipoledlg.h"

#include "beamline/blocks/block_drift.h"
#include "dialogs/optics/drifts/quadcalibr.h"
#include "platform/text.h"

#include <QtWidgets>

const TQuadrupoleDlg::Wording TMultipoleDlg::words = {
    .title = "Multipole: ",
    .unit = "Tm",
    .fixedLabel = "Multipole fixed Brho-value\ncorresponding to the setting fragment\n(it will be used for scaling)",
    .presentLabel = "Current (Real) Brho-value\nfor the setting fragment",
    .rescale = "Recalculate B(field) for the fragment current Brho",
    .changeTitle = "if Brho-value has been changed then",
    .keepMatrix = "recalculate automatically B (fields),\nkeep the matix  [Recomended]",
    .keepField = "recalculate automatically the matrix,\nkeep  B (fields)",
    .lengthMode = "L_eff (effective length) \n mode:  <%s>",
    .modeNames = {"Keep", "Manual", "Calc", "File"}};

TMultipoleDlg::TMultipoleDlg(Host host, BLOCK_Drift& block)
    : TQuadrupoleDlg(host, block, words, block.matchingBrho_Tm, block.GetBrho())
{
    const auto fitRow = [this](const char* name, int first, FieldFitSettings& fit) {
        return Row{name} + FitRow(first, fit, "Use in Fitting process", "Use Bounds constraints") + Row{"kG"};
    };
    ArrangeWith(Group("Fields", {{Gap(), "QUADrupole", "SEXTupole"},
                                 {"B (field at pole tip) ", ElementCell(Field, "0-9.+-", block.quadField_kG),
                                  ElementCell(SextField, "0-9.+-", block.sextField_kG), "kG"},
                                 {"Radius (half-aperture) ", ElementCell(Radius, "0-9.", block.quadRadius_cm),
                                  ElementCell(SextRadius, "0-9.", block.sextRadius_cm), "cm"},
                                 {ActionButton(FieldCalibration, "B(I)  calibration", "calibration",
                                               [this] { CmFieldCalibration(); }),
                                  Label(Current)}}),
                Group("B && S field values in Fitting", {{Gap(), Gap(), Gap(), "Lower bound", "Upper bound"},
                                                         fitRow("QUADrupole", QuadFit, block.bFit),
                                                         fitRow("SEXTupole", SextFit, block.sFit)}));
    ReadCalibration();
    Start();
}

void TMultipoleDlg::ReadCalibration()
{
    calibration.Clear();
    const std::string& name = drift.GetCalibrationFileName();
    calibrationProblem = name.empty() ? "no calibration file" : calibration.Read(name, {CalibrationTable::FieldRead});
    Control(Current)->setToolTip(QString::fromStdString(calibrationProblem));
}

void TMultipoleDlg::UpdateControls()
{
    TQuadrupoleDlg::UpdateControls();
    const double current_A =
        calibration.LookupSigned(CalibrationTable::FieldRead, CalibrationTable::Current, drift.quadField_kG);
    SetText(Current, calibration.IsEmpty() ? FirstLine(calibrationProblem) : Format("%+.2f A", current_A));
}

void TMultipoleDlg::CalculateMatrix()
{
    drift.UpdateMultipoleMatrix();
    matrixChanged = true;
}

void TMultipoleDlg::ScaleFields(double factor)
{
    drift.quadField_kG *= factor;
    drift.sextField_kG *= factor;
}

void TMultipoleDlg::CmFieldCalibration()
{
    const std::string file = drift.GetCalibrationFileName();
    double field_kG = drift.quadField_kG;
    if (TQuadCalibr(Here(), drift, field_kG).exec() && field_kG != drift.quadField_kG) EnterValue(Field, field_kG);
    if (drift.GetCalibrationFileName() != file) snapshot.KeepCalibration();
    ReadCalibration();
}
