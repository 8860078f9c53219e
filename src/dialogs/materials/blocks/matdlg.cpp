#include "dialogs/materials/blocks/matdlg.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocksnapshot.h"
#include "beamline/optics/lineoptics.h"
#include "dialogs/materials/blocks/defectdlg.h"
#include "transport/transmission.h"
#include "windows/blockdialogs/blockoptiondlg.h"

#include <QtWidgets>

QList<Row> TThicknessBlockDlg::BlockRows(const QList<QWidget*>& buttons)
{
    const QList<QWidget*> common = {
        Button(GeneralSettings, "&General setting of block", "settings"),
        Button(SetSpectrometer, "Set the spectrometer after\nthis block using changes", "tune")};
    return {{CheckBox(ProductionTarget, "calculate reactions in this material")}, {Evenly(buttons + common)}};
}

void TThicknessBlockDlg::StartBlock()
{
    Start();
    Enable(SetSpectrometer, AnyTunedDownstream(block));
    Show(SetSpectrometer, !block->IsFaradayCup());
    Show(ProductionTarget, !block->IsFaradayCup());
    Check(ProductionTarget, block->IsProductionTarget());
    On(SetSpectrometer, &TThicknessBlockDlg::CmSetSpectrometer);
    On(GeneralSettings, [this] {
        if (!TBlockOptionDlg(Here(), *block).exec()) return;
        snapshot->KeepGeneralSettings();
        setWindowTitle(QString::fromStdString(block->GetName()));
    });
    Store([this] {
        block->SetProductionTarget(IsChecked(ProductionTarget));
        if (block->IsProductionTarget())
            for (BLOCK_Component& plane : block->planes) plane.slits.Disable();
    });
}

void TThicknessBlockDlg::CmSetSpectrometer()
{
    snapshot->TakeOthers();
    RetuneTunedBlocks(block);
    RecalculateOptics();
    commands.Post(RedrawViews);
}

TMatDlg::TMatDlg(Host host, BLOCK_M& detector)
    : TThicknessBlockDlg(host, detector, detector.IsFaradayCup() ? MaterialOnly : General)
{
    const QList<Row> rows = MaterialRows();
    Arrange(rows + BlockRows({SlitsButton(),
                              Button(Calibrations, "C&alibration, Resolution\nThickness defect", "calibration")}));
    StartBlock();
    Show(Slits, !detector.IsFaradayCup());
    UpdateSlitButton();
    On(ProductionTarget, &TMatDlg::UpdateSlitButton);
    On(Calibrations, [this, &detector] {
        TCalibrThickDlg dialog(Here(), detector);
        dialog.exec();
        if (dialog.HasCalibrated()) snapshot->KeepCalibration();
    });
}
