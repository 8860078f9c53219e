// Positions at a block, the cut by its slits, and what the cut means for the distributions the positions come from.

#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/optics/testrays.h"
#include "nucdata/kinematics.h"
#include "numerics/fit/fits.h"
#include "numerics/numericutilities.h"
#include "platform/options.h"
#include "transport/testrayrequest.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

static double Element(double value) { return IsRounding(value) ? 0 : value; }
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

void Walk::ApplySlitsAndGates(BLOCK& block, Ccalc& record)
{
    ArriveAt(block);
    if (!valid) return;
    FindReferenceMomenta(block, record);
    if (block.GetKind() == BlockKind::RFbuncher) ApplyBuncher(block, record);
    if (block.IsOptical()) scattering.Carry(static_cast<BLOCK_Optic&>(block).matrix);
    for (int plane = 0; plane < 2; ++plane) {
        const bool changes = block.IsOptical() || block.planes[plane].slits.IsUsed();
        if (changes && !CalcPositions(block, record, plane)) return;
    }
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

// No layer, odd turn or cut of the other plane or of the angles has come since the block before let the ions out.
static bool IsUndisturbed(const BLOCK& block, int plane)
{
    const BLOCK& previous = *block.GetPrevEnabled();
    if (block.IsOptical() && !previous.IsOptical()) return false;
    if (previous.GetKind() == BlockKind::Rotate &&
        std::fmod(static_cast<const BLOCK_Rotate&>(previous).GetAngle(), 90) != 0)
        return false;
    const BLOCK_Component& cutSince = plane == 0 ? previous.planes[1] : block.planes[0];
    return cutSince.spaceFactor == 1 && block.planes[0].angularFactor == 1 && block.planes[1].angularFactor == 1;
}

// The positions of one plane before and behind the slits. False when nothing passes.
bool Walk::CalcPositions(BLOCK& block, const Ccalc& record, int plane)
{
    Scratch::Frame frame(scratch);
    BLOCK_Component& here = block.planes[plane];

    // Where nothing but a magnification lies between, the positions of the block before hold. A new sum of the terms
    // forgets which ions of one momentum its slits have taken.
    bool asBefore = IsUndisturbed(block, plane);
    const KickLine kick = CalcKickLine(block, record, plane);
    if (block.IsOptical()) {
        auto& optic = static_cast<BLOCK_Optic&>(block);
        asBefore &= MoveSetThrough(optic, record, plane, kick);
        if (asBefore) here.positionIn.ScaleAxis(optic.GetMagnification(plane), true);
    }

    distribution& byMomentum = scratch.New();
    IntensityAgainst(plane == 0 ? e4X : e4Y, byMomentum);
    distribution& spread = scratch.New();
    const double stragglingWidth = FillStragglingTerm(block, record, plane, kick.width, spread);
    CollectTerms(FindOpticalUpstream(&block), 2 * plane);
    const size_t ofStraggling = terms.GetCount();
    terms.Add({&spread, nullptr, 1, "dPX"});
    for (size_t k = 0; k < terms.GetCount(); ++k)
        DumpBlockDistribution(*terms[k].shape, "object", block, terms[k].tag, plane);
    DumpBlockDistribution(byMomentum, "moment(X)", block, " ", plane);
    if (!asBefore) {
        terms.Sum(here.positionIn, SplineMethod, false, Terms::None, {&byMomentum});
        DumpBlockDistribution(here.positionIn, "RESULT mm", block, "conv", plane);
    }

    const SlitLimits& slits = here.slits;
    const double fraction = slits.IsUsed() ? here.positionIn.IntegralFraction(slits.GetLeft(), slits.GetRight()) : 1;
    here.spaceFactor = fraction > 0 ? std::min(fraction, 1.0) : 0;
    if (!(fraction > 0)) return false;
    if (fraction > 1 - 1e-6)
        here.positionOut = here.positionIn;
    else {
        here.spaceFactor = CountRingsInSlits(slits, record, plane).value_or(here.spaceFactor);
        if (!(here.spaceFactor > 0) || !CutBySlits(block, plane, byMomentum, stragglingWidth)) return false;
    }

    distribution& ofOneMomentum = scratch.New();
    terms.Sum(ofOneMomentum, SplineMethod, false, ofStraggling);
    here.positionWidth_mm = ofOneMomentum.ComputeMoments();
    return true;
}

// The mean position of each momentum behind the block, and its widths. True when the block only magnifies.
bool Walk::MoveSetThrough(BLOCK_Optic& block, const Ccalc& record, int plane, const KickLine& kick)
{
    distrFour& set = Set();
    const double pref = referenceMomentum[plane];
    const int x = 2 * plane, a = x + 1, y = 2 - x, b = y + 1;
    const OPTICAL_MATRIX& m = block.matrix;
    const double M = m(x, x), oa = Element(m(x, a)), oi = Element(m(x, y)), oj = Element(m(x, b));
    const double D = Floored(block.GetDispersionPerMomentum(plane, record, pref));
    const double Dc = Floored(block.GetCumulativeDispersionPerMomentum(plane, record, pref));
    double Mup = 1, Dup = 1e-10;
    if (const BLOCK_Optic* const upstream = FindOpticalUpstream(block.GetPrevEnabled())) {
        Mup = upstream->GetCumulativeMagnification(plane);
        if (std::abs(Mup) < 1e-10) Mup = 1;
        // by the momentum here, so that an energy loss in between does not look like a dispersion
        Dup = Floored(upstream->GetCumulativeDispersionPerMomentum(plane, record, pref));
    }
    const double r = block.GetCumulativeMagnification(plane) / Mup;

    const int position = plane == 0 ? e4X : e4Y, angle = plane == 0 ? e4AX : e4AY,
              otherAngle = plane == 0 ? e4AY : e4AX;
    const int down = plane == 0 ? e4dXd : e4dYd, up = down + 1;
    // The second plane needs the positions of the first one as they were before the block.
    if (plane == 0) mapped = set[e4X];
    for (int i = 0; i <= set[e4P].GetLastIndex(); ++i) {
        const double p = set[e4P].GetXAt(i);
        const double across = oi == 0 ? 0 : plane == 0 ? set[e4Y].GetValueAt(i) : mapped.ValueExtrapolated(p);
        set[position].SetBin(i, (p - pref) * D + kick.slope * p + kick.offset + set[position].GetValueAt(i) * M +
                                    set[angle].GetValueAt(i) * oa + across * oi + set[otherAngle].GetValueAt(i) * oj);
        set[down].SetBin(i, set[down].GetValueAt(i) * r + (Dc - r * Dup) * set[e4Pd].GetValueAt(i));
        set[up].SetBin(i, set[up].GetValueAt(i) * r + (Dc - r * Dup) * set[e4Pu].GetValueAt(i));
    }
    Dump(set[position], "%s: axis_X -> moment+x :%d", block.GetName().c_str(), plane);
    Dump(set[e4P], "%s: axis_X -> thisP :%d", block.GetName().c_str(), plane);
    return std::abs(D) < 1e-9 && oa == 0 && oi == 0 && oj == 0 && kick.width == 0 && kick.slope == 0 &&
           kick.offset == 0;
}

// Ions of one mean momentum are still spread: by straggling, by their times in an RF field, by changes of charge in a
// gas. Returns the mean of both widths.
double Walk::FillStragglingTerm(BLOCK& block, const Ccalc& record, int plane, double kickWidth, distribution& spread)
{
    SumTargetSetMoments(block);
    const DoubleRange& range = block.planes[plane].range;
    double lo = std::max(std::abs(range.low), 1e-5), hi = std::max(std::abs(range.high), 1e-5);
    double extra = kickWidth;
    if (block.IsGasFilledSeparator()) {
        auto& separator = static_cast<BLOCK_GFS&>(block);
        if (std::abs(separator.CalcImageShift(plane, true, record, referenceMomentum[plane])) > 1e-10)
            extra = separator.CalcChargeExchangeWidth(plane);
    }
    if (extra > 0) lo = Hypot4(lo, extra, 0, 0), hi = Hypot4(hi, extra, 0, 0);
    spread.FillAsymGaussNormalized(-4 * hi, 4 * lo, 0, hi, lo, false);
    return (lo + hi) / 2;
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

// Each term keeps the ions that pass together with all others, and then the momenta do. False when none are left.
bool Walk::CutBySlits(BLOCK& block, int plane, distribution& byMomentum, double stragglingWidth)
{
    BLOCK_Component& here = block.planes[plane];
    distribution& gate = scratch.New();
    const double width = FillOpening(gate, here.slits, here.positionIn);
    DumpBlockDistribution(gate, "gate", block, " ", plane);
    CutPositions(here, gate);
    DumpBlockDistribution(here.positionOut, "cutted mm", block, "RES", plane);

    gate.ScaleAxis(-1, false);
    bool angleCut = false;
    cutTerms = terms;    // every cut needs the other terms whole
    for (size_t k = 0; k < terms.GetCount(); ++k) {
        distribution& cut = scratch.New();
        if (!CutWithGate(width, gate, byMomentum, cut, k, block, plane)) continue;
        cutTerms[k].shape = &cut;
        slitCut = true;
        angleCut |= k == Terms::OwnAngle;
        if (!terms[k].source && stragglingWidth > 1e-4) {
            const double ratio = cut.ComputeMoments() / stragglingWidth;
            if (ratio < 0.99) ScaleTargetSetComponents(block, ratio);
        }
    }
    std::swap(terms, cutTerms);
    CutMomentaBySlits(block, plane, width, gate, byMomentum);

    if (!angleCut || !wide || Options().FisMomCutForAngDist == 0) return true;
    distribution& accepted = scratch.Copy(Initial(plane).currA);
    accepted.NormalizeToMax();
    return kinematics.Evaluate(plane, accepted) > 0;
}

void Walk::CutMomentaBySlits(BLOCK& block, int plane, double width, distribution& gate, const distribution& byMomentum)
{
    const auto dump = [&](const distribution& shape, const char* label) {
        DumpBlockDistribution(shape, label, block, "P", plane);
    };
    distribution& passes = scratch.New();
    terms.Sum(passes, SplineMethod, false, Terms::None, {&gate});
    passes.ScaleAxis(-1, false);
    dump(passes, "gate_conv");
    dump(byMomentum, "input");
    double low, high;
    distribution& flat = scratch.Copy(passes);
    FlattenTopAroundMax(flat, width, low, high);
    dump(flat, "gate_conv_rect");
    if (byMomentum.GetLowEdge() >= low && byMomentum.GetHighEdge() <= high) return;
    CutSetByGate(passes, plane == 0 ? e4X : e4Y);
    slitCut = true;
    dump(Set()[e4I], "thisP-align");
}

// One of the terms that add up to the position keeps what passes the mirrored gate together with the others. The cut
// goes back to the distribution from which the term comes, by its scale. True when it cut something.
bool Walk::CutWithGate(double width, distribution& gate, distribution& byMomentum, distribution& passes, size_t k,
                       BLOCK& block, int plane)
{
    const auto [shape, target, scale, tag] = terms[k];
    if (scale == 0) return false;
    const distribution& source = *shape;
    Scratch::Frame frame(scratch);
    const auto dump = [&, tag = tag](const distribution& step, const char* label) {
        DumpBlockDistribution(step, label, block, tag, plane);
    };
    dump(gate, "CUT gateI");
    dump(source, "CUT input");
    terms.Sum(passes, SplineMethod, false, k, {&scratch.Copy(gate), &byMomentum});
    passes.ScaleAxis(-1, false);
    passes.Normalize();
    dump(passes, "CUT gate_convI");
    double low, high;
    distribution& flat = scratch.Copy(passes);
    FlattenTopAroundMax(flat, width, low, high);
    dump(flat, "CUT gate_conv_rect");
    if (source.GetLowEdge() >= low && source.GetHighEdge() <= high) return false;

    passes.RestrictRange(std::max(passes.GetLowEdge(), source.GetLowEdge()),
                         std::min(passes.GetHighEdge(), source.GetHighEdge()));
    dump(passes, "CUT gate_conv-align");
    if (!(passes.GetMaxValue() > 0)) {
        block.planes[plane].spaceFactor = 0;
        return false;
    }
    for (int i = 0; i <= passes.GetLastIndex(); ++i)
        passes.ScaleBin(i, std::max(source.Value(passes.GetBinX(i), FourPointMethod), 0.0));
    passes.Normalize();
    if (!(passes.NormalizeToMax() > 0)) {
        block.planes[plane].spaceFactor = 0;
        return false;
    }
    dump(passes, "CUT result");
    if (target && std::abs(scale) > 1e-5) {
        *target = passes;
        if (scale != 1) target->ScaleAxis(1 / scale, false);
        target->Normalize();
        dump(*target, "mult");
    }
    return true;
}

// Finds the part of a folded slit that passes whole: as wide as the slit, around the maximum.
void Walk::FlattenTopAroundMax(distribution& shape, double width, double& lo, double& hi)
{
    const int last = shape.GetLastIndex();
    const double steps = width / std::max(std::abs(shape.GetBinWidth()), 1e-30);
    const int points = steps < last + 1 ? static_cast<int>(steps) : last + 1;
    int first = shape.GetMaxIndex(), end = first;
    double level = shape.GetMaxValue();
    const auto value = [&](int i) { return i < 0 || i > last ? -1 : shape.GetValueAt(i); };
    const auto extend = [&] {
        if (value(first - 1) > value(end + 1))
            level = std::min(level, value(--first));
        else if (end < last)
            level = std::min(level, value(++end));
    };
    for (int i = 1; i < points; ++i) extend();
    if (first == end) extend();
    for (int i = first; i <= end; ++i) shape.SetBin(i, level);
    lo = std::min(shape.GetBinX(first), shape.GetBinX(end));
    hi = std::max(shape.GetBinX(first), shape.GetBinX(end));
}

// How the ions are spread in a quantity by their momentum alone. Their number stays, however the quantity depends on
// the momentum. The intensities count ions per momentum also while the points are laid out by energy.
void Walk::IntensityAgainst(int component, distribution& out)
{
    const distrFour& set = Set();
    const distribution2& intensity = set[e4I];
    const distribution2& quantity = set[component];
    const int n = intensity.GetLastIndex();
    double low = 1e50, high = -1e50;
    for (int i = 0; i <= n; ++i)
        if (intensity.GetValueAt(i) > 0) UpdateMinMax(quantity.GetValueAt(i), low, high);
    out.SetLimits(low, std::max(high, low + 1e-6));
    out.Clear();
    if (low > high) return;
    // Each interval of momenta fills its own interval of the quantity evenly.
    const double step = out.GetBinWidth(), start = out.GetXmin();
    double* const values = out.GetValues();
    const int last = out.GetLastIndex();    // a second target has fewer points
    const double* const momenta = set.GetArgumentIndex() == e4P ? intensity.GetAxis() : set[e4P].GetValues();
    for (int i = 0; i < n; ++i) {
        const double ions =
            (intensity.GetValueAt(i) + intensity.GetValueAt(i + 1)) * std::abs(momenta[i + 1] - momenta[i]);
        if (!(ions > 0)) continue;
        double a = (quantity.GetValueAt(i) - start) / step + 0.5, b = (quantity.GetValueAt(i + 1) - start) / step + 0.5;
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

// The momenta that pass, with the fraction of each, by their position or angle at the block. The points move to where
// something passes, so that also a narrow cut is described by all of them.
void Walk::CutSetByGate(const distribution& passes, int component)
{
    distrFour& set = Set();
    set.SetArgument(e4P, true);    // a cut of the kinematics leaves it by energy
    const double top = passes.GetMaxValue(), low = passes.GetLowEdge(), high = passes.GetHighEdge();
    const int n = set[e4I].GetLastIndex();
    if (!(top > 0)) {
        set[e4I].Clear();
        return;
    }
    double first = 1e50, last = -1e50;
    for (int i = 0; i < n; ++i) {
        const double p1 = set[e4P].GetXAt(i), p2 = set[e4P].GetXAt(i + 1);
        const double x1 = set[component].GetValueAt(i), x2 = set[component].GetValueAt(i + 1);
        if (std::max(x1, x2) < low || std::min(x1, x2) > high) continue;
        for (const double x : {std::clamp(x1, low, high), std::clamp(x2, low, high)}) {
            // Rounded beyond the last point it would find no ions.
            const double p = InterpolateLinear(x1, p1, x2, p2, x);
            UpdateMinMax(std::clamp(p, std::min(p1, p2), std::max(p1, p2)), first, last);
        }
    }
    if (!(last > first)) {
        set[e4I].Clear();
        return;
    }
    MoveSet(first, last);
    for (int i = 0; i <= n; ++i) {
        // The outer points now lie on the edges; rounding must not decide whether they pass.
        const double x = set[component].GetValueAt(i), at = i == 0 || i == n ? std::clamp(x, low, high) : x;
        set[e4I].ScaleBin(i, std::clamp(passes.Value(at) / top, 0.0, 1.0));
    }
    set.ClearSetFlag();
    if (set.Regrid()) set.CombineComponent2(true);
}

// Lays the points of the set evenly between two momenta.
void Walk::MoveSet(double firstMomentum, double lastMomentum)
{
    distrFour& set = Set();
    Scratch::Frame frame(scratch);
    distribution& axis = scratch.New();
    axis.SetLimits(firstMomentum, lastMomentum);
    for (int k = 0; k < set.GetCount(); ++k)
        if (k != e4P) set[k].ResampleOntoUniform(axis, LinearMethod, k == e4I, false, k != e4I);
    set[e4P].SetXFromGrid(axis);
    set.ResetArgument();
    set.ClearSetFlag();
}
