// Texts, axes and markers of the plot of a run.

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_gfs.h"
#include "montecarlo/quantities.h"
#include "montecarlo/run/runsetup.h"
#include "nucdata/proj.h"
#include "platform/files.h"
#include "platform/text.h"
#include "transport/captions.h"
#include "transport/transmission.h"

static int FindActiveGate()
{
    for (int i = 0; i < GateCount; ++i)
        if (MonteCarloGates()[i].IsActive()) return i;
    return -1;
}

static std::string MakeTitle(const MonteCarloRequest& request, PlotKind kind)
{
    const char* const sources[] = {"One selected fragment", "Isotope Group", "List of isotopes",
                                   "Ions rays after target"};
    const bool one = request.source == IsotopeSource::OneFragment;
    std::string title =
        Format("%s : %s %s Plot", one ? request.fragment.GetName(10).c_str() : sources[int(request.source)],
               kind == PlotKind::MonteCarloTransmission ? "Monte Carlo" : "MC",
               !one && Options().CS_use ? " Yield " : "Transmission");
    if (kind == PlotKind::MonteCarloDeposition) title += " - Energy Deposition";
    if (kind == PlotKind::MonteCarloEnvelope)
        title += !Options().Envelope_show ? " - Envelope (only passed)"
                 : FindActiveGate() < 0   ? " - Envelope (all)"
                                          : " - Envelope (all + gates for passed)";
    return title;
}

static std::string MakeAxisTitle(const TransPlot_component& axis, const char* label, PlotKind kind)
{
    if (kind == PlotKind::MonteCarloEnvelope) return label;
    if (RayQuantity::NeedsTwoBlocks(axis.quantity)) {
        const bool againstRF = axis.quantity == RayQuantity::TimeOfFlight && axis.foldWithRF;
        return Format("\"%s\" vs \"%s\": %s", axis.start->GetName().c_str(),
                      againstRF ? "RF-signal" : axis.stop->GetName().c_str(), label);
    }
    const bool into = RayQuantity::IsTakenInside(axis.quantity) || kind == PlotKind::MonteCarloDeposition;
    return Format("%s \"%s\": %s", into ? "into" : "after", axis.block->GetName().c_str(), label);
}

static std::string DescribeSource(const MonteCarloRequest& request)
{
    const OptionRecord& o = Options();
    if (request.source == IsotopeSource::InputRays)
        return Format("Input rays file: \"%s\";   Number of rays: %d;  Optics Order: %d",
                      ExtractFileName(GetInputRaysPath()).c_str(), CountInputRays(GetInputRaysPath()), o.HighOrder);
    std::string line = Projectile().GetTitle() + " + " + Blocks().Target().material.GetTitle(3);
    if (Blocks().Stripper().GetThickness() > 0) line += "," + Blocks().Stripper().material.GetTitle(3);
    const bool isBeam = request.fragment.IsBeam() && request.mechanism == Mechanism::Fragmentation;
    return line + Format(";  Transmitted Fragment %s (%s);  Optics Order: %d",
                         request.fragment.GetName(10 + 2 * o.chargeStatesOn).c_str(),
                         isBeam ? "beam" : TransportMechanismShortNames[request.mechanism], o.HighOrder);
}

static std::string DescribeLine(const MC_TransPlot& record)
{
    constexpr size_t MostLetters = 26;
    std::string line = Format("AngAccept: %s;   Bounds: %s;   \"%s\" - last block for MC calc;  ",
                              Options().ang_acceptance == 1 ? "ON" : "Off", Options().Use_bore == 1 ? "ON" : "Off",
                              record.GetLastBlock()->GetName().c_str());
    if (const int i = FindActiveGate(); i >= 0) {
        const o_gate& gate = record.GetGates()[i];
        AppendFormat(line, "Gate %d: \"%s\" (%s)", i + 1, RayQuantities[gate.component.quantity].label,
                     gate.logic == o_gate::Inside ? "AND" : "NOT");
    } else
        line += "no gates";
    line += ";  Config: ";
    const std::vector<BLOCK*>& blocks = record.GetBlocks();
    for (size_t i = 1; i < blocks.size() && i <= MostLetters; ++i) line += blocks[i]->GetKindLetter();
    return blocks.size() > MostLetters ? line + "..." : line;
}

// mm. That of a Faraday cup is for ever, and tells nothing.
static double GetDepth(const BLOCK& block)
{
    const Compound* const layer = block.IsFaradayCup() ? nullptr : LayerOf(block);
    return layer ? layer->GetThicknessInUnit(ThicknessUnit::MmPath) : 0;
}

// The blocks along the line, with their apertures where the other axis is a position.
static std::vector<BlockPlotPosition> PlaceBlocks(const BLOCK* last, int quantity)
{
    std::vector<BlockPlotPosition> places;
    double start_m = 0;
    for (const BLOCK* block : ListRayBlocks()) {
        double low = -100000, high = 100000;
        if (block->IsOptical() && (quantity == RayQuantity::X || quantity == RayQuantity::Y)) {
            const SlitLimits &x = block->planes[0].slits, &y = block->planes[1].slits;
            const double angle_deg = Options().XY_orientation == 0 ? block->GetCumulativeRotation() : 0;
            low =
                RotateDistributionPair({x.GetLeftBound(), 0, y.GetLeftBound(), 0}, angle_deg, RayTurn::Back)[quantity];
            high = RotateDistributionPair({x.GetRightBound(), 0, y.GetRightBound(), 0}, angle_deg,
                                          RayTurn::Back)[quantity];
        }
        const bool multipole = block->GetKind() == BlockKind::Drift &&
                               static_cast<const BLOCK_Drift*>(block)->GetMode() >= DriftMode::Multipole;
        places.emplace_back(multipole ? BlockPlotPosition::Multipole : int(block->GetKind()), block->GetName(),
                            start_m + 0.01, start_m + block->GetLength() - 0.01, low, high);
        start_m += block->GetLength();
        if (block == last) break;
    }
    return places;
}

static ValueRange ChooseLimits(const TransmissionRun& run, int axis, ValueRange found)
{
    const TransPlot_component& component = run.GetAxis(axis);
    if (found.IsEmpty()) found = {-10000, 10000};
    else if (component.quantity == RayQuantity::Range) found.Include(std::max(found.high, GetDepth(*component.block)));
    const double margin = std::max(found.high - found.low, 1e-5) / 2;
    ValueRange limits{found.low - margin, found.high + margin};
    if (axis == run.GetRunAxis()) {
        if (run.GetKind() == PlotKind::MonteCarloDeposition)
            limits = {0, 1.1 * (component.block->IsFaradayCup() ? found.high : GetDepth(*component.block))};
        if (run.GetKind() == PlotKind::MonteCarloEnvelope) limits = {0, 1.01 * run.GetEnvelopeLength()};
    }
    const RayQuantityInfo& widest = RayQuantities[component.quantity];
    const ValueRange allowed{std::max(limits.low, widest.lowest), std::min(limits.high, widest.highest)};
    return allowed.low < allowed.high ? allowed : limits;
}

Plot MakeTransmissionPlot(const MonteCarloRequest& request, TransmissionRun& run)
{
    const PlotKind kind = run.GetKind();
    Plot plot{kind, MakeTitle(request, kind)};
    plot.lines[0] = DescribeSource(request);
    plot.lines[1] = GetSettingsCaption(CaptionLine::Acceptance, true);
    plot.lines[2] = DescribeLine(*run.GetNuclei()[0].record);
    plot.maximised = true;

    RayQuantityInfo texts[2] = {RayQuantities[request.x.quantity], RayQuantities[request.y.quantity]};
    if (request.x.quantity == RayQuantity::Deposition && request.y.quantity == RayQuantity::Deposition)
        texts[1] = {"Energy Deposition [MeV/mm]", "dE/dZ", "MeV/mm", 0, 0};
    const std::array<ValueRange, 2> found = run.FindValueRanges();
    const ValueRange x = ChooseLimits(run, 0, found[0]), y = ChooseLimits(run, 1, found[1]);

    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.SetupAxes({MakeAxisTitle(request.x, texts[0].label, kind), x},
                   {MakeAxisTitle(request.y, texts[1].label, kind), y});
    const auto halfBand = [](const TransPlot_component& axis) {
        return std::max(axis.quantity == RayQuantity::Range ? GetDepth(*axis.block) : 0, 1e-10) / 2;
    };
    pane.SetXMarker(halfBand(request.x), halfBand(request.x));
    pane.SetYMarker(halfBand(request.y), halfBand(request.y));
    const double insetX = 0.005 * (x.high - x.low), insetY = 0.005 * (y.high - y.low);
    pane.gate = Contour::Rectangle(x.low + insetX, y.low + insetY, x.high - insetX, y.high - insetY);

    const bool deposition = kind == PlotKind::MonteCarloDeposition;
    const int cells = GetRunGridSize(Options().MCpixelTrans);
    CountGrid& grid = pane.content.emplace<CountGrid>(deposition ? CountGrid::Holds::Density : CountGrid::Holds::Events,
                                                      cells, x, cells, y);
    grid.identification = request.source != IsotopeSource::OneFragment;    // the title names that one
    if (deposition) {
        grid.colours.ToggleLog();
        grid.legend = {
            {"Edeposition", "MeV/particle"}, {texts[0].shortName, texts[0].unit}, {texts[1].shortName, texts[1].unit}};
        grid.FitColourScale();
    }
    if (kind == PlotKind::MonteCarloEnvelope)
        pane.blocks = PlaceBlocks(run.GetAxis(run.GetRunAxis()).block, run.GetAxis(1 - run.GetRunAxis()).quantity);
    return plot;
}
