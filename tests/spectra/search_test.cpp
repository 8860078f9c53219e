/*
 * Checks the peak search on spectra whose peaks are known beforehand. Gaussians are planted by
 * height, place and width in channels, Search runs with a width of 3.5 channels, and the peaks
 * found are converted back to channels for the comparison. Two-dimensional results are chains, of
 * which some may be out of use; one-dimensional results are line peaks, which also stay in the
 * list when they aren't accepted. The same results then feed the model spectrum, the result list
 * and the plots.
 */
#include "platform/files.h"
#include "plotdata/measure/tables.h"
#include "spectra/files/spectrumfile.h"
#include "spectra/search/peaklist.h"
#include "spectra/spectrumplots.h"

#include "gaussianspectra.h"
#include "testexperiment.h"

namespace {

using PeakSearch = TestExperiment;

// Height, then place and width in x, then in y. The first two share their x and are told apart
// only along y.
const std::vector<KnownPeak> Planted = {
    {40000, 30.3, 3, 25.6, 4}, {900, 30.3, 3.5, 70.2, 3}, {3000, 85.5, 4, 48.9, 3.5}};

Spectrum Plane()
{
    return WithPeaks({SpectrumAxis::OfEdges(120, 2.4, 2.7), SpectrumAxis::OfChannelNumbers(100, 500, 699)}, Planted);
}

// Overwrites both widths in the settings passed in, given in units of the axes. ClampTo has to
// follow, as it fits the windows to this spectrum.
PeakSearchResult Search(const Spectrum& spectrum, PeakSearchSettings settings = {})
{
    settings.x.sigma = 3.5 * spectrum.x.step, settings.y.sigma = 3.5 * spectrum.y.step;
    settings.x.ClampTo(spectrum.x), settings.y.ClampTo(spectrum.y);
    return RunPeakSearch(spectrum, settings).value();
}

// Works on its own copy, drops the chains out of use and puts the largest area first.
std::vector<Peak2D> Reported(PeakSearchResult result)
{
    std::erase_if(result.chains, [](const Peak2D& peak) { return !peak.inUse; });
    std::ranges::sort(result.chains, {}, [](const Peak2D& peak) { return -peak.area; });
    return result.chains;
}

// Rows with a small peak each, of these heights.
Spectrum Column(const std::vector<double>& heights)
{
    // Each peak is a single cell in column 20, with the first height in row 10 and empty rows
    // around the column.
    Spectrum spectrum(SpectrumAxis::OfCentres(40, 0, 39), SpectrumAxis::OfCentres(40, 0, 39));
    for (size_t i = 0; i < heights.size(); ++i) spectrum.At(20, 10 + int(i)) = heights[i];
    return spectrum;
}

}  // namespace

TEST_F(PeakSearch, FindsKnownGaussiansInTwoDimensions)
{
    for (const bool noisy : {false, true}) {
        SCOPED_TRACE(noisy);
        const Spectrum spectrum = noisy ? WithNoise(Plane()) : Plane();
        const std::vector<Peak2D> found = Reported(Search(spectrum));
        ASSERT_EQ(found.size(), 3u);
        // In order of area, which goes as height times both widths: 480000, 42000 and 9450. The
        // third planted peak therefore comes second.
        for (int i = 0; const KnownPeak& known : {Planted[0], Planted[2], Planted[1]}) {
            const Peak2D& peak = found[i++];
            // Three standard deviations of the counting statistics. The weakest peak has about
            // 59400 counts, which allows 1.2 % more.
            const double statistics = noisy ? 3 / std::sqrt(known.GetArea()) : 0;
            // Centre of channel i is 2.4 + (i + 0.5) * 0.0025 in x, but 500 + 2 i in y, hence the
            // half channel here only.
            EXPECT_NEAR((peak.xMean - 2.4) / 0.0025 - 0.5, known.x, 0.1 + statistics * known.sigmaX);
            EXPECT_NEAR((peak.yMean - 500) / 2, known.y, 0.1 + statistics * known.sigmaY);
            EXPECT_NEAR(peak.area / known.GetArea(), 1, 0.02 + statistics);
            EXPECT_NEAR(peak.sigmaY / 2, known.sigmaY, 0.1);
        }
    }
}

TEST_F(PeakSearch, TheModelGivesTheInputBack)
{
    const Spectrum line =
        WithPeaks(Spectrum(SpectrumAxis::OfCentres(120, -30, 29.5)), {{40000, 30.3, 3}, {900, 80, 4}});
    for (const Spectrum& spectrum : {Plane(), line}) {
        // Cell by cell the model may be off by 6 % of the highest peak, that is 2400 counts.
        const Spectrum model = MakeModelSpectrum(spectrum, Search(spectrum));
        for (size_t i = 0; i < model.counts.size(); ++i)
            ASSERT_NEAR(model.counts[i], spectrum.counts[i], 0.06 * 40000) << i;
        EXPECT_LT(std::ranges::max(model.counts), std::ranges::max(spectrum.counts));
    }
}

TEST_F(PeakSearch, OneDimensionWithWindowLevelAndBackground)
{
    const std::vector<KnownPeak> known = {{5000, 40.4, 3}, {20, 90, 3}, {2000, 140.7, 4}};
    Spectrum spectrum = WithPeaks(Spectrum(SpectrumAxis::OfCentres(200, 1000, 1199)), known);
    // The level doesn't remove the peak of height 20: it is still the second of three, but the
    // list below shows only 1 and 3 as good.
    const PeakSearchResult all = Search(spectrum, {.x = {}, .y = {}, .level = 1000});
    ASSERT_EQ(all.linePeaks.size(), 3u);
    EXPECT_NEAR(all.linePeaks[2].centroid, 1140.7, 0.1);
    EXPECT_NEAR(all.linePeaks[2].area / known[2].GetArea(), 1, 0.02);
    EXPECT_THAT(WriteResultList(spectrum, all),
                testing::ContainsRegex("Good \n  1,[^\n]* 1040.4, 1040.0,[^\n]*\n  3,[^\n]*  1$"));

    // The window starts above the first two peaks, and its far end of 5000 is cut to the last
    // channel, 199.
    const PeakSearchResult part = Search(spectrum, {.x = {1110, 5000}, .y = {}});
    ASSERT_EQ(part.linePeaks.size(), 1u);
    EXPECT_EQ(part.columns.last, 199);
    EXPECT_NEAR(MakeModelSpectrum(spectrum, part).At(141), spectrum.At(141), 100);

    // A flat background of 300 per channel must add more than a tenth to the area of the first
    // peak, about 3760 counts, unless it is subtracted.
    for (double& count : spectrum.counts) count += 300;
    const auto area = [&](bool subtract) {
        return Search(spectrum, {.x = {}, .y = {}, .subtractBackground = subtract}).linePeaks[0].area /
               known[0].GetArea();
    };
    EXPECT_GT(area(false), 1.1);
    EXPECT_NEAR(area(true), 1, 0.05);
}

TEST_F(PeakSearch, RulesOfTheChains)
{
    // A chain needs five lines with a peak and a maximum among them. Steps of two reach across one
    // empty line; in steps of one the same heights break into three and two lines, both too few.
    const struct { const char* what; std::vector<double> heights; int step; size_t peaks; } cases[] = {
        {"four lines are too few", {50, 90, 100, 40}, 2, 0},
        {"five are enough", {20, 50, 100, 60, 20}, 2, 1},
        {"no maximum along y", {10, 30, 90, 270, 810, 2430}, 2, 0},
        {"an empty line is bridged", {20, 50, 100, 0, 60, 20}, 2, 1},
        {"but not in steps of one", {20, 50, 100, 0, 60, 20}, 1, 0},
        {"two maxima are split", {9, 30, 70, 99, 70, 30, 9, 3, 2, 3, 9, 30, 60, 80, 60, 30, 9}, 2, 2}};
    for (const auto& c : cases) {
        // RunPeakSearch is called directly, because Search would replace the widths given here.
        const PeakSearchSettings settings{.x = {0, 39, 1}, .y = {0, 39, 1}, .bi_step = c.step};
        EXPECT_EQ(Reported(*RunPeakSearch(Column(c.heights), settings)).size(), c.peaks) << c.what;
    }
}

TEST_F(PeakSearch, NoLimitOnTheNumberOfPeaks)
{
    Spectrum spectrum(SpectrumAxis::OfCentres(852, 0, 851), SpectrumAxis::OfCentres(490, 0, 489));
    // The last two of the seven heights are zero and keep neighbouring peaks apart. 490 rows hold
    // 70 such groups, and columns 12 to 840 in steps of 12 are 70 as well.
    const double profile[7] = {20, 50, 100, 50, 20};
    for (int row = 0; row < 490; ++row)
        for (int column = 12; column < 852; column += 12) spectrum.At(column, row) = profile[row % 7];
    const PeakSearchSettings settings{.x = {0, 851, 1}, .y = {0, 489, 1}, .bi_step = 1};
    EXPECT_EQ(Reported(*RunPeakSearch(spectrum, settings)).size(), 70 * 70u);
    // A callback that returns false stops the search, and then there is no result at all.
    EXPECT_FALSE(RunPeakSearch(spectrum, settings, [](double, const SearchCounters& c) { return c.line < 9; }));
}

TEST_F(PeakSearch, PlotsShowPeaksWhereTheSpectrumHasThem)
{
    const Spectrum spectrum = Plane();
    const PeakSearchResult result = Search(spectrum);
    ASSERT_TRUE(WriteWholeFile(folder + "/a.bir", WriteResultList(spectrum, result)));
    std::string problem;
    Plot plot = MakeFoundPeaksPlot(spectrum, "a.root", {}, result, folder + "/a.bir", problem);
    // A reference into the plot, so the changes to label and enabled further down are made in the
    // plot itself.
    PeakMap& map = *plot.panes[0].FindPeaks();
    ASSERT_EQ(map.peaks.size(), 3u) << problem;
    // Channel 30.3 lies at 2.4 + 30.8 * 0.0025 = 2.477; the tolerance is a tenth of a channel.
    EXPECT_NEAR(map.peaks[0].x, 2.477, 0.00025);
    EXPECT_NEAR(map.peaks[0].sigmaX, 3.1 * 0.0025, 0.0003);

    const CountGrid grid = std::get<CountGrid>(MakeSpectrumPlot(spectrum, "a.root", {}).panes[0].content);
    EXPECT_EQ(grid.GetContent(grid.FindColumn(map.peaks[0].x), grid.FindRow(map.peaks[0].y)),
              std::ranges::max(spectrum.counts));
    // The colours start out logarithmic, and one toggle makes the copy linear.
    ColourScale linear = grid.colours;
    linear.ToggleLog();
    EXPECT_NEAR(linear.GetLevels(CountGrid::SpectrumLevels).back() / std::ranges::max(spectrum.counts), 1, 0.1);

    map.peaks[0].label = "42S, bare", map.peaks[0].enabled = false;
    // The label contains a comma, which must not split the line when it is read. The strongest
    // peak comes back as the third, and the bad line at the end is reported without losing the
    // peaks before it.
    const PeakMap saved = ReadPeakList(WritePeakList(map) + "\nrubbish", problem);
    EXPECT_EQ(saved.peaks.at(2).label, "42S, bare");
    EXPECT_FALSE(saved.peaks[2].enabled);
    EXPECT_TRUE(problem.starts_with("line 5"));
}

TEST_F(PeakSearch, ShippedSpectraOnTheFirstSettings)
{
    const auto search = [](int dimension, const char* name) {
        const auto [spectrum, message] = ReadSpectrum({dimension, ProgramFolder() + "spectra/" + name});
        EXPECT_EQ(message, "");
        return RunPeakSearch(spectrum.value(), {}).value();
    };
    EXPECT_EQ(Reported(search(2, "de_tof.spa")).size(), 8u);
    const PeakSearchResult line = search(1, "energy_loss.txt");
    // Line peaks that were turned down remain in the list, so its size would count too many.
    EXPECT_EQ(std::ranges::count_if(line.linePeaks, [&](const LinePeak& peak) { return line.AcceptLinePeak(peak); }),
              5);
}
