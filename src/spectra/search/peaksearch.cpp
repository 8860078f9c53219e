/*
 * Searches the rows of the window for line peaks and, in two dimensions, joins them across rows
 * into chains. RunPeakSearch fills the result in steps: the line peaks and their mean width come
 * first, as Chaining refers to both. Chaining then builds chains, splits those whose areas along y
 * have several maxima, and computes the final values and the inUse flags. Its public steps must
 * run in that order, because each works on what the one before left in the result. The watcher is
 * called between steps and can stop the search.
 */
#include "spectra/search/peaksearch.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

ChannelRange FindChannels(const SpectrumAxis& axis, const SearchWindow& window)
{
    const auto channel = [&](double place, int less) {
        constexpr double Rounding = 1e-3;    // of a limit in its cell, channels
        // The shift keeps a limit on a cell border in the right cell: 0.3 / 0.1 is slightly below
        // 3 in doubles and would give channel 2. For an upper limit that is an edge, less takes
        // the channel below it: with edges from 0 and a step of 1, a maximum of 5 gives channel 4.
        double i = std::floor((place - axis.min) / axis.step + Rounding) - less;
        // With listed places it is the last one not above the limit; -1, for none, is clamped to
        // 0.
        if (!axis.places.empty())
            i = double(std::ranges::upper_bound(axis.places, place + Rounding * axis.step) - axis.places.begin() - 1);
        return static_cast<int>(std::clamp(i, 0.0, axis.count - 1.0));
    };
    const int first = channel(window.min, 0);
    return {first, std::max(first, channel(window.max, axis.limitsAreEdges))};
}

std::vector<double> ListPlaces(const SpectrumAxis& axis, ChannelRange range)
{
    std::vector<double> places;
    for (int i = range.first; i <= range.last; ++i) places.push_back(axis.At(i));
    return places;
}

// From the peaks of the lines to those in two dimensions.
class Chaining {
public:
    Chaining(const Spectrum& spectrum, const PeakSearchSettings& settings, PeakSearchResult& result)
        : settings(settings), result(result), peaks(result.linePeaks), y(ListPlaces(spectrum.y, result.rows)),
          profileSearch(settings, LineSearch::Along::Y, spectrum.y.step), lineStart(y.size() + 1), taken(peaks.size())
    {
        // Counts per line, shifted by one, become start indices when summed: 2, 0 and 3 peaks give
        // 0, 2, 2, 5. This needs the peaks in the order of their lines, as RunPeakSearch adds
        // them.
        for (const LinePeak& peak : peaks) ++lineStart[peak.line + 1];
        std::partial_sum(lineStart.begin(), lineStart.end(), lineStart.begin());
    }

    // The strongest free peak begins a chain, which follows it through the lines before and behind.
    void ChainLinePeaks()
    {
        std::vector<int> order(peaks.size());
        std::iota(order.begin(), order.end(), 0);
        std::ranges::stable_sort(order, std::greater(), [&](int i) { return peaks[i].area; });
        for (int start : order) {
            if (taken[start]) continue;
            taken[start] = true;
            std::vector<int> members{start};
            Follow(members, -1);
            // Follow goes on from the last member, so the reversal puts the start there again and
            // leaves the lines ascending.
            std::ranges::reverse(members);
            Follow(members, 1);
            // Members of a chain that is too short stay taken and join no other.
            AddUnlessShort(std::move(members));
        }
    }

    // Returns how many peaks the profiles of the split chains had.
    int SeparateChains()
    {
        int count = 0;
        std::vector<LinePeak> maxima;
        // The number is fixed at the start, since parts are appended to the same vector and are
        // not split again.
        for (size_t i = 0, chained = result.chains.size(); i < chained; ++i) {
            TakeProfile(result.chains[i]);
            maxima.clear();
            profileSearch.FindLinePeaks(places, areas, 0, maxima);
            // A chain without a maximum is dropped too, with no parts to replace it.
            if (maxima.size() == 1) continue;
            result.chains[i].inUse = false;
            count += static_cast<int>(maxima.size());
            // A copy, as appending to chains can move the element that a reference would point to.
            const std::vector<int> members = result.chains[i].members;
            // first and last are positions in the profile, which has one point per member, so they
            // select members directly.
            for (const LinePeak& part : maxima)
                AddUnlessShort({members.begin() + part.first, members.begin() + part.last + 1});
        }
        return count;
    }

    // Adds to xMean and sigmaX from their initial zeros, so it may run only once on a result.
    void FinishPeaks2D()
    {
        double total = 0, sumX = 0, sumY = 0;
        for (Peak2D& chain : result.chains) {
            if (!chain.inUse) continue;
            TakeProfile(chain);
            const LinePeak alongY =
                LineStatistics(places, areas, 0, static_cast<int>(areas.size()) - 1, settings.x.sigma);
            chain.area = alongY.area, chain.yMean = alongY.centroid, chain.sigmaY = alongY.sigma;
            double weights = 0;
            // The mean width weighs each line by the root of its area: areas 100 and 25 with
            // sigmas 2 and 4 give (20 + 20) / 15, or 2.67.
            for (int member : chain.members) {
                const LinePeak& peak = peaks[member];
                chain.amplitude = std::max(chain.amplitude, peak.amplitude);
                chain.xMean += peak.centroid * peak.area / chain.area;
                chain.sigmaX += std::sqrt(peak.area) * peak.sigma;
                weights += std::sqrt(peak.area);
            }
            chain.sigmaX /= weights;
            total += chain.area, sumX += chain.area * chain.sigmaX, sumY += chain.area * chain.sigmaY;
        }
        result.totalArea = total;
        result.meanSigmaX = total > 0 ? sumX / total : 0;
        result.meanSigmaY = total > 0 ? sumY / total : 0;
        // Waits for the loop above, as the test compares each width with the means over the chains
        // in use.
        for (Peak2D& chain : result.chains) chain.inUse = AcceptPeak2D(chain);
    }

private:
    bool AcceptPeak2D(const Peak2D& chain) const
    {
        // With siglevel 0.3 and a mean of 10, a sigma above 3 and below 33.3 is usual.
        const auto usual = [&](double sigma, double mean) {
            return settings.siglevel * mean < sigma && settings.siglevel * sigma < mean;
        };
        return chain.inUse && chain.area > settings.level && usual(chain.sigmaX, result.meanSigmaX) &&
               usual(chain.sigmaY, result.meanSigmaY);
    }

    // The nearest free peak within a mean width, in the nearest line that has one; -1 for none.
    int FindNeighbour(const LinePeak& current, int direction) const
    {
        for (int d = 1, line = current.line + direction; d <= settings.bi_step && line >= 0 && line < std::ssize(y);
             ++d, line += direction) {
            int nearest = -1;
            // Until FinishPeaks2D replaces it, this is the mean width of the line peaks. A peak
            // exactly that far away is no neighbour.
            double least = result.meanSigmaX;
            for (int i = lineStart[line]; i < lineStart[line + 1]; ++i)
                if (const double distance = std::abs(peaks[i].centroid - current.centroid);
                    distance < least && !taken[i])
                    nearest = i, least = distance;
            if (nearest >= 0) return nearest;
        }
        return -1;
    }

    // Each step is measured from the member added last, so a chain can drift along x.
    void Follow(std::vector<int>& members, int direction)
    {
        for (int next; (next = FindNeighbour(peaks[members.back()], direction)) >= 0; taken[next] = true)
            members.push_back(next);
    }

    void AddUnlessShort(std::vector<int> members)
    {
        if (std::ssize(members) > settings.minbipeak) result.chains.push_back({.members = std::move(members)});
    }

    void TakeProfile(const Peak2D& chain)
    {
        places.clear(), areas.clear();
        for (int member : chain.members) places.push_back(y[peaks[member].line]), areas.push_back(peaks[member].area);
    }

    const PeakSearchSettings& settings;
    PeakSearchResult& result;
    const std::vector<LinePeak>& peaks;
    const std::vector<double> y;    // of the lines
    LineSearch profileSearch;
    std::vector<int> lineStart;     // first peak of each line
    std::vector<char> taken;
    std::vector<double> places, areas;    // the profile of a chain along y
};

}  // namespace

std::optional<PeakSearchResult> RunPeakSearch(const Spectrum& spectrum, const PeakSearchSettings& settings,
                                              const SearchWatcher& watch)
{
    PeakSearchResult result;
    result.columns = FindChannels(spectrum.x, settings.x);
    // In one dimension rows stays 0 to 0, so the loop below runs for a single line.
    if (spectrum.dimension == 2) result.rows = FindChannels(spectrum.y, settings.y);
    result.level = settings.level;
    std::vector<LinePeak>& peaks = result.linePeaks;
    const auto count = [](const auto& list) { return static_cast<int>(list.size()); };
    constexpr int Wait = SearchCounters::Wait;

    const std::vector<double> x = ListPlaces(spectrum.x, result.columns);
    const int lines = result.rows.GetCount();
    LineSearch search(settings, LineSearch::Along::X, spectrum.x.step);
    if (!watch(0, {})) return {};
    for (int line = 0; line < lines; ++line) {
        const int before = count(peaks);
        const size_t start = size_t(result.rows.first + line) * spectrum.x.count + result.columns.first;
        search.FindLinePeaks(x, std::span(spectrum.counts).subspan(start, x.size()), line, peaks);
        if (!watch(65.0 * line / lines, {line + 1, count(peaks), count(peaks) - before})) return {};
    }
    // Leaves before the division by totalArea, which is zero here.
    if (peaks.empty()) {
        watch(100, {lines + 1, 0, 0, 0, 0, 0, false});
        return result;
    }
    for (const LinePeak& peak : peaks) result.totalArea += peak.area;
    // Needs the finished total: areas 30 and 10 with sigmas 2 and 4 give 1.5 + 1 = 2.5.
    for (const LinePeak& peak : peaks) result.meanSigmaX += peak.sigma * peak.area / result.totalArea;

    if (spectrum.dimension == 1) {
        const auto reported =
            std::ranges::count_if(peaks, [&](const LinePeak& peak) { return result.AcceptLinePeak(peak); });
        watch(95, {1, count(peaks), static_cast<int>(reported), 0, 0, 0, false});
        return result;
    }
    Chaining chaining(spectrum, settings, result);
    chaining.ChainLinePeaks();
    const int origin = count(result.chains);
    if (!watch(70, {lines + 1, count(peaks), 0, origin})) return {};
    const int maxima = chaining.SeparateChains();
    if (!watch(75, {lines + 1, count(peaks), maxima, origin, count(result.chains), Wait, false})) return {};
    chaining.FinishPeaks2D();
    const int reported = static_cast<int>(std::ranges::count_if(result.chains, &Peak2D::inUse));
    watch(85, {lines, count(peaks), maxima, origin, count(result.chains), reported, false});
    return result;
}
