#include "analysis/matter/commands.h"

#include "analysis/chains/commands.h"
#include "analysis/matter/ionmaterialdlg.h"
#include "nucdata/compound.h"
#include "nucdata/reglage.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"
#include "plots/choice/plotcsdlg.h"
#include "plots/showplot.h"
#include "studies/matter/matterplots.h"
#include "studies/matter/rutherfordplot.h"
#include "studies/matter/velocityplot.h"

namespace {

// It begins with the setting fragment in the material of the target.
template <class Question> void BindIonPlot(Host host, int id, Plot (*make)(const Celement&, const Compound&))
{
    host.commands.On(id, [=] {
        Celement ion = SettingFragment();
        Compound material = TargetMaterial();
        if (Question(host, ion, material).exec()) ShowPlot(host, make(ion, material));
    });
}

void CmRutherfordInCompoundPlot(Host host)
{
    RutherfordPlot result = MakeRutherfordPlot();
    if (!result.plot) {
        host.user.Show(Box::Error, result.problem, "Check settings!");
        return;
    }
    ShowPlot(host, std::move(*result.plot));
    if (result.tailShare == 0)
        host.user.Show(Box::Note,
                       "No Rutherford scattering is\nused at these settings!\nSmall grazing angle?\n(high energy?\?)",
                       "Check energy");
    if (result.tailShare > 0.5)
        host.user.Show(Box::Note, "Very large Rutherford scattering contribution!\nCheck Angular straggling model",
                       "Error!");
}

void CmVelocityAfterReactionPlot(Host host)
{
    const int mechanism = Options().mechanism;
    if (mechanism >= Mechanism::FusionFission && mechanism <= Mechanism::AbrasionFissionHigh)
        return PlotFissionDistributions(host);
    if (TargetMaterial().IsMixture()) host.user.Show(Box::Note, "The target is composite!", "Warning!");
    PlotTypeChoice choice;
    PlotTypeRange range;
    if (TPlotCS1Dlg(host, choice, range).exec()) ShowPlot(host, MakeVelocityPlot(choice, range.first));
}

}  // namespace

void BindMatterPlotCommands(Host host)
{
    BindIonPlot<TURangePlotDlg>(host, 19029, MakeRangePlot);
    BindIonPlot<TURangePlotDlg>(host, 19030, MakeStoppingPowerPlot);
    BindIonPlot<TURangePlotDlg>(host, 19031, MakeEquilibriumThicknessPlot);
    BindIonPlot<TAngStrPlotDlg>(host, 19032, MakeAngularStragglingPlot);
    host.commands.On(9198, [host] { CmRutherfordInCompoundPlot(host); });
    host.commands.On(18979, [host] { CmVelocityAfterReactionPlot(host); });
}
