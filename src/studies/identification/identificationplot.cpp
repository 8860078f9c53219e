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
#include "transport/testrayrequest.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

using enum IdentQuantity;
using Spot = TestRayRequest::Value;

TestRayRequest Trace(const DetectorTable& table, const Ccalc& nucleus, int period)
{
    TestRayRequest request = MakeTestRayRequest(nucleus);
    request.bunch = period;
    request.dE = table.dE, request.dE2 = table.dE2, request.TKE = table.tke;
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
        case X:
        case X2:
        case Y: return {};    // FindPositions
        case Z: return FindZ(r);
        case AoverQ: return {r.massToCharge, r.massToChargeWidth};
        case Aminus2Q: return FindMassMinusCharge(r, 2);
        case Aminus3Q: return FindMassMinusCharge(r, 3);
        case Range: break;
    }
    return r.range;
}

bool IsPosition(IdentQuantity quantity) { return quantity == X || quantity == X2 || quantity == Y; }

// Test rays have no angles, so they know positions at a focus only. These are of the ions that the transmission brings
// to the plot block; none on an axis that shows something else.
std::array<Spot, 2> FindPositions(const DetectorTable& table, const Ccalc& nucleus)
{
    std::array<Spot, 2> spots;
    const IdentQuantity shown[2] = {table.xQuantity, table.yQuantity};
    if (std::ranges::none_of(shown, IsPosition)) return spots;
    TraceArrivingIons(table, nucleus, [&](const ObmenStruct& ions, BackTrace& trace) {
        double sum[2] = {}, squares[2] = {}, before[2] = {};
        for (size_t j = 0; j < ions.groups.size(); ++j) {
            trace.Follow(ions.groups[j]);
            const double share = j > 0 ? ions.shares[j - 1] : 0;    // lies evenly between two groups
            for (int axis : {0, 1}) {
                if (!IsPosition(shown[axis])) continue;
                const double to = trace.GetValue(shown[axis]), from = std::exchange(before[axis], to);
                sum[axis] += share * (from + to) / 2;
                squares[axis] += share * (from * from + from * to + to * to) / 3;
            }
        }
        for (int axis : {0, 1}) {
            if (!IsPosition(shown[axis])) continue;
            const BackTrace::Blur blur = trace.GetBlur(shown[axis]);
            const double byMomentum = std::sqrt(std::max(squares[axis] - sum[axis] * sum[axis], 0.0));
            spots[axis] = {sum[axis], std::hypot(byMomentum, blur.spread, blur.resolution)};
        }
    });
    return spots;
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
    std::vector<std::array<Spot, 2>> positions;    // the same in every period
    const int periods = table.GetRepetitions();
    for (int period = 0; period < periods; ++period)
        for (const Ccalc& nucleus : contents.nuclei) {
            if (monitor.StopRequested()) return {};
            monitor.Report(100.0 * double(spots.size()) / double(contents.nuclei.size() * periods), "");
            const TestRayRequest traced = Trace(table, nucleus, period);
            if (period == 0) positions.push_back(FindPositions(table, nucleus));
            const std::array<Spot, 2>& at = positions[spots.size() % contents.nuclei.size()];
            const Spot x = IsPosition(table.xQuantity) ? at[0] : FindSpot(traced, table.xQuantity);
            const Spot y = IsPosition(table.yQuantity) ? at[1] : FindSpot(traced, table.yQuantity);
            spots.push_back({&nucleus, x.mean, x.width, y.mean, y.width});
        }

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
