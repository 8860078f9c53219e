#include "dialogs/models/secondary/secreactdlg.h"

#include "dialogs/models/modeldialog.h"
#include "dialogs/models/secondary/filterpicture.h"
#include "experiment/changes.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "plots/choice/plotcsdlg.h"
#include "plots/showplot.h"
#include "reactions/secondaryreactions.h"
#include "reactions/usercs/reducedcrosssections.h"
#include "ui/windowtools.h"

#include <QApplication>
#include <QTimer>

namespace {

using D = TSecReactDlg;
constexpr int RefreshSummary = 26202, FragmentsFromTarget = 19006;
constexpr int Dimensions[] = {16, 32, 64, 128, 256, 512, 1024};

struct FilterControl {
    int id;
    int SecReactionFilter::*value;
};
constexpr FilterControl FilterCells[] = {{D::TopN, &SecReactionFilter::NdeltaTop},
                                         {D::TopZ, &SecReactionFilter::ZdeltaTop},
                                         {D::BottomN, &SecReactionFilter::NdeltaBot},
                                         {D::BottomZ, &SecReactionFilter::ZdeltaBot},
                                         {D::Ellipse, &SecReactionFilter::ellipse}};
constexpr FilterControl FilterLists[] = {{D::Filter, &SecReactionFilter::FilterUse0},
                                         {D::Filter + 1, &SecReactionFilter::FilterUse1},
                                         {D::Filter + 2, &SecReactionFilter::FilterUse2}};

bool IsFragmentation() { return Options().mechanism == Mechanism::Fragmentation; }

SecReactionFilter& GetFilter()
{
    return IsFragmentation() ? Settings().secReactions.fragmentation : Settings().secReactions.fission;
}

}    // namespace

TSecReactDlg::TSecReactDlg(Host host) : Dialog(host, "Secondary reactions in target")
{
    std::vector<std::string> dimensions;
    for (int points : Dimensions) dimensions.push_back(std::to_string(points));
    ComboBox(Model, {"1 - EPAX 1.00: K.Summerer et al., PRC 42 (1990) 2546",
                     "2 - EPAX 2.15: K.Summerer, B.Blank, PRC 61 (2000) 034607",
                     "3 - EPAX 3.1a: K.Summerer, PRC 86 (2012) 014601"});
    Arrange({{CheckBox(UseContribution, "Use the contribution of secondary reactions in transmission calculations")},
             {Beside({"Dimension of secondary reaction contribution distributions (default 16)",
                      ComboBox(Dimension, dimensions)})},
             {Beside({"Cross sections of secondary reactions", Control(Model)})},
             {FilterBox()},
             {MemoryBox()},
             {CheckBox(MakeDefault, "Make default")}},
            QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Apply | QDialogButtonBox::Help);
    Add(ApplyButton, findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Apply));
    Tint(this, {190, 190, 200}, {40, 0, 0});
    ShowSettings();

    const auto edited = [this] { Enable(ApplyButton); };
    for (const auto& [id, value] : FilterCells) On(id, edited);
    for (const auto& [id, value] : FilterLists) On(id, edited);
    for (int id : {UseContribution, Dimension, MakeDefault}) On(id, edited);
    On(Model, [this] {
        Options().secondaryCrossSection = Chosen(Model);
        shown = ReadStored();
        Enable(ApplyButton);
        UpdateControls();
    });
    On(ApplyButton, [this] { Apply(); });
    On(CalculateDown, [this] {
        CalcSecondaryReactionsDownToHydrogen(&user);
        commands.Run(RefreshSummary);
        UpdateControls();
    });
    On(ClearMemory, [this] {
        SecondaryReactionMemory().Rebuild();
        commands.Run(RefreshSummary);
        UpdateControls();
    });
    On(SaveReduced, &D::CmSaveReducedCS);
    On(CoefficientPlots, &D::CmCoefficientPlots);
    On(ReducedPlots, &D::CmReducedCSPlots);
    On(AnalysisPlots, &D::CmAnalysisPlots);
    On(Help, [this] { user.OpenPage(ManualPage("7_5/kova++_7_5.pdf#page=18")); });

    // A calculation of rates fills the memory, and the mechanism changes, without a change of the set-up.
    auto* timer = new QTimer(this);
    timer->callOnTimeout([this] { if (!QApplication::activeModalWidget()) FollowExperiment(); });
    timer->start(200);
}

QWidget* TSecReactDlg::FilterBox()
{
    for (const auto& [id, value] : FilterCells) Edit(id, "0-9 -", 6);
    QWidget* corners = Group("Corner rectangle filter",
                             {{new FilterPicture(FilterPicture::Corners),
                               Rows({{"", "delta N", "delta Z"},
                                     {"top\n(Projectile)", Control(TopN), Control(TopZ)},
                                     {"bottom\n(Fragment)", Control(BottomN), Control(BottomZ)}})}});
    QWidget* diagonal = Group("Diagonal filter",
                              {{new FilterPicture(FilterPicture::Diagonal),
                                Rows({{"How many isotopes to\ntake into account for\ncalculations from the "
                                       "\nline connecting \nProjectile to  Fragment"},
                                      {Beside({Control(Ellipse)})}})}});

    const char* const procedures[] = {"# 0  - Optimum target thickness calculation",
                                      "# 1 -  To produce all secondary reactons coefficients to be\n"
                                      "used in transmission calculations (should be fast)",
                                      "# 2 -  Secondary reactions plots from this dialog"};
    QList<Row> uses;
    for (int i = 0; i < 3; ++i)
        uses << Row{procedures[i], ComboBox(Filter + i, {"NO filter", "Corner rectangle filter", "Diagonal filter",
                                                         "Corner rectangle or Diagonal filters"})};
    return Group("Acceleration filters", {{Heading(Label(Mode))}, {corners, diagonal},
                                          {Group("For these procedures use the next filters", uses)}});
}

QWidget* TSecReactDlg::MemoryBox()
{
    return Group("Memory of secondary reactions",
                 {{Beside({"Nuclei in the memory:", Heading(Label(MemorySize))})},
                  {Button(CalculateDown, "Calculate down to Z=1", "calculator"),
                   Button(ClearMemory, "Clear SR memory", "erase"), Button(SaveReduced, "Save Reduced CS", "save")},
                  {Button(AnalysisPlots, "Secondary Reactions Analysis Plots", "plot"),
                   Button(ReducedPlots, "Reduced CS plots", "plot"),
                   Button(CoefficientPlots, "SR coefficient plots", "plot2d")}});
}

TSecReactDlg::Stored TSecReactDlg::ReadStored()
{
    const OptionRecord& o = Options();
    const SecReactionFilter& f = GetFilter();
    return {IsFragmentation(), o.SecondaryReactions, o.NPsecondary_reactions, o.secondaryCrossSection, f.ellipse,
            f.NdeltaTop, f.ZdeltaTop, f.NdeltaBot, f.ZdeltaBot, f.FilterUse0, f.FilterUse1, f.FilterUse2};
}

void TSecReactDlg::ShowSettings()
{
    const OptionRecord& options = Options();
    const int* dimension = std::ranges::lower_bound(Dimensions, options.NPsecondary_reactions);
    Choose(Dimension, dimension == std::end(Dimensions) ? 2 : static_cast<int>(dimension - Dimensions));
    Choose(Model, appliedModel = options.secondaryCrossSection);
    Check(UseContribution, options.SecondaryReactions != 0);
    for (const auto& [id, value] : FilterCells) SetText(id, std::to_string(GetFilter().*value));
    for (const auto& [id, value] : FilterLists) Choose(id, GetFilter().*value);
    SetText(Mode, IsFragmentation() ? "FRAGMENTATION mode" : "FISSION mode");
    shown = ReadStored();
    Enable(ApplyButton, false);
    UpdateControls();
}

// What the user has typed stays, unless the settings behind it have become others.
void TSecReactDlg::FollowExperiment() { shown == ReadStored() ? UpdateControls() : ShowSettings(); }

void TSecReactDlg::UpdateControls()
{
    Base_SR& memory = SecondaryReactionMemory();
    memory.Refresh();
    SetText(MemorySize, std::to_string(memory.GetSize()));
    for (int id : {ClearMemory, ReducedPlots, CoefficientPlots, SaveReduced}) Enable(id, memory.GetSize() > 0);
}

bool TSecReactDlg::Apply()
{
    FollowExperiment();
    if (std::ranges::any_of(FilterCells, [this](FilterControl cell) { return Number(cell.id) < 0; })) {
        user.Show(Box::Note, "Values should be not negative!", "Check cells!");
        return false;
    }
    OptionRecord& options = Options();
    const int use = IsChecked(UseContribution), points = Dimensions[Chosen(Dimension)];
    const bool refresh = options.SecondaryReactions != use || options.NPsecondary_reactions != points;
    options.SecondaryReactions = use;
    options.NPsecondary_reactions = points;
    for (const auto& [id, value] : FilterCells) GetFilter().*value = static_cast<int>(Number(id));
    for (const auto& [id, value] : FilterLists) GetFilter().*value = Chosen(id);
    if (IsChecked(MakeDefault)) MarkChanged(22);
    Check(MakeDefault, false);

    ShowSettings();
    commands.Run(CheckRates);
    commands.Run(refresh ? int(RefreshMechanism) : RefreshSummary);
    return true;
}

void TSecReactDlg::accept()
{
    if (Apply()) Dialog::accept();
}

void TSecReactDlg::reject()
{
    FollowExperiment();
    // Rates may have been calculated with the model that was tried.
    if (std::exchange(Options().secondaryCrossSection, appliedModel) != appliedModel) commands.Run(CheckRates);
    Dialog::reject();
}

bool TSecReactDlg::HasMemory()
{
    UpdateControls();
    return SecondaryReactionMemory().GetSize() > 0;
}

void TSecReactDlg::CmSaveReducedCS()
{
    if (!HasMemory()) return;
    const std::string path = user.SaveName("Reduced CS files (*.cs2)|*.cs2", Paths().crossSectionDir);
    if (path.empty()) return;
    const std::vector<double> reduced = ComputeReducedCrossSections(ReducedMode::CrossSections);
    if (reduced.empty()) return;
    if (!WriteWholeFile(path, MakeReducedCrossSectionText(reduced)))
        user.Show(Box::Error, "error: open file", ExtractFileName(path, true));
    else if (AreRegionsSummed())
        user.Show(Box::Note,
                  "The file holds the sum of the abrasion-fission regions.\nUse it with one region only: otherwise the "
                  "others count twice.",
                  Attention);
}

void TSecReactDlg::CmCoefficientPlots()
{
    if (!HasMemory()) return;
    const std::vector<double> coefficients = ComputeReducedCrossSections(ReducedMode::Coefficients);
    if (!coefficients.empty()) ShowPlot(Here(), MakeSecondaryCoefficientPlot(coefficients));
}

void TSecReactDlg::CmReducedCSPlots()
{
    PlotTypeChoice choice;
    PlotTypeRange range;
    if (!HasMemory() || !TPlotCSnewDlg(Here(), choice, range, TPlotCSnewDlg::NoMethods).exec()) return;
    const std::vector<double> reduced = ComputeReducedCrossSections(ReducedMode::CrossSections);
    if (!reduced.empty()) ShowPlot(Here(), MakeReducedCrossSectionPlot(reduced, choice, range));
}

void TSecReactDlg::CmAnalysisPlots()
{
    hide();
    commands.Run(FragmentsFromTarget);
    show();
}
