/*
 * Computes the Moyal curve for energy losses and draws random values from it. The densities are
 * direct formulas, while both loss samplers share one static table in reduced units, made at the
 * first draw and scaled by the width afterwards. The sampler for an interval keeps a table of its
 * own, from -1 to 1.
 */
#include "nucdata/matter/lossshape.h"

#include <algorithm>
#include <cmath>

#include "numerics/distribution/distribution2p.h"
#include "platform/options.h"

// J.E. Moyal, Philos. Mag. 46 (1955) 263: close to the distributions of Landau and Vavilov, and simple.
double MoyalDensity(double x) { return std::exp(-(x + std::exp(-x)) / 2) * 0.3989422804014; }

constexpr double SmallestWidth = 1e-10;

double MoyalLossDensity(double x, double x0, double width)
{
    // The samplers multiply by 2 / 3 of the width, the inverse of this factor, so samples and
    // density agree.
    const double k = 1.5 / std::max(width, SmallestWidth);
    // The difference is mirrored, so the long tail lies below x0: with k = 1, x = x0 - 10 gives
    // exp(-5) * 0.4 = 0.0027, x = x0 + 10 practically 0.
    return k * MoyalDensity((x0 - x) * k);
}

int FillLossShape(distribution& shape, double width)
{
    const double w = std::max(width, SmallestWidth);
    shape.SetLimits(-44 * w, 4 * w);
    for (int i = 0; i <= shape.GetLastIndex(); ++i) shape.SetBin(i, MoyalLossDensity(shape.GetBinX(i), 0, w));
    return width >= SmallestWidth;
}

// The tables from which the samples are drawn, for as many points as distributions have when they are first needed.
namespace
{
struct LossShape {
    LossShape() : samples(2 * Options().NP)
    {
        distribution shape(-44, 4, 2 * Options().NP);
        for (int i = 0; i <= shape.GetLastIndex(); ++i) shape.SetBin(i, MoyalDensity(-shape.GetBinX(i)));
        samples.InitProb(shape.GetLowEdge(), shape.GetHighEdge(), FourPointMethod, false, shape);
        // SampleMoyalLoss subtracts this, as the tail pulls the mean away from the peak at 0.
        mean = shape.GetMean();
    }
    distribution2P samples;
    double mean;
};
}  // namespace

static const LossShape& GetLossShape()
{
    static const LossShape shape;
    return shape;
}

double SampleMoyalLoss(double mean, double width)
{
    if (width < SmallestWidth) return mean;
    const LossShape& shape = GetLossShape();
    return mean + 2 / 3. * width * (shape.samples.Sample() - shape.mean);
}

double ScaleMoyalSample(double peak, double width)
{
    return width < SmallestWidth ? peak : peak + 2 / 3. * width * GetLossShape().samples.Sample();
}

double SampleInInterval(double a, double b)
{
    static const distribution2P samples = [] {
        distribution shape(-1, 1, Options().NP);
        shape.FillPolynomialShape(-1, 1);
        return distribution2P(Options().NP, shape.GetLowEdge(), shape.GetHighEdge(), LinearMethod, false, shape);
    }();
    const double low = std::min(a, b), high = a == b ? low + 0.1 : std::max(a, b);
    return low + (high - low) / 2 * (samples.Sample() + 1);
}
