#pragma once

// Spectrum files. Dimension and extension give the format; any other name means ASCII text.
//
//     const SpectrumReading reading = ReadSpectrum({2, "run.spa"});
//     if (!reading.message.empty()) ...    // also beside a spectrum, when only a part of the file could be read

#include "spectra/spectrum.h"

#include <optional>
#include <string_view>

// Names a spectrum file.
struct G_spectre {
    int dimension = 2;
    std::string fileName = {};

    SpectrumFormat GetFormat() const;
    ElementKind GetKind() const;      // that the format has unless the file says otherwise
    const char* GetFilter() const;    // of the file dialogs
};

inline constexpr char UnsupportedFormatText[] = "This spectr format doesn't support yet. Sorry.";

struct SpectrumReading {
    std::optional<Spectrum> spectrum;    // a ZARL file says itself which dimension it has
    std::string message;                 // with file and line
};
SpectrumReading ReadSpectrum(const G_spectre& file);
SpectrumReading ParseSpectrum(const G_spectre& file, std::string_view content);

struct SpectrumWriting {
    bool written = false;
    std::string message;    // why not, or that counts were too large for the format
};
// Text formats cut off the fractions of a spectrum of whole counts. A new GANIL header takes the next run number.
SpectrumWriting WriteSpectrum(const Spectrum& spectrum, const std::string& fileName, int* nextRunNumber = nullptr);

// Where a peak search on this file puts its model and its list: in the same directory, and never in the file itself.
std::string DeriveModelName(const G_spectre& input);
std::string DeriveResultName(const G_spectre& input);
