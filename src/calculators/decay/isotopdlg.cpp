#include "calculators/decay/isotopdlg.h"

#include "calculators/decay/isotopbranchdlg.h"
#include "calculators/decay/isotopexdlg.h"
#include "calculators/figures.h"
#include "experiment/optionsfile.h"
#include "experiment/windowsettings.h"
#include "nucdata/decay/decaymodels.h"
#include "nucdata/decay/mapedits.h"
#include "nucdata/tables/isotopemap.h"
#include "ui/colorcontrol.h"
#include "ui/windowtools.h"

#include <QtWidgets>

static Colour& GetModeColour(int swatch, int code)
{
    WindowSettings& settings = WindowOptions();
    return (swatch == TIsotopDlg::ElementColour ? settings.decayFont
            : swatch == TIsotopDlg::RateColour  ? settings.decayLabel
                                                : settings.decayBackground)[code];
}

TIsotopDlg::TIsotopDlg(Host host, const std::string& title) : IsotopeMapDialog(host, title)
{
    OptionRecord& options = Options();
    RestoreOnCancel(options.ShowUnbound, options.ShowUnknown, options.DiscoveryHistory, options.IncludeUnbound,
                    options.HalflifeThresholdUnbound, options.HalflifeThresholdStable, options.DecayBranchRatio);
    connect(this, &QDialog::rejected, this, &TIsotopDlg::RefreshChart);
    Store([this] {
        if (IsChecked(MakeDefault)) TellProblem(user, WriteAppIni());
    });
}

TIsotopDlg::TIsotopDlg(Host host) : TIsotopDlg(host, "Isotopes")
{
    Button(Extended, "Decay mode analysis", "radiation");
    Button(Branching, "Decay branch ratio database", "text");
    On(Extended, &TIsotopDlg::GoOnWith<TIsotopExDlg>);
    On(Branching, &TIsotopDlg::GoOnWith<TIsotopBranchDlg>);
    Open({{Rows({{NucleusBox("Selected isotope")},
                 {ModeBox({{Beside({"Atomic Mass", Figure(Label(AtomicMass)), "amu"})}})},
                 {Group("Properties from Database / Mass formula",
                        MassRows() << Row{Control(Extended)} << Row{Control(Branching)})},
                 {ColourBox()}}),
           Rows({{ShowOptionsBox()}, {DiscoveryBox()}, {UnknownBox()}})}});
    Choose(ColourMode, std::max(GetNucleusState(), 0));
    ShowModeColours();
}

void TIsotopDlg::Open(QList<Row> rows, QDialogButtonBox::StandardButtons more)
{
    Arrange(rows << Row{CheckBox(MakeDefault, "Make it default")},
            QDialogButtonBox::Ok | QDialogButtonBox::Cancel | more);
    SetText(Ok, "Ok");
    SetText(Cancel, "Quit");
    Show(Status, false);
    ShowNucleus();
}

QList<Row> TIsotopDlg::MassRows() { return {{Beside({"Masses from :", Label(MassSource)})}, {Label(DecayText)}}; }

QCheckBox* TIsotopDlg::ChartOption(int id, const char* text, int& option)
{
    QCheckBox* box = CheckBox(id, text);
    Check(id, option == 1);
    On(id, [this, id, &option] {
        option = IsChecked(id);
        RefreshChart();
    });
    return box;
}

QWidget* TIsotopDlg::ShowOptionsBox()
{
    return Group("General properties to show isotopes",
                 {{ChartOption(ShowUnbound, "Show UnBound isotopes in the chart of nuclides", Options().ShowUnbound)},
                  {ChartOption(ShowUnknown, "Show UnKnown isotopes in the chart of nuclides", Options().ShowUnknown)}});
}

QWidget* TIsotopDlg::ThresholdCell()
{
    QWidget* cell = Edit(UnboundThreshold, Real, 15);
    ShowFigure(*this, UnboundThreshold, "%.2e", Options().HalflifeThresholdUnbound);
    On(UnboundThreshold, [this] { Options().HalflifeThresholdUnbound = std::max(Value(UnboundThreshold), 1e-20); });
    return cell;
}

QWidget* TIsotopDlg::DiscoveryBox()
{
    CheckBox(Discovered, "Discovery History is Available for this isotope");
    KeepPlaceWhenHidden(Button(SeeHistory, "See its history", "web"));
    On(Discovered, &TIsotopDlg::CmDiscoveryFlag);
    On(SeeHistory, [this] {
        MakeCurrent();
        commands.Run(OpenIsotopeAbstract);
    });
    return Group("Discovery History",
                 {{Control(Discovered)},
                  {Beside({Control(SeeHistory)})},
                  {ChartOption(ShowDiscovery, "Show Discovery History availabiltiy in the chart",
                               Options().DiscoveryHistory)}});
}

QWidget* TIsotopDlg::UnknownBox()
{
    Button(TransformUnknown, "Transform \"Unknown\" to \"Doesn't exist\"", "erase");
    Button(SearchBound, "Search particle bound isotopes (set as \"Doesn't exist\")\nand mark them as \"Unknown\"",
           "isotopes");
    CheckBox(IncludeEmitters, "Include proton emitters if their halflives\nexceed the next threshold");
    Check(IncludeEmitters, Options().IncludeUnbound == 1);
    ThresholdCell()->setEnabled(IsChecked(IncludeEmitters));
    On(TransformUnknown, [this] {
        TellProblem(user, SaveIsotopeCodes(FindIsotopesWithCode(IsotopeCode::Unknown), IsotopeCode::None));
        RefreshChart();
        CheckNucleus();
    });
    On(SearchBound, &TIsotopDlg::CmSearch);
    On(IncludeEmitters, [this] {
        Options().IncludeUnbound = IsChecked(IncludeEmitters);
        Enable(UnboundThreshold, IsChecked(IncludeEmitters));
    });
    return Group("\"Unknown\" decay mode",
                 {{Control(TransformUnknown)},
                  {Control(SearchBound)},
                  {Group("Options for search \"UnKnown\" isotopes",
                         {{Control(IncludeEmitters)},
                          {Beside({"T_1/2 threshold =", Control(UnboundThreshold), "sec"})},
                          {"see The Proton Radioactivity dialog\n(menu \"Utilities\")  to get details."}})}});
}

QWidget* TIsotopDlg::ColourBox()
{
    QList<Row> rows = {{"chose decay  mode", ComboBox(ColourMode, GetModeNames())}};
    On(ColourMode, &TIsotopDlg::ShowModeColours);
    const std::pair<int, const char*> swatches[] = {
        {ElementColour, "Font  : Element"}, {RateColour, "Font  : Rates"}, {BackgroundColour, "Background"}};
    for (const auto& [id, text] : swatches) {
        TColorControl* swatch = Add(id, new TColorControl);
        On(id, [this, swatch, id = id] {
            if (!swatch->ChooseColor()) return;
            GetModeColour(id, Chosen(ColourMode)) = swatch->GetColor();
            RefreshChart();
        });
        rows << Row{text, swatch};
    }
    return Group("Colors: Fonts and background", rows);
}

void TIsotopDlg::ShowModeColours()
{
    for (int id : {BackgroundColour, ElementColour, RateColour})
        static_cast<TColorControl*>(Control(id))->SetColor(GetModeColour(id, Chosen(ColourMode)));
}

void TIsotopDlg::OnNucleusValid()
{
    IsotopeMapDialog::OnNucleusValid();
    SetText(MassSource, FormatMassSourceCaption());
    SetText(DecayText, GetDecayMode(nucleus).GetText());
    if (!Has(AtomicMass)) return;    // the extended layout
    ShowFigure(*this, AtomicMass, "%.4f", nucleus.GetAtomicMass());
    Check(Discovered, GetDiscoveryCode(nucleus) != 0);
    Show(SeeHistory, IsChecked(Discovered));
}

void TIsotopDlg::RefreshChart()
{
    commands.Run(RecentreChart);
    commands.Run(RedrawViews);
}

void TIsotopDlg::CmSearch()
{
    const auto found = SearchParticleBoundIsotopes(user.Watch("Search particle bound isotopes").get());
    if (!found) return;
    TellProblem(user, SaveIsotopeCodes(*found, IsotopeCode::Unknown));
    RefreshChart();
    CheckNucleus();
}

void TIsotopDlg::CmDiscoveryFlag()
{
    if (GetNucleusState() == -1) return Check(Discovered, !IsChecked(Discovered));
    TellProblem(user, SaveDiscoveryCode(nucleus, IsChecked(Discovered)));
    commands.Run(RedrawViews);
    CheckNucleus();
}

// The other dialog takes the place of this one; the options stay as they are now.
template <class D> void TIsotopDlg::GoOnWith()
{
    MakeCurrent();
    (new D(Host{parentWidget(), user, commands}))->Stay();
    QDialog::accept();
}
