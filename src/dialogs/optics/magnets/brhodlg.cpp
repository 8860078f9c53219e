/*
 * Keeps rigidity, field and current of a magnetic dipole in step by sending every entry to
 * SetBrho. The field is converted with the radius, and the calibrated rows are converted to a
 * field first. Derived dialogs use the protected constructor and arrange the same boxes
 * themselves.
 */
#include "dialogs/optics/magnets/brhodlg.h"

#include "beamline/blocks/block_d.h"
#include "dialogs/optics/magnets/dipoletransportdlg.h"

#include <QtWidgets>

// The other rows need a calibration that may be gone.
TBrhoDlg::TBrhoDlg(Host host, BLOCK_D& block, int features)
    : TDOB(host, block, HasCalibration | features, block.referenceRow == BRead ? BRead : Brho), dipole(block)
{
}

TBrhoDlg::TBrhoDlg(Host host, BLOCK_D& block) : TBrhoDlg(host, block, HasModes)
{
    Arrange({{FieldBox(), BendBox()}, {Rows(CommonRows())}}, WithHelp);
    OnHelp(19705);
    Start();
}

QWidget* TBrhoDlg::FieldBox()
{
    // With a radius of 2 m, an entry of 1.5 T becomes a rigidity of 3 Tm.
    const Live brho([this] { return dipole.GetBrho(); }, [this](double value_Tm) { dipole.SetBrho(value_Tm); });
    const Live field([this] { return dipole.GetBRead(); },
                     [this](double value_T) { dipole.SetBrho(value_T * dipole.radius_m); });
    return Group("Dispersive block (M-dipole)",
                 ReferenceRows({{"Brho", "Tm", "%.5f", brho},
                                {"B read (lu)", "T", "%.5f", field},
                                {"B set (aff)", "T", "%.5f", ByCalibration(CalibrationTable::FieldSet, field)},
                                {" I", "A", "%.3f", ByCalibration(CalibrationTable::Current, field)}}));
}

QWidget* TBrhoDlg::BendBox()
{
    if (dipole.GetKind() == BlockKind::CompDip) {
        // These cells are for display and do not write to the block, whose radius and angle follow
        // from other values.
        for (const int id : {Radius, Angle}) Edit(id, Anything), SetReadOnly(id);
    } else {
        // The selected one of rigidity and field stays.
        const Live radius([this] { return dipole.radius_m; }, [this](double value_m) {
            // The new radius is stored before the rigidity is set. With the field selected, going
            // from 2 to 4 m raises 3 Tm to 6 Tm and the field stays at 1.5 T; with the rigidity
            // selected, the field falls to 0.75 T. The calibrated rows count as field.
            const double before_m = std::exchange(dipole.radius_m, value_m);
            if (selectedRow != Brho) dipole.SetBrho(dipole.GetBrho() * value_m / before_m);
        });
        LiveCell(Radius, Positive, "%.5f", SizeOfElement(radius),
                 [](double value_m) { return value_m >= SmallestRadius_m; });
        LiveCell(Angle, Signed, "%.5f", SizeOfElement(dipole.angle_deg));
    }
    QList<Row> rows = {{"Radius =", Control(Radius), "m"}, {"Angle =", Control(Angle), "deg"},
                       {"Length =", Label(Length), "m"}};
    // A gas-filled separator gets no such button, so UpdateControls has to ask whether it exists.
    if (!dipole.IsGasFilledSeparator())
        rows << Row{
            ActionButton(MatrixCalculations, "Matrix calculations", "matrix", [this] { CmMatrixCalculations(); })};
    return Group("Bend", rows);
}

void TBrhoDlg::UpdateControls()
{
    TDOB::UpdateControls();
    SetNumber(Length, "%.4f", dipole.GetArcLength());
    // Only an element has a matrix that follows from its magnet.
    if (Has(MatrixCalculations)) Enable(MatrixCalculations, IsElement());
}

void TBrhoDlg::ReadCalibrationFile()
{
    TDOB::ReadCalibrationFile();
    if (!calibration.IsEmpty()) SetText(Selector + BRead, calibration.GetColumns() > 2 ? "B read(lu)" : "B");
}

bool TBrhoDlg::CmMatrixCalculations()
{
    // The cells are checked before the second dialog works on the dipole. Its confirmed matrix
    // fits the present magnet, hence the cleared flag.
    if (!CheckCells() || !TDipoleTransportDlg(Here(), dipole).exec()) return false;
    elementHasChanged = false;
    return true;
}

const char* TBrhoDlg::GetWarning() const
{
    // An excess of up to one percent is tolerated: in a block of 1 m an arc of 1.01 m gives no
    // warning.
    const bool tooLong = dipole.GetArcLength() > 1.01 * dipole.GetLength(true);
    return tooLong ? "Length of the dipole exceeds\nthe the block length!" : nullptr;
}
