#include "dialogs/materials/blocks/wedgedlg.h"

#include "dialogs/materials/degrader/curveddlg.h"
#include "dialogs/materials/degrader/curvedwedgedlg.h"
#include "dialogs/materials/degrader/customshapedlg.h"
#include "nucdata/reglage.h"
#include "ui/icons.h"

#include <QtWidgets>

TWedgeDlg::TWedgeDlg(Host host, BLOCK_Wedge& wedge)
    : TThicknessBlockDlg(host, wedge, General), wedge(wedge), data(wedge)
{
    material.ClearFlags(ThicknessUnit::MicronPath);    // a wedge is given by its thickness on the central trajectory
    QList<Row> rows = MaterialRows({}, {DefectGroup("Thickness defect (!!)", "%.4f")});
    rows << Row{Evenly({ProfileBox(), EdgeBox()})};
    rows << BlockRows({Button(CalculateThickness, "Calculate the Wedge thickness\nfrom Previous && Next optical\n"
                                                  "blocks for the setting fragment", "calculator")});
    Arrange(rows);
    for (int id : {EffectiveGroup, AngleGroup}) Show(id, false);
    Enable(CalculateThickness, data.tunedBefore && data.tunedBehind);
    Check(Profile + int(wedge.GetProfileMode()));
    StartBlock();
    ShowSlope();

    for (int mode = 0; mode < 4; ++mode)
        On(Profile + mode, [=, this] {
            this->wedge.SetProfileMode(WedgeProfile(mode));
            UpdateDerivedValues();
            ShowSlope();
        });
    On(WedgeAngle, [this] {
        this->wedge.SetAngle(Number(WedgeAngle));
        UpdateDerivedValues();
    });
    On(CalculateThickness, &TWedgeDlg::CmCalculateThickness);
    OnDesign<TCurvedWedgeDlg>(CalculateWedgeAngle);
    OnDesign<TCurvedDlg>(CurvedProfileDialog);
    OnDesign<TCustomShapeDlg>(CustomShapeDialog);
}

template <class Degrader>
void TWedgeDlg::OnDesign(int button)
{
    On(button, [this] {
        if (!Degrader(Here(), data).exec()) return;
        UpdateDerivedValues();
        ShowSlope();
    });
}

// ---------------------------------------------------------------- layout

QWidget* TWedgeDlg::Warning(int id, const char* text)
{
    auto* picture = new QLabel;
    picture->setPixmap(Icon("warning").pixmap(fontMetrics().height()));
    auto* line = new QWidget;
    line->setLayout(Beside({picture, text}));
    line->layout()->setContentsMargins({});
    return Add(id, KeepPlace(line));
}

QWidget* TWedgeDlg::ProfileBox()
{
    const auto design = [this](int id, const char* text) { return Evenly({Button(id, text, "wedge")}); };
    return Group(
        "Degrader profile",
        {{Radio(Profile, "Wedge profile"), design(CalculateWedgeAngle, "Calculate angle"), Gap()},
         {Radio(Profile + 1, "Homogeneous")},
         {Radio(Profile + 2, "Curved profile"), design(CurvedProfileDialog, "Curved profile dialog"),
          Label(ProfileFile)},
         {Radio(Profile + 3, "Custom shape"), design(CustomShapeDialog, "Custom shape dialog"), Label(CustomFile)},
         {"Angle (mrad)", KeepPlace(Edit(WedgeAngle, Signed, 15)), Gap()},
         {Warning(NoProfileWarning,
                  "The current curved profile is not defined!\n"
                  "The code will use Homogeneous profile!")}});
}

QWidget* TWedgeDlg::EdgeBox()
{
    return Group("Position - thickness ", {{Gap(), "left", "right", Gap()},
                                           {"Slit", Label(LeftSlit), Label(RightSlit), "mm"},
                                           {"Thickness", Label(LeftThickness), Label(RightThickness), Label(EdgeUnit)},
                                           {"d / R =", Label(RangeRatio)},
                                           {Warning(EdgeWarning, "The wedge ends inside the slit")},
                                           {Warning(EnergyWarning, "The setting fragment stops")},
                                           {Warning(WideSlitWarning, "The Slit is wider\nthan profile degrader")}});
}

// ---------------------------------------------------------------- what follows from the cells

void TWedgeDlg::UpdateDerivedValues()
{
    using enum WedgeProfile;
    const WedgeProfile profile = wedge.GetProfileMode();
    const bool thick = wedge.GetThickness() > 0;
    for (int mode = 0; mode < 4; ++mode) Enable(Profile + mode, thick);
    SetReadOnly(WedgeAngle, !thick || profile != Wedge);
    Enable(CalculateWedgeAngle, thick && profile == Wedge);
    Enable(CurvedProfileDialog, thick && profile == Curved);
    Enable(CustomShapeDialog, thick && profile == Custom);

    CurvedProfileBase* used = nullptr;
    if (profile == Curved) used = wedge.profile.get();
    if (profile == Custom) used = wedge.customShape.get();
    const bool missing = (profile == Curved || profile == Custom) && !used;
    Show(NoProfileWarning, missing);
    Show(WedgeAngle, !missing);
    if (used) used->CalcFromThickness(material.GetThicknessInUnit(ThicknessUnit::MicronPath));
    if (profile != Wedge) ShowSlope();
    SetText(ProfileFile,
            DescribeStorage(wedge.HasProfile(), wedge.IsProfileReadInternal(), wedge.GetProfileFileName()));
    SetText(CustomFile,
            DescribeStorage(wedge.HasCustomShape(), wedge.IsCustomReadInternal(), wedge.GetCustomFileName()));

    data.FindUpstreamSlitLimits();
    ShowSlitEdges();
    ShowRangeRatio(SettingFragment(), data.energyBefore_MeVu);
    energyValid = data.energyBehind_MeVu > 0;
    Show(EdgeWarning, !edgesValid);
    Show(EnergyWarning, !energyValid);
    Show(WideSlitWarning, !slitInsideProfile);
}

void TWedgeDlg::ShowSlope() { SetNumber(WedgeAngle, "%.4f", wedge.GetSlope()); }

void TWedgeDlg::ShowSlitEdges()
{
    const CurvedProfile* const foil = wedge.GetProfileMode() == WedgeProfile::Curved ? wedge.profile.get() : nullptr;
    const struct { bool exists; double x_mm; int slit, thickness; } edges[] = {
        {data.HasLeftSlit(), data.leftSlit_mm, LeftSlit, LeftThickness},
        {data.HasRightSlit(), data.rightSlit_mm, RightSlit, RightThickness}};
    edgesValid = slitInsideProfile = true;
    for (const auto& [exists, x_mm, slit, thickness] : edges) {
        const bool outside = exists && foil && (x_mm < -foil->X0_mm || x_mm > foil->L_mm - foil->X0_mm);
        slitInsideProfile &= !outside;
        Ctarget edge = material;
        if (exists && !outside) {
            const bool linear = wedge.GetProfileMode() == WedgeProfile::Wedge && wedge.GetThickness() != 0;
            edge.SetThickness(
                linear ? wedge.GetUnlimitedThicknessAt(x_mm, wedge.GetAngle()) : wedge.GetThicknessAt(x_mm),
                ThicknessUnit::MgCm2Path);
            SetNumber(thickness, "%.2f", edge.GetThicknessInUnit(material.GetUnit()));
        } else {
            SetText(thickness, " ");
        }
        SetText(slit, DescribeSlitBound(exists, x_mm));
        edgesValid &= wedge.orientation == 0 ? edge.GetEntry3() >= 0 : edge.GetEntry3() <= 0;    // else a reversed line
    }
    SetText(EdgeUnit, material.GetUnitName());
}

void TWedgeDlg::CmCalculateThickness()
{
    const int unit = material.GetUnit();
    material.SetThickness(CalcThicknessFromNeighbours(data), ThicknessUnit::MgCm2Path);
    material.SetUnit(unit);
    SetNumber(Thickness + GetInputCell(), "%.3f", material.GetThickness());
    ShowThicknesses(GetInputCell());
}

void TWedgeDlg::accept()
{
    if (!(edgesValid && energyValid && slitInsideProfile) &&
        user.Show(Box::YesNo, "Do You still want to save \n the wedge characteristics?", " Wrong settings!") !=
            Answer::Yes)
        return;
    TThicknessBlockDlg::accept();
    if (result() == Accepted) commands.Run(CheckRates);
}
