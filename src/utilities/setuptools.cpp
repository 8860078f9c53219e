#include "utilities/setuptools.h"

#include "utilities/analyzer/analyzerdlg.h"
#include "utilities/foil/foildlg.h"
#include "utilities/isol/isoldlg.h"
#include "utilities/msp144/mspdlg.h"
#include "utilities/rangeoptimiser/rangeoptimdlg.h"
#include "utilities/raytrace/moterdlg.h"
#include "utilities/twinsol/twinsoldlg.h"

void BindSetupTools(Host host)
{
    Commands& commands = host.commands;
    commands.On(7018, [=] { TFoilLifeTimeDlg(host).exec(); });
    commands.On(19977, [=] { TTwinsolDlg(host).exec(); });
    commands.On(11854, [=] { TIsolCatcherDlg(host).exec(); });
    commands.On(14757, [=] { TBeamAnalyzer(host).exec(); });
    commands.On(14759, [=] { TMoterPlotDlg(host).exec(); });
    commands.On(21481, [=] { TRangeOptimDlg(host).exec(); });
    commands.On(16223, [=] { (new TMSP144Dlg(host))->Stay(); });
}

bool ShowTracedRaysAtStart(Host host)
{
    return TMoterPlotDlg(host, Paths().startMode).exec() == TMoterPlotDlg::CloseProgram;
}
