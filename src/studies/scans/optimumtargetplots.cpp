#include "beamline/blocks/block_optic.h"
#include "platform/mechanismset.h"
#include "platform/options.h"
#include "platform/text.h"
#include "studies/scans/optimumtarget.h"

using enum OptimumTarget::Quantity;

namespace {

// Which of the four rates tell something new, and the one that stands for the searched rate among them.
struct ShownRates {
    explicit ShownRates(const OptimumTarget& scan) : chosen(scan.searched)
    {
        const OptimalTargetChoice& choice = scan.settings.choice;
        chargeStates = Options().chargeStatesOn && !choice.chargeSearch;
        if (!choice.secondaryReactions) shown[SettingSecondary] = shown[AllSecondary] = false;
        if (!chargeStates && !Mechanism::IsAbrasionFission(Options().mechanism) && CountEnabledMechanisms() < 2) {
            shown[All] = shown[AllSecondary] = false;
            chosen -= chosen % 2;
        }
        if (scan.noPrimaryCrossSection) {
            shown[Setting] = shown[All] = false;
            chosen = SettingSecondary + chosen % 2;
        }
    }
    bool shown[4] = {true, true, true, true};
    bool chargeStates;
    int chosen;
};

Plot BeginPlot(const OptimumTarget& scan, PlotKind kind, std::string title)
{
    constexpr const char* modes[] = {"Reglage", "All", "Regl+SecR", "All+SecR"};
    Plot plot{kind, std::move(title), {scan.captions[0], scan.captions[1]}};
    std::string& line = plot.lines[2];
    line = Format("Searching Mode : %s;  Events : %.3g; Optimum : ", modes[scan.searched],
                  scan.table.GetMax(ShownRates(scan).chosen));
    const double micron = scan.target.GetThicknessInUnit(ThicknessUnit::MicronPath);
    const bool thin = !scan.settings.angleVaries && scan.optimum < 10;
    if (HasValue(scan.optimum))
        AppendFormat(line, "%s %.*f %s (%.*f µm)", scan.target.GetTitle(0).c_str(), thin ? 3 : 1, scan.optimum,
                     scan.settings.angleVaries ? "degrees" : "mg/cm$2$", micron < 10 ? 2 : 0, micron);
    else
        line += "none";
    if (scan.noPrimaryCrossSection) line += "   Primary CS=0!!!!";
    return plot;
}

TMyPlot& AddPane(Plot& plot, const OptimumTarget& scan, PanePlace place, AxisScale y, Headroom headroom)
{
    const double upper = scan.table.x.back();
    TMyPlot& pane = plot.AddPane(place);
    pane.SetupAxes(
        {scan.settings.angleVaries ? "Angle (degrees)" : "Thickness (mg/cm2)", {0.00011 * upper, 0.99 * upper}},
        std::move(y), headroom);
    if (HasValue(scan.optimum)) pane.SetXMarker(0.001, scan.optimum);
    return pane;
}

constexpr char TransmissionTitle[] = "Transmission for optimal target plot";

}  // namespace

Plot MakeRatePlot(const OptimumTarget& scan)
{
    const OptimumTargetSettings& settings = scan.settings;
    std::string title = "Optimal target plot";
    if (settings.kept) title += " (keep " + settings.kept->GetName() + " value)";
    else if (settings.choice.chargeSearch) title += " -- Charge state optimization: 1st step";
    else if (settings.thirdStep) title += " -- Charge state optimization: 3rd step";

    const ShownRates rates(scan);
    const std::string own = settings.fragment.GetName(rates.chargeStates ? 12 : 10);
    const std::string all = settings.fragment.GetName(10) + " All states & reactions";
    const std::string legends[] = {own, all, own + " + Second.react.", all + " + Second.react."};
    std::vector<Curve> curves;
    for (int rate = Setting; rate <= AllSecondary; ++rate)
        if (rates.shown[rate])
            curves.emplace_back(scan.table.MakeCurve(rate, legends[rate])).settingFragment = rate == Setting;

    Plot plot = BeginPlot(scan, PlotKind::OptimalTarget, title);
    const char* const axis = settings.choice.chargeSearch ? "Rate (pps) / ChargeStateSigma" : "Rate (pps)";
    AddPane(plot, scan, {}, {axis, GetRateRange(curves, 0.99, 1.05)}, Headroom::Slight)
        .SetCurves(curves, ScanCurveStyle);
    return plot;
}

Plot MakeTransmissionPlot(const OptimumTarget& scan)
{
    const ScanTable& table = scan.table;
    constexpr const char* legends[] = {"X-Angular", "Y-Angular", "X-Space", "Y-Space", "'Dead' target", "Reactions",
                                       "SecondReactCoef"};
    std::vector<Curve> losses;
    for (int factor = XAngle; factor <= (scan.settings.choice.secondaryReactions ? Second : React); ++factor)
        losses.push_back(table.MakeCurve(factor, legends[factor - XAngle]));

    Plot plot = BeginPlot(scan, PlotKind::Curves, TransmissionTitle);
    AddPane(plot, scan, {0, 1000, 500, 0}, {"%", {0.1, std::max(102.0, table.GetMax(Second))}, Scale::Log},
            Headroom::Wide)
        .SetCurves(std::move(losses));
    AddPane(plot, scan, {500, 1000, 1000, 500}, {"Brho, Tm", {0, 1.1 * table.GetMax(FirstBrho)}}, Headroom::Slight)
        .SetCurves({table.MakeCurve(FirstBrho, "First Brho"), table.MakeCurve(LastBrho, "Last Brho")}, ScanCurveStyle);
    const std::vector<Curve> energies{table.MakeCurve(Energy, "Energy after stripper"),
                                      table.MakeCurve(EnergySpread, "d_energy")};
    TMyPlot& pane =
        AddPane(plot, scan, {500, 500, 1000, 0},
                {"Energy after stripper, MeV/u", GetRateRange(energies, 0.9, 1.1), Scale::Log}, Headroom::Slight);
    pane.SetCurves(energies, {Legend::Box, true, CurveMethod::TwoPoints, false});
    pane.xMarker = {};
    return plot;
}

Plot MakeCrossSectionPlot(const OptimumTarget& scan)
{
    const double highest_mb = scan.table.GetMax(CrossSection);
    Plot plot = BeginPlot(scan, PlotKind::Curves, TransmissionTitle);
    AddPane(plot, scan, {}, {"Cross section (mb)", {0.001 * highest_mb, 1.1 * highest_mb}, Scale::Log}, Headroom::Wide)
        .SetCurves({scan.table.MakeCurve(CrossSection, "Cross section")}, {Legend::Box, true, CurveMethod::Line, true});
    return plot;
}
