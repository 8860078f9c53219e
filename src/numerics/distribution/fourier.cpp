#include "numerics/distribution/fourier.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

namespace {

// Two numbers that the processor handles in one instruction.
typedef double Pair __attribute__((vector_size(16)));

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

    explicit Factors(int n) : re(n), im(n)
    {
        for (int first = 1; first < n; first *= 2) {
            for (int b = 0; b < first; b++) {
                const double angle = std::numbers::pi * b / first;
                re[first + b] = std::cos(angle);
                im[first + b] = std::sin(angle);
            }
        }
    }
};

constexpr int UsualLength = 4096;

// The data are n / blocks rows of blocks columns. A stage joins the rows j and j + n / (2 blocks) and doubles the columns;
// the functions below take two stages at once, which changes no sum but halves the way through memory.

// Row r of the four that meet: at r times quarter rows from the first.
struct Rows {
    Pair r0, i0, r1, i1, r2, i2, r3, i3;

    Rows(SplitComplex x, int at, int row)
        : r0(Load(x.re + at)), i0(Load(x.im + at)), r1(Load(x.re + at + row)), i1(Load(x.im + at + row)),
          r2(Load(x.re + at + 2 * row)), i2(Load(x.im + at + 2 * row)), r3(Load(x.re + at + 3 * row)),
          i3(Load(x.im + at + 3 * row))
    {
    }
};

// From one column to four. The first factors are 1; two neighbouring rows are computed together.
void FirstStages(SplitComplex x, SplitComplex y, int n, const Factors& f)
{
    const Pair wr = {f.re[3], f.re[3]}, wi = {f.im[3], f.im[3]};
    const auto low = [](Pair a, Pair b) { return Pair{a[0], b[0]}; };
    const auto high = [](Pair a, Pair b) { return Pair{a[1], b[1]}; };
    const auto store = [&](double* out, Pair a, Pair b, Pair c, Pair d) {
        Store(out, low(a, b));
        Store(out + 2, low(c, d));
        Store(out + 4, high(a, b));
        Store(out + 6, high(c, d));
    };
    for (int j = 0; j < n / 4; j += 2) {
        const Rows v(x, j, n / 4);
        const Pair a0r = v.r0 + v.r2, a0i = v.i0 + v.i2, a2r = v.r0 - v.r2, a2i = v.i0 - v.i2;
        const Pair a1r = v.r1 + v.r3, a1i = v.i1 + v.i3, a3r = v.r1 - v.r3, a3i = v.i1 - v.i3;
        const Pair sr = wr * a3r - wi * a3i, si = wr * a3i + wi * a3r;
        store(y.re + 4 * j, a0r + a1r, a2r + sr, a0r - a1r, a2r - sr);
        store(y.im + 4 * j, a0i + a1i, a2i + si, a0i - a1i, a2i - si);
    }
}

void TwoStages(SplitComplex x, SplitComplex y, int quarter, int blocks, const Factors& f)
{
    for (int b = 0; b < blocks; b += 2) {
        const Pair w1r = Load(&f.re[blocks + b]), w1i = Load(&f.im[blocks + b]);
        const Pair w2r = Load(&f.re[2 * blocks + b]), w2i = Load(&f.im[2 * blocks + b]);
        const Pair w3r = Load(&f.re[3 * blocks + b]), w3i = Load(&f.im[3 * blocks + b]);
        for (int j = 0; j < quarter; j++) {
            const Rows v(x, j * blocks + b, quarter * blocks);
            const Pair t2r = w1r * v.r2 - w1i * v.i2, t2i = w1r * v.i2 + w1i * v.r2;
            const Pair t3r = w1r * v.r3 - w1i * v.i3, t3i = w1r * v.i3 + w1i * v.r3;
            const Pair a0r = v.r0 + t2r, a0i = v.i0 + t2i, a2r = v.r0 - t2r, a2i = v.i0 - t2i;
            const Pair a1r = v.r1 + t3r, a1i = v.i1 + t3i, a3r = v.r1 - t3r, a3i = v.i1 - t3i;
            const Pair s1r = w2r * a1r - w2i * a1i, s1i = w2r * a1i + w2i * a1r;
            const Pair s3r = w3r * a3r - w3i * a3i, s3i = w3r * a3i + w3i * a3r;
            double *const yr = y.re + 4 * j * blocks + b, *const yi = y.im + 4 * j * blocks + b;
            Store(yr, a0r + s1r);
            Store(yi, a0i + s1i);
            Store(yr + blocks, a2r + s3r);
            Store(yi + blocks, a2i + s3i);
            Store(yr + 2 * blocks, a0r - s1r);
            Store(yi + 2 * blocks, a0i - s1i);
            Store(yr + 3 * blocks, a2r - s3r);
            Store(yi + 3 * blocks, a2i - s3i);
        }
    }
}

// The one stage that is left over where their number is odd.
void LastStage(SplitComplex x, SplitComplex y, int n, const Factors& f)
{
    const int half = n / 2;
    for (int b = 0; b < half; b += 2) {
        const Pair wr = Load(&f.re[half + b]), wi = Load(&f.im[half + b]);
        const Pair ur = Load(x.re + b), ui = Load(x.im + b), vr = Load(x.re + half + b), vi = Load(x.im + half + b);
        const Pair tr = wr * vr - wi * vi, ti = wr * vi + wi * vr;
        Store(y.re + b, ur + tr);
        Store(y.im + b, ui + ti);
        Store(y.re + half + b, ur - tr);
        Store(y.im + half + b, ui - ti);
    }
}

SplitComplex Transform(SplitComplex x, SplitComplex y, int n, const Factors& f)
{
    FirstStages(x, y, n, f);
    for (int blocks = 4; blocks < n; blocks *= 4) {
        std::swap(x, y);
        if (2 * blocks == n) {
            LastStage(x, y, n, f);
        } else {
            TwoStages(x, y, n / blocks / 4, blocks, f);
        }
    }
    return y;
}

}    // namespace

SplitComplex FourierSum(SplitComplex x, SplitComplex spare, int n)
{
    static const Factors usual(UsualLength);
    return n > UsualLength ? Transform(x, spare, n, Factors(n)) : Transform(x, spare, n, usual);
}

void InvertSpectrum(SplitComplex spectrum, SplitComplex spare, int n, int factorCount, double* values)
{
    for (int k = 1; k < n / 2; k++) {
        spectrum.re[n - k] = spectrum.re[k];
        spectrum.im[n - k] = -spectrum.im[k];
    }
    const SplitComplex result = FourierSum(spectrum, spare, n);
    const int shift = factorCount % 2 == 0 ? n / 2 : 0;
    const double scale = 1.0 / n;
    for (int i = 0; i < n - shift; i++) values[i] = result.re[i + shift] * scale;
    for (int i = 0; i < shift; i++) values[n - shift + i] = result.re[i] * scale;
    values[n] = 0;
}

GridConvolution::GridConvolution(int points, double* memory)
    : n(points), z{memory, memory + n + 1}, spare{z.im + n + 1, z.im + 2 * (n + 1)},
      product{spare.im + n + 1, spare.im + 2 * (n + 1)}
{
}

// Two real functions are transformed together, as the real and the imaginary part of one.
double* GridConvolution::Next()
{
    if (count > 0 && count % 2 == 0) MultiplySpectra();
    return count++ % 2 == 0 ? z.re : z.im;
}

void GridConvolution::MultiplySpectra()
{
    const bool both = count % 2 == 0, first = count <= 2;
    if (!both) std::fill_n(z.im, n, 0.0);
    const SplitComplex sum = FourierSum(z, spare, n);
    for (int k = 0; k <= n / 2; k++) {
        const int m = (n - k) & (n - 1);
        // the sum has the other sign in its exponent
        double re = (sum.re[k] + sum.re[m]) / 2, im = (sum.im[m] - sum.im[k]) / 2;
        const auto multiply = [&](double otherRe, double otherIm) {
            const double real = re * otherRe - im * otherIm;
            im = re * otherIm + im * otherRe;
            re = real;
        };
        if (both) multiply((sum.im[k] + sum.im[m]) / 2, (sum.re[k] - sum.re[m]) / 2);
        if (!first) multiply(product.re[k], product.im[k]);
        product.re[k] = re;
        product.im[k] = im;
    }
}

void GridConvolution::Finish(double* values)
{
    MultiplySpectra();
    InvertSpectrum(product, spare, n, count, values);
}
