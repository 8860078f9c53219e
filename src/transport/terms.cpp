#include "transport/terms.h"

#include "beamline/blocks/block_optic.h"
#include "transport/convolve.h"
#include "transport/walk.h"

#include <cmath>

void Terms::Sum(distribution& result, int method, bool log, size_t without, std::initializer_list<distribution*> more)
{
    list.assign(more);
    for (size_t k = 0; k < terms.size(); ++k)
        if (k != without) list.push_back(terms[k].shape);
    result.ConvolveList(static_cast<int>(list.size()), list.data(), method, log, 0);
}

Scattering::Kick& Scattering::Add(int coordinate)
{
    if (count == kicks.size()) kicks.emplace_back();
    Kick& kick = kicks[count++];
    kick.ray = {};
    kick.ray[coordinate] = 1;
    return kick;
}

void Scattering::Carry(const MATRIX& block)
{
    for (Kick& kick : *this) {
        std::array<double, 4> behind{};
        for (int i = 0; i < 4; ++i)
            for (int j = 0; j < 4; ++j) behind[i] += block(i, j) * kick.ray[j];
        kick.ray = behind;
    }
}

bool Scattering::IsAlong(const std::array<double, 4>& ray, int coordinate)
{
    const double along = std::abs(ray[coordinate]);
    for (int i = 0; i < 4; ++i)
        if (i != coordinate && std::abs(ray[i]) > 1e-3 * along) return false;
    return along > 0.01;
}

// The terms of a coordinate (x, a, y, b) behind this optical block, or before all of them, but for those of the
// momentum.
void Walk::CollectTerms(const BLOCK_Optic* optic, int coordinate)
{
    terms.Clear();
    const auto add = [&](distribution& source, double scale, const char* tag) {
        if (IsRounding(scale)) scale = 0;
        if (scale == 0 && terms.GetCount() > Terms::OwnAngle) return;
        distribution& shape = scratch.Copy(source);
        shape.ScaleAxis(scale, false);
        terms.Add({&shape, &source, scale, tag});
    };
    const auto from = [&](int initial) {
        return optic ? optic->cumulative(coordinate, initial) : coordinate == initial;
    };
    const int plane = coordinate / 2, other = 1 - plane;
    add(Initial(plane).currS, from(2 * plane), "X");
    add(Initial(plane).currA, from(2 * plane + 1), "A");
    add(Initial(other).currS, from(2 * other), "Xi");
    add(Initial(other).currA, from(2 * other + 1), "Ai");
    for (Scattering::Kick& kick : scattering) add(kick.spread, kick.ray[coordinate], "scattering");
}

// A layer at this block spreads a coordinate. At an image of the target or of an earlier layer that is the same as a
// wider spread there, which saves a term. Returns the magnification from the target when it went there, else 0.
double Walk::Scatter(const BLOCK& block, int coordinate, const distribution& spread)
{
    Scratch::Frame frame(scratch);
    const auto widen = [&](distribution& earlier, double magnification) {
        distribution& there = scratch.Copy(spread);
        there.ScaleAxis(1 / std::abs(magnification), false);
        const bool isAngle = coordinate % 2 == 1;
        Convolve(earlier, {&scratch.Copy(earlier), &there}, isAngle ? LinearMethod : SplineMethod, isAngle);
    };
    const BLOCK_Optic* const optic = FindOpticalUpstream(block.GetPrevEnabled());
    std::array<double, 4> fromTarget;
    for (int i = 0; i < 4; ++i) fromTarget[i] = optic ? optic->cumulative(i, coordinate) : i == coordinate;
    if (Scattering::IsAlong(fromTarget, coordinate)) {
        BLOCK_Cible_Component& initial = Initial(coordinate / 2);
        widen(coordinate % 2 ? initial.currA : initial.currS, fromTarget[coordinate]);
        return fromTarget[coordinate];
    }
    for (Scattering::Kick& kick : scattering)
        if (Scattering::IsAlong(kick.ray, coordinate)) {
            widen(kick.spread, kick.ray[coordinate]);
            return 0;
        }
    scattering.Add(coordinate).spread = spread;
    return 0;
}
