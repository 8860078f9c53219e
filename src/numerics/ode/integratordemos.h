#pragma once

// Demonstrations of the integrators on test equations, written to the standard output.

// Runge-Kutta-Fehlberg: a logistic curve, a circle, the logistic curve step by step.
void TEST04();
void TEST05();
void TEST06();

// A stiff reaction network of three species up to x = 50: Rosenbrock (A) and extrapolation (B), with the exact (Stiff)
// and the numerical (Stifbs) Jacobian.
void RunStiffTestA();
void RunStifbsTestA();
void RunStiffTestB();
void RunStifbsTestB();
void StiffTestNoop();
void StifbsTestNoop();
