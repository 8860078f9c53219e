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

int PeakMap::FindPeak(double x, double y) const
{
    const auto hit = std::ranges::find_if(peaks, [&](const MapPeak& peak) {
        return std::abs(x - peak.x) <= rings * peak.sigmaX && std::abs(y - peak.y) <= rings * peak.sigmaY &&
               IsShown(peak);
    });
    return hit == peaks.end() ? -1 : static_cast<int>(hit - peaks.begin());
}

void PeakMap::SwapAxes()
{
    for (MapPeak& peak : peaks) {
        std::swap(peak.x, peak.y);
        std::swap(peak.sigmaX, peak.sigmaY);
    }
}
