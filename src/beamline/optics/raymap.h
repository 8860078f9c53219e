#pragma once

#include "beamline/optics/matrix.h"

#include <array>
#include <cstring>
#include <vector>

class BLOCK_Optic;

// The map of one block laid out for many rays: made once, then a ray costs some multiplications. Rays are x, a, y, b, l, d
// in the working units; in and out may be the same array.
class RayMap {
public:
    // Up to the order given, 1 for the matrix alone; terms that the block does not use are left out.
    RayMap(const BLOCK_Optic& block, int maxOrder);

    void Transport(const double in[6], double out[6]) const
    {
        // in pairs, so that no sum has to wait for the one before
        Column sum = first[0] * in[0] + first[1] * in[1] + (first[2] * in[2] + first[3] * in[3]) +
                     (first[4] * in[4] + first[5] * in[5]);
        for (const Product& p : second) sum = sum + p.column * (in[p.j] * in[p.k]);
        if (!higher.empty()) AddHigher(in, sum);
        std::memcpy(out, &sum, sizeof(double) * 6);
    }

private:
    // One number for every output coordinate; calculated two at a time.
    struct Column {
        typedef double Pair __attribute__((vector_size(16)));
        Pair xa{}, yb{}, ld{};
        Column operator*(double f) const { return {xa * f, yb * f, ld * f}; }
        Column operator+(const Column& c) const { return {xa + c.xa, yb + c.yb, ld + c.ld}; }
    };
    struct Product {
        int j, k;
        Column column;
    };
    std::array<Column, 6> first;
    std::vector<Product> second;
    std::vector<HighOrderElement> higher;

    static Column MakeColumn(const std::array<double, 6>& values);
    void AddHigher(const double in[6], Column& sum) const;
};
