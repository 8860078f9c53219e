/*
 * Finds peaks along one line of counts. FindLinePeaks smooths the line, derives a slope indicator
 * from it and starts at the highest point, then works outward to both ends. At each maximum
 * AddLinePeak bounds the peak by the turns of the slope and by a cut, and LineStatistics computes
 * its values. The steps share the members smooth, slope, lo and hi, so their order is fixed, and
 * one object serves one line at a time.
 */
#include "spectra/search/linepeaks.h"

#include <algorithm>
#include <cmath>

constexpr double LeastArea = 0.1;

LinePeak LineStatistics(std::span<const double> x, std::span<const double> values, int first, int last,
                        double sigmaOfPoint)
{
    LinePeak peak{
        .amplitude = values[first], .background = values[first], .xOfMaximum = x[first], .first = first, .last = last};
    double moment = 0;
    for (int j = first; j <= last; ++j) {
        if (values[j] > peak.amplitude) peak.amplitude = values[j], peak.xOfMaximum = x[j];
        peak.background = std::min(peak.background, values[j]);
        peak.area += values[j];
        moment += values[j] * (x[j] - x[first]);
    }
    // Keeps the divisions below away from zero. The floor also lies under LeastArea, so
    // AddLinePeak drops such a peak.
    if (peak.area <= 0.09) peak.area = 0.01;
    peak.centroid = x[first] + moment / peak.area;
    double variance = 0;
    for (int j = first; j <= last; ++j) variance += (x[j] - peak.centroid) * (x[j] - peak.centroid) * values[j];
    // A single point with counts lies on its own centroid and has no variance, hence the width
    // given.
    peak.sigma = variance > 0 ? std::sqrt(variance / peak.area) : sigmaOfPoint;
    return peak;
}

// The settings are held by reference and must outlive this object.
LineSearch::LineSearch(const PeakSearchSettings& settings, Along along, double binWidth)
    : settings(settings), binWidth(binWidth),
      halfWindow(settings.coefsi * (along == Along::X ? settings.x : settings.y).sigma),
      subtract(settings.subtractBackground && along == Along::X)
{}

// Every point spreads its counts over its neighbours, so the sum stays.
void LineSearch::SmoothLine(std::span<const double> values)
{
    const int reach = std::clamp(settings.stepave, 0, length - 1);
    kernel.assign(reach + 1, 1);
    // Distances are taken from the start of the line and used everywhere, which presumes even
    // steps.
    for (int m = 1; m <= reach; ++m)
        kernel[m] = std::exp(-0.5 * std::pow((x[m] - x[0]) / binWidth / settings.sigave, 2));
    smooth.assign(length, 0);
    for (int i = 0; i < length; ++i) {
        if (values[i] == 0) continue;
        const int from = std::max(i - reach, 0), to = std::min(i + reach, length - 1);
        // Near an end fewer neighbours share the counts, so the weights are summed anew for each
        // point.
        double weights = 0;
        for (int j = from; j <= to; ++j) weights += kernel[std::abs(i - j)];
        const double share = values[i] / weights;
        for (int j = from; j <= to; ++j) smooth[j] += share * kernel[std::abs(i - j)];
    }
}

// The first moment of the counts about the middle of a window, against the largest that they could have.
void LineSearch::ComputeSlopeIndicator()
{
    slope.assign(length, 0);
    // Both ends of the window move forward only, because the abscissae ascend; sumX follows them
    // without a new sum for each point.
    int from = 0, to = 0;
    double sumX = 0;    // over the window, counted from the first point
    for (int i = 0; i < length; ++i) {
        while (to < length - 1 && (to < i || x[to] < x[i] + halfWindow)) sumX += x[++to] - x[0];
        while (from < i && x[from + 1] <= x[i] - halfWindow) sumX -= x[from++] - x[0];
        const double middle = x[0] + sumX / (to - from + 1);
        // For x of 0, 1, 2 and counts of 1, 2, 3 the terms are -1, 0 and 3, so the slope is 2 / 4
        // = 0.5: positive where counts rise.
        double moment = 0, largest = 0;
        for (int j = from; j <= to; ++j) {
            const double term = (x[j] - middle) * smooth[j];
            moment += term;
            largest += std::abs(term);
        }
        // On a flat stretch rounding would make turns of its own.
        if (std::abs(moment) > 1e-9 * largest) slope[i] = moment / largest;
    }
}

// The last point before that condition, or the end of the line.
int LineSearch::Scan(int k, int direction, Until until) const
{
    for (int next = k + direction; next >= 0 && next < length; k = next, next += direction) {
        // A slope of zero counts as a turn. Factoring in the direction makes a maximum look alike
        // from both sides: the slope falls from left to right.
        const bool turns = slope[next] == 0 || slope[next] * slope[k] < 0;
        if (until == Until::Maximum ? turns && direction * (slope[next] - slope[k]) < 0
                                    : turns || (until == Until::TurnOrCut && smooth[next] < cut))
            break;
    }
    return k;
}

void LineSearch::AddLinePeak(int k, int line, std::vector<LinePeak>& peaks)
{
    if (k <= 0 || k >= length - 1) return;
    int left = k, right = k;    // of the turn at the top
    // Brackets the top between two neighbours. With slopes 0.5, 0.2, -0.3, -0.6 and k = 3, right
    // becomes 2 and left 1.
    if (slope[k] < 0) right = ScanLeft(k, Until::Turn), left = std::max(right - 1, 0);
    if (slope[k] > 0) left = ScanRight(k, Until::Turn), right = std::min(left + 1, length - 1);

    const int first = ScanLeft(left, Until::Turn), last = ScanRight(right, Until::Turn);
    const auto [least, most] = std::ranges::minmax(std::span(smooth).subspan(first, last - first + 1));
    // With least 10, most 110 and piklev 0.2 the cut is 30.
    cut = least + (most - least) * settings.piklev;
    const int a = ScanLeft(left, Until::TurnOrCut), b = ScanRight(right, Until::TurnOrCut);
    // A view into smooth, not a copy: the subtraction below changes the line itself, also for
    // peaks found later. The background is therefore taken before and put into the peak
    // afterwards.
    const std::span region = std::span(smooth).subspan(a, b - a + 1);
    const double background = std::ranges::min(region);
    if (subtract)
        for (double& value : region) value -= background;

    LinePeak peak = LineStatistics(x, smooth, a, b, settings.x.sigma);
    peak.background = background;
    peak.first = first, peak.last = last, peak.line = line;
    // Widened even when the peak is too small to keep, so that the search goes on beyond it.
    lo = std::min(lo, first), hi = std::max(hi, last);
    if (peak.area >= LeastArea) peaks.push_back(peak);
}

void LineSearch::FindLinePeaks(std::span<const double> abscissae, std::span<const double> values, int line,
                               std::vector<LinePeak>& peaks)
{
    x = abscissae;
    length = static_cast<int>(x.size());
    double sum = 0;
    for (double value : values) sum += value;
    if (length < 3 || sum < LeastArea) return;
    SmoothLine(values);
    ComputeSlopeIndicator();

    // From the highest point the loops go left, then right. Every scan starts one point beyond the
    // range searched, so both loops come to an end.
    lo = hi = static_cast<int>(std::ranges::max_element(smooth) - smooth.begin());
    AddLinePeak(lo, line, peaks);
    while (lo > 0) AddLinePeak(lo = ScanLeft(lo - 1, Until::Maximum), line, peaks);
    while (hi < length - 1) AddLinePeak(hi = ScanRight(hi + 1, Until::Maximum), line, peaks);
}
