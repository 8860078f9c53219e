#include "transport/linktables.h"

#include "platform/options.h"
#include "platform/text.h"
#include "platform/user.h"
#include "reactions/mechanismnames.h"
#include "transport/captions.h"

namespace {

int CountChargeColumns() { return Options().chargeStatesOn ? Options().chargeSectionCount : 0; }

// From the column of the parent on: the head of a table, and a row.
std::string GetLinkHeader(const char* crossSection)
{
    std::string text = "\tParent";
    for (int i = 0; i < CountChargeColumns(); ++i) AppendFormat(text, "\tQ%d", i);
    return text + Format("\tRea-n\tEnergy\tdEnergy\tP_Intens\t%s\tLinkInten\n", crossSection);
}

std::string GetLinkRow(const P2D& link)
{
    const P2calc& parent = *link.parent;
    std::string text = "\t" + parent.GetName();
    for (int i = 0; i < CountChargeColumns(); ++i)
        text += i < parent.sectionCount ? Format("\t%d+", parent.GetCharge(i)) : "\t**";
    return text + Format("\t%d\t%.2f\t%.2f\t%.2e\t%.2e\t%.2e\n", parent.mechanism, link.energy_MeVu,
                         link.energyWidth_MeVu, parent.rate_pps, link.crossSection_mb, link.rate_pps);
}

}    // namespace

const P2calc* FindParentIon(const D2calcArray& products, const Celement& nucleus)
{
    const P2calc* ion = FindD2calcEntry(products, nucleus, Options().mechanism);
    return ion ? ion : FindD2calcEntry(products, nucleus);
}

std::string MakeParentLinkTable(const D2calcArray& products, const P2calc& parent)
{
    std::string rows;
    int count = 0;
    for (const D2calc& daughter : products)
        for (const P2D& link : daughter.links)
            if (*link.parent == parent)
                AppendFormat(rows, "%d\t%s\t%.2e\n", ++count, daughter.GetName().c_str(), link.crossSection_mb);

    const std::string name = parent.GetName();
    std::string text = Format("Fragment: %s    (parent)", name.c_str());
    for (int i = 0; i < parent.sectionCount; ++i) AppendFormat(text, "%d+ ", parent.GetCharge(i));
    AppendFormat(text, "\n\nNumber of daughter links for all %s charge states and reactions = %d\n", name.c_str(),
                 CountLinksOfParent(products, parent, false));
    AppendFormat(text, "Number of daughter links for concrete %s ion+reaction = %d\n", name.c_str(), count);
    AppendFormat(text, "Reaction = %s\nCharge state order\t= %d\n\nIntensity\t= %.2e pps\n",
                 ReactionMechanismNames[parent.mechanism], parent.sectionCount, parent.rate_pps);
    AppendFormat(text, "Before target: Energy = %.2f(+/-%.2f) MeV/u\nAfter target : Energy = %.2f(+/-%.2f) MeV/u\n",
                 parent.energyIn_MeVu, parent.energyInSpread_MeVu, parent.energyOut_MeVu, parent.energyOutSpread_MeVu);
    return text + "\nN`\tDaugh.\tCS\n" + rows;
}

std::string MakeDaughterLinkTable(D2calc& daughter)
{
    daughter.ComputeTotal(false);
    std::string text = Format("Fragment: %s    (daughter)\n\nTotal Intensity\t= %.2e pps\nAverage CS\t= %.2e mb\n",
                              daughter.GetName().c_str(), daughter.rate_pps, daughter.crossSection_mb);
    static constexpr struct {
        const char* label;
        int slot;
        const char* unit;
    } totals[] = {{"Average Energy\t", Trans2block::Energy, "MeV/u"}, {"X-position\t", Trans2block::XPosition, "mm"},
                  {"Y-position\t", Trans2block::YPosition, "mm"},     {"AX-angle\t\t", Trans2block::XAngle, "mrad"},
                  {"AY-angle\t\t", Trans2block::YAngle, "mrad"}};
    for (const auto& [label, slot, unit] : totals) {
        const Trans2block::Statistics& of = daughter.transfer.statistics[slot];
        AppendFormat(text, "%s= %.2f+/-%.2f %s\n", label, of.mean, of.width, unit);
    }
    text += Format("Number of parent links\t= %d\n\nN`", daughter.GetCount()) + GetLinkHeader("CS(mb)");
    int count = 0;
    for (const P2D& link : daughter.links) text += std::to_string(++count) + GetLinkRow(link);
    return text;
}

std::string MakeAllLinkTable(const D2calcArray& products, RunMonitor& monitor)
{
    const int all = CountD2calcList(products);
    std::string text = "N`\tDaugh." + GetLinkHeader("CS");
    int count = 0;
    for (const D2calc& daughter : products) {
        const std::string name = "\t" + daughter.GetName();
        for (const P2D& link : daughter.links) text += std::to_string(++count) + name + GetLinkRow(link);
        monitor.Report(all > 0 ? 100. * count / all : 0, "Generation link table");
    }
    return text;
}

std::optional<Plot> MakeDaughterMatrixPlot(D2calc& daughter, const std::string& targetName)
{
    if (!(daughter.ComputeTotal(true) > 0) || !daughter.matrix) return std::nullopt;
    const D2matrix& matrix = *daughter.matrix;
    const distribution &x = matrix.xAxis, &y = matrix.yAxis;
    const double dx = std::abs(x.GetBinWidth()), dy = std::abs(y.GetBinWidth());
    std::vector<MapCell> cells;
    for (int i = 0; i <= matrix.n; ++i)
        for (int j = 0; j <= matrix.n; ++j)
            if (const double rate_pps = matrix.cells[i + j * (matrix.n + 1)]; rate_pps > 0)
                cells.push_back({x.GetBinX(i), dx / 2, y.GetBinX(j), dy / 2, rate_pps});
    if (cells.empty()) return std::nullopt;

    Plot plot{PlotKind::Chart, "E & X matrix after Fragment Production Material"};
    plot.lines[0] = Format("Fragment: %s    Intensity: %.3g    Number of parents: %d    Secondary target %s",
                           daughter.GetName(10).c_str(), daughter.rate_pps, daughter.GetCount(), targetName.c_str());
    plot.lines[1] = GetSettingsCaption(CaptionLine::SetUp, true);
    plot.lines[2] = GetSettingsCaption(CaptionLine::Acceptance, true);
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.unit = "pps";
    pane.SetupAxes({"Spatial [mm]", {x.GetLowEdge() - dx, x.GetHighEdge() + dx}},
                   {"Energy [MeV/u]", {y.GetLowEdge() - dy, y.GetHighEdge() + dy}});
    pane.SetCellValues(std::move(cells), Scale::Log).ToggleChartColouring();
    pane.SetXMarker(0.001, 0);
    pane.SetYMarker(0.001, 0);
    return plot;
}
