#include "studies/identification/cloud.h"

#include "beamline/block.h"
#include "nucdata/proj.h"
#include "numerics/rayrandom.h"
#include "platform/options.h"
#include "platform/text.h"
#include "platform/user.h"
#include "studies/identification/backtrace.h"
#include "transport/differentions.h"
#include "transport/registry.h"
#include "transport/transmission.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// Puts the groups of a nucleus into its cell. False when a quantity has no value for them.
bool AddGroups(MonteCarloPlot& events, int cell, const DetectorTable& table, const ObmenStruct& ions, BackTrace& trace,
               MapPeak& peak)
{
    const int last = static_cast<int>(ions.groups.size()) - 1;
    if (!HasValue(trace.GetValue(table.xQuantity)) || !HasValue(trace.GetValue(table.yQuantity))) return false;
    const BackTrace::Blur xBlur = trace.GetBlur(table.xQuantity), yBlur = trace.GetBlur(table.yQuantity);

    const auto [from, to] = ions.FindSeenGroups();

    distribution weights(0, 1, last);
    distribution2 x(0, 1, last), y(0, 1, last);
    for (int j = 0; j <= last; ++j) {
        if (j == 0 || (j > from && j <= to)) trace.Follow(ions.groups[std::max(j, from)]);
        weights.SetValueAt(j, ions.shares[j]);
        x.SetX(j, trace.GetValue(table.xQuantity));
        y.SetX(j, trace.GetValue(table.yQuantity));
    }
    x.UpdateLimits(), y.UpdateLimits();
    events.AddSample(cell, weights, weights, x, y, xBlur.spread, yBlur.spread, xBlur.resolution, yBlur.resolution,
                     peak.x, peak.y);
    return true;
}

ValueRange GetLimits(IdentQuantity quantity, double low, double high)
{
    return {RuleOf(quantity).neverNegative ? std::max(low, 0.0) : low, high};
}

}  // namespace

std::unique_ptr<IdentificationCloud> IdentificationCloud::Prepare(const IdentifiedNuclei& contents, TMyPlot& pane,
                                                                  RunMonitor& monitor)
{
    const DetectorTable& table = contents.table;
    const int count = static_cast<int>(contents.nuclei.size());
    const bool swapped = pane.axes.x.title != contents.xTitle;
    PeakMap map = *pane.FindPeaks();
    if (swapped) map.SwapAxes();
    map.SelectPeakValue(PeakValue::Rate);

    // all ions, those with a gamma ray of their isomer, those with any
    std::vector<double> rates[3];
    BLOCK* const plotBlock = table.GetPlotBlock();
    DifferentIons ions(*plotBlock, false);
    for (int i = 0; i < count; ++i) {
        const MapPeak& peak = map.peaks[i];
        const Ccalc& nucleus = contents.nuclei[i];
        const double rate = ions.Add(nucleus) ? CalcRateAfterBlock(nucleus, plotBlock) : 0,
                     share = peak.rate > 1e-90 ? rate / peak.rate : 0;
        rates[0].push_back(rate);
        rates[1].push_back(share * peak.isomerRate);
        rates[2].push_back(share * peak.combinedRate);
    }
    const double* const planes[3] = {rates[0].data(), rates[1].data(), rates[2].data()};
    std::unique_ptr<IdentificationCloud> cloud(new IdentificationCloud(MonteCarloPlot(count, true, planes)));
    for (int plane = 0; plane < 3; ++plane)
        cloud->beamPerEvent[plane] = Projectile().GetIntensity(IntensityUnit::pps) /
                                     std::max(std::reduce(rates[plane].begin(), rates[plane].end()), 1e-50);
    cloud->folding = table.GetFolding();
    cloud->folding.periods = count > 0 ? static_cast<int>(map.peaks.size()) / count : 1;    // as the plot was made

    for (int i = 0; i < count; ++i) {
        if (monitor.StopRequested()) return nullptr;
        monitor.Report(100.0 * i / count, "");
        MapPeak centre;
        bool drawn = false;
        if (CalcRateAfterBlock(contents.nuclei[i], plotBlock) > 0)
            TraceArrivingIons(table, contents.nuclei[i], [&](const ObmenStruct& ions, BackTrace& trace) {
                drawn = AddGroups(cloud->events, i, table, ions, trace, centre);
            });
        for (int k = i, period = 0; k < std::ssize(map.peaks); k += count, ++period) {
            MapPeak& peak = map.peaks[k];
            if (drawn) peak.x = cloud->folding.Fold(centre.x, period), peak.y = centre.y;
            else peak.value = NoValue, peak.enabled = false;
        }
    }

    const MonteCarloPlot& events = cloud->events;
    const ValueRange x = FoldRange(cloud->folding, {events.GetXLow(), events.GetXHigh()});
    if (swapped) pane.SwapAxes();
    pane.axes.Set(GetLimits(table.xQuantity, x.low, x.high), Scale::Linear,
                  GetLimits(table.yQuantity, events.GetYLow(), events.GetYHigh()), Scale::Linear);
    CountGrid& grid = pane.content.emplace<CountGrid>();
    grid.colours.colour = map.colours.colour;
    grid.peaks = std::move(map);
    if (swapped) pane.SwapAxes();
    return cloud;
}

bool IdentificationCloud::Run(int rays, CountGrid& grid)
{
    shownPlane = grid.peaks ? int(grid.peaks->shownValue) : 0;
    planeInUse = events.SelectPlane(shownPlane) == shownPlane;
    return PointSource::Run(rays, grid);
}

int IdentificationCloud::DrawEvent(double& x, double& y)
{
    const int nucleus = events.DrawPoint(x, y);
    x = folding.Fold(x, folding.periods > 1 ? static_cast<int>(RayStream().Uniform() * folding.periods) : 0);
    return nucleus;
}

RateLine IdentificationCloud::GetEfficiencyLine() const
{
    return {Format("Beam: %5.1e", beamPerEvent[shownPlane] * double(GetAccepted())), PlotColour::White};
}
