#include "studies/scans/pressurescan.h"

#include "beamline/blocks/block_gfs.h"
#include "platform/options.h"
#include "platform/text.h"
#include "plotdata/grid.h"
#include "studies/scans/scanrun.h"
#include "transport/area.h"
#include "transport/captions.h"
#include "transport/registry.h"
#include "transport/temporarily.h"
#include "transport/transmission.h"

#include <algorithm>

using enum PressureScan::Quantity;

namespace {

void ReadPoint(ScanTable& table, int i, BLOCK_GFS& separator, Ccalc record)
{
    table.y[Rate][i] = record.Get(ColAllReactionsTotal);
    const Temporarily<int> mechanism(Options().mechanism, record.GetMechanism());
    TransmitNucleus(record, {});    // the blocks hold the distributions of the nucleus that came last
    table.y[Momentum][i] = separator.momentumOut.GetMean();
    table.y[MomentumWidth][i] = separator.momentumOut.GetSigma();
    table.y[XWidth][i] = separator.planes[0].positionIn.GetSigma();    // of the image, before the slits cut it
    table.y[YWidth][i] = separator.planes[1].positionIn.GetSigma();
    table.y[Charge][i] = separator.GetLastMeanCharge();
    table.y[ChargeWidth][i] = separator.GetLastChargeWidth();
}

Plot MakePlot(const ScanTable& table, const BLOCK_GFS& separator)
{
    Plot plot{PlotKind::Curves, "Gas pressure (GFS) plot"};
    plot.lines[0] = GetSettingsCaption(CaptionLine::SetUp, true);
    plot.lines[1] = Format("dp/p=%.2f%%    Charge exchange coefficient=%.1f", CalcMomentumAcceptance(),
                           separator.exchangeCoefficient);
    plot.lines[2] = Format("Methods->  Charge State: %1d    Energy Loss: %1d", Options().chargeModel,
                           Options().energyLossMethod);
    const double low = std::ranges::min(table.x), high = std::ranges::max(table.x);
    const auto addPane = [&](PanePlace place, const char* title, const char* axis, std::vector<Curve> curves) {
        TMyPlot& pane = plot.AddPane(place);
        pane.title = title;
        pane.SetupAxes({"Pressure [Torr]", {0.98 * low, 1.02 * high}},
                       {axis, GetRateRange(curves, 0.7, 1.1), Scale::Log}, Headroom::Wide);
        pane.SetCurves(std::move(curves), {Legend::AtPeaks, true, CurveMethod::Line, true});
    };
    addPane({0, 1000, 500, 500}, "Charge", "Q", {table.MakeCurve(Charge, "<Q>"), table.MakeCurve(ChargeWidth, "dQ")});
    addPane({0, 500, 500, 0}, "Momentum", "Momentum [MeV/c]",
            {table.MakeCurve(Momentum, "<P>"), table.MakeCurve(MomentumWidth, "dP")});
    addPane({500, 1000, 1000, 500}, "Rate", "Rate [pps]", {table.MakeCurve(Rate, "All charge states")});
    addPane({500, 500, 1000, 0}, "Spatial", "Spatial [mm]",
            {table.MakeCurve(XWidth, "dX"), table.MakeCurve(YWidth, "dY")});
    return plot;
}

}  // namespace

BLOCK_GFS* FindGasFilledSeparator(int index)
{
    return index < 0 ? nullptr : static_cast<BLOCK_GFS*>(FindEnabledBlockOfKind(BlockKind::GasFS, index + 1));
}

void RepairRange(GasPressureScanRange& range)
{
    if (range.min_Torr > range.max_Torr) std::swap(range.min_Torr, range.max_Torr);
    range.min_Torr = std::max(range.min_Torr, 1e-5);
    if (range.min_Torr >= range.max_Torr) range.max_Torr = 10;
}

PressureScan ScanGasPressure(const Creglage& fragment, BLOCK_GFS& separator, const GasPressureScanRange& range,
                             RunMonitor& monitor)
{
    const ScanRun run(fragment);
    Options().chargeStatesOn = 0;
    Options().rateThreshold = 1e-20;
    separator.SetGasEnabled(1);

    PressureScan scan;
    ScanTable& table = scan.table;
    table = ScanTable(LogGrid(range.min_Torr, range.max_Torr, GetScanIntervals()), QuantityCount);
    bool found = false, stoppedInGas = false;
    scan.stopped = !PrepareSecondaryReactions(fragment, fragment, monitor) ||
                   !ForEachPoint(monitor, table.GetCount(), [&](int i, RunMonitor& inner) {
        if (stoppedInGas) return true;
        separator.SetPressure(table.x[i]);
        RetuneTunedBlocks(&separator);
        if (!TransmitSettingFragment(inner)) return false;
        const Ccalc* const entry = FindMainEntry(SettingFragment());
        if (entry) ReadPoint(table, i, separator, *entry);
        stoppedInGas = found && !entry;
        found |= entry != nullptr;
        return true;
    });
    scan.plot = MakePlot(table, separator);
    return scan;
}
