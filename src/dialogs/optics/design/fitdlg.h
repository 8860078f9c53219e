#pragma once

#include "dialogs/optics/matrix/opticmatrixdlg.h"

class BLOCK_Fit;

// A constraint of the optics fit: which element of the global map, or which size of the beam, shall have which value at
// this place. Value and accuracy are in mm, mrad and %, whatever the matrix is shown in. Cancel keeps a new name.
class TFitDlg : public TOpticMatrixAndBeamDlg {
public:
    enum {
        Value = 11300, Accuracy = 11301, Card = 11302, Typical = 11304, Name = 11305, Relation = 11307,
        ValueUnit = 11310, AccuracyUnit = 11311,
        Element = 11401,    // + the constraint
        Active = 11450, SecondValue = 11461, Aberration = 11462, Code = 11463,    // three digits
        AberrationList = 11467, SecondOrderMaps = 11468, OptimumBeam = 11469,
        SecondValueUnit = 11470, AberrationUnit = 11471, Radius = 1299, RadiusUnit = 1255
    };
    TFitDlg(Host host, BLOCK_Fit& block);

private:
    QWidget* ElementButton(int constraint);
    Cell MatrixPlace(int index, int row, int column) override;
    QWidget* ElementBox();
    QWidget* SecondOrderBox();
    QWidget* ConstraintBox();
    QLayout* Buttons();

    void ShowAll() override;
    void ShowConstraint();

    BLOCK_Fit& block;
    class QButtonGroup* elements;
};

QPixmap DrawTypicalConstraints();
