#include "studies/identification/identificationplot.h"

#include "beamline/block.h"
#include "beamline/detectorresolution.h"
#include "beamline/optics/testrays.h"
#include "beamline/setuprevision.h"
#include "nucdata/compound.h"
#include "platform/options.h"
#include "platform/user.h"
#include "studies/identification/reconstruction.h"
#include "studies/panes/axiscalibration.h"
#include "studies/panes/identificationpeaks.h"
#include "transport/captions.h"
#include "transport/testrayrequest.h"

#include <algorithm>
#include <cmath>

namespace {

using enum IdentQuantity;
using Spot = TestRayRequest::Value;

TestRayRequest Trace(const DetectorTable& table, const Ccalc& nucleus, int period)
{
    TestRayRequest request = MakeTestRayRequest(nucleus);
    request.bunch = period;
    request.dE = table.dE, request.dE2 = table.dE2, request.TKE = table.tke;
    request.x = table.x, request.x2 = table.x2, request.y = table.y;
    request.tofStart = table.tofStart, request.tofStop = table.tofStop;
    TraceTestRays(request);
    return request;
}

// The error of the velocity, that of the loss, and what is left of the spread of velocities: slower ions lose more,
// which the formula all but makes up for.
Spot FindZ(const TestRayRequest& r)
{
    const Creglage& ion = *r.ion;
    const double loss = r.loss_MeV.mean, uncertainty = r.lossWidthEvenLayer_MeV;
    if (!(ZCalibrationConstant(ion, r.beta, loss) > 0)) return {};
    const double byVelocity = std::sqrt(std::max(r.loss_MeV.width * r.loss_MeV.width - uncertainty * uncertainty, 0.0));
    return {double(ion.GetZ()), std::hypot(CalcZWidth(ion, r.beta, r.betaResolution, loss, 0),
                                           CalcZWidth(ion, r.beta, 0, loss, uncertainty),
                                           CalcZWidth(ion, r.beta, r.betaSpread, loss, byVelocity))};
}

Spot FindMassMinusCharge(const TestRayRequest& r, int k)
{
    const double energy = r.totalEnergy_MeV.mean;
    if (!(energy > 0 && r.massToCharge > 0)) return {};
    const double Q = r.massMinus2Q - r.massMinus3Q, mass = r.massToCharge * Q;
    return {mass - k * Q, CalcMassChargeWidth(mass, Q, k, r.beta, EnergyResolution(MaterialOf(r.TKE), energy) / energy,
                                              r.betaResolution / r.beta)};
}

Spot FindSpot(const TestRayRequest& r, IdentQuantity quantity)
{
    switch (quantity) {
        case TKE: return r.totalEnergy_MeV;
        case dE: return r.loss_MeV;
        case dE2: return r.loss2_MeV;
        case TOF: return r.tof_ns;
        case X: return r.positionX_mm;
        case X2: return r.positionX2_mm;
        case Y: return r.positionY_mm;
        case Z: return FindZ(r);
        case AoverQ: return {r.massToCharge, r.massToChargeWidth};
        case Aminus2Q: return FindMassMinusCharge(r, 2);
        case Aminus3Q: return FindMassMinusCharge(r, 3);
        case Range: break;
    }
    return r.range;
}

// Whoever reaches beyond a limit moves it to two of its widths; to one on the time axis.
ValueRange ComputeLimits(const PeakMap& map, IdentQuantity quantity, double MapPeak::*centre, double MapPeak::*sigma)
{
    const double room = quantity == TOF ? 1 : 2;
    ValueRange limits;
    for (const MapPeak& peak : map.peaks) {
        if (!peak.HasPlace() || !(peak.rate > map.threshold)) continue;
        const double mean = peak.*centre, width = peak.*sigma;
        if (mean + width > limits.high) limits.high = mean + room * width;
        if (mean - width < limits.low) limits.low = mean - room * width;
    }
    if (limits.IsEmpty()) return limits;
    if (quantity == Aminus2Q || quantity == Aminus3Q) limits.high = std::max(limits.high, 0.0);
    if (quantity == dE || quantity == dE2 || quantity == Z || quantity == Range) limits.low = std::max(limits.low, 0.0);
    return limits;
}

std::optional<AxisCalibration> FindCalibration(const DetectorTable& table, IdentQuantity quantity)
{
    const std::optional<AxisCalibration::Of> of = RuleOf(quantity).calibration;
    if (!of) return {};
    return GetAxisCalibration(quantity == TKE ? nullptr : table.GetAxisBlock(quantity), *of);
}

}  // namespace

bool IdentifiedNuclei::IsCurrent() const
{
    for (const BLOCK* block :
         {table.dE, table.dE2, table.tke, table.x, table.x2, table.y, table.tofStart, table.tofStop})
        if (block && !IsInBlockList(block)) return false;
    return revision == SetupRevision();
}

std::optional<IdentificationPlot> TGraph2(const DetectorTable& table, std::span<const Ccalc> all, RunMonitor& monitor)
{
    IdentifiedNuclei contents{table, {}, GetAxisTitle(table, table.xQuantity), SetupRevision()};
    std::ranges::copy_if(all, std::back_inserter(contents.nuclei), IsShownAsPeak);

    std::vector<FragmentSpot> spots;
    const int periods = table.GetRepetitions();
    for (int period = 0; period < periods; ++period)
        for (const Ccalc& nucleus : contents.nuclei) {
            if (monitor.StopRequested()) return {};
            monitor.Report(100.0 * double(spots.size()) / double(contents.nuclei.size() * periods), "");
            const TestRayRequest traced = Trace(table, nucleus, period);
            const Spot x = FindSpot(traced, table.xQuantity), y = FindSpot(traced, table.yQuantity);
            spots.push_back({&nucleus, x.mean, x.width, y.mean, y.width});
        }

    const BLOCK* const gate = table.GetYieldGate();
    Plot plot{PlotKind::Identification, table.title,
              {GetSettingsCaption(CaptionLine::SetUp, true), GetSettingsCaption(CaptionLine::Acceptance, true),
               GetInformationText(table)},
              gate ? gate->GetName() : "", OptionSummary::FromOptions(false)};
    plot.maximised = true;
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.unit = "pps";
    const PeakMap& map = BuildIdentificationPeaks(pane, spots);
    pane.SetupAxes(
        {contents.xTitle, ComputeLimits(map, table.xQuantity, &MapPeak::x, &MapPeak::sigmaX)},
        {GetAxisTitle(table, table.yQuantity), ComputeLimits(map, table.yQuantity, &MapPeak::y, &MapPeak::sigmaY)});
    pane.axes.x.calibration = FindCalibration(table, table.xQuantity);
    pane.axes.y.calibration = FindCalibration(table, table.yQuantity);
    if (table.yQuantity == Range)
        pane.SetYMarker(1e-5, MaterialOf(table.tke).GetThickness());    // ions beyond it leave
    return IdentificationPlot{std::move(plot), std::move(contents)};
}
