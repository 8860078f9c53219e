#include "numerics/fit/levmar.h"

#include <Eigen/Dense>
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <functional>
#include <limits>
#include <vector>

// Levenberg-Marquardt with the damping of H. B. Nielsen, as in K. Madsen, H. B. Nielsen and O. Tingleff, Methods for
// Non-Linear Least Squares Problems (Technical University of Denmark, 2004). Bounds are kept by projection: a parameter
// at its bound rests there as long as the gradient pushes it outwards (D. P. Bertsekas, SIAM J. Control Optim. 20 (1982)
// 221), the others take their step and are cut off at their bounds.

namespace {

using Eigen::MatrixXd;
using Eigen::VectorXd;
using RowMatrix = Eigen::Matrix<double, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor>;

enum Reason { Running, SmallGradient, SmallStep, TooManyIterations, Singular, NoReduction, SmallError, NoNumbers };

struct Problem {
    LevmarFunction func;
    LevmarJacobian jacf;    // null: numerical derivatives
    int m, n;
    const double* x;
    const double *lb, *ub, *scale;
    void* adata;
    double delta;
    int functionCalls = 0, jacobianCalls = 0;

    double Lower(int j) const { return lb ? lb[j] : -DBL_MAX; }
    double Upper(int j) const { return ub ? ub[j] : DBL_MAX; }

    VectorXd Evaluate(VectorXd& p)
    {
        VectorXd hx(n);
        func(p.data(), hx.data(), m, n, adata);
        functionCalls++;
        return hx;
    }
    VectorXd Residual(const VectorXd& hx) const { return x ? VectorXd(Eigen::Map<const VectorXd>(x, n) - hx) : -hx; }

    MatrixXd Jacobian(VectorXd& p, const VectorXd& hx)
    {
        RowMatrix J(n, m);
        jacobianCalls++;
        if (jacf) {
            jacf(p.data(), J.data(), m, n, adata);
            return J;
        }
        for (int j = 0; j < m; j++) {
            const double before = p[j];
            double step = std::abs(delta) * std::max(std::abs(before), 1.0);
            if (before + step > Upper(j)) step = -step;    // func may know nothing beyond the bound
            p[j] = before + step;
            const double width = p[j] - before;
            const VectorXd ahead = Evaluate(p);
            if (delta < 0 && before - step >= Lower(j) && before - step <= Upper(j)) {
                p[j] = before - step;
                J.col(j) = (ahead - Evaluate(p)) / (before + step - p[j]);
            } else {
                J.col(j) = (ahead - hx) / width;
            }
            p[j] = before;
        }
        return J;
    }
};

void FindCovariance(const MatrixXd& J, double squares, double* covar)
{
    const int m = static_cast<int>(J.cols()), n = static_cast<int>(J.rows());
    const Eigen::CompleteOrthogonalDecomposition<MatrixXd> inverse(J.transpose() * J);
    const double variance = squares / std::max<int>(n - static_cast<int>(inverse.rank()), 1);
    Eigen::Map<MatrixXd>(covar, m, m) = variance * inverse.pseudoInverse();
}

int Minimise(Problem problem, double* pInOut, int itmax, const double* opts, double* info, double* covar)
{
    constexpr double Defaults[] = {1e-3, 1e-17, 1e-17, 1e-17, 1e-6};
    const double tau = opts ? opts[0] : Defaults[0], eps1 = opts ? opts[1] : Defaults[1];
    const double eps2 = opts ? opts[2] : Defaults[2], eps3 = opts ? opts[3] : Defaults[3];
    problem.delta = opts && opts[4] != 0 ? opts[4] : Defaults[4];
    const int m = problem.m;
    if (m < 1 || problem.n < 1) return -1;
    VectorXd p = Eigen::Map<VectorXd>(pInOut, m);
    for (int j = 0; j < m; j++) {
        if (!(problem.Lower(j) <= problem.Upper(j))) return -1;
        p[j] = std::clamp(p[j], problem.Lower(j), problem.Upper(j));
    }
    const VectorXd scale =
        problem.scale ? VectorXd(Eigen::Map<const VectorXd>(problem.scale, m)) : VectorXd::Ones(m);

    VectorXd hx = problem.Evaluate(p), e = problem.Residual(hx);
    double squares = e.squaredNorm(), stepSquares = 0, gradient = 0, mu = 0, diagonal = 0;
    const double firstSquares = squares;
    int reason = std::isfinite(squares) ? Running : NoNumbers, iterations = 0, systems = 0;
    MatrixXd J;
    while (reason == Running) {
        if (squares <= eps3) reason = SmallError;
        if (reason == Running && iterations >= itmax) reason = TooManyIterations;
        if (reason != Running) break;

        J = problem.Jacobian(p, hx) * scale.asDiagonal();
        const MatrixXd A = J.transpose() * J;
        const VectorXd g = J.transpose() * e;    // downhill
        if (!A.allFinite() || !g.allFinite()) {
            reason = NoNumbers;
            break;
        }
        std::vector<int> free;
        for (int j = 0; j < m; j++) {
            const bool held = (p[j] <= problem.Lower(j) && g[j] * scale[j] < 0) ||
                              (p[j] >= problem.Upper(j) && g[j] * scale[j] > 0);
            if (!held) free.push_back(j);
        }
        const VectorXd gFree = g(free);
        gradient = free.empty() ? 0 : gFree.lpNorm<Eigen::Infinity>();
        diagonal = A.diagonal().maxCoeff();
        if (gradient <= eps1) {
            reason = SmallGradient;
            break;
        }
        if (iterations == 0) mu = tau * diagonal;
        iterations++;

        const MatrixXd AFree = A(free, free);
        for (double growth = 2; reason == Running; growth *= 2) {
            MatrixXd damped = AFree;
            damped.diagonal().array() += mu;
            const VectorXd step = damped.ldlt().solve(gFree);
            systems++;
            if (step.allFinite()) {
                VectorXd next = p;
                for (std::size_t i = 0; i < free.size(); i++) {
                    const int j = free[i];
                    next[j] = std::clamp(p[j] + scale[j] * step[i], problem.Lower(j), problem.Upper(j));
                }
                const VectorXd taken = next - p;
                stepSquares = taken.squaredNorm();
                if (stepSquares <= eps2 * eps2 * p.squaredNorm()) {
                    reason = SmallStep;
                    break;
                }
                const VectorXd nextHx = problem.Evaluate(next), nextE = problem.Residual(nextHx);
                const double nextSquares = nextE.squaredNorm();
                // the reduction, and what the linear model promised
                const VectorXd scaled = taken.cwiseQuotient(scale);
                const double actual = squares - nextSquares;
                const double promised = 2 * scaled.dot(g) - (J * scaled).squaredNorm();
                if (std::isfinite(nextSquares) && actual > 0 && promised > 0) {
                    mu *= std::max(1 / 3.0, 1 - std::pow(2 * actual / promised - 1, 3));
                    p = next;
                    hx = nextHx;
                    e = nextE;
                    squares = nextSquares;
                    break;
                }
            }
            mu = std::max(mu, std::numeric_limits<double>::min()) * growth;
            if (!std::isfinite(mu) || growth > 1e30) reason = step.allFinite() ? NoReduction : Singular;
        }
    }

    Eigen::Map<VectorXd>(pInOut, m) = p;
    if (info) {
        const double values[] = {firstSquares, squares, gradient, stepSquares, diagonal > 0 ? mu / diagonal : mu,
                                 double(iterations), double(reason), double(problem.functionCalls),
                                 double(problem.jacobianCalls), double(systems)};
        std::copy(std::begin(values), std::end(values), info);
    }
    if (covar) {
        std::fill_n(covar, m * m, 0.0);
        if (reason != NoNumbers) FindCovariance(problem.Jacobian(p, hx), squares, covar);
    }
    return reason == Singular || reason == NoNumbers ? -1 : iterations;
}

}    // namespace

int dlevmar_der(LevmarFunction func, LevmarJacobian jacf, double* p, double* x, int m, int n, int itmax, double* opts,
                double* info, double*, double* covar, void* adata)
{
    if (!jacf) return -1;
    return Minimise({func, jacf, m, n, x, nullptr, nullptr, nullptr, adata}, p, itmax, opts, info, covar);
}

int dlevmar_dif(LevmarFunction func, double* p, double* x, int m, int n, int itmax, double* opts, double* info, double*,
                double* covar, void* adata)
{
    return Minimise({func, nullptr, m, n, x, nullptr, nullptr, nullptr, adata}, p, itmax, opts, info, covar);
}

int dlevmar_bc_der(LevmarFunction func, LevmarJacobian jacf, double* p, double* x, int m, int n, double* lb, double* ub,
                   double* dscl, int itmax, double* opts, double* info, double*, double* covar, void* adata)
{
    if (!jacf) return -1;
    return Minimise({func, jacf, m, n, x, lb, ub, dscl, adata}, p, itmax, opts, info, covar);
}

int dlevmar_bc_dif(LevmarFunction func, double* p, double* x, int m, int n, double* lb, double* ub, double* dscl,
                   int itmax, double* opts, double* info, double*, double* covar, void* adata)
{
    return Minimise({func, nullptr, m, n, x, lb, ub, dscl, adata}, p, itmax, opts, info, covar);
}

// J. J. More, B. S. Garbow and K. E. Hillstrom, User Guide for MINPACK-1 (Argonne, 1980), subroutine CHKDER.
void dlevmar_chkjac(LevmarFunction func, LevmarJacobian jacf, double* p, int m, int n, void* adata, double* err)
{
    const double eps = std::sqrt(DBL_EPSILON), leastChange = 100 * DBL_EPSILON, logEps = std::log10(eps);
    std::vector<double> f(n), shifted(n), J(n * m), pp(p, p + m);
    func(p, f.data(), m, n, adata);
    jacf(p, J.data(), m, n, adata);
    for (int j = 0; j < m; j++) pp[j] += eps * (p[j] == 0 ? 1 : std::abs(p[j]));
    func(pp.data(), shifted.data(), m, n, adata);
    for (int i = 0; i < n; i++) {
        double expected = 0;
        for (int j = 0; j < m; j++) expected += J[i * m + j] * (p[j] == 0 ? 1 : std::abs(p[j]));
        double difference = 1;
        if (f[i] != 0 && shifted[i] != 0 && std::abs(shifted[i] - f[i]) >= leastChange * std::abs(f[i])) {
            difference = eps * std::abs((shifted[i] - f[i]) / eps - expected) / (std::abs(f[i]) + std::abs(shifted[i]));
        }
        err[i] = difference <= DBL_EPSILON ? 1 : difference < eps ? (std::log10(difference) - logEps) / logEps : 0;
    }
}
