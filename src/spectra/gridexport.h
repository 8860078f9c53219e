#pragma once

#include <string>

class CountGrid;

// The bins of a plot as a two-dimensional spectrum file: ZARL ASCII, by channel numbers, for a name that ends in
// ".spa"; else plain ASCII, by the centres of the bins.
std::string WriteGridAsSpectrum(const CountGrid& grid, const std::string& fileName);
