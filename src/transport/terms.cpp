/*
 * Treats the position or angle of an ion at a block as a list of scaled distributions and
 * convolves them into their sum. What a layer scatters is a spread along a ray, which has to be
 * carried through the matrices behind it to hold at the present block. Scatter first tries to fold
 * a new spread into one at the target or an earlier layer; CollectTerms later gathers both kinds.
 */
#include "transport/terms.h"

#include "beamline/blocks/block_optic.h"
#include "transport/convolve.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

void Terms::Sum(distribution& result, int method, bool log, size_t without, std::initializer_list<distribution*> more)
{
    list.assign(more);
    // None is the largest size_t and matches no index, so by default every term takes part.
    for (size_t k = 0; k < terms.size(); ++k)
        if (k != without) list.push_back(terms[k].shape);
    result.ConvolveList(static_cast<int>(list.size()), list.data(), method, log, 0);
}

Scattering::Kick& Scattering::Add(const RayCoordinates& ray)
{
    // Clear only resets the count, so this may be an old kick with its old spread, which the
    // caller must replace.
    if (count == kicks.size()) kicks.emplace_back();
    Kick& kick = kicks[count++];
    kick.ray = ray;
    return kick;
}

void CarryRay(const MATRIX& block, RayCoordinates& ray)
{
    // Each row needs the whole old ray, so the result is gathered apart.
    RayCoordinates behind{};
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) behind[i] += block(i, j) * ray[j];
    ray = behind;
}

void Scattering::Carry(const MATRIX& block)
{
    for (Kick& kick : *this) CarryRay(block, kick.ray);
}

int Scattering::GetMainCoordinate(const RayCoordinates& ray)
{
    const auto larger = [](double a, double b) { return std::abs(a) < std::abs(b); };
    return static_cast<int>(std::ranges::max_element(ray, larger) - ray.begin());
}

RayCoordinates Scattering::Along(int coordinate)
{
    RayCoordinates ray{};
    ray[coordinate] = 1;
    return ray;
}

double Scattering::GetMultiple(const RayCoordinates& ray, const RayCoordinates& unit)
{
    const int i = GetMainCoordinate(unit);
    const double multiple = ray[i] / unit[i];
    // For ray (0.5, 2, 0, 0) and unit (0.25, 1, 0, 0) the multiple is 2 and the tolerance 0.002;
    // with 0.503 for 0.5 the answer is 0.
    for (int k = 0; k < 4; ++k)
        if (std::abs(ray[k] - multiple * unit[k]) > 1e-3 * std::abs(ray[i])) return 0;
    // Scatter divides by the multiple, so a tiny one counts as no fit.
    return std::abs(multiple) > 0.01 ? multiple : 0;
}

// The terms of a coordinate (x, a, y, b) behind this optical block, or before all of them, but for those of the
// momentum.
void Walk::CollectTerms(const BLOCK_Optic* optic, int coordinate)
{
    terms.Clear();
    const auto add = [&](distribution& source, double scale, const char* tag) {
        if (IsRounding(scale)) scale = 0;
        // The first two terms stay even at scale 0, because OwnPosition and OwnAngle are fixed
        // indices.
        if (scale == 0 && terms.GetCount() > Terms::OwnAngle) return;
        distribution& shape = scratch.Copy(source);
        shape.ScaleAxis(scale, false);
        terms.Add({&shape, &source, scale, tag});
    };
    const auto from = [&](int initial) {
        // Without optics upstream the matrix is the identity.
        return optic ? optic->cumulative(coordinate, initial) : coordinate == initial;
    };
    const int plane = coordinate / 2, other = 1 - plane;
    add(Initial(plane).currS, from(2 * plane), "X");
    add(Initial(plane).currA, from(2 * plane + 1), "A");
    add(Initial(other).currS, from(2 * other), "Xi");
    add(Initial(other).currA, from(2 * other + 1), "Ai");
    for (Scattering::Kick& kick : scattering) add(kick.spread, kick.ray[coordinate], "scattering");
}

// A layer at this block spreads the ions along a ray. Where the spot or the angles at the target, or an earlier layer,
// already do so, that is the same as a wider spread there, which saves a term. Returns the magnification from the target
// when it went there, else 0.
double Walk::Scatter(const BLOCK& block, const RayCoordinates& ray, const distribution& spread)
{
    Scratch::Frame frame(scratch);
    const int coordinate = Scattering::GetMainCoordinate(ray);
    const auto widen = [&](distribution& earlier, double magnification) {
        distribution& there = scratch.Copy(spread);
        // A spread 3 wide here, at magnification 2, is 1.5 wide there.
        there.ScaleAxis(1 / std::abs(magnification), false);
        const bool isAngle = coordinate % 2 == 1;
        Convolve(earlier, {&scratch.Copy(earlier), &there}, isAngle ? LinearMethod : SplineMethod, isAngle);
    };
    const BLOCK_Optic* const optic = FindOpticalUpstream(block.GetPrevEnabled());
    RayCoordinates fromTarget = Scattering::Along(coordinate);
    if (optic)
        for (int i = 0; i < 4; ++i) fromTarget[i] = optic->cumulative(i, coordinate);
    if (const double magnification = Scattering::GetMultiple(fromTarget, ray)) {
        BLOCK_Cible_Component& initial = Initial(coordinate / 2);
        widen(coordinate % 2 ? initial.currA : initial.currS, magnification);
        return magnification;
    }
    // The first kick that fits takes the spread; 0 is returned as for a new kick, since the target
    // is unchanged.
    for (Scattering::Kick& kick : scattering)
        if (const double multiple = Scattering::GetMultiple(kick.ray, ray)) {
            widen(kick.spread, multiple);
            return 0;
        }
    scattering.Add(ray).spread = spread;
    return 0;
}
