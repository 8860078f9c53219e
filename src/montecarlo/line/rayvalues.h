#pragma once

#include "montecarlo/gates.h"
#include "montecarlo/line/raystep.h"

// A quantity of a ray behind a step, exactly. With signedRadius radius and angle have the sign of their horizontal
// part.
double GetRayValue(int quantity, const Ray& ray, const RayIon& ion, const RayStep& step, bool signedRadius);

// A quantity at its place in the line, as a detector there tells it.
class RayProbe {
public:
    RayProbe() = default;
    // The blocks are those of the steps. One that is not among them counts as the first.
    RayProbe(const TransPlot_component& component, const std::vector<BLOCK*>& blocks);

    bool MeasuresAs(const RayProbe& other) const;    // the same quantity at the same place
    int GetQuantity() const { return quantity; }
    int GetStep() const { return stop; }
    int GetFirstStep() const { return std::min(start, stop); }

    // The rays are one ray behind every step.
    double Read(const Ray* rays, const RayIon& ion, const RayStep* steps, RayRandom& random) const;
    double AddResolution(double value, RayRandom& random) const
    {
        return random.Gauss(value, absoluteSigma + relativeSigma * std::abs(value));
    }

private:
    void TakeResolution(const std::vector<BLOCK*>& blocks);

    int quantity = 0;
    int start = 0, stop = 0;    // the same but for times and lengths
    bool signedRadius = false;
    double absoluteSigma = 0, relativeSigma = 0;
    double period_ns = 0, timeShift_ns = 0;    // of a time against the RF
    int rfDivider = 1;
};
