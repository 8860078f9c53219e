/*
 * Runs a modal dialog that implants one nucleus, the isotopes of a list file or the ions stopped
 * in a detector, and shows what is left after irradiation and decay. Inputs go straight into the
 * program's options and paths, and a changed time, rate or mode drops the stored results through
 * Invalidate. CmCalculate gathers the chosen source, hands it with the full network to
 * CalcResidues and stores the outcome. Refresh then derives the buttons and figures from the mode,
 * the fields and the results, so a handler that alters these has to end in it.
 */
#include "calculators/radiation/radiationcalculatordlg.h"

#include "beamline/block.h"
#include "beamline/lastchoice.h"
#include "calculators/radiation/implantsketch.h"
#include "calculators/radiation/radcalcfiledlg.h"
#include "calculators/radiation/radiationsettingsdlg.h"
#include "calculators/radiation/stoppedions.h"
#include "experiment/changes.h"
#include "nucdata/decay/halflife.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "plots/showplot.h"
#include "reactions/residues/residueplots.h"
#include "studies/scans/lossfactors.h"
#include "ui/windowtools.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

namespace {

constexpr int RadiationInputsSection = 1;

// Kept from one opening to the next; the detector belongs to the line.
struct Choices {
    // Its numeric value doubles as the offset from the OneNucleus radio button, so the enumeration
    // and the three button ids must keep the same order.
    ImplantMode mode = ImplantMode::OneNucleus;
    // Position in the list of ListStoppers; FillDetectorList cuts it down when the list has become
    // shorter.
    int detector = 0;
};
Choices& LastChoices()
{
    static LastChoice<Choices> choices;
    return *choices;
}

// The gauge lasts while the network is built, because the returned object is complete before the
// local monitor is destroyed. Called in the initializer list, so fullNetwork is ready before the
// first Refresh filters lists against it.
Radiation BuildFullNetwork(User& user)
{
    const std::unique_ptr<RunMonitor> gauge = user.Watch("Radiation class init");
    gauge->Report(10, "");
    return Radiation();
}

// A code of zero or below, or Unbound, counts as a half-life of 0 and therefore reads "< 1e-19". A
// stable nucleus takes StableHalfLife_s, others the partial half-life of the mode found. Values
// above 9e19 read "> 1e+20"; 1234 s gives "1.23e+03".
std::string GetHalfLifeText(const Celement& nucleus)
{
    int mode = GetIsotopeCode(nucleus);
    const double halfLife = mode <= 0 || mode == IsotopeCode::Unbound ? 0
                            : mode == IsotopeCode::Stable             ? StableHalfLife_s
                                                          : GetPartialHalfLife(nucleus.GetZ(), nucleus.GetN(), mode);
    return halfLife > 9e19 ? "> 1e+20" : halfLife < 1e-19 ? "< 1e-19" : Format("%.2e", halfLife);
}

}    // namespace

void BindRadiationCalculator(Host host)
{
    host.commands.On(OpenRadiationCalculator, [=] { TRadiationCalculatorDlg(host, SettingFragment()).exec(); });
}

// The steps depend on each other. Controls must exist before numbers are set, and the file list
// must be read before FillDetectorList, which already ends in a Refresh over all sources. Handlers
// are bound last, so that filling the fields does not run them.
TRadiationCalculatorDlg::TRadiationCalculatorDlg(Host host, Celement& firstNucleus)
    : TCNSDlg(host, firstNucleus, "Radiation residue calculator", ChartButton::InPlace, Derived()),
      fullNetwork(BuildFullNetwork(host.user))
{
    ArrangeControls();
    SetNumber(Rate, "%.3g", Options().IrrRate);
    SetNumber(IrradiationTime, "%.3g", Options().IrrTime);
    SetNumber(DecayTime, "%.3g", Options().DecayTime);
    Check(OneNucleus + int(LastChoices().mode));
    ReadList();
    FillDetectorList();
    ShowNucleus();
    BindControls();
}

void TRadiationCalculatorDlg::ArrangeControls()
{
    const QColor ground(215, 230, 235);
    Tint(this, ground, {85, 0, 0});
    QWidget* modes = Group(
        "What to implant",
        {{Radio(OneNucleus, "1. One nucleus to implant. Chose manually here")},
         {Radio(FromFile, "2. List of isotopes to implant from file")},
         {"    ", Beside({Button(FileButton, "no file", "open"), Label(FileCount)})},
         {Radio(FromDetector, "3. Select detector to obtain the list of isotopes stopped  in")},
         {"    ", Beside({ComboBox(Detectors), Button(RefreshDetectors, "Refresh"), Label(DetectorCount)})}});
    static_cast<QComboBox*>(Control(Detectors))->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    QWidget* rate = Add(RateGroup, Group("Total Irradiation Rate", {{"Rate =", Label(TotalRate), "pps"},
                                                                    {Label(LeftOut)}}));
    QWidget* times = Group("Irradiation", {{"Half-life", Label(HalfLife), "sec"},
                                           {"Implantation rate", Edit(Rate, Real, 15), "pps"},
                                           {"Irradiation time (IT)", Edit(IrradiationTime, Real, 15), "sec"},
                                           {"Decay time (DT)", Edit(DecayTime, Real, 15), "sec"}});
    QWidget* yields = Group("Results",
                            {{"Yield of this nucleus at IT", Label(YieldAtIT), "atoms"},
                             {"Yield of this nucleus at FT", Label(YieldAtFT), "atoms"},
                             {"Total yield at FT = IT + DT", Label(TotalYield), "atoms"},
                             {"Different isotopes at IT", Label(IsotopesAtIT), Gap()},
                             {"Different isotopes at FT", Label(IsotopesAtFT), Gap()},
                             {Label(ImplantNote)}, {Label(DecayNote)}, {Label(Elapsed)}});
    Control(TotalYield)->setMinimumWidth(10 * fontMetrics().horizontalAdvance('0'));
    Control(Elapsed)->setMinimumHeight(2 * fontMetrics().lineSpacing());
    for (const int id : {ImplantNote, DecayNote}) {
        Tint(Control(id), ground, {0, 85, 0});
        KeepPlaceWhenHidden(Control(id));
    }
    Arrange({{Rows({{modes}, {NucleusBox()}, {rate}, {Add(Sketch, new ImplantSketch)}}),
              Rows({{times},
                    {Beside({Button(Calculate, "Calculate", "calculator"), Button(OptionsButton, "Options", "settings"),
                             Label(EscapeNote, "Press \"Escape\" to\ninterrupt calculations")})},
                    {yields}})},
             {Button(ResiduesPlot, "1D : Residues as function of time", "plot"),
              Button(FinalPlot, "2D : Final Residues (@ TF)       ", "plot2d")},
             {Button(ActivityPlot, "1D : Activity as function of time", "plot"),
              Button(ResultsText, "View Results (Text)", "text")}},
            QDialogButtonBox::Close | QDialogButtonBox::Help);
    KeepPlaceWhenHidden(Control(EscapeNote));
    SetText(Cancel, "Quit");
    SetText(Help, "Link");
    NoDefaultButton(this);
}

void TRadiationCalculatorDlg::BindControls()
{
    for (int i = 0; i < 3; ++i)
        On(OneNucleus + i, [=, this] {
            // The old mode comes back from std::exchange, so clicking the button that is already
            // chosen keeps the results, while a real change drops them.
            if (std::exchange(LastChoices().mode, ImplantMode(i)) != ImplantMode(i)) Invalidate();
        });
    const std::pair<int, double*> inputs[] = {
        {Rate, &Options().IrrRate}, {IrradiationTime, &Options().IrrTime}, {DecayTime, &Options().DecayTime}};
    for (const auto& input : inputs)
        On(input.first, [=, this] {
            // A negative number is not stored, so the option keeps its last value; the results go
            // all the same, and Refresh looks at the field itself when it decides on Calculate.
            if (const double typed = Value(input.first); typed >= 0) *input.second = typed;
            Invalidate();
        });
    On(Detectors, [this] { LastChoices().detector = Chosen(Detectors), CalcDetectorRates(); });
    On(RefreshDetectors, &TRadiationCalculatorDlg::FillDetectorList);
    On(FileButton, [this] {
        ImplantList inNetwork = detectorIons;
        RemoveOutsiders(inNetwork, fullNetwork);
        if (TRadCalcFileDlg(Here(), inNetwork).exec() == Accepted) results.reset();
        ReadList();
        Refresh();
    });
    On(OptionsButton, [this] {
        // The results stay visible after new options; the flag only enables Calculate again. With
        // |= a later cancelled visit does not erase an earlier accepted one.
        optionsChanged |= TRadiationSettingsDlg(Here()).exec() == Accepted;
        Refresh();
    });
    On(Calculate, &TRadiationCalculatorDlg::CmCalculate);
    // The output handlers dereference the results without a test. They rely on Refresh, which
    // enables the four output buttons only while results exist.
    On(ResiduesPlot, [this] { ShowPlot(Here(), MakeResidueYieldPlot(*results)); });
    On(ActivityPlot, [this] { ShowPlot(Here(), MakeActivityPlot(*results)); });
    On(FinalPlot, [this] {
        if (std::optional<Plot> chart = MakeFinalResiduesChart(*results)) ShowPlot(Here(), std::move(*chart));
    });
    On(ResultsText, &TRadiationCalculatorDlg::ShowResultsText);
    On(Help, [this] { user.OpenPage(ManualPage("9_10/RadiationResidue.pdf")); });
    connect(this, &QDialog::finished, [] { MarkChanged2(RadiationInputsSection); });
}

// ---------------------------------------------------------------- the sources

void TRadiationCalculatorDlg::OnNucleusValid()
{
    const auto isChosen = [this](const ImplantedIsotope& i) { return i.Z == nucleus.GetZ() && i.N == nucleus.GetN(); };
    // Entering the nucleus that was calculated keeps its results; another Z or N drops them.
    // ShowResults counts on this, since it looks up the yields by the nucleus now shown.
    if (results && !isChosen(results->source.isotopes.front())) results.reset();
    Refresh();
}

// A list that cannot be read any more is given up.
void TRadiationCalculatorDlg::ReadList()
{
    std::string& name = Paths().radiationCalculatorFile;
    std::optional<ImplantList> list;
    if (!name.empty()) list = ReadImplantedIsotopeList(AbsolutePath(name, Paths().filesDir));
    if (!list) name.clear();
    fileIons = list.value_or(ImplantList());
}

void TRadiationCalculatorDlg::FillDetectorList()
{
    std::vector<std::string> names;
    for (const BLOCK* block : ListStoppers()) names.push_back(block->GetName());
    SetLines(Detectors, names);
    // A remembered position past the end falls back to the last block: 5 with three names gives 2.
    // Without names it is -1.
    Choose(Detectors, std::min(LastChoices().detector, static_cast<int>(names.size()) - 1));
    CalcDetectorRates();
}

void TRadiationCalculatorDlg::CalcDetectorRates()
{
    const std::vector<const BLOCK*> blocks = ListStoppers();
    // An index of -1 turns into a huge size_t, fails the comparison below and so yields an empty
    // list.
    const size_t chosen = Chosen(Detectors);
    detectorIons = chosen < blocks.size() ? ListStoppedIons(*blocks[chosen]) : ImplantList();
    Invalidate();
}

void TRadiationCalculatorDlg::CmCalculate()
{
    // The old results go first, so the early return on a file error leaves none behind and the
    // output buttons turn off.
    results.reset();
    optionsChanged = false;
    ResidueSource source{LastChoices().mode};
    if (source.mode == ImplantMode::OneNucleus) {
        source.isotopes = {{nucleus.GetZ(), nucleus.GetN(), Options().IrrRate}};
    } else if (source.mode == ImplantMode::Detector) {
        source.isotopes = detectorIons;
        source.name = Text(Detectors);
    } else if (source.name = Paths().radiationCalculatorFile; !source.name.empty()) {
        // The file is read anew at each calculation, so edits made since the dialog opened count,
        // and fileIons follows so that the shown count matches. An empty name leaves the source
        // without isotopes.
        const std::optional<ImplantList> list = ReadImplantedIsotopeList(AbsolutePath(source.name, Paths().filesDir));
        if (!list) {
            user.Show(Box::Error, ExtractFileName(source.name, true), "File open error!");
            return Refresh();
        }
        source.isotopes = fileIons = *list;
    }

    const TimeStamp start = GetTimeStamp();
    results = CalcResidues(user, fullNetwork, source);
    const ElapsedTime time = GetElapsedTime(GetTimeStamp(), start);
    elapsed = Format("Elapsed time is %02d:%02d:%02d.%02d\nor %.2f sec", time.hour, time.minute, time.second,
                     time.hundredths, time.seconds);
    Refresh();
}

// ---------------------------------------------------------------- what is shown

void TRadiationCalculatorDlg::Refresh()
{
    const bool single = LastChoices().mode == ImplantMode::OneNucleus;
    // Both times must be at least 0. The rate and a valid nucleus matter only for a single
    // nucleus, since the lists bring their own rates. Calculate stays off while results exist,
    // unless options were accepted since.
    const bool sound = Value(IrradiationTime) >= 0 && Value(DecayTime) >= 0 &&
                       (!single || (Value(Rate) >= 0 && GetNucleusState() != -1));
    Enable(Calculate, sound && (!results || optionsChanged));
    for (const int id : {ResiduesPlot, ActivityPlot, FinalPlot, ResultsText}) Enable(id, results.has_value());
    ShowSource();
    ShowResults();
}

void TRadiationCalculatorDlg::ShowSource()
{
    const ImplantMode mode = LastChoices().mode;
    const bool single = mode == ImplantMode::OneNucleus;
    // Controls are switched only when their hidden state disagrees with the mode, so repeated
    // refreshes leave the layout alone. The rate group and the escape note belong to the two list
    // modes, the nucleus controls to the single one.
    if (Control(RateGroup)->isHidden() != single) {
        ShowNucleusControls(single);
        for (const int id : {RateGroup, EscapeNote}) Show(id, !single);
    }
    if (Control(Rate)->isHidden() == single)
        for (const int id : {HalfLife, Rate, YieldAtIT, YieldAtFT}) ShowRow(id, single);
    static_cast<ImplantSketch*>(Control(Sketch))->SetMode(mode);
    Enable(FileButton, mode == ImplantMode::ListFile);
    for (const int id : {Detectors, RefreshDetectors}) Enable(id, mode == ImplantMode::Detector);
    SetText(HalfLife, GetNucleusState() == -1 ? " " : GetHalfLifeText(nucleus));

    QString name = QString::fromStdString(ExtractFileName(Paths().radiationCalculatorFile, true));
    // An ampersand in a button text marks a shortcut letter in Qt, so it is doubled: a&b.txt is
    // set as a&&b.txt and shows as a&b.txt.
    SetText(FileButton, name.isEmpty() ? "no file" : '"' + name.replace("&", "&&").toStdString() + '"');
    // Copies, because RemoveOutsiders shortens its argument and returns what it took out. The
    // total rate counts only isotopes the network knows; the rest are told in LeftOut.
    ImplantList file = fileIons, detector = detectorIons;
    const ImplantList fileOutsiders = RemoveOutsiders(file, fullNetwork);
    const ImplantList detectorOutsiders = RemoveOutsiders(detector, fullNetwork);
    SetText(FileCount, Format("N of isotopes = %zu", fileIons.size()));
    SetText(DetectorCount, Format("N of isotopes = %zu", detector.size()));
    SetText(TotalRate, Format("%.3e", GetTotalRate(mode == ImplantMode::ListFile ? file : detector)));
    std::string leftOut = TellOutsiders(mode == ImplantMode::ListFile ? fileOutsiders : detectorOutsiders);
    const std::vector<const BLOCK*> blocks = ListStoppers();
    if (const size_t chosen = Chosen(Detectors); mode == ImplantMode::Detector && chosen < blocks.size())
        if (const std::string missing = TellMissingIons(*blocks[chosen]); !missing.empty())
            leftOut += (leftOut.empty() ? "" : "\n") + missing;
    SetText(LeftOut, leftOut);
}

void TRadiationCalculatorDlg::ShowResults()
{
    for (const int phase : {0, 1}) {
        // A step below 0 stands for no stiffness and hides the note. Phase 0 is ImplantNote and
        // phase 1 DecayNote, so these two ids must stay neighbours.
        const int step = results ? results->stiffFrom[phase] : -1;
        SetText(ImplantNote + phase, Format("Stiffness starts @ %d step", step));
        Show(ImplantNote + phase, step >= 0);
    }
    // Cleared before the early return, so no figure outlives its results.
    for (const int id : {YieldAtIT, YieldAtFT, TotalYield, IsotopesAtIT, IsotopesAtFT, Elapsed}) SetText(id, " ");
    if (!results) return;

    const Radiation& network = results->network;
    if (results->source.mode == ImplantMode::OneNucleus) {
        const int index = network.IndexOfNuclide(nucleus.GetZ(), nucleus.GetN());
        // Row implantPoints of atoms is taken for the end of irradiation, while network.values
        // holds the state after the decay time.
        SetNumber(YieldAtIT, "%.3g", results->atoms[results->implantPoints][index]);
        SetNumber(YieldAtFT, "%.3g", network.values[index]);
    }
    SetNumber(TotalYield, "%.3g", network.GetStatistics().sum);
    SetText(IsotopesAtIT, std::to_string(network.GetCount()));
    SetText(IsotopesAtFT, std::to_string(network.GetStatistics().count));
    SetText(Elapsed, elapsed);
}

void TRadiationCalculatorDlg::ShowResultsText()
{
    auto* list = new TListWin(Here(), "Radiation Residue calculations results");
    list->AddLine(windowTitle().toStdString());
    for (const std::string& line : MakeResidueReport(*results)) list->AddLine(line);
}
