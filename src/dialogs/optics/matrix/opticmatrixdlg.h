#pragma once

// Dialogs of one optical matrix, shown in mm or cm. They hold copies, so they may be modeless:
//
//     (new TOpticMatrixSimpleDlg(host, matrix, "Solenoid block matrix", true))->Stay();

#include "dialogs/optics/matrix/matrixbasedlg.h"

class TOpticMatrixSimpleDlg : public TMatrixBaseDlg {
public:
    enum { ColumnUnit = 1237, RowUnit = 1249, Centimetres = 1274, Millimetres = 1275 };    // 6 columns for each matrix
    TOpticMatrixSimpleDlg(Host host, const MATRIX& matrix, const std::string& title, bool readOnly);

protected:
    // A derived dialog arranges the pieces itself and ends its constructor with ShowAll().
    struct Derived {};
    TOpticMatrixSimpleDlg(Host host, const MATRIX& matrix, const std::string& title, bool readOnly, Derived);

    QList<Row> MatrixRows(int index);    // the column units, then a row for each coordinate
    Row DeterminantRow(int index);       // with the buttons of the matrix
    QWidget* UnitBox();
    virtual Cell MatrixPlace(int index, int row, int column);

    virtual void ShowAll();
    virtual bool IsEditable(int index, int row, int column) const;    // while the matrix is not locked
    OpticsUnits GetShownUnits(int) const override { return units; }
    void CmInverse(int index) override;
    void CmLoadMatrix(int index) override;

    int activeMatrix = 0;    // the one that may be edited
    OpticsUnits units;
    bool readOnly;
};

// With the sizes that a beam has behind the matrix.
class TOpticMatrixAndBeamDlg : public TOpticMatrixSimpleDlg {
public:
    enum { BeamSize = 1293 };
    TOpticMatrixAndBeamDlg(Host host, const MATRIX& matrix, const BEAM& beam, const std::string& title, bool readOnly);

protected:
    TOpticMatrixAndBeamDlg(Host host, const MATRIX& matrix, const BEAM& beam, const std::string& title, bool readOnly,
                           Derived);
    QList<Row> MatrixAndBeamRows(int index);
    QLabel* BeamLabel(int id);

    void ShowAll() override;
    void CellTyped(int, int) override { ShowBeam(); }
    void ShowBeam();
    VECTOR GetBeamBehind() const;    // the last matrix, in the units shown

    BEAM inBeam;
};

// Edits the matrix of the caller, which changes on OK only.
class TOpticMatrixSimpleCancelDlg : public TOpticMatrixSimpleDlg {
public:
    enum class EditMode { All = 0, None = 1, LowerTriangle = 2 };
    TOpticMatrixSimpleCancelDlg(Host host, MATRIX& target, const std::string& title, EditMode mode,
                                bool allowUnitSwitch);

protected:
    TOpticMatrixSimpleCancelDlg(Host host, MATRIX& target, const std::string& title, EditMode mode,
                                bool allowUnitSwitch, Derived);
    void ArrangeMatrix(const QList<Row>& above = {});
    void ShowAll() override;
    bool IsEditable(int, int row, int column) const override { return mode == EditMode::All || row >= column; }

private:
    const EditMode mode;
    const bool allowUnitSwitch;
};

// The same for the second-order matrix of one output coordinate, in the units that it has.
class TSecondOrderMatrixDlg : public TOpticMatrixSimpleCancelDlg {
public:
    TSecondOrderMatrixDlg(Host host, MATRIX& target, int output, const std::string& title, EditMode mode);

private:
    void ShowAll() override;
    void CmLoadMatrix(int index) override;
    const int output;
};

// Offers the matrix calculated for a Wien filter. Accepted: matrix and coefficient are taken. The coefficient becomes
// NoValue when the user takes it alone.
class TWienMatrixDlg : public TOpticMatrixSimpleDlg {
public:
    enum { Coefficient = 1256, AcceptCoefficient = 1292 };
    TWienMatrixDlg(Host host, const MATRIX& matrix, double& coefficient);
};
