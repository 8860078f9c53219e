/*
 * Builds the fusion dialogs, where the user plots either cross sections against energy or chains
 * of residues at a fixed energy. ComposeFusion creates the controls, connects them and then calls
 * the handlers once to bring the dialog into a consistent state. Remembered choices and the
 * caller's record are merged in the constructor and written back together by StoreChoices. The
 * energy cells hold numbers for shownAxis, and changing the axis converts them by way of the
 * centre-of-mass energy.
 */
#include "plots/choice/fusionplotdlg.h"

#include "nucdata/collision/fusioncompound.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "reactions/fusion/excitationfunction.h"
#include "studies/fission/fissilevalues.h"
#include "windows/choosers/cnsdlg.h"

#include <QtWidgets>

namespace {

constexpr int FusionCalculatorCommand = 10701;
// The list runs from 16 to 16 << 6 = 1024 points.
constexpr int FewestPoints = 16, PointLines = 7;    // each line has twice the points of the one before
constexpr int FissionChannel = 8;
constexpr double HighestEnergy = 1e6;    // as that of a beam

// Indexed by the number of the axis button, which is also cast to FusionEnergyAxis, so the order
// must match that enumeration. Entry 0 is the one in MeV/u.
const char* const EnergyTitles[] = {"Beam energy, MeV/u", "Beam energy, MeV", "Center of mass energy",
                                    "Excitation energy", "Compound recoil energy"};

bool HasFissionChannel() { return Settings().evaporation.channel[FissionChannel] >= 1; }

}  // namespace

TFusionPlotDlg::TFusionPlotDlg(Host host, Celement& residue, PlotTypeChoice& choice, PlotTypeRange& range,
                               FusionPlotChoice& fusion)
    : TFusionPlotDlg(host, "Fusion cross-section plot", "FR", residue, choice, range, fusion)
{
    // The list and its label are shown after composing, because the base constructor has hidden
    // the choice of method.
    ComposeFusion({{Rows({MethodRow()})}});
    Show(ListLabel);
    Show(MethodList);
}

TFusionPlotDlg::TFusionPlotDlg(Host host, const std::string& title, const char* tag, Celement& residue,
                               PlotTypeChoice& choice, PlotTypeRange& range, FusionPlotChoice& fusion)
    : FissionChoiceDlg(host, title, choice, range), tag(tag), residue(residue), fusion(fusion)
{
    // A request in the record can switch these two on but not off: a remembered true stays true
    // even if the record says false.
    last.energyDependence |= fusion.energyDependence;
    last.residue |= fusion.residue;
    // Without the channel in the evaporation settings, the remembered wish is dropped, so the
    // disabled box also appears unchecked.
    last.showFissionChannels &= HasFissionChannel();
}

// Rows passed in are already built when this starts, so the handlers called at the end can find
// their controls.
void TFusionPlotDlg::ComposeFusion(const QList<Row>& below)
{
    Add(PlotTypeGroup, Group("Plot", {{Radio(EnergyDependence, "Energy dependence"),
                                       Radio(FixedEnergy, "Fixed energy from reaction")}}));
    Check(last.energyDependence ? EnergyDependence : FixedEnergy);
    // The axis starts at centre of mass, as shownAxis does, so the caller's range must be given in
    // that energy.
    RadioGroup(EnergyAxisGroup, "Function of", EnergyAxis, {std::begin(EnergyTitles), std::end(EnergyTitles)},
               static_cast<int>(FusionEnergyAxis::CentreOfMass));
    Compose({{Control(PlotTypeGroup)}, {Rows({{Control(EnergyAxisGroup), EnergyBox(), ResidueBox()}})}}, below);

    for (int id : {EnergyDependence, FixedEnergy, ResidueYes, ResidueNo, CreateFile})
        On(id, &TFusionPlotDlg::PlotTypeChanged);
    for (int axis = 0; axis < 5; ++axis) On(EnergyAxis + axis, &TFusionPlotDlg::EnergyAxisChanged);
    On(Residue, &TFusionPlotDlg::CmResidue);
    On(File, &TFusionPlotDlg::CmExcitationFile);
    On(Calculator, [this] { commands.Run(FusionCalculatorCommand); });
    Store([this] { StoreChoices(); });
    // Needs the residue and file buttons, whose texts it sets through ShowNames.
    MakeExcitationFileName();
    PlotTypeChanged();
    // The axis is still the one shown, so this first call only sets the title and units and leaves
    // the range unconverted.
    EnergyAxisChanged();
}

QWidget* TFusionPlotDlg::EnergyBox()
{
    std::vector<std::string> points;
    int line = 0;
    for (int i = 0; i < PointLines; ++i) {
        points.push_back(std::to_string(FewestPoints << i));
        if (FewestPoints << i < Options().NP_fusion_plot) line = std::min(i + 1, PointLines - 1);
    }
    // The unit is left empty here, and its label in the third cell gets an id below so that
    // EnergyAxisChanged can write to it.
    Row low = NumberRow(EnergyMin, "min", "", "%.2f", fusion.low, 0, HighestEnergy),
        high = NumberRow(EnergyMax, "max", "", "%.2f", fusion.high, 0, HighestEnergy);
    Add(EnergyUnit, low[2].widget);
    Add(EnergyUnit + 1, high[2].widget);
    QWidget* box =
        Add(EnergyGroup, Group("Energy range", {{Label(EnergyTitle)},
                                                low,
                                                high,
                                                {"Points", ComboBox(Points, points), ""},
                                                {CheckBox(FissionChannels, "Show fission && breakup channels")},
                                                {Button(Calculator, "Fusion calculator", "calculator")}}));
    Choose(Points, line);
    Check(FissionChannels, last.showFissionChannels);
    Enable(FissionChannels, HasFissionChannel());
    Enable(Calculator, commands.IsAllowed(FusionCalculatorCommand));
    return box;
}

QWidget* TFusionPlotDlg::ResidueBox()
{
    QWidget* box = Add(ResidueGroup, Group("Excitation function of a residue",
        {{Beside({Radio(ResidueYes, "Yes"), Radio(ResidueNo, "No (faster)")})},
         {Beside({"Residual", Button(Residue, "")})},
         {CheckBox(OneBarn, "Suggest for the residue ex.function that\nFusion CS always equal to 1 barn")},
         {CheckBox(CreateFile, "Create excitation function file")},
         {Button(File, "file", "save")}}));
    Check(last.residue ? ResidueYes : ResidueNo);
    Check(OneBarn, last.oneBarn);
    return box;
}

void TFusionPlotDlg::StoreChoices()
{
    // The plot type is remembered and passed on alike, whereas the residue is remembered as
    // checked but reaches the record only with an energy dependence. Switching to a fixed energy
    // therefore does not lose the user's residue setting.
    fusion.energyDependence = last.energyDependence = IsChecked(EnergyDependence);
    last.residue = IsChecked(ResidueYes);
    fusion.residue = last.residue && fusion.energyDependence;
    // Writing a file requires an excitation function of a residue, so the box alone is not enough.
    fusion.writeFile = fusion.residue && IsChecked(CreateFile);
    fusion.showFissionChannels = last.showFissionChannels = IsChecked(FissionChannels);
    fusion.oneBarn = last.oneBarn = IsChecked(OneBarn);
    fusion.energyAxis = static_cast<FusionEnergyAxis>(FindChecked(EnergyAxis, 5));
    Options().NP_fusion_plot = FewestPoints << Chosen(Points);
}

void TFusionPlotDlg::PlotTypeChanged()
{
    const bool function = IsChecked(EnergyDependence), ofResidue = IsChecked(ResidueYes);
    // Qt keeps the children of a disabled group disabled, so at a fixed energy the residue cells
    // stay out of use even if they are enabled below.
    for (int id : {EnergyAxisGroup, EnergyGroup, ResidueGroup}) Enable(id, function);
    EnableChainControls(!function);
    // Only the fusion-fission dialog has this group; the stage matters for chains, not for the
    // energy dependence.
    if (Has(StageGroup)) Show(StageGroup, !function);
    for (int id : {Residue, OneBarn, CreateFile}) Enable(id, ofResidue);
    Enable(File, ofResidue && IsChecked(CreateFile));
}

// The range stays that of the same collisions.
void TFusionPlotDlg::EnergyAxisChanged()
{
    const int number = FindChecked(EnergyAxis, 5);
    const auto axis = static_cast<FusionEnergyAxis>(number);
    SetText(EnergyTitle, EnergyTitles[number]);
    for (int i : {0, 1}) SetText(EnergyUnit + i, number == 0 ? "MeV/u" : "MeV");
    // Comes after the texts are set, so that they are filled even when there is nothing to
    // convert.
    if (axis == shownAxis) return;
    const C_fusion_compound compound(Projectile(), TargetMaterial());
    // The conversion is done only with a known Q value, and a cell without a number is left as it
    // is. Negative results are raised to 0, the lower limit of the cells: -30 MeV would be written
    // as 0.
    if (HasValue(compound.GetQValue()))
        for (int id : {EnergyMin, EnergyMax})
            if (const double shown = Value(id); HasValue(shown))
                SetNumber(id, "%.3f", std::max(EnergyFromCM(compound, EnergyToCM(compound, shown, shownAxis), axis), 0.));
    shownAxis = axis;
}

void TFusionPlotDlg::MakeExcitationFileName()
{
    const Compound& target = TargetMaterial();
    const int isotope = C_fusion_compound(Projectile(), target).GetTarget().GetA();
    // The tag, FR or FF, keeps the files of the two reactions apart for the same projectile,
    // target and residue. The new name replaces one that the user chose before.
    Paths().excitationFunctionFile =
        TrimBlanks(Format("%s_%d%s_%s_%s.kexf", Projectile().GetName().c_str(), isotope, target.GetTitle(0).c_str(), tag,
                          residue.GetName().c_str()), true);
    ShowNames();
}

void TFusionPlotDlg::ShowNames()
{
    SetText(Residue, residue.GetName());
    SetText(File, ExtractFileName(Paths().excitationFunctionFile, true));
}

void TFusionPlotDlg::CmResidue()
{
    // The chooser works on the caller's residue itself; the file name is made anew only if the
    // user accepts.
    if (TCNSDlg(Here(), residue, "Residue", ChartButton::None).exec() == Accepted) MakeExcitationFileName();
}

void TFusionPlotDlg::CmExcitationFile()
{
    const std::string directory = Paths().userDir + "CrossSections";
    std::string& file = Paths().excitationFunctionFile;
    const std::string chosen =
        user.SaveName("Excitation function files (*.kexf)|*.kexf", AbsolutePath(file, directory));
    // An empty answer leaves the old name. Otherwise the path is kept relative to the
    // CrossSections directory, the same base used to open the chooser.
    if (!chosen.empty()) file = RelativePath(chosen, directory);
    ShowNames();
}

TFusFissionPlotDlg::TFusFissionPlotDlg(Host host, Celement& residue, PlotTypeChoice& choice, PlotTypeRange& range,
                                       FusionPlotChoice& fusion, FissionPlotChoice& fission)
    : TFusionPlotDlg(host, "Fusion-Fission cross section plot", "FF", residue, choice, range, fusion)
{
    // Nothing here lets the user enter an energy, so the record must not keep a manual one in
    // force.
    fission.manual = false;
    // Must precede the rows, which show the cross sections, barrier and mean energy that it puts
    // into the record.
    const double fusion_mb = CalcFusionFissionValues(fission, user.Watch("Fusion-Fission").get());
    QList<Row> values = {
        ValueRow(FusionCrossSection, "Fusion cross section", "%.2f", fusion_mb, "mb"),
        ValueRow(FissionCrossSection, "Fusion-fission cross section", "%.1f", fission.crossSection_mb, "mb")};
    Row compound = {Group("Compound nucleus", values << FissileRows(fission))};
    // The stage group is made here, before ComposeFusion runs, so PlotTypeChanged already finds it
    // and can hide it for an energy dependence.
    ComposeFusion({{Rows({compound << ModeRow(FissionPlotMode::CrossSections, fission)})}});
}
