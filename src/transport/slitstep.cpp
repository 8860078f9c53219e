// Positions at a block, the cut by its slits, and what the cut means for the distributions the positions come from.

#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocks/block_wien.h"
#include "beamline/optics/deviation.h"
#include "beamline/optics/testrays.h"
#include "nucdata/kinematics.h"
#include "numerics/fit/fits.h"
#include "numerics/numericutilities.h"
#include "platform/options.h"
#include "transport/convolve.h"
#include "transport/testrayrequest.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

static double Floored(double value) { return std::abs(value) < 1e-10 ? 1e-10 : value; }

static RFArrival GetArrival(BLOCK& block, const Ccalc& record)
{
    return CalcRFArrival(block, MakeTestRayRequest(record));
}

// An RF buncher changes the energy of each ion by its time of arrival; early ions are the fast ones, so a line through
// five energies tells the new momentum from the old one.
void Walk::ApplyBuncher(BLOCK& block, const Ccalc& record)
{
    const auto& buncher = static_cast<const BLOCK_Buncher&>(block);
    const auto [E, t] = GetArrival(block, record);
    if (!(E[1] > 0)) return;
    double momentumBefore[5], momentumBehind[5];
    for (int i = 0; i < 5; ++i) {
        const double energy = i % 2 ? (E[i / 2] + E[i / 2 + 1]) / 2 : E[i / 2];
        const double time = InterpolateQuadratic(E[0], t[0], E[1], t[1], E[2], t[2], energy);
        momentumBefore[i] = MomentumFromEnergy(record, energy);
        momentumBehind[i] = MomentumFromEnergy(record, std::max(buncher.CalcEnergyKick(record, energy, time), 0.0));
    }
    const FitResult line = PolynomialFit(momentumBefore, momentumBehind, 1);
    if (line.status < 0) return;
    distrFour& set = Set();
    const int n = set[e4P].GetLastIndex();
    after.resize(n + 1);
    for (int i = 0; i <= n; ++i) after[i] = std::max(line.coef[1] * set[e4P].GetXAt(i) + line.coef[0], 0.0);
    set[e4P].SetXArray(after.data());
    set[e4P].SetValues(after.data());
    set.MapToArgument();
    set.SortAll();
    set.ClearSetFlag();
    set.CombineComponent2(true);
    slitCut = true;
    spectrumOfRings = false;
}

// The kick of an RF separator as a line in the momentum, with its width by the spread of arrival times.
Walk::KickLine Walk::CalcKickLine(BLOCK& block, const Ccalc& record, int plane)
{
    if (block.GetKind() != BlockKind::RFsepar) return {};
    const auto& kicker = static_cast<const BLOCK_Kicker&>(block);
    if (kicker.plane != plane) return {};
    const auto [E, t] = GetArrival(block, record);
    if (!(E[1] > 0)) return {};
    double momentum[3], kick[3];
    for (int i = 0; i < 3; ++i) {
        momentum[i] = MomentumFromEnergy(record, E[i]);
        kick[i] = kicker.CalcKick(record, E[i], t[i]);
    }
    const FitResult line = PolynomialFit(momentum, kick, 1);
    if (line.status < 0) return {.offset = kick[1]};
    const double width = std::hypot(kick[1] - kick[2], kick[0] - kick[1]) * M_SQRT1_2;
    const double byMomentum = (line.fitted[2] - line.fitted[0]) / 2;    // is in the line already
    return {line.coef[1], line.coef[0], std::sqrt(std::max(width * width - byMomentum * byMomentum, 0.0))};
}

// The opening of slits for a beam. What opens far beyond it would only make the edges coarse. Returns its width.
static double FillOpening(distribution& gate, const SlitLimits& slits, const distribution& beam)
{
    const double margin = (beam.GetHighEdge() - beam.GetLowEdge()) / 4;
    const double left = std::max(std::min(slits.GetLeft(), slits.GetRight()), beam.GetLowEdge() - margin);
    const double right = std::min(std::max(slits.GetLeft(), slits.GetRight()), beam.GetHighEdge() + margin);
    const double width = std::max(right - left, 1e-6);
    gate.FillRectangle(width, (left + right) / 2, Options().CutEdgeEffect != 0);
    return width;
}

// The positions behind the block, and what its slits leave of the ions.
void Walk::ApplySlitsAndGates(BLOCK& block, Ccalc& record)
{
    ArriveAt(block);
    if (!valid) return;
    FindReferenceMomenta(block, record);
    if (block.GetKind() == BlockKind::RFbuncher) ApplyBuncher(block, record);
    if (block.IsOptical()) PassOptics(static_cast<BLOCK_Optic&>(block), record);
    for (int plane = 0; plane < 2; ++plane) {
        const bool changes = block.IsOptical() || block.planes[plane].slits.IsUsed();
        if (changes && !CalcPositions(block, record, plane)) return;
    }
    if (block.IsOptical() || slitCut) SumTargetSetMoments(block);
}

// The ions stand as the block before has let them out.
void Walk::ArriveAt(BLOCK& block)
{
    const BLOCK& previous = *block.GetPrevEnabled();
    Set().SetArgument(e4P, true);
    block.momentumWidth = previous.momentumWidth;
    for (int plane = 0; plane < 2; ++plane) {
        BLOCK_Component& here = block.planes[plane];
        const BLOCK_Component& there = previous.planes[plane];
        here.positionIn = here.positionOut = there.positionOut;
        here.range = there.range;
        here.positionWidth_mm = there.positionWidth_mm;
        here.angleWidth_mrad = there.angleWidth_mrad;
    }
    slitCut = false;
}

// The momentum with which this nucleus would stay on the axis.
void Walk::FindReferenceMomenta(BLOCK& block, const Ccalc& record)
{
    const double atTarget = record.Get(ColEnergyAfterTarget);
    const double arriving = block.GetPrevEnabled()->momentumOut.GetMean();
    const bool byPlane = block.GetKind() == BlockKind::ElecDip;
    const double ofBoth = byPlane ? 0 : block.CalcEnergyAt2(record, atTarget);
    for (int plane = 0; plane < 2; ++plane) {
        const double p = byPlane ? static_cast<BLOCK_ED&>(block).CalcSelectedMomentum(record, atTarget, plane) : ofBoth;
        referenceMomentum[plane] = p < 1 && arriving > 1 ? arriving : p;
    }
}

// The centre of each group goes through the block as a ray, and so does what spreads its ions.
void Walk::PassOptics(BLOCK_Optic& block, const Ccalc& record)
{
    distrFour& set = Set();
    double own[4][4], dispersion[4];
    for (int i = 0; i < 4; ++i) {
        for (int k = 0; k < 4; ++k) own[i][k] = IsRounding(block.matrix(i, k)) ? 0 : block.matrix(i, k);
        dispersion[i] = Floored(block.matrix(i, 5));
    }
    Deviation deviation(block, IonInBlockAt(block, record, EnergyFromMomentum(record, referenceMomentum[0])));
    const auto at = [&](double p, int plane) {
        return referenceMomentum[plane] > 0.1 ? deviation.At(p, referenceMomentum[plane]) : 0;
    };
    const KickLine kicks[2] = {CalcKickLine(block, record, 0), CalcKickLine(block, record, 1)};
    double ions = 0, middle = 0;
    for (int j = 0; j <= set[e4I].GetLastIndex(); ++j) {
        ions += set[e4I].GetValueAt(j);
        middle += set[e4I].GetValueAt(j) * set[e4P].GetValueAt(j);
    }
    middle /= std::max(ions, 1e-300);
    Spread::Ray perMomentum{};
    for (int i = 0; i < 4; ++i)
        perMomentum[i] = (at(1.001 * middle, i / 2) - at(0.999 * middle, i / 2)) / (0.002 * middle) * dispersion[i] +
                         (i % 2 ? 0 : kicks[i / 2].slope);
    const auto through = [&](const Spread::Ray& ray) {
        Spread::Ray behind{0, 0, 0, 0, ray[Spread::P]};
        for (int i = 0; i < 4; ++i) {
            for (int k = 0; k < 4; ++k) behind[i] += own[i][k] * ray[k];
            behind[i] += perMomentum[i] * ray[Spread::P];
        }
        return behind;
    };
    spread.Map(through);
    for (int j = 0; j <= set[e4P].GetLastIndex(); ++j) {
        const double p = set[e4P].GetXAt(j), deviations[2] = {at(p, 0), at(p, 1)};
        Spread::Ray centre{};
        for (int i = 0; i < 4; ++i) centre[i] = set[CentreOfGroup[i]].GetValueAt(j);
        centre = through(centre);
        for (int i = 0; i < 4; ++i)
            set[CentreOfGroup[i]].SetBin(j, centre[i] + deviations[i / 2] * dispersion[i] +
                                                (i % 2 ? 0 : kicks[i / 2].slope * p + kicks[i / 2].offset));
    }
    if (block.GetKind() == BlockKind::Wien) KeepNearFilter(static_cast<const BLOCK_Wien&>(block));
    for (int plane = 0; plane < 2; ++plane) {
        const int x = 2 * plane;
        double moved = std::abs(dispersion[x]) + std::abs(kicks[plane].offset) + std::abs(kicks[plane].slope);
        for (int k = 0; k < 4; ++k) moved += std::abs(own[x][k] - (k == x));
        if (moved > 1e-8) ForgetPositions(plane);
        double width = kicks[plane].width;
        if (block.IsGasFilledSeparator()) {
            auto& separator = static_cast<BLOCK_GFS&>(block);
            if (std::abs(separator.CalcImageShift(plane, true, record, referenceMomentum[plane])) > 1e-10)
                width = separator.CalcChargeExchangeWidth(plane);
        }
        spread.normal[2 * plane][2 * plane] += width * width;
        Dump(set[CentreOfGroup[2 * plane]], "%s: axis_X -> moment+x :%d", block.GetName().c_str(), plane);
        Dump(set[e4P], "%s: axis_X -> thisP :%d", block.GetName().c_str(), plane);
    }
}

// A velocity filter sends ions that have nearly stopped kilometres away. There they would stretch the axis of the positions until
// one step of it holds all others. They are lost as well just beside its slits, or where no line has any.
void Walk::KeepNearFilter(const BLOCK_Wien& filter)
{
    const SlitLimits& slits = filter.planes[filter.plane].slits;
    const double width = std::sqrt(std::max(spread.GetCovariance()[2 * filter.plane][2 * filter.plane], 0.0));
    const double edge = std::max(std::abs(slits.GetLeft()), std::abs(slits.GetRight()));
    const double farthest = slits.IsUsed() ? 2 * edge + 10 * width : 1000;
    distribution2& places = Set()[CentreOfGroup[2 * filter.plane]];
    for (int j = 0; j <= places.GetLastIndex(); ++j)
        places.SetBin(j, std::clamp(places.GetValueAt(j), -farthest, farthest));
}

// The positions of one plane before and behind the slits. False when nothing passes.
bool Walk::CalcPositions(BLOCK& block, const Ccalc& record, int plane)
{
    Scratch::Frame frame(scratch);
    BLOCK_Component& here = block.planes[plane];
    const int position = 2 * plane;

    // Where nothing has moved the ions since the slits before, their sharp edges are still there.
    const bool known = positionsKnown[plane] && here.positionIn.GetMaxValue() > 0;
    if (!known) {
        distribution& byMomentum = scratch.New();
        IntensityAgainst(CentreOfGroup[position], byMomentum);
        DumpBlockDistribution(byMomentum, "moment(X)", block, " ", plane);
        SumSpread(position, here.positionIn, {&byMomentum});
        DumpBlockDistribution(here.positionIn, "RESULT mm", block, "conv", plane);
        positionsKnown[plane] = true;
    }

    const SlitLimits& slits = here.slits;
    const bool cuts = slits.IsUsed() && (std::min(slits.GetLeft(), slits.GetRight()) > here.positionIn.GetLowEdge() ||
                                         std::max(slits.GetLeft(), slits.GetRight()) < here.positionIn.GetHighEdge());
    double fraction = cuts ? here.positionIn.IntegralFraction(slits.GetLeft(), slits.GetRight()) : 1;
    // The same opening again takes nothing: not even what its rounded edges leave outside.
    const DoubleRange opening = {std::min(slits.GetLeft(), slits.GetRight()), std::max(slits.GetLeft(), slits.GetRight())};
    const DoubleRange before = edgesBefore[plane];
    if (known && opening.low <= before.low && opening.high >= before.high && fraction > 0.97) fraction = 1;
    here.spaceFactor = fraction > 0 ? std::min(fraction, 1.0) : 0;
    if (!(fraction > 0)) return false;
    if (fraction > 1 - 1e-6)
        here.positionOut = here.positionIn;
    else {
        const std::optional<double> ofRings = CountRingsInSlits(slits, record, plane);
        const double ofGroups = ofRings == 0 ? 0 : CutBySlits(block, plane);
        here.spaceFactor = ofGroups > 0 ? ofRings.value_or(known ? std::min(fraction, 1.0) : ofGroups) : 0;
        if (!(ofGroups > 0)) return false;
    }
    return true;
}

// The positions behind an opening.
static void CutPositions(BLOCK_Component& plane, const distribution& gate)
{
    const distribution& in = plane.positionIn;
    distribution& out = plane.positionOut = gate;
    out.RestrictRange(std::max(gate.GetLowEdge(), in.GetLowEdge()), std::min(gate.GetHighEdge(), in.GetHighEdge()));
    for (int i = 0; i <= out.GetLastIndex(); ++i)
        out.ScaleBin(i, std::max(in.Value(out.GetBinX(i), FourPointMethod), 0.0));
    out.NormalizeToMax();
}

// Returns the share of the ions that pass.
double Walk::CutBySlits(BLOCK& block, int plane)
{
    BLOCK_Component& here = block.planes[plane];
    distribution& gate = scratch.New();
    FillOpening(gate, here.slits, here.positionIn);
    DumpBlockDistribution(gate, "gate", block, " ", plane);
    CutPositions(here, gate);
    DumpBlockDistribution(here.positionOut, "cutted mm", block, "RES", plane);

    const double low = std::min(here.slits.GetLeft(), here.slits.GetRight());
    const double high = std::max(here.slits.GetLeft(), here.slits.GetRight());
    if (wide && Options().FisMomCutForAngDist != 0 && !CutKinematicsBySlits(plane, gate)) return 0;
    slitCut = true;
    edgesBefore[plane] = {std::max(low, edgesBefore[plane].low), std::min(high, edgesBefore[plane].high)};
    return CutWithGate(2 * plane, {low, high}, here.positionIn);
}

// How the ions are spread in a quantity by their momentum alone. Their number stays, however the quantity depends on
// the momentum. The intensities count ions per momentum also while the points are laid out by energy.
void Walk::IntensityAgainst(const double* quantity, distribution& out)
{
    const distrFour& set = Set();
    const distribution2& intensity = set[e4I];
    SpreadOver(quantity, intensity.GetValues(), intensity.GetLastIndex(),
               set.GetArgumentIndex() == e4P ? intensity.GetAxis() : set[e4P].GetValues(), out);
}

// Each interval between two points fills its own interval of a quantity evenly with its ions.
void Walk::SpreadOver(const double* quantity, const double* intensity, int n, const double* axis, distribution& out)
{
    double low = 1e50, high = -1e50;
    for (int i = 0; i <= n; ++i)
        if (intensity[i] > 0) UpdateMinMax(quantity[i], low, high);
    out.SetLimits(low, std::max(high, low + 1e-6));
    out.Clear();
    if (low > high) return;
    const double step = out.GetBinWidth(), start = out.GetXmin();
    double* const values = out.GetValues();
    const int last = out.GetLastIndex();    // a second target has fewer points
    for (int i = 0; i < n; ++i) {
        const double ions = (intensity[i] + intensity[i + 1]) * std::abs(axis[i + 1] - axis[i]);
        if (!(ions > 0)) continue;
        double a = (quantity[i] - start) / step + 0.5, b = (quantity[i + 1] - start) / step + 0.5;
        if (std::isnan(a) || std::isnan(b)) continue;
        if (a > b) std::swap(a, b);
        a = std::clamp(a, 0.5, last + 0.5);    // the outer points stand for half a bin
        b = std::clamp(b, 0.5, last + 0.5);
        if (b - a < 1e-9) {
            values[static_cast<int>(a)] += ions;
            continue;
        }
        const double density = ions / (b - a);
        for (int j = static_cast<int>(a); j <= last && j < b; ++j)
            values[j] += density * (std::min(b, j + 1.0) - std::max(a, static_cast<double>(j)));
    }
    values[0] *= 2;
    values[last] *= 2;
    out.ResetStatistics();
    out.NormalizeToMax();
}

// The points of the set move to where a position or an angle lies within these limits, so that also a narrow cut is described
// by all of them. False when there are none.
bool Walk::MoveSetWithin(int component, double low, double high)
{
    distrFour& set = Set();
    set.SetArgument(e4P, true);    // a cut of the kinematics leaves it by energy
    double first = 1e50, last = -1e50;
    for (int i = 0; i < set[e4I].GetLastIndex(); ++i) {
        const double p1 = set[e4P].GetXAt(i), p2 = set[e4P].GetXAt(i + 1);
        const double x1 = set[component].GetValueAt(i), x2 = set[component].GetValueAt(i + 1);
        if (std::max(x1, x2) < low || std::min(x1, x2) > high) continue;
        for (const auto& [p, x] : {std::pair(p1, x1), {p2, x2}}) {
            const double edge = std::clamp(x, low, high);
            // Rounded beyond the last point it would find no ions.
            const double there = edge == x ? p : InterpolateLinear(x1, p1, x2, p2, edge);
            UpdateMinMax(std::clamp(there, std::min(p1, p2), std::max(p1, p2)), first, last);
        }
    }
    if (!(last > first)) {
        set[e4I].Clear();
        return false;
    }
    set.LayOut(first, last);
    return true;
}
