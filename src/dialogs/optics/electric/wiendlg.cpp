/*
 * Edits the electric and magnetic fields of a Wien filter together with its dispersion
 * coefficient, lengths and matrix. The magnetic field can be entered directly or through a
 * calibration, with all three rows ending in the same stored value. The dispersions of the matrix
 * are noted at the start and again whenever a matrix is edited or renewed, because later changes
 * of the coefficient overwrite them. A linked block can derive its coefficient from those notes,
 * while an unlinked one can have matrix and coefficient calculated.
 */
#include "dialogs/optics/electric/wiendlg.h"

#include "beamline/blocks/block_wien.h"
#include "dialogs/optics/matrix/opticmatrixdlg.h"
#include "platform/text.h"

#include <QtWidgets>

TWienDlg::TWienDlg(Host host, BLOCK_Wien& block)
    : TDOB(host, block, HasCalibration | HasModes, block.referenceRow == 2 ? 2 : 1), filter(block)
{
    // This has to come before the controls are built and refreshed, while the matrix still holds
    // the dispersions it came with.
    NoteGivenDispersions();
    mostRounding = 1e-4;    // the velocity is the ratio of two fields that may both be weak
    Arrange({{Rows({{FieldBox()}, {Rows(CommonRows())}}), Rows(QList<Row>{{ConstantsBox()}} + ChoiceRows())}},
            WithHelp);
    OnHelp(18851);
    Start();
}

QWidget* TWienDlg::FieldBox()
{
    const Live field = filter.field_G;
    return Group("Fields",
                 ReferenceRows({{"E =", "KV/m", "%.2f", filter.field_kVm, true},
                                {"B =", "Gauss", "%.3f", field},
                                {"B set  =", "Gauss", "%.3f", ByCalibration(CalibrationTable::FieldSet, field)},
                                {"I =", "A", "%.3f", ByCalibration(CalibrationTable::Current, field)}}) +
                     QList<Row>{{Rows({{"Bhro-value for the setting fragment", Label(Brho), "Tm"},
                                       {"Velocity dispersion", Label(Dispersion), "mm/%"}})}});
}

QWidget* TWienDlg::ConstantsBox()
{
    // The cell shows the filter's share of the block, but writes the length of the block. Both
    // agree for an element, and UpdateControls makes the cell read-only otherwise.
    const Live length([this] { return GetFilterLength(); }, [this](double value_m) { filter.SetLength(value_m); });
    auto* matrix = new QHBoxLayout;
    matrix->addWidget(ActionButton(CalculateMatrix, "Wien-fiter transport matrix calculation", "matrix",
                                   [this] { CmCalculateMatrix(); }), 1);
    matrix->addWidget(ToolButton(Manual, "help", "About the matrix of a Wien filter"));
    On(Manual, [this] { user.OpenPage(ManualPage("8_5/8_5_040_Wien.pdf")); });
    const char* const unit = "mm/% ×\nTm/(KV/m)";
    return Group("Constants",
                 {{"Dispersion coefficient", LiveCell(Coefficient, Real, "%.4e", filter.dispersionCoef), unit},
                  {"\"Classical\" solution for\nthe Dispersion coefficient", Label(Classical), unit},
                  {"Electric & magnetic effective\nlengths relation (L_E / L_B)",
                   LiveCell(LengthRatio, "0-9.", "%.4f", SizeOfElement(filter.lengthRelation)), Gap()},
                  {"Length of the Wien filter", LiveCell(FilterLength, "0-9.", "%.2f", SizeOfElement(length)), "m"},
                  {"Block (total)", Label(BlockLength), "m"},
                  {matrix},
                  {ActionButton(FromMatrix, "COSY-link: Get the Dispersion Coefficient\nfrom the Optic Matrix", "link",
                                [this] { CmCoefficientFromMatrix(); })}});
}

QList<Row> TWienDlg::ChoiceRows()
{
    // The buttons stand in another order than the modes of the block.
    const Live kept([this] { return (filter.fieldMode + 1) % 3; },
                    [this](double place) { filter.fieldMode = (int(place) + 2) % 3; });
    return {
        {Group(
            "Select constant parameter if Brho changes",
            {{InLine(LiveChoice(KeepDispersion, {"Dispersion (VESKA)", "Electric field", "Magnetic field"}, kept))}})},
        {Group("Separation velocity plane",
               LiveChoice(Horizontal, {"Horizontal (VAMOS)", "Vertical (KOVA3)"}, SizeOfElement(filter.plane))),
         Group("Bending direction", LiveChoice(Clockwise, {"Clockwise (default)", "Counterclockwise"},
                                               Live(filter.bending).Then([this] { AskAfterBending(); })))}};
}

// A block of 2 m with a coefficient of 0.5 holds a filter of 1 m.
double TWienDlg::GetFilterLength() const { return filter.GetLength(true) * filter.fieldLengthCoefficient; }

void TWienDlg::UpdateControls()
{
    TDOB::UpdateControls();
    SetText(Dispersion, Format("%.3f", filter.UpdateVelocityDispersion()));
    // Without a usable rigidity the label shows asterisks instead of a number.
    SetText(Brho, HasValue(filter.GetBrho()) ? Format("%.4f", filter.GetBrho()) : "****");
    SetNumber(Classical, "%.3e", filter.CalcDispersionCoefficient());
    SetNumber(BlockLength, "%.2f", filter.GetLength(true));
    SetReadOnly(FilterLength, !IsElement());
    // The controls for taking the coefficient from the matrix and for calculating a matrix replace
    // each other, depending on the link.
    Show(FromMatrix, IsLinked());
    for (const int id : {CalculateMatrix, Manual}) {
        Show(id, !IsLinked());
        Enable(id, IsElement());
    }
}

void TWienDlg::ReadCalibrationFile()
{
    TDOB::ReadCalibrationFile();
    // This is the second row, the magnetic field. More than two calibration columns make it a
    // field that is read, as distinct from the one that is set.
    SetText(Selector + 1, calibration.GetColumns() > 2 ? "B read =" : "B =");
}

// An element is the filter alone.
void TWienDlg::SetSectionElementMode(ElementMode mode)
{
    // The filter length is taken before the switch, because afterwards it becomes the length of
    // the whole block. In the example of 2 m and 0.5, the element is 1 m long.
    const double length_m = GetFilterLength();
    TDOB::SetSectionElementMode(mode);
    if (mode == ElementMode::Element) filter.SetLength(length_m);
}

void TWienDlg::UpdateOwnMatrix()
{
    // The notes are renewed only if the block really got another matrix.
    if (filter.UpdateMatrix(true)) NoteGivenDispersions();
}

void TWienDlg::AskAfterBending()
{
    // The new direction is already stored at this point, so a calculation uses it. Answering no
    // leaves the matrix as it is.
    if (user.Show(Box::YesNo,
                  "The Bending direction has been changed, but the Matrix was not recalculated. "
                  "Please check also the dispersion coefficient. \nDou you want to recalculate?",
                  "Recalculate?") == Answer::Yes)
        CmCalculateMatrix();
}

// The dispersion in the matrix follows the coefficient at once, so that of an imported map has to be noted before.
void TWienDlg::NoteGivenDispersions()
{
    // The units are fixed first, so that the noted numbers are in mm whatever the matrix used
    // before.
    filter.SetMatrixUnits(OpticsUnits::Mm);
    for (int plane = 0; plane < 2; ++plane) givenDispersion[plane] = filter.GetDispersion(plane);
}

bool TWienDlg::CmOpticalMatrix()
{
    if (!TDOB::CmOpticalMatrix()) return false;
    NoteGivenDispersions();
    return true;
}

void TWienDlg::CmCoefficientFromMatrix()
{
    // The noted dispersion goes back into the matrix first. Otherwise the coefficient would be
    // derived from a dispersion that itself came from the coefficient.
    filter.SetDispersion(givenDispersion[filter.plane], filter.plane);
    filter.DispersionCoefficientFromMatrix();
}

void TWienDlg::CmCalculateMatrix()
{
    OPTICAL_MATRIX matrix;
    double coefficient = 0;
    if (!CheckCells() || !filter.CalcMatrix(matrix, coefficient)) return;
    matrix.SetUnits(OpticsUnits::Mm);
    // The dialog gets a copy that it may clear, while coefficient keeps the calculated number for
    // the assignment at the end.
    double offered = coefficient;    // no value any more once the user has taken it alone
    const bool both = TWienMatrixDlg(Here(), matrix, offered).exec();
    // Three endings are possible: matrix and coefficient are both taken, only the coefficient is
    // taken, or nothing changes. With the new matrix in place, the element no longer counts as
    // changed.
    if (both) filter.matrix = matrix, elementHasChanged = false;
    if (both || !HasValue(offered)) filter.dispersionCoef = coefficient;
}

const char* TWienDlg::GetWarning() const
{
    // Both limits are excluded: a ratio of 1 passes, 0 and 100 give the warning.
    const bool sound = filter.lengthRelation > 0 && filter.lengthRelation < 100;
    return sound ? nullptr : "Effetive electric and magnetic\nlengths relation is wrong!";
}
