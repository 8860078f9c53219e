#pragma once

#include <string>

// Published numerical methods on plain arrays. Routines say whether they count from 1 (arrays of n + 1 elements,
// element 0 unused) or from 0; the two are never mixed within one routine.

// LU decomposition of an n x n matrix in place. indx receives the row permutation, d its sign. Singular matrices pass
// with pivots of 1e-20.
void LuDecompose(double** a, int n, int* indx, double* d);    // from 1
void ludcmp(double** a, int n, int* indx, double* d);         // from 0, reports a row of zeros
// Solves a x = b with a decomposed matrix; b becomes x.
void LuBackSubstitute(double* const* a, int n, const int* indx, double* b);     // from 1
void LuBackSubstitute2(double* const* a, int n, const int* indx, double* b);    // from 0

// Weights of the Savitzky-Golay filter for the points -nl to nr, in this order from index 0: the derivative ld of the
// polynomial of order m fitted to the window. c has np elements; nothing happens when the window does not fit.
void SavitzkyGolayCoefficients(double* c, int np, int nl, int nr, int ld, int m);

// Polynomial of degree n - 1 through n points; coefficient i belongs to x^i.
void PolynomialCoefficients(const double* x, const double* y, int n, double* cof);

int PowIntInt(int base, int exponent);       // 0 for a negative exponent
double PowInt(double base, int exponent);    // 0 for a negative exponent

// Modified Bessel functions (Abramowitz and Stegun 9.8.1 to 9.8.8).
double BesselI0(double x);
double BesselI1(double x);
double BesselK0(double x);
double BesselK1(double x);

// Reports a numerical failure on the standard error stream, raises the error flag and returns.
void NrError(const std::string& message);

// Set by NrError; whoever wants to know clears it before the calculation.
bool& NumericalError();

// Arrays for the routines above. From 1: use the indices low to high.
double* NewDoubleArray(int low, int high);
int* NewIntArray(int low, int high);
double** NewDoubleMatrix(int rowLow, int rowHigh, int columnLow, int columnHigh);
void DeleteDoubleArray(double* array);
void DeleteIntArray(int* array);
void DeleteDoubleMatrix(double** matrix, int rowLow, int rowHigh);
// From 0.
double* NewDoubleVector0(int n);
int* NewIntVector0(int n);
double** NewDoubleMatrix0(int rows, int columns);
void DeleteDoubleVector0(double* vector);
void DeleteIntVector0(int* vector);
void DeleteDoubleMatrix0(double** matrix, int rows);
