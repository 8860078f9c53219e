/*
 * Draws three plots along the line: the envelope of a beam, the first order matrix elements and
 * the beam sizes. Each one walks the blocks up to the first Faraday cup, lets Stations turn their
 * lengths into places, builds curves from those places and hands them to AddPane, which scales the
 * axes and adds the bands of the blocks. The envelope needs a transmission calculation of its own,
 * and in laboratory axes it may add blocks to the line first. The other two read matrices already
 * held by the blocks.
 */
#include "studies/optics/opticsplots.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/calcblock.h"
#include "beamline/optics/lineoptics.h"
#include "experiment/experimentguard.h"
#include "platform/options.h"
#include "platform/text.h"
#include "studies/optics/linewalk.h"
#include "transport/captions.h"
#include "transport/transmission.h"

#include <map>

namespace {

constexpr double Hair_m = 0.001;    // between the points before and behind a cut, and before the band of a block
// The order is that of the rows and columns of the matrices. The values also index the letters
// XTYPLD in the names of the curves.
enum Coordinate { X, XAngle, Y, YAngle, PathLength, Deviation };

// The blocks of a plot, each with the place of its exit.
struct Stations {
    void Add(const BLOCK& block, double gap_m = 0)
    {
        const bool multipole = block.GetKind() == BlockKind::Drift &&
                               static_cast<const BLOCK_Drift&>(block).GetMode() >= DriftMode::Multipole;
        // A block starts where the one before ended, plus the gap. After an exit at 2.000 m, a
        // block of 0.5 m with a gap of 0.002 runs from 2.002 to 2.502, and its band starts at
        // 2.001.
        const double entrance_m = exits_m.empty() ? 0 : exits_m.back() + gap_m;
        exits_m.push_back(entrance_m + block.GetLength());
        bands.emplace_back(multipole && marksMultipoles ? BlockPlotPosition::Multipole : int(block.GetKind()),
                           block.GetName(), entrance_m - Hair_m, exits_m.back());
    }
    static Stations OfOptics(const std::vector<BLOCK_Optic*>& blocks, bool marksMultipoles)
    {
        Stations stations{marksMultipoles};
        // The stripper goes first, so exits_m[k] belongs to blocks[k - 1] and exits_m[0] to the
        // state before the first optical block.
        stations.Add(Blocks().Stripper());
        for (const BLOCK_Optic* block : blocks) stations.Add(*block);
        return stations;
    }
    bool marksMultipoles = true;
    std::vector<double> exits_m = {};
    std::vector<BlockPlotPosition> bands = {};
};

Plot BeginPlot(std::string title)
{
    return {PlotKind::Curves, std::move(title),
            {GetSettingsCaption(CaptionLine::SetUp, true), GetSettingsCaption(CaptionLine::Acceptance, true)}};
}

// Three columns. The first six panes go down each of them; three more make a row below.
PanePlace GetPlace(int pane, int count)
{
    constexpr double left[] = {0, 334, 667}, right[] = {333, 666, 1000};
    // Pane 3 of 6 is in column 1, row 1, and spans 334 to 666 across and 500 down to 0. Pane 7 of
    // 9 sits in the third row, from 333 down to 0.
    const int column = pane < 6 ? pane / 2 : pane - 6, row = pane < 6 ? pane % 2 : 2, rows = count / 3;
    return {left[column], double(1000 * (rows - row) / rows), right[column], double(1000 * (rows - row - 1) / rows)};
}

// An end of the range that faces 0 moves by the margin, or without one by 30 % as the other ends do.
ValueRange Widen(const std::vector<Curve>& curves, double margin = 0)
{
    const auto [low, high] = GetYRange(curves);
    // A range with its ends reversed cannot be widened, so -1 to 1 stands in. Otherwise 2 to 5
    // becomes 1.4 to 6.5 without a margin, and 1.3 to 6.5 with a margin of 0.7.
    if (low > high) return {-1, 1};
    return {low < 0 ? 1.3 * low : margin > 0 ? low - margin : 0.7 * low,
            high > 0 ? 1.3 * high : margin > 0 ? high + margin : 0.7 * high};
}

TMyPlot& AddPane(Plot& plot, PanePlace place, const Stations& stations, const char* title, std::string axis,
                 std::vector<Curve> curves, double margin, Legend legend)
{
    TMyPlot& pane = plot.AddPane(place);
    pane.title = title;
    pane.blocks = stations.bands;
    // The axis covers the whole line even if the curves end at a cup. The gaps between stations
    // can carry the last exit beyond the line's own length, hence the larger of the two.
    const double length_m = std::max(Blocks().Last()->GetExitPosition(), stations.exits_m.back());
    pane.SetupAxes({"Length [m]", {-0.4, length_m + 0.5}}, {std::move(axis), Widen(curves, margin)});
    // The curves are moved away here, so the axis range has to be taken from them before.
    pane.SetCurves(std::move(curves), {legend, true, CurveMethod::TwoPoints, true});
    return pane;
}

// ---------------------------------------------------------------- envelope

enum EnvelopePane { XAngles, YAngles, XPositions, YPositions, Momenta, Energies, EnvelopePaneCount };

// Points can be turned back into the laboratory, and widths by quarter turns. Behind axes at any other angle each block
// gets an empty drift in laboratory axes, which shows its beam.
using LaboratoryViews = std::map<const BLOCK*, const BLOCK*>;
LaboratoryViews AddLaboratoryViews(const std::vector<BLOCK*>& blocks)
{
    LaboratoryViews views;
    // The value 0 asks for laboratory axes; with other values the beam is shown in the axes of
    // each block and no views are needed.
    if (Options().XY_orientation != 0) return views;
    const auto turn = [](BLOCK* behind, double angle_deg) {
        auto* rotation = static_cast<BLOCK_Rotate*>(CreateBlock(BlockKind::Rotate, {}, behind));
        rotation->SetAngle(angle_deg);
        return rotation;
    };
    for (BLOCK* block : blocks) {
        const double angle_deg = block->GetCumulativeRotation();
        // Multiples of 90 degrees are left to ReadEnvelope, which turns the numbers themselves.
        if (std::fmod(angle_deg, 90) == 0 || block->IsFaradayCup()) continue;
        // Behind a block at 30 degrees come a turn by -30, the view of length 0 and a turn by +30.
        // The turns cancel, so the blocks further on keep their axes and places.
        BLOCK* const view = CreateBlock(BlockKind::Drift, {}, turn(block, -angle_deg));
        view->SetLength(0);
        turn(view, angle_deg);
        views[block] = view;
    }
    // New blocks change the line, so sections, result columns and optics are brought up to date
    // before the beam is sent through.
    if (!views.empty()) {
        AssignChargeSections();
        ResultColumns().Rebuild();
        RecalculateOptics();
    }
    return views;
}

// Before and behind the cuts of a block.
std::array<double, 2> ReadEnvelope(const BLOCK& block, const LaboratoryViews& views, int pane,
                                   double DistributionStats::*point)
{
    // A block the beam did not reach yields NoValue for both points. Momentum and energy do not
    // depend on the transverse axes, so they return before any turning.
    if (!block.WasPassed()) return {NoValue, NoValue};
    if (pane == Momenta) return {block.momentumInStats.*point, block.momentumOutStats.*point};
    if (pane == Energies) return {block.energyInStats.*point, block.energyOutStats.*point};

    const auto view = views.find(&block);
    const bool turned = view != views.end();
    // Holds X before and behind the cuts, then Y before and behind. Both planes are read for a
    // single pane because a quarter turn can bring Y into the place of X.
    std::array<double, 4> pairs;
    for (int plane = 0; plane < 2; ++plane) {
        const BLOCK_Component& c = (turned ? *view->second : block).planes[plane];
        const double behind = (pane < XPositions ? c.angleOutStats : c.positionOutStats).*point;
        // A view stands behind the cuts of its block and knows no state before them, so both
        // points get the same value.
        pairs[2 * plane] = turned ? behind : (pane < XPositions ? c.angleInStats : c.positionInStats).*point;
        pairs[2 * plane + 1] = behind;
    }
    if (Options().XY_orientation == 0 && !turned && block.GetCumulativeRotation() != 0)
        pairs = RotateDistributionPair(pairs, block.GetCumulativeRotation(), RayTurn::Back);
    // Even panes show X and odd ones Y: YPositions is 3 and takes pairs[2] and pairs[3]. The order
    // of EnvelopePane has to keep this.
    return {pairs[2 * (pane % 2)], pairs[2 * (pane % 2) + 1]};
}

// ---------------------------------------------------------------- matrix elements

struct Element {
    int row, column;
};

bool IsShown(Element e)
{
    const auto plane = [](int coordinate) { return coordinate < PathLength ? coordinate / 2 : -1; };
    constexpr int Both = 2;
    const OptionRecord& o = Options();
    // An element belongs to the plane of its row, but in the path length row to that of its
    // column. L/D has no plane and passes both filters.
    const int own = plane(e.row == PathLength ? e.column : e.row);
    if (o.matrixComponents != Both && own >= 0 && own != o.matrixComponents) return false;
    if (o.matrixElements == Both || plane(e.row) < 0 || plane(e.column) < 0) return true;
    // With matrixElements 1 the elements that couple the planes remain, with 0 those within a
    // plane: X over YAngle is shown for 1 and hidden for 0.
    return (plane(e.row) != plane(e.column)) == (o.matrixElements == 1);
}

}  // namespace

Plot MakeEnvelopePlot(const Creglage& nucleus)
{
    // Lives until the function returns, and so spans both the insertion of the views and the
    // calculation.
    const ExperimentGuard guard(ExperimentGuard::Results::SetAside);
    // Listed before the views are added, which keeps those out of the stations and curves.
    const std::vector<BLOCK*> blocks = WalkLine(WalkEnd::FaradayCup);
    const LaboratoryViews views = AddLaboratoryViews(blocks);
    Ccalc record(nucleus);
    TransmitInOwnLine(record, {.blockStatistics = true});

    Stations stations;
    // Two hairs between blocks leave room for the point behind the cut, one hair after the exit
    // and still ahead of the next entrance.
    for (const BLOCK* block : blocks) stations.Add(*block, 2 * Hair_m);

    constexpr const char* titles[][2] = {{"x'angular", "X-Angle (mrad)"}, {"y'angular", "Y-Angle (mrad)"},
                                         {"x space", "X (mm)"},           {"y space", "Y (mm)"},
                                         {"Momentum", "P (MeV/c)"},       {"Energy", "Energy (MeV/u)"}};
    Plot plot = BeginPlot("Envelope for " + nucleus.GetName(Options().chargeStatesOn ? 14 : 10));
    for (int pane = 0; pane < EnvelopePaneCount; ++pane) {
        std::vector<Curve> curves;
        for (const auto point : {&DistributionStats::mean, &DistributionStats::left, &DistributionStats::right}) {
            Curve& curve = curves.emplace_back(curves.empty() ? "mean" : " ");
            // The stripper is part of this list, so blocks and stations share the index k, unlike
            // in the plots built with OfOptics.
            for (size_t k = 0; k < blocks.size(); ++k) {
                const auto [before, behind] = ReadEnvelope(*blocks[k], views, pane, point);
                // Angles are drawn from the entrance of the block, positions from its exit. For a
                // block from 2.002 to 2.502 these are the places of the first point, and 2.503 is
                // that of the second.
                curve.Add(stations.exits_m[k] - (pane < XPositions ? blocks[k]->GetLength() : 0), before);
                curve.Add(stations.exits_m[k] + Hair_m, behind);
            }
        }
        AddPane(plot, GetPlace(pane, EnvelopePaneCount), stations, titles[pane][0], titles[pane][1], std::move(curves),
                0, Legend::AtPeaks)
            .SetYMarker(1e-5, 0);
    }
    return plot;
}

Plot MakeMatrixElementsPlot()
{
    const OptionRecord& o = Options();
    const OpticsUnits units = o.matrixDimension ? OpticsUnits::Cm : OpticsUnits::Mm;
    const std::string length = o.matrixDimension ? "cm" : "mm";
    // The order follows GetPlace: the first six go in pairs down the columns, such as R/R above
    // A/R, and the three of the path length form the row that matrixLRow adds.
    const struct {
        const char* title;
        std::string axis;
        std::vector<Element> elements;
        bool magnification = false;
    } panes[] = {
        {"R/R", "R/R", {{X, X}, {Y, Y}, {X, Y}, {Y, X}}, true},
        {"A/R", "A/R (mrad/" + length + ")", {{XAngle, X}, {YAngle, Y}, {XAngle, Y}, {YAngle, X}}},
        {"R/A", "R/A (" + length + "/mrad)", {{X, XAngle}, {Y, YAngle}, {X, YAngle}, {Y, XAngle}}},
        {"A/A", "A/A", {{XAngle, XAngle}, {YAngle, YAngle}, {XAngle, YAngle}, {YAngle, XAngle}}, true},
        {"R/D", "R/D (" + length + "/%)", {{X, Deviation}, {Y, Deviation}}},
        {"A/D", "A/D (mrad/%)", {{XAngle, Deviation}, {YAngle, Deviation}}},
        {"L/R", "L/R ", {{PathLength, X}, {PathLength, Y}}},
        {"L/A", "L/A (" + length + "/mrad)", {{PathLength, XAngle}, {PathLength, YAngle}}},
        {"L/D", "L/D (" + length + "/%)", {{PathLength, Deviation}}}};

    const std::vector<BLOCK_Optic*> blocks = WalkOpticalBlocks(WalkEnd::FaradayCup);
    const Stations stations = Stations::OfOptics(blocks, true);
    // Each list begins with a default matrix for the start of the line, which pairs with the
    // station of the stripper. That is why the loop over k runs up to and including blocks.size().
    std::vector<OPTICAL_MATRIX> matrices[2] = {{OPTICAL_MATRIX()}, {OPTICAL_MATRIX()}};    // global, local
    for (const BLOCK_Optic* block : blocks) {
        matrices[0].emplace_back(block->cumulative).SetUnits(units);
        matrices[1].emplace_back(block->matrix).SetUnits(units);
    }

    Plot plot = BeginPlot("First order matrix elements");
    plot.maximised = true;
    const int count = o.matrixLRow ? 9 : 6;
    for (int pane = 0; pane < count; ++pane) {
        std::vector<Curve> curves;
        for (const int local : {0, 1})
            for (const Element e : panes[pane].elements) {
                // A matrixKind of 0 drops the local curves and 1 the global ones; another value
                // keeps both.
                if (o.matrixKind == 1 - local || !IsShown(e)) continue;
                Curve& curve = curves.emplace_back(
                    Format("%c/%c  %s", "XTYPLD"[e.row], "XTYPLD"[e.column], local ? "local" : "glob"));
                for (size_t k = 0; k <= blocks.size(); ++k)
                    curve.Add(stations.exits_m[k], matrices[local][k](e.row, e.column));
            }
        // Thanks to the margin, curves that are 0 throughout get an axis from -0.7 to 0.7 instead
        // of one without height.
        AddPane(plot, GetPlace(pane, count), stations, panes[pane].title, panes[pane].axis, std::move(curves), 0.7,
                Legend::Box)
            .SetYMarker(panes[pane].magnification ? 1 : 1e-5, 0);
    }
    return plot;
}

Plot MakeBeamSigmasPlot(BeamSet set)
{
    const BEAM& beam = set == BeamSet::Primary ? BeamEmittance() : OptBeam();
    const std::vector<BLOCK_Optic*> blocks = WalkOpticalBlocks(WalkEnd::FaradayCup);
    const Stations stations = Stations::OfOptics(blocks, false);
    std::vector<BEAM> sizes{beam};
    // Each size comes from the starting beam through the cumulative matrix. The reference beam
    // points to the source and not to sizes[0], which moves when the vector grows.
    for (const BLOCK_Optic* block : blocks) sizes.emplace_back().TransportSizes(block->cumulative, beam);
    const auto curveOf = [&](int coordinate) {
        Curve curve(Format(" %c ", "XTYPLD"[coordinate]));
        for (size_t k = 0; k < sizes.size(); ++k) curve.Add(stations.exits_m[k], sizes[k][coordinate]);
        return curve;
    };

    Plot plot = BeginPlot(Format("Beam Sigmas [#%1d]", int(set)));
    // BeginPlot has filled the first two caption lines; this is the third.
    plot.lines[2] =
        Format("%s Beam Sigmas ase used [#%1d]", set == BeamSet::Primary ? "Primary" : "Optimization", int(set));
    AddPane(plot, {0, 1000, 500, 0}, stations, "spatial", "Spatial:  X, Y, L  (mm)",
            {curveOf(X), curveOf(Y), curveOf(PathLength)}, 1, Legend::Box);
    AddPane(plot, {500, 1000, 1000, 0}, stations, "angular", "Angular:  T, P  (mrad)",
            {curveOf(XAngle), curveOf(YAngle)}, 1, Legend::Box);
    return plot;
}
