/*
 * Runs the integrators on small equations with known behaviour. The first three tests call
 * R8_RKF45 again and again, handing y, t and the returned flag from one call to the next. The
 * stiff tests share one loop, which evaluates the slopes, takes a step, limits the next one to the
 * end of the interval and prints a line. Two drivers fit the loop to functions that count arrays
 * from 1 and take the exact Jacobian, or count from 0 and need none; the method is chosen at run
 * time.
 */
#include "numerics/ode/integratordemos.h"

#include <cmath>
#include <cstdio>

#include "numerics/ode/integrators.h"

namespace {

// Growth towards 20.
void Test04RhsD(double, const double y[], double yp[]) { yp[0] = 0.25 * y[0] * (1 - y[0] / 20); }

// A point on a circle.
void Test05RhsD(double, const double y[], double yp[])
{
    // From (1, 0) the solution is (cos t, -sin t), so the radius stays 1.
    yp[0] = y[1];
    yp[1] = -y[0];
}

// About 1.5e-8, for the relative and the absolute error alike. The relative one is copied into a
// variable, because R8_RKF45 may raise it.
const double Tolerance = std::sqrt(R8_Epsilon());

// Three species, of which the third is always about to vanish: time scales from 1e-4 to 100.
template <int First>
void StiffTestRhs(double, const double y[], double dydx[])
{
    const double *a = y + First;
    double* d = dydx + First;
    d[0] = -0.013 * a[0] - 1000 * a[0] * a[2];
    d[1] = -2500 * a[1] * a[2];
    // The sum of the other two, so y[2] - y[0] - y[1] keeps its starting value of -1. In the
    // Jacobian below, the third row is likewise the sum of the first two.
    d[2] = -0.013 * a[0] - 1000 * a[0] * a[2] - 2500 * a[1] * a[2];
}

void StiffTestJacobian(double, const double y[], double dfdx[], double** dfdy, int n)
{
    for (int i = 1; i <= n; i++) dfdx[i] = 0;
    dfdy[1][1] = -0.013 - 1000 * y[3];
    dfdy[1][2] = 0;
    dfdy[1][3] = -1000 * y[1];
    dfdy[2][1] = 0;
    dfdy[2][2] = -2500 * y[3];
    dfdy[2][3] = -2500 * y[2];
    dfdy[3][1] = -0.013 - 1000 * y[3];
    dfdy[3][2] = -2500 * y[3];
    dfdy[3][3] = -1000 * y[1] - 2500 * y[2];
}

// Steps up to x = 50. A line after each but the last: its number, x, the next trial step, the step that the method
// proposed, and y.
template <int First, class Step>
void RunStiffTest(Step step)
{
    constexpr double End = 50, eps = 1e-4;
    double y[First + 3] = {}, dydx[First + 3] = {}, yscal[First + 3];
    // With scales of 1, eps bounds the absolute error of each species.
    for (double& scale : yscal) scale = 1;
    y[First] = 1;
    double x = 0, htry = 2.9e-4, hdid = 0, hnext = 0;
    for (int count = 1;; count++) {
        // Needed before every step: the step functions expect the slopes at x, and the Rosenbrock
        // method uses dydx as working space.
        StiffTestRhs<First>(x, y, dydx);
        if (!step(y, dydx, 3, x, htry, eps, yscal, hdid, hnext)) return;
        if (End - x < 1e-12 * End) return;
        // At x = 49 a proposal of 3 becomes a step of 1. hnext itself keeps the proposal, which
        // the extrapolation compares with the next htry to see whether its plan still holds.
        htry = x + hnext > End ? End - x : hnext;
        std::printf("%d  %g  %g  %g  %g  %g  %g\n", count, x, htry, hnext, y[First], y[First + 1], y[First + 2]);
    }
}

enum class Method { Rosenbrock, Extrapolation };

void StiffTestDriver(Method method)
{
    RunStiffTest<1>([method](auto&&... arguments) {
        return (method == Method::Rosenbrock ? StiffRosenbrock1 : StifbsExtrapolation1)(arguments..., StiffTestRhs<1>,
                                                                                       StiffTestJacobian);
    });
}

void StifbsTestDriver(Method method)
{
    std::puts("i       x       htry         hnext      Y[0]    Y[1]     Y[2] ");
    RunStiffTest<0>([method](auto&&... arguments) {
        return (method == Method::Rosenbrock ? StiffRosenbrock2 : StifbsExtrapolation2)(arguments..., StiffTestRhs<0>);
    });
}

}    // namespace

void TEST04()
{
    std::puts("\nTEST04\n  Solve a scalar equation using R8_RKF:\n\n  Y' = 0.25 * Y * ( 1 - Y / 20 )\n\n"
              "FLAG             T          Y         Y'          Y_Exact         Error\n");
    double y = 1, yp = 0, t = 0, relerr = Tolerance;
    int flag = 1;
    for (const double tout : {4, 8, 12, 16, 20}) flag = R8_RKF45(Test04RhsD, 1, &y, &yp, t, tout, relerr, Tolerance, flag);
}

void TEST05()
{
    std::puts("\nTEST05\n  Solve a vector equation using R8_RKF:\n\n  Y'(1) =  Y(2)\n  Y'(2) = -Y(1)\n\n"
              "FLAG             T          Y(1)       Y(2)\n");
    constexpr int Steps = 12;
    constexpr double End = 6.2831853;
    double y[] = {1, 0}, yp[2] = {}, t = 0, relerr = Tolerance;
    int flag = 1;
    const auto write = [&] { std::printf("%4d  %12g  %12g  %12g\n", flag, t, y[0], y[1]); };
    write();
    for (int i = 1; i <= Steps; i++) {
        // The output points come from i, not from repeated addition, so rounding does not pile up.
        // After the last one the point is back near (1, 0).
        flag = R8_RKF45(Test05RhsD, 2, y, yp, t, i * End / Steps, relerr, Tolerance, flag);
        write();
    }
}

void TEST06()
{
    std::puts("\nTEST06\n  Solve a scalar equation using R8_RKF:\n\n  Y' = 0.25 * Y * ( 1 - Y / 20 )\n\n"
              "  This routine uses the SINGLE STEP mode.\n\n"
              "FLAG             T          Y         Y'        Y_Exact         Error\n");
    double y = 1, yp = 0, t = 0, relerr = Tolerance;
    int flag = -1;
    for (const double tout : {4, 8, 12, 16, 20}) {
        while (flag < 0) flag = R8_RKF45(Test04RhsD, 1, &y, &yp, t, tout, relerr, Tolerance, flag);
        // Reaching tout ends the loop with a positive flag. Without the change to -2 the loop for
        // the next tout would not run at all.
        flag = -2;
    }
}

void RunStiffTestA() { StiffTestDriver(Method::Rosenbrock); }
void RunStifbsTestA() { StifbsTestDriver(Method::Rosenbrock); }
void RunStiffTestB() { StiffTestDriver(Method::Extrapolation); }
void RunStifbsTestB() { StifbsTestDriver(Method::Extrapolation); }
void StiffTestNoop() {}
void StifbsTestNoop() {}
