#include "evaporation/plots/emplots.h"

#include "evaporation/emexcitation.h"
#include "nucdata/compound.h"
#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "numerics/distribution/distribution.h"
#include "platform/text.h"
#include "platform/user.h"
#include "plotdata/samplecurve.h"

namespace {

constexpr double Lowest_MeV = 2, Highest_MeV = 38;

// Near the barrier the thresholds need the fine grid.
int GetEvaporationPoints(double aboveBarrier_MeV)
{
    return aboveBarrier_MeV > 50 ? 4 : aboveBarrier_MeV > 20 ? 8 : aboveBarrier_MeV > 3 ? 16 : 32;
}

std::vector<Curve> MakeResonanceCurves(const std::vector<double>& energies)
{
    std::vector<Curve> curves;
    for (const char* name : {"GDR", "GQR-IS", "GQR-IV", "Sum"})
        curves.push_back(SampleCurve(name, energies, [kind = Resonance(curves.size())](double E) {
            return EMExcitation(E, Projectile(), TargetMaterial(), Projectile().energy_MeVu, kind);
        }));
    return curves;
}

std::vector<Curve> MakePhotonCurves(const std::vector<double>& energies)
{
    std::vector<Curve> curves;
    for (const char* name : {"E1   ", "M1   ", "E2   "}) {
        const auto multipole = Multipole(curves.size());
        Curve& curve = curves.emplace_back(name);
        for (double E : energies) {
            double adiabaticity;
            const double photons = VirtualPhotonNumber(E, Projectile(), TargetMaterial(), Projectile().energy_MeVu,
                                                       multipole, &adiabaticity);
            curve.Add(adiabaticity, photons);
        }
    }
    return curves;
}

distribution ToDistribution(const Curve& curve)
{
    distribution result(curve.x.front(), curve.x.back(), curve.GetCount() - 1);
    result.SetValues(curve.y.data());
    return result;
}

struct Moments {
    explicit Moments(distribution curve) : sum_mb(curve.Integral())
    {
        if (sum_mb > 0) mean_MeV = std::max(curve.GetMean(), 0.0), width_MeV = std::max(curve.GetSigma(), 0.0);
    }
    double sum_mb, mean_MeV = 0, width_MeV = 0;
};

TMyPlot& AddCurvePane(Plot& plot, PanePlace place, const char* title, AxisScale x, AxisScale y,
                      std::vector<Curve> curves, CurveStyle style)
{
    TMyPlot& pane = plot.AddPane(place);
    pane.title = title;
    pane.SetupAxes(std::move(x), std::move(y), Headroom::Slight);
    pane.SetCurves(std::move(curves), style);
    return pane;
}

}    // namespace

std::optional<Plot> PlotEMExcitation(RunMonitor& monitor)
{
    const Cproj& beam = Projectile();
    const double barrier_MeV = FissionBarrierOf(beam);
    const std::vector<double> energies = LinearGrid(Lowest_MeV, Highest_MeV, CountEMIntervals(Lowest_MeV, Highest_MeV));
    const std::vector<Curve> resonances = MakeResonanceCurves(energies), photons = MakePhotonCurves(energies);
    const Curve& sum = resonances.back();

    std::vector<Curve> probabilities;
    for (const char* name : {"fission  ", "1n", "2n", "3n", "4n"}) probabilities.emplace_back(name);
    std::vector<Curve> channels = probabilities;
    for (int i = 0; i < sum.GetCount(); i++) {
        monitor.Report(100.0 * i / sum.GetCount(), "Electromagnetic excitation");
        if (monitor.StopRequested()) return std::nullopt;
        const double E = energies[i];
        const EMDecay decay = sum.y[i] > 0
                                  ? DecayAfterEMExcitation(E, LargestEMStep_MeV, GetEvaporationPoints(E - barrier_MeV))
                                  : EMDecay();
        for (int k = 0; k < 5; k++) {
            const double share = k == 0 ? decay.fission : decay.neutrons[k - 1];
            probabilities[k].Add(E, share);
            channels[k].Add(E, share * sum.y[i]);
        }
    }
    channels.emplace_back(sum).legend = "dSigma/dE";

    Plot plot{PlotKind::Curves, "Electromagnetic excitation"};
    const Moments fission(ToDistribution(channels[0]));
    plot.lines[0] = beam.GetTitle() + " + " + TargetMaterial().GetTitle(3);
    plot.lines[1] = Format("Total EM excitation cross section: %.3f barn", 0.001 * ToDistribution(sum).Integral());
    plot.lines[2] = Format("Fission ==>  CS: %.1f mb       <E>: %.1f MeV       sigma(E): %.1f MeV       "
                           "Barrier(%s): %.1f MeV",
                           fission.sum_mb, fission.mean_MeV, fission.width_MeV, beam.GetName(10).c_str(), barrier_MeV);
    plot.maximised = true;

    ValueRange values = GetYRange(resonances, Scale::Log);
    values = values.IsEmpty() ? ValueRange{1e-3, 1} : ValueRange{0.9 * values.low, 1.1 * values.high};
    const AxisScale energy{"Energy (MeV)", {Lowest_MeV, Highest_MeV}};
    const AxisScale density{"dSigma/dE (mb/MeV)", values, Scale::Log};
    const CurveStyle boxed{Legend::Box, true, CurveMethod::TwoPoints};
    const CurveStyle named{Legend::AtPeaks, true, CurveMethod::TwoPoints};
    AddCurvePane(plot, {0, 1000, 500, 500}, "Diff. cross section", energy, density, resonances, boxed);
    AddCurvePane(plot, {0, 500, 500, 0}, "equivalent photons number", {"X= E*R / G*h_bar*v", GetXRange(photons)},
                 {"N", GetYRange(photons, Scale::Log), Scale::Log}, photons, named);
    AddCurvePane(plot, {500, 1000, 1000, 500}, "deexcitation channels", energy, density, channels, named);
    AddCurvePane(plot, {500, 500, 1000, 0}, "deexcitation probabilities", energy,
                 {"Pf  or  Pxn", {values.low / values.high, 1}}, probabilities, named).yMarker = MarkAt(1);
    for (int pane : {0, 2, 3}) plot.panes[pane].xMarker = MarkAt(barrier_MeV);
    return plot;
}

std::optional<Plot> PlotEMCrossSections(RunMonitor& monitor)
{
    constexpr double Emax_MeV = 60;
    distribution probability(0, 1, 16);
    if (!CalcEMFissionProbability(probability, Emax_MeV, &monitor)) return std::nullopt;

    std::vector<Curve> sigmas{Curve("total EM"), Curve("EM Fission")};
    std::vector<Curve> energies{Curve("<Ex> fission"), Curve("sigma (d_Ex)")};
    for (double energy_MeVu : {20, 50, 100, 300, 700, 1500, 3000}) {
        distribution excited(0, 1, 16), fissioning = probability;
        InitEMExcitationDistribution(excited, energy_MeVu, Emax_MeV);
        MultiplyByEMExcitation(fissioning, energy_MeVu);
        const Moments fission(fissioning);
        sigmas[0].Add(energy_MeVu, excited.Integral());
        sigmas[1].Add(energy_MeVu, fission.sum_mb);
        energies[0].Add(energy_MeVu, fission.mean_MeV);
        energies[1].Add(energy_MeVu, fission.width_MeV);
    }

    Plot plot{PlotKind::Curves, "Electromagnetic & EM Fission cross sections"};
    plot.lines[1] = Projectile().GetName(10) + " + " + TargetMaterial().GetTitle(3);
    plot.wide = true;
    const AxisScale beam{"Projectile Energy (MeV/u)", {0, 3100}};
    const CurveStyle style{Legend::Box, true, CurveMethod::Spline, true};
    const ValueRange sigma = GetYRange(sigmas), energy = GetYRange(energies);
    AddCurvePane(plot, {0, 1000, 500, 0}, "cross sections", beam, {"Cross section (mb)", {sigma.low, 1.1 * sigma.high}},
                 sigmas, style).xMarker = MarkAt(FissionBarrierOf(Projectile()));
    AddCurvePane(plot, {500, 1000, 1000, 0}, "Average fission deexcitation energy", beam,
                 {"Average fission deexcitation energy (MeV)", {energy.low, energy.high + 1}}, energies, style);
    return plot;
}
