/*
 * Simulates single events of a reaction and turns each into the two quantities of the chosen plot.
 * An event draws a beam energy and a depth in the target, picks a centre-of-mass direction, is
 * boosted to the laboratory and, for the final fragment, passes the rest of the target and the
 * acceptances. The constructor runs such events to find the axis limits, so the other members must
 * be set before that. The reaction is solved anew when the energy changes and carries this state
 * from one event to the next.
 */
#include "reactions/montecarlofissionplot.h"

#include "beamline/lastchoice.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "numerics/rayrandom.h"
#include "plotdata/axes.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double LightSpeed_cmns = 29.9792458;

// A unit vector, z along the beam. Angles in rad.
struct Direction {
    double x, y, z;

    static Direction Along(double x, double y, double z)
    {
        const double length = std::sqrt(x * x + y * y + z * z);
        return length > 0 ? Direction{x / length, y / length, z / length} : Direction{0, 0, 1};
    }
    // At this polar angle, with any azimuth.
    static Direction OnCone(double cosine, RayRandom& random)
    {
        // Two independent Gaussian numbers have no preferred azimuth; the scale gives them the
        // length that a unit vector needs across the beam, the sine of the polar angle. The tiny
        // addend prevents a division by zero when both are 0.
        const double a = random.Gauss(), b = random.Gauss();
        const double scale = std::sqrt((1 - cosine * cosine) / (a * a + b * b + 1e-300));
        return {a * scale, b * scale, cosine};
    }

    double Across() const { return std::sqrt(x * x + y * y); }
    double Polar() const { return std::atan2(Across(), z); }
    double Azimuth() const { return std::atan2(y, x); }
    double AngleX() const { return std::atan2(x, z); }
    double AngleY() const { return std::atan2(y, z); }

    // A Gaussian kick across the path, this share of the momentum wide.
    void Scatter(double slope, RayRandom& random)
    {
        if (slope <= 0) return;
        const double a = slope * random.Gauss(), b = slope * random.Gauss(), c = slope * random.Gauss();
        // Takes out the part of the kick along the path, which leaves a vector at right angles to
        // it. This holds only while the direction has unit length.
        const double keep = 1 - (a * x + b * y + c * z);
        *this = Along(keep * x + a, keep * y + b, keep * z + c);
    }
};

void CopyWithMargin(ValueRange range, double& from, double& to)
{
    // The least margin gives some width to a range of a single value; 100 to 300 becomes 90 to
    // 310.
    const double margin = std::max((range.high - range.low) * 0.05, 1e-3);
    from = range.low - margin, to = range.high + margin;
}

}    // namespace

struct MonteCarloFissionPlot::Flight {
    Direction lab;
    double energy;    // MeV/u; MeV of a photon
    double beta;
};

MonteCarloFissionSettings& FragmentPlotSettings()
{
    static LastChoice<MonteCarloFissionSettings> settings;
    return *settings;
}

// The broadening angle is capped at 1500 mrad, since its tangent diverges at 90 degrees, about
// 1571 mrad. The target is kept only when its thickness is wanted and the final fragment is
// plotted.
MonteCarloFissionPlot::MonteCarloFissionPlot(const ReactionCinematique& reaction,
                                             const MonteCarloFissionSettings& settings, double energy_MeVu,
                                             const Compound* material, const distribution* perTheta)
    : reaction(reaction), settings(settings), energy_MeVu(energy_MeVu), final(reaction.GetFinalFragment(0).nucleus),
      emissionSlope(std::tan(std::min(settings.emissionAngle_mrad, 1500.) / 1000))
{
    this->reaction.Solve(energy_MeVu);
    if (material && settings.useTargetThickness && settings.fragmentChoice) target = *material;
    if (perTheta) angles.emplace(perTheta->GetLastIndex(), 0, 180, LinearMethod, false, *perTheta);

    ValueRange horizontal, vertical;
    const int tries = target ? 50000 : 1000000;    // a narrow acceptance passes few
    // Stops after 4000 events. Without confirmed settings all tries fail and the axes keep their
    // defaults of 0 to 1.
    for (int i = 0, hits = 0; i < tries && hits < 4000; i++) {
        double x, y;
        if (FillAngularPlot(x, y) < 0) continue;
        hits++;
        horizontal.Include(x);
        vertical.Include(y);
    }
    if (horizontal.IsEmpty()) return;
    CopyWithMargin(horizontal, xLow, xHigh);
    CopyWithMargin(vertical, yLow, yHigh);
}

// The beam on its way to the reaction, and how much of the target lies behind that. False: no reaction.
bool MonteCarloFissionPlot::PrepareBeam(double& rest_mgcm2)
{
    RayRandom& random = RayStream();
    double beam = random.Gauss(energy_MeVu, settings.energySpread_MeVu);
    if (target) {
        const double depth = random.Uniform() * target->GetEntry3();
        rest_mgcm2 = target->GetEntry3() - depth;
        if (reaction.a.GetZ() > 0 && beam > 0) {
            const double there = GetEnergyAfterLayer(reaction.a, beam, *target, depth);
            beam = there > 0 ? random.Gauss(there, GetEnergyStraggling(reaction.a, beam, *target, depth)) : 0;
        }
    }
    // Compared with the energy last solved and not with energy_MeVu, as an earlier event may have
    // left the reaction at another one.
    if (beam != reaction.beamEnergy) reaction.Solve(beam);
    return reaction.IsPossible() && (beam > 0 || reaction.breakup);
}

// The excited fragment cools down, crosses the rest of the target and meets the acceptances.
int MonteCarloFissionPlot::LeaveTarget(Flight& fragment, double rest_mgcm2) const
{
    RayRandom& random = RayStream();
    auto& [lab, energy, beta] = fragment;
    lab.Scatter(emissionSlope, random);
    energy = random.Gauss(energy, settings.emissionEnergy_MeVu);
    if (!target) {
        energy = random.Gauss(energy, settings.energyStraggling_MeVu);
    } else if (lab.z <= 0 || energy <= 0) {
        return -2;
    } else if (final.GetZ() > 0) {
        // A slanted path is longer: at 60 degrees to the beam, 10 mg/cm2 of remaining depth become
        // 20 mg/cm2.
        const double path = rest_mgcm2 / lab.z;
        const double behind = GetEnergyAfterLayer(final, energy, *target, path);
        if (behind <= 0) return -2;
        // Straggling is evaluated with the energy before the layer. The kick can turn a steep path
        // sideways, hence the second test of z.
        lab.Scatter(GetAngularStraggling(final, energy, *target, path) / 1000, random);
        if (lab.z <= 0) return -2;
        energy = random.Gauss(behind, GetEnergyStraggling(final, energy, *target, path));
    }
    if (energy <= 0) return -2;
    if (!final.IsGamma()) beta = BetaFromEnergy(energy);

    // Each event draws its own limits, which blurs the edges. The floor keeps the divisions below
    // from meeting zero or a negative limit.
    const double limitX = std::max(random.Gauss(settings.acceptanceX_mrad, settings.varianceX_mrad), 1e-10);
    const double limitY = std::max(random.Gauss(settings.acceptanceY_mrad, settings.varianceY_mrad), 1e-10);
    constexpr double Forward_mrad = 2222;    // an acceptance of this size holds both angles up to 90 degrees at once
    // Forward angles stay below 1571 mrad in each plane. With both that large an ellipse needs
    // 1571 times the root of 2, about 2221, so from 2222 on no forward fragment can fail. Backward
    // ones have larger angles and are tested regardless.
    if (lab.z <= 0 || std::min(limitX, limitY) < Forward_mrad) {
        const double u = 1000 * std::fabs(lab.AngleX()) / limitX, v = 1000 * std::fabs(lab.AngleY()) / limitY;
        if (settings.acceptanceShape == 0 ? u * u + v * v > 1 : u > 1 || v > 1) return -3;
    }
    const double setting = settings.settingEnergy_MeVu;
    // A setting of 0 or less switches this test off. At 100 MeV/u and 2 percent, energies from 98
    // to 102 pass.
    return setting > 0 && std::fabs(energy - setting) * 100 > settings.energyAcceptance_percent * setting ? -4 : 1;
}

int MonteCarloFissionPlot::FillAngularPlot(double& x, double& y)
{
    x = y = 0;
    if (settings.status != 1) return -1;
    double rest_mgcm2 = 0;
    if (!PrepareBeam(rest_mgcm2)) return -2;

    // from the centre-of-mass frame to the laboratory
    RayRandom& random = RayStream();
    // The table is sampled in the angle itself, so it has to be per angle and not per solid angle.
    // Without one, an even spread of the cosine gives isotropy.
    const double cosine = angles ? std::cos(DegToRad(angles->Sample())) : 2 * random.Uniform() - 1;
    const Direction cm = Direction::OnCone(cosine, random);
    const RelativElement& own = reaction.cmC;
    const double mass = own.GetRestEnergy(), p = own.GetMomentum(), total = own.GetKineticEnergy() + mass;
    const double gamma = reaction.GetFrameGamma(), beta = reaction.GetFrameBeta();
    const double px = p * cm.x, py = p * cm.y, pz = gamma * (p * cm.z + beta * total);
    const double p2 = px * px + py * py + pz * pz, labTotal = gamma * (total + beta * p * cm.z);
    if (!(labTotal > 0)) return -2;
    // Equal to labTotal - mass, but without the loss of digits when the two are nearly the same:
    // momentum 3 and mass 4 give a total of 5, and 9 / (5 + 4) = 1.
    const double kinetic = p2 / (labTotal + mass);
    Flight fragment{Direction::Along(px, py, pz), mass > 0 ? kinetic / own.GetMass() : kinetic,
                    std::sqrt(p2) / labTotal};

    // The excited fragment is plotted as it is made; the acceptances act on the final one only.
    if (settings.fragmentChoice) {
        if (mass > 0) fragment.energy = kinetic / mass * MassUnit_MeV;    // cooling keeps the velocity
        if (const int status = LeaveTarget(fragment, rest_mgcm2); status < 0) return status;
    }

    const Direction& lab = fragment.lab;
    const double speed = fragment.beta * LightSpeed_cmns, cmSpeed = p / total * LightSpeed_cmns;
    switch (settings.plotKind) {
    case MonteCarloFissionSettings::VzVx: x = speed * lab.z, y = speed * lab.x; break;
    case MonteCarloFissionSettings::VzVxy: x = speed * lab.z, y = speed * lab.Across(); break;
    case MonteCarloFissionSettings::AxAy: x = 1000 * lab.AngleX(), y = 1000 * lab.AngleY(); break;
    case MonteCarloFissionSettings::VzPhi: x = speed * lab.z, y = RadToDeg(lab.Azimuth()); break;
    case MonteCarloFissionSettings::VzAx: x = speed * lab.z, y = 1000 * lab.AngleX(); break;
    case MonteCarloFissionSettings::VzAy: x = speed * lab.z, y = 1000 * lab.AngleY(); break;
    case MonteCarloFissionSettings::EA: x = fragment.energy, y = 1000 * lab.Polar(); break;
    case MonteCarloFissionSettings::EAx: x = fragment.energy, y = 1000 * lab.AngleX(); break;
    case MonteCarloFissionSettings::EAy: x = fragment.energy, y = 1000 * lab.AngleY(); break;
    case MonteCarloFissionSettings::CmVzVx: x = cmSpeed * cm.z, y = cmSpeed * cm.x; break;
    case MonteCarloFissionSettings::CmAPhi: x = RadToDeg(cm.Polar()), y = RadToDeg(cm.Azimuth()); break;
    case MonteCarloFissionSettings::CmAxAy: x = RadToDeg(cm.AngleX()), y = RadToDeg(cm.AngleY()); break;
    default: return -2;
    }
    return 1;
}
