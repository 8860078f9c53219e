/*
 * Edits position and direction of the axis shift for two planes, with the position shown in mm or
 * cm. Cells write directly into the beam vector of the block, and UpdateControls renews the unit
 * labels and the angles in degrees.
 */
#include "dialogs/optics/drifts/shiftdlg.h"

#include "beamline/blocks/block_drift.h"
#include "nucdata/kinematics.h"

#include <QtWidgets>

TShiftDlg::TShiftDlg(Host host, BLOCK_Shift& block) : TOpticBlockDlg(host, block), shift(block.shift)
{
    QList<Row> rows;
    for (int plane = 0; plane < 2; ++plane) {
        const auto unit_mm = [this] { return inCentimetres ? 10 : 1; };
        // Each plane takes two neighbouring elements, position then angle: 0 and 1 for X, 2 and 3
        // for Y. In centimetres a stored 25 mm shows as 2.50, and typing 2.5 stores 25 again.
        const Live position([=, this] { return shift[2 * plane] / unit_mm(); },
                            [=, this](double value) { shift[2 * plane] = value * unit_mm(); });
        rows << Row{plane ? "d Y" : "d X", LiveCell(X + plane, Signed, "%.2f", position), Label(UnitX + plane)}
             << Row{plane ? "d P" : "d T", LiveCell(AngleX + plane, Signed, "%.2f", shift[2 * plane + 1]), "mrad  =",
                    Label(DegreesX + plane), "degrees"};
    }
    Arrange({{Group("Axis Shift (position, direction)", rows),
              Group("Units", LiveChoice(Millimetres, {"mm", "cm"}, inCentimetres))},
             {Beside({GeneralSettingsButton()})}});
    Start();
}

void TShiftDlg::UpdateControls()
{
    for (int plane = 0; plane < 2; ++plane) {
        SetText(UnitX + plane, inCentimetres ? "cm" : "mm");
        // The angle is kept in mrad and degrees are only displayed: 10 mrad shows as 0.57.
        SetNumber(DegreesX + plane, "%.2f", MradToDeg(shift[2 * plane + 1]));
    }
}
