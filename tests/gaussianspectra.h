#pragma once

#include "spectra/spectrum.h"

#include <cmath>
#include <numbers>
#include <random>

// A peak of a made-up spectrum, in channels.
struct KnownPeak {
    double height, x, sigmaX, y = 0, sigmaY = 0;

    double GetArea() const
    {
        const double root = std::sqrt(2 * std::numbers::pi);
        return height * root * sigmaX * (sigmaY > 0 ? root * sigmaY : 1);
    }
};

inline Spectrum WithPeaks(Spectrum spectrum, const std::vector<KnownPeak>& peaks)
{
    const auto bell = [](double d, double sigma) { return sigma > 0 ? std::exp(-d * d / (2 * sigma * sigma)) : 1; };
    for (int row = 0; row < spectrum.y.count; ++row)
        for (int column = 0; column < spectrum.x.count; ++column) {
            double sum = 0;
            for (const KnownPeak& p : peaks) sum += p.height * bell(column - p.x, p.sigmaX) * bell(row - p.y, p.sigmaY);
            spectrum.At(column, row) = std::round(sum);
        }
    return spectrum;
}

inline Spectrum WithNoise(Spectrum spectrum, double background = 0)
{
    std::mt19937 random(7);
    for (double& count : spectrum.counts)
        if (count + background > 0) count = std::poisson_distribution<int>(count + background)(random);
    return spectrum;
}
