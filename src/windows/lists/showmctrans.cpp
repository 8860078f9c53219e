#include "windows/lists/showmctrans.h"

#include "beamline/blocks/block_compound.h"
#include "platform/columns.h"
#include "platform/options.h"
#include "platform/text.h"
#include "windows/lists/listwin.h"

#include <algorithm>
#include <cmath>

constexpr int RuleEnd = 80, BlockRuleEnd = 40, PercentColumn = 30;

static std::string PercentText(double percent)
{
    return Format(percent == 0 ? "%.0f%%" : percent == 100 ? "%.1f%%" : percent > 1 ? "%.2f%%" : "%.4f%%", percent);
}

static std::string ErrorText(double percent)
{
    return Format(percent == 0 || percent == 100 ? "%.0f%%" : percent > 1 ? "%.1f%%" : "%.2f%%", percent);
}

static std::string Rule(const char* markers, size_t end) { return markers + std::string(end - 2, ' '); }

static std::string PercentRow(const std::string& label, double percent)
{
    std::string row = label;
    PutAtColumn(row, std::max<size_t>(PercentColumn, label.size() + 1), PercentText(percent));
    return row;
}

// Where no ray has come, none has passed.
static double GetPassedPercent(const LossCounters& counters)
{
    return counters.GetArrived(0) > 0 ? counters.GetPassPercent(LossCounters::Block) : 0;
}

// Calls act for the blocks that the rays passed.
template <class Act> static void ForEachBlock(const BLOCK* last, Act act)
{
    for (const BLOCK* block = Blocks().First(); block; block = block->GetNextActive()) {
        act(*block);
        if (block == last) return;
    }
}

double MonteCarloStatistics::GetExpectedPercent() const
{
    if (Blocks().Target().losses.GetArrived(0) == 0) return 0;
    double share = 1;    // products of a later target pass the blocks before it uncounted
    ForEachBlock(lastBlock, [&](const BLOCK& block) { share *= block.losses.GetPassPercent(LossCounters::Block) / 100; });
    for (int i = 0; i < GateCount; ++i)
        if (gates[i].IsActive()) share *= Blocks().Target().gateLosses[i].GetPassPercent(LossCounters::Block) / 100;
    return 100 * share;
}

static std::string IonRow(int number, const MonteCarloStatistics::Ions& ions)
{
    std::string row = Format(" #%d", number);    // "#" takes the place of a marker
    PutAtColumn(row, 8, Trim(ions.nucleus.GetName()));
    PutAtColumn(row, 15, std::to_string(ions.passed));
    PutAtColumn(row, 25, std::to_string(ions.started));
    if (ions.started > 0) {
        PutAtColumn(row, 36, PercentText(100.0 * ions.passed / ions.started));
        const double error = 100 * std::sqrt(std::max<int64_t>(ions.passed, 1)) / ions.started;
        PutAtColumn(row, 44, "(+/-" + ErrorText(error) + ")");
    }
    PutAtColumn(row, 57, std::to_string(ions.nucleus.GetZ()));
    PutAtColumn(row, 61, std::to_string(ions.nucleus.GetN()));
    PutAtColumn(row, 66, "R" + std::to_string(ions.mechanism));
    for (int section = 0; section < ions.nucleus.GetNumChargeStates(); ++section)
        PutAtColumn(row, 72 + 5 * section, std::to_string(ions.nucleus.GetCharge(section)) + "+");
    return row;
}

static void AddBlock(std::vector<std::string>& rows, const BLOCK& block)
{
    const bool isMaterial = block.IsMaterialBlock();
    if (&block == &Blocks().Stripper() && Blocks().Stripper().GetThickness() <= 0) return;
    rows.push_back(Rule("-_", BlockRuleEnd));
    rows.push_back(PercentRow("__" + block.GetName(), GetPassedPercent(block.losses)));
    const struct { const char* label; int reason; bool applies; } losses[] = {
        {"Angular acceptance", LossCounters::AngularAcceptance, block.IsOptical()},
        {"Matrix", LossCounters::Matrix, true},
        {"Slits", LossCounters::Slits, true},
        {"NoReacted", LossCounters::Reaction, isMaterial},
        {"NoStopped", LossCounters::Stopped, isMaterial},
        {"Q-state", LossCounters::ChargeState, isMaterial},
        {"Inside of bounds", LossCounters::Aperture, Options().Use_bore != 0},
        {"Decay in flight", LossCounters::Decay, block.IsOptical()}};
    for (auto& [label, reason, applies] : losses)
        if (const double percent = block.losses.GetPassPercent(reason); applies && percent < 100)
            rows.push_back(PercentRow("   " + std::string(label), percent));
}

std::vector<std::string> MonteCarloStatistics::MakeRows() const
{
    std::vector<std::string> rows = {" ", "_-" + StripDollarSigns(caption), " "};
    for (size_t i = 0; i < texts.size(); ++i)
        if (!texts[i].empty()) rows.push_back((i == 2 ? "__" : "  ") + StripDollarSigns(texts[i]));

    const int64_t started = Blocks().Target().losses.GetArrived(0);
    const double expected = GetExpectedPercent();
    rows.push_back(" ");
    rows.push_back(Rule("- ", RuleEnd));
    rows.push_back("_-              N of      N of                                   Reac-");
    rows.push_back("_-#     Ion    Passed    Initial    Transmission         Z   N   tion   Q1   Q2  ...");
    std::string all = "_+All";
    PutAtColumn(all, 15, std::to_string(std::llround(started * expected / 100)));
    PutAtColumn(all, 25, std::to_string(started));
    PutAtColumn(all, 36, expected == 0 ? Format("%.4f%%", expected) : PercentText(expected));
    rows.push_back(all);
    for (size_t i = 0; i < ions.size(); ++i) rows.push_back(IonRow(static_cast<int>(i), ions[i]));
    rows.push_back(Rule("- ", RuleEnd));
    rows.push_back(" ");

    ForEachBlock(lastBlock, [&](const BLOCK& block) { AddBlock(rows, block); });
    for (int i = 0; i < GateCount; ++i) {
        if (!gates[i].IsActive()) continue;
        rows.push_back(Rule("--", BlockRuleEnd));
        rows.push_back(PercentRow("_-Filter-gate " + std::to_string(i + 1),
                                  GetPassedPercent(Blocks().Target().gateLosses[i])));
    }
    for (std::string& row : rows) row = ExpandTabs(row);
    return rows;
}

TShowMCtrans::TShowMCtrans(Host host, const MonteCarloStatistics& statistics)
    : TListShowWindow(host, " Monte Carlo transmission statistics by blocks")
{
    for (const std::string& row : statistics.MakeRows()) AddLine(row);
    UpdateMetrics();
}
