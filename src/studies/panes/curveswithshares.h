#pragma once

#include "plotdata/plot.h"

class Ccalc;

// A distribution of one calculated fragment; the weight of the curve is its amplitude. The legend is not used.
struct FragmentCurve {
    Curve curve;
    const Ccalc* fragment;
};

// A curve for each group of fragments that the plot options keep apart, named after it and followed by its result in
// the given column (-1 for none). Call it after SetupAxes: a sum that outgrows the y axis raises it.
CurveSet& SetCurvesWithShares(TMyPlot& pane, std::vector<FragmentCurve> curves, int column, CurveStyle style = {});

// With their weights, on a grid that is everywhere as fine as the finest of them: the area is the sum of the areas.
Curve SumCurves(const std::vector<const Curve*>& members);

// What GetName appends for the reaction that made a fragment, by the plot options.
enum class ReactionName { Long, Short };
int GetReactionSuffix(const Ccalc& fragment, ReactionName length);
