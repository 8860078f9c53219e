#pragma once

// Levenberg-Marquardt least squares: finds the p (m values) for which func(p) comes closest to the measurements x
// (n values, null: zeros), with func written into hx. The bounded forms keep every p within lb..ub (null: unbounded).

using LevmarFunction = void (*)(double* p, double* hx, int m, int n, void* adata);
using LevmarJacobian = void (*)(double* p, double* j, int m, int n, void* adata);    // n rows of m derivatives

// opts (null: defaults): scale of the first damping mu; stop thresholds for the gradient ||J^T e||_inf, for the step
// ||Dp||_2 and for ||e||_2; step of the numerical derivatives, central differences when it is negative.
// info (may be null): ||e||_2 squared at the start; at the end ||e||_2 squared, ||J^T e||_inf, ||Dp||_2 squared,
// mu / max diagonal of J^T J; iterations; reason to stop (1 small gradient, 2 small step, 3 itmax, 4 singular matrix,
// 5 no further reduction, 6 small error, 7 values that are no numbers); calls of func and jacf; linear systems solved.
// covar (may be null) receives the m x m covariance; work is not needed. dscl (may be null) holds a typical size for
// every p, which evens out parameters of very different scale. Returns the iterations, -1 on failure.
int dlevmar_der(LevmarFunction func, LevmarJacobian jacf, double* p, double* x, int m, int n, int itmax, double* opts,
                double* info, double* work, double* covar, void* adata);
int dlevmar_dif(LevmarFunction func, double* p, double* x, int m, int n, int itmax, double* opts, double* info,
                double* work, double* covar, void* adata);
int dlevmar_bc_der(LevmarFunction func, LevmarJacobian jacf, double* p, double* x, int m, int n, double* lb, double* ub,
                   double* dscl, int itmax, double* opts, double* info, double* work, double* covar, void* adata);
int dlevmar_bc_dif(LevmarFunction func, double* p, double* x, int m, int n, double* lb, double* ub, double* dscl,
                   int itmax, double* opts, double* info, double* work, double* covar, void* adata);

// Compares jacf with func at p: err[i] near 1 says that the gradient of value i is right, near 0 that it is wrong.
void dlevmar_chkjac(LevmarFunction func, LevmarJacobian jacf, double* p, int m, int n, void* adata, double* err);
