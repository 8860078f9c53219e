#pragma once

#include "dialogs/materials/degrader/profilebasedlg.h"
#include "transport/degrader/customshape.h"

// A degrader of free shape: found point by point, or given by a polynomial.
class TCustomShapeDlg : public TProfileBaseDlg {
public:
    enum {
        Order = 13371, FitLeft = 13372, FitRight = 13373, Fit = 13370,
        CoefficientLabel = 13300, Coefficient = 13310, CoefficientUnit = 13320    // + power
    };
    TCustomShapeDlg(Host host, BLOCK_Wedge_Dlg& data);

private:
    QList<Row> PolynomialRows();
    void ShowCoefficients();
    void OrderChanged();
    void UpdateProfileView() override;

    void CmCalculate() override;
    void SearchShape();
    void PolynomialShape();
    bool Recalculate();                   // the results of the working shape as it stands
    bool TakeResults(ShapeResults found);    // false after a message
    void TellOfNegativeThickness();
    void CmPlot() override;
    void CmFitPolynomial();

    WedgeAngles polynomial;
    double fitLeft_mm, fitRight_mm;
    std::optional<ShapeResults> results;
};
