#pragma once

#include <vector>

class Radiation;

// The atoms of every nuclide of a network so many seconds after a start, with its implantation on or off all the while.
// The equations are linear with constant coefficients, so nothing is integrated: the half-lives may lie any number of
// decades apart, or be equal, and every value is good to some six digits however small it is beside the others.
std::vector<std::vector<double>> SolveDecay(const Radiation& network, bool irradiated, const std::vector<double>& start,
                                            const std::vector<double>& times_s);
