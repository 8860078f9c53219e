/*
 * Computes a Fourier sum in stages that read one pair of arrays and write the other, already in
 * the order the next stage needs, so no reordering by reversed bits is required. FourierSum
 * chooses a table of factors and Transform takes two stages per pass as long as it can, swapping
 * the arrays after each pass. The number of passes thus decides which of the two pairs holds the
 * result.
 */
#include "numerics/fourier.h"

#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

namespace {

// Two numbers that the processor handles in one instruction.
typedef double Pair __attribute__((vector_size(16)));

// Copying through memcpy lets p stand at the place of any double, without the 16-byte alignment of
// a Pair.
Pair Load(const double* p)
{
    Pair v;
    __builtin_memcpy(&v, p, sizeof v);
    return v;
}
void Store(double* p, Pair v) { __builtin_memcpy(p, &v, sizeof v); }

// Factors exp(2 pi i b / 2^(s+1)) of stage s at the places 2^s + b, with b from 0 to 2^s - 1. They are the same for every
// length of transform.
struct Factors {
    std::vector<double> re, im;

    Factors(int n, double twoPi) : re(n), im(n)
    {
        // For first = 2 the places 2 and 3 receive the angles 0 and a quarter turn; place 0 stays
        // unused. A stage finds its factors at the same places in a longer table, so one table
        // serves shorter transforms too.
        for (int first = 1; first < n; first *= 2) {
            for (int b = 0; b < first; b++) {
                const double angle = twoPi * b / (2 * first);
                re[first + b] = std::cos(angle);
                im[first + b] = std::sin(angle);
            }
        }
    }
};

constexpr int UsualLength = 4096;

// One stage of the transform. The data are n / blocks rows of blocks columns; the rows j and j + half meet.
template <class T, class LoadT, class StoreT>
inline void Radix2(SplitComplex x, SplitComplex y, int half, int blocks, const Factors& f, int width, LoadT load,
                   StoreT store)
{
    for (int j = 0; j < half; j++) {
        const double *ar = x.re + j * blocks, *ai = x.im + j * blocks;
        const double *br = ar + half * blocks, *bi = ai + half * blocks;
        double *yr = y.re + 2 * j * blocks, *yi = y.im + 2 * j * blocks;
        for (int b = 0; b < blocks; b += width) {
            const T wr = load(&f.re[blocks + b]), wi = load(&f.im[blocks + b]);
            const T ur = load(ar + b), ui = load(ai + b), vr = load(br + b), vi = load(bi + b);
            const T tr = wr * vr - wi * vi, ti = wr * vi + wi * vr;
            store(yr + b, ur + tr);
            store(yi + b, ui + ti);
            store(yr + blocks + b, ur - tr);
            store(yi + blocks + b, ui - ti);
        }
    }
}

// Two stages at once: the same sums in the same order, with half the way through memory.
template <class T, class LoadT, class StoreT>
inline void Radix4(SplitComplex x, SplitComplex y, int quarter, int blocks, const Factors& f, int width, LoadT load,
                   StoreT store)
{
    const int row = quarter * blocks;
    // The columns form the outer loop so that the three factors are loaded once for all j.
    for (int b = 0; b < blocks; b += width) {
        const T w1r = load(&f.re[blocks + b]), w1i = load(&f.im[blocks + b]);
        // The second stage has rows of 2 * blocks columns: w2 belongs to column b and w3 to column
        // b + blocks.
        const T w2r = load(&f.re[2 * blocks + b]), w2i = load(&f.im[2 * blocks + b]);
        const T w3r = load(&f.re[3 * blocks + b]), w3i = load(&f.im[3 * blocks + b]);
        for (int j = 0; j < quarter; j++) {
            const double *xr = x.re + j * blocks + b, *xi = x.im + j * blocks + b;
            double *yr = y.re + 4 * j * blocks + b, *yi = y.im + 4 * j * blocks + b;
            const T x0r = load(xr), x0i = load(xi), x1r = load(xr + row), x1i = load(xi + row);
            const T x2r = load(xr + 2 * row), x2i = load(xi + 2 * row), x3r = load(xr + 3 * row),
                    x3i = load(xi + 3 * row);
            // The first stage pairs rows half the data apart, so x0 meets x2 and x1 meets x3.
            const T t2r = w1r * x2r - w1i * x2i, t2i = w1r * x2i + w1i * x2r;
            const T t3r = w1r * x3r - w1i * x3i, t3i = w1r * x3i + w1i * x3r;
            const T a0r = x0r + t2r, a0i = x0i + t2i, a2r = x0r - t2r, a2i = x0i - t2i;
            const T a1r = x1r + t3r, a1i = x1i + t3i, a3r = x1r - t3r, a3i = x1i - t3i;
            const T s1r = w2r * a1r - w2i * a1i, s1i = w2r * a1i + w2i * a1r;
            const T s3r = w3r * a3r - w3i * a3i, s3i = w3r * a3i + w3i * a3r;
            store(yr, a0r + s1r);
            store(yi, a0i + s1i);
            // The sums of a2 and a3 come second because they are the right half of the longer row
            // that the first stage would have written.
            store(yr + blocks, a2r + s3r);
            store(yi + blocks, a2i + s3i);
            store(yr + 2 * blocks, a0r - s1r);
            store(yi + 2 * blocks, a0i - s1i);
            store(yr + 3 * blocks, a2r - s3r);
            store(yi + 3 * blocks, a2i - s3i);
        }
    }
}

SplitComplex Transform(SplitComplex x, SplitComplex y, int n, const Factors& f)
{
    const auto loadOne = [](const double* p) { return *p; };
    const auto storeOne = [](double* p, double v) { *p = v; };
    for (int blocks = 1; blocks < n;) {
        const int rows = n / blocks;
        // Two rows are left over when n is an odd power of two: n = 8 takes one double stage and
        // then this single one, n = 16 two double stages.
        if (rows == 2) {
            blocks == 1 ? Radix2<double>(x, y, 1, blocks, f, 1, loadOne, storeOne)
                        : Radix2<Pair>(x, y, 1, blocks, f, 2, Load, Store);
            blocks *= 2;
        } else {
            // With one column per row a Pair would reach into the next row, so the first pass
            // works on single numbers.
            blocks == 1 ? Radix4<double>(x, y, rows / 4, blocks, f, 1, loadOne, storeOne)
                        : Radix4<Pair>(x, y, rows / 4, blocks, f, 2, Load, Store);
            blocks *= 4;
        }
        // From here x names the arrays just written, for the next pass or for the return.
        std::swap(x, y);
    }
    return x;
}

}    // namespace

SplitComplex FourierSum(SplitComplex x, SplitComplex spare, int n, Circle circle)
{
    constexpr double Rounded = 6.283185307, Exact = 2 * std::numbers::pi;
    // Built on the first call and kept for the later ones.
    static const Factors exact(UsualLength, Exact), rounded(UsualLength, Rounded);
    // The temporary table lives until Transform returns; its sines and cosines are computed anew
    // on each such call.
    if (n > UsualLength) return Transform(x, spare, n, Factors(n, circle == Circle::Exact ? Exact : Rounded));
    return Transform(x, spare, n, circle == Circle::Exact ? exact : rounded);
}
