#pragma once

#include <functional>
#include <vector>

// Integrators of y' = f(t, y). None of them ends the program: they return a flag, and messages go to the standard
// error stream.

// Writes the derivatives of y at t into yp.
using OdeFunction = std::function<void(double t, const double y[], double yp[])>;

// Shared by R8_RKF45 (evaluations of f) and OdeSolve (steps).
struct IntegratorWork {
    int limit = 50000;    // most of them in one call; who lowers it for a while puts it back
    int count = 0;        // of the current or the last call
};
IntegratorWork& SharedIntegratorWork();

// Runge-Kutta-Fehlberg 4(5) from t to tout, for problems that are not stiff. Call with flag 1, or -1 for one step at a
// time, and go on with the flag returned:
//   2 tout reached; -2 one step taken; 3 relerr was too small and has been raised; 4 work limit reached;
//   5 the solution vanished, abserr must be above 0; 6 the accuracy cannot be reached, raise relerr or abserr;
//   7 the output points are too dense, go step by step; 8 bad input.
// Flags 5 to 8 need the change they ask for, else the integration does not go on. One integration at a time.
int R8_RKF45(const OdeFunction& f, int neqn, double y[], double yp[], double& t, double tout, double& relerr,
             double abserr, int flag);

// One step of it: f1 to f5 receive the slopes, s the solution of fifth order.
void R8_Fehl(const OdeFunction& f, int neqn, const double y[], double t, double h, const double yp[], double f1[],
             double f2[], double f3[], double f4[], double f5[], double s[]);

constexpr double R8_Epsilon() { return 2.220446049250313e-16; }
constexpr double R8_Max(double x, double y) { return x > y ? x : y; }
constexpr double R8_Min(double x, double y) { return x < y ? x : y; }
constexpr double R8_Sign(double x) { return x < 0 ? -1 : 1; }
constexpr double R8_Abs(double x) { return x < 0 ? -x : x; }

// Adams method of variable order and step (Shampine and Gordon), the best choice where f is expensive or the accuracy
// high. work holds 100 + 21 neqn doubles, iwork 5 ints; leave both alone while an integration goes on. Start with iflag
// 1 (-1: never past tout) and go on with the flag returned:
//   2 tout reached; 3 relerr and abserr were too small and have been raised; 4 work limit reached; 5 the same, and the
//   equations seem stiff; 6 bad input. After a start with -1 the flags 3 to 5 are negative.
void OdeSolve(const OdeFunction& f, int neqn, double y[], double& t, double tout, double& relerr, double& abserr,
              int& iflag, double work[], int iwork[]);

// What odeint keeps on its way.
struct OdeTrace {
    int capacity = 0;                     // most points kept
    double spacing = 0;                   // least distance between them
    std::vector<double> x;                // abscissae
    std::vector<std::vector<double>> y;    // the solution at each
};

enum class OdeStatus {
    Done,
    Inaccurate,    // x2 reached, but on the way the steps got smaller than hmin
    Failed         // too many steps, or no step is accurate enough; y is what it was
};

// Runge-Kutta with steps that adapt to the accuracy eps, from x1 to x2. h1 is the first step, hmin the smallest; nok and
// nbad count the steps that went well at once and those that had to be shortened.
OdeStatus odeint(double y[], int n, double x1, double x2, double eps, double h1, double hmin, int& nok, int& nbad,
                 const OdeFunction& derivs, OdeTrace* trace = nullptr);

// One step with a look at its error; yscal scales the error of each component. false: no step is accurate enough, x and y
// are what they were.
bool rkqs(double y[], const double dydx[], int n, double& x, double htry, double eps, const double yscal[], double& hdid,
          double& hnext, const OdeFunction& derivs);
void CashKarpStep(const double y[], const double dydx[], int n, double x, double h, double yout[], double yerr[],
                  const OdeFunction& derivs);

// Steps for stiff systems: Rosenbrock method of fourth order and semi-implicit extrapolation. Those with a 1 count
// their arrays from 1 and take the exact Jacobian, those with a 2 count from 0 and take a numerical one, for systems
// that do not depend on x itself. false: no acceptable step was found, x and y are what they were.
using OdeJacobian = std::function<void(double x, const double y[], double dfdx[], double** dfdy, int n)>;
bool StiffRosenbrock1(double y[], double dydx[], int n, double& x, double htry, double eps, const double yscal[],
                      double& hdid, double& hnext, const OdeFunction& derivs, const OdeJacobian& jacobian);
bool StiffRosenbrock2(double y[], double dydx[], int n, double& x, double htry, double eps, const double yscal[],
                      double& hdid, double& hnext, const OdeFunction& derivs);
bool StifbsExtrapolation1(double y[], double dydx[], int n, double& x, double htry, double eps, const double yscal[],
                          double& hdid, double& hnext, const OdeFunction& derivs, const OdeJacobian& jacobian);
bool StifbsExtrapolation2(double y[], double dydx[], int n, double& x, double htry, double eps, const double yscal[],
                          double& hdid, double& hnext, const OdeFunction& derivs);

// Forward differences, f0 being the derivatives at y; y is changed meanwhile and put back.
void NumericalJacobian2(int n, double x, double y[], const double f0[], double** dfdy, const OdeFunction& derivs);
