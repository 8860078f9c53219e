#include "dialogs/materials/degrader/customshapedlg.h"

#include "platform/text.h"
#include "plots/showplot.h"
#include "transport/degrader/degraderplots.h"
#include "ui/windowtools.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

static constexpr int HighestOrder = 4;

TCustomShapeDlg::TCustomShapeDlg(Host host, BLOCK_Wedge_Dlg& data)
    : TProfileBaseDlg(host, data, "Custom Shape degrader  in  dispersive focal plane",
                      CurvedProfileBase::Kind::CustomShape, "Polynomial"),
      polynomial(wedge.polynomial),
      fitLeft_mm(std::lerp(data.leftSlit_mm, data.rightSlit_mm, 0.1)),
      fitRight_mm(std::lerp(data.leftSlit_mm, data.rightSlit_mm, 0.9))
{
    const QList<Row> fit = {
        {Beside({"x-left", Edit(FitLeft, "0-9. -", 8), "x-right", Edit(FitRight, "0-9. -", 8), "mm"})},
        {Beside({Button(Fit, "Fit by a polynom", "fit")})}};
    ArrangeWith({ProfileBoxes(PolynomialRows(), fit)}, {}, "8_5/8_5_028_CustomShapeDegrader.pdf");
    SetNumber(CentralThickness, "%.2f", GetCentralThickness());
    SetNumber(FitLeft, "%.1f", fitLeft_mm);
    SetNumber(FitRight, "%.1f", fitRight_mm);
    polynomial.coef[0] = 0.001 * GetCentralThickness();
    SetReadOnly(Coefficient);
    Choose(Order, polynomial.order - 1);
    OrderChanged();
    StartProfile(wedge.aim == ProfileAim::User ? Achromatic : Mode(wedge.aim));

    const auto polynomialChanged = [this] {
        if (mode == Given) changed = true, UpdateProfileView();
    };
    On(Order, [=, this] { OrderChanged(), polynomialChanged(); });
    for (int k = 1; k <= HighestOrder; ++k)
        On(Coefficient + k, [=, this] {
            if (std::isfinite(Number(Coefficient + k))) polynomial.coef[k] = Number(Coefficient + k);
            polynomialChanged();
        });
    On(FitLeft, [this] { fitLeft_mm = Number(FitLeft); });
    On(FitRight, [this] { fitRight_mm = Number(FitRight); });
    On(Fit, &TCustomShapeDlg::CmFitPolynomial);
    Store([this] { wedge.polynomial = polynomial; });
}

QList<Row> TCustomShapeDlg::PolynomialRows()
{
    const char* const units[] = {"mm", " ", "mm^(-1)", "mm^(-2)", "mm^(-3)"};
    QList<Row> rows = {{"Polynom order", ComboBox(Order, {"1", "2", "3", "4"}), Gap()}};
    for (int k = 0; k <= HighestOrder; ++k) {
        rows << Row{Label(CoefficientLabel + k, Format("a%d =", k).c_str()), Edit(Coefficient + k, Real, 20),
                    Label(CoefficientUnit + k, units[k])};
        for (const Cell& cell : rows.back()) KeepPlaceWhenHidden(cell.widget);
    }
    return rows;
}

void TCustomShapeDlg::ShowCoefficients()
{
    for (int k = 0; k <= HighestOrder; ++k)
        SetText(Coefficient + k, polynomial.coef[k] == 0 ? "0" : NumberText("%.4e", polynomial.coef[k]));
}

void TCustomShapeDlg::OrderChanged()
{
    polynomial.order = Chosen(Order) + 1;
    for (int k = 0; k <= HighestOrder; ++k) {
        for (int column : {CoefficientLabel, Coefficient, CoefficientUnit}) Show(column + k, k <= polynomial.order);
        if (k > polynomial.order) polynomial.coef[k] = 0;
    }
    ShowCoefficients();
}

void TCustomShapeDlg::UpdateProfileView()
{
    if (changed) results.reset();
    TProfileBaseDlg::UpdateProfileView();
    if (mode == Given) Enable(Calculate);
    for (int id : {FitLeft, FitRight, Fit}) Enable(id, mode == Current);
    for (int k = 1; k <= HighestOrder; ++k) Enable(Coefficient + k, mode == Given);
    Enable(Order, mode == Given || mode == Current);
}

// ---------------------------------------------------------------- calculations

void TCustomShapeDlg::CmCalculate()
{
    if (wedge.GetThickness() == 0 || !BuildWorkingGrid()) return;
    UpdateProfileView();
    mode == Given ? PolynomialShape() : SearchShape();
    if (results) CmPlot();
}

void TCustomShapeDlg::SearchShape()
{
    if (!FindTarget()) return;
    ShowAngles(FormulaAngle, CalcDispersivePlaneOptics(data));
    ShapeResults found = SearchCustomShape(working, data, ProfileAim(mode), *user.Watch("Custom shape calculation"));
    if (found.HasNegativeThickness()) {
        TellOfNegativeThickness();
        Recalculate();
    } else {
        TakeResults(std::move(found));
    }
}

void TCustomShapeDlg::PolynomialShape()
{
    if (!FillPolynomialShape(working, polynomial)) TellOfNegativeThickness();
    Recalculate();
}

void TCustomShapeDlg::TellOfNegativeThickness()
{
    Complain(Box::Error, "The shape has been changed! \ndue to negative thickness");
}

bool TCustomShapeDlg::Recalculate()
{
    const bool skip = mode >= Given && user.Show(Box::YesNo, "Do you  want to skip energy and position calculations?",
                                                 "Skip to make faster?") == Answer::Yes;
    if (!FindTarget()) return false;
    ShapeResults found = TraceCustomShape(working, data, !skip, *user.Watch("Custom shape REcalculation"));
    return TakeResults(std::move(found));
}

bool TCustomShapeDlg::TakeResults(ShapeResults found)
{
    if (found.failure == ShapeResults::NothingOnAxis)
        Complain(Box::Error, "Transmission at the central axis\nequal to zero!\n\nCheck settings");
    if (found.failure == ShapeResults::TooFewPoints)
        Complain(Box::Error, "Fewer than three points of the shape\nare transmitted between the slits!\n\n"
                             "Take more intervals or a smaller L");
    if (found.failure == ShapeResults::NoEffect)
        Complain(Box::Error, "No thickness changes the beam at the last block!\n\n"
                             "The wedge must be enabled, and an achromatic shape\nneeds dispersion behind it");
    if (found.failure != ShapeResults::None) return false;
    currentAngle_mrad = working.angle_mrad = found.AngleAtZero();
    results = std::move(found);
    changed = false;
    UpdateProfileView();
    return true;
}

void TCustomShapeDlg::CmPlot()
{
    if (results || (mode == Current && Recalculate()))
        ShowPlot(Here(), MakeCustomShapePlot(data, working, *results, Text(ProfileMode)));
}

void TCustomShapeDlg::CmFitPolynomial()
{
    const ShapeFit fit = FitCustomShape(working, fitLeft_mm, fitRight_mm, polynomial);
    if (!fit.problem.empty()) return Complain(Box::Error, fit.problem);
    ShowLines(Here(), "Polynomial description of already calculated custom shape", fit.report);
    ShowCoefficients();
}
