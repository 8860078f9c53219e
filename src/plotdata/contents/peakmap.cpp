/*
 * Decides which peaks are shown, how their rings are stacked, and which peak lies under a point.
 * Choosing another value also moves the start of the colour scale, which IsShown uses as its lower
 * limit. FindPeak walks the painting order of ListRings backwards, so it meets the top ring first.
 */
#include "plotdata/contents/peakmap.h"

#include "platform/novalue.h"

#include <algorithm>

bool MapPeak::HasPlace() const { return HasValue(x) && HasValue(y) && std::isfinite(x + y + sigmaX + sigmaY); }

static void BeginAtSmallest(PeakMap& map)
{
    ValueRange values;
    for (const MapPeak& peak : map.peaks)
        if (peak.value > 0) values.Include(peak.value);
    const double smallest = values.IsEmpty() ? 0 : values.low;
    // Starts a little below the smallest value, unless the threshold is higher; 1e-300 keeps the
    // base positive for the logarithm.
    map.colours.logBase = std::max({smallest / 1.1, map.threshold, 1e-300});
    map.colours.linearBase = std::max(smallest, map.threshold);
}

PeakMap::PeakMap(std::vector<MapPeak> peaks, double threshold) : peaks(std::move(peaks)), threshold(threshold)
{
    BeginAtSmallest(*this);
}

void PeakMap::SelectPeakValue(PeakValue which)
{
    shownValue = which;
    for (MapPeak& peak : peaks)
        peak.value = which == PeakValue::Rate         ? peak.rate
                     : which == PeakValue::IsomerRate ? peak.isomerRate
                                                      : peak.combinedRate;
    BeginAtSmallest(*this);
}

bool PeakMap::IsShown(const MapPeak& peak) const
{
    return peak.enabled && peak.HasPlace() && HasValue(peak.value) && peak.value >= colours.GetZMin();
}

std::vector<PeakMap::Ring> PeakMap::ListRings() const
{
    // The value is divided by the entry for its ring: a peak of 300 with three rings lists 30, 150
    // and 300.
    constexpr double fall[] = {1, 2, 10, 100};
    std::vector<Ring> list;
    for (auto peak = peaks.rbegin(); peak != peaks.rend(); ++peak)    // of equal ones the first is on top
        for (int sigmas = std::clamp(rings, 1, 4); sigmas >= 1 && IsShown(*peak); --sigmas)
            list.push_back({&*peak, sigmas, peak->value / fall[sigmas - 1]});
    // Must be stable, to keep the reversed order among equal values.
    std::ranges::stable_sort(list, {}, &Ring::value);
    return list;
}

int PeakMap::FindPeak(double x, double y) const
{
    const std::vector<Ring> shown = ListRings();
    // Tests the box around a ring, so its corners outside the ellipse count as hits too.
    const auto hit = std::find_if(shown.rbegin(), shown.rend(), [&](const Ring& ring) {
        return std::abs(x - ring.peak->x) <= ring.sigmas * ring.peak->sigmaX &&
               std::abs(y - ring.peak->y) <= ring.sigmas * ring.peak->sigmaY;
    });
    return hit == shown.rend() ? -1 : static_cast<int>(hit->peak - peaks.data());
}

void PeakMap::SwapAxes()
{
    for (MapPeak& peak : peaks) {
        std::swap(peak.x, peak.y);
        std::swap(peak.sigmaX, peak.sigmaY);
    }
}
