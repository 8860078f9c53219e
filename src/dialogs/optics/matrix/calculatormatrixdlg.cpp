/*
 * Builds the calculator window and carries out its operations on matrices[0], the M on screen. A
 * button that calculates goes through Operate, which keeps M and the memory for undo, runs the
 * operation and redraws. A new size, a loaded file and undo itself go through Begin, which
 * replaces M, drops the undo and keeps the memory at the size of M. Both end in ShowAll, so cells,
 * determinant and Undo button follow the data.
 */
#include "dialogs/optics/matrix/calculatormatrixdlg.h"

#include "platform/novalue.h"
#include "windows/blockdialogs/accdlg.h"

#include <QtWidgets>

static MATRIX MakeUnit(int size)
{
    MATRIX unit(size, size);
    unit.SetUnit();
    return unit;
}

TCalculatorMatrixDlg::TCalculatorMatrixDlg(Host host)
    : TMatrixBaseDlg(host, "Matrix calculator", MakeUnit(6), MatrixUse::Any), memory(MakeUnit(6))
{
    // All 36 cells are made once for the largest size; ShowAll hides those a smaller M does not
    // need.
    QList<Row> grid = {{Gap()}};
    for (int i = 0; i < 6; ++i) {
        const std::string number = std::to_string(i + 1);
        grid[0] << Label(ColumnNumber + i, number.c_str());
        static_cast<QLabel*>(Control(ColumnNumber + i))->setAlignment(Qt::AlignCenter);
        grid << Row{Label(RowNumber + i, number.c_str())};
        for (int j = 0; j < 6; ++j) grid.back() << MatrixCell(0, i, j);
    }
    for (Row& row : grid) row << Gap();

    // An exchange of rows turns the sign of the determinant, and the last row turns it back.
    const auto triangle = [](int (MATRIX::*eliminate)()) {
        // The elimination returns the sign left by its row exchanges. Rows (0, 1) and (1, 0) have
        // determinant -1; exchanged they give the unit matrix with 1, and the last row times -1
        // brings back -1.
        return [=](MATRIX& m) { m.ScaleRow(m.GetRows() - 1, (m.*eliminate)()); };
    };
    const QList<Cell> common = MatrixButtons(0);
    const QList<Row> operations = {
        {common[0], Operation(Transpose, "Transpose", "", [](MATRIX& m) { m = m.Transpose(); }),
         Operation(UpperTriangular, "Up triangular", "", triangle(&MATRIX::ForwardEliminate)),
         Operation(LowerTriangular, "Down triangular", "", triangle(&MATRIX::BackEliminate))},
        {Operation(UnitMatrix, "M = 1", "The unit matrix", &MATRIX::SetUnit),
         Operation(ZeroMatrix, "M = 0", "All elements 0", &MATRIX::Zero),
         Button(MultiplyCoefficient, "M × k"), Button(DivideCoefficient, "M / k")},
        {Operation(ExchangeMemory, "M ↔ Memory", "Exchange", [this](MATRIX& m) { std::swap(m, memory); }),
         Operation(AddMemory, "M + Memory", "", [this](MATRIX& m) { m.AddInPlace(memory); }),
         Operation(SubtractMemory, "M − Memory", "", [this](MATRIX& m) { m.SubtractInPlace(memory); }),
         Operation(MultiplyMemory, "M × Memory", "", [this](MATRIX& m) { m = m.Multiply(memory); })}};
    auto* keys = new QGridLayout;
    keys->setSpacing(6);
    for (int i = 0; i < operations.size(); ++i)
        for (int j = 0; j < operations[i].size(); ++j) keys->addWidget(operations[i][j].widget, i, j);

    Arrange({{Beside({"Dimension =", Edit(Size, Digits, 2), "   Determinant =", DeterminantLabel(0)})},
             {Group("Matrix M", grid)},
             {keys},
             {Beside({Button(Undo, "Undo", "left"), common[1], common[2]})}},
            QDialogButtonBox::Ok);
    SetText(Ok, "Quit");
    SetText(Size, "6");
    On(Size, &TCalculatorMatrixDlg::CmSize);
    On(Undo, &TCalculatorMatrixDlg::CmUndo);
    On(MultiplyCoefficient, [this] { CmCoefficient(false); });
    On(DivideCoefficient, [this] { CmCoefficient(true); });
    ShowAll();
}

// Enter behind a number must not throw the matrix away.
void TCalculatorMatrixDlg::keyPressEvent(QKeyEvent* event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) TMatrixBaseDlg::keyPressEvent(event);
}

QWidget* TCalculatorMatrixDlg::Operation(int id, const char* text, const char* hint,
                                         std::function<void(MATRIX&)> operation)
{
    Button(id, text)->setToolTip(hint);
    On(id, [=, this] { Operate(operation); });
    return Control(id);
}

void TCalculatorMatrixDlg::Operate(const std::function<void(MATRIX&)>& operation)
{
    // The memory is kept too, since the exchange changes it. Numbers typed after an operation are
    // not recorded, so Undo takes them away as well.
    undo = {matrices[0], memory};
    operation(matrices[0]);
    ShowAll();
}

void TCalculatorMatrixDlg::Begin(const MATRIX& matrix)
{
    // Sums and products with the memory need equal sizes. A memory of another size is replaced,
    // and its content is lost, as the undo is dropped below.
    if (matrix.GetRows() != memory.GetRows()) memory = MakeUnit(matrix.GetRows());
    matrices[0] = matrix;
    undo.reset();
    ShowAll();
}

void TCalculatorMatrixDlg::ShowAll()
{
    const int size = matrices[0].GetRows();
    for (int i = 0; i < 6; ++i) {
        for (int id : {RowNumber, ColumnNumber}) Show(id + i, i < size);
        for (int j = 0; j < 6; ++j) Show(CellOf(i, j), i < size && j < size);
    }
    Enable(Undo, undo.has_value());
    ShowMatrix(0);
}

void TCalculatorMatrixDlg::CmSize()
{
    // A size out of range counts as the nearest one and clears the field: 9 becomes 6, 1 becomes
    // 2. If M has that size already it is kept, else it starts again as a unit matrix; the undo is
    // lost either way.
    const int typed = int(Number(Size)), size = std::clamp(typed, 2, 6);
    const bool same = Text(Size).empty() || size == matrices[0].GetRows();
    Begin(same ? matrices[0] : MakeUnit(size));
    if (typed != size) SetText(Size, "");
}

void TCalculatorMatrixDlg::CmInverse(int)
{
    if (const auto inverse = GetInverse(0)) Operate([&](MATRIX& m) { m = *inverse; });
}

void TCalculatorMatrixDlg::CmLoadMatrix(int)
{
    const auto loaded = AskMatrixFile();
    if (!loaded) return;
    Begin(*loaded);
    SetText(Size, std::to_string(loaded->GetRows()));
}

void TCalculatorMatrixDlg::CmCoefficient(bool divide)
{
    static double coefficient = 1;    // the last one given to any calculator
    const char* name = divide ? "Matrix Coefficient" : "Matrix coefficient";
    if (!TAccLimitDlg(Here(), coefficient, NoValue, NoValue, name, "").exec()) return;
    // Refused before Operate, so M and the last undo stay as they are.
    if (divide && coefficient == 0) user.Show(Box::Error, "Division to 0!", "Error");
    else Operate([=](MATRIX& m) { m = divide ? m.Divide(coefficient) : m.Scale(coefficient); });
}

void TCalculatorMatrixDlg::CmUndo()
{
    // ShowAll enables the button only while undo holds a value. The memory goes first: it has the
    // size of the old M, so Begin leaves it alone.
    memory = undo->second;
    Begin(MATRIX(undo->first));
}
