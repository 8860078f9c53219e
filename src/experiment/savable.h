#pragma once

#include <string>

class BEAM;
class BLOCK;
class Compound;
class Cproj;

// What a dialog accepts has to come back from a saved file. These tell the values that the reader would refuse, a line
// for each with its key; "" when there are none. The limits stand with the keys and nowhere else.
std::string FindUnsavable(BLOCK& block);
std::string FindUnsavable(const Compound& material, bool mayBeReversed = false);
std::string FindUnsavable(Cproj projectile, BEAM emittance, BEAM offset);

// For the dialogs that set a length at once, or only on OK.
constexpr double LongestBlock_m = 1e5;
