#include "utilities/analyzer/analyzerdlg.h"

#include "beamline/optics/matrix.h"
#include "dialogs/optics/beam/beamdlg.h"
#include "platform/novalue.h"
#include "platform/text.h"
#include "plots/showplot.h"
#include "ui/icons.h"
#include "ui/windowtools.h"

#include <QtWidgets>

constexpr const char* FieldFormats[] = {"%.5f", "%.5f", "%.3g", "%.3g"};
constexpr double LeastRadius_m = 0.001;

TBeamAnalyzer::TBeamAnalyzer(Host host) : ToolDialog(host, "Brho(Erho) Analyzer")
{
    const Act calculate = [this] {
        results = TraceAnalyzer(setup);
        ShowResults();
    };
    Arrange({{BeamBox(), BendBox()},
             {ShiftBox(), Group("", {{"Local*  Brho dispersion", Figure(BrhoDispersion), "mm/%"},
                                     {"Local*  Erho dispersion", Figure(ErhoDispersion), "mm/%"},
                                     {"Local*  -- at the beam position; \n For dispersion calculation:  \n"
                                      "X corresponds to V (Brho, Erho), \nposition 0 mm to V_0  (Brho_0,Erho_0)"}})}},
            {},
            {DefaultAction(Calculate, "Calculate", "calculator", calculate),
             Action(PlotRays, "Plot", "plot", [this] { ShowPlot(Here(), MakeAnalyzerPlot(setup, *results)); }),
             QuitButton()});
    ShowBeam();
    changed();
}

QWidget* TBeamAnalyzer::BeamBox()
{
    const auto button = [this](int id, const char* text) { return Action(id, text, "", [this] { CmBeam(); }); };
    return Group("Beam", {{button(ChooseProjectile, "Projectile"), Figure(Name)},
                          {button(ChooseEnergy, "Energy"), Figure(Energy), "MeV/u"},
                          {button(ChooseMomentum, "d P / P "), Figure(MomentumSpread), "%"},
                          {"dErho / Erho", Figure(ErhoSpread), "%"},
                          {button(ChoosePosition, "d X"), Figure(PositionSpread), "mm"},
                          {"Brho", Figure(BeamBrho), "Tm"},
                          {"Erho", Figure(BeamErho), "MJ/C"}});
}

QWidget* TBeamAnalyzer::BendBox()
{
    constexpr const char* units[] = {"Tm", "T", "MJ/C", "KV/m"};
    QList<Row> rows = Radios(FieldChoice, {"Brho_0", "B_0", "Erho_0", "E_0"}, setup.given, [this] {
        FillCells();
        changed();
    });
    for (int i = 0; i < 4; ++i)
        rows[i] << NumberCell(FieldCell + i, Real, FieldFormats[i], setup.fields[i], changed) << units[i];
    rows[0] << Figure(Kind);
    Control(Kind)->setMinimumWidth(fontMetrics().horizontalAdvance("ELECTROSTATIC"));

    QLabel* warning = Label(RadiusWarning);
    warning->setPixmap(Icon("warning").pixmap(fontMetrics().height()));
    return Group(
        "Dipole",
        rows + QList<Row>{
                   {"Radius", NumberCell(Radius, Positive, "%.4f", typedRadius_m, changed), "m", warning},
                   {"d Radius\n(for Plot only)", NumberCell(DrawnWidth, Positive, "%.4f", setup.drawnHalfWidth_m), "m"},
                   {"Angle", NumberCell(Angle, Positive, "%.2f", setup.angle_deg, changed), "deg"},
                   {Switch(UseDrift, "Use the drift block", setup.useDrift, changed)},
                   {"Length", NumberCell(DriftLength, "0-9.eE+ ", "%.4f", setup.drift_m, changed), "m"}});
}

QWidget* TBeamAnalyzer::ShiftBox()
{
    constexpr const char* positions[] = {"- d X", "0", "+ d X"};
    QList<Row> rows = {{Gap(), "- d P / P", "0", "+ d P / P"}};
    for (int j = 2; j >= 0; --j)
        rows << Row{positions[j], Figure(ShiftCell(0, j)), Figure(ShiftCell(1, j)), Figure(ShiftCell(2, j))};
    return Add(ShiftGroup, Group("", rows));
}

void TBeamAnalyzer::CmBeam()
{
    BEAM sizes(setup.dX_mm, 0, 0, 0, 0, setup.dP_percent);
    if (!EditBeam(Here(), setup.projectile, {.emittance = &sizes, .mode = BeamRequest::SizeAndMomentum})) return;
    setup.dX_mm = sizes[0];
    setup.dP_percent = sizes[5];
    ShowBeam();
    changed();
}

void TBeamAnalyzer::ShowBeam()
{
    SetText(Name, setup.projectile.GetName());
    SetValue(Energy, "%.3f", setup.projectile.energy_MeVu);
    SetValue(MomentumSpread, "%.2f", setup.dP_percent);
    SetValue(PositionSpread, "%.2f", setup.dX_mm);
    SetValue(BeamBrho, "%.4f", setup.GetBeamBrho());
    SetValue(BeamErho, "%.4g", setup.GetBeamErho());
    SetText(ErhoSpread, Format("+%.1f  &  -%.1f", setup.GetErhoSpread(1), setup.GetErhoSpread(-1)));
}

void TBeamAnalyzer::RecalcFields()
{
    for (int i = 0; i < 4; ++i) SetReadOnly(FieldCell + i, i != setup.given);
    const bool hasRadius = typedRadius_m >= LeastRadius_m, sound = HoldNumbers();
    Show(RadiusWarning, !hasRadius);
    Enable(Calculate, hasRadius && sound);
    if (hasRadius) {
        setup.radius_m = typedRadius_m;
        setup.FollowGivenField();
    }
    for (int i = 0; i < 4; ++i)
        if (i != setup.given) SetValue(FieldCell + i, FieldFormats[i], sound ? setup.fields[i] : NoValue);
    SetText(Kind, setup.IsMagnetic() ? "MAGNETIC" : "ELECTROSTATIC");
    Enable(DriftLength, setup.useDrift);
    SetText(ShiftGroup, Format("Shift(mm) from central axis at the end of %s", setup.useDrift ? "DRIFT" : "DIPOLE"));
}

void TBeamAnalyzer::ShowResults()
{
    const auto show = [this](int id, const char* format, double value) {
        HasValue(value) ? SetValue(id, format, value) : SetText(id, "---");
    };
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const double shift_mm = results ? results->rays[i][j].shift_mm : 0;
            if (results) show(ShiftCell(i, j), "%.3g", std::abs(shift_mm) < 0.0001 ? 0 : shift_mm);
            else SetText(ShiftCell(i, j), " ");
        }
    show(BrhoDispersion, "%.2f", results ? results->brhoDispersion : NoValue);
    show(ErhoDispersion, "%.2f", results ? results->erhoDispersion : NoValue);
    Enable(PlotRays, results.has_value());
}
