/*
 * Runs batches of Monte Carlo events and reports how many were accepted and how fast. Run calls
 * TryEvent of the derived class, which fills the grid; PointSource does so with the points it
 * draws. The tallies add up over calls until Restart, and the texts read them through GetCounts,
 * so a derived class can supply its own.
 */
#include "plotdata/countingsource.h"

#include "platform/novalue.h"
#include "platform/text.h"

#include <algorithm>
#include <chrono>

bool CountingSource::Run(int rays, CountGrid& grid)
{
    const auto start = std::chrono::steady_clock::now();
    Event event = Event::Refused;
    // The try that gives NoMore ends the loop uncounted. With no rays asked for, Run still returns
    // true.
    for (int i = 0; i < rays && (event = TryEvent(grid)) != Event::NoMore; ++i) {
        ++counts.tried;
        counts.accepted += event == Event::Accepted;
    }
    counts.running_s += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    return event != Event::NoMore;
}

void CountingSource::Restart()
{
    counts = {};
}

RateLine CountingSource::GetEfficiencyLine() const
{
    const Counts all = GetCounts();
    return {Format("Eff:%8.3g%%", 100.0 * double(all.accepted) / double(std::max<int64_t>(all.tried, 1))), PlotColour::White};
}

std::vector<RateLine> CountingSource::GetRates() const
{
    const auto [tried, accepted, running_s] = GetCounts();
    const double speed = running_s > 0 ? double(accepted) / running_s : 0;
    return {{"SUM", PlotColour::Red},
            {Format("%.3e", double(accepted))},
            {"CPU speed", PlotColour::Blue},
            {Format(GetSpeedFormat(), speed)},
            GetEfficiencyLine()};
}

CountingSource::Event PointSource::TryEvent(CountGrid& grid)
{
    double x = NoValue, y = NoValue;
    if (!DrawPoint(x, y) || !HasValue(x) || !HasValue(y)) return Event::Refused;
    grid.Add(x, y);
    return Event::Accepted;
}
