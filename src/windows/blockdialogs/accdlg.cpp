#include "windows/blockdialogs/accdlg.h"

#include "beamline/blocks/block_optic.h"
#include "beamline/optics/solidangle.h"
#include "nucdata/kinematics.h"
#include "platform/text.h"
#include "ui/attention.h"

#include <QtWidgets>
#include <cmath>
#include <numbers>

static std::string Tidy(double value) { return NumberText("%.2f", value); }

// ---------------------------------------------------------------- one position

TAccLimitDlg::TAccLimitDlg(Host host, double& value, double minimum, double maximum, const std::string& name,
                           const char* unit)
    : Dialog(host, name), value(value), minimum(minimum), maximum(maximum)
{
    Arrange({{Label(Prompt, ("Input the " + name + " value:").c_str()), Edit(Value, Real, 12), unit},
             {"Maximum", Label(Maximum, Format("%.2f", maximum).c_str()), unit},
             {"Minimum", Label(Minimum, Format("%.2f", minimum).c_str()), unit}});
    ShowRow(Maximum, HasValue(maximum));
    ShowRow(Minimum, HasValue(minimum));
    SetText(Value, Format("%.2f", value));
    Control(Value)->setFocus();
    static_cast<QLineEdit*>(Control(Value))->selectAll();
    Store([this, shown = Text(Value)] { if (Text(Value) != shown) this->value = Number(Value); });
}

void TAccLimitDlg::accept()
{
    const double typed = Number(Value);
    const bool low = HasValue(minimum) && typed < minimum, high = HasValue(maximum) && typed > maximum;
    if (low || high) {
        user.Show(Box::Note,
                  "Check the input value!\nShould be: \"Value\"" + std::string(low ? " >= " : " <= ") +
                      Tidy(low ? minimum : maximum),
                  Attention);
        return;
    }
    Dialog::accept();
}

// ---------------------------------------------------------------- mrad and degrees

TAngleDM_Dlg::TAngleDM_Dlg(Host host, double& x_mrad, double& y_mrad) : Dialog(host, "mrad <--> degrees")
{
    constexpr char unsignedNumber[] = "0-9.";
    Arrange({{"Horizontal ±", Edit(XMrad, unsignedNumber, 12), "mrad", Edit(XDegrees, unsignedNumber, 12), "degrees"},
             {"Vertical ±", Edit(YMrad, unsignedNumber, 12), "mrad", Edit(YDegrees, unsignedNumber, 12), "degrees"}});
    double* const values[] = {&x_mrad, &y_mrad};
    for (int i : {0, 1}) {
        const int mrad = XMrad + 2 * i, degrees = mrad + 1;
        double& value = edited[i] = *values[i];
        SetNumber(mrad, "%.2f", value);
        SetNumber(degrees, "%.3f", RadToDeg(value * 0.001));
        On(mrad, [=, this, &value] {
            value = Number(mrad);
            SetNumber(degrees, "%.3f", RadToDeg(value * 0.001));
        });
        On(degrees, [=, this, &value] {
            value = DegToRad(Number(degrees)) * 1000;
            SetNumber(mrad, "%.2f", value);
        });
        Store([=, &value] { *values[i] = value; });
    }
}

// ---------------------------------------------------------------- acceptances and slits

const TAccDlg::Plane TAccDlg::planes[2] = {
    {"Horizontal Slit", "x", "a",
     {"L", "Left", LeftSlit, LeftSlider, LeftLimit},
     {"R", "Right", RightSlit, RightSlider, RightLimit},
     XTogether, XApart, XShow, XUse, XDispersion, XMomentum,
     AngleX, AngleXUse, AngleXDispersion, AngleXMomentum, ApertureXUse},
    {"Vertical Slit", "y", "b",
     {"B", "Bottom", BottomSlit, BottomSlider, BottomLimit},
     {"T", "Top", TopSlit, TopSlider, TopLimit},
     YTogether, YApart, YShow, YUse, YDispersion, YMomentum,
     AngleY, AngleYUse, AngleYDispersion, AngleYMomentum, ApertureYUse}};

TAccDlg::TAccDlg(Host host, BLOCK& block)
    : Dialog(host, block.GetName()), block(block),
      angleShape(block.IsOptical() ? static_cast<BLOCK_Optic&>(block).acceptanceShape : 0)
{
    RestoreOnCancel(block.planes[0].slits, block.planes[1].slits);
    if (const BLOCK_Optic* line = FindOpticalUpstream(&block))
        for (int i : {0, 1}) {
            auto element = [&](int row) {
                return std::abs(line->cumulative(row, 5)) < 0.001 ? 0 : line->cumulative(row, 5);
            };
            dispersion[i] = element(2 * i);
            angularDispersion[i] = element(2 * i + 1);
        }

    const bool material = block.IsMaterialBlock();
    QWidget* shape = Group("Slits shape (see *)",
                           {{InLine(Choice(SlitRectangle, {"Rectangle", "Ellipse"}, block.slitShape))},
                            {"* Ellipses and apertures: Monte Carlo mode only.\n"
                             "\"Distribution\" uses only rectangular slits."}});
    QList<Row> slits{{SlitBox(0), SlitBox(1)}, {shape}};
    if (!material) slits.last() << ApertureBox();
    auto* frame =
        Group(QString("\"%1\" block : Apertures (throughout), Slits (%2)")
                  .arg(QString::fromStdString(block.GetName()).replace("&", "&&"), material ? "before" : "after"),
              slits);
    Add(Title, frame);

    QList<Row> rows{{frame}};
    if (!material) rows << Row{AngleBox()};
    Arrange(rows, QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help);
    On(Help, [this] { user.OpenPage(ManualPage("9_2/9_2_85/9_2_91_slits.pdf")); });

    for (int i : {0, 1}) {
        if (material) block.planes[i].useAngularAcceptance = false;    // a layer limits no angles
        SwitchSymmetry(i);
        SwitchSlits(i);
    }
    if (!material) ShowAngles();

    auto ellipseNeedsBoth = [this](int ellipse, int x, int y, const char* frame) {
        Require([=, this] { return !IsChecked(ellipse) || IsChecked(x) == IsChecked(y); },
                "X and Y slits in the\nElliptical mode should\nbe together turned on,\nor turned off.\nCheck settings!",
                frame);
    };
    ellipseNeedsBoth(SlitEllipse, XUse, YUse, "frame: Slits");
    if (block.IsOptical()) ellipseNeedsBoth(AngleEllipse, AngleXUse, AngleYUse, "frame: Angular Acceptance");
    if (!material) ellipseNeedsBoth(ApertureEllipse, ApertureXUse, ApertureYUse, "frame: Apertures");
    Store([this] { StoreSwitches(); });
}

void TAccDlg::StoreSwitches()
{
    for (int i : {0, 1}) {
        const Plane& p = planes[i];
        BLOCK_Component& component = block.planes[i];
        component.slits.SetUsed(IsChecked(p.use));
        component.slits.SetShown(IsChecked(p.show));
        if (block.IsMaterialBlock()) continue;
        component.slits.SetApertureUsed(IsChecked(p.apertureUse));
        component.useAngularAcceptance = IsChecked(p.angleUse);
        component.angularAcceptance_mrad = acceptance[i];
    }
    if (block.IsOptical()) static_cast<BLOCK_Optic&>(block).acceptanceShape = angleShape;
}

// The buttons and sliders of both slits of a plane, laid out as the slits stand: side by side, or above each other.
QWidget* TAccDlg::SlitBox(int plane)
{
    const Plane& p = planes[plane];
    SlitLimits& slits = block.planes[plane].slits;
    QList<Cell> limit, slit, slider;
    for (const Edge* edge : {&p.low, &p.high}) {
        const bool high = edge == &p.high;
        limit << Button(edge->limit, "");
        slit << Beside({Button(edge->slit, ""), "mm"});
        auto* control = Slider(edge->slider, 0, 1);
        control->setOrientation(plane == 0 ? Qt::Horizontal : Qt::Vertical);
        control->setTickPosition(QSlider::TicksBothSides);
        slider << control;
        On(edge->slider, [=, this] { ReadSlider(plane, high); });
        On(edge->slit, [=, this] { AskPosition(plane, high); });
        On(edge->limit, [=, this] { AskLimit(plane, high); });
    }

    auto* place = new QGridLayout;
    place->setSpacing(8);
    auto add = [&](const Cell& cell, int row, int column, int rows = 1, int columns = 1) {
        if (cell.inner) place->addLayout(cell.inner, row, column, rows, columns);
        else place->addWidget(cell.widget, row, column, rows, columns);
    };
    if (plane == 0) {
        for (int i : {0, 1}) {
            add(limit[i], 0, i);
            add(slit[i], 1, i);
            add(slider[i], 2 + i, 0, 1, 2);
        }
    } else {
        add(limit[1], 0, 0);
        add(slit[1], 1, 0);
        add(slit[0], 2, 0);
        add(limit[0], 3, 0);
        for (int i : {0, 1}) add(slider[i], 0, 1 + i, 4, 1);
    }

    auto* together = Radio(p.together, "conjointly");
    auto* apart = Radio(p.apart, "separately");
    auto* ways = new QButtonGroup(this);
    ways->addButton(together);
    ways->addButton(apart);
    Check(slits.IsSymmetric() ? p.together : p.apart);
    for (int id : {p.together, p.apart}) On(id, [=, this] { SwitchSymmetry(plane); });
    auto* use = CheckBox(p.use, "Use in Calculations");
    Check(p.use, slits.IsUsed());
    On(p.use, [=, this] { SwitchSlits(plane); });
    auto* show = CheckBox(p.show, "Show in schematics");
    Check(p.show, slits.IsShown());

    auto* values = Rows(
        {{QString("Dispersion (%1|d)").arg(p.position), Label(p.dispersion, Tidy(dispersion[plane]).c_str()), "mm/%"},
         {"Momentum acceptance, total", Label(p.momentum), "%"}});
    return Group(p.title, {{InLine({{use}, {show}})}, {InLine({{together}, {apart}})}, {place}, {values}});
}

QWidget* TAccDlg::AngleBox()
{
    QList<Row> rows{{Gap(), Gap(), Gap(), Gap(), "Dispersion", Gap(), "Momentum acceptance"}};
    for (int i : {0, 1}) {
        const Plane& p = planes[i];
        const BLOCK_Component& component = block.planes[i];
        rows << Row{i ? "Vertical ±" : "Horizontal ±",
                    Edit(p.angle, "0-9."),
                    "mrad",
                    CheckBox(p.angleUse, "Use in Calculations"),
                    QString("(%1|d)").arg(p.slope),
                    Beside({Label(p.angleDispersion, Tidy(angularDispersion[i]).c_str()), "mrad/%"}),
                    Beside({Label(p.angleMomentum), "%"})};
        SetNumber(p.angle, "%.2f", component.angularAcceptance_mrad);
        Check(p.angleUse, component.useAngularAcceptance);
        acceptance[i] = component.angularAcceptance_mrad;
        On(p.angle, [=, this] {
            acceptance[i] = Number(planes[i].angle);
            ShowAngles();
        });
        On(p.angleUse, &TAccDlg::ShowAngles);
    }
    auto* box = Group("ANGULAR ACCEPTANCE",
                      {{Rows(rows)},
                       {Beside({"Shape", InLine(Choice(AngleRectangle, {"Rectangle", "Ellipse"}, angleShape)),
                                "Solid angle", Label(SolidAngle), "msr", Button(Units, "mrad <-> deg", "units")})}});
    for (int id : {AngleRectangle, AngleEllipse}) On(id, &TAccDlg::ShowAngles);
    On(Units, [this] {
        if (TAngleDM_Dlg(Here(), acceptance[0], acceptance[1]).exec() != Accepted) return;
        for (int i : {0, 1}) SetNumber(planes[i].angle, "%.2f", acceptance[i]);
        ShowAngles();
    });
    return box;
}

QWidget* TAccDlg::ApertureBox()
{
    QList<Cell> use;
    for (int i : {0, 1}) {
        use << CheckBox(planes[i].apertureUse, i ? "Vertical" : "Horizontal");
        Check(planes[i].apertureUse, block.planes[i].slits.IsApertureUsed());
    }
    QList<Cell> shape{InLine(Choice(ApertureRectangle, {"Rectangle", "Ellipse"}, block.apertureShape)),
                      ToolButton(AnalysisHelp, "help", "How slits and apertures are taken into account")};
    On(AnalysisHelp, [this] { user.OpenPage(ManualPage("9_2/9_2_85/9_2_96_slits_analysis.pdf")); });
    return Group("APERTURES",
                 {{"Shape (see *)", Beside(shape)}, {"Use in Calculations", Beside(use)}});
}

// ---- slits and bounds change in the block at once

static std::string MomentumAcceptance(double opening, double dispersion)
{
    return Tidy(std::abs(dispersion) < 1e-10 ? 100 : std::min(100., std::abs(opening / dispersion)));
}

// Distance of the marks below a slider, for half its range.
static int SliderTickStep(double width)
{
    const struct { double below; int step; } steps[] = {{10, 1}, {20, 2}, {50, 5}, {100, 10}, {200, 20}, {500, 50}};
    for (const auto& [below, step] : steps)
        if (width < below) return step;
    return 100;
}

void TAccDlg::ShowSlits(int plane)
{
    const Plane& p = planes[plane];
    const SlitLimits& slits = block.planes[plane].slits;
    const struct { const Edge& edge; double slit, bound; } edges[] = {
        {p.low, slits.GetLeft(), slits.GetLeftBound()},
        {p.high, slits.GetRight(), slits.GetRightBound()}};
    for (const auto& [edge, slit, bound] : edges) {
        SetText(edge.limit, std::string(edge.name) + " limit\n(aperture)\n" + Tidy(bound) + " mm");
        SetText(edge.slit, std::string(edge.letter) + " slit: " + Tidy(slit));
        auto* slider = static_cast<QSlider*>(Control(edge.slider));
        const QSignalBlocker silent(slider);
        slider->setRange(static_cast<int>(slits.GetLeftBound()), static_cast<int>(slits.GetRightBound()));
        slider->setTickInterval(SliderTickStep((slits.GetRightBound() - slits.GetLeftBound()) / 2));
        slider->setValue(static_cast<int>(slit));
    }
    SetText(p.momentum, MomentumAcceptance(slits.GetWidth(), dispersion[plane]));
}

void TAccDlg::ReadSlider(int plane, bool high)
{
    SlitLimits& slits = block.planes[plane].slits;
    const double value = Number((high ? planes[plane].high : planes[plane].low).slider);
    if (high) slits.SetRight(value, CrossingRule::MoveRight);
    else slits.SetLeft(value, CrossingRule::MoveLeft);
    ShowSlits(plane);
}

void TAccDlg::AskPosition(int plane, bool high)
{
    SlitLimits& slits = block.planes[plane].slits;
    const std::string name = (high ? planes[plane].high : planes[plane].low).name;
    double value = high ? slits.GetRight() : slits.GetLeft();
    if (TAccLimitDlg(Here(), value, slits.GetLeftBound(), slits.GetRightBound(), name + " position").exec() != Accepted)
        return;
    if (high) slits.SetRight(value, CrossingRule::MoveLeft);
    else slits.SetLeft(value, CrossingRule::MoveRight);
    ShowSlits(plane);
}

void TAccDlg::AskLimit(int plane, bool high)
{
    SlitLimits& slits = block.planes[plane].slits;
    const std::string name = (high ? planes[plane].high : planes[plane].low).name;
    double value = high ? slits.GetRightBound() : slits.GetLeftBound();
    if (TAccLimitDlg(Here(), value, high ? slits.GetLeftBound() : NoValue, high ? NoValue : slits.GetRightBound(),
                     name + " limit").exec() != Accepted)
        return;
    if (high) slits.SetRightBound(value, CrossingRule::MoveLeft);
    else slits.SetLeftBound(value, CrossingRule::MoveRight);
    ShowSlits(plane);
}

// Slits that move conjointly are set by the right, or top, one.
void TAccDlg::SwitchSymmetry(int plane)
{
    const Plane& p = planes[plane];
    const bool together = IsChecked(p.together);
    block.planes[plane].slits.SetSymmetric(together);
    Enable(p.low.limit, !together);
    for (int id : {p.low.slit, p.low.slider}) Enable(id, !together && IsChecked(p.use));
    ShowSlits(plane);
}

void TAccDlg::SwitchSlits(int plane)
{
    const Plane& p = planes[plane];
    const bool use = IsChecked(p.use);
    for (int id :
         {p.show, p.low.slit, p.low.slider, p.high.slit, p.high.slider, p.together, p.apart, p.dispersion, p.momentum})
        Enable(id, use);
    if (use) SwitchSymmetry(plane);
    else Check(p.show, false);
}

void TAccDlg::ShowAngles()
{
    for (int i : {0, 1}) {
        const Plane& p = planes[i];
        for (int id : {p.angle, p.angleDispersion, p.angleMomentum}) Enable(id, IsChecked(p.angleUse));
        SetText(p.angleMomentum, MomentumAcceptance(2 * acceptance[i], angularDispersion[i]));
    }
    const auto [x, y] = acceptance;
    double omega = SolidAngleEllipse(x, y);
    // Up to an eighth of a turn a rectangle is as much larger as in a plane.
    constexpr double eighth_mrad = 250 * std::numbers::pi;
    if (IsChecked(AngleRectangle) && x < eighth_mrad && y < eighth_mrad) omega *= 4 / std::numbers::pi;
    SetText(SolidAngle, Tidy(omega));
}

// ---- end

int TAccDlg::exec()
{
    const BlockKind kind = block.GetKind();
    const bool nothingToSet = kind == BlockKind::Stripper || kind == BlockKind::Wedge || kind == BlockKind::Rotate;
    return nothingToSet ? Rejected : Dialog::exec();
}
