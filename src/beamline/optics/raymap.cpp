/*
 * Lays the map of a block out by input instead of by output: for each coordinate, or product of
 * two, one column with its effect on all six outputs. The constructor does this once, in mm and on
 * copies, so the block keeps its own units. Transport then sums the columns weighted by the ray,
 * and calls AddHigher for the terms of order three and more.
 */
#include "beamline/optics/raymap.h"

#include "beamline/blocks/block_optic.h"

#include <algorithm>

RayMap::Column RayMap::MakeColumn(const std::array<double, 6>& v)
{
    using Pair = Column::Pair;
    // The order of the pairs must stay that of the coordinates, since Transport copies the sum out
    // as six plain doubles.
    return {Pair{v[0], v[1]}, Pair{v[2], v[3]}, Pair{v[4], v[5]}};
}

RayMap::RayMap(const BLOCK_Optic& block, int maxOrder)
{
    OPTICAL_MATRIX matrix = block.matrix;
    matrix.SetUnits(OpticsUnits::Mm);
    for (int j = 0; j < 6; ++j) {
        std::array<double, 6> column;
        for (int i = 0; i < 6; ++i) column[i] = matrix(i, j);
        first[j] = MakeColumn(column);
    }
    if (maxOrder >= 2 && block.HasSecondOrder()) {
        SecondOrderMap map = block.second;
        map.SetUnits(OpticsUnits::Mm);
        for (int j = 0; j < 6; ++j)
            for (int k = 0; k <= j; ++k) {
                // Each product appears once, with j >= k, because the coefficient is already the
                // full one.
                std::array<double, 6> column;
                for (int i = 0; i < 6; ++i) column[i] = map[i](j, k);
                if (std::any_of(column.begin(), column.end(), [](double c) { return c != 0; }))
                    second.push_back({j, k, MakeColumn(column)});
            }
    }
    if (maxOrder >= 3 && block.HasHighOrder())
        for (HighOrderElement term : block.higherOrders) {
            // An order of -1 marks a term whose text was incomplete.
            if (term.order < 0 || term.order > maxOrder) continue;
            term.SetUnits(OpticsUnits::Mm);
            higher.push_back(term);
        }
}

void RayMap::AddHigher(const double in[6], Column& sum) const
{
    std::array<double, 6> terms{};
    for (const HighOrderElement& term : higher) {
        // With coefficient 2, indices 0, 0, 1 and a ray of x = 3, a = 4 this becomes 2 * 3 * 3 * 4
        // = 72.
        double product = term.coefficient;
        for (int i = 0; i < term.order; ++i) product *= in[term.index[i]];
        terms[term.output] += product;
    }
    sum = sum + MakeColumn(terms);
}
