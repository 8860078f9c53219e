#pragma once

#include "dialogs/optics/matrix/matrixbasedlg.h"

// A calculator for a square matrix M of size 2 to 6, with a memory and one step of undo. Modeless.
class TCalculatorMatrixDlg : public TMatrixBaseDlg {
public:
    enum {
        Transpose = 1350, Size = 1351, LowerTriangular = 1352, UpperTriangular = 1353, Undo = 1361,
        ExchangeMemory = 1380, AddMemory = 1381, MultiplyCoefficient = 1382, MultiplyMemory = 1383,
        SubtractMemory = 1384, DivideCoefficient = 1385, UnitMatrix = 1389, ZeroMatrix = 1390,
        RowNumber = 1201, ColumnNumber = 1211
    };
    explicit TCalculatorMatrixDlg(Host host);
    void accept() override { done(Accepted); }    // nothing is stored, so no cell is checked

private:
    void keyPressEvent(QKeyEvent* event) override;
    QWidget* Operation(int id, const char* text, const char* hint, std::function<void(MATRIX&)> operation);
    void Operate(const std::function<void(MATRIX&)>& operation);
    void Begin(const MATRIX& matrix);    // with nothing to undo
    void ShowAll();

    void CmSize();
    void CmInverse(int) override;
    void CmLoadMatrix(int) override;
    void CmCoefficient(bool divide);
    void CmUndo();

    MATRIX memory;
    std::optional<std::pair<MATRIX, MATRIX>> undo;    // M and the memory
};
