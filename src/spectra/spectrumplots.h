#pragma once

// Plots of a spectrum and of the peaks found in it. Marker bands show the window of the search.

#include "plotdata/plot.h"
#include "spectra/search/peaksearch.h"

Plot MakeSpectrumPlot(const Spectrum& spectrum, const std::string& fileName, const PeakSearchSettings& settings);

// In one dimension the model; in two the peaks of the result file, with the names that the user has saved there.
// problem tells what could not be read of it.
Plot MakeFoundPeaksPlot(const Spectrum& spectrum, const std::string& fileName, const PeakSearchSettings& settings,
                        const PeakSearchResult& result, const std::string& resultFile, std::string& problem);
