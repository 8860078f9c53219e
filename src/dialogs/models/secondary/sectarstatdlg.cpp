#include "dialogs/models/secondary/sectarstatdlg.h"

#include "beamline/block.h"
#include "dialogs/models/modeldialog.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "plots/showplot.h"
#include "transport/linktables.h"
#include "transport/registry.h"
#include "windows/choosers/cnsdlg.h"
#include "windows/lists/listwin.h"

static std::vector<std::string> ListSecondaryTargets()
{
    std::vector<std::string> names;
    for (int i = 0; i < std::ssize(CalculatedNuclei().productionTargets); ++i)
        if (const BLOCK* block = FindChargeChangingBlock(i)) names.push_back(Format("#%d: ", i + 1) + block->GetName());
    return names;
}

TSecTarStatDlg::TSecTarStatDlg(Host host)
    : Dialog(host, "Statistics of Fragment Production in Material (Wedge)"), fragment(SettingFragment())
{
    const std::vector<std::string> targets = ListSecondaryTargets();
    const auto total = [this](const char* label, int id, const char* unit = "") {
        return Row{label, Heading(Label(id)), unit};
    };
    Arrange({{Beside({"Secondary target", ComboBox(Target, targets)})},
             {Group("", {total("Number of parents", Parents), total("Number of daughters", Daughters),
                         total("Number of links", Links),
                         total("Total intensity of parent nuclei before the secondary target", ParentRate, "pps"),
                         total("Total intensity of parent nuclei (with links) before the ST ", LinkedParentRate, "pps"),
                         total("Total intensity of daughter nuclei after the secondary target", DaughterRate, "pps")})},
             {Group("Partial analysis",
                    {{Radio(AsParent, "Parent (outcoming)"), Button(ChooseFragment, "Choose fragment", "isotopes"),
                      Heading(Label(FragmentName))},
                     {Radio(AsDaughter, "Daughter (incoming)"), Label(CountLabel), Heading(Label(Count))},
                     {Beside({Button(ShowLinks, "Show links", "text"), Button(Matrix, "E&&X matrix", "plot2d")})}})},
             {Button(AllLinks, "Generate the all-link table", "text")}},
            QDialogButtonBox::Ok);
    SetText(Ok, "Quit");
    Enable(Target, targets.size() > 1);
    Check(AsParent);
    ShowFragment();
    ShowStatistics();

    On(Target, &TSecTarStatDlg::ShowStatistics);
    for (int id : {AsParent, AsDaughter}) On(id, &TSecTarStatDlg::ShowFragment);
    On(ChooseFragment, [this] {
        if (TCNSDlg(Here(), fragment, "Choose nucleus", ChartButton::None).exec()) ShowFragment();
    });
    On(ShowLinks, &TSecTarStatDlg::CmShowLinks);
    On(AllLinks, &TSecTarStatDlg::CmAllLinks);
    On(Matrix, &TSecTarStatDlg::CmMatrix);
}

ProductionTarget& TSecTarStatDlg::GetLists() const { return CalculatedNuclei().productionTargets[GetTargetIndex()]; }

void TSecTarStatDlg::ShowStatistics()
{
    const std::unique_ptr<RunMonitor> monitor = user.Watch("Statistics");
    auto& [parents, daughters] = GetLists();
    SetText(Parents, std::to_string(parents.size()));
    Enable(AllLinks, !parents.empty());
    SetText(ParentRate, Format("%.2e", SumP2calcRates(parents, true)));

    bool stopped = false;
    const auto show = [&](int id, double percent, auto text) {
        monitor->Report(percent, "Initialization");
        stopped = stopped || monitor->StopRequested();
        SetText(id, stopped ? "break!" : text());
    };
    show(LinkedParentRate, 10, [&] { return Format("%.2e", SumP2calcRates(parents, false)); });
    show(Daughters, 15, [&] { return std::to_string(daughters.size()); });
    show(DaughterRate, 20, [&] { return Format("%.2e", SumD2calcList(daughters)); });
    show(Links, 30, [&] { return std::to_string(CountD2calcList(daughters)); });
    if (!stopped) ShowFragment();
}

void TSecTarStatDlg::ShowFragment()
{
    D2calcArray& daughters = GetLists().products;
    const bool asParent = IsChecked(AsParent);
    const D2calc* daughter = FindD2calcForNucleus(daughters, fragment);
    const int count = asParent ? CountLinksOfParent(daughters, fragment, false) : daughter ? daughter->GetCount() : 0;
    SetText(FragmentName, fragment.GetName());
    SetText(CountLabel, asParent ? "Number of daughters:" : "Number of parents:");
    SetText(Count, std::to_string(count));
    Enable(ShowLinks, count > 0);
    Enable(Matrix, count > 0 && !asParent && Settings().secTarget.method == DispersionMethod);
}

void TSecTarStatDlg::ShowTable(const std::string& name, const std::string& text)
{
    const std::string path = Paths().userDir + Format("results/%s_links_target%d.txt", name.c_str(),
                                                      GetTargetIndex() + 1);
    if (WriteWholeFile(path, text)) ShowTextFile(Here(), path);
    else user.Show(Box::Error, "Can't open file!", path);
}

void TSecTarStatDlg::CmShowLinks()
{
    D2calcArray& daughters = GetLists().products;
    const std::string name = Trim(fragment.GetName());
    if (IsChecked(AsParent)) {
        const P2calc* parent = FindParentIon(daughters, fragment);
        ShowTable("parent_" + name, parent ? MakeParentLinkTable(daughters, *parent) : "");
    } else {
        D2calc* daughter = FindD2calcForNucleus(daughters, fragment);
        ShowTable("daughter_" + name, daughter ? MakeDaughterLinkTable(*daughter) : "");
    }
}

void TSecTarStatDlg::CmAllLinks()
{
    const std::string text = MakeAllLinkTable(GetLists().products, *user.Watch("Statistics"));
    ShowTable("all", text);
}

void TSecTarStatDlg::CmMatrix()
{
    D2calc* daughter = FindD2calcForNucleus(GetLists().products, fragment);
    if (!daughter) return;
    if (std::optional<Plot> plot = MakeDaughterMatrixPlot(*daughter, Text(Target))) ShowPlot(Here(), std::move(*plot));
}
