#include "plots/dialogs/methodsdlg.h"

#include "platform/text.h"

#include <QtWidgets>

static std::vector<std::string> NumbersUpTo(size_t last)
{
    std::vector<std::string> numbers;
    while (numbers.size() < last) numbers.push_back(std::to_string(numbers.size() + 1));
    return numbers;
}

TMethodsDlg::TMethodsDlg(Host host, Plot& plot, std::function<void()> redraw)
    : Dialog(host, "One-dimesional Plot Drawing Methods"), plot(plot)
{
    const TMyPlot& first = plot.panes.front();
    const CurveSet& set = std::get<CurveSet>(first.content);
    method = set.style.method;
    Arrange(
        {{Rows(Choice(FirstMethod,
                      {"Simple Line", "Interpolation using 2 points", "Interpolation using 3 points", "Cubic spline",
                       "Horizontal Histogram", "Vertical Histogram", "NO lines"},
                      method)),
          Rows({{CheckBox(Symbols, "Symbols")},
                {CheckBox(Errors, "Errors")},
                {CheckBox(Slits, "\"Slits\"")},
                {CheckBox(Grids, "Grids")},
                {"Line Thickness", ComboBox(Thickness, NumbersUpTo(9))}})},
         {Group("Draw Distribution", {{"N' Plot", ComboBox(Pane, NumbersUpTo(plot.panes.size())), ComboBox(WhichCurve)},
                                      {CheckBox(Visible, "Plot this distribution")}})}});
    SetText(Ok, "Ok");
    SetText(Cancel, "Quit");
    Control(WhichCurve)->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    Check(Symbols, set.style.symbols);
    Check(Errors, set.errors);
    Check(Slits, first.slits);
    Check(Grids, first.grids);
    Choose(Thickness, std::clamp(first.lineThickness, 1, 9) - 1);
    SelectPane();

    On(Pane, &TMethodsDlg::SelectPane);
    On(WhichCurve, &TMethodsDlg::SelectCurve);
    On(Visible, [=, this] {
        FindCurve()->visible = IsChecked(Visible);
        redraw();
    });
    Store([this] {
        for (TMyPlot& pane : this->plot.panes) {
            pane.slits = IsChecked(Slits);
            pane.grids = IsChecked(Grids);
            pane.lineThickness = Chosen(Thickness) + 1;
            auto* curves = std::get_if<CurveSet>(&pane.content);
            if (!curves) continue;
            if (!curves->methodFixed) curves->style.method = method;
            curves->style.symbols = IsChecked(Symbols);
            curves->errors = IsChecked(Errors);
        }
    });
}

Curve* TMethodsDlg::FindCurve()
{
    auto* set = std::get_if<CurveSet>(&plot.panes[Chosen(Pane)].content);
    return set && Chosen(WhichCurve) >= 0 ? &set->curves[Chosen(WhichCurve)] : nullptr;
}

void TMethodsDlg::SelectPane()
{
    std::vector<std::string> names;
    if (const auto* set = std::get_if<CurveSet>(&plot.panes[Chosen(Pane)].content))
        for (const Curve& curve : set->curves)
            names.push_back(QString::fromStdString(curve.legend).remove('$').remove('~').left(48).toStdString());
    SetLines(WhichCurve, names);
    SelectCurve();
}

void TMethodsDlg::SelectCurve()
{
    Enable(Visible, FindCurve());
    Check(Visible, FindCurve() && FindCurve()->visible);
}
