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
#include "transport/convolve.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

// Smaller elements of a matrix are rounding.
static double Element(double value) { return std::abs(value) < 1e-8 ? 0 : value; }
static double Floored(double value) { return std::abs(value) < 1e-10 ? 1e-10 : value; }

// Energies and arrival times at a block with a radio-frequency field, for slow, mean and fast ions of the nucleus.
struct Arrival {
    double energy_MeVu[3];
    double time_ns[3];    // from the target
};
static Arrival GetArrival(BLOCK& block, const Ccalc& record)
{
    TestRayRequest request;
    request.ion = &record;
    request.mode = record.GetMechanism();
    request.energy_MeVu = record.Get(ColEnergyAfterTarget);
    request.width_MeVu = record.Get(ColEnergyDeviation);
    request.tofStart = Blocks().First();
    request.tofStop = request.energyBlock = &block;
    TraceTestRays(request);
    const double energy = request.energyThere_MeVu.mean, energyWidth = request.energyThere_MeVu.width;
    const double time = request.tof_ns.mean, timeWidth = std::max(request.tofSpread_ns, 0.0);
    return {{std::max(energy - energyWidth, 0.0), energy, energy + energyWidth},
            {time + timeWidth, time, std::max(time - timeWidth, 0.0)}};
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
}

// The kick of an RF separator as a line in the momentum. Returns its width by the spread of arrival times (mm).
double Walk::CalcKickLine(BLOCK& block, const Ccalc& record, double& slope, double& offset)
{
    const auto& kicker = static_cast<const BLOCK_Kicker&>(block);
    const auto [E, t] = GetArrival(block, record);
    slope = offset = 0;
    if (!(E[1] > 0)) return 0;
    double momentum[3], kick[3];
    for (int i = 0; i < 3; ++i) {
        momentum[i] = MomentumFromEnergy(record, E[i]);
        kick[i] = kicker.CalcKick(record, E[i], t[i]);
    }
    const FitResult line = PolynomialFit(momentum, kick, 1);
    if (line.status < 0) {
        offset = kick[1];
        return 0;
    }
    offset = line.coef[0], slope = line.coef[1];
    const double width = std::hypot(kick[1] - kick[2], kick[0] - kick[1]) * M_SQRT1_2;
    const double byMomentum = (line.fitted[2] - line.fitted[0]) / 2;    // is in the line already
    return width > std::abs(byMomentum) ? std::sqrt(width * width - byMomentum * byMomentum) : 0;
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
    Scratch::Frame frame(scratch);
    const OptionRecord& o = Options();
    distrFour& set = Set();
    BLOCK& previous = *block.GetPrevEnabled();

    set.SetArgument(e4P, true);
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
    if (!valid) return;

    BLOCK_Optic* const optic = block.IsOptical() ? static_cast<BLOCK_Optic*>(&block) : nullptr;
    const BLOCK_Optic* const latest = optic ? optic : FindOpticalUpstream(&block);    // whose map holds at this block
    const BLOCK_Optic* const upstream = FindOpticalUpstream(&previous);
    const double atTarget = record.Get(ColEnergyAfterTarget);

    const double momentumBefore = previous.momentumOut.GetMean();
    for (int plane = 0; plane < 2; ++plane) {
        double& p = referenceMomentum[plane];
        p = block.GetKind() == BlockKind::ElecDip
                ? static_cast<BLOCK_ED&>(block).CalcSelectedMomentum(record, atTarget, plane)
                : block.CalcEnergyAt2(record, atTarget);
        if (p < 1 && momentumBefore > 1) p = momentumBefore;
    }
    if (block.GetKind() == BlockKind::RFbuncher) ApplyBuncher(block, record);

    distribution& cutObject = scratch.New();
    distribution& gate = scratch.New();
    distribution& sum = scratch.New();
    for (int plane = 0; plane < 2; ++plane) {
        BLOCK_Component& here = block.planes[plane];
        const bool slits = here.slits.IsUsed();
        if (!optic && !slits) continue;
        Scratch::Frame planeFrame(scratch);
        const int other = 1 - plane;
        BLOCK_Cible_Component& same = Initial(plane);
        BLOCK_Cible_Component& crossed = Initial(other);
        const double pref = referenceMomentum[plane];
        const int x = 2 * plane, a = x + 1, y = 2 * other, b = y + 1;

        // From the target to this block, and through the block alone.
        double cx = 1, ca = 0, ci = 0, cj = 0;
        if (latest) {
            const OPTICAL_MATRIX& m = latest->cumulative;
            cx = Element(m(x, x)), ca = Element(m(x, a)), ci = Element(m(x, y)), cj = Element(m(x, b));
        }
        // Where nothing but a magnification lies between, and no cut of the other plane or of the angles, ions stand as the
        // block before has let them out. A new sum of the terms forgets which ions of one momentum its slits have taken.
        bool asBefore = !optic || previous.IsOptical();
        if (previous.GetKind() == BlockKind::Rotate) asBefore &= std::fmod(static_cast<BLOCK_Rotate&>(previous).GetAngle(), 90) == 0;
        const BLOCK_Component& cutSince = plane == 0 ? previous.planes[1] : block.planes[0];
        asBefore &= cutSince.spaceFactor == 1 && block.planes[0].angularFactor == 1 && block.planes[1].angularFactor == 1;
        double kickWidth = 0;
        const int position = plane == 0 ? e4X : e4Y, angle = plane == 0 ? e4AX : e4AY;
        const int down = plane == 0 ? e4dXd : e4dYd, up = down + 1;
        if (optic) {
            double kickSlope = 0, kickOffset = 0;
            if (block.GetKind() == BlockKind::RFsepar && static_cast<BLOCK_Kicker&>(block).plane == plane)
                kickWidth = CalcKickLine(block, record, kickSlope, kickOffset);
            const OPTICAL_MATRIX& m = optic->matrix;
            const double M = m(x, x), oa = Element(m(x, a)), oi = Element(m(x, y)), oj = Element(m(x, b));
            const double D = Floored(optic->GetDispersionPerMomentum(plane, record, pref));
            const double Dc = Floored(optic->GetCumulativeDispersionPerMomentum(plane, record, pref));
            double Mup = 1, Dup = 1e-10;
            if (upstream) {
                Mup = upstream->GetCumulativeMagnification(plane);
                if (std::abs(Mup) < 1e-10) Mup = 1;
                // by the momentum here, so that an energy loss in between does not look like a dispersion
                Dup = Floored(upstream->GetCumulativeDispersionPerMomentum(plane, record, pref));
            }
            asBefore &= std::abs(D) < 1e-9 && oa == 0 && oi == 0 && oj == 0 && kickWidth == 0 && kickSlope == 0 && kickOffset == 0;
            if (asBefore) here.positionIn.ScaleAxis(M, true);
            const double r = optic->GetCumulativeMagnification(plane) / Mup;
            const int n = set[e4P].GetLastIndex();
            const int otherAngle = plane == 0 ? e4AY : e4AX;
            // The second plane needs the positions of the first one as they were before the block.
            if (plane == 0) anglePerMomentum = set[e4X];
            after.resize(n + 1);
            for (int i = 0; i <= n; ++i) {
                const double p = set[e4P].GetXAt(i);
                const double across = oi == 0     ? 0
                                      : plane == 0 ? set[e4Y].GetValueAt(i)
                                                   : anglePerMomentum.ValueExtrapolated(p);
                after[i] = (p - pref) * D + kickSlope * p + kickOffset + set[position].GetValueAt(i) * M +
                           set[angle].GetValueAt(i) * oa + across * oi + set[otherAngle].GetValueAt(i) * oj;
                const double widthDown = set[down].GetValueAt(i) * r + (Dc - r * Dup) * set[e4Pd].GetValueAt(i);
                const double widthUp = set[up].GetValueAt(i) * r + (Dc - r * Dup) * set[e4Pu].GetValueAt(i);
                set[down].SetBin(i, widthDown);
                set[up].SetBin(i, widthUp);
            }
            for (int i = 0; i <= n; ++i) set[position].SetBin(i, after[i]);
        }
        distribution& byMomentum = scratch.New();
        IntensityAgainst(position, byMomentum);

        distribution& objectX = scratch.Copy(same.currS);
        distribution& objectXi = scratch.Copy(crossed.currS);
        distribution& objectA = scratch.Copy(same.currA);
        distribution& objectAi = scratch.Copy(crossed.currA);
        objectX.ScaleAxis(cx, false);
        objectXi.ScaleAxis(ci, false);
        objectA.ScaleAxis(ca, false);
        objectAi.ScaleAxis(cj, false);
        const auto dump = [&](const distribution& shape, const char* label, const char* tag) {
            DumpBlockDistribution(shape, label, block, tag, plane);
        };
        dump(objectX, "After_objectX", " ");
        dump(objectXi, "objectX_i", " ");
        dump(objectA, "objectA", " ");
        dump(objectAi, "objectA_i", " ");
        dump(byMomentum, "moment(X)", " ");

        // Ions of one mean momentum are still spread, by straggling.
        SumTargetSetMoments(block);
        double lo = std::max(std::abs(here.range.low), 1e-5), hi = std::max(std::abs(here.range.high), 1e-5);
        double extra = kickWidth;
        if (block.IsGasFilledSeparator() && std::abs(optic->CalcImageShift(plane, true, record, pref)) > 1e-10)
            extra = static_cast<BLOCK_GFS&>(block).CalcChargeExchangeWidth(plane);
        if (extra > 0) lo = Hypot4(lo, extra, 0, 0), hi = Hypot4(hi, extra, 0, 0);
        distribution& spread = scratch.New();
        spread.FillAsymGaussNormalized(-4 * hi, 4 * lo, 0, hi, lo, false);
        dump(spread, "Psigma", " ");

        if (!asBefore) {
            Convolve(here.positionIn, {&objectX, &objectA, &objectXi, &objectAi, &spread, &byMomentum}, SplineMethod);
            dump(here.positionIn, "RESULT mm", "conv");
        }
        distribution* terms[6] = {&objectX, &objectA, &objectXi, &objectAi, &spread, &byMomentum};
        const double fraction = slits ? here.positionIn.IntegralFraction(here.slits.GetLeft(), here.slits.GetRight()) : 1;
        here.spaceFactor = std::clamp(fraction, 0.0, 1.0);
        if (!(fraction > 0)) return;
        if (fraction > 1 - 1e-6)
            here.positionOut = here.positionIn;
        else {
            const double width = FillOpening(gate, here.slits, here.positionIn);
            dump(gate, "gate", " ");
            cutObject = gate;
            cutObject.RestrictRange(std::max(gate.GetLowEdge(), here.positionIn.GetLowEdge()),
                                    std::min(gate.GetHighEdge(), here.positionIn.GetHighEdge()));
            for (int i = 0; i <= cutObject.GetLastIndex(); ++i)
                cutObject.ScaleBin(i, std::max(here.positionIn.Value(cutObject.GetBinX(i), FourPointMethod), 0.0));
            cutObject.NormalizeToMax();
            here.positionOut = cutObject;
            dump(here.positionOut, "cutted mm", "RES");

            // Each term keeps the ions that pass together with all others.
            gate.ScaleAxis(-1, false);
            const double scales[5] = {cx, ca, ci, cj, 1};
            distribution* const sources[5] = {&same.currS, &same.currA, &crossed.currS, &crossed.currA, nullptr};
            const char* const tags[5] = {"X", "A", "Xi", "Ai", "dPX"};
            distribution* cut[5];
            bool angleCut = false;
            for (int k = 0; k < 5; ++k) {
                cut[k] = &scratch.New();
                const bool done = CutWithGate(width, terms, gate, sources[k], *cut[k], k, scales[k], block, tags[k], plane);
                slitCut |= done;
                if (k == 1) angleCut = done;
                if (k == 4 && done && (lo + hi) / 2 > 1e-4) {
                    const double ratio = cut[k]->ComputeMoments() / ((lo + hi) / 2);
                    if (ratio < 0.99) ScaleTargetSetComponents(block, ratio);
                }
            }
            for (int k = 0; k < 5; ++k) terms[k] = cut[k];

            // The momenta that pass.
            Convolve(sum, {terms[0], terms[1], terms[2], terms[3], terms[4], &gate}, SplineMethod);
            sum.ScaleAxis(-1, false);
            dump(sum, "gate_conv", "P");
            dump(byMomentum, "input", "P");
            double low, high;
            distribution& flat = scratch.Copy(sum);
            FlattenTopAroundMax(flat, width, low, high);
            dump(flat, "gate_conv_rect", "P");
            if (byMomentum.GetLowEdge() < low || byMomentum.GetHighEdge() > high) {
                CutSetByGate(sum, position);
                slitCut = true;
                dump(set[e4I], "thisP-align", "P");
            }
            if (angleCut && wide && o.FisMomCutForAngDist != 0) {
                distribution& accepted = scratch.Copy(same.currA);
                accepted.NormalizeToMax();
                if (!(kinematics.Evaluate(plane, accepted) > 0)) return;
            }
        }
        Convolve(sum, {terms[0], terms[1], terms[2], terms[3]}, SplineMethod);
        here.positionWidth_mm = sum.ComputeMoments();
    }
}

// One of the terms that add up to the position keeps what passes the slit together with the others. The cut goes back to
// the distribution at the target from which the term comes, by its scale. True when it cut something.
bool Walk::CutWithGate(double width, distribution* const (&components)[6], const distribution& gate, distribution* target,
                       distribution& out, int k, double scale, BLOCK& block, const char* tag, int plane)
{
    const distribution& source = *components[k];
    out = source;
    if (scale == 0) return false;
    Scratch::Frame frame(scratch);
    distribution* terms[6];
    std::ranges::copy(components, terms);
    terms[k] = &scratch.Copy(gate);
    distribution& passes = scratch.New();    // the values of the term that pass
    const auto dump = [&](const distribution& shape, const char* label) {
        DumpBlockDistribution(shape, label, block, tag, plane);
    };
    dump(gate, "CUT gateI");
    dump(source, "CUT input");
    passes.ConvolveList(6, terms, SplineMethod, false, 0);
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
    out = passes;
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
    const int points = static_cast<int>(std::min(width / std::max(std::abs(shape.GetBinWidth()), 1e-30), last + 1.0));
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

// How the ions are spread in a quantity by their momentum alone. Their number stays, however the quantity depends on the
// momentum.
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
    for (int i = 0; i < n; ++i) {
        const double ions = (intensity.GetValueAt(i) + intensity.GetValueAt(i + 1)) *
                            std::abs(intensity.GetXAt(i + 1) - intensity.GetXAt(i));
        if (!(ions > 0)) continue;
        double a = (quantity.GetValueAt(i) - start) / step + 0.5, b = (quantity.GetValueAt(i + 1) - start) / step + 0.5;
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
        for (const double x : {std::clamp(x1, low, high), std::clamp(x2, low, high)})
            UpdateMinMax(InterpolateLinear(x1, p1, x2, p2, x), first, last);
    }
    if (!(last > first)) {
        set[e4I].Clear();
        return;
    }
    MoveSet(first, last);
    for (int i = 0; i <= n; ++i)
        set[e4I].ScaleBin(i, std::clamp(passes.Value(set[component].GetValueAt(i)) / top, 0.0, 1.0));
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
