#pragma once

// A measured spectrum: counts on a grid of channels in one or two dimensions. Every channel has one place, its centre;
// drawing, gates and the peak search all use it.

#include <string>
#include <vector>

class CountGrid;

enum class SpectrumFormat { Ascii, ZarlAscii, ZarlBinary, Surpher, Ganil, RootMacro };

enum class ElementKind { Word = 0, Long, Float, Double };
extern const char* const ElementKindNames[4];    // "I*2", "I*4", "F*4", "D*8"

struct SpectrumAxis {
    static SpectrumAxis OfCentres(int count, double first, double last);
    static SpectrumAxis OfEdges(int count, double low, double high);
    // Limits in whole units of the converter, both included; a channel may hold several of them.
    static SpectrumAxis OfChannelNumbers(int count, double lowest, double highest);

    double At(int channel) const { return places.empty() ? first + channel * step : places[channel]; }
    double GetLowEdge() const { return first - step / 2; }
    double GetHighEdge() const { return first + (count - 0.5) * step; }
    bool IsValid() const;
    int GetExtraDecimals() const;    // that numbers on this axis need beyond those of whole channels

    int count = 1;
    double first = 0, step = 1;         // centre of channel 0, width of a channel
    double min = 0, max = 0;    // the limits that the user is shown: outer edges or outer channels, by the format
    bool limitsAreEdges = false;
    std::vector<double> places = {};    // ascending, where a file gives each channel its own; step is then their mean
    std::string name = {};
};

struct Spectrum {
    static constexpr long long MostChannels = 1 << 26;

    // Empty. Axes without a name get "X" and "Y", or "Events".
    explicit Spectrum(SpectrumAxis x);
    Spectrum(SpectrumAxis x, SpectrumAxis y);
    explicit Spectrum(const CountGrid& grid);    // the bins of a plot

    double& At(int column, int row = 0) { return counts[size_t(row) * x.count + column]; }
    double At(int column, int row = 0) const { return counts[size_t(row) * x.count + column]; }
    bool HoldsWholeCounts() const { return kind == ElementKind::Word || kind == ElementKind::Long; }
    void WidenKind();    // until it holds all counts as they are

    int dimension;
    SpectrumAxis x, y;
    std::vector<double> counts;    // row after row
    std::string name;
    ElementKind kind = ElementKind::Long;
    SpectrumFormat source = SpectrumFormat::Ascii;    // of the file that it was read from
    std::string header;                               // of a binary one; a file of the same format gets it again
};
