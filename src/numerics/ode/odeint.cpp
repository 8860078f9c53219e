// Adaptive Runge-Kutta steps and steps for stiff systems, after Press et al., Numerical Recipes in C, 2nd edition,
// chapter 16.

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "numerics/fit/linearalgebra.h"
#include "numerics/numericutilities.h"
#include "numerics/ode/integrators.h"

// ---- Runge-Kutta with Cash-Karp coefficients

OdeStatus odeint(double ystart[], int n, double x1, double x2, double eps, double h1, double hmin, int& nok, int& nbad,
                 const OdeFunction& derivs, OdeTrace* trace)
{
    constexpr int MaxSteps = 10000;
    // Only the size of h1 counts; the direction comes from x1 and x2.
    double x = x1, h = std::copysign(h1, x2 - x1);
    // The steps work on a copy, so ystart keeps its values on each return with Failed.
    std::vector<double> y(ystart, ystart + n), dydx(n), yscal(n);
    const int capacity = trace ? trace->capacity : 0;
    // Two spacings back, so that a spacing other than 0 lets the starting point be kept.
    double xsav = capacity > 0 ? x1 - 2 * trace->spacing : 0;
    const auto keep = [&] {
        trace->x.push_back(x);
        trace->y.push_back(y);
        xsav = x;
    };
    if (trace) {
        trace->x.clear();
        trace->y.clear();
    }
    nok = nbad = 0;
    OdeStatus status = OdeStatus::Done;
    for (int step = 0; step < MaxSteps; step++) {
        derivs(x, y.data(), dydx.data());
        // Makes eps a relative accuracy. The term with the slope helps where y passes through 0,
        // and 1e-30 prevents a division by 0 where both vanish.
        for (int i = 0; i < n; i++) yscal[i] = std::abs(y[i]) + std::abs(dydx[i] * h) + 1e-30;
        // One place is left for the last point, which is kept whatever its distance.
        if (capacity > 0 && static_cast<int>(trace->x.size()) < capacity - 1 &&
            std::abs(x - xsav) > std::abs(trace->spacing)) {
            keep();
        }
        // Positive only if x + h lies outside the interval. From 0 to 10, with x = 9 and h = 3, it
        // is 2 x 12, and h becomes 1.
        if ((x + h - x2) * (x + h - x1) > 0) h = x2 - x;
        double hdid, hnext;
        if (!rkqs(y.data(), dydx.data(), n, x, h, eps, yscal.data(), hdid, hnext, derivs)) return OdeStatus::Failed;
        (hdid == h ? nok : nbad)++;
        if ((x - x2) * (x2 - x1) >= 0) {
            std::copy(y.begin(), y.end(), ystart);
            if (capacity > 0) keep();
            return status;
        }
        // The integration goes on with the small step, but the status stays Inaccurate to the end.
        if (std::abs(hnext) <= hmin) {
            NrError("Step size too small in odeint");
            status = OdeStatus::Inaccurate;
        }
        h = hnext;
    }
    NrError("Too many steps in routine odeint");
    return OdeStatus::Failed;
}

bool rkqs(double y[], const double dydx[], int n, double& x, double htry, double eps, const double yscal[], double& hdid,
          double& hnext, const OdeFunction& derivs)
{
    // LeastError is where the growth reaches its bound: 0.9 x (1.89e-4)^-0.2 = 5.
    constexpr double Safety = 0.9, GrowPower = -0.2, ShrinkPower = -0.25, LeastError = 1.89e-4;
    std::vector<double> yerr(n), ytemp(n);
    double h = htry, errmax;
    while (true) {
        CashKarpStep(y, dydx, n, x, h, ytemp.data(), yerr.data(), derivs);
        errmax = 0;
        for (int i = 0; i < n; i++) {
            const double error = std::abs(yerr[i] / yscal[i]) / eps;
            // Written with a negation so that an error that is not a number counts too. It becomes
            // 1e300, and the step is cut to a tenth.
            if (!(error <= errmax)) errmax = std::isfinite(error) ? error : 1e300;
        }
        if (errmax <= 1) break;
        // An errmax of 16 gives 0.9 / 2 = 0.45. The bound of 0.1 keeps one bad estimate from
        // ruining the step.
        h *= std::max(Safety * std::pow(errmax, ShrinkPower), 0.1);
        if (x + h == x) {
            NrError("stepsize underflow in rkqs");
            hdid = 0;
            hnext = h;
            return false;
        }
    }
    // An errmax of 1/32 gives 0.9 x 2 = 1.8. Below LeastError the fixed factor also avoids a
    // negative power of 0.
    hnext = errmax > LeastError ? Safety * h * std::pow(errmax, GrowPower) : 5 * h;
    x += hdid = h;
    std::copy(ytemp.begin(), ytemp.end(), y);
    return true;
}

void CashKarpStep(const double y[], const double dydx[], int n, double x, double h, double yout[], double yerr[],
                  const OdeFunction& derivs)
{
    // J. R. Cash and A. H. Karp, ACM Trans. Math. Software 16 (1990) 201
    constexpr double a[] = {0, 0.2, 0.3, 0.6, 1, 0.875};
    // Row s holds the weights of the slopes before stage s, and their sum is a[s]. Row 0 is empty,
    // since the first slope is handed in as dydx.
    constexpr double b[][5] = {{},
                               {0.2},
                               {3 / 40.0, 9 / 40.0},
                               {0.3, -0.9, 1.2},
                               {-11 / 54.0, 2.5, -70 / 27.0, 35 / 27.0},
                               {1631 / 55296.0, 175 / 512.0, 575 / 13824.0, 44275 / 110592.0, 253 / 4096.0}};
    constexpr double c5[] = {37 / 378.0, 0, 250 / 621.0, 125 / 594.0, 0, 512 / 1771.0};
    // A solution of fourth order from the same six slopes. Its difference from the fifth-order one
    // is the error estimate and costs no further call of derivs.
    constexpr double c4[] = {2825 / 27648.0, 0, 18575 / 48384.0, 13525 / 55296.0, 277 / 14336.0, 0.25};
    std::vector<double> slopes(6 * n), ytemp(n);
    const auto k = [&](int stage) { return slopes.data() + stage * n; };
    std::copy_n(dydx, n, k(0));
    for (int stage = 1; stage < 6; stage++) {
        for (int i = 0; i < n; i++) {
            double sum = 0;
            for (int s = 0; s < stage; s++) sum += b[stage][s] * k(s)[i];
            ytemp[i] = y[i] + h * sum;
        }
        derivs(x + a[stage] * h, ytemp.data(), k(stage));
    }
    for (int i = 0; i < n; i++) {
        double sum = 0, difference = 0;
        for (int s = 0; s < 6; s++) {
            sum += c5[s] * k(s)[i];
            difference += (c5[s] - c4[s]) * k(s)[i];
        }
        yout[i] = y[i] + h * sum;
        yerr[i] = h * difference;
    }
}

// ---- stiff systems

namespace {

// A square matrix with its decomposition. All arrays below begin with the index First.
template <int First>
class Matrix {
public:
    // With First = 1, row and column 0 exist but stay unused. The rows point into elements, so an
    // object must not be copied: the copy would still point to the elements of the original.
    explicit Matrix(int size) : n(size), elements((First + size) * (First + size)), rows(First + size), index(First + size)
    {
        for (int i = 0; i < First + n; i++) rows[i] = &elements[i * (First + n)];
    }
    double** Rows() { return rows.data(); }
    // diagonal x 1 + factor x jacobian
    void Decompose(double diagonal, double factor, double** jacobian)
    {
        // Only reads the jacobian, which can therefore serve again with another step. It must
        // belong to another object, because the decomposition overwrites the rows of this one.
        for (int i = First; i < First + n; i++) {
            for (int j = First; j < First + n; j++) rows[i][j] = factor * jacobian[i][j] + (i == j ? diagonal : 0);
        }
        double parity;
        First == 0 ? ludcmp(Rows(), n, index.data(), &parity) : LuDecompose(Rows(), n, index.data(), &parity);
    }
    // Replaces b by the solution. Decompose must have run before.
    void Solve(double* b) const
    {
        First == 0 ? LuBackSubstitute2(rows.data(), n, index.data(), b)
                   : LuBackSubstitute(rows.data(), n, index.data(), b);
    }

private:
    int n;
    std::vector<double> elements;
    std::vector<double*> rows;
    std::vector<int> index;
};

template <int First>
double LargestError(const std::vector<double>& error, const double yscal[], int n, double eps)
{
    // As in rkqs, an infinite error or one that is not a number counts as 1e300.
    double largest = 0;
    for (int i = First; i < First + n; i++) {
        const double e = std::abs(error[i] / yscal[i]) / eps;
        if (!(e <= largest)) largest = std::isfinite(e) ? e : 1e300;
    }
    return largest;
}

// P. Kaps and P. Rentrop, Numer. Math. 33 (1979) 55, with Shampine's parameters.
template <int First>
bool Rosenbrock(double y[], double dydx[], int n, double& x, double htry, double eps, const double yscal[], double& hdid,
                double& hnext, const OdeFunction& derivs, const OdeJacobian& jacobian)
{
    // LeastError is again where the growth reaches its bound: 0.9 x 0.1296^-0.25 = 0.9 / 0.6 =
    // 1.5.
    constexpr double Safety = 0.9, Grow = 1.5, GrowPower = -0.25, Shrink = 0.5, ShrinkPower = -1 / 3.0,
                     LeastError = 0.1296;
    constexpr int MaxTries = 40;
    constexpr double GAM = 0.5, A21 = 2, A31 = 48 / 25.0, A32 = 6 / 25.0, C21 = -8, C31 = 372 / 25.0, C32 = 12 / 5.0,
                     C41 = -112 / 125.0, C42 = -54 / 125.0, C43 = -2 / 5.0, B1 = 19 / 9.0, B2 = 0.5, B3 = 25 / 108.0,
                     B4 = 125 / 108.0, E1 = 17 / 54.0, E2 = 7 / 36.0, E4 = 125 / 108.0, C1X = 0.5, C2X = -1.5,
                     C3X = 121 / 50.0, C4X = 29 / 250.0, A2X = 1, A3X = 3 / 5.0;
    const int end = First + n;
    const double xsav = x;
    // y and dydx serve as working space below, so every try starts from these copies. y is put
    // back on failure, dydx is not: the caller has to evaluate it again.
    const std::vector<double> ysav(y, y + end), dysav(dydx, dydx + end);
    std::vector<double> dfdx(end), error(end), g1(end), g2(end), g3(end), g4(end);
    Matrix<First> dfdy(n), a(n);
    // Must come before the first call of derivs below, because the numerical Jacobian takes dydx
    // for the slopes at the starting point. It does not depend on h, so all tries share it.
    jacobian(x, ysav.data(), dfdx.data(), dfdy.Rows(), n);

    double h = htry;
    const auto giveUp = [&](const char* reason) {
        NrError(reason);
        std::copy(ysav.begin(), ysav.end(), y);
        x = xsav;
        hdid = 0;
        return false;
    };
    for (int tries = 0; tries < MaxTries; tries++) {
        // The matrix contains h and has to be decomposed anew for each try; its four systems share
        // the decomposition.
        a.Decompose(1 / (GAM * h), -1, dfdy.Rows());
        for (int i = First; i < end; i++) g1[i] = dysav[i] + h * C1X * dfdx[i];
        a.Solve(g1.data());
        for (int i = First; i < end; i++) y[i] = ysav[i] + A21 * g1[i];
        derivs(xsav + A2X * h, y, dydx);
        for (int i = First; i < end; i++) g2[i] = dydx[i] + h * C2X * dfdx[i] + C21 * g1[i] / h;
        a.Solve(g2.data());
        for (int i = First; i < end; i++) y[i] = ysav[i] + A31 * g1[i] + A32 * g2[i];
        derivs(xsav + A3X * h, y, dydx);
        for (int i = First; i < end; i++) {
            g3[i] = dydx[i] + h * C3X * dfdx[i] + (C31 * g1[i] + C32 * g2[i]) / h;
            // The third and the fourth stage use the same slopes, so a try calls derivs only
            // twice.
            g4[i] = dydx[i] + h * C4X * dfdx[i];
        }
        a.Solve(g3.data());
        for (int i = First; i < end; i++) g4[i] += (C41 * g1[i] + C42 * g2[i] + C43 * g3[i]) / h;
        a.Solve(g4.data());
        for (int i = First; i < end; i++) {
            y[i] = ysav[i] + B1 * g1[i] + B2 * g2[i] + B3 * g3[i] + B4 * g4[i];
            // g3 has no part in the error estimate.
            error[i] = E1 * g1[i] + E2 * g2[i] + E4 * g4[i];
        }
        x = xsav + h;
        if (x == xsav) return giveUp("stepsize not significant in stiff");
        const double errmax = LargestError<First>(error, yscal, n, eps);
        if (errmax <= 1) {
            hdid = h;
            hnext = errmax > LeastError ? Safety * h * std::pow(errmax, GrowPower) : Grow * h;
            return true;
        }
        // At most halved: an errmax of 8 would give 0.9 / 2 = 0.45, and 0.5 is taken.
        h *= std::max(Safety * std::pow(errmax, ShrinkPower), Shrink);
        hnext = h;
    }
    return giveUp("exceeded MAXTRY in stiff");
}

// Semi-implicit midpoint rule over htot in nstep steps.
template <int First>
void SemiImplicitMidpoint(const double y[], const double dydx[], const double dfdx[], double** dfdy, int n, double xs,
                          double htot, int nstep, double yout[], const OdeFunction& derivs)
{
    const int end = First + n;
    const double h = htot / nstep;
    Matrix<First> a(n);
    // The same h in all steps, so one decomposition serves the nstep + 1 solutions.
    a.Decompose(1, -h, dfdy);
    std::vector<double> del(end), ytemp(end);
    // yout is the right side, then the solution, and between the steps it holds the slopes, which
    // saves a vector.
    for (int i = First; i < end; i++) yout[i] = h * (dydx[i] + h * dfdx[i]);
    a.Solve(yout);
    for (int i = First; i < end; i++) ytemp[i] = y[i] + (del[i] = yout[i]);
    double x = xs + h;
    derivs(x, ytemp.data(), yout);
    for (int step = 2; step <= nstep; step++) {
        for (int i = First; i < end; i++) yout[i] = h * yout[i] - del[i];
        a.Solve(yout);
        // Works from right to left: del first grows by twice the solution, then ytemp by the new
        // del.
        for (int i = First; i < end; i++) ytemp[i] += del[i] += 2 * yout[i];
        x += h;
        derivs(x, ytemp.data(), yout);
    }
    // The closing step smooths the result: only the plain solution is added to ytemp, not twice
    // its value.
    for (int i = First; i < end; i++) yout[i] = h * yout[i] - del[i];
    a.Solve(yout);
    for (int i = First; i < end; i++) yout[i] += ytemp[i];
}

constexpr int MaxColumns = 7;

// Results of ever finer steps, continued to a step of size 0 by a polynomial.
template <int First>
class PolynomialExtrapolation {
public:
    explicit PolynomialExtrapolation(int size) : n(size), table(MaxColumns + 1, std::vector<double>(First + size)) {}

    // The estimate number iest (from 1) belongs to the square of the step xest. yz: the limit, dy: its last change.
    void Add(int iest, double xest, const std::vector<double>& yest, double yz[], std::vector<double>& dy)
    {
        // Estimates must come in the order 1, 2, 3 and so on, as each needs the table entries of
        // those before. A new series begins again at 1 and overwrites the old one.
        x[iest] = xest;
        dy = yest;
        std::copy(yest.begin() + First, yest.end(), yz + First);
        std::vector<double> c = yest;
        for (int k = 1; k < iest; k++) {
            // Steps of h/2 and h/6 have squares in the ratio 9 to 1, so f1 = 1/8 and f2 = 9/8.
            // Results of 1.09 and 1.01 then give 1.01 - 0.08 / 8 = 1.00.
            const double scale = 1 / (x[iest - k] - xest), f1 = xest * scale, f2 = x[iest - k] * scale;
            for (int j = First; j < First + n; j++) {
                const double before = table[k][j], delta = c[j] - before;
                table[k][j] = dy[j];
                dy[j] = f1 * delta;
                c[j] = f2 * delta;
                yz[j] += dy[j];
            }
        }
        table[iest] = dy;
    }

private:
    int n;
    std::array<double, MaxColumns + 1> x{};
    std::vector<std::vector<double>> table;
};

// G. Bader and P. Deuflhard, Numer. Math. 41 (1983) 373.
template <int First>
bool Extrapolation(double y[], double dydx[], int n, double& x, double htry, double eps, const double yscal[],
                   double& hdid, double& hnext, const OdeFunction& derivs, const OdeJacobian& jacobian)
{
    constexpr double Safe1 = 0.25, Safe2 = 0.7, MostReduction = 1e-5, LeastReduction = 0.7, Tiny = 1e-30,
                     LargestGrowth = 0.1;
    constexpr int nseq[] = {0, 2, 6, 10, 14, 22, 34, 50, 70};

    // What the steps of one integration know of each other: the work of every column of the table, the best column.
    static struct {
        // Static, thus one set for each value of First: only one integration at a time may use it.
        // The impossible eps makes the first call fill the tables, and another eps or n fills them
        // again.
        double eps = -1e29, xnew = -1e29;
        int n = -1, kmax = 0, kopt = 0;
        bool first = true;
        double work[MaxColumns + 2], alf[MaxColumns + 1][MaxColumns + 1];
    } s;
    if (eps != s.eps || n != s.n) {
        // Values that no step has, so the test below takes this call for the start of an
        // integration.
        hnext = s.xnew = -1e29;
        double* const a = s.work;
        const auto addUp = [&] {
            for (int k = 1; k <= MaxColumns; k++) a[k + 1] = a[k] + nseq[k + 1];
        };
        // Work is counted in evaluations: 3, 9, 19, 33 and so on for the columns 1, 2, 3, 4. The
        // table alf is made from these; only afterwards is n added for the Jacobian, which gives
        // 6, 12, 22, 36 with n = 3.
        a[1] = nseq[1] + 1;
        addUp();
        for (int iq = 2; iq <= MaxColumns; iq++) {
            for (int k = 1; k < iq; k++) {
                // How much the step could grow if column iq were used instead of k. For eps =
                // 1e-4, k = 1 and iq = 2 it is (2.5e-5)^(-10/51), about 8.
                s.alf[k][iq] = std::pow(Safe1 * eps, (a[k + 1] - a[iq + 1]) / ((a[iq + 1] - a[1] + 1) * (2 * k + 1)));
            }
        }
        s.eps = eps;
        s.n = n;
        a[1] += n;
        addUp();
        // Stops at the column after which the added work outweighs the longer step. kmax is at
        // least 2, because the first column has no error estimate.
        for (s.kopt = 2; s.kopt < MaxColumns; s.kopt++) {
            if (a[s.kopt + 1] > a[s.kopt] * s.alf[s.kopt - 1][s.kopt]) break;
        }
        s.kmax = s.kopt;
    }

    const int end = First + n;
    double h = htry;
    const std::vector<double> ysav(y, y + end);
    std::vector<double> dfdx(end), yerr(end), yseq(end);
    Matrix<First> dfdy(n);
    jacobian(x, ysav.data(), dfdx.data(), dfdy.Rows(), n);
    // The plan for the columns holds only if this step begins where the last one ended and has the
    // proposed size. The caller must therefore hand in hnext unchanged.
    if (x != s.xnew || h != hnext) {
        s.first = true;
        s.kopt = s.kmax;
    }
    PolynomialExtrapolation<First> limit(n);
    double error[MaxColumns + 1] = {};
    bool reduced = false, done = false;
    int k = 1;
    while (true) {
        double reduction = LeastReduction;
        for (k = 1; k <= s.kmax; k++) {
            s.xnew = x + h;
            if (s.xnew == x) {
                NrError("step size underflow in stifbs");
                std::copy(ysav.begin(), ysav.end(), y);
                hdid = 0;
                hnext = h;
                return false;
            }
            // Each column crosses the whole step again from ysav with finer steps. The limit goes
            // straight into y, which is why a failure has to put y back.
            SemiImplicitMidpoint<First>(ysav.data(), dydx, dfdx.data(), dfdy.Rows(), n, x, h, nseq[k], yseq.data(),
                                        derivs);
            limit.Add(k, Sqr(h / nseq[k]), yseq, y, yerr);
            if (k == 1) continue;
            // Keeps errmax above 0, so that e can be divided by.
            const double errmax = std::max(LargestError<First>(yerr, yscal, n, eps), Tiny / eps);
            const int km = k - 1;
            // The factor by which h is too long for this column. An errmax of 2 in the second
            // column gives (2 / 0.25)^(1/3) = 2.
            const double e = error[km] = std::pow(errmax / Safe1, 1.0 / (2 * km + 1));
            // Early columns are not expected to converge, so they are not tested, except in a
            // first step. Their error is stored all the same for the choice of the column below.
            if (k < s.kopt - 1 && !s.first) continue;
            if (errmax < 1) {
                done = true;
                break;
            }
            // No further column may be tried. The tests after this one give up sooner, when the
            // error is too large for the columns still to come.
            if (k == s.kmax || k == s.kopt + 1) {
                reduction = Safe2 / e;
                break;
            }
            if (k == s.kopt && s.alf[s.kopt - 1][s.kopt] < e) {
                reduction = 1 / e;
                break;
            }
            if (s.kopt == s.kmax && s.alf[km][s.kmax - 1] < e) {
                reduction = s.alf[km][s.kmax - 1] * Safe2 / e;
                break;
            }
            if (s.alf[km][s.kopt] < e) {
                reduction = s.alf[km][s.kopt - 1] / e;
                break;
            }
        }
        if (done) break;
        // The step gets shorter by at least 0.7, so the loop ends with success or with a step that
        // no longer changes x. The Jacobian stays valid, since x has not moved.
        h *= std::clamp(reduction, MostReduction, LeastReduction);
        reduced = true;
    }

    // the column and the step with the least work for the way
    x = s.xnew;
    hdid = h;
    s.first = false;
    double leastWork = 1e35, scale = 1;
    for (int kk = 1; kk < k; kk++) {
        // h / factor is the step that column kk + 1 could take, so the product with its work
        // measures the cost of the way. With works of 12 and 22 and factors of 2 and 0.5 the costs
        // are 24 and 11: column 3 wins, and the step doubles.
        const double factor = std::max(error[kk], LargestGrowth);
        if (factor * s.work[kk + 1] >= leastWork) continue;
        scale = factor;
        leastWork = factor * s.work[kk + 1];
        s.kopt = kk + 1;
    }
    hnext = h / scale;
    // One column more may pay if the best one was the last computed, but not right after a
    // reduction. With scale = 0.5 and alf = 2.6, factor is 0.19 and the cost 36 x 0.19 = 6.9
    // instead of 11, so the step grows 5.2 times.
    if (s.kopt >= k && s.kopt != s.kmax && !reduced) {
        const double factor = std::max(scale / s.alf[s.kopt - 1][s.kopt], LargestGrowth);
        if (s.work[s.kopt + 1] * factor <= leastWork) {
            hnext = h / factor;
            s.kopt++;
        }
    }
    return true;
}

// The Jacobian of a system that does not depend on x itself.
OdeJacobian Numerical(const OdeFunction& derivs, const double dydx[])
{
    // Keeps a reference to derivs and the pointer dydx, so it must not outlive them. The callers
    // below use it only for the duration of one call.
    return [&derivs, dydx](double x, const double y[], double dfdx[], double** dfdy, int n) {
        std::fill_n(dfdx, n, 0.0);
        // NumericalJacobian2 changes its y for a while, and this one is constant.
        std::vector<double> changed(y, y + n);
        NumericalJacobian2(n, x, changed.data(), dydx, dfdy, derivs);
    };
}

}    // namespace

bool StiffRosenbrock1(double y[], double dydx[], int n, double& x, double htry, double eps, const double yscal[],
                      double& hdid, double& hnext, const OdeFunction& derivs, const OdeJacobian& jacobian)
{
    return Rosenbrock<1>(y, dydx, n, x, htry, eps, yscal, hdid, hnext, derivs, jacobian);
}

bool StiffRosenbrock2(double y[], double dydx[], int n, double& x, double htry, double eps, const double yscal[],
                      double& hdid, double& hnext, const OdeFunction& derivs)
{
    return Rosenbrock<0>(y, dydx, n, x, htry, eps, yscal, hdid, hnext, derivs, Numerical(derivs, dydx));
}

bool StifbsExtrapolation1(double y[], double dydx[], int n, double& x, double htry, double eps, const double yscal[],
                          double& hdid, double& hnext, const OdeFunction& derivs, const OdeJacobian& jacobian)
{
    return Extrapolation<1>(y, dydx, n, x, htry, eps, yscal, hdid, hnext, derivs, jacobian);
}

bool StifbsExtrapolation2(double y[], double dydx[], int n, double& x, double htry, double eps, const double yscal[],
                          double& hdid, double& hnext, const OdeFunction& derivs)
{
    return Extrapolation<0>(y, dydx, n, x, htry, eps, yscal, hdid, hnext, derivs, Numerical(derivs, dydx));
}

void NumericalJacobian2(int n, double x, double y[], const double f0[], double** dfdy, const OdeFunction& derivs)
{
    constexpr double Increment = 1e-4;
    std::vector<double> f(n);
    for (int j = 0; j < n; j++) {
        const double before = y[j];
        // Relative to the size of y[j]; a component of 0 gets the increment itself.
        y[j] += before == 0 ? Increment : Increment * std::abs(before);
        // Taken from the stored value, because y[j] was rounded when it grew and the quotient
        // needs the change that really happened.
        const double increment = y[j] - before;
        derivs(x, y, f.data());
        y[j] = before;
        // One call of derivs fills column j; f0 must hold the slopes at the unchanged y.
        for (int i = 0; i < n; i++) dfdy[i][j] = (f[i] - f0[i]) / increment;
    }
}
