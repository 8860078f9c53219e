#include "dialogs/optics/drifts/driftdlg.h"

#include "beamline/blocks/block_drift.h"
#include "dialogs/optics/drifts/equaddlg.h"
#include "dialogs/optics/drifts/multipoledlg.h"

#include <QtWidgets>

TDriftDlg::TDriftDlg(Host host, BLOCK_Drift& block) : TOpticBlockDlg(host, block), drift(block)
{
    const Live shown([this] { return drift.GetShowLength(); },
                     [this](double value) { drift.SetShowLength(int(value)); });
    Arrange({{KindBox()},
             {Group("Block", {{"Block length", Label(Length), "m"},
                              {"Effective length", Label(EffectiveLength), "m"},
                              {"Brho", Label(Brho), "Tm"}}),
              Group("Show in the \"Setup\" window",
                    LiveChoice(ShowLength, {"Block length", "Brho value", "B (filed) value (for multipole)",
                                            "I (current) value (for multipole)"}, shown)),
              Rows({{AcceptancesButton()}, {OpticalMatrixButton()}, {GeneralSettingsButton()}})}});
    Enable(ShowCurrent, false);
    SetNumber(Brho, "%.4f", drift.GetBrho());
    Start();
}

QWidget* TDriftDlg::KindBox()
{
    const Live kind([this] { return int(drift.GetMode()); }, [this](double mode) {
        drift.SetElementType(DriftMode(mode));
        drift.UpdateLengthFromType();
        kindChanged = true;
    });
    QList<Row> rows = LiveChoice(
        BeamLine,
        {"BEAM-LINE block. Non-dispersive optical block.\nUser can change the optical matrix values.",
         "STANDARD DRIFT block as in the Transport code. Use this mode for\n"
         "a long detector. The Optical matrix is determined by the code.",
         "MULTIPOLE (magnetic Quadrupole + Sextupole). The matrix can be\ncalculated as in the Transport code with "
         "using "
         "block parameters\n(radius, effective length, magnetic field)",
         "eQUADRUPOLE (electrostatic). The matrix can be calculated\nwith using block parameters  (r,V,g,L)"},
        kind);
    rows[1] << ActionButton(CalculateMatrix, "Calculate\nOptical matrix", "matrix", [this] {
        drift.UpdateMatrix();
        CmOpticalMatrix();
        kindChanged = false;
    });
    rows[2] << ActionButton(MultipoleSettings, "Settings", "quadrupole",
                            [this] { RunElementDialog(TMultipoleDlg(Here(), drift)); });
    rows[3] << ActionButton(EQuadSettings, "Settings", "quadrupole",
                            [this] { RunElementDialog(TEQuadDlg(Here(), drift)); });
    return Group("Kind of Drift (or Multipole) block",
                 rows << Row{"Do not forget to recalculate the Optical matrix if you changed the DRIFT MODE!"});
}

// What was confirmed for an element stays, unless Cancel makes another kind of drift of it again.
void TDriftDlg::RunElementDialog(TOpticBlockDlg&& dialog)
{
    const std::string calibration = drift.GetCalibrationFileName();
    const bool confirmed = dialog.exec() || dialog.KeepsSomething();
    if (drift.GetCalibrationFileName() != calibration) snapshot.KeepCalibration();
    kindChanged = false;
    if (!confirmed || drift.GetMode() != snapshot.Saved<BLOCK_Drift>().GetMode()) return;
    snapshot.Keep([this, element = drift] {
        const int shown = drift.GetShowLength();
        drift = element;
        drift.SetShowLength(shown);
    });
    KeepPresentMap();
}

void TDriftDlg::UpdateControls()
{
    SetNumber(Length, "%.4f", drift.GetLength());
    SetNumber(EffectiveLength, "%.4f", drift.effectiveLength_m);
    Enable(CalculateMatrix, drift.GetMode() == DriftMode::Standard);
    Enable(MultipoleSettings, drift.GetMode() == DriftMode::Multipole);
    Enable(EQuadSettings, drift.GetMode() == DriftMode::ElectricQuadrupole);
}

bool TDriftDlg::MayAccept()
{
    return !kindChanged || user.Show(Box::YesNoCancel,
                                     "The Drift block mode has been changed, but probably you did not the recalculate "
                                     "the optical matrix. Press \"Yes\" to leave the dialog",
                                     "Quit the dialog?") == Answer::Yes;
}
