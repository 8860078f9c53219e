#pragma once

// What is left in a material that nuclei were implanted into: an irradiation at constant rates, then a time of decay.
// Times, tolerances, integrator and the bounds of the half-lives are those of the options. Times in s.

#include "reactions/radiation.h"
#include "reactions/residues/implantlist.h"

class User;

constexpr int MostResiduePoints = 10000;    // of each phase

enum class ImplantMode { OneNucleus = 0, ListFile = 1, Detector = 2 };

struct ResidueSource {
    ImplantMode mode = ImplantMode::OneNucleus;
    ImplantList isotopes = {};
    std::string name = {};    // of the file or the detector
};

struct ResidueResults {
    ResidueSource source;       // as it was given
    ImplantList outsiders = {}; // those of it that were left out
    double totalRate_pps = 0;   // of the others
    Radiation network;          // the nuclides reached; its values are the atoms at the final time

    // Points 0 to implantPoints are the irradiation.
    std::vector<double> times = {}, activity = {};    // decays per second
    std::vector<std::vector<double>> atoms = {};      // by point, then by nuclide; 0 below the threshold

    // As the run used them.
    int model = 0, implantPoints = 0, decayPoints = 0;
    double decayTime = 0, absoluteError = 0, relativeError = 0, threshold = 0;
    double shortestHalfLife = 0, longestHalfLife = 0;

    // The interval of the irradiation and of the decay in which the integrator reached its work limit; -1: none.
    // From there on the equations are solved without it.
    int stiffFrom[2] = {-1, -1};
};

// Nothing when the user was told of a fault, or pressed Esc. The network is that of all nuclides.
std::optional<ResidueResults> CalcResidues(User& user, Radiation& fullNetwork, const ResidueSource& source);
