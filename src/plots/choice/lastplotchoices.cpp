#include "plots/choice/lastplotchoices.h"

#include "beamline/lastchoice.h"
#include "nucdata/reglage.h"

PlotChoices& LastPlotChoices()
{
    static LastChoice<PlotChoices> last;
    return *last;
}

ChainLimits::ChainLimits()
{
    int partner = Axis::Z;
    const int kind = BaseAxisKind(LastPlotChoices().kind, partner);
    first = last = AxisValue(SettingFragment().GetZ(), SettingFragment().GetN(), kind);
}

ChainLimits& LastChains()
{
    static LastChoice<ChainLimits, GetFragmentKey> last;
    return *last;
}
