/*
 * Turns calculated distributions into random points by inverting cumulative sums. The constructor
 * prepares cell shares for three planes, and AddSample then builds one table per axis for a cell
 * with weight in the current plane. DrawPoint picks a cell by its share and sends uniform random
 * numbers through the two tables of that cell. The tables and the plot limits are shared by the
 * planes, while SelectPlane switches the weights alone. Samples must be added before points can be
 * drawn.
 */
#include "numerics/distribution/montecarloplot.h"

#include <algorithm>
#include <cmath>

#include "numerics/rayrandom.h"
#include "platform/options.h"

// Weights 1, 0, 3 become 0.25, 0.25, 1. The flag keeps a second call from summing the shares
// again.
bool distributionRint::Normalize()
{
    if (normalized) return true;
    double sum = 0;
    for (double& t : table) t = sum += t;
    if (!(sum > 0)) return false;
    for (double& t : table) t /= sum;
    return normalized = true;
}

int distributionRint::Draw() const
{
    // Takes the first share above the random number. A cell without weight has the same share as
    // the one before it and is passed over.
    const auto cell = std::upper_bound(table.begin(), table.end(), RayStream().Uniform());
    return cell == table.end() ? 0 : static_cast<int>(cell - table.begin());
}

// The two widths add in squares: 3 and 4 blur by 5.
distributionR::distributionR(const distribution& weights, const distribution2& abscissae, double offsetWidth, double width)
    : quantiles(0, 1, 1), offset(offsetWidth), smear(std::sqrt(offsetWidth * offsetWidth + width * width))
{
    const int last = std::min(weights.GetLastIndex(), abscissae.GetLastIndex());
    const int group = std::clamp(Options().MCtransform, 1, std::max(last, 1));
    const int m = std::max(last / group, 1);
    quantiles = distribution2(0, 1, m);
    double total = 0;
    for (int i = 0; i < m * group && i <= last; i++) total += weights.GetValueAt(i);
    double sum = 0;
    for (int i = 0; i <= m; i++) {
        // Each entry holds the share collected before its abscissa. Weights 1 and 3 followed by an
        // end point give 0, 0.25 and 1 for groups of one.
        quantiles.SetXY(i, i == m ? 1 : total > 0 ? sum / total : sum, abscissae.GetXAt(std::min(i * group, last)));
        for (int j = i * group; j < (i + 1) * group && j <= last; j++) sum += weights.GetValueAt(j);
    }
    quantiles.UpdateLimits();
}

double distributionR::GetMedian() const { return quantiles.Interpolate(0.5); }
double distributionR::Value(double probability) const
{
    return RayStream().Gauss(quantiles.Interpolate(probability), smear);
}

MonteCarloPlot::MonteCarloPlot(int n, bool same, const double* const planes[3])
    : sameDraw(same), weights(3, distributionRint(n)), horizontal(n), vertical(n)
{
    for (int plane = 0; plane < 3; plane++) {
        // The raw weights are kept for AddSample, because Normalize replaces the others by
        // cumulative shares.
        cellWeights[plane].assign(planes[plane], planes[plane] + n);
        for (int i = 0; i < n; i++) weights[plane][i] = planes[plane][i];
        planeValid[plane] = weights[plane].Normalize();
    }
}

void MonteCarloPlot::AddSample(int cell, const distribution& weightsX, const distribution& weightsY,
                               const distribution2& abscissaeX, const distribution2& abscissaeY, double offsetX,
                               double offsetY, double widthX, double widthY, double& medianX, double& medianY)
{
    if (!(cellWeights[currentPlane][cell] > 0)) return;
    const auto add = [cell](auto& tables, const distribution& w, const distribution2& x, double offset, double width,
                            double& median, double& low, double& high) {
        tables[cell] = std::make_unique<distributionR>(w, x, offset, width);
        median = tables[cell]->GetMedian();
        const double blur = 5 * tables[cell]->GetSmear();
        // The limits only widen, over all cells added; DrawPoint clamps the rare points beyond
        // five blurs to them.
        low = std::min(low, x.GetLowEdge() - blur);
        high = std::max(high, x.GetHighEdge() + blur);
    };
    add(horizontal, weightsX, abscissaeX, offsetX, widthX, medianX, xLow, xHigh);
    add(vertical, weightsY, abscissaeY, offsetY, widthY, medianY, yLow, yHigh);
}

int MonteCarloPlot::DrawPoint(double& x, double& y) const
{
    x = y = 0;
    if (!planeValid[currentPlane]) return -1;
    const int cell = weights[currentPlane].Draw();
    if (!horizontal[cell]) return -1;    // filled for another plane only
    double u = RayStream().Uniform();
    x = std::clamp(horizontal[cell]->Value(u), xLow, xHigh);
    // Without a new number both axes use the same quantile; their blurs are still drawn
    // separately.
    if (!sameDraw) u = RayStream().Uniform();
    y = std::clamp(vertical[cell]->Value(u), yLow, yHigh);
    return cell;
}

int MonteCarloPlot::SelectPlane(int plane)
{
    // A plane that is out of range or has no weight leaves the selection as it was.
    if (plane >= 0 && plane <= 2 && planeValid[plane]) currentPlane = plane;
    return currentPlane;
}
