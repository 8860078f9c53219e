#include "evaporation/fissilenucleus.h"

#include <algorithm>
#include <cmath>

double FissileNucleus::GetLDCurvature() const
{
    if (GetN() == 0 || GetA() == 0) return 0;
    // fit to the stiffness data of Mulgin et al., Nucl. Phys. A640 (1998) 375
    const double v = static_cast<double>(GetZ()) * GetZ() / GetA();
    const double exponent = v < 34 ? -1.093364 + 0.082933 * v - 0.0002602 * v * v
                                   : 3.053536 - 0.056477 * v + 0.0002454 * v * v;
    return 8 * std::pow(10, exponent) / (static_cast<double>(GetN()) * GetN());
}

AF_FissileNucleus::AF_FissileNucleus(int region, const Celement& projectile)
{
    struct Guess {
        int lostZ, lostN;
        double crossSection_mb, excitation_MeV;
    };
    static const Guess guesses[4] = {{1, 0, 300, 25}, {4, 2, 1000, 100}, {8, 4, 800, 250}, {0, 0, 1800, 15}};
    const Guess& guess = guesses[std::clamp(region, 0, 3)];
    int Z = projectile.GetZ(), N = projectile.GetN();
    if (region != 3) {
        Z = std::max(Z - guess.lostZ, 4);
        N = std::max(N - guess.lostN, 8);
    }
    SetParameters(Celement(Z, N), guess.crossSection_mb, guess.excitation_MeV, 5);
    isDefault = true;
}

void AF_FissileNucleus::SetParameters(const Celement& nucleus, double crossSection, double excitation, double width)
{
    Celement::Assign(nucleus);
    crossSection_mb = crossSection;
    excitation_MeV = excitation;
    width_MeV = width;
    isDefault = false;
}
