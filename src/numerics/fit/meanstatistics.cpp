/*
 * Computes a weighted mean, its standard deviation and the errors of both, first by propagation
 * and then by random sampling. CalcWeightedMean resets the result block and fills its part;
 * CalcMeanErrorMC relies on that and adds the sampled entries. Both use the work fields of the
 * records as scratch space, so the normalised weights of the first do not survive the second.
 */
#include "numerics/fit/meanstatistics.h"

#include <algorithm>
#include <cmath>

#include "numerics/numericutilities.h"
#include "numerics/rayrandom.h"
#include "platform/novalue.h"

namespace {

// Rounding or negative sampled weights can bring a sum of squares below zero; that counts as 0
// instead of giving no number.
double Root(double square) { return square > 0 ? std::sqrt(square) : 0; }

// Average and rms deviation of trials; both stay as they are when there was none.
class Trials {
public:
    void Add(double x)
    {
        count++;
        const double before = x - mean;
        mean += before / count;
        // Running update without stored samples: 2 and then 4 give mean 3 and squares 2 * (4 - 3)
        // = 2, so a deviation of 1.
        squares += before * (x - mean);
    }
    void Store(double& average, double& deviation) const
    {
        if (count == 0) return;
        average = mean;
        deviation = Root(squares / count);
    }

private:
    int count = 0;
    double mean = 0, squares = 0;
};

}    // namespace

void CalcWeightedMean(MeanRecord* const records[], int count, double result[MeanResultCount])
{
    std::fill_n(result, static_cast<int>(MeanResultCount), NoValue);
    double weights = 0, sum = 0;
    for (int i = 0; i < count; i++) {
        weights += records[i]->weight;
        sum += records[i]->weight * records[i]->value;
    }
    // Written as a negation so that a sum that is no number also leaves here, with the results
    // still at NoValue.
    if (!(weights > 0)) return;
    const double mean = sum / weights;

    double squares = 0, weightSquares = 0;
    for (int i = 0; i < count; i++) {
        MeanRecord& r = *records[i];
        r.workWeight = r.weight / weights;
        squares += r.weight * Sqr(mean - r.value);
        weightSquares += Sqr(r.weight);
    }
    const double sigma = Root(squares / weights);

    double statistical = 0, fromValues = 0, fromWeights = 0, sigmaFromValues = 0, sigmaFromWeights = 0;
    for (int i = 0; i < count; i++) {
        const MeanRecord& r = *records[i];
        const double d = mean - r.value;
        statistical += Sqr(d * r.workWeight);
        // The mean changes with a value by weight / weights and with a weight by -d / weights; the
        // common divisor follows in the result.
        fromValues += Sqr(r.valueError * r.weight);
        fromWeights += Sqr(r.weightError * d);
        sigmaFromValues += Sqr(d * r.workWeight * r.valueError);
        sigmaFromWeights += Sqr((d * d - sigma * sigma) * r.weightError);
    }
    result[MeanValue] = mean;
    result[MeanDeviation] = sigma;
    // With four equal weights this is sigma / 2, the usual sigma over the root of the count.
    result[MeanStatisticalError] = sigma * Root(weightSquares) / weights;
    result[MeanInstrumentalError] = Root(fromValues + fromWeights) / weights;
    result[DeviationStatisticalError] = Root(statistical / 2);
    // The derivatives of sigma have sigma in the divisor, hence the separate case for 0.
    result[DeviationInstrumentalError] =
        sigma > 0 ? Root(sigmaFromValues + sigmaFromWeights / Sqr(2 * weights)) / sigma : 0;
}

void CalcMeanErrorMC(MeanRecord* const records[], int count, double result[MeanResultCount])
{
    constexpr int TrialCount = 3000;
    if (!HasValue(result[MeanValue]) || !HasValue(result[MeanDeviation])) return;
    RayRandom& random = RayStream();
    Trials means, deviations;
    for (int trial = 0; trial < TrialCount; trial++) {
        double weights = 0, sum = 0, squares = 0;
        for (int i = 0; i < count; i++) {
            MeanRecord& r = *records[i];
            r.workValue = random.Gauss(r.value, r.valueError);
            r.workWeight = random.Gauss(r.weight, r.weightError);
            weights += r.workWeight;
            sum += r.workWeight * r.workValue;
        }
        // Gaussian samples of weights can be negative; a trial without a positive sum is left out
        // of the averages.
        if (!(weights > 0)) continue;
        const double mean = sum / weights;
        // Needs the mean of this trial, which is why the samples were kept in the records.
        for (int i = 0; i < count; i++) squares += records[i]->workWeight * Sqr(mean - records[i]->workValue);
        means.Add(mean);
        deviations.Add(Root(squares / weights));
    }
    means.Store(result[MonteCarloMean], result[MeanMonteCarloError]);
    deviations.Store(result[MonteCarloDeviation], result[DeviationMonteCarloError]);
}
