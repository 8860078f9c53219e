/*
 * Lets the user set up a beam, a stripper foil and their options, and shows the foil's temperature
 * and lifetimes as the numbers change. One FoilSetup holds the input: the cells, the radio
 * buttons, the beam and thickness dialogs and the foil files write into it. Each of these paths
 * then ends in Recalculate, which remembers the settings, evaluates the model and rewrites the
 * figures. The plot commands dereference the last results without a test, so they depend on
 * ShowResults, which disables their buttons while there is nothing to plot. A small second dialog
 * turns an interaction area into the sigma of a round Gaussian spot.
 */
#include "utilities/foil/foildlg.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/lastchoice.h"
#include "beamline/optics/lineoptics.h"
#include "dialogs/materials/thicknessdlg.h"
#include "dialogs/optics/beam/beamdlg.h"
#include "experiment/toolfiles/keytable.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/user.h"
#include "plots/showplot.h"
#include "ui/windowtools.h"
#include "utilities/foil/foilfile.h"
#include "utilities/foil/foilplots.h"
#include "windows/webpages.h"

#include <QtWidgets>

// The setup is filled with copies, so edits here leave the projectile and the target of the
// experiment alone. Only the settings are handed back, by Recalculate.
TFoilLifeTimeDlg::TFoilLifeTimeDlg(Host host)
    : ToolDialog(host, " Calculation of the lifetimes of thin stripper targets"),
      setup{Projectile(), Blocks().Target().material, BeamEmittance(), RememberedFoilSettings()}
{
    // A fresh dialog belongs to no file yet, so the name left by an earlier one must not show up
    // in the file cell.
    Paths().foilFile.clear();
    // The damage model works with a single element, Celement(setup.foil), so a compound target is
    // cut down to its first ingredient. CmOpen has to do the same.
    setup.foil.KeepFirstIngredient();
    Tint(this, {195, 198, 198}, {50, 0, 50});
    Arrange({{BeamColumn(), MaterialColumn(), ResultColumn()},
             {Beside({"References", "[1] PhysRev ST: A&B 11 (2008) 020401", "[2] Preprint P9-2005-110",
                      "[3] Proceedings of the 1999 PAC, New York, p. 3300"})}},
            {"File: Stripper foil settings", Action(Open, "Open", "open", [this] { CmOpen(); }),
             Action(Save, "Save", "save", [this] { CmSave(); }), Figure(FileName)},
            {PageButton(DocFolder, "KOVA-doc", "doc/foil/"), PageButton(Articles, "Articles", "paper/foil/"),
             QuitButton()});
    // Comes last because it writes into cells, groups and buttons that exist only after Arrange.
    Recalculate();
}

// Binds a number cell to a setting. The limit runs before Recalculate, so the model and the
// remembered settings get the clamped value and not the typed one.
QLineEdit* TFoilLifeTimeDlg::Setting(int id, double& value, const char* format, const char* characters, Act limit)
{
    return NumberCell(id, characters, format, value, [=, this] {
        if (limit) limit();
        Recalculate();
    });
}

// The lambda keeps the bare pointer until the button is clicked, so the page has to be a string
// literal or something else that outlives the dialog.
QPushButton* TFoilLifeTimeDlg::PageButton(int id, const char* text, const char* page)
{
    return Action(id, text, "web", [=, this] { user.OpenPage(ManualPage(page)); });
}

QLayout* TFoilLifeTimeDlg::BeamColumn()
{
    const Act again = [this] { Recalculate(); };
    // Shared by three buttons, as energy and intensity are edited in the same beam dialog. It
    // recalculates however that dialog is closed.
    const Act beam = [this] {
        EditBeam(Here(), setup.projectile, {.emittance = &setup.beam});
        Recalculate();
    };
    // Unlike the beam, the foil leads to a new calculation only when the thickness dialog is
    // accepted.
    const Act foil = [this] {
        if (TThicknessDlg(Here(), setup.foil, "Target").exec()) Recalculate();
    };
    QWidget* given = Group("Set-up", {{Action(Beam, "Beam", "", beam), Figure(BeamName)},
                                      {Action(Energy, "Energy = ", "", beam), Figure(EnergyText)},
                                      {Action(Intensity, "Intensity = ", "", beam), Figure(IntensityText)},
                                      {Action(Foil, "Foil", "", foil), Figure(FoilName)},
                                      {Action(Thickness, "Thickness = ", "", foil), Figure(ThicknessText)}});
    // The labels stand in the order of FoilSettings::Structure because the choice is stored as a
    // number: the fourth one is 3, PulsedAndRotating. A doubled ampersand is Qt's way to show a
    // single one.
    QWidget* structure =
        Group("Flux structure", Radios(Structure,
                                       {"Stationary beam", "Pulsed beam", "Stationaty beam && rotating target",
                                        "Pulsed beam && rotating target"},
                                       s.FluxStructure, again));
    QWidget* pulses =
        Group("Pulse structure", {{"Beam pulse length =", Setting(PulseLength, s.PulseDuration, "%.3e"), "sec"},
                                  {"Repetition rate =", Setting(PulseRate, s.RepetitionFrequency), "Hz"}});
    QWidget* rotation =
        Group("Rotation target options",
              {{"Radial position   \nof beam spot  =", Setting(RotationRadius, s.RotationTargetRadius), "cm"},
               {"Rotation Frequency =", Setting(RotationRate, s.RotationTargetFrequency), "Hz"}});
    // These are results and not input: the pulse length and rate that one point of the foil sees,
    // filled in by Recalculate from ReducePulseStructure.
    QWidget* reduced = Group("Final reduced structure", {{"Beam pulse length =", Figure(ReducedLength), "sec"},
                                                         {"Repetition rate =", Figure(ReducedRate), "Hz"}});
    // Recalculate shows and hides these groups with the flux structure. They keep their space so
    // that the rest of the column does not jump.
    for (QWidget* group : {pulses, rotation, reduced}) KeepPlaceWhenHidden(group);
    return Rows({{given}, {structure}, {Add(PulseGroup, pulses)}, {Add(RotationGroup, rotation)},
                 {Add(ReducedGroup, reduced)}});
}

QLayout* TFoilLifeTimeDlg::MaterialColumn()
{
    const Act again = [this] { Recalculate(); };
    // The captions of width, height and area are label cells and not fixed texts, since ShowSpot
    // words them anew for each beam shape.
    QWidget* shape =
        Group("Shape",
              {{InLine(Radios(Shape, {"2-D Gaussian", "Uniform: ellipse", "Uniform: rectangle"}, s.BeamShape, again))},
               {Action(RadiusFromArea, "Radius from Interaction Area", "calculator", [this] { CmRadiusFromArea(); })},
               {Rows({{Label(SpotWidthLabel), Figure(SpotWidth), "mm"},
                      {Label(SpotHeightLabel), Figure(SpotHeight), "mm"},
                      {Label(AreaLabel), Figure(Area), "mm2"}})}});
    QWidget* beam = Group("Calculated beam characteristics (during the pulse)",
                          {{"Beam power lost at the center of target (t=0) =", Figure(LostPower), "W/cm2"},
                           {"Density of particle flux (at the center)", Figure(BeamPower), "W   / cm2"},
                           {Gap(), Figure(Current), "puA / cm2"},
                           {Gap(), Figure(Flux), "pps / cm2"},
                           {"Beam on-off time ratio =", Figure(OnRatio), "%"}});

    // k10 and k11 sit in a widget of their own, so Recalculate can enable or disable both with one
    // call on K1Function.
    auto* function = Add(K1Function, new QWidget);
    function->setLayout(Beside({"k10 =", Setting(K10, s.foil_k10), "default 50", "k11 =", Setting(K11, s.foil_k11),
                                "default -0.07"}));
    // Without this the nested layout would add its own margins to those of the group around it.
    function->layout()->setContentsMargins({});
    const Act limitEpsilon = [this] { s.epsilon = std::clamp(s.epsilon, 0.0, 1.0); };
    // While the k1(Z) function is on, Recalculate writes its value into the K1 cell. When it is
    // switched off, nothing else would bring the user's own foil_k1 back, so that is restored
    // first.
    const Act chooseK1 = [this] {
        SetValue(K1, "%.3g", s.foil_k1);
        Recalculate();
    };
    QWidget* material =
        Group("Material properties",
              {{"Initial temperature =", Setting(InitialTemperature, s.InitialTemperature, "%.3f", Positive), "K"},
               {"epsilon (emissivity factor) =", Setting(Epsilon, s.epsilon, "%.3g", Positive, limitEpsilon), "0 .. 1"},
               {"target's atom displacement energy =", Setting(DisplacementEnergy, s.DisplacementEnergy), "eV"},
               {"<i>t</i> = k1 K<sub>d</sub><sup>-5/4</sup> exp(-k2 / <i>T</i>) &nbsp;&nbsp;&nbsp; k1 =",
                Setting(K1, s.foil_k1), Label(K1Hint)},
               {"k2 =", Setting(K2, s.foil_k2), "default 870 (Carbon)"},
               {Beside({Switch(UseK1Function, "Use KOVA++ k1(Z) function ", s.SelectK1, chooseK1),
                        PageButton(K1Document, "", "doc/foil/part2_foil_lifetime_v_8_3_13.pdf")})},
               {function}});

    // The two radio rows are taken apart here so that the second can be extended with the cell for
    // the constant it refers to.
    const QList<Row> modes = Radios(CapacityMode, {"Carbon capacity dependence from T", "manually (constant from T)"},
                                    s.HeatCapacityMode, again);
    const Act table = [this] { OpenSite(user, "Encyclopedia", "wiki/Thermal_capacity#Heat_capacity"); };
    QWidget* capacity = Group("Heat Capacity [ J / g / K ]     [3]",
                              {modes[0], modes[1] + Row{"c =", Setting(Capacity, s.CapacityConstant),
                                                        Action(CapacityTable, "Table", "web", table)}});
    return Rows({{shape}, {beam}, {material}, {capacity}});
}

QLayout* TFoilLifeTimeDlg::ResultColumn()
{
    // The plot lambda reads *results at the time of the click, so it draws the latest evaluation
    // and not the one from the time the dialog was built.
    QWidget* damage = Group("Radiation damages",
                            {{"Kd (atom displacement rate) =", Figure(DisplacementRate), "1 / sec"},
                             {"Target warming up temperature =", Figure(Temperature), "K      [c]  stationary beam"},
                             {"Foil lifetime due to radiation damages =", Figure(DamageSeconds),
                              Beside({"sec", Figure(DamageHours), "hour"})},
                             {Action(PlotDamage, "Lifetime and Temperature from Beam Current", "plot",
                                     [this] { ShowPlot(Here(), MakeRadiationDamagePlot(setup, *results)); })}});

    // The lower limit keeps the factor away from zero, because StationarySublimationLifetime
    // divides by it.
    const Act limitFactor = [this] { s.KOVAcoef = std::clamp(s.KOVAcoef, 0.1, 10.0); };
    QWidget* stationary = Group(
        "Submlimation influence (\"Stationary beam\" [2] )",
        {{"alpha (eq.13 for [2] ) =", Setting(Alpha2, s.Alpha2), "cm K^(1/2) / sec\ndefault 7.83e10 (C)"},
         {"KOVAcoef =", Setting(PowerFactor, s.KOVAcoef, "%.3f", Positive, limitFactor), "0.1 ... 10 (deflt 1.7)"},
         {"\"Stationary beam\"\nFoil lifetime due to sublimation =", Figure(SublimationSeconds),
          Beside({"sec", Figure(SublimationHours), "hour"})},
         {Action(PlotStationary, "Height (time)  && Lifetime (Beam Current)", "plot",
                 [this] { ShowPlot(Here(), MakeStationarySublimationPlot(setup, *results)); })}});

    // The order of the labels fixes the number of steps, 1000 x 10^PlotMode: "F" is choice 0 with
    // 1e3 steps, "S3" is choice 4 with 1e7.
    const QList<Row> sizes =
        Radios(PlotMode, {"F (N = 1e3)", "M (N = 1e4)", "S1 (N = 1e5) *", "S2 (N = 1e6) *", "S3 (N = 1e7) *"},
               s.PlotMode, [this] { Recalculate(); });
    QWidget* pulsed =
        Group("Submlimation influence (\"Pulsed beam\" case [1] )",
              {{Beside({"alpha (eq.22 for [1] ) =", Setting(Alpha1, s.Alpha1),
                        "g K^(1/2) /sec/cm2\ndefaul 8.12e10 (Carbon)"})},
               {Rows(QList<Row>{{"Mode to plot (dimension)"}} + sizes + QList<Row>{{"* - with compression"}}),
                Rows({{"Rise Time  (dT= +1K) =", Figure(RiseTime), "sec  [a]"},
                      {"\"Plateau\" (dT= -1K) =", Figure(PlateauTime), "sec  [b]"},
                      {"Fall Time  (dT= -1K) =", Figure(FallTime), "sec  [c]"},
                      {"Range to plot =", Figure(Range), "sec"},
                      {Label(TemperatureNote)}})},
               {Action(PlotPulsed, "Height  && Temperature from Time", "plot", [this] { CmPlotPulsedSublimation(); })},
               {"pay attention for \"compression\" results in the case of very short pulses.\nMight be curios."}});
    return Rows({{damage}, {stationary}, {pulsed}});
}

// The one place that brings the window in line with the setup; whatever changes the setup must
// call it afterwards. It may run with unusable numbers in the cells, and then the calculated
// figures are emptied.
void TFoilLifeTimeDlg::Recalculate()
{
    // Saved before the numbers are checked, so the settings survive the dialog even when no result
    // can be calculated.
    RememberedFoilSettings() = s;
    const bool sound = HoldNumbers();
    // Old results are dropped first. If the input is unusable, or EvaluateFoil finds no spot or no
    // intensity, the figures go blank instead of showing values of an earlier setup.
    results.reset();
    if (sound) results = EvaluateFoil(setup);

    SetText(BeamName, setup.projectile.GetName());
    SetText(EnergyText, Format("%.1f MeV/u", setup.projectile.energy_MeVu));
    SetText(IntensityText, setup.projectile.GetIntensityText());
    SetText(FoilName, Celement(setup.foil).GetName());
    SetText(ThicknessText, setup.foil.GetThicknessText(0, setup.foil.GetUnit() | ThicknessUnit::MicronPath));
    const std::string file = ExtractFileName(Paths().foilFile, true);
    SetText(FileName, file.empty() ? " " : file);

    // Calculated apart from the results, since the pulse structure needs no intensity and can be
    // shown without one. The width is twice beam[0], the same as in EvaluateFoil, and the two must
    // agree.
    const FoilPulses pulses = ReducePulseStructure(s, 2 * setup.beam[0]);
    SetValue(ReducedLength, "%.3g", sound ? pulses.length_s : NoValue);
    SetValue(ReducedRate, "%.3g", sound ? pulses.rate_Hz : NoValue);
    // With the default pulses of 0.01 s at 5 Hz the ratio is 0.05, shown as 5 %.
    SetValue(OnRatio, "%.3g", sound ? 100 * pulses.onRatio : NoValue);
    Show(PulseGroup, s.IsPulsed());
    Show(RotationGroup, s.Rotates());
    Show(ReducedGroup, s.FluxStructure != FoilSettings::Stationary);

    Enable(K1, !s.SelectK1);
    Enable(K1Function, s.SelectK1);
    SetText(K1Hint, s.SelectK1 ? "KOVA reduced value" : "default 50   (Carbon)");
    // Only the cell gets the function's value; foil_k1 keeps the number entered by hand.
    if (s.SelectK1) SetValue(K1, "%.3g", GetDamageK1(s, setup.projectile.GetZ()));
    Enable(Capacity, s.HeatCapacityMode == 1);

    ShowSpot();
    ShowResults();
}

// Needs the setup alone, so the spot is shown even when there are no results.
void TFoilLifeTimeDlg::ShowSpot()
{
    const FoilSpot spot = CalcFoilSpot(setup);
    const bool gaussian = s.BeamShape == FoilSettings::Gaussian, ellipse = s.BeamShape == FoilSettings::Ellipse;
    // The beam holds semi-axes or half sides. An ellipse shows them as they are, a rectangle shows
    // full sides: 3 mm in beam[0] reads 3 or 6.
    const double factor = ellipse ? 1 : 2;
    SetText(SpotWidthLabel, ellipse ? "seminor axis \"x\" =" : "Width \"W\" =");
    SetText(SpotHeightLabel, gaussian  ? "Reduced beam spot radius(sigma) ="
                             : ellipse ? "seminor axis \"y\" ="
                                       : "Height \"H\" =");
    SetText(AreaLabel, gaussian ? Format("Area (%.1f%%) =", s.procent) : "Area =");
    SetValue(SpotWidth, "%.2f", factor * setup.beam[0]);
    // A Gaussian spot is described by one reduced sigma, the geometric mean of both directions,
    // which takes the place of the height while the width row is hidden.
    SetValue(SpotHeight, "%.2f", gaussian ? spot.radius_mm : factor * setup.beam[2]);
    SetValue(Area, "%.2f", 100 * spot.area_cm2);
    Show(RadiusFromArea, gaussian);
    ShowRow(SpotWidth, !gaussian);
}

// Formats every result cell in one table and then either writes the texts or blanks them all.
void TFoilLifeTimeDlg::ShowResults()
{
    // The empty braces set every number to zero, so the texts below can be formatted even without
    // results; they are then not used.
    const FoilResults r = results.value_or(FoilResults{});
    // A range of zero also serves to switch off the plot of the pulses further down.
    const double range_s = results ? BuildPulseSchedule(r, s.PlotMode).range_s : 0;
    // The model reports a foil that does not lose half its thickness as -1 or -2, which is shown
    // as INF.
    const bool sublimates = r.sublimationLifetime_s >= 0;
    // The mark "*!*" behind the temperature warns that the beam is not continuous and the value
    // belongs to the mean power, not to the peak within a pulse.
    const std::pair<int, std::string> cells[] = {
        {LostPower, Format("%.3g", r.lostPower)},
        {BeamPower, Format("%.2g", r.beamPower)},
        {Current, Format("%.3g", r.current_puAcm2)},
        {Flux, Format("%.2e", r.flux_percm2s)},
        {DisplacementRate, Format("%.2e", r.displacements_pers)},
        {Temperature, Format("%.1f%s", r.temperature_K, r.pulses.onRatio < 1 ? " *!*" : "")},
        {DamageSeconds, Format("%.2e", r.damageLifetime_s)},
        {DamageHours, Format("%.2g", r.damageLifetime_s / 3600)},
        {SublimationSeconds, sublimates ? Format("%.2e", r.sublimationLifetime_s) : "INF"},
        {SublimationHours, sublimates ? Format("%.2g", r.sublimationLifetime_s / 3600) : "INF"},
        {RiseTime, Format("%.2e", r.rise_s)},
        {PlateauTime, Format("%.2e", r.plateau_s)},
        {FallTime, Format("%.2e", r.fall_s)},
        {Range, Format("%.2e", range_s)},
        {TemperatureNote, Format("[a]  T0 = %.1fK     \n[b]  T0 = %.1f K, P>0\n[c]  T0 = %.1f K, P=0",
                                 s.InitialTemperature, r.temperature_K, r.temperature_K)}};
    for (const auto& [id, text] : cells) SetText(id, results ? text : "");
    for (const int id : {PlotDamage, PlotStationary}) Enable(id, results.has_value());
    // A foil without thickness has no heat capacity to simulate: FoilHeatingRate gives 0 for it.
    Enable(PlotPulsed, range_s > 0 && setup.GetThickness_gcm2() > 0);
}

// Makes the spot round by giving X and Y the same sigma. The percentage goes in by reference and
// comes back changed, so the quoted area follows the user's choice.
void TFoilLifeTimeDlg::CmRadiusFromArea()
{
    double sigma_mm = 0;
    if (!TFluxSigmaDlg(Here(), sigma_mm, s.procent).exec()) return;
    setup.beam[0] = setup.beam[2] = sigma_mm;
    Recalculate();
}

// Describes the file to the common load and save code. Both functions answer with an empty text on
// success and with a message otherwise.
ToolDialog::SettingsFile TFoilLifeTimeDlg::GetFile()
{
    static constexpr char cannotOpen[] = "Can't open Stripper Foil File!";
    // Only the failure to open is reworded for foil files; other faults from the key table reach
    // the user unchanged.
    const auto read = [this](const std::string& path) {
        const std::string fault = ReadFoilFile(path, setup);
        return fault == KeyTable::CannotOpen ? cannotOpen : fault;
    };
    return {"Stripper foil files (*.foil)|*.foil", Paths().foilFile, read,
            [this](const std::string& path) { return WriteFoilFile(path, setup) ? "" : cannotOpen; }};
}

void TFoilLifeTimeDlg::CmOpen()
{
    if (!LoadFile(GetFile())) return;
    setup.foil.KeepFirstIngredient();
    // The cells must show the loaded values before Recalculate, which starts by asking HoldNumbers
    // about them.
    FillCells();
    Recalculate();
}

void TFoilLifeTimeDlg::CmSave()
{
    // Nothing in the setup has changed, but the file may have a new name, and Recalculate is what
    // writes it into the window.
    if (SaveFileAs(GetFile())) Recalculate();
}

// Reached only through a button that is enabled when results exist and the schedule has a positive
// range, so *results is valid here.
void TFoilLifeTimeDlg::CmPlotPulsedSublimation()
{
    std::optional<FoilHistory> history = SimulateFoil(setup, *results, *user.Watch("Influence of sublimation"));
    // No plot opens if the simulation returns nothing. The history is moved because it is not
    // needed again.
    if (history) ShowPlot(Here(), MakePulsedSublimationPlot(setup, *results, std::move(*history)));
}

// Edits a copy of the percentage and a remembered area; the caller's variables are written by
// apply alone. They are held by reference and must outlive the dialog.
TFluxSigmaDlg::TFluxSigmaDlg(Host host, double& sigma_mm, double& percent)
    : ToolDialog(host, " Calculation of flux distribution parameters"), share_percent(percent)
{
    struct Spot { double area_cm2 = 1; };
    // Being static, the area is still there the next time the dialog opens, even if it was closed
    // without OK.
    static LastChoice<Spot> last;
    double& area_cm2 = last->area_cm2;
    // Capturing area_cm2 by reference is sound after the constructor returns, since it refers to
    // the static choice and not to a local variable.
    const Act compute = [this, &area_cm2] {
        SetText(Sigma, HoldNumbers() ? Format("%.3g", SigmaFromArea(area_cm2, share_percent)) : "");
    };
    const Act apply = [this, &area_cm2, &sigma_mm, &percent] {
        // For 1 cm2 and 90 % the circle has a radius of 5.64 mm, which is about 2.15 sigmas, so
        // sigma becomes about 2.63 mm.
        sigma_mm = SigmaFromArea(area_cm2, share_percent);
        percent = share_percent;
        done(Accepted);
    };
    Arrange({{"Interaction area = ", NumberCell(Area, Real, "%.2f", area_cm2, compute), "cm2"},
             {"Beam percent in this area =", NumberCell(Percent, Real, "%.2f", share_percent, compute),
              "%   (should be between 5\n         and 99.9 %)"},
             {"Reduced beam spot radius (sigma) =", Figure(Sigma), "mm"}},
            {}, {DefaultAction(Ok, "Apply the value in the Lifetime dialog", "ok", Checked(apply)), QuitButton()});
    // Fills the sigma cell for the starting values, before anything has been typed.
    compute();
}
