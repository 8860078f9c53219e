/*
 * Gives the dialogs their remembered choices, and starts the chain limits as the single chain of
 * the setting fragment, counted by the remembered chain kind.
 */
#include "plots/choice/lastplotchoices.h"

#include "beamline/lastchoice.h"
#include "nucdata/reglage.h"

PlotChoices& LastPlotChoices()
{
    static LastChoice<PlotChoices> last;
    return *last;
}

int PlotChoices::GetChainKind() const
{
    int partner = axis;
    return BaseAxisKind(kind, partner);
}

ChainLimits::ChainLimits()
{
    first = last = AxisValue(SettingFragment().GetZ(), SettingFragment().GetN(), LastPlotChoices().GetChainKind());
}

ChainLimits& LastChains()
{
    static LastChoice<ChainLimits, GetFragmentKey> last;
    return *last;
}
