#include "analysis/scans/twdlg.h"

#include "analysis/scans/resultfile.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/lastchoice.h"
#include "experiment/changes.h"
#include "nucdata/proj.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/user.h"
#include "studies/scans/targetwedge.h"
#include "windows/blockdialogs.h"

static constexpr int RowCells[] = {T_TW_Dlg::FirstRow, T_TW_Dlg::SecondRow};

// What a range of thicknesses was proposed for.
struct RangesKey {
    ReactionKey reaction;
    int Z, N;
    std::string wedges[2];
    bool operator==(const RangesKey&) const = default;
};

static std::string NameWithMaterial(const BLOCK_Wedge* wedge)
{
    return wedge ? wedge->GetName() + ' ' + wedge->material.BuildFormula() : "";
}

static std::string DescribeWedge(const BLOCK_Wedge* wedge)
{
    constexpr const char* profiles[] = {"Wedge", "Homogns", "Curved", "Custom"};
    constexpr const char* aims[] = {"-Achr", "-Mono", "-User"};
    if (!wedge) return " ";
    const WedgeProfile profile = wedge->GetProfileMode();
    return std::string(profiles[int(profile)]) + (profile == WedgeProfile::Wedge ? aims[int(wedge->aim)] : "");
}

T_TW_Dlg::T_TW_Dlg(Host host, const Creglage& fragment, bool chargeSearch)
    : Dialog(host, "Target & Wedge optimization"), fragment(fragment)
{
    RestoreOnCancel(settings.mode, settings.firstWedge);
    QList<Row> ranges{{Gap(), "Min (mg/cm2)", "Max (mg/cm2)", "Points"}};
    for (int row : {0, 1})
        ranges << Row{Label(RowLabel + row), Edit(RowCells[row]), Edit(RowCells[row] + 1),
                      Edit(RowCells[row] + 2, Digits, 4)};
    ranges << Row{Beside({Button(CalcMinMax, "Calculate Min && Max values", "calculator")})};

    QList<Row> blocks{{"Keep value of", ComboBox(Keep), Gap()}};
    for (int i : {0, 1}) blocks << Row{Label(WedgeLabel + i), ComboBox(FirstWedge + i), Label(WedgeProperties + i)};
    SetText(WedgeLabel + 1, "Wedge Block 2");

    QList<Row> weights{{"Comb = WI * Ir + WP * P + WIP * Ir * P,   Ir = log10(I)"}};
    constexpr const char* weightNames[][2] = {{"WI", "Intensity"}, {"WP", "Purity"}, {"WIP", "Product"}};
    for (int i = 0; i < 3; ++i)
        weights << NumberRow(Weight + i, weightNames[i][0], weightNames[i][1], "%.3f", settings.coef[i], 0);

    const QList<Row> left{
        {Group("Optimization mode",
               {{InLine(Choice(TargetAndWedge, {"Target && Wedge", "Wedge && Wedge"}, settings.mode))}})},
        {Group("Blocks", blocks)},
        {Group("Thicknesses", ranges)}};
    const QList<Row> right{
        {Group("Wedge shape", {{InLine(Choice(CalculateAngle, {"Calculate", "Scale"}, settings.WedgeAngle))}})},
        {Group("Weights", weights)},
        {Group("Isotope rectangle",
               {WholeRow(Protons, "+/- PROTONS", "", settings.dP, 0, 200),
                WholeRow(Neutrons, "+/- NEUTRONS", "", settings.dN, 0, 200),
                {SettingBox(PrimaryBeam, "Calculate the primary beam transmission", settings.PrimaryBeam)}})}};
    Arrange({{Label(Reaction)},
             {Rows(left), Rows(right)},
             {Group("Output file", {{Beside({Button(Browse, "Browse", "open"), Label(FileName)})}})},
             {CheckBox(MakeDefault, "Make default")}});
    SetText(Ok, "Make Analysis");
    SetText(Reaction,
            Format("%s(%.1f MeV/u) + %s -> %s", Trim(Projectile().GetName()).c_str(), Projectile().energy_MeVu,
                   Blocks().Target().material.GetTitle(-1).c_str(), Trim(fragment.GetName()).c_str()));
    SetText(FileName, ExtractFileName(Paths().targetWedgeFile, true));
    FillLists(chargeSearch);
    ShowMode();

    for (int row : {0, 1})
        for (int column : {0, 1, 2}) On(RowCells[row] + column, [=, this] { ReadRangeCell(row, column); });
    for (int id : {TargetAndWedge, WedgeAndWedge, FirstWedge, SecondWedge}) On(id, &T_TW_Dlg::ShowMode);
    On(CalcMinMax, [this] {
        ProposeThicknesses(settings, this->fragment);
        ShowRanges();
    });
    On(Browse, [this] {
        BrowseResultFile(user, "Analysis log-file (*.fit)|*.fit|", Paths().targetWedgeFile);
        SetText(FileName, ExtractFileName(Paths().targetWedgeFile, true));
    });
    Require([this] {
        const auto isThickness = [this](int id) { return !Control(id)->isEnabled() || Value(id) >= 0; };
        return std::ranges::all_of(std::array<int, 4>{FirstRow, FirstRow + 1, SecondRow, SecondRow + 1}, isThickness);
    });
    Store([this] {
        settings.keepValue = Chosen(Keep);
        for (int layer = 0; layer < 3; ++layer) {
            const Range range = GetRange(layer);
            GridAxis axis{range.low, range.high, range.points};
            axis.Repair();
            range.low = axis.low, range.high = axis.high, range.points = axis.points;
        }
        if (IsChecked(MakeDefault)) MarkChanged(25);
    });
}

T_TW_Dlg::Range T_TW_Dlg::GetRange(int layer)
{
    if (layer == 0) return {settings.firstMin, settings.firstMax, settings.T_N};
    if (layer == 1) return {settings.widthMin, settings.widthMax, settings.W_N};
    return {settings.secondMin, settings.secondMax, settings.W2_N};
}

void T_TW_Dlg::FillLists(bool chargeSearch)
{
    std::vector<std::string> tuned{"no keep value"}, wedges;
    for (const BLOCK* b = Blocks().Stripper().GetNextEnabled(); b; b = b->GetNextEnabled()) {
        if (b->IsTuned()) tuned.push_back(b->GetName());
        if (b->GetKind() == BlockKind::Wedge) wedges.push_back(b->GetName());
    }
    SetLines(Keep, tuned);
    Choose(Keep, chargeSearch ? 0 : std::clamp(settings.keepValue, 0, int(tuned.size()) - 1));
    Enable(Keep, !chargeSearch);
    for (auto [list, index] : {std::pair{FirstWedge, &settings.firstWedge}, {SecondWedge, &settings.secondWedge}}) {
        *index = std::min(std::max(*index, 0), int(wedges.size()) - 1);
        SetLines(list, wedges);
        Choose(list, *index);
        Enable(list, !wedges.empty());
    }
}

void T_TW_Dlg::ShowMode()
{
    const bool twoWedges = IsChecked(WedgeAndWedge);
    settings.mode = twoWedges;
    settings.firstWedge = Chosen(FirstWedge);
    settings.secondWedge = Chosen(SecondWedge);
    ShowRow(SecondWedge, twoWedges);
    SetText(WedgeLabel, twoWedges ? "Wedge Block 1" : "Wedge Block");
    SetText(RowLabel, twoWedges ? "Wedge1" : "Target");
    SetText(RowLabel + 1, twoWedges ? "Wedge2" : "Wedge");
    for (int i : {0, 1}) SetText(WedgeProperties + i, DescribeWedge(FindWedge(Chosen(FirstWedge + i))));
    static ChoiceByKey<bool, RangesKey> proposed;
    const RangesKey key{GetReactionKey(), fragment.GetZ(), fragment.GetN(),
                        {NameWithMaterial(FindWedge(settings.firstWedge)), NameWithMaterial(FindWedge(settings.secondWedge))}};
    if (!std::exchange(proposed.For(key), true)) ProposeThicknesses(settings, fragment);
    ShowRanges();
}

void T_TW_Dlg::ShowRanges()
{
    for (int row : {0, 1}) {
        const int layer = settings.mode + row;
        const Range range = GetRange(layer);
        const bool exists = layer == 0 || FindWedge(0);
        const std::string texts[] = {NumberText("%.4g", range.low), NumberText("%.4g", range.high),
                                     std::to_string(range.points)};
        for (int column : {0, 1, 2}) {
            SetText(RowCells[row] + column, exists ? texts[column] : " ");
            Enable(RowCells[row] + column, exists);
            if (exists) ReadRangeCell(row, column);    // what is shown is what is calculated
        }
    }
}

void T_TW_Dlg::ReadRangeCell(int row, int column)
{
    const Range range = GetRange(settings.mode + row);
    const double value = Number(RowCells[row] + column);
    if (column == 2) range.points = static_cast<int>(value);
    else (column == 0 ? range.low : range.high) = value;
}

bool T_TW_Dlg::CheckWedges()
{
    if (settings.mode == 1 && settings.firstWedge == settings.secondWedge) {
        user.Show(Box::Error, "The First Wedge block\nis identical to\nthe Second Wedge block!",
                  "Optimization mode: Wedge & Wedge");
        return false;
    }
    BLOCK_Wedge* const wedge = FindWedge(settings.firstWedge);
    if (!wedge || wedge->GetProfileMode() != WedgeProfile::Wedge || wedge->aim == ProfileAim::User ||
        wedge->FindTargetBlock())
        return true;
    const Answer answer = user.Show(Box::YesNoCancel,
        "The first wedge block\ndoes not have a stated\n@last block for optimization.\n\nWould you like to correct it?",
        "KOVA++ attention");
    return answer == Answer::Yes ? EditBlock(Here(), *wedge) : answer == Answer::No;
}

void T_TW_Dlg::accept()
{
    if (CheckWedges()) Dialog::accept();
}
