#pragma once

#include <memory>
#include <vector>

#include "numerics/distribution/distribution2.h"

// Clouds of random points drawn from calculated distributions, for two-dimensional plots.

// Draws one of several cells by weight.
class distributionRint {
public:
    explicit distributionRint(int count) : table(count) {}
    double& operator[](int i) { return table[i]; }    // weights, before Normalize
    double operator[](int i) const { return table[i]; }
    bool Normalize();    // false: no cell has a weight
    int Draw() const;

private:
    std::vector<double> table;    // weights, then the cumulative shares
    bool normalized = false;
};

// Draws a quantity that is distributed like the weights over the abscissae, blurred by a Gaussian.
class distributionR {
public:
    // Several neighbouring points of the weights are taken together: the option "MCtransform".
    distributionR(const distribution& weights, const distribution2& abscissae, double offset, double width);
    double Value(double probability) const;
    double GetMedian() const;    // without the blur
    double GetSmear() const { return smear; }

private:
    distribution2 quantiles;
    double offset, smear;
};

class MonteCarloPlot {
public:
    // Up to three planes with n cells each, for example the nuclei. sameDraw: both quantities of a point take the same
    // random number, so that what belongs together lies on one line.
    MonteCarloPlot(int n, bool sameDraw, const double* const weights[3]);

    // The distributions of a cell and their blur; does nothing for cells without weight in the current plane.
    void AddSample(int cell, const distribution& weightsX, const distribution& weightsY, const distribution2& abscissaeX,
                   const distribution2& abscissaeY, double offsetX, double offsetY, double widthX, double widthY,
                   double& medianX, double& medianY);
    int DrawPoint(double& x, double& y) const;    // the cell; -1 with x = y = 0 when there is nothing to draw
    int SelectPlane(int plane);                   // 0 to 2; returns the plane that is current afterwards

    double GetXLow() const { return xLow; }
    double GetXHigh() const { return xHigh; }
    double GetYLow() const { return yLow; }
    double GetYHigh() const { return yHigh; }

private:
    bool planeValid[3];
    double xLow = 1e50, yLow = 1e50, xHigh = -1e50, yHigh = -1e50;
    bool sameDraw;
    int currentPlane = 0;
    std::vector<double> cellWeights[3];
    std::vector<distributionRint> weights;
    std::vector<std::unique_ptr<distributionR>> horizontal, vertical;
};
