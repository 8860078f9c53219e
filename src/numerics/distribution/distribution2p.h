#pragma once

#include "numerics/distribution/distribution2.h"

// Draws random values distributed like a given distribution. The table holds the quantity against its cumulative share.
class distribution2P : public distribution2 {
public:
    explicit distribution2P(int n);    // initialize it before drawing
    distribution2P(int n, double a, double b, int method, bool log, const distribution& source);

    // The source between a and b.
    void InitProb(double a, double b, int method, bool log, const distribution& source);
    void InitProbEx(double a, double b, int method, bool log, const distribution2& source);
    // Draws a place among the points of the weights, from 0 to n. The weight of point i fills the place from i - 1 to i.
    void InitUnit(int method, bool log, const distribution& weights);

    double Sample() const;

private:
    double low = 0, high = 1;
    int method = LinearMethod;
    bool logFlag = false;

    template <class Source>
    void Init(double a, double b, int method, bool log, const Source& source);
    void NormalizeShares();
};
