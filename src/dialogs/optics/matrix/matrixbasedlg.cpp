/*
 * Connects the cells and buttons of a matrix dialog with the stored matrices. A typed number goes
 * through the handler of its cell into the matrix, and from there only the determinant is
 * refreshed; ShowMatrix goes the other way and writes rounded text without changing the matrix.
 * Saving and inverting start from the stored digits, converted to the shown units. A file is read
 * into a separate matrix that is returned, so the derived dialog decides what becomes of it.
 */
#include "dialogs/optics/matrix/matrixbasedlg.h"

#include "beamline/optics/singular.h"
#include "dialogs/optics/matrix/coordinates.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QtWidgets>

static constexpr char MatrixFiles[] = "Matrices (*.mat)|*.mat";

TMatrixBaseDlg::TMatrixBaseDlg(Host host, const std::string& title, const MATRIX& source, MatrixUse use)
    : Dialog(host, title), matrices{source}, use(use), file(Paths().filesDir)
{}

// ---------------------------------------------------------------- cells

QLineEdit* TMatrixBaseDlg::MatrixCell(int index, int row, int column)
{
    const int id = CellOf(row, column, index);
    QLineEdit* cell = Edit(id, Real, 39);
    cell->setFixedWidth(cell->fontMetrics().horizontalAdvance("-888.88888") + 14);    // six stand side by side
    cell->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    cell->setAlignment(Qt::AlignRight);
    // The units are asked for at each change, so the cell follows a switch between mm and cm.
    // CellTyped comes last and finds the matrix already updated.
    On(id, [=, this] {
        TakeTyped(*this, id, GetShownUnits(index), matrices[index], row, column);
        ShowDeterminant(index);
        CellTyped(index, row);
    });
    return cell;
}

QLabel* TMatrixBaseDlg::DeterminantLabel(int index)
{
    QLabel* label = Label(Determinant + index);
    label->setMinimumWidth(label->fontMetrics().horizontalAdvance("-8.8888e+888"));
    return label;
}

QList<Cell> TMatrixBaseDlg::MatrixButtons(int index)
{
    const int load = index ? LoadSecond : Load, save = index ? SaveSecond : Save;
    const QList<Cell> buttons = {Button(Inverse + index, "Inverse", "matrix"), Button(load, "Load from file", "open"),
                                 Button(save, "Save to file", "save")};
    On(Inverse + index, [=, this] { CmInverse(index); });
    On(load, [=, this] { CmLoadMatrix(index); });
    On(save, [=, this] { CmSaveMatrix(index); });
    return buttons;
}

MATRIX TMatrixBaseDlg::GetShown(int index) const { return InUnits(matrices[index], GetShownUnits(index)); }

void TMatrixBaseDlg::ShowMatrix(int index)
{
    const MATRIX shown = GetShown(index);
    for (int i = 0; i < shown.GetRows(); ++i)
        for (int j = 0; j < shown.GetColumns(); ++j) {
            const double size = std::abs(shown(i, j));
            // With the precise format 0.5 shows as 0.50000 and 0.005 as 5.000e-03, while 1e-9
            // shows as zero.
            const bool power = size > 1000 || (size < 0.01 && size > 1e-8);
            const char* format = power ? (preciseFormat ? "%.3e" : "%.2e") : (preciseFormat ? "%.5f" : "%.4f");
            SetNumber(CellOf(i, j, index), format, size <= 1e-8 ? 0 : shown(i, j));
        }
    ShowDeterminant(index);
}

void TMatrixBaseDlg::ShowDeterminant(int index)
{
    const double value = matrices[index].Determinant();
    // A value of -0.000003 would print as -0.00000, so anything below 5e-6 in size shows as plain
    // zero.
    SetText(Determinant + index, Format(std::abs(value) < 100 ? "%.5f" : "%.4e", std::abs(value) < 5e-6 ? 0 : value));
}

// ---------------------------------------------------------------- commands

std::optional<MATRIX> TMatrixBaseDlg::GetInverse(int index)
{
    // The inverse comes back in the shown units, which may differ from those of the stored matrix.
    if (!IsSingular(matrices[index])) return GetShown(index).Inverse();
    user.Show(Box::Error, "It is impossible to create the inverse matrix!", "Determinant is equal to 0!");
    return {};
}

void TMatrixBaseDlg::CmSaveMatrix(int index)
{
    const std::string name = user.SaveName(MatrixFiles, file);
    if (name.empty()) return;
    // Kept before writing, so the next file dialog starts from this name even if the write fails.
    file = name;
    if (!WriteWholeFile(name, MakeMatrixText(GetShown(index))))
        user.Show(Box::Error, "Can't open the matrix file to write!", name);
}

std::optional<MATRIX> TMatrixBaseDlg::AskMatrixFile()
{
    const std::string name = user.OpenName(MatrixFiles, file);
    if (name.empty()) return {};
    file = name;
    const auto text = ReadWholeFile(name);
    if (!text) {
        user.Show(Box::Error, "Can't open the matrix file to read!", name);
        return {};
    }
    MATRIX matrix(6, 6);
    // An empty answer means success; anything else is the message for the user.
    const std::string problem = ReadMatrixText(*text, use, matrix);
    if (problem.empty()) return matrix;
    user.Show(Box::Error, problem, "Error");
    return {};
}
