/*
 * Turns a solved two-body reaction or break-up into four panes of curves and three lines of text.
 * One pass over the centre-of-mass angle collects laboratory angles and energies of both products,
 * and the panes then combine these same points in different ways. The view adds the place of the
 * reaction, detector windows as markers and, with a target, the energy loss on the way out.
 */
#include "reactions/kinematics/kinematicsplot.h"

#include "platform/text.h"
#include "reactions/reactioncinematique.h"
#include "reactions/reactionnew.h"

#include <algorithm>

std::string GetReactionEquation(const ReactionCinematique& r)
{
    return r.a.GetName(10) + (r.breakup ? "" : " + " + r.b.GetName(10)) + " => " + r.c.GetName(10) + " + " +
           r.d.GetName(10);
}

// The excitations before the arrow are those of A and B; a break-up has no B, so its text has one
// number there.
std::string GetExcitationsText(const ReactionCinematique& r)
{
    std::string text = Format("(Excitations %.1f", r.a.GetExcitationEnergy());
    if (!r.breakup) AppendFormat(text, "+%.1f", r.b.GetExcitationEnergy());
    return text + Format("=>%.1f+%.1f)", r.c.GetExcitationEnergy(), r.d.GetExcitationEnergy());
}

static void SetTextLines(Plot& plot, const ReactionCinematique& r, const KinematicsPlotView& view)
{
    const std::string a = r.a.GetName(10), b = r.b.GetName(10), c = r.c.GetName(10), d = r.d.GetName(10);
    const bool ion = r.a.GetZ() >= 1;
    plot.lines[0] = GetReactionEquation(r) + (r.breakup ? "       x(" + a + "," + c + "+" + d + ")x"
                                                        : "      " + b + "(" + a + "," + c + ")" + d);
    // Indexed by the value of the place, so the order here has to match that of ReactionPlace.
    const char* places[] = {"entrance", "middle", "exit"};
    if (ion) AppendFormat(plot.lines[0], ";  Reaction at the \"%s\" of the target", places[int(view.place)]);

    plot.lines[1] = Format("%s Energy at the reaction place:  %.2f MeV%s",
                           ion ? "Projectile" : r.a.IsGamma() ? "Gamma" : "Neutron", r.beamEnergy, ion ? "/u" : " ");
    if (ion && !r.breakup) {
        // The grazing angle is found in the centre-of-mass frame, then converted for C, product 0.
        // It needs two charged partners to mean anything, so neutrons, photons and break-ups skip
        // it.
        const double grazing = ReactionNew(r.a, r.b, r.beamEnergy, false).grazingAngle, lab = r.LabAngle(grazing, 0);
        AppendFormat(plot.lines[1], "         Grazing angle:  CMS = %.2f deg", grazing);
        if (lab > SmallestGrazingAngle) AppendFormat(plot.lines[1], ";  Lab = %.2f deg", lab);
    }

    const double q = view.q_MeV.value_or(r.GetQValue());
    // A rounding residue such as -1e-7 would otherwise be printed as "-0.00".
    plot.lines[2] = Format("Q reaction : %.2f MeV  %s;   Plotted Energy option is \"%s\"", std::abs(q) < 1e-6 ? 0 : q,
                           GetExcitationsText(r).c_str(),
                           view.target ? "before entrance of detectors" : "after reaction");
}

Plot MakeKinematicsPlot(const ReactionCinematique& r, const KinematicsPlotView& view)
{
    const std::string nameC = r.c.GetName(10), nameD = r.d.GetName(10);
    std::vector<Curve> angles{Curve("Fragment - " + nameC), Curve("Residual - " + nameD)};
    std::vector<Curve> energies = angles, energiesInLab = angles;
    Curve angleAngle(" ");
    for (const double cm : LinearGrid(0, 180, 1000)) {
        for (const int i : {0, 1}) {
            const double lab = r.LabAngle(cm, i);
            double energy = r.LabEnergy(cm, i);
            // The laboratory angle goes in as well, since the path through the rest of the target
            // depends on it.
            if (view.target) energy = GetEnergyAtDetector(i == 0 ? r.c : r.d, energy, lab, *view.target, view.place);
            angles[i].Add(cm, lab);
            energies[i].Add(cm, energy);
            energiesInLab[i].Add(lab, energy);
        }
        // Has to follow the inner loop: only then do both last points belong to this
        // centre-of-mass angle.
        angleAngle.Add(angles[0].y.back(), angles[1].y.back());
    }
    // A tenth above the larger maximum angle, but no more than 180: maxima of 20 and 50 degrees
    // give 55.
    const double limit = std::min(1.1 * std::max(r.maxAngle[0], r.maxAngle[1]), 180.);
    const ValueRange reached = GetYRange(energies);
    const AxisScale cmAxis{"Angle of " + nameC + " [CMS-deg]", {0, 180}};
    // Both energy panes share this range; energies from 10 to 20 MeV/u give 7.92 to 22.
    const AxisScale energyAxis{"Energy [Lab-MeV/u] ", {0.8 * 0.99 * reached.low, 1.1 * reached.high}};
    const auto labAxis = [&](const std::string& name, int i) {
        return AxisScale{"Angle of " + name + " [Lab-deg]", {-0.1, 1.01 * std::ranges::max(angles[i].y) + 0.1}};
    };

    Plot plot{PlotKind::Curves, "Reaction's Kinematics"};
    plot.maximised = true;
    // Returns a reference, so that the curves go into the pane inside the plot and not into a
    // copy. Each call uses it at once, before another pane is added.
    const auto addPane = [&](PanePlace place, const char* title, AxisScale x, AxisScale y, MarkerBand xMarker,
                             MarkerBand yMarker) -> TMyPlot& {
        TMyPlot& pane = plot.AddPane(place);
        pane.SetupAxes(std::move(x), std::move(y), Headroom::Slight);
        pane.title = title;
        pane.xMarker = xMarker;
        pane.yMarker = yMarker;
        return pane;
    };
    const CurveStyle smooth{.method = CurveMethod::TwoPoints};
    addPane({0, 1000, 500, 500}, "A_CM  &  A_lab", cmAxis, {"Angle [Lab-deg]", {0, limit}}, view.cm, view.lab)
        .SetCurves(angles, smooth);
    addPane({0, 500, 500, 0}, "A_lab  &  A_lab", labAxis(nameC, 0), labAxis(nameD, 1), view.labC, view.labD)
        .SetCurves({angleAngle}, {.legend = Legend::AtPeaks});
    addPane({500, 1000, 1000, 500}, "A_CM  &  E_lab", cmAxis, energyAxis, view.cm, view.energy)
        .SetCurves(energies, smooth);
    // A product with a maximum laboratory angle below 180 degrees passes the same angle twice with
    // different energies, so this curve can turn back. Its points stay in the order of the
    // centre-of-mass angle.
    addPane({500, 500, 1000, 0}, "A_lab  &  E_lab", {"Angle [Lab-deg]", {-0.01 * limit, limit}}, energyAxis, view.lab,
            view.energy)
        .SetCurves(energiesInLab);
    SetTextLines(plot, r, view);
    return plot;
}
