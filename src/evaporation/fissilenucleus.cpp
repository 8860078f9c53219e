#include "evaporation/fissilenucleus.h"

#include "numerics/numericutilities.h"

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

std::vector<FissileNucleus> SpreadOverPrefragments(const FissileNucleus& mean, double width_MeV)
{
    // A region is cut out of a spectrum that falls with the energy: Gauss's five points of a falling triangle.
    constexpr struct {
        double deviation, weight;    // in sigma
    } points[] = {
        {-1.24531, 0.193563}, {-0.57411, 0.334349}, {0.44396, 0.292774}, {1.53639, 0.147818}, {2.41038, 0.031496}};
    // What each abraded nucleon adds to the excitation and to its spread: Gaimard and Schmidt, Nucl. Phys. A531 (1991)
    // 709.
    constexpr double perNucleon_MeV = 13.3, spreadPerNucleon_MeV = 9.6;

    const double sigma = std::min(width_MeV, mean.excitation_MeV / M_SQRT2);
    if (!(sigma > 0) || mean.GetA() <= 0) return {mean};

    std::vector<FissileNucleus> result;
    const double protonShare = static_cast<double>(mean.GetZ()) / mean.GetA();
    // What the holes of the mean number of abraded nucleons do not explain of the width comes from other numbers. A
    // narrow region, such as that of electromagnetic excitation, has hardly lost any.
    const double byWidth = Sqr(sigma / spreadPerNucleon_MeV);
    const double meanAbraded = std::min(mean.excitation_MeV / perNucleon_MeV, byWidth);
    const double lostPerSigma = (1 - meanAbraded / byWidth) * sigma / perNucleon_MeV;
    for (const auto& point : points) {
        const double energy = mean.excitation_MeV + point.deviation * sigma;
        const int lost = static_cast<int>(std::lround(point.deviation * lostPerSigma));
        const int A = mean.GetA() - lost;
        // Chance decides which of the abraded nucleons were protons. Fission picks among the prefragments by their
        // charge, which leaves about half of that variance.
        const double variance = 0.5 * std::max(meanAbraded + lost, 0.0) * protonShare * (1 - protonShare);
        const double centre = A * protonShare, scale = std::sqrt(2 * std::max(variance, 1e-4));
        const std::size_t first = result.size();
        double sum = 0;
        for (int Z = 1; Z < A; Z++) {
            const double share = (std::erf((Z + 0.5 - centre) / scale) - std::erf((Z - 0.5 - centre) / scale)) / 2;
            if (share < 0.005) continue;
            result.emplace_back(Celement(Z, A - Z), share, energy);
            sum += share;
        }
        if (sum == 0) result.emplace_back(mean, sum = 1, energy);
        for (std::size_t i = first; i < result.size(); i++)
            result[i].crossSection_mb *= mean.crossSection_mb * point.weight / sum;
    }
    return result;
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
