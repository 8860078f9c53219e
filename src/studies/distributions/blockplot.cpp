#include "studies/distributions/blockplot.h"

#include "beamline/blocks/block_optic.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/calcblock.h"
#include "beamline/optics/lineoptics.h"
#include "beamline/plotblocks.h"
#include "experiment/experimentguard.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "platform/text.h"
#include "platform/user.h"
#include "studies/distributions/blockshapes.h"
#include "studies/panes/curveswithshares.h"
#include "studies/scans/lossfactors.h"
#include "transport/area.h"
#include "transport/captions.h"
#include "transport/differentions.h"
#include "transport/registry.h"
#include "transport/settingfilter.h"
#include "transport/temporarily.h"

#include <algorithm>

namespace {

using Kind = BlockPlotKind;

// ---------------------------------------------------------------- what is plotted

// The target has no ions before it, and matter changes them in two steps: at its slits, and inside.
BlockPlotRequest Resolve(BlockPlotRequest request)
{
    BLOCK* const stripper = &Blocks().Stripper();
    const Kind kind = request.kind;
    const bool ofPosition = kind == Kind::X || kind == Kind::Y,
               ofMomentum = kind >= Kind::Momentum && kind <= Kind::TKE;
    if (request.block == Blocks().First() && kind != Kind::Selection && !ofPosition) request.block = stripper;
    const BLOCK& block = *request.block;
    const bool slowsDown = block.IsGasFilledSeparator() || (block.IsMaterialBlock() && &block != stripper);
    if ((ofPosition && block.IsMaterialBlock()) || (ofMomentum && slowsDown))
        request.kind = Kind(int(kind) + int(Kind::MaterialX) - int(Kind::X));
    if (&block == stripper) request.previous = false;    // the set begins behind it
    return request;
}

int FindPlane(const PaneRule& pane, const BLOCK& block)
{
    if (pane.source == PaneSource::Component || pane.plane < PaneRule::Dispersive) return pane.plane;
    if (pane.plane == PaneRule::Dispersive) {
        const BLOCK_Optic* optic = FindOpticalUpstream(&block);
        return optic && std::abs(optic->GetDispersion(1, true)) > std::abs(optic->GetDispersion(0, true));
    }
    for (const BLOCK* b = &block; b; b = b->GetPrevEnabled())
        if (b->GetKind() == BlockKind::Wedge) return static_cast<const BLOCK_Wedge*>(b)->plane;
    return 0;
}

// The entries of the first so many curves; a curve that is a sum has all its members, wherever they stand.
std::vector<const Ccalc*> ChooseEntries()
{
    const size_t limit = static_cast<size_t>(std::max(Options().nDistributions, 1.));
    std::vector<const Ccalc*> entries, firsts;
    for (const Ccalc& entry : CalculatedNuclei().nuclei) {
        if (!Options().plotAllIsotopes && !entry.IsSameNucleus(CurrentNucleus())) continue;
        std::vector<const Ccalc*> related;
        std::ranges::copy_if(firsts, std::back_inserter(related),
                             [&](const Ccalc* first) { return first->IsSameNucleus(entry); });
        if (related.empty() && firsts.size() == limit) continue;
        related.push_back(&entry);
        const int group = GroupSettings(related).groupOf.back();
        const bool newCurve = group == int(related.size()) - 1;
        if (group < 0 || (newCurve && firsts.size() == limit)) continue;
        if (newCurve) firsts.push_back(&entry);
        entries.push_back(&entry);
    }
    return entries;
}

// ---------------------------------------------------------------- heights

double GetRate(const Ccalc& entry, const BLOCK& block, const BLOCK* gate, PaneRate where)
{
    if (gate) return CalcRateAfterBlock(entry, gate);
    const auto factor = [&](int column) { return entry.GetOfBlock(block, column); };
    const double arriving = CalcRateAfterBlock(entry, &block);
    const double accepted = arriving * factor(BlockColXAngle) * factor(BlockColYAngle);
    switch (where) {
        case PaneRate::Arriving: return arriving;
        case PaneRate::Accepted: return accepted;
        case PaneRate::BehindSlits: return accepted * factor(BlockColXSpace) * factor(BlockColYSpace);
        default: return arriving * factor(BlockColTransmission);
    }
}

// The curve gets the height 1, and the weight that makes its area the rate. False when nothing is left to draw.
bool ScaleToRate(Curve& curve, double rate_pps)
{
    double area = 0;
    for (int i = 1; i < curve.GetCount(); ++i)
        area += std::abs(curve.x[i] - curve.x[i - 1]) * (curve.y[i] + curve.y[i - 1]) / 2;
    if (!(area > 0) || !(rate_pps > 0)) return false;
    const double peak = std::ranges::max(curve.y);
    for (double& y : curve.y) y = y < 1e-12 * peak ? 0 : y / peak;
    curve.weight = rate_pps * peak / area;
    return true;
}

// ---------------------------------------------------------------- axes and markers

struct PaneData {
    const PaneRule& rule;
    int plane;
    std::vector<FragmentCurve> curves = {};
    ValueRange x = {}, y = {};
    MarkerBand marker = {};
    bool showsFirst = false;    // of the nuclei
    DifferentIons ions;    // whose rates are shown
    void Add(Curve curve, const Ccalc& entry)
    {
        for (double value : curve.x) x.Include(value);
        if (rule.quantity == PaneQuantity::Debug)
            for (double value : curve.y) y.Include(value);
        else
            y.Include(curve.weight);
        curves.push_back({std::move(curve), &entry});
    }
    void LeaveMargins();
    void PlaceMarker(const BLOCK& block);
};

void PaneData::LeaveMargins()
{
    if (curves.empty()) return;
    const double width = x.high - x.low, height = y.high - y.low;
    if (rule.quantity == PaneQuantity::Debug) {
        x = {x.low - 0.05 * width, x.high + 0.05 * width};
        y = {y.low - 0.05 * height, y.high + 0.05 * height};
        return;
    }
    y.low /= 10;
    if (!showsFirst) return;
    x = {x.low - 0.1 * width, x.high == 0 ? 0 : x.high + 0.1 * width};
    const bool neverNegative = rule.quantity >= PaneQuantity::Momentum && rule.quantity <= PaneQuantity::Erho;
    if (neverNegative && x.low < 0 && x.high > 0) x.low = 0;
}

void PaneData::PlaceMarker(const BLOCK& block)
{
    if (rule.marker == PaneMarker::None) return;
    const BLOCK_Component& cuts = block.planes[plane];
    const SlitLimits& slits = cuts.slits;
    const auto show = [this](MarkerBand band, double low, double high) {
        marker = band, x.Include(low), x.Include(high);
    };
    if (rule.marker == PaneMarker::Acceptance && cuts.useAngularAcceptance)
        show({cuts.angularAcceptance_mrad, 0}, -1.2 * cuts.angularAcceptance_mrad, 1.2 * cuts.angularAcceptance_mrad);
    if (rule.marker == PaneMarker::Slits && slits.IsUsed())
        show({slits.GetHalfWidth(), slits.GetCenter()}, 1.2 * slits.GetLeft(), 1.2 * slits.GetRight());
    if (rule.marker == PaneMarker::Rigidity && slits.IsUsed() && block.IsOptical() && !block.IsGasFilledSeparator()) {
        const auto& optic = static_cast<const BLOCK_Optic&>(block);
        const double perMm = optic.GetBrhoPerMm(plane, true);
        const double half = std::abs(perMm * slits.GetHalfWidth()),
                     centre = optic.GetBrho() + perMm * slits.GetCenter();
        if (half < 5)
            show({half, centre}, centre - 1.2 * half, centre + 1.2 * half);  // else no rigidity is selected here
    }
}

std::pair<std::string, std::string> GetAxisTitles(const PaneData& pane, int abscissa)
{
    const auto yield = [](const char* x, const char* unit) {
        return std::pair(std::string(x), Format("Yield (pps/%s)", unit));
    };
    switch (pane.rule.quantity) {
        case PaneQuantity::Angle: return yield("Angle (mrad)", "mrad");
        case PaneQuantity::Position: return yield(pane.plane ? "Y (mm)" : "X (mm)", "mm");
        case PaneQuantity::Momentum: return yield("P (MeV/c)", "P (MeV/c)");
        case PaneQuantity::Energy: return yield("Energy (MeV/u)", "(MeV/u)");
        case PaneQuantity::TKE: return yield("Energy (MeV)", "(MeV)");
        case PaneQuantity::Brho: return yield("Brho (Tm)", "Tm");
        case PaneQuantity::Erho: return yield("Erho (MJ/C)", "(MJ/C)");
        case PaneQuantity::FissionEnergy: return {"Energy (MeV/u)", " "};
        case PaneQuantity::FissionAngle: return {"Angle (mrad)", " "};
        default:
            return {GetBlockPlotRule(Kind::Debug).panes[abscissa].yTitle,
                    pane.plane == e4P + abscissa ? "Yield (a.u.)" : pane.rule.yTitle};
    }
}

int GetShareColumn(const PaneRule& pane, const BLOCK& block)
{
    if (!pane.share) return -1;
    const int plane = FindPlane(pane, block);
    return block.firstColumn + (pane.quantity == PaneQuantity::Angle ? BlockColXAngle : BlockColXSpace) + plane;
}

std::string DescribeWidths(const BLOCK& block)
{
    const BLOCK_Component &x = block.planes[0], &y = block.planes[1];
    return Format("<P~-~>=%.0f$MeV$/~c~  <P~+~>=%.0f$MeV$/~c~  <dX~P~>=%.1f$mm$  <dY~P~>=%.1f$mm$  sig(X)=%.1f$mm$  "
                  "sig(Y)=%.1f$mm$  sig(A~X~)=%.1f$mr$  sig(A~Y~)=%.1f$mr$",
                  block.momentumWidth.low, block.momentumWidth.high, (x.range.low + x.range.high) / 2,
                  (y.range.low + y.range.high) / 2, x.positionWidth_mm, y.positionWidth_mm, x.angleWidth_mrad,
                  y.angleWidth_mrad);
}

void AddPanes(Plot& plot, std::vector<PaneData>& panes, const BlockPlotRequest& request, bool debug)
{
    const BLOCK& block = *request.block;
    const bool slits = block.planes[0].slits.IsUsed() || block.planes[1].slits.IsUsed();
    const int count = static_cast<int>(panes.size());
    for (int i = 0; i < count; ++i) {
        PaneData& data = panes[i];
        TMyPlot& pane = plot.AddPane(GetPanePlace(i, count, slits));
        pane.visible = count != 3 || i != 1 || slits;
        if (count > 1)
            pane.title = request.kind == Kind::Debug && i == request.abscissa ? "intensity" : data.rule.title;
        const auto [xTitle, yTitle] = GetAxisTitles(data, request.abscissa);
        pane.SetupAxes({xTitle, data.x},
                       {yTitle, data.y, request.kind == Kind::ChargeStates ? Scale::Log : Scale::Linear},
                       data.curves.empty() ? Headroom::None : Headroom::Wide);
        SetCurvesWithShares(pane, std::move(data.curves), GetShareColumn(data.rule, block),
                            {Legend::AtPeaks, false, debug ? CurveMethod::Line : CurveMethod::TwoPoints, debug});
        pane.SetXMarker(data.marker.halfWidth, data.marker.centre);
    }
}

}  // namespace

Plot MakeBlockPlot(BlockPlotRequest request, RunMonitor& monitor)
{
    request = Resolve(request);
    BLOCK& block = *request.block;
    const Kind kind = request.kind;
    const bool ofSet = kind == Kind::Debug || kind == Kind::DebugDelta, debug = ofSet || kind == Kind::DebugFission;
    OptionRecord& options = Options();
    // Correlations cannot be added up.
    const Temporarily<int> charges(options.plotChargeMode,
                                   debug ? std::min(options.plotChargeMode, 1) : options.plotChargeMode);
    const Temporarily<int> reactions(options.plotReactionMode,
                                     debug && options.plotReactionMode == 2 ? 1 : options.plotReactionMode);

    const BlockPlotRule& rule = GetBlockPlotRule(kind);
    const BLOCK* const gate = ofSet ? nullptr : GetYieldGateBlock(&block);
    Plot plot{PlotKind::Curves, block.GetName() + rule.suffix + (ofSet && request.previous ? " Previous" : ""),
              {GetSettingsCaption(CaptionLine::SetUp, true), GetSettingsCaption(CaptionLine::Acceptance, true)},
              gate ? gate->GetName() : "", OptionSummary::FromOptions()};
    plot.maximised = kind != Kind::ChargeStates && kind != Kind::DebugDelta;

    std::vector<PaneData> panes;
    for (const PaneRule& pane : rule.panes) {
        const bool behind = !gate && (pane.rate == PaneRate::Leaving || kind == Kind::ChargeStates);
        panes.push_back({.rule = pane, .plane = FindPlane(pane, block), .ions = {gate ? *gate : block, behind}});
    }
    SortRegistryForBlock(&block, options.plotAllIsotopes);
    const std::vector<const Ccalc*> entries = ChooseEntries();
    BlockShapes shapes(request);
    for (size_t i = 0; i < entries.size(); ++i) {
        const Ccalc& entry = *entries[i];
        monitor.Report(100.0 * i / entries.size(), "");
        shapes.Carry(entry);
        if (ofSet && shapes.HasSet()) plot.lines[2] = DescribeWidths(block);
        // The block may be the one that gives the ions their charges, as a stripper or a gas does.
        const double ofCharge =
            kind == Kind::ChargeStates && !gate ? MultiplyLossFactors(entry, &block, &block).chargeState : 1;
        for (PaneData& pane : panes) {
            std::optional<Curve> curve = shapes.GetShape(pane.rule, pane.plane);
            const double rate_pps = ofCharge * GetRate(entry, block, gate, pane.rule.rate);
            if (!curve || (!ofSet && !ScaleToRate(*curve, rate_pps))) continue;
            if (!pane.ions.Add(entry)) continue;
            pane.Add(std::move(*curve), entry);
            pane.showsFirst |= i == 0;
        }
    }

    for (PaneData& pane : panes) pane.LeaveMargins(), pane.PlaceMarker(block);
    if (kind == Kind::DebugFission) {    // three views of the same energies
        ValueRange all;
        for (int i = 0; i < 3; ++i) all = {std::min(all.low, panes[i].x.low), std::max(all.high, panes[i].x.high)};
        for (int i = 0; i < 3; ++i) panes[i].x = all;
    }
    AddPanes(plot, panes, request, debug);
    return plot;
}

std::optional<Plot> MakeChargeStatePlot(BLOCK& chosen, RunMonitor& monitor, bool* anyArrives)
{
    if (anyArrives) *anyArrives = true;
    const BlockPlotRequest request = Resolve({Kind::ChargeStates, &chosen});
    const std::string setUp = GetSettingsCaption(CaptionLine::SetUp, true);
    const std::string acceptance = GetSettingsCaption(CaptionLine::Acceptance, true);

    // A cup behind the block ends the line, so what later slits would take away counts too.
    const ExperimentGuard guard(ExperimentGuard::Results::SetAside);
    Options().chargeStatesOn = Options().plotAllIsotopes = 1;
    Options().debugChargeStateOptim = 0;
    CreateBlock(BlockKind::FaradayCup, {}, request.block);
    AssignChargeSections();
    ResultColumns().Rebuild();
    RecalculateOptics();

    CurrentNucleus().Assign(SettingFragment());
    if (!CalcNucleusAllMechanisms(monitor)) return {};
    CurrentNucleus().SetBare(Projectile());
    if (!CalcNucleusAllMechanisms(monitor)) return {};
    if (CalculatedNuclei().nuclei.empty()) {
        if (anyArrives) *anyArrives = false;
        return {};
    }
    Plot plot = MakeBlockPlot(request, monitor);
    plot.lines[0] = setUp, plot.lines[1] = acceptance;
    return plot;
}

BLOCK* FindMenuBlock(int place)
{
    BLOCK* block = Blocks().First();
    while (block && place-- > 0) block = block->GetNextNonFit();
    return block;
}
