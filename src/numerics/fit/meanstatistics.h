#pragma once

// Weighted mean of measurements and its errors.

struct MeanRecord {
    double value, weight, valueError, weightError;
    double workValue = 0, workWeight = 0;    // overwritten by the functions below
};

// Entries of the result block; each is NoValue until it could be computed.
enum MeanResult {
    MeanValue,
    MeanStatisticalError,
    MeanInstrumentalError,
    MeanMonteCarloError,
    MeanDeviation,    // weighted standard deviation of the values
    DeviationStatisticalError,
    DeviationInstrumentalError,
    DeviationMonteCarloError,
    MonteCarloMean,
    MonteCarloDeviation,
    MeanResultCount
};

// Mean, deviation and their errors by propagation.
void CalcWeightedMean(MeanRecord* const records[], int count, double result[MeanResultCount]);

// The same errors from 3000 samples of the measurements within their own errors. Call CalcWeightedMean first.
void CalcMeanErrorMC(MeanRecord* const records[], int count, double result[MeanResultCount]);
