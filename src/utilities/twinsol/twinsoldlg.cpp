/*
 * Runs the window in which a line of solenoids is set up, calculated and plotted. The controls
 * write straight into the settings, and UpdateDisplay() derives every figure and the state of the
 * buttons from them. CmCalculate() stores its results, which turns Calculate off and Plot on; the
 * tracking figures and the plot draw on them, while a scan works from the system alone. Lists of
 * positions depend on the solenoids in use and must be refilled before the chosen entries are
 * looked up again.
 */
#include "utilities/twinsol/twinsoldlg.h"

#include "dialogs/materials/thicknessdlg.h"
#include "dialogs/optics/beam/beamdlg.h"
#include "dialogs/optics/matrix/opticmatrixdlg.h"
#include "dialogs/optics/sketches.h"
#include "nucdata/kinematics.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/user.h"
#include "plots/showplot.h"
#include "ui/windowtools.h"
#include "utilities/twinsol/solenoiddlg.h"
#include "utilities/twinsol/twinsolplot.h"
#include "windows/panes/showbitwin.h"

#include <QtWidgets>

constexpr const char* CoordinateNames[] = {"1. X", "2. T", "3. Y", "4. F", "1&3. R", "2&4. A"};

// Odd coordinates are the angles T, P and A, even ones the lengths X, Y and R.
static const char* UnitOf(int coordinate) { return coordinate % 2 ? "mrad" : "mm"; }

TTwinsolDlg::TTwinsolDlg(Host host) : ToolDialog(host, "TwinSol")
{
    // The file is read before the controls exist, so they are built on the loaded settings;
    // ShowSettings() has to wait until all of them are there.
    LoadAtOpening(GetFile());
    Tint(this, {193, 193, 199}, {40, 0, 0});
    Arrange({{Rows({{SettingsBox()}, {AbsorberBox()}, {FilesBox()}}),
              Rows({{SolenoidBox(0)}, {SolenoidBox(1)}, {SolenoidBox(2)}, {BeamBox()}}),
              Rows({{TrackingBox()}, {PlotBox()}, {ScanBox()}})}},
            {}, {Action(SaveAndExit, "Save && Exit", "save", [this] { SaveAndLeave(GetFile()); }), QuitButton()});
    ShowSettings();
}

QWidget* TTwinsolDlg::SettingsBox()
{
    // The lists come first: switching a solenoid off takes seven positions away, and an old index
    // could then point past the end of the new list.
    const Act relist = [this] {
        FillPositionLists();
        changed();
    };
    // Puts a floor under the step as soon as it is read, so 0 or a negative number becomes 0.00001
    // m. Only the variable is raised, the text in the cell stays as typed.
    const Act limitStep = [this] {
        system.step = std::max(system.step, 1e-5);
        changed();
    };
    const Act scheme = [this] { (new TShowBitWin(Here(), "Twinsol scheme", DrawTwinsolScheme()))->show(); };
    QWidget* box =
        Group("Twinsol settings",
              {{Switch(UseSolenoid + 1, "Use the second solenoid", system.solenoids[1].enabled, relist)},
               {Beside({"Twinsol operation mode", Radio(Antiparallel, "Antiparallel"), Radio(Parallel, "Parallel")})},
               {Switch(UseSolenoid + 2, "Use the defocusing solenoid", system.solenoids[2].enabled, relist)},
               {Switch(UseAbsorber, "Use the absorber", system.useAbsorber, changed)},
               {Switch(SoftEdge, "Use the \"soft-edge\" corrections\nfor solenoid matrix calculations",
                       system.softCorrections, changed)},
               {Beside({Action(SystemMatrix, "Twinsol optical matrix", "matrix", [this] { ShowGlobalMatrix(-1); }),
                        Action(Scheme, "Twinsol scheme", "solenoid", scheme)})},
               {"Twinsol Length =", Figure(TotalLength), "m"},
               {"Distance to plot rays =", NumberCell(Distance, Positive, "%.3f", system.maxDistance, changed), "m"},
               {"Integration Step =", NumberCell(Step, "0-9.eE -", "%.5f", system.step, limitStep), "m"}});
    // The operation mode is stored as nothing but the direction factor of the second solenoid.
    for (const int id : {Antiparallel, Parallel})
        On(id, [=, this] {
            system.solenoids[1].direction = id == Antiparallel ? -1 : 1;
            changed();
        });
    return box;
}

// The box is registered under an id of its own so that UpdateDisplay() can enable or disable it as
// a whole.
QWidget* TTwinsolDlg::SolenoidBox(int i)
{
    constexpr const char* titles[] = {"1-st solenoid block", "2-nd solenoid block", "defocusing solenoid"};
    // The solenoid is edited in place, but it changes only when the dialog is accepted, so leaving
    // it otherwise needs no follow-up.
    const Act edit = [=, this] {
        if (TSolenoidDlg(Here(), system.solenoids[i], system.ion, system.softCorrections).exec()) changed();
    };
    const char* matrix = i ? "Optical Matrix" : "Optical Matrix for setting fragment";
    return Add(
        SolenoidGroup + i,
        Group(titles[i], {{Beside({Action(SolenoidSettings + i, "Settings", "settings", edit),
                                   Action(SolenoidMatrix + i, matrix, "matrix", [=, this] { CmSolenoidMatrix(i); })})},
                          {Beside({i < 2 ? "Block Length =" : "Length =", Label(CellLength + i), "m", "     B =",
                                   Label(Field + i), "T"})}}));
}

QWidget* TTwinsolDlg::AbsorberBox()
{
    const Act edit = [this] {
        if (TThicknessDlg(Here(), system.absorber, "Choose material: Midplane Absorber").exec()) changed();
    };
    QWidget* box = Group(
        "Absorber", {{Beside({Action(AbsorberSettings, "Absorber settings", "material", edit), Figure(AbsorberText)})},
                     {"Distance from target to absorber",
                      NumberCell(AbsorberPosition, Positive, "%.3f", system.absorberPosition, changed), "m"},
                     {"Charge state after absorber (Z-Q)", Edit(ChargeBehind, Digits, 3), Gap()}});
    // The charge is an integer and has no NumberCell, so FillCells() does not reach this cell;
    // ShowSettings() fills it separately.
    On(ChargeBehind, [this] {
        system.ZmQ = static_cast<int>(Number(ChargeBehind));
        changed();
    });
    return Add(AbsorberGroup, box);
}

// The emittance column only displays: its numbers are changed in the beam dialog, which is given
// both the ion and the sigmas. Of the ray, X, T, Y and P can be typed, while R and A follow from
// them.
QWidget* TTwinsolDlg::BeamBox()
{
    const Act edit = [this] {
        if (EditBeam(Here(), system.ion, {.emittance = &system.sigmas, .mode = BeamRequest::AllSizes})) changed();
    };
    QList<Row> rows = {{Beside({Action(ChooseProjectile, "Projectile", "atom", edit), Figure(IonText)})},
                       {Gap(), "Beam\nemittance", "Initial ray values", Gap()}};
    for (int k = 0; k < 6; ++k) {
        // The two branches return different widget classes, so one is cast to their common base to
        // give the expression a type.
        QWidget* ray = k < 4
                           ? static_cast<QWidget*>(NumberCell(InitialRay + k, "0-9. -", "%.2f", system.ray[k], changed))
                           : Figure(InitialRay + k);
        rows << Row{CoordinateNames[k], Figure(Sigma + k), ray, UnitOf(k)};
    }
    return Group("Initial Beam", rows << Row{"P trnsprt", Figure(Momentum), "GeV/c"});
}

QWidget* TTwinsolDlg::TrackingBox()
{
    // The list starts empty because its entries depend on the solenoids in use. Choosing another
    // position only reads the results elsewhere, so a refresh is enough and nothing has to be
    // calculated again.
    QList<Row> rows = {{Beside({List(TrackPosition, {}, trackPosition, [this] { UpdateDisplay(); }), Figure(TrackZ)})},
                       {Gap(), "Beam\nsigmas", "Ray\nValues", "Ray TRACE", Gap()}};
    // The ids run through one column of six after the other, in the order of TwinsolResults::Set;
    // ShowResults() relies on this.
    for (int k = 0; k < 6; ++k)
        rows << Row{CoordinateNames[k], Figure(Result + k), Figure(Result + 6 + k), Figure(Result + 12 + k), UnitOf(k)};
    // The position is looked up when the button is pressed, so it follows later changes of the
    // lengths and of the choice.
    const Act matrix = [this] { ShowGlobalMatrix(ListPositions(system)[trackPosition].z_m); };
    return Group("Beam tracking",
                 rows << Row{Rows({{"Energy (MeV/u) =", Figure(Energy)},
                                   {"Time of flight (ns) =", Figure(FlightTime),
                                    Action(MatrixAtPosition, "Matr", "matrix", matrix)}})});
}

QWidget* TTwinsolDlg::PlotBox()
{
    // These switches have no follow-up function, since they do not affect the calculated results;
    // CmPlot() reads them when the button is pressed.
    TwinsolPlotOptions& plot = settings.plot;
    QWidget* box = Group(
        "Plot options. Show: ",
        {{Switch(PlotSet, "Transport: Beam Sigmas", plot.sets[0]), Switch(PlotSet + 2, "Ray Trace", plot.sets[2])},
         {Switch(PlotSet + 1, "Transport: Ray Values", plot.sets[1]), CheckBox(ScratchFileData, "Scratch file data")},
         {Beside(
             {List(Coordinate, {"1. X", "2. T (X')", "3. Y", "4. P (Y')", "5. R (X&Y)", "6. A (P&T)"}, plot.coordinate),
              DefaultAction(Calculate, "Calculate", "calculator", Checked([this] { CmCalculate(); })),
              Action(PlotSets, "Plot", "plot", [this] { CmPlot(); })})}});
    Enable(ScratchFileData, false);
    return box;
}

QWidget* TTwinsolDlg::ScanBox()
{
    return Group("Selected plot",
                 {{Beside({List(Quantity, ListScanQuantities(), scan.quantity),
                           Action(Scan, "Calculate ", "plot", Checked([this] { CmScanParameter(); }))})},
                  {"Function of", List(Parameter, {}, scan.parameter), Gap()},
                  {"at", List(ScanPosition, {}, scan.position, [this] { UpdateDisplay(); }), Figure(ScanZ)}});
}

QWidget* TTwinsolDlg::FilesBox()
{
    // Saving can only change the file name on display, whereas loading replaces the settings and
    // requires every control to be filled again.
    const Act saved = [this] { UpdateDisplay(); }, loaded = [this] { ShowSettings(); };
    return Group("Files", {{Figure(FileName)}, {FileButtons(GetFile(), SaveAs, saved, Load, loaded)}});
}

// The name is a reference into Paths(), so a successful load or save changes it there, and a
// description made anew by each call still shares the same name.
ToolDialog::SettingsFile TTwinsolDlg::GetFile()
{
    const auto read = [this](const std::string& path) { return ReadTwinsolSettings(path, settings); };
    const auto write = [this](const std::string& path) {
        return WriteTwinsolSettings(path, settings) ? "" : KeyTable::CannotOpen;
    };
    return {"Twinsol files (*.twnsl)|*.twnsl", Paths().twinsolFile, read, write};
}

// Brings all controls in line with the settings, after opening and after loading a file. The lists
// are filled before changed runs, so that the chosen positions are valid by then.
void TTwinsolDlg::ShowSettings()
{
    FillCells();
    SetText(ChargeBehind, std::to_string(system.ZmQ));
    // Qt does not let the checked button of an exclusive group be unchecked on its own. With a
    // factor of 0 both have to be off, and without lifting the exclusion the former choice could
    // stay on.
    for (const auto& [id, direction] : {std::pair{Antiparallel, -1}, {Parallel, 1}}) {
        auto* button = static_cast<QRadioButton*>(Control(id));
        button->setAutoExclusive(false);    // a file may hold a factor that is neither
        Check(id, system.solenoids[1].direction == direction);
        button->setAutoExclusive(true);
    }
    FillPositionLists();
    changed();
}

// Keeps the chosen index, not the name. With all three solenoids in use there are 22 positions;
// switching one off leaves 15, so the end of the trace at index 21 becomes 14, again the end.
// Index 8, x1L of the second solenoid, would then mean x1L of the third.
void TTwinsolDlg::FillPositionLists()
{
    std::vector<std::string> positions;
    for (const TwinsolPosition& position : ListPositions(system)) positions.push_back(position.name);
    const auto fill = [this](int id, const std::vector<std::string>& items, int& chosen) {
        SetLines(id, items);
        Choose(id, chosen = std::min(chosen, static_cast<int>(items.size()) - 1));
    };
    fill(TrackPosition, positions, trackPosition);
    fill(ScanPosition, positions, scan.position);
    fill(Parameter, ListScanParameters(system), scan.parameter);
}

void TTwinsolDlg::UpdateDisplay()
{
    // Comes first, because the positions listed further down are built from the offsets.
    system.UpdateOffsets();
    // Exactly one of the two buttons is enabled. CmPlot() depends on this, as it uses the results
    // without testing for them.
    Enable(Calculate, !results);
    Enable(PlotSets, results.has_value());
    SetText(FileName, ExtractFileName(Paths().twinsolFile, true));

    for (int i = 0; i < 3; ++i) {
        const o_solenoid& s = system.solenoids[i];
        Enable(SolenoidGroup + i, i == 0 || s.enabled);
        SetValue(CellLength + i, "%.3f", s.GetCellLength());
        SetValue(Field + i, "%.4f", s.maxField);
    }
    for (const int id : {Antiparallel, Parallel}) Enable(id, system.solenoids[1].enabled);
    SetValue(TotalLength, "%.3f", system.GetTotalLength());
    Enable(AbsorberGroup, system.useAbsorber);
    SetText(AbsorberText, system.useAbsorber ? system.absorber.GetTitle(2) : " ");

    const Cproj& ion = system.ion;
    SetText(IonText, Format("%s   (%.2f MeV/u)", ion.GetName().c_str(), ion.energy_MeVu));
    SetValue(Momentum, "%.4f", RigidityFromEnergy(ion, ion.energy_MeVu));
    for (int k = 0; k < 4; ++k) SetValue(Sigma + k, "%.2f", system.sigmas[k]);
    // Fills the fifth and sixth figures of both columns. The first four of the ray are the user's
    // own cells and are left alone.
    for (const auto& [first, beam] : {std::pair{Sigma, &system.sigmas}, {InitialRay, &system.ray}}) {
        SetValue(first + 4, "%.2f", beam->Norm2of13());
        SetValue(first + 5, "%.2f", beam->Norm2());
    }

    const std::vector<TwinsolPosition> positions = ListPositions(system);
    SetText(TrackZ, NumberText("%.3f", positions[trackPosition].z_m) + " m");
    SetText(ScanZ, NumberText("%.3f", positions[scan.position].z_m) + " m");
    ShowResults(positions[trackPosition].z_m);
}

void TTwinsolDlg::ShowResults(double z_m)
{
    // A chosen position may lie beyond the distance traced, and then nothing is shown for it. The
    // tolerance keeps the end of the trace itself included despite rounding.
    const bool known = results && z_m <= system.maxDistance + SamePlace_m;
    // Uses the results unchecked, so it may be called only when known is true. The trace is
    // interpolated on the grid; the other two sets are transported anew to the exact position.
    const auto value = [&](TwinsolResults::Set set, int k) {
        return set == TwinsolResults::RayTrace ? results->ValueAt(results->sets[set][k], z_m)
                                               : TransportByMatrix(system, set, z_m)[k];
    };
    // Figure 16 has 16 / 6 = 2 and 16 % 6 = 4, hence R of the ray trace.
    for (int i = 0; i < 18; ++i)
        SetValue(Result + i, "%.2f", known ? value(TwinsolResults::Set(i / 6), i % 6) : NoValue);
    const double beta = known ? results->ValueAt(results->beta, z_m) : NoValue;
    // NoValue must not go through the conversion, which would turn it into a number that looks
    // like an energy.
    SetValue(Energy, "%.2f", HasValue(beta) ? EnergyFromBeta(beta) : NoValue);
    SetValue(FlightTime, "%.2f", known ? results->ValueAt(results->time_ns, z_m) : NoValue);
    Enable(MatrixAtPosition, known);
}

// Returns true when there was an obstacle and the user has been told, so callers can simply leave.
bool TTwinsolDlg::Refuse(const std::string& obstacle)
{
    if (!obstacle.empty()) user.Show(Box::Error, obstacle, "TwinSol");
    return !obstacle.empty();
}

void TTwinsolDlg::CmCalculate()
{
    if (Refuse(FindTwinsolObstacle(system))) return;
    // A trace that ended early is kept as well: the points before the end are valid, and the
    // matrix columns are complete. The display is refreshed before the message, so these figures
    // are already filled in when it appears.
    results = CalculateSystem(system);
    UpdateDisplay();
    using Ending = TwinsolResults::Ending;
    if (results->ending == Ending::InAbsorber)
        user.Show(Box::Error, "Too thick midplane absorber!\nCheck thickness", "Projectile stopped in the Absorber!");
    if (results->ending == Ending::AtElectrode)
        user.Show(Box::Error, "the ray is out of the electrode", Format("Solenoid ~ %d", results->electrode));
    if (results->ending == Ending::TurnedBack) Refuse("The field turns the ray back.");
}

void TTwinsolDlg::CmPlot()
{
    // With no set chosen there would be nothing to draw, so the ray trace is switched on, both in
    // the settings and in its check box, which does not follow the variable by itself.
    if (std::ranges::count(settings.plot.sets, true) == 0) {
        settings.plot.sets[TwinsolResults::RayTrace] = true;
        Check(PlotSet + int(TwinsolResults::RayTrace));
    }
    ShowPlot(Here(), MakeTwinsolPlot(settings, *results));
}

// Neither needs nor changes the stored results, so it can be used before Calculate. When the scan
// returns no plot, nothing is shown.
void TTwinsolDlg::CmScanParameter()
{
    if (Refuse(FindScanObstacle(system, scan))) return;
    std::optional<Plot> plot = ScanParameter(system, scan, *user.Watch("TwinSol Utility"));
    if (plot) ShowPlot(Here(), std::move(*plot));
}

void TTwinsolDlg::CmSolenoidMatrix(int i)
{
    const MATRIX& matrix = system.CalcSolenoidMatrix(i);
    constexpr char title[] = "Solenoid block matrix";
    // The sigmas describe the beam at the start of the line, so they are paired only with the
    // matrix of the first block.
    if (i == 0) TOpticMatrixAndBeamDlg(Here(), matrix, system.sigmas, title, true).exec();
    else TOpticMatrixSimpleDlg(Here(), matrix, title, true).exec();
}

// The matrix leads from the start of the line to the position, which is why the initial sigmas go
// with it.
void TTwinsolDlg::ShowGlobalMatrix(double z_m)
{
    TOpticMatrixAndBeamDlg(Here(), system.CalcMatrixAt(z_m), system.sigmas, "Twinsol global matrix", true).exec();
}
