#include "reactions/kinematics/rutherfordplot.h"

#include "nucdata/kinematics.h"
#include "platform/text.h"
#include "reactions/kinematics/kinematicsplot.h"
#include "reactions/reactioncinematique.h"
#include "reactions/reactionnew.h"

#include <algorithm>

constexpr double FirstAngle = 0.05, LastAngle = 179.9;

double ImpactParameterAt(double theta_deg, double a_fm)
{
    const double theta = DegToRad(theta_deg);
    return a_fm / std::tan((std::abs(theta) < 1e-5 ? 1e-5 : theta) / 2);
}

double ClosestApproachAt(double theta_deg, double impactParameter_fm)
{
    const double half = DegToRad(std::min(theta_deg, 179.999)) / 2;
    return impactParameter_fm * std::cos(half) / (1 - std::sin(half));
}

namespace {

struct ScatteringCurves {
    // Starts a curve of each kind; the points follow.
    void Begin(const std::string& legend)
    {
        crossSections.emplace_back(legend);
        impacts.emplace_back(legend);
    }
    void Add(double angle, double cm, double crossSection, double impact)
    {
        crossSections.back().Add(angle, crossSection);
        impacts.back().Add(angle, impact);
        if (cm <= 1 || cm >= 179) return;    // there they are without bound
        crossSectionRange.Include(crossSection);
        impactRange.Include(impact);
    }
    std::vector<Curve> crossSections, impacts;
    ValueRange crossSectionRange, impactRange;
};

}    // namespace

Plot MakeRutherfordPlot(const ReactionCinematiqueDistribution& r)
{
    const ReactionNew collision(r.a, r.b, r.beamEnergy, false);
    const double a = collision.headOnHalfDistance;
    const int intervals = IsIdenticalPair(r) ? 4000 : 1000;    // the interference oscillates
    const double labGrazing = r.LabAngleAt(collision.grazingAngle, 0);
    const bool marked = labGrazing > SmallestGrazingAngle;
    const double grazing = std::min(collision.grazingAngle, LastAngle);
    const double grazingImpact = ImpactParameterAt(grazing, a);
    const double grazingApproach = ClosestApproachAt(grazing, grazingImpact);

    ScatteringCurves curves;
    Curve approach("CM closest approach ");
    curves.Begin("CM");
    for (const double cm : LinearGrid(FirstAngle, LastAngle, intervals)) {
        const double impact = ImpactParameterAt(cm, a);
        curves.Add(cm, cm, RutherfordCrossSectionAt(r, cm), impact);
        // Closer than grazing the nuclei touch, and the orbit is no Coulomb one.
        if (marked && impact < grazingImpact) approach.Add(grazingImpact, grazingApproach);
        else approach.Add(impact, ClosestApproachAt(cm, impact));
    }
    for (const int product : {0, 1})
        for (const bool fromBehind : {false, true}) {
            curves.Begin((fromBehind ? "Lab (0<-) " : "Lab (0->) ") + (product == 0 ? r.c : r.d).GetName());
            const double last = 0.9999 * r.maxAngle[product];
            for (const double lab : LinearGrid(std::min(FirstAngle, last / 2), last, intervals)) {
                const double cm = std::max(r.ConvertAngle(lab, product, fromBehind), FirstAngle);
                curves.Add(lab, cm, RutherfordCrossSectionAt(r, cm) * r.SolidAngleRatio(cm, product),
                           ImpactParameterAt(cm, a));
            }
        }

    Plot plot{PlotKind::EnergyLoss, "Rutherford scattering"};
    plot.maximised = true;
    plot.lines[0] = GetReactionEquation(r);
    plot.lines[1] = Format("Projectile Energy at the reaction place: %.2f MeV/u        Grazing angle :  CMS = %.2f deg",
                           r.beamEnergy, collision.grazingAngle);
    if (marked) AppendFormat(plot.lines[1], ";  Lab = %.2f deg ~(vertical lines)~ ", labGrazing);
    plot.lines[2] = r.b.GetName(10) + "(" + r.a.GetName(10) + "," + r.c.GetName(10) + ")" + r.d.GetName(10) +
                    Format("       Use Mott's scattering =%s", r.mott ? "Yes" : "No");

    const AxisScale angles{"Angle [deg]", {0, 180}};
    const auto [lowest, highest] = curves.crossSectionRange;
    TMyPlot& crossSection = plot.AddPane({0, 1000, 500, 0});
    crossSection.title = "Cross section";
    crossSection.SetupAxes(angles,
                           {"dSigma/dOmega [mb/sr]", {0.9 * (lowest > 0 ? lowest : 0.001), highest}, Scale::Log},
                           Headroom::Slight);
    crossSection.SetCurves(std::move(curves.crossSections));

    TMyPlot& impact = plot.AddPane({500, 600, 1000, 0});
    impact.title = "Impact parameter";
    const ValueRange impacts{0.9 * curves.impactRange.low, std::min(curves.impactRange.high, 10000.)};
    impact.SetupAxes(angles, {"Impact parameter [fm]", impacts, Scale::Log}, Headroom::Slight);
    impact.SetCurves(std::move(curves.impacts), {.method = CurveMethod::TwoPoints});

    TMyPlot& closest = plot.AddPane({500, 1000, 1000, 600});
    closest.title = "Closest approach";
    const auto around = [&](double value, double below) {
        return marked ? ValueRange{std::max(value - below, 0.), std::max(value + 20, 30.)} : ValueRange{0, 1000};
    };
    closest.SetupAxes({"Impact parameter [fm]", around(grazingImpact, 2)},
                      {"Closest approach [fm]", around(grazingApproach, 10)}, Headroom::Slight);
    closest.SetCurves({std::move(approach)}, {.method = CurveMethod::TwoPoints, .symbols = true});

    if (marked) {
        for (TMyPlot* pane : {&crossSection, &impact})
            pane->SetXMarker(std::abs(collision.grazingAngle - labGrazing) / 2,
                             (collision.grazingAngle + labGrazing) / 2);
        crossSection.SetYMarker(0.01, RutherfordCrossSectionAt(r, grazing));
        impact.SetYMarker(0.01, grazingImpact);
        closest.SetXMarker(0.01, grazingImpact);
        closest.SetYMarker(0.01, grazingApproach);
    }
    return plot;
}
