/*
 * Runs five integrators over the same problems and compares them with exact solutions, then checks
 * how each one reports trouble. Small adapters give the solvers one common signature, so that a
 * table of cases can drive them; each adapter moves t to tout and returns whether the solver got
 * there. The Runge-Kutta-Fehlberg and Adams solvers talk through a flag that is handed back to
 * continue, and both obey the step limit in SharedIntegratorWork(), which is global and must be
 * put back after a test changes it.
 */
#include "numerics/ode/integrators.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <vector>

#include "numerics/fit/linearalgebra.h"
#include "numerics/ode/integratordemos.h"

namespace {

// Three generations of a decay chain, 1/s, fed by nothing: Bateman, Proc. Cambridge Phil. Soc. 15 (1910) 423.
constexpr double Lambda[] = {0.5, 2, 0.1};

void DecayChain(double, const double N[], double dNdt[])
{
    dNdt[0] = -Lambda[0] * N[0];
    dNdt[1] = Lambda[0] * N[0] - Lambda[1] * N[1];
    dNdt[2] = Lambda[1] * N[1] - Lambda[2] * N[2];
}

double Bateman(int generation, double t)
{
    double sum = 0, feeding = 1;
    for (int i = 0; i < generation; i++) feeding *= Lambda[i];
    for (int i = 0; i <= generation; i++) {
        double term = std::exp(-Lambda[i] * t);
        for (int j = 0; j <= generation; j++) {
            if (j != i) term /= Lambda[j] - Lambda[i];
        }
        sum += term;
    }
    return feeding * sum;
}

// A fast decay towards cos x: the solution is smooth, but an explicit method must creep.
constexpr double Pull = 1e5;
// With y = cos x the first term vanishes and the slope is -sin x, so cos x solves the equation
// exactly. A start off the curve, such as y = 3, falls onto it within some 1e-5 in x.
void Stiff(double x, const double y[], double dydx[]) { dydx[0] = -Pull * (y[0] - std::cos(x)) - std::sin(x); }

using Solver = std::function<bool(const OdeFunction&, int n, double y[], double& t, double tout)>;

// Starts afresh with flag 1 on every call. Flag 4 means that the limit of evaluations was hit
// before tout; handing it back goes on from there, with the same yp. A raised relerr (flag 3)
// counts as failure, because the tolerance asked for was not kept.
bool Rkf45(const OdeFunction& f, int n, double y[], double& t, double tout)
{
    std::vector<double> yp(n);
    double relerr = 1e-10;
    int flag = 1;
    do {
        flag = R8_RKF45(f, n, y, yp.data(), t, tout, relerr, 1e-12, flag);
    } while (flag == 4);
    return flag == 2;
}

// Flags 4 and 5 both stop short of tout, 5 with the hint that the problem is stiff, and the loop
// simply goes on. The work arrays carry the state from one call to the next, so they live outside
// the loop.
bool Adams(const OdeFunction& f, int n, double y[], double& t, double tout)
{
    std::vector<double> work(100 + 21 * n);
    int iwork[5], flag = 1;
    double relerr = 1e-10, abserr = 1e-12;
    do {
        OdeSolve(f, n, y, t, tout, relerr, abserr, flag, work.data(), iwork);
    } while (flag == 4 || flag == 5);
    return flag == 2;
}

// The whole interval is offered as the first step, and the smallest step allowed is 0. The start
// goes in as a plain value, so t has to be moved here.
bool Odeint(const OdeFunction& f, int n, double y[], double& t, double tout)
{
    int nok, nbad;
    const OdeStatus status = odeint(y, n, t, tout, 1e-10, tout - t, 0, nok, nbad, f);
    t = tout;
    return status == OdeStatus::Done;
}

// Drives a routine that does a single controlled step until t reaches tout. The slopes are
// computed anew before each step, as the routine expects them for the current t and y. With every
// scale at 1, eps bounds the absolute error of a step, not of the whole way. The first step of
// 1e-3 is not cut to the interval, so tout must lie farther off than that. Returns false when a
// step fails or 20000 steps are not enough.
template <class Step>
bool StepOn(Step step, const OdeFunction& f, int n, double y[], double& t, double tout, double eps = 1e-8)
{
    std::vector<double> dydx(n), scale(n, 1.0);
    double htry = 1e-3, hdid, hnext = 0;
    for (int i = 0; i < 20000 && t < tout; i++) {
        f(t, y, dydx.data());
        if (!step(y, dydx.data(), n, t, htry, eps, scale.data(), hdid, hnext, f)) return false;
        // Adding up steps can miss tout by the last digits. Without this snap the rest would be
        // tried as a tiny step, and the exact comparison with tout would fail.
        if (tout - t < 1e-12 * tout) t = tout;
        htry = std::min(hnext, tout - t);
    }
    return t == tout;
}

}    // namespace

TEST(Integrators, DecayChain)
{
    struct Case { const char* what; Solver solve; double tolerance; };
    // The lambdas bind the step routine and leave eps at its default of 1e-8. Errors of the many
    // single steps add up, so these two get wider tolerances than the other three.
    const Case cases[] = {
        {"Runge-Kutta-Fehlberg", Rkf45, 1e-9},
        {"Adams", Adams, 1e-9},
        {"odeint", Odeint, 1e-9},
        {"Rosenbrock", [](auto&&... a) { return StepOn(StiffRosenbrock2, a...); }, 1e-5},
        {"extrapolation", [](auto&&... a) { return StepOn(StifbsExtrapolation2, a...); }, 1e-6},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        double N[] = {1, 0, 0}, t = 0;
        // N and t carry over from one goal to the next, so each later check also contains the
        // errors of the earlier legs.
        for (const double tout : {0.01, 1.0, 7.0, 30.0}) {
            ASSERT_TRUE(c.solve(DecayChain, 3, N, t, tout));
            EXPECT_EQ(t, tout);
            for (int i = 0; i < 3; i++) EXPECT_NEAR(N[i], Bateman(i, t), c.tolerance) << "generation " << i << " at " << t;
        }
    }
}

TEST(Integrators, StiffProblem)
{
    // autonomous form for the methods with a numerical Jacobian: x is the second component
    const OdeFunction f = [](double, const double y[], double dydx[]) {
        Stiff(y[1], y, dydx);
        dydx[1] = 1;
    };
    // Counts every evaluation, including those spent on the numerical Jacobian.
    int calls = 0;
    const OdeFunction counted = [&](double t, const double y[], double yp[]) {
        calls++;
        f(t, y, yp);
    };
    for (const bool extrapolation : {false, true}) {
        double y[] = {3, 0}, t = 0;
        calls = 0;
        ASSERT_TRUE(StepOn(extrapolation ? StifbsExtrapolation2 : StiffRosenbrock2, counted, 2, y, t, 10.0, 1e-5));
        EXPECT_NEAR(y[0], std::cos(10), 1e-4) << extrapolation;
        EXPECT_LT(calls, 20000) << "an explicit method needs a million";
    }

    // the Adams method tells that it is the wrong one
    double y = 3, t = 0, relerr = 1e-6, abserr = 1e-6;
    std::vector<double> work(121);
    int iwork[5], flag = 1;
    // A small limit makes the solver give up early. It is shared by all integrators, so the usual
    // 50000 is restored right after the call, before any check.
    SharedIntegratorWork().limit = 500;
    OdeSolve(Stiff, 1, &y, t, 10, relerr, abserr, flag, work.data(), iwork);
    SharedIntegratorWork().limit = 50000;
    EXPECT_EQ(flag, 5);
    EXPECT_EQ(SharedIntegratorWork().count, 500);
    EXPECT_LT(t, 10);
}

TEST(Integrators, FlagsOfRungeKuttaFehlberg)
{
    const OdeFunction decay = [](double, const double y[], double yp[]) { yp[0] = -y[0]; };
    double y = 1, yp, t = 0, relerr = 0;
    testing::internal::CaptureStderr();
    // A relative tolerance of 0 cannot be met: the solver raises relerr to about 1e-12 and returns
    // 3 without having finished. Calling again with flag 3 accepts the new value.
    EXPECT_EQ(R8_RKF45(decay, 1, &y, &yp, t, 1, relerr, 1e-12, 1), 3);
    EXPECT_NEAR(relerr, 1e-12, 1e-15);
    EXPECT_EQ(R8_RKF45(decay, 1, &y, &yp, t, 1, relerr, 1e-12, 3), 2);
    EXPECT_NEAR(y, std::exp(-1), 1e-10);
    // Flag 9 does not exist, and 6 may not be handed back without a change; both yield 8 and leave
    // y and t usable for the calls that follow.
    EXPECT_EQ(R8_RKF45(decay, 1, &y, &yp, t, 2, relerr, 1e-12, 9), 8);
    EXPECT_EQ(R8_RKF45(decay, 1, &y, &yp, t, 2, relerr, 1e-12, 6), 8) << "nothing was changed; the program lives on";
    // A start with tout equal to t only evaluates the slope once, hence the count of 1.
    EXPECT_EQ(R8_RKF45(decay, 1, &y, &yp, t, t, relerr, 1e-12, 1), 2);
    EXPECT_EQ(SharedIntegratorWork().count, 1);

    SharedIntegratorWork().limit = 20;
    EXPECT_EQ(R8_RKF45(decay, 1, &y, &yp, t, 20, relerr, 1e-12, 1), 4);
    SharedIntegratorWork().limit = 50000;
    EXPECT_EQ(R8_RKF45(decay, 1, &y, &yp, t, 20, relerr, 1e-12, 4), 2);
    EXPECT_NEAR(y, std::exp(-20), 1e-12);

    int flag = 2, calls = 0;
    // Asking for output far more often than the steps require ends in flag 7. The loop stops on
    // any flag but 2, and the checks below tell which one it was and that it took at least 100
    // calls.
    while (flag == 2) {
        flag = R8_RKF45(decay, 1, &y, &yp, t, t + 1e-6, relerr, 1e-12, 2);
        calls++;
    }
    EXPECT_EQ(flag, 7);
    EXPECT_GE(calls, 100);

    // a solution that vanishes has no relative error
    y = 0;
    relerr = 1e-6;
    // With y = 0 and no absolute tolerance the permitted error is zero, which gives flag 5. A
    // positive abserr with the same flag lets it continue.
    EXPECT_EQ(R8_RKF45(decay, 1, &y, &yp, t, t + 1, relerr, 0, 1), 5);
    EXPECT_EQ(R8_RKF45(decay, 1, &y, &yp, t, t + 1, relerr, 1e-9, 5), 2);
    testing::internal::GetCapturedStderr();
}

TEST(Integrators, BadInputOfTheAdamsMethodReturns)
{
    struct Case { const char* message; int neqn; double tout, relerr, abserr; int flag; };
    // Each row breaks one rule, while t starts at 0: tout = 0 is therefore no interval at all. The
    // last row claims to continue a run, but work is filled with 9.0, so the old T found there
    // cannot match.
    const Case cases[] = {{"  NEQN < 1.\n", 0, 1, 1e-6, 1e-6, 1},
                          {"  T = TOUT.\n", 1, 0, 1e-6, 1e-6, 1},
                          {"  RELERR < 0 or ABSERR < 0.\n", 1, 1, -1, 1e-6, 1},
                          {"  max ( RELERR, ABSERR ) <= 0.\n", 1, 1, 0, 0, 1},
                          {"  IFLAG = 0 on input.\n", 1, 1, 1e-6, 1e-6, 0},
                          {"  IFLAG is not 1, and T is not equal to TOLD.\n", 1, 1, 1e-6, 1e-6, 2}};
    for (const Case& c : cases) {
        double y = 1, t = 0, relerr = c.relerr, abserr = c.abserr;
        std::vector<double> work(121, 9.0);
        int iwork[5] = {}, flag = c.flag;
        testing::internal::CaptureStderr();
        OdeSolve(Stiff, c.neqn, &y, t, c.tout, relerr, abserr, flag, work.data(), iwork);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), std::string("\nDE - Fatal error!\n") + c.message);
        EXPECT_EQ(flag, 6);
    }

    // tolerances below the digits of a double come back raised
    double y = 1, t = 0, relerr = 1e-20, abserr = 1e-20;
    std::vector<double> work(121);
    int iwork[5], flag = 1;
    const OdeFunction decay = [](double, const double v[], double yp[]) { yp[0] = -v[0]; };
    // The first call only raises both tolerances and returns 3. The second takes them as they came
    // back and reaches the end.
    OdeSolve(decay, 1, &y, t, 1, relerr, abserr, flag, work.data(), iwork);
    EXPECT_EQ(flag, 3);
    EXPECT_GT(relerr, 1e-17);
    OdeSolve(decay, 1, &y, t, 1, relerr, abserr, flag, work.data(), iwork);
    EXPECT_EQ(flag, 2);
    EXPECT_NEAR(y, std::exp(-1), 1e-13);
}

TEST(Integrators, OdeintTellsWhenItFails)
{
    testing::internal::CaptureStderr();
    double y = 3;
    int nok, nbad;
    // Pull keeps the steps so short that the step count runs out. On failure y must still hold its
    // starting value, here and for the slopes that are not numbers.
    EXPECT_EQ(odeint(&y, 1, 0, 10, 1e-8, 10, 0, nok, nbad, Stiff), OdeStatus::Failed);
    EXPECT_EQ(y, 3);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("Too many steps in routine odeint"));

    testing::internal::CaptureStderr();
    const OdeFunction nonsense = [](double, const double[], double yp[]) { yp[0] = std::nan(""); };
    EXPECT_EQ(odeint(&y, 1, 0, 10, 1e-8, 10, 0, nok, nbad, nonsense), OdeStatus::Failed);
    EXPECT_EQ(y, 3);
    double N[] = {1, 0, 0};
    // A smallest step of 0.5 is too coarse for 1e-8. The integration still finishes, but says that
    // the accuracy was not kept.
    EXPECT_EQ(odeint(N, 3, 0, 1, 1e-8, 1, 0.5, nok, nbad, DecayChain), OdeStatus::Inaccurate);
    testing::internal::GetCapturedStderr();

    // The trace may hold five points, far fewer than a spacing of 0.1 over a length of 20 would
    // fill. The start and the end must be among them all the same.
    OdeTrace trace{5, 0.1};
    double M[] = {1, 0, 0};
    EXPECT_EQ(odeint(M, 3, 0, 20, 1e-8, 0.1, 0, nok, nbad, DecayChain, &trace), OdeStatus::Done);
    ASSERT_EQ(trace.x.size(), 5u);
    EXPECT_EQ(trace.x.front(), 0);
    EXPECT_EQ(trace.x.back(), 20);
    EXPECT_NEAR(trace.y[2][0], std::exp(-0.5 * trace.x[2]), 1e-6);
}

TEST(Integrators, Demonstrations)
{
    const auto output = [](void (*run)()) {
        testing::internal::CaptureStdout();
        run();
        return testing::internal::GetCapturedStdout();
    };
    EXPECT_THAT(output(TEST04), testing::HasSubstr("  Y' = 0.25 * Y * ( 1 - Y / 20 )\n"));
    EXPECT_THAT(output(TEST05), testing::HasSubstr("   2       6.28319             1  "));
    EXPECT_THAT(output(TEST06), testing::HasSubstr("SINGLE STEP"));

    // all four come to the same end, with a last step to x = 50
    for (void (*run)() : {RunStiffTestA, RunStifbsTestA, RunStiffTestB, RunStifbsTestB}) {
        const std::string text = output(run);
        // Cuts out the last line. The search begins at size - 2 to skip the newline that closes
        // the text; if there is no other newline, npos + 1 wraps to 0 and the whole text is taken.
        const std::string last = text.substr(text.rfind('\n', text.size() - 2) + 1);
        int count;
        double x, htry, hnext, y1, y2, y3;
        ASSERT_EQ(std::sscanf(last.c_str(), "%d %lf %lf %lf %lf %lf %lf", &count, &x, &htry, &hnext, &y1, &y2, &y3), 7) << text;
        // The line shows x before the step, so the step tried must be added to arrive at 50.
        EXPECT_NEAR(x + htry, 50, 1e-3);
        EXPECT_EQ(y2, 0);
        EXPECT_NEAR(y1, 1 - 1.3e-5, 1e-6);    // 0.013 = 1000 |y3| stops the decay at once
    }
}
