#pragma once

#include <cstdio>

// Fits one of the sample problems 0 to 15 (any other number counts as 0) and writes a readable log of the result, in
// place of a fit whose outcome nobody knows. opts are the five options of the minimiser. Returns the number of
// iterations, negative on failure.
int LevmarSelfTest(std::FILE* log, int problem, bool analyticJacobian, bool boxConstraints, int maxIterations,
                   double opts[5]);
