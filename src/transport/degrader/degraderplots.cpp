/*
 * Draws finished results of the degrader calculations and words the header of a profile file; no
 * ion is transported here. Each Make function starts a plot with its caption lines and then adds
 * panes, one for each quantity. The two profile plots share StartProfilePlot and AddProfilePane,
 * while the angle plot has its own pane helper because its axis is an angle and not a place. The
 * captions read the setting fragment at the time of the call, so a plot belongs to the settings
 * under which its results were calculated.
 */
#include "transport/degrader/degraderplots.h"

#include "platform/clock.h"
#include "platform/options.h"
#include "platform/text.h"
#include "transport/captions.h"

#include <algorithm>

namespace {

constexpr double MarkerLine = 0.0001;    // half width of a marker that looks like one line

// The target is looked up through the wedge, not taken from data.targetBlock. Without one the
// captions show the word NULL.
std::string TargetName(const BLOCK_Wedge_Dlg& data)
{
    const BLOCK* const target = data.wedge.FindTargetBlock();
    return target ? target->GetName() : "NULL";
}

// With the first two of its lines.
Plot StartProfilePlot(const char* title, const BLOCK_Wedge_Dlg& data)
{
    const BLOCK_Wedge& wedge = data.wedge;
    Plot plot{PlotKind::Curves, title};
    plot.lines[0] = Format("Block: %s     Settings: %s     Energy: %.2f MeV/u", wedge.GetName().c_str(),
                           SettingFragment().GetName(10).c_str(), data.energyBefore_MeVu);
    plot.lines[1] = Format("Degrader: %s      Dispersion: %.2f mm/%%", DescribeDegrader(wedge.material).c_str(),
                           wedge.GetUpstreamDispersion(wedge.plane));
    return plot;
}

// Across the degrader, with the opening of the slits marked.
TMyPlot& AddProfilePane(Plot& plot, PanePlace place, const BLOCK_Wedge_Dlg& data, const CurvedProfileBase& profile,
                        AxisScale y, double level)
{
    // X0 is the distance of the axis from the left end: with L = 100 and X0 = 40 the pane reaches
    // from -40 to 60. A slit beyond an end widens it, so a left slit at -50 moves the lower limit
    // to -55.
    ValueRange across{-profile.X0_mm, profile.L_mm - profile.X0_mm};
    if (data.HasLeftSlit()) across.low = std::min(across.low, 1.1 * data.leftSlit_mm);
    if (data.HasRightSlit()) across.high = std::max(across.high, 1.1 * data.rightSlit_mm);
    TMyPlot& pane = plot.AddPane(place);
    pane.SetupAxes({"L - Length [mm]", across}, std::move(y), Headroom::Slight);
    // The marker takes a half width and a centre: slits at -10 and 30 give a band of 20 to either
    // side of 10.
    pane.SetXMarker((data.rightSlit_mm - data.leftSlit_mm) / 2, (data.leftSlit_mm + data.rightSlit_mm) / 2);
    pane.SetYMarker(MarkerLine, level);
    return pane;
}

CurveStyle StyleOf(CurveMethod method, bool symbols) { return {Legend::AtPeaks, true, method, symbols}; }

}  // namespace

std::string DescribeDegrader(const Compound& material)
{
    // Written as a negation so that a thickness that is not a number also ends here, like zero and
    // negative ones.
    if (!(material.GetEntry3() > 0)) return "0";
    return material.GetTitle(0) + " (" + NumberText("%.2f", material.GetThicknessInUnit(ThicknessUnit::MicronPath)) +
           " micron)";
}

void WriteProfileHeader(CurvedProfileBase& profile, const BLOCK_Wedge_Dlg& data, const std::string& mode,
                        double angle_mrad)
{
    const BLOCK_Wedge& wedge = data.wedge;
    const bool curved = profile.kind == CurvedProfileBase::Kind::CurvedProfile;
    const TimeStamp now = GetTimeStamp();
    // The whole list is replaced, including remarks that stood behind the last line. The column
    // names must stay directly above the empty line kept for their values, and a custom shape has
    // no column h.
    profile.texts = {
        Format("%s*  Version %s   %02d-%02d-%4d   %02d:%02d:%02d", curved ? "Curved profile" : "Custom shape",
               ProgramVersion, now.day, now.month, now.year, now.hour, now.minute, now.second),
        Format("Block: \"%s\"    Settings: %s      Energy before block: %.2f MeV/u", wedge.GetName().c_str(),
               SettingFragment().GetName(1).c_str(), data.energyBefore_MeVu),
        Format("Degrader: %s     Dispersion: %.2f mm/%%", DescribeDegrader(wedge.material).c_str(),
               wedge.GetUpstreamDispersion(wedge.plane)),
        Format("Mode: %s for Block \"%s\"    Wedge angle=%.4f mrad", mode.c_str(), wedge.GetTargetName().c_str(),
               angle_mrad),
        curved ? "NP      X0      L       h       E0 (as it was created)"
               : "NP      X0      L       E0 (as it was created)",
        "",  // their values are those at the time of writing
        "comments here: "};
}

Plot MakeWedgeAnglePlot(const BLOCK_Wedge_Dlg& data, const WedgeAngleScan& scan)
{
    const bool vertical = data.wedge.plane == 1;
    Plot plot{PlotKind::Curves, data.wedge.GetName() + " calculations for " + TargetName(data)};
    plot.lines[0] = GetSettingsCaption(CaptionLine::SetUp, true);
    plot.lines[1] = GetSettingsCaption(CaptionLine::Acceptance, true);
    plot.lines[2] = vertical ? "Vertical direction" : "Horizontal direction";

    const auto add = [&](PanePlace place, const char* title, const Curve& curve, AxisScale y, double angle_mrad,
                         CurveMethod method = CurveMethod::TwoPoints) -> TMyPlot& {
        TMyPlot& pane = plot.AddPane(place);
        pane.title = title;
        pane.SetupAxes({"Wedge Angle [mrad]", {1.1 * curve.x.front(), 1.1 * curve.x.back()}}, std::move(y),
                       Headroom::Slight);
        pane.SetCurves({curve}, StyleOf(method, true));
        // An angle that was not found leaves the pane without a marker instead of drawing one at a
        // meaningless place.
        if (HasValue(angle_mrad)) pane.SetXMarker(MarkerLine, angle_mrad);
        return pane;
    };
    const auto fromZero = [](const Curve& curve) { return ValueRange{0, 1.1 * GetYRange({curve}).high}; };
    // The dispersion can have either sign, so the margin is a share of the span: -2 to 8 becomes
    // -2.5 to 8.5. A factor of 0.9 on the lower end would give -1.8 and cut the curve off.
    ValueRange dispersions = GetYRange({scan.reducedDispersion});
    dispersions.low -= 0.05 * (dispersions.high - dispersions.low);
    dispersions.high += 0.05 * (dispersions.high - dispersions.low);
    // A logarithmic axis cannot reach zero. Its margins are therefore factors, which keep a
    // positive lower end positive, where subtracting an amount might not.
    const ValueRange slopes = GetYRange({scan.positionPerMomentum}, Scale::Log);
    const auto [achromatic, monochromatic] = scan.angles;

    add({0, 1000, 500, 500}, "Spatial", scan.positionWidth,
        {vertical ? "StDev(Y) [mm]" : "StDev(X) [mm]", fromZero(scan.positionWidth)}, achromatic);
    // The achromatic angle marks the panes of position and dispersion, the monochromatic one those
    // of energy and |X/P|. The line at 0 shows where the dispersion vanishes, which should happen
    // near the achromatic angle.
    add({0, 500, 500, 0}, "Reduced dispersion", scan.reducedDispersion, {"Red.Dispersion [mm/%]", dispersions},
        achromatic, CurveMethod::Line).SetYMarker(MarkerLine, 0);
    add({500, 1000, 1000, 500}, "Energy", scan.energyWidth, {"StDev(E) [MeV/u]", fromZero(scan.energyWidth)},
        monochromatic);
    add({500, 500, 1000, 0}, "|X/P|", scan.positionPerMomentum,
        {"|X/P| [mm/(MeV/c)]", {0.9 * slopes.low, 1.1 * slopes.high}, Scale::Log}, monochromatic);
    return plot;
}

Plot MakeCurvedProfilePlot(const BLOCK_Wedge_Dlg& data, const CurvedProfileBase& profile, const std::string& mode)
{
    Plot plot = StartProfilePlot("Curved Profile Degrader", data);
    plot.lines[2] = Format("Mode: %s    for Block: %s    Wedge angle = %.3f mrad", mode.c_str(),
                           TargetName(data).c_str(), profile.angle_mrad);
    // Without a positive e0_um there is no pane for the height, and the thickness takes the full
    // width.
    const bool bent = profile.e0_um > 0;
    const distribution& thickness = *profile.thickness;
    const CurveStyle style = StyleOf(CurveMethod::TwoPoints, false);
    // The axis starts just below e0_um, at 999 for 1000 micron, because the change along the
    // degrader can be small against the thickness itself.
    AddProfilePane(plot, {0, 1000, bent ? 500. : 1000., 0}, data, profile,
                   {"Ez - Degrader thickness [micron]", {0.999 * profile.e0_um, thickness.GetMaxValue()}}, 0)
        .SetCurves({Curve(thickness, "Thickness")}, style);
    // The lower bound of 0.01 keeps the axis open for a flat profile: a height of 0 gives -0.01 to
    // 0.01.
    if (bent)
        AddProfilePane(plot, {500, 1000, 1000, 0}, data, profile,
                       {"h - Height (profile) [mm]", {-0.01, std::max(profile.h_mm, 0.01)}}, 0)
            .SetCurves({Curve(*profile.height, "H")}, style);
    return plot;
}

Plot MakeCustomShapePlot(const BLOCK_Wedge_Dlg& data, const CurvedProfileBase& shape, const ShapeResults& results,
                         const std::string& mode)
{
    Plot plot = StartProfilePlot("Custom Shape Degrader", data);
    // When the transport was skipped, the points carry the beam of the centre. The curves of
    // position and energy are then flat and say nothing about the shape, hence the warning.
    plot.lines[2] =
        Format("%sMode: %s    for Block: %s    Wedge angle (at X=0)= %.3f mrad",
               results.transported ? " " : "*** Energy/position calculations have been skipped !!! ***        ",
               mode.c_str(), TargetName(data).c_str(), results.AngleAtZero());
    plot.maximised = true;

    std::vector<Curve> positions = {Curve("Mean"), Curve("Max"), Curve("Sigma")}, energies = positions;
    Curve thickness(" "), angle(" ");
    for (const ShapeResults::Point& point : results.points) {
        // The order must match the names given to the curves above: mean, peak, sigma.
        const auto addTo = [&](std::vector<Curve>& curves, const BeamAtBlock::Spread& spread) {
            curves[0].Add(point.x_mm, spread.mean);
            curves[1].Add(point.x_mm, spread.peak);
            curves[2].Add(point.x_mm, spread.sigma);
        };
        addTo(positions, point.beam.position_mm);
        addTo(energies, point.beam.energy_MeVu);
        thickness.Add(point.x_mm, point.thickness_mm);
        angle.Add(point.x_mm, point.angle_mrad);
    }
    const auto add = [&](PanePlace place, const std::string& name, const char* unit, std::vector<Curve> curves,
                         ValueRange range, double level) {
        TMyPlot& pane = AddProfilePane(plot, place, data, shape, {name + " (" + unit + ")", range}, level);
        pane.title = name;
        pane.SetCurves(std::move(curves), StyleOf(CurveMethod::TwoPoints, true));
    };
    // Sigma counts for the range of the positions but not for that of the energies. Means and
    // peaks from 99 to 101 MeV/u give an axis from 98 to 102, whereas a sigma of 0.5 would pull
    // its lower end down to 0.
    const ValueRange x = GetYRange(positions), E = GetYRange({energies[0], energies[1]});
    const ValueRange t = GetYRange({thickness}), a = GetYRange({angle});
    // The level is the mean of the central trajectory. An achromatic shape should bring the mean
    // positions onto this line, a monochromatic one the mean energies onto the line of the next
    // pane.
    add({0, 1000, 500, 500}, "Position @ FP", "mm", positions, {x.low - 0.1, x.high + 0.1},
        results.centre.position_mm.mean);
    add({0, 500, 500, 0}, "Energy @ FP", "MeV/u", energies, {std::max(E.low - 1, 0.0), E.high + 1},
        results.centre.energy_MeVu.mean);
    // The level is read from the curve with the grid index of x = 0 in the shape. That needs
    // results with one point for each place of the grid, in the same order; results of a failed
    // search have no points to index.
    add({500, 1000, 1000, 500}, "Degrader thickness", "mm", {thickness}, {0.95 * t.low, 1.05 * t.high},
        thickness.y[shape.thickness->IndexOf(0)]);
    add({500, 500, 750, 0}, "Degrader angle", "mrad", {angle}, {a.low - 0.3, a.high + 1}, results.AngleAtZero());
    add({750, 500, 1000, 0}, "Curved profile", "mm", {Curve(*shape.height, " ")},
        {0, 1.05 * shape.height->GetMaxValue()}, 0);
    return plot;
}
