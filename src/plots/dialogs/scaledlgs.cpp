#include "plots/dialogs/scaledlgs.h"

#include "platform/text.h"
#include "ui/markup.h"

#include <QtWidgets>

QList<Row> TChoicePlotDlg::PaneRows(const Plot& plot, std::function<void()> pressed)
{
    const size_t count = std::min(plot.panes.size(), MostPanes);
    std::vector<std::string> numbers;
    auto* buttons = new QGridLayout;
    for (int place = 0; place < int(MostPanes); ++place) {
        // More than three panes are numbered down the columns.
        const size_t pane = count > 3 ? 2 * (place % 3) + place / 3 : place;
        buttons->addWidget(Button(FirstButton + place, std::to_string(pane + 1).c_str()), place / 3, place % 3);
        if (pane >= count || !plot.panes[pane].visible) Show(FirstButton + place, false);
        On(FirstButton + place, [=, this] {
            Choose(Pane, pane);
            pressed();
        });
        if (numbers.size() < count) numbers.push_back(std::to_string(place + 1));
    }
    return {{Beside({"N' Plot", ComboBox(Pane, numbers)})}, {Group("order", {{buttons}})}};
}

TChoicePlotDlg::TChoicePlotDlg(Host host, const Plot& plot, int& pane) : Dialog(host, "Choose a number of plot")
{
    Arrange(PaneRows(plot, [this] { accept(); }));
    Store([this, &pane] { pane = Chosen(Pane); });
}

TSetAxisDlg::TSetAxisDlg(Host host, Plot& plot) : TChoicePlotDlg(host, "Change axis scales"), plot(plot)
{
    const auto cell = [this](int id) { return Edit(id, Real, 14); };
    const auto title = [this](int id) {    // of the axis; it names the unit
        QLabel* const label = Label(id);
        label->setTextFormat(Qt::RichText);
        return label;
    };
    QLayout* const cells = Rows({{"X min", cell(XMin), "X max", cell(XMax), title(XTitle)},
                                 {"Y min", cell(YMin), "Y max", cell(YMax), title(YTitle)}});
    Arrange(QList<Row>{{cells}} + PaneRows(plot, [this] { ShowLimits(); }));
    On(Pane, &TSetAxisDlg::ShowLimits);
    ShowLimits();
    Store([this] {
        PlotAxes& axes = this->plot.panes[Chosen(Pane)].axes;
        axes.Set({ReadLimit(XMin), ReadLimit(XMax)}, axes.x.GetScale(), {ReadLimit(YMin), ReadLimit(YMax)},
                 axes.y.GetScale());
    });
}

void TSetAxisDlg::ShowLimits()
{
    const PlotAxes& axes = plot.panes[Chosen(Pane)].axes;
    SetText(XTitle, MarkupToHtml(QString::fromStdString(axes.x.title)).toStdString());
    SetText(YTitle, MarkupToHtml(QString::fromStdString(axes.y.title)).toStdString());
    ValueRange x = axes.x.GetLimits();
    if (axes.x.IsReversed()) std::swap(x.low, x.high);
    int i = 0;
    for (double limit : {x.low, x.high, axes.y.GetLimits().low, axes.y.GetLimits().high}) {
        SetNumber(XMin + i, "%g", limits[i] = limit);
        shown[i] = Text(XMin + i);
        ++i;
    }
}

// An untouched cell keeps the digits that it does not show.
double TSetAxisDlg::ReadLimit(int id) const { return Text(id) == shown[id - XMin] ? limits[id - XMin] : Number(id); }

TPlotLinLogDlg::TPlotLinLogDlg(Host host, Scale& x, Scale& y) : Dialog(host, "Lin/Log switch")
{
    const auto axis = [this](const char* title, int log, Scale& scale) {
        QWidget* group = Group(title, {{Radio(log + 1, "lin")}, {Radio(log, "log")}});
        Check(scale == Scale::Log ? log : log + 1);
        Store([=, this, &scale] { scale = IsChecked(log) ? Scale::Log : Scale::Linear; });
        return group;
    };
    Arrange({{axis("X", XLog, x), axis("Y", YLog, y)}});
    SetText(Ok, "Ok");
    SetText(Cancel, "Quit");
}

TZscaleLinDlg::TZscaleLinDlg(Host host, double& minimum, double& step, const std::string& unit)
    : Dialog(host, "Edit  Z-scale (lin)")
{
    const auto format = [](double value) { return value != 0 && std::abs(value) < 0.001 ? "%.4g" : "%.4f"; };
    Arrange({NumberRow(Minimum, "minimal value =", unit.c_str(), format(minimum), minimum),
             NumberRow(Step, "step =", unit.c_str(), format(step), step)});
}

TZscaleDlg::TZscaleDlg(Host host, double& threshold, double& step, const std::string& unit)
    : Dialog(host, "Edit  Z-scale (log)")
{
    static constexpr double steps[] = {0.1, 0.2, 0.25, 1. / 3, 0.5, 1, 1.5, 2, 3, 4, 5, 10};
    std::vector<std::string> texts;
    for (double decades : steps) texts.push_back(NumberText("%.3g", decades));
    Arrange({NumberRow(Threshold, "Threshold", unit.c_str(), "%.e", threshold),
             {"STEP  =   10  ^", ComboBox(Step, texts), Gap()}});
    const int shown = std::max<int>(std::ranges::upper_bound(steps, step) - steps - 1, 0);
    Choose(Step, shown);
    On(Step, [this] { Control(Step)->setProperty("chosen", true); });
    Store([this, &threshold, &step] {
        if (Control(Step)->property("chosen").toBool()) step = steps[Chosen(Step)];
        if (threshold <= 0) threshold = 1e-10;
    });
}
