#include "dialogs/optics/drifts/equaddlg.h"

#include "beamline/blocks/block_drift.h"

#include <QtWidgets>

const TQuadrupoleDlg::Wording TEQuadDlg::words = {
    .title = "E-quadrupole: ",
    .unit = "MJ/C",
    .fixedLabel = "Quad fixed Erho-value\ncorresponding to\nthe setting fragment",
    .presentLabel = "Current (Real) Ehro-value\nfor the setting fragment",
    .rescale = "Recalculate Voltage for the fragment current Erho",
    .changeTitle = "if Erho-value has been changed then",
    .keepMatrix = "recalculate automatically U (voltage),\nkeep the matix   [Recomended]",
    .keepField = "recalculate automatically the matrix,\nkeep  U (voltage)",
    .lengthMode = "L_eff (effective length) \n mode: <%s>",
    .modeNames = {"keep", "manual", "calc", "file"}};

TEQuadDlg::TEQuadDlg(Host host, BLOCK_Drift& block)
    : TQuadrupoleDlg(host, block, words, Live(block.matchingErho).Times(1e-6), 1e-6 * block.GetErho())
{
    block.includeSecondOrder = false;
    ArrangeWith(
        Group("Electrodes", {{"U (voltage) =", ElementCell(Field, "0-9.+-", block.voltage_kV), "kV"},
                             {"Radius (half-aperture) =", ElementCell(Radius, "0-9.", block.quadRadius_cm), "cm"}}),
        Group("U (voltage) parameter in fitting",
              {{Gap(), "Bounds (kV)", "lower", "upper"},
               FitRow(QuadFit, block.bFit, "Use in Fitting", "Use Bounds constriants") + Row{"kV"}}));
    Start();
}

void TEQuadDlg::UpdateControls()
{
    TQuadrupoleDlg::UpdateControls();
    Enable(SecondOrder, false);
}

void TEQuadDlg::CalculateMatrix() { drift.UpdateQuadMatrix(); }

void TEQuadDlg::ScaleFields(double factor) { drift.voltage_kV *= factor; }
