/*
 * Builds the empty frame of a Monte Carlo plot for one fragment: a title, three lines of text and
 * a single pane. The reaction gives names and energies, the settings choose the fragment and the
 * pair of quantities, and the events give the ranges of the axes. The pane leaves with a fresh
 * CountGrid, to be filled elsewhere.
 */
#include "reactions/kinematics/fragmentplot.h"

#include "platform/text.h"
#include "reactions/kinematics/kinematicsplot.h"

#include <numbers>

namespace {

struct Quantity {
    const char* title;
    MarkerBand marker = {};    // of angles: the edges of the forward or the backward hemisphere
};
// A right angle, about 1570.8 mrad.
constexpr double Right_mrad = 500 * std::numbers::pi;
constexpr Quantity Vz{"Vz [Lab-cm/ns]"}, Vx{"Vx [Lab-cm/ns]"}, Vxy{"Vxy [Lab-cm/ns]"}, E{"E [Lab-MeV/u]"},
    Phi{"phi [deg]"}, Ax{"Ax [Lab-mrad]", {Right_mrad, 0}}, Ay{"Ay [Lab-mrad]", {Right_mrad, 0}},
    A{"A [Lab-mrad]", {Right_mrad / 2, 1.5 * Right_mrad}};

// By MonteCarloFissionSettings::Quantities.
constexpr Quantity Axes[12][2] = {
    {Vz, Vx}, {Vz, Vxy}, {Ax, Ay}, {Vz, Phi}, {Vz, Ax}, {Vz, Ay}, {E, A}, {E, Ax}, {E, Ay},
    {{"Vz [CMS-cm/ns]"}, {"Vx [CMS-cm/ns]"}}, {{"A [CMS-deg]"}, Phi}, {{"Ax [CMS-deg]"}, {"Ay [CMS-deg]"}}};

std::string NameWithStar(const RelativElement& product)
{
    return product.GetName(10) + (product.GetExcitationEnergy() > 0 ? "*" : "");
}

}    // namespace

Plot MakeFragmentPlot(const ReactionCinematique& r, const MonteCarloFissionSettings& settings,
                      const FragmentPlotRequest& request, const MonteCarloFissionPlot& events)
{
    const bool final = settings.fragmentChoice == 1, excited = r.c.GetExcitationEnergy() > 0;
    const std::string finalName = r.GetFinalFragment(0).nucleus.GetName(10);
    Plot plot{PlotKind::MonteCarloFission,
              Format("%s%c fragment kinematics%s", (final ? finalName : r.c.GetName(10)).c_str(),
                     !final && excited ? '*' : ' ', final ? " (expected final)" : " ")};
    plot.maximised = true;

    // With the final fragment chosen, an excited C follows it in brackets, as in "46K(47K*)"; a C
    // without excitation is named alone.
    plot.lines[0] = r.a.GetName(10) + (r.breakup ? "" : " + " + r.b.GetName(10)) + " => " +
                    (final && excited ? finalName + "(" + NameWithStar(r.c) + ")" : NameWithStar(r.c)) + " + " +
                    NameWithStar(r.d) +
                    Format("        (Projectile Energy : %.2f MeV%s)", r.beamEnergy, r.a.GetZ() > 0 ? "/u" : " ");

    if (settings.useTargetThickness && request.target)
        plot.lines[1] = "Target: " + request.target->GetTitle(3) + ";     ";
    // Appended, so that the target, when there is one, stays in front.
    plot.lines[1] += Format("Q reaction: %.2f MeV ", r.GetQValue()) + GetExcitationsText(r);

    plot.lines[2] = request.perTheta ? "User Ang.Distrib.(CM): \"" + request.fileName + "\""
                                     : "Angular Distribution (CM): Isotropic";
    if (final)
        AppendFormat(plot.lines[2], ";   %s%s Ang.Acceptance (mrad): H = %.1f(%.1f); V = %.1f(%.1f)",
                     request.perTheta ? " " : "", settings.acceptanceShape == 0 ? "Ellipse" : "Rectangle",
                     settings.acceptanceX_mrad, settings.varianceX_mrad, settings.acceptanceY_mrad,
                     settings.varianceY_mrad);

    // The setting indexes the table directly and must lie within 0 to 11.
    const auto& [x, y] = Axes[settings.plotKind];
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.SetupAxes({x.title, {events.xLow, events.xHigh}}, {y.title, {events.yLow, events.yHigh}});
    pane.content.emplace<CountGrid>();
    pane.xMarker = x.marker;
    pane.yMarker = y.marker;
    return plot;
}
