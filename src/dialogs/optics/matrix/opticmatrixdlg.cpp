/*
 * Shows 6 by 6 matrices with labels and units: alone, with the beam sizes behind them, or as an
 * editor that writes back to a target. The units member belongs to the display: ShowAll converts
 * copies for the cells, while the matrices keep their own units. The overriding versions of
 * ShowAll call the base first and then add to its result or replace parts of it. A constructor has
 * to arrange the controls before its first ShowAll, which fills them.
 */
#include "dialogs/optics/matrix/opticmatrixdlg.h"

#include "dialogs/optics/matrix/coordinates.h"
#include "platform/novalue.h"
#include "platform/text.h"

#include <QtWidgets>

// ---------------------------------------------------------------- the matrix alone

TOpticMatrixSimpleDlg::TOpticMatrixSimpleDlg(Host host, const MATRIX& matrix, const std::string& title, bool readOnly)
    : TOpticMatrixSimpleDlg(host, matrix, title, readOnly, Derived())
{
    Arrange({{Rows(MatrixRows(0))}, DeterminantRow(0), {UnitBox()}}, QDialogButtonBox::Ok);
    ShowAll();
}

// For derived classes: nothing is laid out or shown here. A virtual call in a constructor stops at
// the class under construction, so ShowAll called here would miss the derived version; the
// constructor that makes the layout calls it instead.
TOpticMatrixSimpleDlg::TOpticMatrixSimpleDlg(Host host, const MATRIX& matrix, const std::string& title, bool readOnly,
                                             Derived)
    : TMatrixBaseDlg(host, title, matrix, MatrixUse::Optical), units(matrix.GetUnitsFlag()), readOnly(readOnly)
{
}

Cell TOpticMatrixSimpleDlg::MatrixPlace(int index, int row, int column) { return MatrixCell(index, row, column); }

QList<Row> TOpticMatrixSimpleDlg::MatrixRows(int index)
{
    QList<Row> rows = {{Gap()}};
    for (int i = 0; i < 6; ++i) {
        QLabel* unit = Label(ColumnUnit + 6 * index + i);
        unit->setAlignment(Qt::AlignCenter);
        rows[0] << unit;
        Row row = {CoordinateLabel(i)};
        for (int j = 0; j < 6; ++j) row << MatrixPlace(index, i, j);
        rows << (row << Label(RowUnit + 1000 * index + i));
    }
    rows[0] << Gap();
    return rows;
}

Row TOpticMatrixSimpleDlg::DeterminantRow(int index)
{
    return {Beside(QList<Cell>{"Determinant =", DeterminantLabel(index)} + MatrixButtons(index))};
}

QWidget* TOpticMatrixSimpleDlg::UnitBox()
{
    QWidget* box = Group("Dimension", {{Radio(Millimetres, "mm"), Radio(Centimetres, "cm")}});
    for (int id : {Millimetres, Centimetres})
        On(id, [=, this] {
            units = id == Centimetres ? OpticsUnits::Cm : OpticsUnits::Mm;
            ShowAll();
        });
    return box;
}

// Magnets with a plane of symmetry do not mix x and y, and nothing depends on the length of the path.
bool TOpticMatrixSimpleDlg::IsEditable(int, int row, int column) const
{
    // Row 0 takes columns 0, 1 and 5, as 0 / 2 equals 1 / 2; row 4 takes 0 to 3 and 5. Row 5 takes
    // only its diagonal element, and column 4 is locked in each row.
    return column == 5 || (column < 4 && (row == 4 || row / 2 == column / 2));
}

void TOpticMatrixSimpleDlg::ShowAll()
{
    Check(units == OpticsUnits::Cm ? Centimetres : Millimetres);
    for (int index = 0; index < int(matrices.size()); ++index) {
        // At most one matrix accepts typing at a time, and a locked one also loses its load
        // button.
        const bool locked = readOnly || index != activeMatrix;
        for (int i = 0; i < 6; ++i) {
            const char* unit = CoordinateUnit(i, units);
            SetText(ColumnUnit + 6 * index + i, Format("/[%s]", unit));
            SetText(RowUnit + 1000 * index + i, Format("[%s]", unit));
            for (int j = 0; j < 6; ++j) SetReadOnly(CellOf(i, j, index), locked || !IsEditable(index, i, j));
        }
        Show(index ? LoadSecond : Load, !locked);
        ShowMatrix(index);
    }
}

void TOpticMatrixSimpleDlg::CmInverse(int index)
{
    const std::string title = "Inverse " + windowTitle().toStdString() + (index ? " (Global)" : "");
    if (const auto inverse = GetInverse(index)) (new TOpticMatrixSimpleDlg(Here(), *inverse, title, true))->Stay();
}

void TOpticMatrixSimpleDlg::CmLoadMatrix(int index)
{
    const auto loaded = AskMatrixFile();
    if (!loaded) return;
    matrices[index] = *loaded;
    // The display takes over the units of the file, so its numbers appear unconverted.
    units = loaded->GetUnitsFlag();
    ShowAll();
}

// ---------------------------------------------------------------- with the beam

TOpticMatrixAndBeamDlg::TOpticMatrixAndBeamDlg(Host host, const MATRIX& matrix, const BEAM& beam,
                                               const std::string& title, bool readOnly)
    : TOpticMatrixAndBeamDlg(host, matrix, beam, title, readOnly, Derived())
{
    Arrange({{Rows(MatrixAndBeamRows(0))}, DeterminantRow(0), {UnitBox()}}, QDialogButtonBox::Ok);
    ShowAll();
}

TOpticMatrixAndBeamDlg::TOpticMatrixAndBeamDlg(Host host, const MATRIX& matrix, const BEAM& beam,
                                               const std::string& title, bool readOnly, Derived)
    : TOpticMatrixSimpleDlg(host, matrix, title, readOnly, Derived()), inBeam(beam)
{
}

QLabel* TOpticMatrixAndBeamDlg::BeamLabel(int id)
{
    QLabel* label = Label(id);
    label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    label->setMinimumWidth(label->fontMetrics().horizontalAdvance("88888.888"));
    return label;
}

// Each size stands before the unit of its row.
QList<Row> TOpticMatrixAndBeamDlg::MatrixAndBeamRows(int index)
{
    QList<Row> rows = MatrixRows(index);
    // Position 7 comes after the row label and six cells, or in the top row after the gap and six
    // column units, so the last entry moves on to 8.
    rows[0].insert(7, "Beam (sigmas)");
    for (int i = 0; i < 6; ++i) rows[i + 1].insert(7, BeamLabel(BeamSize + i));
    return rows;
}

void TOpticMatrixAndBeamDlg::ShowAll()
{
    TOpticMatrixSimpleDlg::ShowAll();
    ShowBeam();
}

VECTOR TOpticMatrixAndBeamDlg::GetBeamBehind() const
{
    VECTOR sizes(6, units);
    // Matrix and beam may be kept in different units, so copies of both are first brought to the
    // shown ones. Where there are two matrices, back() is the second, and the beam follows that
    // one.
    sizes.TransportSizes(InUnits(matrices.back(), units), InUnits(inBeam, units));
    return sizes;
}

void TOpticMatrixAndBeamDlg::ShowBeam()
{
    const VECTOR sizes = GetBeamBehind();
    for (int i = 0; i < 6; ++i) SetText(BeamSize + i, BeamSizeText(sizes[i]));
}

// ---------------------------------------------------------------- with OK and Cancel

TOpticMatrixSimpleCancelDlg::TOpticMatrixSimpleCancelDlg(Host host, MATRIX& target, const std::string& title,
                                                         EditMode mode, bool allowUnitSwitch)
    : TOpticMatrixSimpleCancelDlg(host, target, title, mode, allowUnitSwitch, Derived())
{
    ArrangeMatrix();
}

TOpticMatrixSimpleCancelDlg::TOpticMatrixSimpleCancelDlg(Host host, MATRIX& target, const std::string& title,
                                                         EditMode mode, bool allowUnitSwitch, Derived)
    : TOpticMatrixSimpleDlg(host, target, title, mode == EditMode::None, Derived()), mode(mode),
      allowUnitSwitch(allowUnitSwitch)
{
    // The target receives the matrix in the shown units, so storing while cm is chosen makes it a
    // matrix in cm. It is held by reference and must outlive the dialog.
    Store([this, &target] { target = GetShown(0); });
}

void TOpticMatrixSimpleCancelDlg::ArrangeMatrix(const QList<Row>& above)
{
    Arrange(above + QList<Row>{{Rows(MatrixRows(0))}, DeterminantRow(0), {UnitBox()}});
    ShowAll();
}

void TOpticMatrixSimpleCancelDlg::ShowAll()
{
    TOpticMatrixSimpleDlg::ShowAll();
    // Has to follow the base, which sets the radio button: without allowUnitSwitch just the
    // checked one stays enabled.
    for (int id : {Millimetres, Centimetres}) Enable(id, allowUnitSwitch || IsChecked(id));
}

TSecondOrderMatrixDlg::TSecondOrderMatrixDlg(Host host, MATRIX& target, int output, const std::string& title,
                                             EditMode mode)
    : TOpticMatrixSimpleCancelDlg(host, target, title, mode, false, Derived()), output(output)
{
    const std::string meaning = Format("Elements in [%s], divided by the units of their column and their row",
                                       CoordinateUnit(output, units));
    ArrangeMatrix({{meaning.c_str()}});
}

void TSecondOrderMatrixDlg::ShowAll()
{
    TOpticMatrixSimpleCancelDlg::ShowAll();
    // An element is divided by both units, so row 0 gets the "/[mm]" of column 0 in place of
    // "[mm]".
    for (int i = 0; i < 6; ++i) SetText(RowUnit + i, Text(ColumnUnit + i));
}

// A product of two coordinates has one coefficient, and it stands below the diagonal.
void TSecondOrderMatrixDlg::CmLoadMatrix(int)
{
    auto loaded = AskMatrixFile();
    if (!loaded) return;
    // The numbers are brought to the units of the dialog as second-order elements of this output;
    // unlike in the base version, the shown units stay.
    loaded->SetUnits(units, 2, output);
    // With 2 at (0, 1) and 3 at (1, 0), the lower element becomes 5 and the upper one 0, so the
    // total for the pair is unchanged.
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < i; ++j) (*loaded)(i, j) += std::exchange((*loaded)(j, i), 0);
    matrices[0] = *loaded;
    ShowAll();
}

// ---------------------------------------------------------------- Wien filter

TWienMatrixDlg::TWienMatrixDlg(Host host, const MATRIX& matrix, double& coefficient)
    : TOpticMatrixSimpleDlg(host, matrix, "Wien Filter Matrix", true, Derived())
{
    Arrange({{Rows(MatrixRows(0))},
             DeterminantRow(0),
             {Beside({UnitBox(), Group("Dispersion coefficient", {{Label(Coefficient), "mm/% × Tm/(KV/m)",
                                       Button(AcceptCoefficient, "Accept the Coefficient", "ok")}})})}});
    SetText(Ok, "Accept the Matrix and the Coefficient");
    SetText(Cancel, "Quit");
    SetNumber(Coefficient, "%.4e", coefficient);
    // This writes to the caller's variable at once, without waiting for Ok, so Quit does not take
    // it back. The variable must outlive the dialog.
    On(AcceptCoefficient, [this, &coefficient] {
        Enable(AcceptCoefficient, false);
        coefficient = NoValue;
    });
    ShowAll();
}
