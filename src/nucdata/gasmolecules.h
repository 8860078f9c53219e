#pragma once

#include <map>

// Molecules that the formula of a gas stands for, by its atoms of each element Z: 1 for CH4, 10 for the mixture Ar9CH4,
// 100 for air as N156O42Ar. Atom counts do not tell mixtures from compounds, so a formula counts as the fewest known
// gases that make it up, and as one molecule when there are none.
double CountGasMolecules(std::map<int, int> atoms);
