#include "studies/matter/velocityplot.h"

#include "beamline/optics/lineoptics.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"
#include "platform/text.h"
#include "plotdata/chains/plottype.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"
#include "reactions/mechanismnames.h"
#include "transport/temporarily.h"

#include <algorithm>
#include <array>
#include <numbers>

namespace {

enum { Borrel, Rami, RamiPrefragment, TwoBody, ConvolutionPeak, ConvolutionMean, Morrissey, ModelCount };
constexpr char YTitle[] = "Velocities relation";

double GetBeamAngle_deg() { return BeamAxisOffset()[1] * 0.001 * 180 / std::numbers::pi; }
Celement GetTargetNucleus() { return Celement(TargetMaterial()); }

double OrGap(double ratio, double offset = 0) { return ratio > 0 && std::isfinite(ratio) ? ratio + offset : NoValue; }

std::array<double, ModelCount> CalcRatios(const Celement& fragment, double energy_MeVu)
{
    const auto by = [&](int method) {
        return FragmentVelocityRatio(Projectile(), fragment, energy_MeVu, method, false, TargetMaterial());
    };
    const auto byRami = [&](int prefragment) {
        const Temporarily<int> option(Options().Prefragment_Rami, prefragment);
        return by(RamiVelocity);
    };
    const ConvolutionResult convolution = GetConvolutionResult(fragment, energy_MeVu);
    const double twoBody =
        TwoBodyVelocityRatio(energy_MeVu, Projectile(), GetTargetNucleus(), fragment, GetBeamAngle_deg());
    return {by(BorrelVelocity), byRami(0), byRami(1), twoBody, convolution.peakRatio,
            convolution.meanRatio, by(MorrisseyVelocity)};
}

std::vector<Curve> MakeEmptyCurves(const char* last)
{
    return {Curve("V.Borrel et al., Z.Phys. A314 (1983) 191"),
            Curve("F.Rami et al., NPA 444 (1985) 349"),
            Curve("F.Rami et al. + prefragment option"),
            Curve(Format("Two-body reaction; AngleLab=%.1f deg", GetBeamAngle_deg())),
            Curve("Velocity from Convolution  - max"),
            Curve("Velocity from Convolution  - mean"),
            Curve("D.J.Morrissey, PRC 39 (1989) 460"),
            Curve(last)};
}

TMyPlot& AddPane(Plot& plot, PanePlace place, AxisScale x, std::vector<Curve> curves, double above)
{
    const ValueRange y = GetYRange(curves);
    TMyPlot& pane = plot.AddPane(place);
    pane.SetupAxes(std::move(x), {YTitle, y.IsEmpty() ? y : ValueRange{y.low - 0.02, y.high + above}},
                   Headroom::Slight);
    pane.SetCurves(std::move(curves), {.method = CurveMethod::TwoPoints});
    return pane;
}

// Small offsets keep the velocity in use apart from the curve of its model.
void AddChainPane(Plot& plot, const PlotTypeChoice& choice, int chainValue)
{
    const Cproj& beam = Projectile();
    ChartLine line{choice.kind, choice.axis};
    FindAxisRange(line, chainValue, GetIsotopeCode);
    std::vector<Curve> curves = MakeEmptyCurves("velocity being used in calculations of the code");
    for (int value = line.lower; value < line.upper; ++value) {
        const int code = NuclideCodeFromAxes(choice.kind, choice.axis, chainValue, value);
        if (code < 0) continue;    // such as every other N - Z of an isobar
        const Celement fragment(code / 1000, code % 1000);
        const auto ratios = CalcRatios(fragment, beam.energy_MeVu);
        for (int i = 0; i < ModelCount; ++i) curves[i].Add(value + 0.02, OrGap(ratios[i]));
        curves.back().Add(value - 0.02, OrGap(FragmentVelocityRatioInTarget(beam, fragment, beam.energy_MeVu), 0.0003));
    }

    Celement origin = beam;
    if (Options().mechanism == Mechanism::FusionResidue) origin = C_fusion_compound(beam, TargetMaterial());
    const int ofOrigin = AxisValue(origin.GetZ(), origin.GetN(), choice.axis), last = line.upper - 1;
    ValueRange x{line.lower - 0.4, (ofOrigin + 2 > line.lower ? std::min(last, ofOrigin + 2) : last) + 0.4};
    if (last < line.lower) x = {ofOrigin - 2.4, ofOrigin + 2.4}, curves.clear();
    AddPane(plot, {0, 1000, 500, 0}, {ChainAxisNames[choice.axis].name, x}, std::move(curves), 0.02)
        .SetXMarker(0.25, ofOrigin);
}

void AddEnergyPane(Plot& plot)
{
    const Cproj& beam = Projectile();
    const double highest = std::max(15., beam.energy_MeVu);
    const double centreOfMass = beam.GetNuclearMass() / (TargetMaterial().GetMeanAtomicMass() + beam.GetNuclearMass());
    std::vector<Curve> curves = MakeEmptyCurves("velocity of the center-of-mass");
    for (double E : LinearGrid(5, highest, Options().NP)) {
        const auto ratios = CalcRatios(SettingFragment(), E);
        for (int i = 0; i < ModelCount; ++i) curves[i].Add(E, OrGap(ratios[i], i == TwoBody ? 0.0001 : 0));
        curves.back().Add(E, centreOfMass);
    }
    AddPane(plot, {500, 1000, 1000, 0}, {"Energy, MeV/u", {5, highest}}, std::move(curves), 0.1);
}

std::string DescribeModel()
{
    const OptionRecord& o = Options();
    const auto yesNo = [](int on) { return on ? "YES" : "NO"; };
    return Format("Velocity : %s;  ", VelocityMethodNames[std::clamp(o.velocityMethod, 0, 5)]) +
           (o.velocityMethod == TwoBodyVelocity ? Format("Angle (beam-spectrometer) : %.2f deg", GetBeamAngle_deg())
                                                : Format("Flag of Exceeding : %s", yesNo(o.VelocityExceed))) +
           Format(";   A_beam/2 symmetry : %s", yesNo(o.symmetryHalfBeam));
}

}  // namespace

Plot MakeVelocityPlot(const PlotTypeChoice& choice, int chainValue)
{
    const std::string partners = Projectile().GetName(10) + " + " + GetTargetNucleus().GetName(10) + " -> ";
    Plot plot{PlotKind::Curves, "Fragment Velocity after the reaction",
              {"LEFT PLOT =>  " + partners + Format("%s=%d", ChainAxisNames[choice.kind].name, chainValue),
               "RIGHT PLOT =>  " + partners + SettingFragment().GetName(10) + " (versus energy)", DescribeModel()}};
    AddChainPane(plot, choice, chainValue);
    AddEnergyPane(plot);
    return plot;
}
