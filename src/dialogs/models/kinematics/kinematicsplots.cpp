/*
 * Opens the kinematics plot and the Monte Carlo fragment plot of a reaction. Both first replace an
 * unknown Q-value by 0, in their own copy of the reaction.
 */
#include "dialogs/models/kinematics/kinematicsplots.h"

#include "dialogs/models/kinematics/fisdlgplotdlg.h"
#include "plots/showplot.h"
#include "plots/window/graph.h"
#include "plots/window/runcontrol.h"

// Returns true only if masses were missing and Q was set to 0.
static bool MendUnknownMass(User& user, ReactionCinematique& reaction)
{
    if (reaction.HasMasses()) return false;
    user.PlaySound("laughter.wav");
    user.Show(Box::Note, "Check Mass Excess of reaction's components\nQ-reaction is taken equal to 0!", "Attention!");
    reaction.AssumeZeroQ();
    return true;
}

void PlotReactionKinematics(Host host, ReactionCinematique reaction, KinematicsPlotView view)
{
    if (MendUnknownMass(host.user, reaction)) view.q_MeV = 0;
    ShowPlot(host, MakeKinematicsPlot(reaction, view));
}

void RunFragmentPlot(Host host, ReactionCinematique reaction, const FragmentPlotRequest& request)
{
    MendUnknownMass(host.user, reaction);
    MonteCarloFissionSettings& settings = FragmentPlotSettings();
    if (TFisDlgPlotDlg(host, settings, reaction, request).exec() != QDialog::Accepted) return;
    // Made after the dialog, so it sees the accepted settings and excitations.
    auto source = std::make_unique<FragmentSource>(reaction, settings, request);
    Plot plot = MakeFragmentPlot(reaction, settings, request, source->events);
    // The source lives on the heap, so handing it over leaves its events at the address given to
    // the plot.
    ShowPlot(host, std::move(plot), std::move(source))->GetRun().Start();
}
