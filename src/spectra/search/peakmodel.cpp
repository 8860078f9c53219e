/*
 * Rebuilds a spectrum from the reported peaks of a search, as a sum of Gaussians in the searched
 * window. Bell gives the shape along one axis. In two dimensions Around limits each peak to the
 * channels it can reach, and the product of two bells fills them.
 */
#include "spectra/search/peaksearch.h"

#include <algorithm>
#include <cmath>

// A Gaussian of height 1 out to three sigmas.
static double Bell(double distance, double sigma)
{
    return std::abs(distance) <= 3 * sigma ? std::exp(-0.5 * std::pow(distance / sigma, 2)) : 0;
}

// The channels of the window that it can reach.
static ChannelRange Around(const SpectrumAxis& axis, ChannelRange window, double mean, double sigma)
{
    const auto channel = [&](double place) {
        return static_cast<int>(std::clamp<double>((place - axis.first) / axis.step, window.first, window.last));
    };
    // The cast rounds down, so the upper end gets one step more: with channels 1 wide from 0, mean
    // 10.5 and sigma 1 give 7 to 14, and Bell is zero at those outside 7.5 to 13.5.
    return {channel(mean - 3 * sigma), channel(mean + 3 * sigma + axis.step)};
}

Spectrum MakeModelSpectrum(const Spectrum& spectrum, const PeakSearchResult& result)
{
    Spectrum model = spectrum;
    std::ranges::fill(model.counts, 0);
    if (model.dimension == 1) {
        for (const LinePeak& peak : result.linePeaks)
            for (int j = peak.first; j <= peak.last && result.AcceptLinePeak(peak); ++j) {
                // j counts from the start of the searched window, not of the spectrum.
                const int column = result.columns.first + j;
                model.At(column) += peak.amplitude * Bell(model.x.At(column) - peak.centroid, peak.sigma);
            }
        return model;
    }
    std::vector<double> alongX;
    for (const Peak2D& peak : result.chains) {
        if (!peak.inUse) continue;
        const ChannelRange columns = Around(model.x, result.columns, peak.xMean, peak.sigmaX);
        const ChannelRange rows = Around(model.y, result.rows, peak.yMean, peak.sigmaY);
        alongX.clear();
        // The amplitude goes into this factor alone, so that it counts once in the product with
        // alongY.
        for (int column = columns.first; column <= columns.last; ++column)
            alongX.push_back(peak.amplitude * Bell(model.x.At(column) - peak.xMean, peak.sigmaX));
        for (int row = rows.first; row <= rows.last; ++row) {
            const double alongY = Bell(model.y.At(row) - peak.yMean, peak.sigmaY);
            for (int j = 0; j < columns.GetCount(); ++j) model.At(columns.first + j, row) += alongX[j] * alongY;
        }
    }
    return model;
}
