#include "calculators/decay/isotopexdlg.h"

#include "calculators/decay/alphadecaydlg.h"
#include "calculators/decay/markers.h"
#include "calculators/decay/protonradlg.h"
#include "calculators/decay/spontaneousdlg.h"
#include "calculators/figures.h"
#include "dialogs/models/modeldialog.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/options.h"
#include "platform/text.h"
#include "windows/databases/dbdlg.h"
#include "windows/webpages.h"

#include <QtWidgets>

namespace {

using D = TIsotopExDlg;

const struct {
    const char* name;
    int cell, firstMarker;
    DecayEnergy DecayAnalysis::*energy;
} Energies[] = {{"Beta- decay", D::QBetaMinus, 9140, &DecayAnalysis::QBetaMinus},
                {"Beta+ decay", D::QBetaPlus, 9144, &DecayAnalysis::QBetaPlus},
                {"S 1p", D::S1p, 9148, &DecayAnalysis::S1p},
                {"S 2p", D::S2p, 9152, &DecayAnalysis::S2p},
                {"S 1n", D::S1n, 9158, &DecayAnalysis::S1n},
                {"S 2n", D::S2n, 9162, &DecayAnalysis::S2n},
                {"Q alpha", D::QAlpha, 9165, &DecayAnalysis::QAlpha}};

}    // namespace

TIsotopExDlg::TIsotopExDlg(Host host) : TIsotopDlg(host, "Dialog \"Isotopes\" extended version : Decay analysis")
{
    QWidget* discovery =
        ChartOption(ShowDiscovery, "Show Discovery History availabiltiy in the chart", Options().DiscoveryHistory);
    Open({{Rows({{NucleusBox("Selected isotope")},
                 {ModeBox({{"it is used in the KOVA++ nuclear chart"}})},
                 {Group("Properties from Database / Mass formula", MassRows())},
                 {ShowOptionsBox()},
                 {discovery}}),
           Rows({{EnergyBox(), Rows({{HalfLifeBox()}, {LinkBox()}})}, {ConflictBox()}})}},
         QDialogButtonBox::Help);
    On(Help, [this] { user.OpenPage(ManualPage("9_2/9_2_159.pdf#page=4")); });
}

template <class Calculator> QWidget* TIsotopExDlg::CalculatorButton(int id, const char* text)
{
    QWidget* button = Button(id, text);
    On(id, [this] {
        MakeCurrent();
        Calculator(Here()).exec();
        CheckNucleus();    // with the model chosen there
    });
    return button;
}

QWidget* TIsotopExDlg::HalfLifeBox()
{
    Button(About, "Help", "info");
    On(About, [this] { TDatabaseAboutDlg(Here()).exec(); });
    return Group("Half-life (sec)",
                 {{Beside({"Experimental\n(database)", Figure(Label(Measured), 10), Control(About)})},
                  {Group("Calculation",
                         {{"beta decay", Figure(Label(BetaHalfLife), 11), Gap()},
                          {"alpha decay", Figure(Label(AlphaHalfLife)),
                           CalculatorButton<TAlphaDecayDlg>(AlphaDialog, "Alpha-decay\ndialog")},
                          {"proton emission", Figure(Label(ProtonHalfLife)),
                           CalculatorButton<TProtonRADlg>(ProtonDialog, "Proton\nradioactivity\ndialog")},
                          {"fission", Figure(Label(FissionHalfLife)),
                           CalculatorButton<TSpontaneousDlg>(FissionDialog, "Spont.fission")}})}});
}

QLayout* TIsotopExDlg::ChannelMarkers(int first)
{
    return InOnePlace({Add(first, Marker(MarkerShape::Tick)), Add(first + 1, Marker(MarkerShape::Circle)),
                       Add(first + 2, Marker(MarkerShape::Square))});
}

void TIsotopExDlg::ShowChannel(int firstMarker, ChannelState state)
{
    for (ChannelState shown : {ChannelState::Closed, ChannelState::Open, ChannelState::Unbound})
        Show(firstMarker++, state == shown);
}

QWidget* TIsotopExDlg::EnergyBox()
{
    QList<Row> rows;
    for (const auto& energy : Energies)
        rows << Row{energy.name, Figure(Label(energy.cell)), ChannelMarkers(energy.firstMarker)};
    rows << Row{"Fission", Gap(), ChannelMarkers(FissionClosed)} << Row{" "}
         << Row{Marker(MarkerShape::Tick, "channel is closed")} << Row{Marker(MarkerShape::Circle, "channel is open")}
         << Row{Marker(MarkerShape::Square, "nucleus is unbound")};
    return Group("from KOVA++ masses  [in MeV]", rows);
}

QWidget* TIsotopExDlg::LimitCell(int id, const char* format, double& option, double lowest, double highest)
{
    QWidget* cell = Edit(id, "0-9.Ee+ ", 15);
    SetNumber(id, format, option);
    On(id, [=, this, &option] {
        option = std::clamp(Number(id), lowest, highest);
        CheckNucleus();
    });
    return cell;
}

QWidget* TIsotopExDlg::ConflictBox()
{
    QLabel* conflict = Figure(Heading(Label(Conflict, "conflict")));
    QPalette magenta;
    magenta.setColor(QPalette::WindowText, {215, 0, 215});
    conflict->setPalette(magenta);
    Button(PreviousConflict, "prev", "left");
    Button(NextConflict, "next", "right");
    On(PreviousConflict, [this] { FindConflict(SearchDirection::Back); });
    On(NextConflict, [this] { FindConflict(SearchDirection::Forward); });
    OptionRecord& options = Options();
    return Group("find \"conflict\" decay mode",
                 {{Beside({"Predicted:", Figure(Heading(Label(Predicted)), 22), conflict, Control(PreviousConflict),
                           Control(NextConflict)})},
                  {Group("Options to search \"conflcit\"",
                         {{"Accept as \"Does not exist\" if T1/2 less than", ThresholdCell(), "sec"},
                          {"Accept as \"Stable\"if T1/2 more than",
                           LimitCell(StableThreshold, "%.2e", options.HalflifeThresholdStable, 1e6, 1e20), "sec"},
                          {"Accept a second brunch decay if it more than",
                           LimitCell(BranchRatio, "%.2f", options.DecayBranchRatio, 1e-5, 50), "%"}})}});
}

QWidget* TIsotopExDlg::LinkBox()
{
    const auto link = [this](int id, const char* text, void (*open)(User&, const Celement&)) {
        QWidget* button = Button(id, text, "web");
        On(id, [=, this] { open(user, nucleus); });
        return button;
    };
    return Group("External links",
                 {{link(NuclideData, "N N D C", OpenNuclideDataPageZN),
                   link(ElementData, "N N D C - Z", OpenElementDataPageZ)},
                  {link(NuclideInfo, "J A E A - 10", OpenNuclideInfoPageZN),
                   link(NuclideTable, "TOrI (Se)", OpenNuclideTablePageZA)}});
}

void TIsotopExDlg::ShowHalfLives(const DecayAnalysis& analysis)
{
    ShowFigure(*this, Measured, "%.2e", analysis.measured_s);
    if (analysis.measured_s > 9e19) SetText(Measured, "stable");
    if (analysis.measured_s < 0 && !analysis.boundByMasses) SetText(Measured, "unbound");
    ShowFigure(*this, BetaHalfLife, "%.2e", analysis.beta_s);
    if (analysis.betaGuessed) SetText(BetaHalfLife, "* 1e-4 *");
    ShowFigure(*this, AlphaHalfLife, "%.2e", analysis.alpha_s);
    if (analysis.alphaGuessed) SetText(AlphaHalfLife, "* 1e-5 *");
    const bool light = nucleus.GetZ() <= 2;
    ShowFigure(*this, ProtonHalfLife, "%.1e", light || analysis.proton_s > 9e19 ? NoValue : analysis.proton_s);
    if (!light && analysis.proton_s < 0) SetText(ProtonHalfLife, "xp-unbound");
    ShowFigure(*this, FissionHalfLife, "%.1e", analysis.fission_s > 9e19 ? NoValue : analysis.fission_s);
}

void TIsotopExDlg::OnNucleusValid()
{
    TIsotopDlg::OnNucleusValid();
    const DecayAnalysis analysis = AnalyseDecay(nucleus);
    ShowHalfLives(analysis);
    for (const auto& row : Energies) {
        ShowFigure(*this, row.cell, "%.4f", (analysis.*row.energy).value_MeV);
        ShowChannel(row.firstMarker, (analysis.*row.energy).state);
    }
    ShowChannel(FissionClosed, analysis.fission);
    SetText(Predicted, DecayModeNames[analysis.predictedCode]);
    Show(Conflict, analysis.conflict);
}

void TIsotopExDlg::FindConflict(SearchDirection direction)
{
    const std::optional<Celement> found = FindDecayConflict(nucleus, direction);
    nucleus = found.value_or(direction == SearchDirection::Back ? Celement(1, 0) : Celement(MaxZ, MaxN));
    ShowNucleus();
    if (!found) return;
    MakeCurrent();
    commands.Run(RecentreChart);
    activateWindow();
}
