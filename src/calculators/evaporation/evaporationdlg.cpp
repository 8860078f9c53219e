/*
 * Runs the abrasion-ablation calculation for the evaporation window and plots its outcome. Members
 * and cells become an AblationTask in MakeTask; CmCalculate checks the inputs, runs
 * ManagementAbrationAblation and keeps the outcome in run, from which the maps and the excitation
 * plot are drawn. An empty run means that there are no results. Changed inputs drop run through
 * Invalidate or AskAside, and Refresh drops it too when IsOutdated finds that beam, target, models
 * or fusion options no longer fit. In fragmentation mode Refresh also takes initial, target and
 * the file names from the setup.
 */
#include "calculators/evaporation/evaporationdlg.h"

#include "calculators/evaporation/decaychannelanalysisdlg.h"
#include "calculators/figures.h"
#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/evaporation/evapcalcfiledlg.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/targetmaterial.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "plots/showplot.h"
#include "reactions/fusion/compoundnuclei.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/fusiondepths.h"
#include "reactions/reactionnew.h"
#include "windows/choosers/choosenucleus.h"
#include "windows/followsetup.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

// Indexed by TEvaporationDlg::Output, so the rows must stay in the order of that enum. The
// extension ends the proposed file name, and the filter goes to the save dialog of CmBrowse.
static constexpr struct {
    const char *extension, *filter;
} OutputKinds[] = {{".kcs", "Evaporation cross-sections    (*.kcs)|*.kcs"},
                   {".kpd", "Parent-Daughter CS-references (*.kcr)|*.kpd"},
                   {".kfcs", "Fission cross-sections (*.kfcs)|*.kfcs"}};

static constexpr double HighestExcitation_MeV = 1e6;

static bool IsFusion()
{
    return Options().mechanism == Mechanism::FusionResidue || Options().mechanism == Mechanism::FusionFission;
}

TEvaporationDlg::TEvaporationDlg(Host host)
    : TCNSDlg(host, SettingFragment(), "Evaporation calculator", ChartButton::InPlace, Derived()),
      mode(IsFusion() ? Excited : Fragmentation), initial(Projectile())
{
    if (mode == Excited) initial = C_fusion_compound(Projectile(), TargetMaterial());
    Arrange({{ModeBox(), ResultBox(), PlotBox()}, {NucleusBox("Final nucleus"), OutputBox()},
             {ChannelBox()}},
            QDialogButtonBox::Ok | QDialogButtonBox::Close | QDialogButtonBox::Help);
    findChild<QDialogButtonBox*>()->addButton(ToolButton(MoreHelp, "help", "The abrasion-ablation model"),
                                              QDialogButtonBox::HelpRole);
    SetText(Calculate, "CALCULATE");
    SetText(Cancel, "Quit");
    NoDefaultButton(this);
    static_cast<QPushButton*>(Control(Calculate))->setDefault(true);
    On(Help, [this] { user.OpenPage(ManualPage("6_4/kova++_6_4.pdf#page=7")); });
    On(MoreHelp, [this] { user.OpenPage(ManualPage("9_4/94_AA.pdf#page=10")); });
    FollowSetup(this, [this] { Refresh(); });

    // The controls must exist by now, as ProposeStart writes LastZ and two check boxes. It has to
    // precede ShowMode, which copies the window and the cross section from the members into the
    // cells.
    ProposeStart();
    ProposeOutputNames();
    ShowMode();
    ShowNucleus();
}

// The compound nuclei that the beam makes between front and back of the target.
void TEvaporationDlg::ProposeStart()
{
    std::array<FusionDepth, 3> depths;
    CalcFusionAtTargetDepths(FusionSetup(), depths);
    const auto& [front, middle, back] = depths;
    // The window runs from the excitation at the back of the target to that at the front, neither
    // below 0. One narrower than 0.2 MeV is widened around its centre: front 40.0 and back 39.9
    // give 39.85 to 40.05. Near zero the lower bound stops at 0, so 0.05 at both ends gives 0 to
    // 0.15.
    upper_MeV = std::max(front.excitation_MeV, 0.);
    lower_MeV = std::max(back.excitation_MeV, 0.);
    if (upper_MeV - lower_MeV < 0.2) {
        const double centre = (upper_MeV + lower_MeV) / 2;
        lower_MeV = std::max(centre - 0.1, 0.);
        upper_MeV = centre + 0.1;
    }
    ReactionNew reaction(TargetMaterial().GetMainIngredient());
    // Capture at one depth times the compound share from ComputePartialWaves, which needs the beam
    // energy of that depth set first. Without capture the partial waves are skipped.
    const auto formed_mb = [&](const FusionDepth& depth) {
        if (!(depth.capture_mb > 0)) return 0.;
        reaction.SetEnergy(depth.energy_MeVu);
        return depth.capture_mb * ComputePartialWaves(reaction).compound;
    };
    // Weighted mean with the middle counted twice: 100, 90 and 60 mb give (100 + 180 + 60) / 4 =
    // 85 mb. The floor of 1e-12 keeps the value above 0, as CmCalculate demands for an excited
    // nucleus.
    crossSection_mb = std::max((formed_mb(front) + 2 * formed_mb(middle) + formed_mb(back)) / 4, 1e-12);
    SetText(LastZ, std::to_string(std::max(std::min(SettingFragment().GetZ(), initial.GetZ()) - 1, 0)));
    Check(int(WriteFile) + CrossSections, Settings().evaporation.createCsReference == 1);
    Check(int(WriteFile) + References, Settings().evaporation.createPdReference == 1);
}

// A fragmentation is named by A and Z of beam and target: 48, 20 on 9, 4 gives 04820_00904 before
// the extension. setName counts only for a set from a file; without it the current time makes the
// name. Names chosen with CmBrowse are overwritten.
void TEvaporationDlg::ProposeOutputNames(const std::string& setName)
{
    const TimeStamp now = GetTimeStamp();
    const std::string name =
        mode == Excited ? "f" + initial.GetName()
        : mode == Fragmentation
            ? Format("%03d%02d_%03d%02d", initial.GetA(), initial.GetZ(), target.GetA(), target.GetZ())
        : !setName.empty() ? setName
                           : Format("file_%d_%d_-_%2d_%02d", now.month, now.day, now.hour, now.minute);
    for (int i = 0; i < OutputCount; ++i)
        SetOutputName(i, AbsolutePath(name + OutputKinds[i].extension, Paths().crossSectionDir));
}

void TEvaporationDlg::SetOutputName(int output, const std::string& path)
{
    outputNames[output] = path;
    SetText(FileName + output, ExtractFileName(path, true));
}

void TEvaporationDlg::Invalidate()
{
    run.reset();
    Refresh();
}

// Beam, target and models can be changed while this window is open.
bool TEvaporationDlg::IsOutdated() const
{
    // run must hold a value here. The fusion options matter only to a run that was made with spin
    // groups. Such a run and a fragmentation must pass IsUnchanged; an excited nucleus without
    // spin groups or a set from a file needs only the same models.
    if (run->fusion && *run->fusion != static_cast<const FusionOptions&>(Options())) return true;
    return mode == Fragmentation || run->fusion ? !run->experiment.IsUnchanged() : !run->experiment.HasSameModels();
}

void TEvaporationDlg::Refresh()
{
    if (run && IsOutdated()) run.reset();
    if (mode == Fragmentation &&
        !(initial.IsSameNucleus(Projectile()) && target.IsSameNucleus(Celement(TargetMaterial())))) {
        initial = Projectile();
        target = Celement(TargetMaterial());
        ProposeOutputNames();
    }
    SetText(InitialName, initial.GetName());
    ShowButtons();
    ShowResults();
}

// ---------------------------------------------------------------- inputs

void TEvaporationDlg::CmMode(int chosen)
{
    // Invalidate comes before the names: in fragmentation mode its Refresh sets initial and target
    // to those of the setup, and ProposeOutputNames builds the name from them.
    mode = chosen;
    ShowMode();
    Invalidate();
    ProposeOutputNames();
}

// Steps aside for a dialog, and comes back to the same place. What that dialog accepts costs the results.
void TEvaporationDlg::AskAside(const std::function<bool()>& ask)
{
    const QPoint place = pos();
    hide();
    if (ask()) run.reset();
    Refresh();    // also after Cancel: what was accepted in a dialog behind that one stays
    move(place);
    show();
    activateWindow();
}

void TEvaporationDlg::CmChooseInitial()
{
    AskAside([this] {
        CurrentNucleus().SetBare(initial);
        if (!ChooseNucleusCNSDialog(Outside(), "Choose initial nucleaus")) return false;
        initial = CurrentNucleus();
        ProposeOutputNames();
        return true;
    });
}

void TEvaporationDlg::CmSettings()
{
    AskAside([this] {
        Celement shown = nucleus;
        const auto variant = mode == Fragmentation ? TApfDlg::Full : TApfDlg::EvaporationOnly;
        return TApfDlg(Outside(), shown, variant).exec() == Accepted;
    });
}

void TEvaporationDlg::CmBrowse(int output)
{
    const std::string path = user.SaveName(OutputKinds[output].filter, outputNames[output]);
    if (path.empty()) return;
    SetOutputName(output, path);
    Invalidate();
}

// ---------------------------------------------------------------- the run

AblationTask TEvaporationDlg::MakeTask() const
{
    // In the order of Mode, whose value picks the entry.
    static constexpr AblationMode modes[] = {AblationMode::ExcitedNucleus, AblationMode::Fragmentation,
                                             AblationMode::InitialSet};
    const auto output = [this](int i) { return IsChecked(WriteFile + i) ? outputNames[i] : ""; };
    AblationTask task;
    task.mode = modes[mode];
    task.initial = initial;
    // CmCalculate does not check the last Z of a file run, and CmPlotPrefragments calls this
    // without a check; the clamp turns a 0 from them into 1.
    task.lastZ = static_cast<int>(std::clamp(Value(LastZ), 1., double(MaxZ)));
    task.lower_MeV = lower_MeV;
    task.upper_MeV = upper_MeV;
    task.crossSection_mb = crossSection_mb;
    task.shape = shape == 0 ? WindowShape::Gaussian : WindowShape::Rectangle;
    // Spins come from the fusion model only while initial is the compound of beam and target. For
    // another nucleus spinGroups stays empty, and CmCalculate then leaves run->fusion empty too.
    if (mode == Excited && initial.IsSameNucleus(C_fusion_compound(Projectile(), TargetMaterial())))
        task.spinGroups = MakeFusionInWindow({initial.GetZ(), initial.GetN(), crossSection_mb, lower_MeV, upper_MeV,
                                              task.shape}).spinGroups;
    task.kept = nucleus;
    task.crossSectionFile = output(CrossSections);
    task.parentDaughterFile = output(References);
    task.fissionFile = output(FissionFile);
    return task;
}

// False when the user has cancelled, or the file has no nuclei.
bool TEvaporationDlg::ReadInitialSetFile(std::vector<ExcitedNucleus>& set)
{
    if (!TEvapCalcFileDlg(Here(), statistics).exec()) return false;
    const std::string& file = Paths().evaporationInitialFile;
    if (RenameEvaporationOutput()) ProposeOutputNames(ExtractFileName(file));
    initial = Projectile();

    // The dialog has shown the lines that are left out.
    std::string problem;
    set = ReadInitialSet(file, problem);
    statistics = InitialSetStatistics(set);
    if (std::ranges::any_of(set, [](const ExcitedNucleus& one) {
            return !(std::max(one.lower_MeV, one.upper_MeV) <= HighestExcitation_MeV);
        }))
        return TellProblem(user,
                           Format("%s has excitation energies above %g MeV.", file.c_str(), HighestExcitation_MeV));
    return !set.empty() || TellProblem(user, file + " holds no excited nuclei.\n" + FirstLine(problem));
}

// Ok is the Calculate button. The base accept is not called, so the window stays open with the
// results.
void TEvaporationDlg::accept() { CmCalculate(); }

void TEvaporationDlg::CmCalculate()
{
    // Old results go first, so that the early returns below leave the window without a run.
    Invalidate();
    if (!PassChecks()) return;
    if (mode != FromFile && !(Value(LastZ) >= 1 && Value(LastZ) <= initial.GetZ())) {
        user.Show(Box::Note, Format("Last Z must be >= 1 and  =< %d !", initial.GetZ()), Attention);
        return;
    }
    if (mode == Excited && !(crossSection_mb > 0 && crossSection_mb < 1e100 &&
                             std::max(lower_MeV, upper_MeV) <= HighestExcitation_MeV))
        return void(TellProblem(user, "Check cells!"));
    std::vector<ExcitedNucleus> set;
    if (mode == FromFile && !ReadInitialSetFile(set)) return;

    // Made only now, since ReadInitialSetFile can change initial and the output names that
    // MakeTask copies.
    AblationTask task = MakeTask();
    task.initialSet = std::move(set);
    ManagementAbrationAblation results(task, user.Watch("Evaporation calculator").get());
    if (results.WasStopped()) {
        user.Show(Box::Note, "The calculation was stopped, there are no results.", Attention);
    } else if (TellProblem(user, results.GetProblem())) {
        run = Run{std::move(results), EvaporationCaption(task, statistics), nucleus, {}, {}};
        // Store records the settings for the comparison in IsOutdated. The fusion options are
        // added only when the task had spin groups, and then a change of them also costs the
        // results.
        run->experiment.Store();
        if (!task.spinGroups.empty()) run->fusion = Options();
    }
    Refresh();
}

// ---------------------------------------------------------------- plots

void TEvaporationDlg::CmPlotMap(EvaporationMap map)
{
    if (run) ShowPlot(Outside(), MakeEvaporationMap(map, run->results, run->caption));
}

void TEvaporationDlg::CmChannelAnalysis()
{
    DecayChannelSelection& selection = LastDecayChannelSelection();
    // run is tested after the dialog, because a Refresh in the meantime can have dropped it.
    if (TDecayChannelAnalysisDlg(Here(), selection).exec() && run)
        ShowPlot(Outside(), MakeDecayChannelMap(selection, run->results, run->caption));
}

void TEvaporationDlg::CmPlotExcitation()
{
    if (run && !run->kept.IsSameNucleus(nucleus)) CmCalculate();    // a run keeps the spectra of one nucleus
    // The new calculation can have failed or been stopped, which leaves run empty.
    if (!run) return;
    if (std::optional<Plot> plot = MakeExcitationDistributionPlot(run->results, run->caption))
        ShowPlot(Outside(), std::move(*plot));
    else
        user.Show(Box::Note, "Cross sections for this isotop have not been calculated!", Attention);
}

void TEvaporationDlg::CmPlotPrefragments()
{
    if (GetNucleusState() == -1) return void(TellProblem(user, "Check cells!"));
    const PrefragmentScan scan = ScanPrefragments(nucleus, user.Watch("Prefragments Plot").get());
    // An empty scan ends here and leaves the results alone; past this point they are dropped.
    // MakeTask serves only for the caption.
    if (scan.sources.empty()) return;
    Invalidate();
    const Plot plot = MakePrefragmentPlot(scan, nucleus, EvaporationCaption(MakeTask(), statistics));
    ShowLines(Outside(), "Initial prefragments plots log", MakePrefragmentLog(scan, plot));
    ShowPlot(Outside(), plot);
}
