/*
 * Turns a grid of counts or a set of peaks into one colour level per pixel. BinLine maps an axis
 * to bins and gives each pixel its span; LevelCounter turns a value into the number of levels it
 * reaches. RasterGrid takes the largest bin of a pixel, RasterPeaks paints an ellipse for each
 * peak and keeps the higher level where they overlap. Both count y from the bottom while the
 * raster starts at the top, hence height - 1 - y.
 */
#include "plotdata/drawing/raster.h"

#include "platform/novalue.h"

#include <algorithm>

namespace {

// The bins along one axis.
struct BinLine {
    ValueRange edges;
    int count;

    double PlaceOf(double value) const    // in bins from the first edge
    {
        // Values far outside are held just beyond the ends, so that the casts to int stay in
        // range.
        return std::clamp((value - edges.low) / (edges.high - edges.low) * count, -1., count + 1.);
    }
    BinSpan InView(const PlotAxis& axis) const
    {
        // A view from place 2.3 to 7.8 gives first = 3 and end = 7, the bins 3 to 6. A view inside
        // a single bin gives first above end, which has to be taken as empty. The 1e-6 forgives
        // rounding at a bin edge.
        return {std::max<int>(std::ceil(PlaceOf(axis.GetLow()) - 1e-6), 0),
                std::min<int>(std::floor(PlaceOf(axis.GetHigh()) + 1e-6), count)};
    }
    // For each pixel the bins whose centres lie in it, or else the bin under its own centre.
    std::vector<BinSpan> ByPixel(const PlotAxis& axis, int pixels) const
    {
        const BinSpan view = InView(axis);
        const auto place = [&](double pixel) { return PlaceOf(axis.FromFraction(pixel / pixels)); };
        std::vector<BinSpan> spans;
        for (int i = 0; i < pixels; ++i) {
            const double a = place(i), b = place(i + 1);
            // Bin i has its centre at i + 0.5. From 2.2 to 4.6 this gives first = 2 and end = 5,
            // the bins 2, 3 and 4. From 2.6 to 2.9 there is no centre, and the pixel takes bin 2,
            // in which it lies.
            int first = std::ceil(std::min(a, b) - 0.5), end = std::ceil(std::max(a, b) - 0.5);
            if (first >= end) first = std::floor(place(i + 0.5)), end = first + 1;
            spans.push_back({std::max(first, view.first), std::min(end, view.end)});
        }
        return spans;
    }
};

BinLine Columns(const CountGrid& grid) { return {grid.GetXRange(), grid.GetColumns()}; }
BinLine Rows(const CountGrid& grid) { return {grid.GetYRange(), grid.GetRows()}; }

// Counts the levels that a value reaches, by halving and without a jump: this runs for every pixel.
class LevelCounter {
public:
    // NaN is taken out because sorting needs an order. It then fills the unused places, where
    // every comparison with it fails and nothing is counted. At most 31 levels can count.
    explicit LevelCounter(std::vector<double> given)
    {
        std::erase_if(given, [](double level) { return std::isnan(level); });
        std::ranges::sort(given);
        std::ranges::fill(levels, NAN);
        std::ranges::copy(given, levels);
    }
    uint8_t operator()(double value) const
    {
        int reached = 0;
        // With levels 1, 10 and 100 the value 50 fails at steps 16, 8 and 4, passes 10 at step 2
        // and fails 100 at step 1: the result is 2.
        for (int step : {16, 8, 4, 2, 1}) reached += step * (levels[reached + step - 1] <= value);
        return reached;
    }

private:
    double levels[32];
};

}    // namespace

BinSpan FindColumnsInView(const CountGrid& grid, const PlotAxis& x) { return Columns(grid).InView(x); }
BinSpan FindRowsInView(const CountGrid& grid, const PlotAxis& y) { return Rows(grid).InView(y); }

double SumInView(const CountGrid& grid, const PlotAxes& axes)
{
    const BinSpan columns = FindColumnsInView(grid, axes.x), rows = FindRowsInView(grid, axes.y);
    double sum = 0;
    for (int row = rows.first; row < rows.end; ++row)
        for (int column = columns.first; column < columns.end; ++column) sum += grid.GetContent(column, row);
    return sum;
}

LevelRaster RasterGrid(const CountGrid& grid, const PlotAxes& axes, int width, int height)
{
    std::vector<double> levels = grid.GetLevels();
    // A channel has to exceed its level; whatever is counted at all has the lowest colour.
    if (grid.holds == CountGrid::Holds::Spectrum)
        for (double& level : levels) level = std::nextafter(level, HUGE_VAL);
    // Needs at least one level. Bins with content 0 do not get the lowest colour by this, as they
    // are set to 0 apart from the count.
    if (grid.holds != CountGrid::Holds::Density) levels[0] = -HUGE_VAL;
    const LevelCounter count(levels);

    const std::vector<BinSpan> columns = Columns(grid).ByPixel(axes.x, width),
                               rows = Rows(grid).ByPixel(axes.y, height);
    const BinSpan view = FindColumnsInView(grid, axes.x);
    LevelRaster raster(size_t(width) * height);
    std::vector<double> largest(grid.GetColumns());
    std::vector<uint8_t> levelOf(grid.GetColumns());
    for (int y = 0; y < height; ++y) {
        uint8_t* line = &raster[size_t(height - 1 - y) * width];
        const BinSpan span = rows[y];
        if (span.first >= span.end || view.first >= view.end) continue;
        // The same bins as in the pixel row below, whose finished line lies one width further on
        // in the raster.
        if (y > 0 && span.first == rows[y - 1].first && span.end == rows[y - 1].end) {
            std::copy_n(line + width, width, line);
            continue;
        }
        std::copy_n(grid.GetRow(span.first), largest.size(), largest.begin());
        for (int row = span.first + 1; row < span.end; ++row)
            for (int c = view.first; c < view.end; ++c) largest[c] = std::max(largest[c], grid.GetRow(row)[c]);
        // Only columns in view are filled. The pixel spans are cut to the same view, so the
        // entries elsewhere are not read.
        for (int c = view.first; c < view.end; ++c) levelOf[c] = (largest[c] > 0) * count(grid.factor * largest[c]);
        for (int x = 0; x < width; ++x) {
            uint8_t level = 0;
            for (int c = columns[x].first; c < columns[x].end; ++c) level = std::max(level, levelOf[c]);
            line[x] = level;
        }
    }
    return raster;
}

LevelRaster RasterPeaks(const PeakMap& map, const PlotAxes& axes, int width, int height)
{
    // All in natural logarithms: the Gaussian is then a parabola.
    std::vector<double> levels = map.colours.GetLevels(16);
    for (double& level : levels) level = level > 0 ? std::log(level) : -HUGE_VAL;
    const LevelCounter count(levels);
    // The threshold goes down to a whole power of ten: with 250, intensities below 100 show
    // nothing.
    const double floor = map.threshold > 0 ? std::log(10.) * std::floor(std::log10(map.threshold)) : -HUGE_VAL;
    // At one sigma the logarithm has dropped by 0.207, to about 81% of the peak value.
    constexpr double fall = 1 / (2.2 * 2.2);

    const auto pixelsOf = [](const PlotAxis& axis, double centre, double half, int pixels) {
        const double a = axis.ToFraction(centre - half), b = axis.ToFraction(centre + half);
        // Takes the pixels whose centres lie between the edges: shares 0.12 to 0.38 of 10 pixels
        // give the pixels 1, 2 and 3.
        const auto pixel = [=](double share) { return int(std::ceil(std::clamp(share, 0., 1.) * pixels - 0.5)); };
        return std::isnan(a + b) ? BinSpan{0, 0} : BinSpan{pixel(std::min(a, b)), pixel(std::max(a, b))};
    };
    std::vector<double> xs(width);
    for (int x = 0; x < width; ++x) xs[x] = axes.x.FromFraction((x + 0.5) / width);

    LevelRaster raster(size_t(width) * height);
    for (const MapPeak& peak : map.peaks) {
        if (!peak.enabled || !peak.HasPlace() || !(peak.value > 0 && peak.sigmaX > 0 && peak.sigmaY > 0)) continue;
        const double top = std::log(peak.value), perSigma = 1 / peak.sigmaX;
        const auto levelAt = [&](double squares) -> uint8_t {
            const double value = top - fall * squares;
            return value >= floor ? count(value) : 0;
        };
        // The intensity only falls from the centre to the edge, so equal levels at both mean one
        // level all over.
        const bool oneLevel = levelAt(0) == levelAt(1);    // as with most peaks
        const BinSpan rows = pixelsOf(axes.y, peak.y, peak.sigmaY, height);
        for (int y = rows.first; y < rows.end; ++y) {
            const double dy = (axes.y.FromFraction((y + 0.5) / height) - peak.y) / peak.sigmaY;
            // Drops NaN too, and keeps the square root below from a negative number.
            if (!(dy * dy <= 1)) continue;
            // The ellipse narrows away from its centre: at dy = 0.6 the half-width is 0.8 sigma.
            const BinSpan columns = pixelsOf(axes.x, peak.x, peak.sigmaX * std::sqrt(1 - dy * dy), width);
            uint8_t* line = &raster[size_t(height - 1 - y) * width];
            const uint8_t same = levelAt(0);
            for (int x = columns.first; x < columns.end; ++x) {
                const double dx = (xs[x] - peak.x) * perSigma;
                line[x] = std::max(line[x], oneLevel ? same : levelAt(dx * dx + dy * dy));
            }
        }
    }
    return raster;
}
