/*
 * Plots a measured angular distribution in four panes: per solid angle and per angle, first in the
 * centre of mass, then in the laboratory. Beside the data runs an isotropic curve with the same
 * integral. The laboratory curves are sampled on a grid of laboratory angles: each angle is turned
 * back into its centre-of-mass angle, the value is read there and multiplied by the ratio of the
 * solid angles. One ring factor then turns values per steradian into values per radian.
 */
#include "reactions/usercs/angularplots.h"

#include <numbers>

#include "nucdata/collision/csfile.h"
#include "nucdata/kinematics.h"
#include "numerics/distribution/distribution2.h"
#include "platform/text.h"
#include "plotdata/samplecurve.h"
#include "reactions/reactioncinematique.h"
#include "reactions/reactionnew.h"

namespace {

constexpr int Intervals = 900, Fragment = 0;
const char* const Legends[] = {"User data from file  ", "Isotropic  ", "User data from file BACKWARD  ",
                               "Isotropic BACKWARD  "};

// From mb/sr to mb/rad.
Curve OverRing(Curve curve)
{
    // The ring between two close polar angles covers 2 pi sin(angle) per radian, so the result
    // vanishes at 0 and 180 degrees and is 6.28 times the input at 90. The x values must be in
    // degrees.
    for (int i = 0; i < curve.GetCount(); ++i) curve.y[i] *= 2 * std::numbers::pi * std::sin(DegToRad(curve.x[i]));
    return curve;
}

std::vector<Curve> MakeLabCurves(const distribution2& measured, double isotropic, const ReactionCinematique& reaction)
{
    // A recoil as fast as the centre of mass ends at 90 degrees, but has no way back from there.
    const bool twoBranches = reaction.maxAngle[Fragment] < 179.8 && reaction.cmAngleOfMax[Fragment] < 180;
    // At the largest angle itself the ratio of the solid angles is infinite.
    const std::vector<double> angles = LinearGrid(0, 0.999 * reaction.maxAngle[Fragment], Intervals);
    std::vector<Curve> curves;
    // The order follows Legends: an odd k is isotropic, and k >= 2 takes the backward branch,
    // where the same laboratory angle belongs to a second centre-of-mass angle.
    for (int k = 0; k < (twoBranches ? 4 : 2); ++k)
        curves.push_back(SampleCurve(Legends[k], angles, [&](double lab) {
            const double cm = reaction.ConvertAngle(lab, Fragment, k >= 2);
            const double inCm = k % 2 ? isotropic : measured.Interpolate(cm, LinearMethod, false, true);
            return inCm * reaction.SolidAngleRatio(cm, Fragment);
        }));
    return curves;
}

// The largest laboratory angle is also the switch between the frames: left at 0 it means the
// centre of mass, with a fixed axis up to 180 degrees.
void AddPane(Plot& plot, PanePlace place, const char* quantity, const char* unit, std::vector<Curve> curves,
             double largestLabAngle_deg = 0)
{
    const bool lab = largestLabAngle_deg > 0;
    const char* frame = lab ? "LAB" : "CM";
    // Has to be read before the curves are moved into the pane. In the laboratory a highest value
    // of 20 gives an axis from 0.0022 to 22.
    const double top = GetYRange(curves).high * (lab ? 1.1 : 1);
    TMyPlot& pane = plot.AddPane(place);
    pane.title = Format("dSigma/%s  <%s>", quantity, frame);
    pane.SetupAxes({lab ? "Angle [LAB-deg]" : "Angle [CMS-deg]", {0, lab ? 1.02 * largestLabAngle_deg : 180}},
                   {Format("dSigma / %s - %s [%s]", quantity, frame, unit), {lab ? 1e-4 * top : 0, top}},
                   lab ? Headroom::Slight : Headroom::Wide);
    pane.SetCurves(std::move(curves), {.method = CurveMethod::TwoPoints});
}

}    // namespace

std::string GetTwoBodyText(const ReactionCinematique& reaction, int nameFormat)
{
    return Format("%s (%.1f MeV/u) + %s --> %s", reaction.a.GetName(nameFormat).c_str(), reaction.beamEnergy,
                  reaction.b.GetName(nameFormat).c_str(), reaction.c.GetName(nameFormat).c_str());
}

Plot MakeAngularDistributionPlot(DifCcross measured, const ReactionCinematique& reaction)
{
    const distribution2& perOmega = *measured.GetOmegaDistribution();
    // Spread evenly over the full sphere: 125.7 mb become 10 mb/sr.
    const double isotropic = measured.GetIntegral() / (4 * std::numbers::pi), largest_deg = reaction.maxAngle[Fragment];
    const Curve flat = SampleCurve(Legends[1], LinearGrid(0, 180, Intervals), [=](double) { return isotropic; });
    std::vector<Curve> lab = MakeLabCurves(perOmega, isotropic, reaction);

    Plot plot{PlotKind::Curves, "Differential Cross Section :  " + reaction.c.GetName(10)};
    plot.maximised = true;
    AddPane(plot, {0, 1000, 500, 500}, "dOmega", "mb/sr", {Curve(perOmega, Legends[0]), flat});
    AddPane(plot, {0, 500, 500, 0}, "dTheta", "mb/rad",
            {Curve(*measured.GetThetaDistribution(), Legends[0]), OverRing(flat)});
    // This pane gets a copy, because the loop below converts the same curves in place for the last
    // pane.
    AddPane(plot, {500, 1000, 1000, 500}, "dOmega", "mb/sr", lab, largest_deg);
    for (Curve& curve : lab) curve = OverRing(std::move(curve));
    AddPane(plot, {500, 500, 1000, 0}, "dTheta", "mb/rad", std::move(lab), largest_deg);

    plot.lines[0] = GetTwoBodyText(reaction, 10) + "  (+ " + reaction.d.GetName(10) + ")";
    plot.lines[1] = Format("User file: \"%s\";        Integrated Cross Section: %.4g mb;",
                           measured.GetFileName().c_str(), measured.GetIntegral());
    // The grazing angle is worked out for two charged partners only; with a neutron as beam or
    // target its text and markers are left out.
    if (reaction.a.GetZ() >= 1 && reaction.b.GetZ() >= 1) {
        const double grazing_deg = ReactionNew(reaction.a, reaction.b, reaction.beamEnergy, false).grazingAngle;
        AppendFormat(plot.lines[1], "        Grazing angle in CMS [%s+%s]: %.2f deg", reaction.a.GetName(10).c_str(),
                     reaction.b.GetName(10).c_str(), grazing_deg);
        // Relies on the order of the AddPane calls: 0 and 1 are centre-of-mass panes, 2 and 3
        // laboratory ones, which need the converted angle.
        for (int pane : {0, 1}) plot.panes[pane].SetXMarker(1e-4, grazing_deg);
        for (int pane : {2, 3}) plot.panes[pane].SetXMarker(1e-5, reaction.LabAngle(grazing_deg, Fragment));
    }
    plot.lines[2] = Format("Max.Angle in Lab: %.2f deg corresponds to CM Angle %.1f deg;      "
                           "Q reaction : %.2f MeV  (Excitations %.1f+%.1f=>%.1f+%.1f)",
                           largest_deg, reaction.cmAngleOfMax[Fragment], reaction.GetQValue(),
                           reaction.a.GetExcitationEnergy(), reaction.b.GetExcitationEnergy(),
                           reaction.c.GetExcitationEnergy(), reaction.d.GetExcitationEnergy());
    return plot;
}
