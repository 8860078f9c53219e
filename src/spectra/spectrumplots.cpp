/*
 * Makes the plots of a spectrum and of the peaks found in it. Both public functions take from
 * BeginPlot a plot with title lines, one pane and the markers of the search window, then add axes
 * and content. For one dimension the content is a curve, of the counts or of the model; for two it
 * is a count grid or a map of peaks. That map comes from the result file and not from the search
 * result passed in, so the file has to be written first.
 */
#include "spectra/spectrumplots.h"

#include "platform/files.h"
#include "platform/text.h"
#include "spectra/search/peaklist.h"

#include <algorithm>

namespace {

constexpr PanePlace WithLegend{0, 1000, 900, 0};
constexpr double DecadeStep = 0.33;

// A unit of the axis, or a channel where that is less.
double GetMargin(const SpectrumAxis& axis) { return std::min(axis.step, 1.0); }

// Starts from the outer edges, which lie half a step beyond the centres of the first and last
// channel.
AxisScale AroundChannels(const SpectrumAxis& axis, double margin)
{
    return {axis.name, {axis.GetLowEdge() - margin, axis.GetHighEdge() + margin}};
}

// Uses the limits that the user is shown, which can be places of the outer channels and not their
// edges.
AxisScale AroundLimits(const SpectrumAxis& axis)
{
    return {axis.name, {axis.min - GetMargin(axis), axis.max + GetMargin(axis)}};
}

Curve MakeCurve(const Spectrum& spectrum)
{
    Curve curve(" ");
    for (int i = 0; i < spectrum.x.count; ++i) curve.Add(spectrum.x.At(i), spectrum.At(i));
    return curve;
}

Plot BeginPlot(PlotKind kind, const Spectrum& spectrum, const std::string& fileName, const PeakSearchSettings& settings)
{
    const bool flat = spectrum.dimension == 1;
    Plot plot{kind, fileName};
    // Otherwise the first line stays empty, and MakeFoundPeaksPlot names the result file there.
    if (spectrum.source == SpectrumFormat::Ganil || spectrum.source == SpectrumFormat::RootMacro)
        plot.lines[0] = spectrum.name;
    plot.lines[1] = Format("Xsize=%d", spectrum.x.count) + (flat ? "" : Format("     Ysize=%d", spectrum.y.count));
    TMyPlot& pane = plot.AddPane(flat ? PanePlace() : WithLegend);
    pane.unit = "counts";
    // Half width and centre of the window: 100 to 300 gives 100 and 200.
    pane.SetXMarker((settings.x.max - settings.x.min) / 2, (settings.x.max + settings.x.min) / 2);
    if (!flat) pane.SetYMarker((settings.y.max - settings.y.min) / 2, (settings.y.max + settings.y.min) / 2);
    return plot;
}

std::string TellSettings(const Spectrum& spectrum, const PeakSearchSettings& s)
{
    const auto number = [](int decimals, double value) { return TidyNumberText(Format("%.*f", decimals, value)); };
    const bool flat = spectrum.dimension == 1;
    std::string text = "Input: Sx=" + number(1 + spectrum.x.GetExtraDecimals(), s.x.sigma);
    // The brace opened here is closed in the last return, which one dimension does not reach.
    if (!flat) text += "  Sy=" + number(1 + spectrum.y.GetExtraDecimals(), s.y.sigma) + Format("    { %d", s.minbipeak);
    for (double value : {s.level, s.sigave, s.piklev}) text += "   " + number(2, value);
    if (flat) return text;
    return text + Format(" }   { %d   %s   %d  %s }", s.bi_step, number(2, s.siglevel).c_str(), s.stepave,
                         number(1, s.coefsi).c_str());
}

}  // namespace

Plot MakeSpectrumPlot(const Spectrum& spectrum, const std::string& fileName, const PeakSearchSettings& settings)
{
    const SpectrumAxis &x = spectrum.x, &y = spectrum.y;
    Plot plot =
        BeginPlot(spectrum.dimension == 1 ? PlotKind::Spectrum1D : PlotKind::Spectrum2D, spectrum, fileName, settings);
    TMyPlot& pane = plot.panes.front();
    if (spectrum.dimension == 1) {
        const auto [least, most] = std::ranges::minmax(spectrum.counts);
        // The lower bounds keep the range positive and not empty: counts that are all zero give
        // 0.1 to 1, counts from 50 to 400 give 49.5 to 440.
        pane.SetupAxes(AroundChannels(x, 0), {y.name, {std::max(0.99 * least, 0.1), std::max(1.1 * most, 1.0)}},
                       Headroom::Wide);
        pane.SetCurves({MakeCurve(spectrum)}, {.legend = Legend::None, .method = CurveMethod::HorizontalSteps})
            .spectrum = true;
        return plot;
    }
    pane.SetupAxes(AroundChannels(x, GetMargin(x)), AroundChannels(y, GetMargin(y)));
    CountGrid& grid = pane.content.emplace<CountGrid>(CountGrid::Holds::Spectrum, x.count,
                                                      ValueRange{x.GetLowEdge(), x.GetHighEdge()}, y.count,
                                                      ValueRange{y.GetLowEdge(), y.GetHighEdge()});
    // Copies in one run, which relies on the grid storing its cells row after row as counts does.
    std::ranges::copy(spectrum.counts, &grid.At(0, 0));
    grid.colours.decadeStep = DecadeStep;
    grid.colours.linearBase = 0;
    // A maximum below twice SpectrumLevels gives a step of 1, since the quotient is rounded down.
    grid.colours.linearStep = std::max(std::floor(std::ranges::max(spectrum.counts) / CountGrid::SpectrumLevels), 1.0);
    return plot;
}

Plot MakeFoundPeaksPlot(const Spectrum& spectrum, const std::string& fileName, const PeakSearchSettings& settings,
                        const PeakSearchResult& result, const std::string& resultFile, std::string& problem)
{
    const bool flat = spectrum.dimension == 1;
    Plot plot = BeginPlot(flat ? PlotKind::Peaks1D : PlotKind::Peaks2D, spectrum, fileName, settings);
    if (plot.lines[0].empty()) plot.lines[0] = "Result file: " + resultFile;
    AppendFormat(plot.lines[1], "  Global: Sum=%.2e;  Xsigma=%.*f", result.totalArea, 2 + spectrum.x.GetExtraDecimals(),
                 result.meanSigmaX);
    if (!flat) AppendFormat(plot.lines[1], ";  Ysigma=%.*f", 2 + spectrum.y.GetExtraDecimals(), result.meanSigmaY);
    plot.lines[2] = TellSettings(spectrum, settings);

    TMyPlot& pane = plot.panes.front();
    problem.clear();
    if (flat) {
        const Spectrum model = MakeModelSpectrum(spectrum, result);
        // A model without reported peaks is all zero and gets an axis from 0 to 1.1.
        pane.SetupAxes(AroundLimits(model.x), {model.y.name, {0, 1.1 * std::max(std::ranges::max(model.counts), 1.0)}},
                       Headroom::Slight);
        pane.SetSingleCurve(MakeCurve(model), {.legend = Legend::None});
        return plot;
    }
    pane.SetupAxes(AroundLimits(spectrum.x), AroundLimits(spectrum.y));
    const std::optional<std::string> list = ReadTextFile(resultFile);
    PeakMap& map = pane.content.emplace<PeakMap>(ReadPeakList(list.value_or(""), problem));
    // Has to follow ReadPeakList, which clears problem and takes the empty text given for an
    // unreadable file as an empty list. The map then has no peaks.
    if (!list) problem = "Reading error!\n" + resultFile + " cannot be opened";
    else if (!problem.empty()) problem.insert(0, ExtractFileName(resultFile, true) + ", ");
    map.colours.decadeStep = DecadeStep;
    map.rings = 3;
    map.fileName = resultFile;
    return plot;
}
