#pragma once

// Result lists (".bir"): a header line, then a line for each reported peak, numbered by its place among all peaks.

#include "plotdata/contents/peakmap.h"
#include "spectra/search/peaksearch.h"

#include <string_view>

std::string WriteResultList(const Spectrum& spectrum, const PeakSearchResult& result);

// A two-dimensional list, also as the plot window saves it. problem names the first line that is no peak; those before
// it are kept.
PeakMap ReadPeakList(std::string_view text, std::string& problem);
