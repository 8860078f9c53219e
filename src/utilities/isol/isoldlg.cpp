/*
 * Edits the set-up of a catcher simulation and starts its run in a plot window. The cells,
 * switches and radio buttons are tied to fields of one shared setup, while ShowTexts derives the
 * remaining captions from it and has to follow each change that they depend on. Settings files
 * pass through the two functions that GetFile supplies, and reading one also loads the excitation
 * function it names. CmCalculate checks the set-up before it builds a source, then gives that
 * source to the plot window. The excitation file dialog edits a copy and stores it back as a
 * whole.
 */
#include "utilities/isol/isoldlg.h"

#include "dialogs/materials/thicknessdlg.h"
#include "dialogs/optics/beam/beamdlg.h"
#include "dialogs/optics/sketches.h"
#include "experiment/toolfiles/keytable.h"
#include "nucdata/reglage.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/user.h"
#include "plots/showplot.h"
#include "plots/window/graph.h"
#include "plots/window/runcontrol.h"
#include "ui/windowtools.h"
#include "utilities/isol/isolfiles.h"
#include "utilities/isol/isolrun.h"

#include <QtWidgets>

static std::string ExcitationFileText(const o_isol_catcher& setup)
{
    return setup.excitationFile.empty() ? "--- absent ---" : ExtractFileName(setup.excitationFile, true);
}

// Leaves the set-up without an excitation function if the load fails, and tells the user itself,
// so callers have no result to check.
static void LoadExcitationOrTell(User& user, o_isol_catcher& setup)
{
    // Taken before the load, which clears the file name when it fails; read afterwards, the title
    // of the box would be "--- absent ---".
    const std::string name = ExcitationFileText(setup);
    std::string fault;
    // Success is 1 and the failures are negative. The loader fills in the fault for a bad row
    // only, so the other messages go without the extra line.
    if (const int code = LoadExcitationFunction(setup, &fault); code < 1)
        user.Show(Box::Error, GetExcitationErrorText(code) + (fault.empty() ? "" : "\n" + fault), name);
}

TIsolCatcherDlg::TIsolCatcherDlg(Host host) : ToolDialog(host, "CATCHER utility")
{
    // Comes before the widgets are made, so that they are built over the loaded values. A later
    // load has to call FillCells instead.
    LoadAtOpening(GetFile());
    Tint(this, {193, 193, 199}, {40, 0, 0});
    Arrange({{ReactionColumn(), LayerColumn(), PlotColumn()}}, {},
            {Action(Calculate, "Calculate", "montecarlo", Checked([this] { CmCalculate(); })),
             DefaultAction(SaveAndExit, "Save && Exit", "save", [this] { SaveAndLeave(GetFile()); }), QuitButton(),
             Action(Manual, "Help", "help", [this] { user.OpenPage(ManualPage("8_5/2009_catcher.pdf")); })});
    ShowTexts();
}

// The cell receives the field itself and not a copy, so value_mm must live as long as the dialog,
// as the members of setup do.
Row TIsolCatcherDlg::Length(const char* label, int id, double& value_mm)
{
    return {label, NumberCell(id, Positive, "%.2f", value_mm), "mm"};
}

QLayout* TIsolCatcherDlg::ReactionColumn()
{
    const Act beam = [this] {
        // The emittance travels by pointer, so the beam dialog can change it along with the
        // projectile.
        if (EditBeam(Here(), setup.projectile, {.emittance = &setup.emittance, .mode = BeamRequest::AllSizes}))
            ShowTexts();
    };
    const Act file = [this] {
        if (TExcitationFileDlg(Here(), setup).exec()) ShowTexts();
    };
    // This choice needs a callback because it enables or disables the file button. The reaction
    // choice below has none, since ShowTexts shows nothing that depends on it.
    QList<Row> sources =
        Radios(CrossSection, {"KOVA++ built-in for selected reaction", "FILE: Excitation function (see Help)"},
               setup.crossSectionSource, [this] { ShowTexts(); });
    return Rows(
        {{Rows({{Action(ChooseProjectile, "Projectile", "atom", beam), Figure(ProjectileText)},
                {Action(Product, "Reaction Product", "isotopes", [this] { CmFragment(); }), Figure(ProductText)}})},
         {Group("Reaction",
                {{InLine(Radios(Reaction, {"Projectile\nFragmentation", "Fusion ->\nResidual"}, setup.reaction))}})},
         {Group("Cross sections", sources << Row{Action(ExcitationFile, "", "open", file)})},
         {Add(Scheme, MakeSketch(Sketch::Catcher))},
         {Rows({Length("#1  Distance from the source to the target block =", SourceDistance, setup.sourceToTarget_mm),
                Length("#2 Distance from the target block to the catcher =", CatcherDistance,
                       setup.targetToCatcher_mm)})}});
}

QPushButton* TIsolCatcherDlg::LayerButton(int id, Compound& layer, const std::string& caption)
{
    // The action outlives this call, so the caption is copied. The layer is held by reference and
    // must therefore be a part of setup.
    return Action(id, "", "material", [this, &layer, caption] {
        TThicknessDlg(Here(), layer, caption).exec();
        ShowTexts();
    });
}

QWidget* TIsolCatcherDlg::MaterialsBox(const char* title, int first)
{
    QList<Row> rows;
    // The index runs through both boxes and serves the ids, the arrays and the captions alike. The
    // second box starts at 3: its first switch has id 18541 + 3 = 18544, and its caption says #4.
    for (int i = first; i < first + o_isol_catcher::MaterialsBeforeTarget; ++i)
        rows << Row{Switch(UseMaterial + i, "use", setup.useMaterial[i], [this] { ShowTexts(); }),
                    LayerButton(Material + i, setup.materials[i], Format("material #%d", i + 1))};
    return Group(title, rows);
}

QLayout* TIsolCatcherDlg::LayerColumn()
{
    return Rows({{MaterialsBox("Materials  #1-3", 0)},
                 {Group("Target", {{LayerButton(Target, setup.target.SetMixture(), "Choose material: target")},
                                   Length("Radius =", TargetRadius, setup.targetRadius_mm)})},
                 {MaterialsBox("Materials  #4-6", o_isol_catcher::MaterialsBeforeTarget)},
                 {Group("Catcher", {{LayerButton(Catcher, setup.catcher, "Choose material: ISOL catcher")},
                                    Length("Radius 1 =", Radius1, setup.catcherRadius1_mm),
                                    Length("Radius 2 =", Radius2, setup.catcherRadius2_mm)})}});
}

QLayout* TIsolCatcherDlg::PlotColumn()
{
    // A load replaces the whole set-up, so the cells need new values too. Saving leaves setup as
    // it is, and ShowTexts is enough to show the file name.
    const Act showAll = [this] {
        FillCells();
        ShowTexts();
    };
    QList<Row> views = Radios(View, {"Z && R(X,Y)", "Z && R(X,Y,Z)", "Z && X", "Z && Y", "X && Y"}, setup.view);
    views << Row{"Minimum detector size to plot (mm)"}
          << Row{NumberCell(MinimumSize, Positive, "%.4f", setup.minimumSize_mm)};
    return Rows(
        {{Group("Mode", Radios(Place, {"Reaction place", "Fragment stopping place", "Projectile stopping place"},
                               setup.place))},
         {Group("Options", views)},
         {Group("Configuration Files",
                {{"current file", Figure(FileName)},
                 {FileButtons(GetFile(), SaveAs, [this] { ShowTexts(); }, Load, showAll)}})}});
}

// Only reads setup, so it may be called after any change and as often as needed.
void TIsolCatcherDlg::ShowTexts()
{
    const Cproj& beam = setup.projectile;
    // The rates are those of the intensity that a settings file may have brought.
    SetText(ProjectileText, Format("%s  (%.2f MeV/u; %.4gpnA)", beam.GetName().c_str(), beam.energy_MeVu,
                                   beam.GetIntensity(IntensityUnit::pnA)));
    SetText(ProductText, setup.fragment.GetName());
    // Qt takes a single "&" in a button text as the mark of a shortcut key: "a&b" would appear as
    // "ab". Doubling it shows the character itself.
    SetText(ExcitationFile, QString::fromStdString(ExcitationFileText(setup)).replace("&", "&&").toStdString());
    Enable(ExcitationFile, setup.crossSectionSource == o_isol_catcher::ExcitationFile);
    const auto title = [](const Compound& layer) { return layer.GetTitle(layer.GetEntry3() > 0 ? 2 : -1); };
    SetText(Target, title(setup.target));
    SetText(Catcher, title(setup.catcher));
    for (int i = 0; i < o_isol_catcher::MaterialCount; ++i) {
        const bool used = setup.useMaterial[i];
        // An unused layer shows its number and a dot padded to 34 characters, so "#2" is followed
        // by 33 spaces and the dot.
        SetText(Material + i, used ? Format("#%d: %s", i + 1, title(setup.materials[i]).c_str())
                                   : Format("#%d%34s", i + 1, "."));
        Enable(Material + i, used);
    }
    SetText(FileName, ExtractFileName(Paths().catcherFile));
}

// Both functions capture this dialog and must not be called after it is gone.
ToolDialog::SettingsFile TIsolCatcherDlg::GetFile()
{
    const auto read = [this](const std::string& path) {
        const std::string fault = ReadCatcherSettings(path, setup);
        // A failing excitation file is reported here but not returned as a fault: the settings
        // still count as read, only without an excitation function.
        if (fault.empty() && !setup.excitationFile.empty()) LoadExcitationOrTell(user, setup);
        return fault;
    };
    return {"IsolCatcher files (*.isol)|*.isol", Paths().catcherFile, read,
            [this](const std::string& path) { return WriteCatcherSettings(path, setup) ? "" : KeyTable::CannotOpen; }};
}

void TIsolCatcherDlg::CmFragment()
{
    // The shared current nucleus carries the product to the chooser and back. It must be set
    // first, so that the choice starts from the present product, and the Assign below relies on
    // Run returning after the choice is made.
    CurrentNucleus().SetBare(setup.fragment);
    commands.Run(ChooseNucleus);
    setup.fragment.Assign(CurrentNucleus());
    ShowTexts();
}

void TIsolCatcherDlg::CmCalculate()
{
    const auto refuse = [this](const std::string& reason) { user.Show(Box::Error, reason, "CATCHER utility"); };
    if (const std::string obstacle = FindCatcherObstacle(setup); !obstacle.empty()) return refuse(obstacle);
    // Building the source already yields the cross section and the stop flag, so both can be
    // tested before a window opens.
    auto source = std::make_unique<CatcherSource>(setup);
    if (source->run.modelWasStopped) return;
    // The built-in cross section matters only where the fragment is concerned and no file supplies
    // the values. The negated comparison also refuses NaN, which "<= 0" would let pass.
    if (setup.place != o_isol_catcher::ProjectileStop && setup.crossSectionSource == o_isol_catcher::Models &&
        !(source->run.crossSection_mb > 0))
        return refuse(Format("The built-in cross section of %s is 0.\nCheck the product, the reaction and the energy.",
                             Trim(setup.fragment.GetName()).c_str()));
    // Made in a statement of its own, while source still owns the object. Inside the call below,
    // the pointer might be moved away before MakePlot is reached.
    Plot plot = source->MakePlot();
    ShowPlot(Here(), std::move(plot), std::move(source))->GetRun().Start();
}

TExcitationFileDlg::TExcitationFileDlg(Host host, o_isol_catcher& setup)
    : DataFileDialog(host, "Excitation energy file", "Excitation energy files (*.exfunc)|*.exfunc",
                     Paths().excitationDir, setup.excitationFile),
      work(setup)
{
    ArrangeWith({{"Number of rows", Label(RowCount)}},
                "The excitation function file is in ASCII format.\nComment string begin with \"!\"  or \";\"\n\n"
                "The Columns can be separated by a Space, a Comma or a Tabulation.\n"
                "User can put comments  after the data.\n\n"
                "1st column:  (E)  Projectile energy in [MeV/u] \n"
                "2nd column: (CS)  production cross section in [mb] ");
    // The caller's set-up is held by reference and must outlive the dialog.
    Store([this, &setup] { setup = work; });
    Refresh();
}

// An empty choice clears the function. The path is set first, then the stored name goes into the
// copy, and the load starts from that name.
void TExcitationFileDlg::Take(const std::string& chosen)
{
    path = chosen;
    work.SetExcitationFile(GetStoredName());
    if (!path.empty()) LoadExcitationOrTell(user, work);
    // After a failed load the path goes too, so that ShowFacts leaves the row count blank.
    if (!work.excitationFunction) path.clear();
}

void TExcitationFileDlg::ShowFacts() { SetText(RowCount, path.empty() ? " " : std::to_string(work.excitationPoints)); }
