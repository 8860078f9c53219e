#pragma once

// Fast Fourier transform on split arrays, for the convolution of distributions.

// Sum over j of x[j] exp(+2 pi i jk / n) for a power of two n >= 2. The arrays re and im are overwritten; spare holds 2 n
// doubles. The result stands where the returned pointers say.
struct SplitComplex {
    double* re;
    double* im;
};

// Which 2 pi the factors are made of.
enum class Circle {
    Exact,
    Rounded    // 6.283185307: leaves a floor of some 1e-11 of the maximum under the result
};

SplitComplex FourierSum(SplitComplex x, SplitComplex spare, int n, Circle circle);
