/*
 * Builds curves from distributions, measures what they span, and exchanges their axes. A point
 * counts only if both its numbers are usable. Ranges take y with the weight applied, while the
 * stored y stays without it until SwapAxes.
 */
#include "plotdata/contents/curveset.h"

#include "numerics/distribution/distribution2.h"
#include "platform/novalue.h"

#include <algorithm>

Curve::Curve(const distribution& source, std::string legend, double weight)
    : legend(std::move(legend)), weight(weight), settingFragment(source.GetLabel() == "Reglage")
{
    const auto* free = dynamic_cast<const distribution2*>(&source);
    for (int i = 0; i <= source.GetLastIndex(); ++i)
        Add(free ? free->GetXAt(i) : source.GetBinX(i), source.GetValueAt(i));
}

bool Curve::HasPoint(int i) const
{
    // The product is tested because a finite y can still overflow once the weight is applied.
    return HasValue(x[i]) && HasValue(y[i]) && std::isfinite(x[i]) && std::isfinite(y[i] * weight);
}

static ValueRange GetRange(const std::vector<Curve>& curves, Scale scale, bool ofY)
{
    ValueRange range;
    for (const Curve& curve : curves)
        for (int i = 0; i < curve.GetCount(); ++i) {
            const double value = ofY ? curve.y[i] * curve.weight : curve.x[i];
            if (curve.weight > 0 && curve.HasPoint(i) && (scale == Scale::Linear || value > 0)) range.Include(value);
        }
    return range;
}

ValueRange GetXRange(const std::vector<Curve>& curves, Scale scale) { return GetRange(curves, scale, false); }
ValueRange GetYRange(const std::vector<Curve>& curves, Scale scale) { return GetRange(curves, scale, true); }

void CurveSet::AddCurves(std::vector<Curve> more)
{
    for (Curve& curve : more) {
        if (!(curve.weight > 0)) continue;
        if (curve.legend.empty()) curve.legend += ' ';
        curves.push_back(std::move(curve));
    }
}

void CurveSet::SwapAxes()
{
    for (Curve& curve : curves) {
        // The weight applies to y alone, so it is worked into the old y before these become x: y =
        // 3 with weight 2 gives x = 6. NoValue stays as it is, to go on marking a gap.
        for (double& value : curve.y)
            if (HasValue(value)) value *= curve.weight;
        curve.weight = 1;
        std::swap(curve.x, curve.y);
        std::swap(curve.xError, curve.yError);
    }
}
