/*
 * Turns the peaks of a search into comma-separated text and reads the two-dimensional form back as
 * a map for plotting. WriteResultList takes the result as RunPeakSearch leaves it and writes the
 * reported peaks alone. ReadPeakList goes the other way line by line, with ReadPeak splitting each
 * line at its commas.
 */
#include "spectra/search/peaklist.h"

#include "platform/text.h"
#include "spectra/files/formats.h"

#include <algorithm>

std::string WriteResultList(const Spectrum& spectrum, const PeakSearchResult& result)
{
    const int x = spectrum.x.GetExtraDecimals(), y = spectrum.y.GetExtraDecimals();
    // Counts the rejected peaks too, so the numbers can have gaps: with the second of three
    // rejected, 1 and 3 are written.
    int number = 0;
    if (spectrum.dimension == 1) {
        std::string text = " N ,  Area   ,  Amp  , xmean ,  xmax ,  Sigx,   Name,  Good ";
        for (const LinePeak& peak : result.linePeaks)
            if (++number; result.AcceptLinePeak(peak))
                AppendFormat(text, "\n%3d,%9.1f,%7.1f,%7.*f,%7.*f,%7.*f,  *,  1", number, peak.area, peak.amplitude,
                             1 + x, peak.centroid, 1 + x, peak.xOfMaximum, 2 + x, peak.sigma);
        return text;
    }
    std::string text = " N ,   Area   ,   Max   ,  xmean ,  ymean ,  Sigx  ,  Sigy  , nb,   Name,  Good";
    for (const Peak2D& peak : result.chains)
        if (++number; peak.inUse)
            AppendFormat(text, "\n%3d,%10.1f,%9.1f,%8.*f,%8.*f,%8.*f,%8.*f,%3zu,  *,  1", number, peak.area,
                         peak.amplitude, 1 + x, peak.xMean, 1 + y, peak.yMean, 2 + x, peak.sigmaX, 2 + y, peak.sigmaY,
                         peak.members.size() - 1);
    return text;
}

static std::optional<MapPeak> ReadPeak(std::string_view line)
{
    const size_t first = line.find(','), last = line.rfind(',');
    // Equal both for a line with one comma and for a line with none, where each is npos.
    if (first == last) return {};
    MapPeak peak;
    peak.name = Trim(line.substr(0, first));
    std::string_view middle = line.substr(first, last - first), end = line.substr(last);
    double count, good;
    for (double* number : {&peak.value, &peak.amplitude, &peak.x, &peak.y, &peak.sigmaX, &peak.sigmaY, &count})
        if (!TakeNumber(middle, *number)) return {};
    // The name runs to the last comma of the line, so one such as "a,b" is kept whole.
    const size_t label = middle.find(',');
    if (label == middle.npos || !TakeNumber(end, good)) return {};
    // Clamped before the cast, as converting a double outside the range of int is undefined.
    peak.count = static_cast<int>(std::clamp(count, 0.0, 1e9));
    peak.label = Trim(middle.substr(label + 1));
    peak.enabled = good == 1;
    return peak;
}

PeakMap ReadPeakList(std::string_view text, std::string& problem)
{
    std::vector<MapPeak> peaks;
    LineReader lines(text);
    problem.clear();
    // The first Next passes over the header.
    for (lines.Next(); problem.empty() && lines.Next();) {
        if (const std::optional<MapPeak> peak = ReadPeak(lines.line)) peaks.push_back(*peak);
        else if (!Trim(lines.line).empty())
            problem = TellBadLine(lines.number, "the ten columns of a peak are expected");
    }
    PeakMap map(std::move(peaks), 1e-20);
    map.found = true;
    map.colours.logBase = map.colours.linearBase / 2;    // the smallest area
    return map;
}
