// Runge-Kutta-Fehlberg 4(5) in the form of Watts and Shampine.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "numerics/ode/integrators.h"

namespace {

// The floor for relerr: R8_RKF45 raises anything smaller to this plus 2 eps.
constexpr double LeastRelativeError = 1e-12;

// Between two calls of one integration.
struct Integration {
    double relerr = -1, abserr = -1;
    int flag = -1000;      // of the caller
    int problem = -1000;   // 3 to 6: why the last call came back early
    bool started = false;
    double h = -1;
    int denseCalls = -1;   // with an output interval far below the step
    int evaluations = -1;
} state;

// Returns 8 and leaves the state as it was, so a corrected call can still go on.
int Refuse(std::initializer_list<const char*> reasons)
{
    std::fputs("R8_RKF45 - Fatal error!\n", stderr);
    for (const char* reason : reasons) std::fputs(reason, stderr);
    return 8;
}

}    // namespace

IntegratorWork& SharedIntegratorWork()
{
    static IntegratorWork work;
    return work;
}

// Tries one step of h from y, where yp must be the slope at t. Until the last evaluation f5 holds
// the trial point; then f1 holds it and f5 takes the slope. The result goes to s, which may be f1
// itself because the closing loop no longer reads f1.
void R8_Fehl(const OdeFunction& f, int neqn, const double y[], double t, double h, const double yp[], double f1[],
             double f2[], double f3[], double f4[], double f5[], double s[])
{
    for (int k = 0; k < neqn; k++) f5[k] = y[k] + h / 4 * yp[k];
    f(t + h / 4, f5, f1);
    for (int k = 0; k < neqn; k++) f5[k] = y[k] + 3 * h / 32 * (yp[k] + 3 * f1[k]);
    f(t + 3 * h / 8, f5, f2);
    for (int k = 0; k < neqn; k++) f5[k] = y[k] + h / 2197 * (1932 * yp[k] + (7296 * f2[k] - 7200 * f1[k]));
    f(t + 12 * h / 13, f5, f3);
    for (int k = 0; k < neqn; k++) {
        f5[k] = y[k] + h / 4104 * ((8341 * yp[k] - 845 * f3[k]) + (29440 * f2[k] - 32832 * f1[k]));
    }
    f(t + h, f5, f4);
    for (int k = 0; k < neqn; k++) {
        f1[k] = y[k] + h / 20520 * ((-6080 * yp[k] + (9295 * f3[k] - 5643 * f4[k])) + (41040 * f1[k] - 28352 * f2[k]));
    }
    f(t + h / 2, f1, f5);
    for (int k = 0; k < neqn; k++) {
        s[k] = y[k] + h / 7618050 *
                          ((902880 * yp[k] + (3855735 * f3[k] - 1371249 * f4[k])) + (3953664 * f2[k] + 277020 * f5[k]));
    }
}

// Flag 1 starts an integration and 2 goes on with it; a negative flag comes back with -2 after one
// accepted step, or with 2 at tout. Hand y, yp and t back unchanged between calls, since yp is the
// first slope of the next step. The state holds a single integration, so two of them cannot take
// turns.
int R8_RKF45(const OdeFunction& f, int neqn, double y[], double yp[], double& t, double tout, double& relerr,
             double abserr, int flag)
{
    constexpr double eps = R8_Epsilon();
    IntegratorWork& work = SharedIntegratorWork();
    work.count = 0;
    const auto evaluate = [&](double at) {
        f(at, y, yp);
        state.evaluations++;
        work.count++;
    };

    if (neqn < 1) return Refuse({"  Invalid input value of NEQN.\n"});
    if (!(relerr >= 0)) return Refuse({"  Invalid input value of RELERR.\n"});
    if (!(abserr >= 0)) return Refuse({"  Invalid input value of ABSERR.\n"});
    if (flag == 0 || flag > 8 || flag < -2) return Refuse({"  Invalid input.\n"});

    // go on with an integration
    bool start = std::abs(flag) == 1;
    if (!start) {
        if (t == tout && state.problem != 3) return 8;
        if (std::abs(flag) == 2) {
            if (state.problem == 3 || !state.started) {
                flag = state.flag;
                // A first call that only raised relerr has evaluated nothing, so its flag of 1 or
                // -1 comes back and the start is made now.
                start = state.problem == 3 && std::abs(flag) == 1;
            } else if (state.problem == 4) {
                state.evaluations = 0;
            } else if (state.problem == 5 && abserr == 0) {
                return Refuse({"  KFLAG = 5 and ABSERR = 0.0\n"});
            } else if (state.problem == 6 && relerr <= state.relerr && abserr <= state.abserr) {
                return Refuse({"  KFLAG = 6 and\n", "  RELERR <= RELERR_SAVE and\n", "  ABSERR <= ABSERR_SAVE\n"});
            }
        } else if (flag == 3 || flag == 4 || (flag == 5 && abserr > 0)) {
            if (flag == 4) state.evaluations = 0;
            flag = state.flag;
            start = state.problem == 3 && std::abs(flag) == 1;
        } else {
            return Refuse({"  Integration cannot be continued.\n", "  The user did not respond to the output\n",
                           "  value FLAG = 5, 6, 7, or 8.\n"});
        }
    }
    state.flag = flag;
    state.relerr = relerr;
    state.abserr = abserr;
    state.problem = 0;
    const auto comeBack = [](int problem) { return state.problem = problem; };

    if (relerr < 2 * eps + LeastRelativeError) {
        // Raises the caller's own variable, so that the next call with it passes this test.
        relerr = 2 * eps + LeastRelativeError;
        return comeBack(3);
    }

    double dt = tout - t;
    if (start) {
        state.started = false;
        state.denseCalls = 0;
        state.evaluations = 0;
        evaluate(t);
        // Only yp is new here. As started is still false, the next call chooses the first step
        // from this yp.
        if (t == tout) return 2;
    }
    if (!state.started) {
        // a first step that a change of the slopes can hardly spoil
        state.started = true;
        // Begins with the whole interval and shortens it until |yp| h^5 is within the tolerance of
        // each component that has one: slope 1 and tolerance 1e-5 give h = 0.1. Of
        // largestTolerance only zero or not matters; zero leaves just the rounding floor below.
        double h = std::abs(dt), largestTolerance = 0;
        for (int k = 0; k < neqn; k++) {
            const double tolerance = relerr * std::abs(y[k]) + abserr;
            if (!(tolerance > 0)) continue;
            largestTolerance = tolerance;
            if (std::abs(yp[k]) * std::pow(h, 5) > tolerance) h = std::pow(tolerance / std::abs(yp[k]), 0.2);
        }
        if (largestTolerance == 0) h = 0;
        state.h = std::max(h, 26 * eps * std::max(std::abs(t), std::abs(dt)));
        state.flag = flag < 0 ? -2 : 2;
    }
    double h = std::copysign(state.h, dt);
    // Counts calls whose interval is at most half the step. The hundredth returns 7 before any
    // step is made, and the count begins again.
    if (std::abs(h) >= 2 * std::abs(dt) && ++state.denseCalls == 100) {
        state.denseCalls = 0;
        return 7;
    }
    if (std::abs(dt) <= 26 * eps * std::abs(t)) {    // too short for a step
        for (int k = 0; k < neqn; k++) y[k] += dt * yp[k];
        t = tout;
        evaluate(t);
        return 2;
    }

    // With these two factors the error below is measured against relerr times the mean of old and
    // new |y|, plus abserr. For relerr 1e-6, abserr 1e-9 and both values 1, an error of 1.001e-6
    // comes out as 1.
    const double scale = 2 / relerr, ae = scale * abserr;
    std::vector<double> memory(5 * neqn);
    double* const f1 = memory.data();
    double *const f2 = f1 + neqn, *const f3 = f2 + neqn, *const f4 = f3 + neqn, *const f5 = f4 + neqn;
    while (true) {
        bool failed = false, output = false;
        const double hmin = 26 * eps * std::abs(t);
        dt = tout - t;
        // Halving avoids a tiny last step: with h = 0.4 and 0.6 to go, two steps of 0.3 follow.
        if (std::abs(dt) < 2 * std::abs(h)) {    // end at tout, in one step or in two
            output = std::abs(dt) <= std::abs(h);
            h = output ? dt : dt / 2;
        }
        double error;
        while (true) {
            if (state.evaluations > work.limit) {
                state.h = h;
                return comeBack(4);
            }
            // The new values land in f1 while y and yp stay untouched, so a rejected step is
            // repeated from the same point for five more evaluations.
            R8_Fehl(f, neqn, y, t, h, yp, f1, f2, f3, f4, f5, f1);
            state.evaluations += 5;
            work.count += 5;
            double worst = 0;
            for (int k = 0; k < neqn; k++) {
                const double size = std::abs(y[k]) + std::abs(f1[k]) + ae;
                if (size <= 0) {
                    state.h = h;
                    return comeBack(5);
                }
                const double difference = std::abs((-2090 * yp[k] + (21970 * f3[k] - 15048 * f4[k])) +
                                                   (22528 * f2[k] - 27360 * f5[k]));
                const double ratio = difference / size;
                // Written as a negated comparison so that NaN enters too; it becomes 1e300, which
                // rejects the step.
                if (!(ratio <= worst)) worst = std::isfinite(ratio) ? ratio : 1e300;
            }
            error = std::abs(h) * worst * scale / 752400;
            if (error <= 1) break;
            failed = true;
            output = false;
            // An error of 32 gives the factor 0.9 / 2 = 0.45. At 59049 = 9^5 the formula reaches
            // 0.1, where the fixed factor takes over.
            h *= error < 59049 ? 0.9 / std::pow(error, 0.2) : 0.1;
            if (std::abs(h) < hmin) {
                state.h = h;
                return comeBack(6);
            }
        }

        // Takes tout itself, as t + h could miss it by rounding.
        t = output ? tout : t + h;
        std::copy_n(f1, neqn, y);
        evaluate(t);
        // The limit is 0.18^5, where 0.9 / 0.18 is just 5; it also keeps an error of 0 out of the
        // division. After a rejection the step may not grow at once.
        double growth = error > 0.0001889568 ? 0.9 / std::pow(error, 0.2) : 5;
        if (failed) growth = std::min(growth, 1.0);
        h = std::copysign(std::max(growth * std::abs(h), hmin), h);
        state.h = h;
        if (output) return 2;
        if (flag < 0) return -2;
    }
}
