/*
 * Edits the pole-face, fringe-field and field-index inputs of a dipole, calculates its map from
 * them and shows the map as a report. UpdateControls opens only the cells that the chosen faces
 * use. CmCalculate must succeed once before Ok can be pressed. MayAccept then cuts a link to a
 * COSY file, calculates the map again and updates the cumulative one.
 */
#include "dialogs/optics/magnets/dipoletransportdlg.h"

#include "beamline/blocks/block_d.h"
#include "platform/text.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

TDipoleTransportDlg::TDipoleTransportDlg(Host host, BLOCK_D& block) : TOpticBlockDlg(host, block), dipole(block)
{
    // One row per TRANSPORT card: its code, a cell tied to the block's own field, the unit and the
    // meaning.
    const auto card = [this](const char* code, int id, double& value, const char* unit, const char* meaning) {
        return Row{code, LiveCell(id, Signed, "%.4g", value), unit, meaning};
    };
    Arrange(
        {{Group("TRANSPORT cards",
                {card("16.5", HalfGap, block.halfGap_cm, "cm", "g/2  - Vertcal half-aperture of bending magnet"),
                 card("16.7", K1, block.K1, "",
                      "K1 - an intergal related to the extent of the fringing filed of a bending  magnet"),
                 card("16.8", K2, block.K2, "",
                      "K2 - a second intergal related to the extent of the fringing filed of a bending  magnet"),
                 {LiveBox(UseEntrance, "Use ENTRANCE face of bending magnet in calculations", block.useEntranceFace)},
                 card("16.12", EntranceCurvature, block.entrance.curvature, "1/m",
                      "1/R1 - where R1 is the radius of curvature of the entrance face"),
                 card("2.0", EntranceAngle, block.entrance.angle_deg, "degrees",
                      "Beta1 - Angle of pole-face rotation (pay attention for angle sign!)"),
                 {Beside({Label(MagnetLine), "(length in m, field in kG)", "   n",
                          LiveCell(FieldIndex, Signed, "%.4g", block.n), "beta",
                          LiveCell(SecondIndex, Signed, "%.4g", block.beta)})},
                 {LiveBox(UseExit, "Use EXIT face of bending magnet in calculations", block.useExitFace)},
                 card("16.13", ExitCurvature, block.exit.curvature, "1/m",
                      "1/R2 - where R2 is the radius of curvature of the exit face"),
                 card("2.0", ExitAngle, block.exit.angle_deg, "degrees",
                      "Beta2 - Angle of pole-face rotation (pay attention for angle sign!)")})},
         {Beside({ActionButton(Calculate, "Calculate Optical matrix", "matrix", [this] { CmCalculate(); }),
                  LiveBox(SecondOrder, "Calcualte 2nd order matrix elements", block.calculateSecondOrder)})}},
        WithHelp);
    OnHelpPage("doc/trans/trans2.pdf#page=15");
    // The bend angle gives the field its sign and the factor 10 turns tesla into kG: a read field
    // of 1.2 with an angle of -30 is shown as -12. The text is written once, since no cell here
    // edits the angle or the field.
    SetText(MagnetLine, Format("4.0  %.4g   %.4g...", block.GetArcLength(),
                               (block.angle_deg < 0 ? -10 : 10) * block.GetBRead()));
    SetText(Ok, "Copy These Calculations in the Block Matrix");
    // Ok stays closed until CmCalculate has shown a report.
    Enable(Ok, false);
    Start();
}

void TDipoleTransportDlg::UpdateControls()
{
    // Half-gap, K1 and K2 serve both faces, so one face in use is enough to open them. With the
    // exit face alone, these three and the two exit cells are open and the entrance cells are
    // closed.
    for (const int id : {HalfGap, K1, K2}) Enable(id, dipole.useEntranceFace || dipole.useExitFace);
    for (const int id : {EntranceCurvature, EntranceAngle}) Enable(id, dipole.useEntranceFace);
    for (const int id : {ExitCurvature, ExitAngle}) Enable(id, dipole.useExitFace);
}

void TDipoleTransportDlg::CmCalculate()
{
    // Cells that fail the check stop the calculation before the block's matrix is touched.
    if (!CheckCells()) return;
    dipole.UpdateMatrix();
    Enable(Ok);
    // A null second-order map leaves the report with the first order alone.
    ShowLines(Here(), "Dipole Transport Calculations : " + dipole.GetName(),
              MakeMatrixReport(dipole.matrix, dipole.calculateSecondOrder ? &dipole.second : nullptr));
}

bool TDipoleTransportDlg::MayAccept()
{
    // The question comes before any change here, so answering No refuses the acceptance with the
    // link still in place.
    if (!dipole.GetCosyFileName().empty() &&
        user.Show(Box::YesNo,
                  "Matrix of this block is already linked to a COSY file. "
                  "Are you sure you want to break this link and continue copy-process?",
                  "Kill link and continue?") != Answer::Yes)
        return false;
    // The link is dropped before the matrix is calculated, so that the new map is the block's own,
    // and the cumulative update follows the matrix.
    dipole.FreeLinkName();
    dipole.UpdateMatrix();    // cells may have changed since the report
    dipole.UpdateCumulative();
    return true;
}
