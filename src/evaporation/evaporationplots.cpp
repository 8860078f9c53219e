#include "evaporation/evaporationplots.h"

#include "evaporation/scelement.h"
#include "platform/text.h"
#include "plotdata/samplecurve.h"

namespace {

constexpr int HighestEnergy_MeV = 600;
constexpr ValueRange EnergyAxis{0, 606};

LevelModel MakeLevelModel(const Celement& nucleus, int stateDensityMode, NuclearShape shape = NuclearShape::GroundState)
{
    EvaporationSettings settings = Settings().evaporation;
    settings.modeManual = 1;
    settings.stateDensityMode = stateDensityMode;
    return LevelModel(nucleus.GetZ(), nucleus.GetN(), shape, settings);
}

std::string DescribeEvaporation(const EvaporationSettings& settings)
{
    const char* const models[] = {"A", "B", "C"};
    const bool manual = settings.modeManual;
    std::string text = Format("g=%.2f;  St.Density: %s;  Geom.Corr: %s;  Tunnelling: %s", settings.Gamma_Surface,
                              manual ? models[std::clamp(settings.stateDensityMode, 0, 2)] : "auto",
                              settings.geomAACorrection ? "On" : "Off",
                              !manual ? "auto" : settings.tunnelling ? "On" : "Off");
    if (manual && settings.tunnelling) AppendFormat(text, ";  dR=%.1f fm", settings.R_Evaporation);
    return text;
}

// From the energy at which the nucleus is unbound to that at which it can decay; none when it has no way to.
MarkerBand MarkThresholds(const SCelement& nucleus)
{
    const double decay_MeV = nucleus.GetEnergyThreshold(true), separation_MeV = nucleus.GetMinimumSeparationEnergy();
    if (decay_MeV >= SCelement::NoThreshold) return {};
    const double other_MeV = separation_MeV < 0 ? nucleus.fissionBarrier : separation_MeV;
    return MarkBetween(decay_MeV, other_MeV < SCelement::NoThreshold ? other_MeV : decay_MeV, 0.001);
}

}    // namespace

Plot MakeLevelDensityPlot(const Celement& nucleus)
{
    const std::vector<double> grid = LinearGrid(0.1, HighestEnergy_MeV, 600);
    const char* const legends[] = {"[A]- Equidistant model", "[B]- as [A] + pairing corrections",
                                   "[C]- as [B] + shell corrections"};
    std::vector<Curve> densities, temperatures;
    for (int mode = 0; mode < 3; ++mode) {
        const LevelModel model = MakeLevelModel(nucleus, mode);
        densities.push_back(SampleCurve(legends[mode], grid, [&](double E) { return std::exp(model.LogDensity(E)); }));
        temperatures.push_back(SampleCurve(legends[mode], grid, [&](double E) { return model.Temperature(E); }));
    }
    const auto parameter = [&](const char* legend, const LevelModel& model) {
        return SampleCurve(legend, grid, [&](double E) { return model.GetParameter(E); });
    };
    const std::vector<Curve> parameters = {
        parameter(legends[0], MakeLevelModel(nucleus, 0)),
        parameter("[B]- as [A] + fission option", MakeLevelModel(nucleus, 0, NuclearShape::Saddle)),
        parameter("[C]- as [A] + shell corrections", MakeLevelModel(nucleus, 2))};

    Plot plot{PlotKind::Curves, nucleus.GetName() + " level density and temperature"};
    plot.lines[1] = "A.V.Ignatyuk et al., Sov.J.Nucl.Phys. 21 (1975) 255;  "
                    "A.R.Junghans et al., Nucl.Phys. A629 (1998) 635";
    plot.lines[2] = "without collective effects";
    const auto addPane = [&](PanePlace place, const char* title, const char* unit, AxisScale y,
                             const std::vector<Curve>& curves) -> TMyPlot& {
        TMyPlot& pane = plot.AddPane(place);
        pane.title = title;
        pane.unit = unit;
        pane.SetupAxes({"Excitation Energy [MeV]", EnergyAxis}, std::move(y), Headroom::Slight);
        pane.SetCurves(curves, {.method = CurveMethod::TwoPoints});
        pane.xMarker = MarkBetween(PairingShift(nucleus), PairingShift(nucleus, true), 0.001);
        return pane;
    };

    const double sparsest = 0.9 * std::min(GetYRange({densities[0]}, Scale::Log).low, 1.);
    const ValueRange a = GetYRange(parameters, Scale::Log), T = GetYRange(temperatures, Scale::Log);
    addPane({0, 1000, 500, 500}, "Level density", "1/MeV",
            {"Level density [1/MeV]", {sparsest, GetYRange(densities).high}, Scale::Log}, densities);
    addPane({0, 500, 500, 0}, "Level density parameter", "1/MeV",
            {"a - Level density parameter", {std::max(0.9 * a.low - 0.1, 0.), a.high}}, parameters);
    addPane({500, 1000, 1000, 0}, "Temperature", "MeV", {"Temperature [MeV]", {0.9 * T.low, T.high}}, temperatures)
        .SetYMarker(2 * Options().BreakupDiffuseness, InterpolateSettingAtMass(nucleus.GetA()));
    return plot;
}

Plot MakeDecayWidthPlot(const Celement& nucleus)
{
    const EvaporationSettings& settings = Settings().evaporation;
    const SCelement excited(nucleus, settings);
    const std::vector<double> grid = WholeNumberGrid(0, HighestEnergy_MeV);
    std::vector<SCelement::Widths> atEnergy;
    for (double E : grid) atEnergy.push_back(excited.EmissionWidths(E));

    std::vector<Curve> shares, widths;
    double rarest = 1;    // the smallest among the largest shares of the channels
    for (int i = 0; i < DecayChannel::Count; ++i) {
        if (!settings.channel[i]) continue;
        shares.push_back(SampleCurve(DecayChannelNames[i], grid, [&](int E) { return atEnergy[E].share[i]; }));
        widths.push_back(SampleCurve(DecayChannelNames[i], grid, [&](int E) { return atEnergy[E].width[i]; }));
        rarest = std::min(rarest, GetYRange({shares.back()}).high);
    }
    constexpr double least = 1e-12;
    const double narrowest = widths.empty() ? least : std::max(widths.back().y[4], least);
    const double widest = GetYRange(widths).high;

    Plot plot{PlotKind::Curves, nucleus.GetName() + "  - deexcitation channels"};
    plot.lines[1] = DescribeEvaporation(settings);
    const AxisScale energy{"Excitation energy [MeV]", EnergyAxis};

    TMyPlot& left = plot.AddPane({0, 1000, 500, 0});
    left.title = "Wi / Wtotal";
    left.unit = "";
    left.SetupAxes(energy, {"Wi / Wtotal", {std::max(0.1 * rarest, least), 1.2}, Scale::Log}, Headroom::Wide);
    left.SetCurves(std::move(shares), {.legend = Legend::AtPeaks, .method = CurveMethod::TwoPoints});
    left.yMarker = MarkAt(1);

    TMyPlot& right = plot.AddPane({500, 1000, 1000, 0});
    right.title = "Widths (Wi)";
    right.unit = "MeV";
    right.SetupAxes(energy, {"Width (a.u.)", {narrowest, widest > narrowest ? widest : 1}, Scale::Log},
                    Headroom::Slight);
    right.SetCurves(std::move(widths), {.method = CurveMethod::TwoPoints});
    left.xMarker = right.xMarker = MarkThresholds(excited);
    return plot;
}
