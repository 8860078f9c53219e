/*
 * Draws what a beam does to a foil, as ready plots of curves in panes with three lines of text.
 * The plots begin in StartFoilPlot, which fills the first line, and the makers add the panes and
 * the other two. The radiation damage and stationary sublimation plots call the foil model for
 * every sample, while the pulsed one draws a history that was simulated before. Axis ranges are
 * often gathered as a side effect of sampling, so curves have to be complete before their panes
 * are set up.
 */
#include "utilities/foil/foilplots.h"

#include "platform/novalue.h"
#include "platform/text.h"
#include "plotdata/grid.h"
#include "plotdata/samplecurve.h"

#include <algorithm>

// The order is left, top, right, bottom in thousandths of the plot, with heights counted from
// below: {0, 1000, 500, 500} is the upper left quarter.
constexpr PanePlace LeftHalf{0, 1000, 500, 0}, RightHalf{500, 1000, 1000, 0};
constexpr CurveStyle Joined{.method = CurveMethod::TwoPoints};

static Plot StartFoilPlot(const char* title, const FoilSetup& setup)
{
    Plot plot{PlotKind::Curves, title};
    plot.lines[0] = Format("Projectile Energy: %.2f MeV/u       Foil: %s", setup.projectile.energy_MeVu,
                           setup.foil.GetTitle(3).c_str());
    plot.maximised = true;
    return plot;
}

// FluxStructure indexes the names directly, so their order has to follow its values. A ratio of
// 0.25 is shown as 25.00%.
static std::string DescribePulses(const FoilSettings& s, const FoilPulses& pulses)
{
    constexpr const char* names[] = {"Stationary beam", "Pulsed beam", "Rotating target",
                                     "Pulsed beam + Rotating target"};
    std::string text =
        Format("Left plot:   %s;   On-off Ratio=%.2f%%    ", names[s.FluxStructure], 100 * pulses.onRatio);
    if (s.FluxStructure != FoilSettings::Stationary)
        AppendFormat(text, "Red.PulseLength=%.3gsec;   Reduc.Rate=%.2gsec$-1$", pulses.length_s, pulses.rate_Hz);
    return text;
}

// Each limit moves outwards by a share of its own size.
static ValueRange Outwards(ValueRange range, double share)
{
    // The absolute value makes negative limits, common on logarithmic axes, move outwards too:
    // with a share of 0.1, -2 to 5 becomes -2.2 to 5.5. A limit of 0 stays where it is, and an
    // empty range stays empty.
    return range.IsEmpty()
               ? range
               : ValueRange{range.low - share * std::abs(range.low), range.high + share * std::abs(range.high)};
}

Plot MakeRadiationDamagePlot(const FoilSetup& setup, const FoilResults& results)
{
    const FoilSettings& s = setup.settings;
    std::vector<Cproj> beams;
    for (auto [Z, N] : {std::pair{5, 6}, {10, 10}, {18, 22}, {28, 30}, {36, 42}})
        beams.emplace_back(Z, N, Z, setup.projectile.energy_MeVu, 1, IntensityUnit::pnA);
    // The present beam joins the list unless its nucleus is already there, which would draw the
    // same curves twice.
    if (std::ranges::none_of(beams, [&](const Cproj& beam) { return beam.IsSameNucleus(setup.projectile); }))
        beams.push_back(setup.projectile);

    std::vector<Curve> lifetimes, temperatures;
    ValueRange times, kelvins;
    for (Cproj& beam : beams) {
        // These references hold only until the vectors grow for the next beam, so they must not be
        // kept beyond this round.
        Curve& lifetime = lifetimes.emplace_back(beam.GetName(10));
        Curve& temperature = temperatures.emplace_back(beam.GetName(10));
        lifetime.weight = 1 / results.pulses.onRatio;
        // The share of lost power and the cross section are taken once per beam, before the loop
        // that changes its intensity.
        const double lost = GetLostPowerShare(beam, setup.foil);
        const double sigma_cm2 = DisplacementCrossSection(beam, Celement(setup.foil), s.DisplacementEnergy);
        for (const double logCurrent : LinearGrid(-1, 6, 60)) {
            // The grid holds the logarithm of puA, the beam wants pnA: a value of 2 means 100 puA,
            // set as 100000 pnA.
            beam.SetIntensity(1000 * std::pow(10, logCurrent), IntensityUnit::pnA);
            // The factor 1000 turns kW into W. As the current is meant per cm2, so is the power.
            const double power = lost * 1000 * beam.GetIntensity(IntensityUnit::kW);
            const double T = StationaryFoilTemperature(power, s.epsilon, s.InitialTemperature);
            const double time = DamageLifetime(s, beam.GetZ(), beam.GetIntensity(IntensityUnit::pps) * sigma_cm2, T);
            lifetime.Add(logCurrent, time);
            temperature.Add(logCurrent, T);
            // The axis is logarithmic, so a time of 0 must not enter its range.
            if (time > 0) times.Include(time);
            // Hotter points stay in the curve but don't stretch the axis, which would flatten the
            // part of interest.
            if (T < 7000) kelvins.Include(T);
        }
    }

    Plot plot = StartFoilPlot("Influence of radiation damages", setup);
    // The curves are moved into the pane, so the vectors must not be read after their call.
    const auto add = [&](PanePlace place, const char* title, const char* quantity, ValueRange range, auto& curves) {
        TMyPlot& pane = plot.AddPane(place);
        pane.title = title;
        pane.SetupAxes({"Log10( j / [puA/cm$2$])", {-1, 6}}, {quantity, range, Scale::Log}, Headroom::Slight);
        pane.SetCurves(std::move(curves), Joined);
        pane.SetXMarker(0.001, std::log10(results.current_puAcm2));
    };
    add(LeftHalf, "Lifetime", "Lifetime (sec)", times, lifetimes);
    add(RightHalf, "Temperature for stationary beam", "Temperature (K)", kelvins, temperatures);
    plot.lines[1] = DescribePulses(s, results.pulses);
    plot.lines[2] = Format("epsilon=%.2f      Displacement Energy=%.1f      %s=%.1f    k2=%.1f", s.epsilon,
                           s.DisplacementEnergy, s.SelectK1 ? "k1_reduced" : "k1",
                           GetDamageK1(s, setup.projectile.GetZ()), s.foil_k2);
    return plot;
}

Plot MakeStationarySublimationPlot(const FoilSetup& setup, const FoilResults& results)
{
    const FoilSettings& s = setup.settings;
    const std::string name = setup.projectile.GetName(10), logTime = "Log10( time / sec )";

    Curve thickness(name);
    // The call is made for the curve it fills, and its result isn't needed. The lost power is
    // averaged over the time with and without beam.
    StationarySublimationLifetime(s, setup.foil, results.lostPower * results.pulses.onRatio, 128, &thickness);

    // Each sample works on a copy of the settings in which the emissivity alone differs.
    const Curve ofEmissivity = SampleCurve(name, LinearGrid(0.01, 1, 50), [&](double epsilon) {
        FoilSettings varied = s;
        varied.epsilon = epsilon;
        const double lifetime = StationarySublimationLifetime(varied, setup.foil, results.lostPower, 256);
        // Lifetimes beyond these limits, 0 among them, leave a gap instead of an infinite or huge
        // logarithm.
        return lifetime > 1e-30 && lifetime < 1e60 ? std::log10(lifetime) : NoValue;
    });

    ValueRange currents, times;
    const Curve ofCurrent = SampleCurve("j = beam power", LinearGrid(-2, 6, 256), [&](double logCurrent) {
        // Lost power is proportional to the current. If 10 puA lose 50 W, a grid value of 2, or
        // 100 puA, loses 500 W.
        const double power = std::pow(10, logCurrent) * results.lostPower / results.current_puAcm2;
        const double lifetime = StationarySublimationLifetime(s, setup.foil, power, 256);
        // Extreme lifetimes are pinned to -30 or 30 and return before the ranges are extended, so
        // the axes show just the currents with a usable lifetime.
        if (lifetime <= 1e-30 || lifetime >= 1e30) return lifetime < 1 ? -30.0 : 30.0;
        currents.Include(logCurrent);
        times.Include(std::log10(lifetime));
        return std::log10(lifetime);
    });

    Plot plot = StartFoilPlot("Influence of sublimation (Stationary beam [2])", setup);
    const auto add = [&](PanePlace place, const char* title, const Curve& curve, AxisScale x, AxisScale y) -> TMyPlot& {
        TMyPlot& pane = plot.AddPane(place);
        pane.title = title;
        // The y range is widened here for all panes; an x range comes in as it shall be.
        y.range = Outwards(y.range, 0.1);
        pane.SetupAxes(x, y, Headroom::Slight);
        pane.SetCurves({curve},
                       {.method = place.left > 0 ? CurveMethod::Line : CurveMethod::TwoPoints, .symbols = true});
        return pane;
    };
    // A lifetime that isn't positive has no logarithm, and the marker then stands at 0.
    const MarkerBand lifetime =
        MarkAt(results.sublimationLifetime_s > 0 ? std::log10(results.sublimationLifetime_s) : 0);

    TMyPlot& first = add({0, 1000, 500, 500}, "Foil thickness", thickness, {logTime, GetXRange({thickness})},
                         {"Thickness (micron)", GetYRange({thickness})});
    first.xMarker = lifetime;
    // The horizontal marker lies at half of the foil's thickness, to be read together with the
    // lifetime marker.
    first.yMarker = MarkAt(setup.foil.GetThicknessInUnit(ThicknessUnit::MicronPath) / 2);

    TMyPlot& second = add({0, 500, 500, 0}, "Lifetime(epsilon)", ofEmissivity, {"epsilon", {0, 1}},
                          {logTime, GetYRange({ofEmissivity})});
    second.xMarker = MarkAt(s.epsilon);
    second.yMarker = lifetime;

    TMyPlot& third = add(RightHalf, "Lifetime(j)", ofCurrent, {"Log10( j / [puA/cm$2$]", Outwards(currents, 0.01)},
                         {logTime, times});
    third.xMarker = MarkAt(std::log10(results.current_puAcm2));
    third.yMarker = lifetime;

    plot.lines[1] = Format("Left top plot : power lost = %.2g W/cm$2$ corresponds to current = %.2g W/cm$2$  or  "
                           "%.2g puA/cm$2$    ", results.lostPower, results.beamPower, results.current_puAcm2);
    plot.lines[2] = Format(" epsilon=%.2f      Method [2] :  alpha=%.2g cm K$1/2$ sec$-1$ ", s.epsilon, s.Alpha2);
    return plot;
}

// The history is taken by value because its curves are moved into the panes. Its ranges and times
// stay readable afterwards.
Plot MakePulsedSublimationPlot(const FoilSetup& setup, const FoilResults& results, FoilHistory history)
{
    const std::string name = setup.projectile.GetName(10);
    Plot plot = StartFoilPlot("Influence of sublimation (Pulsed beam [1])", setup);

    TMyPlot& heat = plot.AddPane(LeftHalf);
    heat.title = "Temperature";
    heat.SetupAxes({"Time (sec)", {-history.start_s, history.stop_s}},
                   {"Temperature (K)", {0, 1.1 * std::max(history.temperatures.high, 100.0)}}, Headroom::Slight);
    heat.SetCurves({std::move(history.temperature), std::move(history.power)},
                   {.method = CurveMethod::HorizontalSteps});

    TMyPlot& left = plot.AddPane(RightHalf);
    left.title = "Foil thickness";
    left.SetupAxes({"Time (sec)", {history.start_s, history.stop_s}},
                   {"Thickness (mg/cm2)", Outwards(history.thicknesses, 0.1)}, Headroom::Slight);
    // The legend has to be set before the curve is moved away.
    history.thickness.legend = name;
    left.SetCurves({std::move(history.thickness)});
    // The factor 500 is 1000 mg per g times one half: a foil of 0.002 g/cm2 is marked at 1 mg/cm2.
    left.SetYMarker(1e-5 * setup.GetThickness_gcm2(), 500 * setup.GetThickness_gcm2());

    plot.lines[0] = name + " " + plot.lines[0];
    plot.lines[1] = DescribePulses(setup.settings, results.pulses);
    plot.lines[2] = Format("Beam current = %.2g W/cm$2$  or  %.2g puA/cm$2$;    epsilon=%.2f", results.beamPower,
                           results.current_puAcm2, setup.settings.epsilon);
    // The lifetime is -1 when half of the foil outlasts the simulation; then there is neither a
    // marker nor a text. Both panes have the same time axis and so the same marker.
    if (history.lifetime_s > 0) {
        heat.xMarker = left.xMarker = {1e-6, history.lifetime_s};
        AppendFormat(plot.lines[2], ";   Lifetime  = %.3g sec", history.lifetime_s);
    }
    return plot;
}
