#include "montecarlo/run/joinedruns.h"

#include "platform/text.h"

#include <algorithm>

void JoinedRuns::Add(std::unique_ptr<TransmissionRun> run)
{
    runs.push_back(std::move(run));
    counting = {runs.back().get()};
}

bool JoinedRuns::Run(int rays, CountGrid& grid)
{
    if (counting.empty()) return false;
    const auto next = std::ranges::min_element(counting, {}, &TransmissionRun::GetTried);
    if (!(*next)->Run(rays, grid)) counting.erase(next);
    grid.labels.clear();
    for (const auto& run : runs) run->PlaceLabels(grid);
    return !counting.empty();
}

void JoinedRuns::Restart()
{
    counting.clear();
    for (const auto& run : runs) {
        run->Restart();
        counting.push_back(run.get());
    }
}

void JoinedRuns::Stop()
{
    for (const auto& run : runs) run->Stop();
}

CountingSource::Counts JoinedRuns::GetCounts() const
{
    Counts sum;
    for (const auto& run : runs) {
        const Counts one = run->GetCounts();
        sum = {sum.tried + one.tried, sum.accepted + one.accepted, sum.running_s + one.running_s};
    }
    return sum;
}

std::vector<RateLine> JoinedRuns::GetRates() const
{
    std::vector<RateLine> lines = CountingSource::GetRates();
    if (!std::ranges::all_of(runs, &TransmissionRun::ShowsRate)) return lines;
    if (std::ranges::none_of(runs, &TransmissionRun::HasCrossSection)) {
        lines.push_back(NoCrossSection);
        return lines;
    }
    double sum_pps = 0;
    for (const auto& run : runs) sum_pps += run->GetRate();
    lines.push_back({"Rate (pps)", {48, 101, 48}});
    lines.push_back({Format("%.3e", sum_pps), {32, 136, 96}});
    return lines;
}
