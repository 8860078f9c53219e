// Variable-order Adams predictor-corrector method: L. F. Shampine and M. K. Gordon, Computer Solution of Ordinary
// Differential Equations (Freeman, 1975). The names of the coefficients are theirs, and their indices count from 1.

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "numerics/numericutilities.h"
#include "numerics/ode/integrators.h"

namespace {

// A step shorter than FourU times |x| is lengthened to that size, since x + h could hardly be told
// from x. TwoU times the norm of y stands for the rounding error, below which no tolerance is
// accepted.
constexpr double TwoU = 2 * R8_Epsilon(), FourU = 4 * R8_Epsilon();
constexpr int HighestOrder = 12;

// Errors of the methods of order 1 to 13 at constant step.
constexpr double gstr[] = {0, 0.5, 0.0833, 0.0417, 0.0264, 0.0188, 0.0143, 0.0114, 0.00936, 0.00789, 0.00679, 0.00592,
                           0.00524, 0.00468};

int SignOf(int i) { return i < 0 ? -1 : 1; }

// The state of an integration, laid out in the arrays of the caller.
struct Adams {
    const OdeFunction& f;
    const int neqn;
    double *alpha, *beta, *sig, *v, *w, *g, *psi;    // from 1
    double &phase1, &x, &h, &hold, &start, &told, &delsgn;    // phase1, start: > 0 is true
    double *yy, *wt, *p, *yp, *ypout, *differences;    // from 0
    int &ns, &nornd, &k, &kold, &isnold;

    // The state stays in work and iwork, so a later call that builds a new Adams on the same
    // arrays goes on where the last one stopped. Pointers counted from 1 point one element before
    // their first, so index 0 belongs to a neighbour: psi[0] is phase1. From work[99] on follow 21
    // n doubles, five vectors and the 16 columns of phi.
    Adams(const OdeFunction& function, int n, double work[], int iwork[])
        : f(function), neqn(n), alpha(work - 1), beta(work + 11), sig(work + 23), v(work + 36), w(work + 48),
          g(work + 60), psi(work + 74), phase1(work[74]), x(work[87]), h(work[88]), hold(work[89]), start(work[90]),
          told(work[91]), delsgn(work[92]), yy(work + 99), wt(yy + n), p(wt + n), yp(p + n), ypout(yp + n),
          differences(ypout + n), ns(iwork[0]), nornd(iwork[1]), k(iwork[2]), kold(iwork[3]), isnold(iwork[4])
    {
    }

    // Columns 1 to k + 2 hold differences, at most 14 at order 12. Columns 15 and 16 are therefore
    // free for the rounding errors.
    double* phi(int i) const { return differences + (i - 1) * neqn; }
    double Norm(const double* vector) const
    {
        double sum = 0;
        for (int l = 0; l < neqn; l++) sum += Sqr(vector[l] / wt[l]);
        return std::sqrt(sum);
    }

    bool StepSG(double& eps);
    void IntrpSG(double tout, double* y) const;

private:
    void FindCoefficients();
};

// Coefficients of the formulas for this step; those that a constant step leaves alone are kept.
void Adams::FindCoefficients()
{
    // ns counts the steps of equal size, this one included, up to kold + 1. What belongs to
    // indices below ns is still valid.
    if (h != hold) ns = 0;
    if (ns <= kold) ns++;
    if (k < ns) return;

    beta[ns] = 1;
    alpha[ns] = 1.0 / ns;
    double sum = h * ns;
    sig[ns + 1] = 1;
    // psi[i] is the distance from the new x back over i steps. Example with k = 2, a step of 2
    // after one of 1: psi[1] turns from 1 into 2, beta[2] = 2 / 1, psi[2] = 1 + 2 = 3, alpha[2] =
    // 2/3, sig[3] = 2 x 2/3 = 4/3.
    for (int i = ns + 1; i <= k; i++) {
        const double before = psi[i - 1];
        psi[i - 1] = sum;
        beta[i] = beta[i - 1] * psi[i - 1] / before;
        sum = before + h;
        alpha[i] = h / sum;
        sig[i + 1] = i * alpha[i] * sig[i];
    }
    psi[k] = sum;

    if (ns <= 1) {
        for (int i = 1; i <= k; i++) w[i] = v[i] = 1.0 / (i * (i + 1));
    } else {
        if (k > kold) {    // the order was raised
            // v was not kept up beyond the old order, so the new entry starts from its first value
            // and the entries below it catch up with the earlier alphas.
            v[k] = 1.0 / (k * (k + 1));
            for (int j = 1; j <= ns - 2; j++) v[k - j] -= alpha[j + 1] * v[k - j + 1];
        }
        for (int i = 1; i <= k + 1 - ns; i++) w[i] = v[i] -= alpha[ns] * v[i + 1];
        g[ns + 1] = w[1];
    }
    // Each pass needs one entry of w less and leaves the next g in w[1]. With alpha[2] = 2/3 as
    // above, g[3] = 1/2 - 2/3 x 1/6 = 7/18; equal steps have alpha[2] = 1/2 and give 5/12.
    for (int i = ns + 2; i <= k + 1; i++) {
        for (int j = 1; j <= k + 2 - i; j++) w[j] -= alpha[i - 1] * w[j + 1];
        g[i] = w[1];
    }
}

// One step. false: step or tolerance were too small and have been raised, nothing else happened.
bool Adams::StepSG(double& eps)
{
    double* const y = yy;
    if (std::abs(h) < FourU * std::abs(x)) {
        h = std::copysign(FourU * std::abs(x), h);
        return false;
    }
    const double p5eps = eps / 2;
    const double round = TwoU * Norm(y);
    if (p5eps < round) {
        // Puts eps / 2 just above round, so that the same call passes this test when repeated.
        eps = 2 * round * (1 + FourU);
        return false;
    }
    g[1] = 1;
    g[2] = 0.5;
    sig[1] = 1;
    if (start > 0) {
        f(x, y, yp);
        std::copy_n(yp, neqn, phi(1));
        std::fill_n(phi(2), neqn, 0.0);
        const double sum = Norm(yp);
        double absh = std::abs(h);
        // With eps = 1e-6 and sum = 1 a first step of 0.01 is cut to 0.25 x 1e-3 = 2.5e-4. If sum
        // is 0 the condition is false, and nothing is divided by it.
        if (eps < 16 * sum * h * h) absh = 0.25 * std::sqrt(eps / sum);
        h = std::copysign(std::max(absh, FourU * std::abs(x)), h);
        // No step has this size, so FindCoefficients begins with ns = 1.
        hold = 0;
        k = 1;
        kold = 0;
        start = -1;
        phase1 = 1;
        nornd = 1;
        if (p5eps <= 100 * round) {    // rounding errors are carried along
            nornd = -1;
            std::fill_n(phi(15), neqn, 0.0);
        }
    }

    double absh, erk, erkm1, erkm2;
    int knew;
    for (int failures = 0;;) {
        FindCoefficients();

        // predict
        for (int i = ns + 1; i <= k; i++) {
            for (int l = 0; l < neqn; l++) phi(i)[l] *= beta[i];
        }
        // The old difference k + 1 is kept one column higher; after the step it yields the
        // difference k + 2, from which the error of the next order is estimated.
        std::copy_n(phi(k + 1), neqn, phi(k + 2));
        std::fill_n(phi(k + 1), neqn, 0.0);
        std::fill_n(p, neqn, 0.0);
        // Downwards, because phi(i + 1) must already be the predicted difference when it is added
        // to phi(i).
        for (int i = k; i >= 1; i--) {
            for (int l = 0; l < neqn; l++) {
                p[l] += g[i] * phi(i)[l];
                phi(i)[l] += phi(i + 1)[l];
            }
        }
        for (int l = 0; l < neqn; l++) {
            if (nornd > 0) {
                p[l] = y[l] + h * p[l];
            } else {
                // The error of the last addition is taken off before this one, and the error of
                // this one goes to column 16 for the corrector.
                const double tau = h * p[l] - phi(15)[l];
                p[l] = y[l] + tau;
                phi(16)[l] = (p[l] - y[l]) - tau;
            }
        }
        const double xold = x;
        x += h;
        absh = std::abs(h);
        f(x, p, yp);

        // errors at the orders k, k - 1 and k - 2
        erk = erkm1 = erkm2 = 0;
        for (int l = 0; l < neqn; l++) {
            const double change = yp[l] - phi(1)[l];
            if (k > 2) erkm2 += Sqr((phi(k - 1)[l] + change) / wt[l]);
            if (k >= 2) erkm1 += Sqr((phi(k)[l] + change) / wt[l]);
            erk += Sqr(change / wt[l]);
        }
        if (k > 2) erkm2 = absh * sig[k - 1] * gstr[k - 2] * std::sqrt(erkm2);
        if (k >= 2) erkm1 = absh * sig[k] * gstr[k - 1] * std::sqrt(erkm1);
        const double size = absh * std::sqrt(erk);
        const double error = size * (g[k] - g[k + 1]);
        // This estimate takes the steps for equal and serves the choice of order and step; error
        // alone decides whether the step is accepted. If it is not a number the comparison fails
        // and the step is shortened.
        erk = size * sig[k + 1] * gstr[k];
        knew = k;
        if (k == 2 && erkm1 <= 0.5 * erk) knew = 1;
        if (k > 2 && std::max(erkm1, erkm2) <= erk) knew = k - 1;
        if (error <= eps) break;

        // go back and try half of it; after three failures with order 1 and the best step
        phase1 = -1;
        x = xold;
        for (int i = 1; i <= k; i++) {
            // Upwards this time: phi(i + 1) must still be the predicted value, as it was when it
            // was added.
            for (int l = 0; l < neqn; l++) phi(i)[l] = (phi(i)[l] - phi(i + 1)[l]) / beta[i];
        }
        for (int i = 2; i <= k; i++) psi[i - 1] = psi[i] - h;
        failures++;
        // The fourth failure already had order 1, whose error goes with the square of the step,
        // hence the root: p5eps = 1e-6 and erk = 1e-4 give a factor of 0.1. An infinite erk would
        // make the step 0, so then it is halved.
        h *= failures > 3 && p5eps < 0.25 * erk && std::isfinite(erk) ? std::sqrt(p5eps / erk) : 0.5;
        k = failures >= 3 ? 1 : knew;
        if (std::abs(h) < FourU * std::abs(x) || h == 0) {
            h = std::copysign(FourU * std::abs(x), h);
            eps += eps;
            return false;
        }
    }

    // correct
    kold = k;
    hold = h;
    const double weight = h * g[k + 1];
    for (int l = 0; l < neqn; l++) {
        if (nornd > 0) {
            y[l] = p[l] + weight * (yp[l] - phi(1)[l]);
        } else {
            const double rho = weight * (yp[l] - phi(1)[l]) - phi(16)[l];
            y[l] = p[l] + rho;
            phi(15)[l] = (y[l] - p[l]) - rho;
        }
    }
    f(x, y, yp);
    for (int l = 0; l < neqn; l++) {
        // The difference k + 1 must be stored before the loop below changes phi(1). Adding it to
        // the predicted columns makes them those of the corrected solution, and phi(1) becomes yp.
        phi(k + 1)[l] = yp[l] - phi(1)[l];
        phi(k + 2)[l] = phi(k + 1)[l] - phi(k + 2)[l];
    }
    for (int i = 1; i <= k; i++) {
        for (int l = 0; l < neqn; l++) phi(i)[l] += phi(k + 1)[l];
    }

    // The order always rises at first. Later the error of the next order decides, where the steps were equal long enough
    // to know it.
    if (knew == k - 1 || k == HighestOrder) phase1 = -1;
    if (phase1 > 0) {
        k++;
        erk = 0;
    } else if (knew == k - 1) {
        k--;
        erk = erkm1;
    } else if (k + 1 <= ns) {
        const double erkp1 = absh * gstr[k + 1] * Norm(phi(k + 2));
        if (k > 1 && erkm1 <= std::min(erk, erkp1)) {
            k--;
            erk = erkm1;
        } else if (k == 1 ? erkp1 < 0.5 * erk : erkp1 < erk && k < HighestOrder) {
            k++;
            erk = erkp1;
        }
    }

    double hnew = 2 * h;
    // k is the new order here. With k = 3 and p5eps = 1e-6 the step doubles up to erk = 1e-6 / 16
    // and stays up to 1e-6; erk = 2e-6 shortens it by 0.5^(1/4) = 0.84. Keeping it between these
    // bounds lets ns grow and saves coefficients.
    if (phase1 <= 0 && p5eps < std::ldexp(erk, k + 1)) {
        hnew = h;
        if (p5eps < erk) {
            const double ratio = std::pow(p5eps / erk, 1.0 / (k + 1));
            hnew = std::copysign(std::max(absh * std::clamp(ratio, 0.5, 0.9), FourU * std::abs(x)), h);
        }
    }
    h = hnew;
    return true;
}

// The solution at a place that the last step has passed.
void Adams::IntrpSG(double tout, double* y) const
{
    double gi[HighestOrder + 2], rho[HighestOrder + 2], wi[HighestOrder + 2];
    gi[1] = rho[1] = 1;
    // Zero or against the direction of the integration. With hi = 0 the result is yy itself and
    // the slope phi(1).
    const double hi = tout - x;
    const int ki = kold + 1;
    for (int i = 1; i <= ki; i++) wi[i] = 1.0 / i;
    double term = 0;
    for (int j = 2; j <= ki; j++) {
        const double gamma = (hi + term) / psi[j - 1], eta = hi / psi[j - 1];
        for (int i = 1; i <= ki + 1 - j; i++) wi[i] = gamma * wi[i] - eta * wi[i + 1];
        gi[j] = wi[1];
        rho[j] = gamma * rho[j - 1];
        term = psi[j - 1];
    }
    for (int l = 0; l < neqn; l++) {
        double sum = 0, slope = 0;
        for (int i = ki; i >= 1; i--) {
            sum += gi[i] * phi(i)[l];
            slope += rho[i] * phi(i)[l];
        }
        y[l] = yy[l] + hi * sum;
        ypout[l] = slope;
    }
}

}    // namespace

void OdeSolve(const OdeFunction& f, int neqn, double y[], double& t, double tout, double& relerr, double& abserr,
              int& iflag, double work[], int iwork[])
{
    constexpr int StiffAfter = 50;    // steps in a row with order 4 or less
    const auto refuse = [&](const char* reason) {
        std::fprintf(stderr, "\nDE - Fatal error!\n%s", reason);
        iflag = 6;
    };
    double eps = std::max(relerr, abserr);
    if (neqn < 1) return refuse("  NEQN < 1.\n");
    if (t == tout) return refuse("  T = TOUT.\n");
    if (!(relerr >= 0 && abserr >= 0)) return refuse("  RELERR < 0 or ABSERR < 0.\n");
    if (!(eps > 0)) return refuse("  max ( RELERR, ABSERR ) <= 0.\n");
    if (iflag == 0) return refuse("  IFLAG = 0 on input.\n");
    const int isn = SignOf(iflag);
    iflag = std::abs(iflag);
    Adams s(f, neqn, work, iwork);
    if (iflag != 1) {
        if (t != s.told) return refuse("  IFLAG is not 1, and T is not equal to TOLD.\n");
        if (iflag > 5) {
            iflag = 6;
            return;
        }
    }

    const double del = tout - t;
    // With a positive iflag the steps may run past tout, up to ten times the interval, and the
    // result is interpolated; f must be defined there. A negative one stops them at tout.
    const double tend = isn < 0 ? tout : t + 10 * del;
    // eps times wt gives relerr |y| + abserr. For 1e-6 and 1e-8, eps is 1e-6 and the shares are 1
    // and 0.01, which stay the same when StepSG raises eps.
    const double releps = relerr / eps, abseps = abserr / eps;
    // Starts afresh also after tout was reached with a negative iflag, and when the direction
    // turns.
    if (iflag == 1 || s.isnold < 0 || s.delsgn * del <= 0) {
        s.start = 1;
        s.x = t;
        std::copy_n(y, neqn, s.yy);
        s.delsgn = std::copysign(1, del);
        s.h = std::copysign(std::max(std::abs(tout - s.x), FourU * std::abs(s.x)), tout - s.x);
    }

    IntegratorWork& shared = SharedIntegratorWork();
    shared.count = 0;
    const auto comeBack = [&](int flag, double at, int isnNow) {
        iflag = flag;
        s.told = t = at;
        s.isnold = isnNow;
    };
    for (int lowOrderSteps = 0, stiff = 0;;) {
        // A step of an earlier call may have passed the new tout already; then no step is needed.
        if (std::abs(s.x - t) >= std::abs(del)) {
            s.IntrpSG(tout, y);
            return comeBack(2, tout, isn);
        }
        // StepSG would lengthen such a step and pass tout.
        if (isn < 0 && std::abs(tout - s.x) < FourU * std::abs(s.x)) {    // so close that a straight line will do
            f(s.x, s.yy, s.yp);
            for (int l = 0; l < neqn; l++) y[l] = s.yy[l] + (tout - s.x) * s.yp[l];
            return comeBack(2, tout, isn);
        }
        if (shared.count >= shared.limit) {
            std::copy_n(s.yy, neqn, y);
            return comeBack(isn * (stiff ? 5 : 4), s.x, 1);
        }
        s.h = std::copysign(std::min(std::abs(s.h), std::abs(tend - s.x)), s.h);
        for (int l = 0; l < neqn; l++) s.wt[l] = releps * std::abs(s.yy[l]) + abseps;
        if (!s.StepSG(eps)) {
            relerr = eps * releps;
            abserr = eps * abseps;
            std::copy_n(s.yy, neqn, y);
            return comeBack(isn * 3, s.x, 1);
        }
        shared.count++;
        // One step of order 5 or more starts the count again, but stiff, once set, stays set until
        // the call ends.
        lowOrderSteps = s.kold > 4 ? 0 : lowOrderSteps + 1;
        if (lowOrderSteps >= StiffAfter) stiff = 1;
    }
}
