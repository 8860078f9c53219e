#pragma once

#include "beamline/optics/matrixfile.h"
#include "ui/dialog.h"

#include <optional>

// Base of all dialogs that show one or two square matrices as grids of cells, each with its determinant. The matrices
// hold all digits: an element changes when its cell is typed in, and no cell is ever read back.
class TMatrixBaseDlg : public Dialog {
public:
    enum {
        FirstCell = 1300, FirstCellOfSecond = 1400, Determinant = 1280, Inverse = 1277,    // + 1 for the second matrix
        Load = 1364, Save = 1365, LoadSecond = 1391, SaveSecond = 1392
    };
    static int CellOf(int row, int column, int index = 0)
    {
        return (index ? FirstCellOfSecond : FirstCell) + 6 * row + column;
    }

protected:
    TMatrixBaseDlg(Host host, const std::string& title, const MATRIX& source, MatrixUse use);

    // ---- pieces of the layout
    QLineEdit* MatrixCell(int index, int row, int column);
    QLabel* DeterminantLabel(int index);
    QList<Cell> MatrixButtons(int index);    // inverse, load, save

    virtual OpticsUnits GetShownUnits(int index) const { return matrices[index].GetUnitsFlag(); }
    MATRIX GetShown(int index) const;
    void ShowMatrix(int index);
    void ShowDeterminant(int index);
    virtual void CellTyped(int /*index*/, int /*row*/) {}

    virtual void CmInverse(int index) = 0;
    std::optional<MATRIX> GetInverse(int index);    // nothing after the message for a singular one
    void CmSaveMatrix(int index);
    virtual void CmLoadMatrix(int index) = 0;
    std::optional<MATRIX> AskMatrixFile();          // nothing when cancelled, or after a message

    std::vector<MATRIX> matrices;
    bool preciseFormat = true;

private:
    const MatrixUse use;
    std::string file;    // chosen last
};
