#pragma once

// The position or angle of an ion at a block is a sum of independent terms: its positions and angles at the target,
// what each layer has scattered, and what its momentum adds. A cut in the sum goes back to where each term comes from.

#include <array>
#include <deque>
#include <initializer_list>
#include <vector>

#include "numerics/distribution/distribution.h"

class MATRIX;

class Terms {
public:
    struct Term {
        distribution* shape;     // at the block
        distribution* source;    // where it arose; null for what the momentum adds
        double scale;            // from there to the block
        const char* tag;         // in the debugging file
    };
    static constexpr size_t OwnPosition = 0, OwnAngle = 1;    // at the target, in the same plane: these come first
    static constexpr size_t None = -1;

    void Clear() { terms.clear(); }
    void Add(const Term& term) { terms.push_back(term); }
    size_t GetCount() const { return terms.size(); }
    Term& operator[](size_t k) { return terms[k]; }

    // The distribution of the sum of all terms but one, and of some more.
    void Sum(distribution& result, int method, bool log, size_t without = None,
             std::initializer_list<distribution*> more = {});

private:
    std::vector<Term> terms;
    std::vector<distribution*> list;
};

using RayCoordinates = std::array<double, 4>;    // x, a, y, b
void CarryRay(const MATRIX& block, RayCoordinates& ray);

// What layers have added to positions and angles. It acts from its layer on, so the optics behind carries it along.
class Scattering {
public:
    struct Kick {
        distribution spread{0, 1, -1};
        RayCoordinates ray;    // at the present block, per unit of the spread
    };

    void Clear() { count = 0; }
    Kick& Add(const RayCoordinates& ray);    // at the present block, with any spread
    void Carry(const MATRIX& block);
    auto begin() { return kicks.begin(); }
    auto end() { return kicks.begin() + count; }

    static int GetMainCoordinate(const RayCoordinates& ray);
    static RayCoordinates Along(int coordinate);    // one unit of it, and nothing else
    // How often the second ray fits into the first one, to a millimetre of flight, which can then stand for it; else 0.
    static double GetMultiple(const RayCoordinates& ray, const RayCoordinates& unit);

private:
    std::deque<Kick> kicks;    // used again by the next walk
    size_t count = 0;
};
