#include "reactions/montecarlofissionplot.h"

#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "numerics/random.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double LightSpeed_cmns = 29.9792458;

struct Direction {
    double x, y, z;

    double Polar() const { return std::atan2(std::hypot(x, y), z); }
    double Azimuth_deg() const { return RadToDeg(std::atan2(y, x)); }

    // Turned by two small angles in the planes of the fragment's own path.
    void Scatter(double sigma_mrad)
    {
        if (sigma_mrad <= 0) return;
        const double theta = Polar(), phi = std::atan2(y, x);
        const double a = RandomGauss(0, sigma_mrad) / 1000, b = RandomGauss(0, sigma_mrad) / 1000;
        const double along = std::sin(theta + a), across = std::tan(b);
        const double norm = std::sqrt(1 + across * across);
        x = (along * std::cos(phi) - across * std::sin(phi)) / norm;
        y = (along * std::sin(phi) + across * std::cos(phi)) / norm;
        z = std::cos(theta + a) / norm;
    }
};

struct Span {
    double low = 1e50, high = -1e50;

    void Add(double value) { low = std::min(low, value), high = std::max(high, value); }
    void CopyWithMargin(double& from, double& to) const
    {
        const double margin = std::max((high - low) * 0.05, 1e-3);
        from = low - margin, to = high + margin;
    }
};

}

MonteCarloFissionSettings& FragmentPlotSettings()
{
    static MonteCarloFissionSettings settings;
    return settings;
}

MonteCarloFissionPlot::MonteCarloFissionPlot(const ReactionCinematique& reaction, const MonteCarloFissionSettings& settings,
                                             double energy_MeVu, const Compound* material, const distribution* perTheta)
    : reaction(reaction), settings(settings), energy_MeVu(energy_MeVu), final(reaction.GetFinalFragment(0).nucleus)
{
    this->reaction.Solve(energy_MeVu);
    if (material && settings.useTargetThickness && settings.fragmentChoice) target = *material;
    if (perTheta) angles.emplace(perTheta->GetLastIndex(), 0, 180, LinearMethod, false, *perTheta);

    Span horizontal, vertical;
    for (int i = 0, hits = 0; i < 20000 && hits < 2000; i++) {
        double x, y;
        if (FillAngularPlot(x, y) < 0) continue;
        hits++;
        horizontal.Add(x);
        vertical.Add(y);
    }
    if (horizontal.high < horizontal.low) return;
    horizontal.CopyWithMargin(xLow, xHigh);
    vertical.CopyWithMargin(yLow, yHigh);
}

int MonteCarloFissionPlot::FillAngularPlot(double& x, double& y)
{
    x = y = 0;
    if (settings.status != 1) return -1;

    // the beam on its way to the reaction
    double beam = settings.energySpread_MeVu > 0 ? RandomGauss(energy_MeVu, settings.energySpread_MeVu) : energy_MeVu;
    double rest_mgcm2 = 0;
    if (target) {
        const double depth = RandomUniform() * target->GetEntry3();
        rest_mgcm2 = target->GetEntry3() - depth;
        const double straggling = GetEnergyStraggling(reaction.a, beam, *target, depth);
        beam = RandomGauss(GetEnergyAfterLayer(reaction.a, beam, *target, depth), straggling);
    }
    if (beam != reaction.beamEnergy) reaction.Solve(beam);
    if (!reaction.IsPossible() || (beam <= 0 && !reaction.breakup)) return -2;

    const double thetaCm_deg = angles ? angles->Sample() : RadToDeg(RandomPolarAngle());
    const double phi = RandomAzimuth();
    reaction.SolveAtAngle(thetaCm_deg);
    const double thetaLab = DegToRad(reaction.angleC);
    Direction lab{std::sin(thetaLab) * std::cos(phi), std::sin(thetaLab) * std::sin(phi), std::cos(thetaLab)};
    double energy = reaction.c.GetEnergyPerNucleon();

    if (settings.fragmentChoice) {
        lab.Scatter(settings.emissionAngle_mrad);
        energy = RandomGauss(energy, settings.emissionEnergy_MeVu);
        if (target) {
            if (lab.z <= 0) return -2;
            const double path = rest_mgcm2 / lab.z;
            const double behind = GetEnergyAfterLayer(final, energy, *target, path);
            if (behind <= 0) return -2;
            lab.Scatter(GetAngularStraggling(final, energy, *target, path));
            energy = RandomGauss(behind, GetEnergyStraggling(final, energy, *target, path));
        } else energy = RandomGauss(energy, settings.energyStraggling_MeVu);
        if (energy <= 0) return -2;

        const double ax = std::fabs(std::atan2(lab.x, lab.z)) * 1000, ay = std::fabs(std::atan2(lab.y, lab.z)) * 1000;
        const double limitX = std::max(RandomGauss(settings.acceptanceX_mrad, settings.varianceX_mrad), 1e-10);
        const double limitY = std::max(RandomGauss(settings.acceptanceY_mrad, settings.varianceY_mrad), 1e-10);
        const bool passes = settings.acceptanceShape == 0 ? std::hypot(ax / limitX, ay / limitY) <= 1
                                                          : ax <= limitX && ay <= limitY;
        if (!passes) return -3;
        if (settings.settingEnergy_MeVu > 0 &&
            std::fabs(energy / settings.settingEnergy_MeVu - 1) * 100 > settings.energyAcceptance_percent)
            return -4;
    }

    const double speed = BetaFromEnergy(energy) * LightSpeed_cmns;
    const double angleX = std::atan2(lab.x, lab.z) * 1000, angleY = std::atan2(lab.y, lab.z) * 1000;
    const double thetaCm = DegToRad(thetaCm_deg);
    const Direction cm{std::sin(thetaCm) * std::cos(phi), std::sin(thetaCm) * std::sin(phi), std::cos(thetaCm)};
    const RelativElement& own = reaction.cmC;
    const double cmSpeed = own.GetMomentum() / (own.GetKineticEnergy() + own.GetRestEnergy()) * LightSpeed_cmns;
    switch (settings.plotKind) {
    case MonteCarloFissionSettings::VzVx: x = speed * lab.z, y = speed * lab.x; break;
    case MonteCarloFissionSettings::VzVxy: x = speed * lab.z, y = speed * std::hypot(lab.x, lab.y); break;
    case MonteCarloFissionSettings::AxAy: x = angleX, y = angleY; break;
    case MonteCarloFissionSettings::VzPhi: x = speed * lab.z, y = lab.Azimuth_deg(); break;
    case MonteCarloFissionSettings::VzAx: x = speed * lab.z, y = angleX; break;
    case MonteCarloFissionSettings::VzAy: x = speed * lab.z, y = angleY; break;
    case MonteCarloFissionSettings::EA: x = energy, y = lab.Polar() * 1000; break;
    case MonteCarloFissionSettings::EAx: x = energy, y = angleX; break;
    case MonteCarloFissionSettings::EAy: x = energy, y = angleY; break;
    case MonteCarloFissionSettings::CmVzVx: x = cmSpeed * cm.z, y = cmSpeed * cm.x; break;
    case MonteCarloFissionSettings::CmAPhi: x = thetaCm_deg, y = cm.Azimuth_deg(); break;
    case MonteCarloFissionSettings::CmAxAy:
        x = RadToDeg(std::atan2(cm.x, cm.z)), y = RadToDeg(std::atan2(cm.y, cm.z));
        break;
    default: return -2;
    }
    return 1;
}
