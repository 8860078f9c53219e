#pragma once

// How the ions of one momentum group are spread around its centre. Positions, angles and what is left of the momenta are
// sums of independent terms: the spot and the angles at the target, scattering and straggling in layers, and what slits have
// left of all these. Each term moves an ion along a ray, which the line carries on.

#include "numerics/distribution/distribution.h"

#include <array>
#include <cmath>
#include <deque>

class Spread {
public:
    enum Coordinate { X, A, Y, B, P, CoordinateCount };    // mm, mrad and MeV/c
    using Ray = std::array<double, CoordinateCount>;
    using Covariance = std::array<Ray, CoordinateCount>;
    struct Term {
        distribution shape{0, 1, -1};    // around 0
        Ray ray{};                       // at the present block, per unit of the shape
    };
    static Ray Along(int coordinate);    // one unit of it, and nothing else

    void Clear();
    Term& Add(const Ray& ray);    // with any shape
    // What is normal, or but a small part of a sum, needs no shape of its own.
    void AddNormal(const Ray& ofOneSigma);
    void MakeNormal(Term& term);    // nothing is left of the term itself
    Covariance normal{};

    size_t GetCount() const { return count; }
    Term& operator[](size_t k) { return terms[k]; }    // the first four: x, a, y and b at the target
    auto begin() { return terms.begin(); }
    auto end() { return terms.begin() + count; }

    Covariance GetCovariance();    // of all terms
    template <class Linear>
    void Map(Linear map)    // from ray to ray
    {
        for (Term& term : *this) term.ray = map(term.ray);
        for (int side = 0; side < 2; ++side) {
            for (Ray& row : normal) row = map(row);
            for (int i = 0; i < CoordinateCount; ++i)
                for (int k = 0; k < i; ++k) std::swap(normal[i][k], normal[k][i]);
        }
    }

private:
    std::deque<Term> terms;    // used again by the next walk
    size_t count = 0;
};
