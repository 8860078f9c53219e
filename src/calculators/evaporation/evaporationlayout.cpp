// The controls of the evaporation calculator, and what they show.

#include "calculators/evaporation/evaporationdlg.h"

#include "calculators/evaporation/decaychannelanalysisdlg.h"
#include "calculators/figures.h"
#include "dialogs/models/modeldialog.h"
#include "nucdata/decay/fissionbarrier.h"
#include "reactions/epax.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>
#include <numeric>

// Read from the settings at each call, so buttons and columns follow a change of the evaporation
// settings at the next Refresh.
static bool IsOn(int channel) { return Settings().evaporation.channel[channel] != 0; }

// Builds the input controls and ties them to the members. The three numbers and the shape go into
// their members as they are edited, while the last Z stays in its cell and is read when the task
// is made; either way the edit calls Invalidate and costs the results.
QWidget* TEvaporationDlg::ModeBox()
{
    // The position of a text is the Mode that CmMode receives, so the order must match that enum.
    const QList<Row> modes = Choice(FirstMode,
                                    {"Excited nucleus evaporation ", "Fragmentation of beam (Abrasion-Ablation)",
                                     "Load initial conditions from file"},
                                    mode);
    const QList<Row> shapes = Choice(FirstShape, {"gaussian", "rectangle"}, shape);
    for (int i = 0; i < modes.size(); ++i) On(FirstMode + i, [=, this] { CmMode(i); });
    for (int i = 0; i < shapes.size(); ++i) On(FirstShape + i, [=, this] { shape = i, Invalidate(); });

    // value refers to a member of this window, so the handler can use it after ModeBox has
    // returned; a local variable must not be passed here.
    const auto cell = [this](int id, const char* characters, double& value) {
        QWidget* edit = Edit(id, characters, 20);
        On(id, [this, id, &value] { value = Number(id), Invalidate(); });
        return edit;
    };
    Edit(LastZ, Anything, 20);
    On(LastZ, &TEvaporationDlg::Invalidate);
    Button(ChooseInitial, "Initial nucleus", "atom");
    On(ChooseInitial, &TEvaporationDlg::CmChooseInitial);
    Button(EvaporationOptions, "Evaporation settings", "settings");
    On(EvaporationOptions, &TEvaporationDlg::CmSettings);

    const QList<Row> rows = {
        {Beside({Control(ChooseInitial), Figure(Heading(Label(InitialName))), Control(EvaporationOptions)})},
        {Group("Excitation energy window",
               {{"Lower =", cell(Lower, Positive, lower_MeV), "MeV    ", shapes[0][0]},
                {"Upper =", cell(Upper, Positive, upper_MeV), "MeV", shapes[1][0]}})},
        {Rows({{"Initial  nucleus production cross-section =", cell(CrossSection, Real, crossSection_mb), "mb"},
               {"make calculations down to Z =", Control(LastZ), Gap()}})}};
    return Group("Modes", modes + rows);
}

// The ids are a base plus the Output value: the fission file, 2, has 22032 for its box, 22037 for
// the name, 22042 for Browse and 22047 for Show. The bases lie 5 apart, so a sixth output would
// collide with the next group.
QWidget* TEvaporationDlg::OutputBox()
{
    static constexpr const char* texts[] = {"Output cross-section file", "Ouput file of parent - daughter references",
                                            "Fission CS ouput file"};
    QList<Row> rows;
    for (int i = 0; i < OutputCount; ++i) {
        rows << Row{CheckBox(WriteFile + i, texts[i]), Figure(Label(FileName + i), 18),
                    Button(Browse + i, "Browse"), Beside({Button(ShowFile + i, "Show")})};
        // The tick decides whether the task gets a file name, so a change of it costs the results
        // like any input.
        On(WriteFile + i, &TEvaporationDlg::Invalidate);
        On(Browse + i, [=, this] { CmBrowse(i); });
        On(ShowFile + i, [=, this] { ShowTextFile(Outside(), outputNames[i]); });
    }
    return Group("Output files", rows);
}

QWidget* TEvaporationDlg::ResultBox()
{
    const auto row = [this](const char* text, int id, const char* unit) {
        return Row{text, Figure(Label(id), 9, WhenHidden::CloseUp), unit};
    };
    QLabel* warning =
        Heading(Label(Warning, "!!!!!   Minimum sum of separation energy and CB is less than 0   !!!!!!!"));
    // ShowResults hides the warning at each Refresh; without the kept place the box would change
    // its height as the user steps through the nuclei.
    KeepPlaceWhenHidden(warning);
    return Group(
        "Results",
        {{Rows({row("Final fragment production cross-section", FinalCrossSection, "mb"),
                row("Initial production CS of Final fragment\n(for fragmentation or file options)",
                    InitialOfFinal, "mb"),
                row("Cross section from EPAX 2.15", Epax, "mb"),
                row("Minimum separation energy (SE)", Separation, "MeV"),
                row("Minimum sum of ( SE + deduced effective Coulomb barrier)", Threshold, "MeV"),
                row("Fission barrier at L=0", FissionBarrierAt0, "MeV"),
                row("< Ex > =", MeanExcitation, "MeV"),
                row("< T > =", Temperature, "MeV"),
                row("<Ex_fis> =", FissionExcitation, "MeV")})},
         {warning}});
}

QWidget* TEvaporationDlg::ChannelBox()
{
    Row labels = {Gap()}, parent = {"PARENT"}, daughter = {"DAUGHTER"}, sum = {"Sum (all nuclei)"};
    // Only the channels before Gamma get a column. A cell is found by base plus channel, so
    // channel 2 has 22102, 22122 and 22142 in the three rows; the bases lie 20 apart, which limits
    // the number of channels to 20.
    for (int i = 0; i < DecayChannel::Gamma; ++i) {
        labels << Heading(Label(ChannelLabel + i, EvaporationChannelLabels[i]));
        parent << Figure(Label(ParentRow + i), 8, WhenHidden::CloseUp);
        daughter << Figure(Label(DaughterRow + i), 8, WhenHidden::CloseUp);
        sum << Figure(Label(SumRow + i), 8, WhenHidden::CloseUp);
    }
    labels << Heading(new QLabel("sum")) << Heading(new QLabel("max"));
    parent << Figure(Label(ParentSum), 8) << Figure(Label(MainParent), 8);
    daughter << Figure(Label(DaughterSum), 8) << Figure(Label(MainDaughter), 8);
    return Group("Cross sections by channel, mb",
                 {{Rows({labels, parent, daughter, sum << Gap()})},
                  {Beside({"Residues", Figure(Label(TotalResidues), 10), "Initial", Figure(Label(TotalInitial), 10),
                           "N` of  all calculated nuclei", Figure(Label(NucleusCount))})}});
}

QWidget* TEvaporationDlg::PlotBox()
{
    // ShowButtons finds these buttons by the same sum, FirstMap plus map. ExcitationPlot follows
    // at FirstMap + 6, which leaves room for six maps.
    const auto map = [this](EvaporationMap which, const char* text) {
        const int id = FirstMap + static_cast<int>(which);
        QWidget* button = Button(id, text, "plot2d");
        On(id, [=, this] { CmPlotMap(which); });
        return button;
    };
    Button(ExcitationPlot, "Excitation\nenergy plot", "plot");
    Button(PrefragmentPlot, "Initial Prefragments Plot\nfor final nucleus", "plot2d");
    Button(ChannelAnalysis, "Decay channel analysis", "plot2d");
    On(ExcitationPlot, &TEvaporationDlg::CmPlotExcitation);
    On(PrefragmentPlot, &TEvaporationDlg::CmPlotPrefragments);
    On(ChannelAnalysis, &TEvaporationDlg::CmChannelAnalysis);
    return Group("Plots", {{map(EvaporationMap::Residues, "Final Evap.Residue CS")},
                           {map(EvaporationMap::Temperature, "Temperature ")},
                           {map(EvaporationMap::FissionExcitation, "Fission Excitation Energy")},
                           {map(EvaporationMap::Fission, "Fission channel CS")},
                           {map(EvaporationMap::Breakup, "Break-up channel CS")},
                           {Control(ChannelAnalysis)},
                           {Control(ExcitationPlot)},
                           {Control(PrefragmentPlot)}});
}

// Sets what depends on the mode alone; the constructor and CmMode call it, Refresh does not.
// Window and cross section belong to the excited nucleus, so in the other modes their cells show
// NoValue and are read-only, while the members are only read here.
void TEvaporationDlg::ShowMode()
{
    const bool excited = mode == Excited;
    const struct { int id; const char* format; double value; } cells[] = {
        {Lower, "%.1f", lower_MeV}, {Upper, "%.1f", upper_MeV}, {CrossSection, "%.3g", crossSection_mb}};
    for (const auto& [id, format, value] : cells) {
        ShowFigure(*this, id, format, excited ? value : NoValue);
        SetReadOnly(id, !excited);
    }
    for (int id : {int(ChooseInitial), int(FirstShape), FirstShape + 1}) Enable(id, excited);
    Show(InitialName, mode != FromFile);
    ShowRow(Epax, mode == Fragmentation);
    ShowRow(InitialOfFinal, !excited);
}

void TEvaporationDlg::ShowButtons()
{
    const bool calculated = run.has_value(), fission = IsOn(DecayChannel::Fission);
    const auto enableMap = [&](EvaporationMap map, bool on) {
        Enable(FirstMap + static_cast<int>(map), calculated && on);
    };
    enableMap(EvaporationMap::Residues, true);
    enableMap(EvaporationMap::Temperature, true);
    enableMap(EvaporationMap::FissionExcitation, fission);
    enableMap(EvaporationMap::Fission, fission);
    enableMap(EvaporationMap::Breakup, IsOn(DecayChannel::Breakup));
    for (int id : {ExcitationPlot, ChannelAnalysis}) Enable(id, calculated);
    // With results at hand there is nothing to calculate until an input changes. A set from a file
    // can be run again, since CmCalculate opens the file dialog each time.
    Enable(Calculate, !calculated || mode == FromFile);

    const int fissionBox = int(WriteFile) + FissionFile;
    // Unticked as well as disabled: MakeTask looks only at the tick, and would otherwise still
    // pass a fission file.
    if (!fission) Check(fissionBox, false);
    Enable(fissionBox, fission);
    for (int i = 0; i < OutputCount; ++i) {
        Enable(Browse + i, IsChecked(WriteFile + i));
        Enable(ShowFile + i, IsChecked(WriteFile + i) && calculated);
    }
    // isHidden equals fission just when the row is in the wrong state, hidden with fission on or
    // shown with it off, so ShowRow is called only on a change.
    if (Control(FissionExcitation)->isHidden() == fission) ShowRow(FissionExcitation, fission);
    for (int i = 0; i < DecayChannel::Gamma; ++i)
        for (int first : {ChannelLabel, ParentRow, DaughterRow, SumRow}) Show(first + i, IsOn(i));
}

void TEvaporationDlg::ShowResults()
{
    // The cells are blanked first, since the steps below skip those without a value. The ids have
    // gaps, hence Has; Warning lies behind EndOfResults and is hidden on its own.
    for (int id = FirstResult; id < EndOfResults; ++id)
        if (Has(id)) SetText(id, " ");
    Show(Warning, false);
    if (!run) return;

    const ManagementAbrationAblation& results = run->results;
    SetText(NucleusCount, std::to_string(results.GetCount()));
    for (int i = 0; i < DecayChannel::Gamma; ++i)
        if (IsOn(i)) SetNumber(SumRow + i, "%.2e", results.GetChannelTotals()[i]);
    SetNumber(TotalResidues, "%.2e", results.GetTotalResidue());
    SetNumber(TotalInitial, "%.2e", results.GetTotalInitial());
    // The totals above hold for the whole run; from here on a valid final nucleus is needed. EPAX
    // needs no entry in the run, but the other figures stay blank if FindResult gives none for
    // this Z and N.
    if (GetNucleusState() == -1) return;
    if (mode == Fragmentation) SetNumber(Epax, "%.2e", EPAX().CrossSectionOfNucleus(nucleus, EPAX_215, false));
    if (const AbraAbla* result = results.FindResult(nucleus.GetZ(), nucleus.GetN())) ShowNucleusResult(*result);
}

void TEvaporationDlg::ShowNucleusResult(const AbraAbla& result)
{
    SetNumber(InitialOfFinal, "%.2e", result.initial);
    SetNumber(FinalCrossSection, "%.2e", result.residue);
    // Cells stay blank for channels that are off or have nothing, but the sum runs over the
    // channels before Gamma without asking IsOn: 2, 0 and 1 mb leave the middle cell blank and
    // give 3.00e+00.
    const auto showChannels = [this](const auto& crossSections, int first, int sum, int main, const std::string& name) {
        for (int i = 0; i < DecayChannel::Gamma; ++i)
            if (IsOn(i) && crossSections[i] > 0) SetNumber(first + i, "%.2e", crossSections[i]);
        SetNumber(sum, "%.2e", std::accumulate(crossSections.begin(), crossSections.begin() + DecayChannel::Gamma, 0.));
        if (!name.empty()) SetText(main, name);
    };
    showChannels(result.feeding, ParentRow, ParentSum, MainParent, result.GetMainParentName());
    showChannels(result.decay, DaughterRow, DaughterSum, MainDaughter, result.GetMainDaughterName());

    SetNumber(MeanExcitation, "%.2f", std::max(result.meanExcitation, 0.));
    SetNumber(Temperature, "%.2f", std::max(result.temperature, 0.));
    SetNumber(FissionExcitation, "%.2f", result.decay[DecayChannel::Fission] > 0 ? result.fissionExcitation : 0);
    // An energy at or above NoThreshold means that there is no threshold, and its cell stays
    // blank.
    const auto showThreshold = [this](int id, double energy_MeV) {
        if (energy_MeV < SCelement::NoThreshold) SetNumber(id, "%.2f", energy_MeV);
    };
    showThreshold(Threshold, result.GetEnergyThreshold(false));
    if (HasFissionBarrier(result)) showThreshold(FissionBarrierAt0, result.fissionBarrier);
    showThreshold(Separation, result.GetMinimumSeparationEnergy());
    // The warning passes the state of the fission channel, whereas the Threshold row passes false,
    // so with fission on it can appear beside a figure that is not negative.
    Show(Warning, result.GetEnergyThreshold(IsOn(DecayChannel::Fission)) < 0);
}
