/*
 * Edits the nuclei, excitation energies and cross sections that stand for the low, middle and high
 * regions, and runs the calculation that proposes values for them. Cells write at once into
 * Options() and the shared regions, so the constructor keeps copies with which reject undoes the
 * changes. A calculation fills regions.hints, and UseHints takes them over into regions.nuclei,
 * which the rows show. The flag hintsCurrent ties this together: each change that could alter the
 * estimate clears it, and UpdateHints then offers a new calculation instead of the plot.
 */
#include "dialogs/models/fission/abrasionfissiondlg.h"

#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/evaporation/apfexdlg.h"
#include "dialogs/models/fission/fissionpropertiesdlg.h"
#include "experiment/document.h"
#include "nucdata/proj.h"
#include "platform/files.h"
#include "platform/mechanismset.h"
#include "platform/paths.h"
#include "plots/showplot.h"
#include "studies/fission/regionplot.h"

static constexpr int OptionsSection = 17;

static double& GetBoundary(int which) { return which == 0 ? Options().BoundaryLow : Options().BoundaryHigh; }
// NaN fails the comparison and infinity fails isfinite, while zero is accepted.
static bool IsUsable(double value) { return value >= 0 && std::isfinite(value); }

// The copy regionsBefore is taken from the shared regions before CheckBeamState can alter them. It
// relies on regions being declared first in the class, as members are initialised in that order.
TAbrasionFissionDlg::TAbrasionFissionDlg(Host host)
    : ModelDialog(OptionsSection, host, "Abrasion-Fission"), regions(AbrasionFissionRegions()), regionsBefore(regions)
{
    OptionRecord& options = Options();
    // These have to be remembered before ShowAll below, because UpdateRegionControls rewrites the
    // mechanism and HML_show even when the user has touched nothing.
    for (int* value : {&options.mechanism, &options.MechanismMask, &options.HML_show}) edited.Remember(*value);
    for (double* value : {&options.BoundaryLow, &options.BoundaryHigh, &options.Zb_coef}) edited.Remember(*value);
    regions.CheckBeamState(true);

    Arrange({{Rows({{Heading(Label(Collision))}, {RegionBox()}, {SettingsBox()}}),
              Group("KOVA++ Abrasion-Ablation calculations to estimate excitation energy regions",
                    {{BoundaryBox()}, {HintBox()}})}});
    OnManualPage(Help, "7_5/kova++_7_5.pdf");
    for (int region = 0; region < 3; ++region) ConnectRegion(region);
    BeamState present;
    present.SetFromBeam();
    ShowBeam(present);
    ShowAll();

    Store([this] {
        // Comes first, so that the regions are saved before the next two lines change their beam
        // and default marks.
        regions.SaveAsPrevious(&Options());
        regions.beam.SetFromBeam();
        regions.ClearDefaultMarks();
    });
}

QWidget* TAbrasionFissionDlg::SettingsBox()
{
    return Group(
        "",
        {{SettingBox(FissileVelocity,
                     "Calculate the velocity of the fissile nuclei with the\n"
                     "velocity model of projectile fragmentation",
                     Options().Velocity)},
         {ActionButton(FissionProperties, "Fission properties", "settings",
                       [this] { SettingsChanged(TFissionPropertiesDlg(Here()).exec()); }),
          ActionButton(EvaporationSettingsButton, "Evaporation settings", "evaporation",
                       [this] { SettingsChanged(TApfDlg(Here(), CurrentNucleus(), TApfDlg::Full).exec()); })},
         {ActionButton(PrefragmentExcitation, "Prefragment excit.energy", "energy", [this] {
              // The prefragment is taken as the projectile less one proton and one neutron, with Z
              // kept at 1 or more and N at 0 or more. For 238U, Z = 92 and N = 146 become 91 and
              // 145; a proton stays Z = 1, N = 0.
              CurrentNucleus().SetBareZN(std::max(Projectile().GetZ() - 1, 1), std::max(Projectile().GetN() - 1, 0));
              SettingsChanged(TApfExDlg(Here(), CurrentNucleus()).exec());
          }),
          ActionButton(RestorePrevious, "Restore previous settings", "again", [this] { CmRestorePrevious(); })},
         {ActionButton(LoadSettings, "Load Fission, Evaporation, Excit.Energy Region settings from file", "open",
                       [this] { CmLoadSettings(); })}});
}

QLayout* TAbrasionFissionDlg::BoundaryBox()
{
    for (int which : {0, 1}) {
        Edit(Boundary + which, Positive, 7);
        // The number is stored unchecked, since a half-typed one may be out of range;
        // CheckEstimateSettings judges it before a calculation and before OK.
        On(Boundary + which, [=, this] {
            GetBoundary(which) = Number(Boundary + which);
            hintsCurrent = false;
            UpdateHints();
        });
    }
    Edit(ZbCoefficient, Positive, 7);
    On(ZbCoefficient, [this] {
        Options().Zb_coef = Number(ZbCoefficient);
        SettingsChanged();
    });
    return Rows({{Beside({"Fission barrier  <  LOW  < ", Control(Boundary), "MeV"})},
                 {Beside({Label(BoundaryEcho), "< MIDDLE <", Control(Boundary + 1), "MeV;    ",
                          Label(BoundaryEcho + 1), "<   HIGH"})},
                 {Reference("Boundary energies for mean values of prefragment excitation energy distributions to "
                            "split\nlow, middle and high energy regions. Recommendation: 2.3 * dEx , where dEx is\n"
                            "excitation energy per abraded nucleon. Default values are equal to 40 & 180 MeV")},
                 {Beside({"coef =", Control(ZbCoefficient), "0.1 < coef < 0.9;    recommendation: 0.75"})},
                 {Reference("determine low Z (element number) where Abrasion-Ablation stops.   "
                            "Zstop = coef * Zbeam")}});
}

QLayout* TAbrasionFissionDlg::HintBox()
{
    QList<Row> hints = {{"", "Nucleus", "Ex (MeV)", "CS (mb)",
                         ActionButton(UseAllHints, "use  \"ALL\" hints  in code", "",
                                      [this] { UseHints({0, 1, 2}); })}};
    const char* const names[] = {"LOW", "MIDDLE", "HIGH", "EM fission"};
    for (int i = 0; i < 4; ++i) {
        hints << Row{names[i], Label(HintNucleus + i), Label(HintExcitation + i), Label(HintCrossSection + i)};
        // The electromagnetic hint has no row of its own among the three regions, so it gets a gap
        // in place of a button.
        if (i == AF_FissileRegion::Electromagnetic) hints.back() << Gap();
        else hints.back() << ActionButton(UseHint + i, i == 0 ? "use in code **" : "use in code", "",
                                          [=, this] { UseHints({i}); });
    }
    Add(HintSums, new QWidget)->setLayout(Beside({Label(HintSumLabel, "L+M+H"), Heading(Label(HintSum)), "mb      ",
                                                  Label(HintSumLabel + 1, "L+M+H+EM"), Heading(Label(HintSum + 1)),
                                                  "mb"}));
    Control(HintSums)->layout()->setContentsMargins({});
    Heading(Label(Status));
    // UpdateHints hides and shows these two, and the layout should not jump when it does.
    for (int id : {HintSums, Status}) KeepPlaceWhenHidden(Control(id));

    return Rows({{ActionButton(CalculateUseAndPlot, "   1. Calculate.      2. Use \"All\" hints in code.      3. Plot",
                               "calculator", [this] { CmCalculateUseAllAndPlot(); })},
                 {Beside({ActionButton(Calculate, "Calculate *", "calculator", [this] { CmCalculate(); }),
                          ActionButton(PlotButton, "Plot", "plot", [this] { CmPlot(); }), Control(Status)})},
                 {Rows(hints)},
                 {Control(HintSums)},
                 {Reference("* -   takes about 0.5 - 1 minute\n"
                            "** - Low-excitation Abrasion-Fission and EM fission results will be used together")}});
}

void TAbrasionFissionDlg::ConnectRegion(int region)
{
    // The handlers below keep this reference, so the elements of regions.nuclei must not move
    // while the dialog is open.
    AF_FissileNucleus& nucleus = regions.nuclei[region];
    for (int id : {MainRegion, TakesPart}) On(id + region, [this] { UpdateRegionControls(); });
    On(Fissile + region, [this, &nucleus] {
        if (!TCNSDlg(Here(), nucleus, "Choose Fissile nucleus", ChartButton::None).exec()) return;
        // From now on the nucleus counts as the user's choice; the two number cells clear the mark
        // likewise.
        nucleus.isDefault = false;
        ShowNuclei(regions.nuclei);
    });
    // Each cell writes its own value only: the others keep the digits that they do not show.
    for (auto [id, value] : {std::pair{Excitation + region, &nucleus.excitation_MeV},
                             std::pair{CrossSection + region, &nucleus.crossSection_mb}}) {
        On(id, [this, id, value, &nucleus] {
            // Text that is no usable number leaves the last good value in place.
            if (!IsUsable(Value(id))) return;
            *value = Value(id);
            nucleus.isDefault = false;
            ShowSum("%.1f", regions.nuclei);
        });
        // A region that does not take part may hold an unusable value without blocking OK.
        Require([this, id, region] { return !IsChecked(TakesPart + region) || IsUsable(Value(id)); });
    }
}

// ---------------------------------------------------------------- showing

void TAbrasionFissionDlg::ShowAll()
{
    const OptionRecord& options = Options();
    const bool isMain = Mechanism::IsAbrasionFission(options.mechanism);
    // The distance from AbrasionFissionLow is the number of the region, 0 to 2. Under any other
    // mechanism the low region is preselected as the main one.
    ShowChoice(isMain ? options.mechanism - Mechanism::AbrasionFissionLow : 0, options.HML_show);
    ShowNuclei(regions.nuclei);
    for (int which : {0, 1}) SetNumber(Boundary + which, "%.1f", GetBoundary(which));
    SetNumber(ZbCoefficient, "%.3f", options.Zb_coef);
    Enable(RestorePrevious, regions.previous.has_value());
    // Has to follow ShowChoice, because it reads the buttons and boxes back to rebuild the
    // options.
    UpdateRegionControls();
    UpdateHints();
}

// The main region always takes part.
void TAbrasionFissionDlg::UpdateRegionControls()
{
    OptionRecord& options = Options();
    // Rebuilt from zero as a bit mask with bit i for region i. With the middle region as main and
    // the low one ticked it becomes 1 | 2 = 3.
    options.HML_show = 0;
    for (int i = 0; i < 3; ++i) {
        const bool isMain = IsChecked(MainRegion + i), takesPart = isMain || IsChecked(TakesPart + i);
        if (isMain) options.mechanism = Mechanism::AbrasionFissionLow + i;
        options.HML_show |= takesPart << i;
        // The main region's box is ticked and locked. When another region becomes main, the former
        // one keeps its tick but can be cleared again.
        Check(TakesPart + i, takesPart);
        Enable(TakesPart + i, !isMain);
        EnableAll({Fissile + i, Excitation + i}, takesPart);
        Show(CrossSection + i, takesPart);
    }
    EnableAbrasionFission(true);
    ShowSum("%.1f", regions.nuclei);
}

void TAbrasionFissionDlg::UpdateHints()
{
    for (int which : {0, 1}) SetNumber(BoundaryEcho + which, "%.1f", GetBoundary(which));
    // The low region's hint stands for the whole calculation: without it no hint can be taken
    // over.
    const bool hasHints = regions.hints[AF_FissileRegion::Low].has_value();
    SetText(Status, hasHints ? "probably settings have been changed" : "no calculations were found");
    Show(Status, !hintsCurrent);
    // Calculate and Plot are never enabled together: outdated hints cannot be plotted, and current
    // ones need no new calculation.
    Enable(Calculate, !hintsCurrent);
    Enable(PlotButton, hintsCurrent);
    // Outdated hints may still be taken over, so these buttons do not depend on hintsCurrent.
    EnableAll({UseAllHints, UseHint, UseHint + 1, UseHint + 2}, hasHints);

    double sum_mb = 0;
    for (int i = 0; i < 4; ++i) {
        const std::optional<AF_FissileNucleus>& hint = regions.hints[i];
        for (int id : {HintNucleus, HintExcitation, HintCrossSection}) SetText(id + i, " ");
        if (!hint) continue;
        SetText(HintNucleus + i, hint->GetName());
        SetNumber(HintExcitation + i, "%.1f", hint->excitation_MeV);
        SetNumber(HintCrossSection + i, "%.1f", hint->crossSection_mb);
        sum_mb += hint->crossSection_mb;
        // The running sum is written after each hint, so the first label ends with the three
        // regions and the second adds the electromagnetic part. Cross sections of 10, 20, 30 and 5
        // mb leave 60 in the first and 65 in the second.
        ShowResult(HintSum + (i == AF_FissileRegion::Electromagnetic), "%.1f", sum_mb);
    }
    // With a hint missing the sums would be partial, so they are hidden.
    Show(HintSums, std::ranges::all_of(regions.hints, [](const auto& hint) { return hint.has_value(); }));
}

// ---------------------------------------------------------------- what the user does

void TAbrasionFissionDlg::SettingsChanged(bool changed)
{
    // Callers pass the result of exec(), so a cancelled dialog leaves the hints current.
    if (!changed) return;
    hintsCurrent = false;
    AnnounceModelChange(commands);
    UpdateHints();
}

bool TAbrasionFissionDlg::CheckEstimateSettings()
{
    const OptionRecord& o = Options();
    // Only the first fault found is reported. The limits themselves pass, so 15, 150, 0.1 and 0.9
    // are accepted, and so are two equal boundaries.
    const char* fault = o.BoundaryLow < 15 || o.BoundaryLow > 150 ? "15 < E_boundary_1 < 150!"
                        : o.BoundaryLow > o.BoundaryHigh          ? "E_bound LOW >\nE_bound HIGH !"
                        : o.Zb_coef < 0.1 || o.Zb_coef > 0.9      ? "0.1 < coef for Zb < 0.9!"
                                                                  : nullptr;
    if (fault) user.Show(Box::Error, fault, "Check cells!");
    return !fault;
}

bool TAbrasionFissionDlg::CmCalculate()
{
    if (!CheckEstimateSettings()) return false;
    // The temporary returned by Watch lives until the whole statement ends, so its pointer stays
    // valid during the run. A run that returns false leaves the hints marked as outdated.
    hintsCurrent = RunAbrasionFission(regions, user.Watch("Abrasion fission").get());
    UpdateHints();
    return hintsCurrent;
}

void TAbrasionFissionDlg::UseHints(std::initializer_list<int> which)
{
    for (int region : which) regions.TakeResultsFrom(region);
    ShowNuclei(regions.nuclei);
    ShowSum("%.1f", regions.nuclei);
}

void TAbrasionFissionDlg::CmCalculateUseAllAndPlot()
{
    // Without a completed calculation nothing is taken over, stored or plotted.
    if (!CmCalculate()) return;
    UseHints({0, 1, 2});
    FinishModelDialog(commands, true, IsChecked(MakeDefault), OptionsSection);
    // The tick has been used by the line above; left on, the next press would pass it again.
    Check(MakeDefault, false);
    CmPlot();
}

void TAbrasionFissionDlg::CmPlot() { ShowPlot(Here(), MakeFissionRegionPlot(regions)); }

void TAbrasionFissionDlg::CmRestorePrevious()
{
    // The dereference relies on ShowAll, which enables the button only when previous holds a
    // value.
    if (!TAbrasionFissionRestoreDlg(Here(), *regions.previous).exec()) return;
    regions.RestorePrevious(Options());
    regions.beam.SetFromBeam();    // they are meant for this beam now; else the next look at them would reset them
    hintsCurrent = false;
    ShowAll();
}

void TAbrasionFissionDlg::CmLoadSettings()
{
    const std::string path = user.OpenName("KOVA++ files (*.kpp)|*.kpp", Paths().filesDir);
    if (path.empty()) return;
    // Copies, taken before the file is read because reading replaces the originals.
    const std::pair before(Options(), Settings().evaporation);
    if (ReadAbrasionFissionSettings(path) < 0) {
        user.Show(Box::Error, "The file cannot be read, or it has no settings of fission and evaporation.",
                  ExtractFileName(path, true));
        return;
    }
    // Only the first load is kept, so Cancel after several loads goes back to the state before the
    // first one.
    if (!beforeLoad) beforeLoad = before;
    // ShowAll does not cover this box, so it is set here.
    Check(FissileVelocity, Options().Velocity != 0);
    ShowAll();
    SettingsChanged();
}

void TAbrasionFissionDlg::accept()
{
    // When the check fails the dialog simply stays open.
    if (CheckEstimateSettings()) ModelDialog::accept();
}

void TAbrasionFissionDlg::reject()
{
    // The order matters, because this copy also holds what was typed before the load. If LOW was
    // 40 at the start, was typed as 50 and came from the file as 60, this line gives 50 and
    // edited.Restore then gives 40.
    if (beforeLoad) std::tie(Options(), Settings().evaporation) = *beforeLoad;
    edited.Restore();
    regions = regionsBefore;
    ModelDialog::reject();
    // The mechanism was changed while the dialog was open, so the rest of the program is told only
    // after all values are back.
    commands.Run(RefreshMechanism);
    commands.Run(CheckRates);
}
