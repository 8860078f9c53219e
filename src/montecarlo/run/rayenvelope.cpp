#include "montecarlo/run/rayenvelope.h"

#include "montecarlo/line/transplot.h"

RayEnvelope::RayEnvelope(const MC_TransPlot& record, int quantity)
    : quantity(quantity), showsLost(Options().Envelope_show)
{
    for (const BLOCK* block : record.GetBlocks()) {
        const double angle = Options().XY_orientation == 0 ? DegToRad(block->GetCumulativeRotation()) : 0;
        turns.push_back({std::cos(angle), std::sin(angle)});
    }
}

const std::vector<double>& RayEnvelope::Sample(const MC_TransPlot& record, bool arrived, double first_m, double step_m,
                                               int count)
{
    using namespace RayQuantity;
    values.clear();
    if (!arrived && !showsLost) return values;
    const bool ofAngles = quantity == AngleX || quantity == AngleY || quantity == Angle;
    const bool ofPath = ofAngles || quantity == X || quantity == Y || quantity == Radial;

    double entrance_m = 0;
    const auto place = [&] { return first_m + step_m * double(values.size()); };
    for (int i = 1; i <= record.GetLastReached(); ++i) {
        const RayStep& step = record.GetStep(i);
        if (!(step.GetLength() > 0)) continue;
        const double start_m = std::exchange(entrance_m, entrance_m + step.GetLength());
        const bool made = i > record.GetFirstStep();
        const Ray &in = record.GetRay(i - 1), &out = record.GetRay(i);
        const PathCubic horizontal = step.GetPath(in, out, 0), vertical = step.GetPath(in, out, 1);
        const double constant = ofPath || !made ? NoValue : record.GetValue(quantity, i - 1);

        while (int(values.size()) < count && place() <= entrance_m) {
            const double s_mm = 1000 * (place() - start_m);
            if (!made || s_mm < 0) {
                values.push_back(NoValue);
                continue;
            }
            double u = horizontal.Position(s_mm), v = vertical.Position(s_mm);
            if (!showsLost && !step.CheckApertureAt(u, v)) {
                values.clear();
                return values;
            }
            if (ofAngles) u = AngleOfSlope(horizontal.Slope(s_mm)), v = AngleOfSlope(vertical.Slope(s_mm));
            const auto [cosine, sine] = turns[i];
            values.push_back(!ofPath                                ? constant
                             : quantity == X || quantity == AngleX ? cosine * u - sine * v
                             : quantity == Y || quantity == AngleY ? sine * u + cosine * v
                                                                   : std::sqrt(u * u + v * v));
        }
    }
    return values;
}
