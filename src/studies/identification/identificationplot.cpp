#include "studies/identification/identificationplot.h"

#include "beamline/block.h"
#include "beamline/detectorresolution.h"
#include "beamline/optics/testrays.h"
#include "beamline/setuprevision.h"
#include "nucdata/compound.h"
#include "platform/options.h"
#include "platform/user.h"
#include "studies/identification/backtrace.h"
#include "studies/identification/reconstruction.h"
#include "studies/panes/axiscalibration.h"
#include "studies/panes/identificationpeaks.h"
#include "transport/captions.h"
#include "transport/registry.h"
#include "transport/testrayrequest.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

using enum IdentQuantity;
using Spot = TestRayRequest::Value;

TestRayRequest Trace(const DetectorTable& table, const Ccalc& nucleus)
{
    TestRayRequest request = MakeTestRayRequest(nucleus);
    request.dE = table.dE, request.TKE = table.tke;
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

// Z, A/Q and A - kQ are the same for all momenta, so a few test rays tell them.
Spot Reconstruct(const TestRayRequest& r, IdentQuantity quantity)
{
    return quantity == Z        ? FindZ(r)
           : quantity == AoverQ ? Spot{r.massToCharge, r.massToChargeWidth}
                                : FindMassMinusCharge(r, quantity == Aminus2Q ? 2 : 3);
}

// What detectors measure directly follows the angles of the ions and what the slits leave of their momenta. Test rays
// know neither well: these are mean and deviation of the ions that the transmission brings to the plot block.
std::array<Spot, 2> Measure(const DetectorTable& table, const Ccalc& nucleus)
{
    std::array<Spot, 2> spots;
    const IdentQuantity shown[2] = {table.xQuantity, table.yQuantity};
    TraceArrivingIons(table, nucleus, [&](const ObmenStruct& ions, BackTrace& trace) {
        const double centre[2] = {trace.GetValue(shown[0]), trace.GetValue(shown[1])};
        const BackTrace::Blur blur[2] = {trace.GetBlur(shown[0]), trace.GetBlur(shown[1])};
        const auto [first, last] = ions.FindSeenGroups();
        double sum[2] = {}, squares[2] = {}, before[2] = {};    // about the centre
        for (int j = first; j <= last; ++j) {
            trace.Follow(ions.groups[j]);
            const double share = j > first ? ions.shares[j - 1] : 0;    // lies evenly between two groups
            for (int axis : {0, 1}) {
                const double to = trace.GetValue(shown[axis]) - centre[axis], from = std::exchange(before[axis], to);
                sum[axis] += share * (from + to) / 2;
                squares[axis] += share * (from * from + from * to + to * to) / 3;
            }
        }
        for (int axis : {0, 1}) {
            const double byMomentum = std::sqrt(std::max(squares[axis] - sum[axis] * sum[axis], 0.0));
            spots[axis] = {centre[axis] + sum[axis], std::hypot(byMomentum, blur[axis].spread, blur[axis].resolution)};
        }
    });
    return spots;
}

// Times are not yet folded by the RF.
FragmentSpot FindSpot(const DetectorTable& table, const Ccalc& nucleus)
{
    if (!(CalcRateAfterBlock(nucleus, table.GetPlotBlock()) > 0)) return {&nucleus, NoValue, NoValue, NoValue, NoValue};
    if (table.yQuantity == Z) {
        const TestRayRequest traced = Trace(table, nucleus);
        const Spot x = Reconstruct(traced, table.xQuantity), y = Reconstruct(traced, table.yQuantity);
        // Where only the fastest ions of a nucleus arrive, test rays stop on the way.
        if (HasValue(x.mean) && HasValue(y.mean)) return {&nucleus, x.mean, x.width, y.mean, y.width};
    }
    auto [x, y] = Measure(table, nucleus);
    // Up to a second target it is the parent that flies, and only the test rays know it.
    if (table.xQuantity == TOF && nucleus.GetMechanism() >= MechanismSecondaryTarget && HasValue(x.mean))
        if (const double time_ns = Trace(table, nucleus).rawTof_ns; HasValue(time_ns)) x.mean = time_ns;
    return {&nucleus, x.mean, x.width, y.mean, y.width};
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
    return revision == SetupRevision() && yieldGate == table.GetYieldGate() &&
           (!table.UsesTimeOfFlight() || acquisitionStart == Settings().plots.acquisitionStart);
}

std::optional<IdentificationPlot> TGraph2(const DetectorTable& table, std::span<const Ccalc> all, RunMonitor& monitor)
{
    const BLOCK* const gate = table.GetYieldGate();
    IdentifiedNuclei contents{
        table, {}, GetAxisTitle(table, table.xQuantity), SetupRevision(), gate, Settings().plots.acquisitionStart};
    std::ranges::copy_if(all, std::back_inserter(contents.nuclei), IsShownAsPeak);

    std::vector<FragmentSpot> spots;
    for (const Ccalc& nucleus : contents.nuclei) {
        if (monitor.StopRequested()) return {};
        monitor.Report(100.0 * double(spots.size()) / double(contents.nuclei.size()), "");
        spots.push_back(FindSpot(table, nucleus));
    }
    const RfFolding folding = table.GetFolding();
    const std::vector<FragmentSpot> unfolded = std::exchange(spots, {});
    for (int period = 0; period < folding.periods; ++period)
        for (const FragmentSpot& spot : unfolded) spots.emplace_back(spot).x = folding.Fold(spot.x, period);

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
