#pragma once

#include <string>
#include <vector>

enum class WindowShape { Gaussian = 0, Rectangle = 1, FallingTriangle = 2, RisingTriangle = 3, Skewed = 4 };

// A nucleus with a window of excitation energies; of a Gaussian the bounds are those at half maximum. Skewed, which
// no file has, is the gamma distribution with the mean and the width of that Gaussian: it fades out towards 0.
struct ExcitedNucleus {
    int Z, N;
    double crossSection_mb;
    double lower_MeV, upper_MeV;
    WindowShape shape = WindowShape::Gaussian;
};

struct SampledEnergy {
    double energy_MeV, weight;
};

// Nuclei of one kind that turn equally fast. The weights of their excitation energies are cross sections (mb).
struct SpinGroup {
    int Z = 0, N = 0;
    double angularMomentum = 0;    // hbar
    std::vector<SampledEnergy> energies;
};

// Reads a ".csev" file: Z, N, cross section (mb), its error, window shape "R0" to "R3" and bounds (MeV) in each line,
// comments after "!". The problem text says what was wrong with it; "" for nothing.
std::vector<ExcitedNucleus> ReadInitialSet(const std::string& path, std::string& problem);
