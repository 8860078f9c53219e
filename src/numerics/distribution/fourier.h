#pragma once

// Fast Fourier transforms for the convolution of distributions. All lengths are powers of two from 8 on.

struct SplitComplex {
    double* re;
    double* im;
};

// Sum over j of x[j] exp(+2 pi i jk / n). Both arrays are overwritten; the result stands where the answer says.
SplitComplex FourierSum(SplitComplex x, SplitComplex spare, int n);

// n + 1 values from a product of spectra with the sign -1 in the exponent, of which the frequencies 0 to n/2 count. An
// even number of functions that were centred on the grid has its centre at point 0: the halves change places.
void InvertSpectrum(SplitComplex spectrum, SplitComplex spare, int n, int factorCount, double* values);

// Convolution of functions that are sampled on one grid around its middle.
class GridConvolution {
public:
    static int MemorySize(int n) { return 6 * (n + 1); }
    GridConvolution(int n, double* memory);
    double* Next();                  // takes the n + 1 values of the next function
    void Finish(double* values);    // n + 1 values

private:
    int n, count = 0;
    SplitComplex z, spare, product;

    void MultiplySpectra();
};
