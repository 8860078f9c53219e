/*
 * Solves dense linear systems by LU decomposition and computes filter weights, polynomial
 * coefficients, integer powers and Bessel functions on plain arrays. Decompose leaves factors and
 * a row permutation, which Substitute then needs unchanged; both take the lowest index as a
 * template argument, so that the routines counting from 0 and from 1 share one body. The filter
 * weights run through the same two steps. A reported failure does not stop a calculation: it sets
 * a flag shared by the whole program.
 */
#include "numerics/fit/linearalgebra.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

namespace {

// Crout's method with scaled partial pivoting. First is the lowest index of the arrays, 0 or 1. Returns false when a row
// was all zeros.
template <int First>
bool Decompose(double** a, int n, int* indx, double* d)
{
    const int end = First + n;
    bool regular = true;
    std::vector<double> scale(end);
    *d = 1;
    for (int i = First; i < end; i++) {
        double largest = 0;
        for (int j = First; j < end; j++) largest = std::max(largest, std::abs(a[i][j]));
        if (largest == 0) regular = false;
        // A row of zeros gets the scale 1 to avoid a division by zero; the work goes on and the
        // caller judges by the return value.
        scale[i] = largest == 0 ? 1 : 1 / largest;
    }
    // Column by column: above the diagonal the upper factor appears, below it the lower one, whose
    // diagonal of ones is not stored. The sums need the columns to the left in their final form.
    for (int j = First; j < end; j++) {
        for (int i = First; i < j; i++) {
            double sum = a[i][j];
            for (int k = First; k < i; k++) sum -= a[i][k] * a[k][j];
            a[i][j] = sum;
        }
        double largest = 0;
        int pivot = j;
        for (int i = j; i < end; i++) {
            double sum = a[i][j];
            for (int k = First; k < j; k++) sum -= a[i][k] * a[k][j];
            a[i][j] = sum;
            // Compares candidates relative to the largest element of their row. With the rows (1,
            // 1000) and (1, 1) the scales are 0.001 and 1, so the second row becomes the pivot
            // although both candidates are 1.
            if (scale[i] * std::abs(sum) >= largest) {
                largest = scale[i] * std::abs(sum);
                pivot = i;
            }
        }
        if (pivot != j) {
            // The finished part of the lower factor moves along with its row; otherwise it would
            // no longer match the permutation in indx.
            for (int k = First; k < end; k++) std::swap(a[pivot][k], a[j][k]);
            *d = -*d;
            // The scale of row j is not read again, so a copy in one direction is enough.
            scale[pivot] = scale[j];
        }
        indx[j] = pivot;
        if (a[j][j] == 0) a[j][j] = 1e-20;
        for (int i = j + 1; i < end; i++) a[i][j] /= a[j][j];
    }
    return regular;
}

// Solves in place with the output of Decompose for the same First: forward through the lower
// factor, then backward through the upper one.
template <int First>
void Substitute(double* const* a, int n, const int* indx, double* b)
{
    const int end = First + n;
    int firstNonZero = end;
    for (int i = First; i < end; i++) {
        // Applies the row swaps on the way. indx[i] is at least i, so the entry fetched here has
        // not been solved yet, and b[i] takes its place.
        double sum = b[indx[i]];
        b[indx[i]] = b[i];
        for (int j = firstNonZero; j < i; j++) sum -= a[i][j] * b[j];
        // Leading zeros of b contribute nothing, so the inner loop starts at the first non-zero
        // result. This pays for unit vectors.
        if (firstNonZero == end && sum != 0) firstNonZero = i;
        b[i] = sum;
    }
    for (int i = end - 1; i >= First; i--) {
        double sum = b[i];
        for (int j = i + 1; j < end; j++) sum -= a[i][j] * b[j];
        b[i] = sum / a[i][i];
    }
}

template <class T>
T Power(T base, int exponent)
{
    if (exponent < 0) return 0;
    T result = 1;
    for (int i = 0; i < exponent; i++) result *= base;
    return result;
}

// c0 + c1 x + c2 x^2 ...
double Polynomial(double x, std::initializer_list<double> coefficients)
{
    double sum = 0;
    // Horner's scheme from the highest coefficient down: {1, 2, 3} at x = 2 gives 3, then 8, then
    // 17.
    for (const double* c = std::end(coefficients); c != std::begin(coefficients);) sum = sum * x + *--c;
    return sum;
}

}    // namespace

void LuDecompose(double** a, int n, int* indx, double* d) { Decompose<1>(a, n, indx, d); }

void ludcmp(double** a, int n, int* indx, double* d)
{
    // The message comes after the decomposition, so a and indx are filled even then. A singular
    // matrix without a row of zeros raises no error.
    if (!Decompose<0>(a, n, indx, d)) NrError("Singular matrix in routine ludcmp");
}

void LuBackSubstitute(double* const* a, int n, const int* indx, double* b) { Substitute<1>(a, n, indx, b); }
void LuBackSubstitute2(double* const* a, int n, const int* indx, double* b) { Substitute<0>(a, n, indx, b); }

void SavitzkyGolayCoefficients(double* c, int np, int nl, int nr, int ld, int m)
{
    if (nl + nr + 1 > np || nl < 0 || nr < 0 || ld > m || m > nl + nr) return;

    // normal equations of the least-squares polynomial through the window
    const int size = m + 1;
    std::vector<double> elements(size * size), b(size);
    std::vector<double*> a(size);
    for (int i = 0; i < size; i++) a[i] = &elements[i * size];
    // Element (i, j) is the sum of k^(i + j) over the window, so one sum fills a whole
    // antidiagonal. With m = 2, nl = nr = 2 and ipj = 2 the sum is 10 and goes to (0, 2), (1, 1)
    // and (2, 0).
    for (int ipj = 0; ipj <= 2 * m; ipj++) {
        // The centre point k = 0 counts for the power 0 alone.
        double sum = ipj == 0 ? 1 : 0;
        for (int k = 1; k <= nr; k++) sum += PowInt(k, ipj);
        for (int k = 1; k <= nl; k++) sum += PowInt(-k, ipj);
        const int mm = std::min(ipj, 2 * m - ipj);
        for (int imj = -mm; imj <= mm; imj += 2) a[(ipj + imj) / 2][(ipj - imj) / 2] = sum;
    }
    std::vector<int> indx(size);
    double parity;
    Decompose<0>(a.data(), size, indx.data(), &parity);
    // A unit vector as right side yields one row of the symmetric inverse, which belongs to the
    // coefficient of k^ld in the fitted polynomial.
    b[ld] = 1;
    Substitute<0>(a.data(), size, indx.data(), b.data());

    std::fill_n(c, np, 0.0);
    for (int k = -nl; k <= nr; k++) {
        // For m = 2, nl = nr = 2 and ld = 0, b is (17/35, 0, -1/7) and the weights are -3, 12, 17,
        // 12 and -3, over 35.
        double sum = b[0], power = 1;
        for (int mm = 1; mm <= m; mm++) sum += b[mm] * (power *= k);
        c[nl + k] = sum;
    }
}

void PolynomialCoefficients(const double* x, const double* y, int n, double* cof)
{
    if (n < 1) return;
    // s: the polynomial that vanishes at all points
    std::vector<double> s(n);
    std::fill_n(cof, n, 0.0);
    s[n - 1] = -x[0];
    for (int i = 1; i < n; i++) {
        // Multiplies by (x - x[i]). j must ascend, because s[j] needs the old s[j + 1]. The points
        // 1 and 2 end with s = (2, -3), that is x^2 - 3x + 2 with the leading 1 left out.
        for (int j = n - 1 - i; j < n - 1; j++) s[j] -= x[i] * s[j + 1];
        s[n - 1] -= x[i];
    }
    for (int j = 0; j < n; j++) {
        double phi = n;
        // phi becomes the derivative of that polynomial at x[j], the product of the differences to
        // the other points. The x must therefore differ, or the next division is by zero.
        for (int k = n - 1; k >= 1; k--) phi = k * s[k] + x[j] * phi;
        const double ff = y[j] / phi;
        double b = 1;
        for (int k = n - 1; k >= 0; k--) {
            // b runs through the coefficients of the polynomial divided by (x - x[j]), from the
            // highest down.
            cof[k] += b * ff;
            b = s[k] + x[j] * b;
        }
    }
}

// The result has to fit into an int: 2^30 does, 2^31 does not.
int PowIntInt(int base, int exponent) { return Power(base, exponent); }
double PowInt(double base, int exponent) { return Power(base, exponent); }

double BesselI0(double x)
{
    const double ax = std::abs(x);
    if (ax < 3.75) {
        // The factor is 1 / 3.75, so the series runs in the square of x / 3.75.
        const double y = x * 0.26666666666666666;
        return Polynomial(y * y, {1, 3.5156229, 3.0899424, 1.2067492, 0.2659732, 0.0360768, 0.0045813});
    }
    return std::exp(ax) / std::sqrt(ax) *
           Polynomial(3.75 / ax, {0.39894228, 0.01328592, 0.00225319, -0.00157565, 0.00916281, -0.02057706, 0.02635537,
                                  -0.01647633, 0.00392377});
}

double BesselI1(double x)
{
    const double ax = std::abs(x);
    if (ax < 3.75) {
        const double y = x * 0.26666666666666666;
        return x * Polynomial(y * y, {0.5, 0.87890594, 0.51498869, 0.15084934, 0.02658733, 0.00301532, 0.00032411});
    }
    const double value = std::exp(ax) / std::sqrt(ax) *
                         Polynomial(3.75 / ax, {0.39894228, -0.03988024, -0.00362018, 0.00163801, -0.01031555, 0.02282967,
                                                -0.02895312, 0.01787654, -0.00420059});
    // The function is odd. The series above gets its sign from the factor x, but this branch works
    // with the absolute value.
    return x < 0 ? -value : value;
}

double BesselK0(double x)
{
    // x must be positive, for the logarithm here and the square root below. Up to 2 the call of
    // BesselI0 stays within its series for small arguments.
    if (x <= 2) {
        return -std::log(x / 2) * BesselI0(x) + Polynomial(x * x / 4, {-0.57721566, 0.4227842, 0.23069756, 0.0348859,
                                                                       0.00262698, 0.0001075, 0.0000074});
    }
    return std::exp(-x) / std::sqrt(x) * Polynomial(2 / x, {1.25331414, -0.07832358, 0.02189568, -0.01062446, 0.00587872,
                                                            -0.0025154, 0.00053208});
}

double BesselK1(double x)
{
    if (x <= 2) {
        return std::log(x / 2) * BesselI1(x) + Polynomial(x * x / 4, {1, 0.15443144, -0.67278579, -0.18156897, -0.01919402,
                                                                      -0.00110404, -0.00004686}) / x;
    }
    return std::exp(-x) / std::sqrt(x) * Polynomial(2 / x, {1.25331414, 0.23498619, -0.0365562, 0.01504268, -0.00780353,
                                                            0.00325614, -0.00068245});
}

void NrError(const std::string& message)
{
    std::fprintf(stderr, "Numerical Recipes run-time error...\n%s\n", message.c_str());
    NumericalError() = true;
}

bool& NumericalError()
{
    static bool raised = false;
    return raised;
}

// The pointer is not shifted, so low = 1 and high = 5 take 6 elements, of which element 0 stays
// unused. The contents are not initialised.
double* NewDoubleArray(int low, int high) { return new double[low + high]; }
int* NewIntArray(int low, int high) { return new int[low + high]; }

double** NewDoubleMatrix(int rowLow, int rowHigh, int columnLow, int columnHigh)
{
    return NewDoubleMatrix0(rowLow + rowHigh, columnLow + columnHigh);
}

void DeleteDoubleArray(double* array) { delete[] array; }
void DeleteIntArray(int* array) { delete[] array; }
// Needs the same row bounds as at creation, since their sum is the number of rows to free.
void DeleteDoubleMatrix(double** matrix, int rowLow, int rowHigh) { DeleteDoubleMatrix0(matrix, rowLow + rowHigh); }

double* NewDoubleVector0(int n) { return new double[n]; }
int* NewIntVector0(int n) { return new int[n]; }

double** NewDoubleMatrix0(int rows, int columns)
{
    double** matrix = new double*[rows];
    for (int i = 0; i < rows; i++) matrix[i] = new double[columns];
    return matrix;
}

void DeleteDoubleVector0(double* vector) { delete[] vector; }
void DeleteIntVector0(int* vector) { delete[] vector; }

void DeleteDoubleMatrix0(double** matrix, int rows)
{
    if (!matrix) return;
    for (int i = 0; i < rows; i++) delete[] matrix[i];
    delete[] matrix;
}
