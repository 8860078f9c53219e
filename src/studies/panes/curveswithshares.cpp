#include "studies/panes/curveswithshares.h"

#include "beamline/calcblock.h"
#include "platform/options.h"
#include "platform/text.h"
#include "plotdata/drawing/interpolation.h"
#include "transport/settingfilter.h"

#include <algorithm>
#include <bit>

int GetReactionSuffix(const Ccalc& fragment, ReactionName length)
{
    const OptionRecord& options = Options();
    if (fragment.GetFlag()) return 777;
    if (options.plotReactionMode != 1) return -2;
    const int code = fragment.GetMechanism();
    if (code >= MechanismSecondaryTarget) return code + 100;
    const unsigned enabled = options.MechanismMask;
    if (enabled == 0) return 0;
    if (std::has_single_bit(enabled) && !Mechanism::IsAbrasionFission(std::countr_zero(enabled))) return -1;
    return length == ReactionName::Short ? code + 100 : code;
}

static double GetArea(const Curve& curve)
{
    double area = 0;
    for (int i = 1; i < curve.GetCount(); ++i)
        if (curve.HasPoint(i - 1) && curve.HasPoint(i))
            area += std::abs(curve.x[i] - curve.x[i - 1]) * (curve.y[i] + curve.y[i - 1]) / 2;
    return area * curve.weight;
}

Curve SumCurves(const std::vector<const Curve*>& members)
{
    // The abscissae of all of them, and one just outside each end, where a member may stop with a step.
    std::vector<CurveStretch> stretches;
    std::vector<double> grid;
    ValueRange all;
    for (const Curve* member : members)
        for (CurveStretch& stretch : CurveStretch::Split(*member, CurveMethod::TwoPoints)) {
            const double outside = 1e-5 * (stretch.x.back() - stretch.x.front());
            grid.insert(grid.end(), stretch.x.begin(), stretch.x.end());
            if (stretch.y.front() != 0) grid.push_back(stretch.x.front() - outside);
            if (stretch.y.back() != 0) grid.push_back(stretch.x.back() + outside);
            all.Include(stretch.x.front());
            all.Include(stretch.x.back());
            stretches.push_back(std::move(stretch));
        }
    std::erase_if(grid, [&](double x) { return x < all.low || x > all.high; });
    std::ranges::sort(grid);
    grid.erase(std::unique(grid.begin(), grid.end()), grid.end());

    Curve sum(" ");
    sum.x = std::move(grid);
    sum.y.resize(sum.x.size());
    for (const CurveStretch& stretch : stretches)
        for (auto at = std::ranges::lower_bound(sum.x, stretch.x.front()); at != sum.x.end() && *at <= stretch.x.back();
             ++at)
            if (const double value = stretch.GetValue(*at); HasValue(value)) sum.y[at - sum.x.begin()] += value;
    return sum;
}

static std::string MakeLegend(const Ccalc& fragment, int column, double share)
{
    const bool charges = Options().chargeStatesOn && Options().plotChargeMode != 2;
    std::string legend = fragment.GetName(charges ? 14 : 10, false, GetReactionSuffix(fragment, ReactionName::Long));
    if (column >= 0 && column < ResultColumns().GetCount() && share > 0)
        legend += ResultColumns()[column].percent ? Format(":%.1f%%", 100 * share) : Format(":%.1f", share);
    return legend;
}

CurveSet& SetCurvesWithShares(TMyPlot& pane, std::vector<FragmentCurve> given, int column, CurveStyle style)
{
    std::vector<const Ccalc*> fragments;
    for (const FragmentCurve& entry : given) fragments.push_back(entry.curve.weight > 0 ? entry.fragment : nullptr);
    const SettingGroups grouping = GroupSettings(fragments);

    std::vector<Curve> curves;
    bool anySum = false;
    for (int group = 0; const auto& [first, count] : grouping.groups) {
        double share = fragments[first]->Get(column);
        if (count == 1)
            curves.push_back(std::move(given[first].curve));
        else {
            std::vector<const Curve*> members;
            double areas = 0, shares = 0;
            for (size_t i = first; i < given.size(); ++i) {
                if (grouping.groupOf[i] != group) continue;
                members.push_back(&given[i].curve);
                const double area = GetArea(given[i].curve);
                areas += area;
                shares += area * fragments[i]->Get(column);
            }
            share = areas > 1e-100 ? shares / areas : 0;
            curves.push_back(SumCurves(members));
            anySum = true;
        }
        curves.back().legend = MakeLegend(*fragments[first], column, share);
        curves.back().settingFragment = fragments[first]->IsSameNucleus(SettingFragment());
        ++group;
    }

    const double top = pane.axes.y.GetHome().high;
    if (const double largest = anySum ? GetYRange(curves).high : 0; top > 0 && largest > top)
        pane.ScaleYMax(1.1 * largest / top);
    return pane.SetCurves(std::move(curves), style);
}
