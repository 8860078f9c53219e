/*
 * Tabulates the angles of a beam behind a material as a multiple-scattering Gaussian plus a
 * Rutherford tail, and draws random angles from the result. The constructor does the work: it
 * checks the input, lays out one grid of angles, fills the curves of each element on it and adds
 * them to the Gaussian, then integrates the total step by step. Sampling inverts that running sum.
 * If the constructor returns early the sum stays empty, and sampling gives angle 0 with the
 * starting energy.
 */
#include "reactions/ruthdistr.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "nucdata/compound.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "numerics/random.h"
#include "reactions/reactioncinematique.h"
#include "reactions/reactionnew.h"

namespace {

constexpr double SmallestAngle_deg = 0.01;

// Where the deflections are no longer many small ones but a single large one, in rms angles.
constexpr double TailStart = 1.18;

// After the 0 the points grow geometrically: a maximum of 0.05 with a step of 100 percent gives 0,
// 0.01, 0.02, 0.04, 0.05. The lower clamp keeps the factor above 1, without which the loop would
// not end.
std::vector<double> MakeAngles(double maxAngle, double step_percent)
{
    std::vector<double> angles{0};
    const double factor = 1 + 0.01 * std::clamp(step_percent, 0.1, 100.);
    for (double angle = SmallestAngle_deg; angle < maxAngle; angle *= factor) angles.push_back(angle);
    angles.push_back(std::max(maxAngle, 2 * SmallestAngle_deg));
    return angles;
}

distribution2 MakeCurve(const std::vector<double>& angles, const char* name, const char* label)
{
    distribution2 curve(0, angles.back(), static_cast<int>(angles.size()) - 1, name, label);
    for (std::size_t i = 0; i < angles.size(); ++i) curve.SetXY(static_cast<int>(i), angles[i], 0);
    curve.UpdateLimits();
    return curve;
}

}    // namespace

RuthDistr::RuthDistr(const Celement& projectile, double energy, const Compound& material, double thickness,
                     double maxAngle, double step)
    : straggling(0, 1, 1), total(0, 1, 1), startEnergy(energy)
{
    if (!(energy > 0)) status = WrongEnergy;
    else if (!(thickness > 0)) status = ZeroThickness;
    if (status != Usable) return;
    middleEnergy = GetEnergyAfterLayer(projectile, energy, material, thickness / 2);
    if (!(middleEnergy > 0)) {
        status = TooThick;
        return;
    }
    const double sigma = 0.001 * GetAngularStraggling(projectile, energy, material, thickness);    // rad, in one plane
    if (!(sigma > 0)) {
        status = NoStraggling;
        return;
    }
    // Two planes add in squares, so 1 degree in one plane makes 1.41 in space.
    rmsAngle = RadToDeg(std::numbers::sqrt2 * sigma);

    std::vector<double> angles = MakeAngles(maxAngle, step);
    // The Gaussian needs points of its own when it is narrower than the table is fine.
    for (int i = 1; i <= 40; ++i)
        if (0.1 * i * rmsAngle < angles.back()) angles.push_back(0.1 * i * rmsAngle);
    std::sort(angles.begin(), angles.end());
    angles.erase(std::unique(angles.begin(), angles.end(), [](double a, double b) { return b - a < 1e-9; }), angles.end());
    const int last = static_cast<int>(angles.size()) - 1;

    constexpr double perDegree = std::numbers::pi / 180;
    straggling = MakeCurve(angles, "deg", "1/deg");
    total = MakeCurve(angles, "deg", "1/deg");
    recoil.assign(angles.size(), 1);
    for (int i = 0; i <= last; ++i) {
        const double theta = DegToRad(angles[i]);
        // The factor theta comes from the circumference of the ring at that angle, so the curve is
        // 0 at angle 0 and peaks at sigma.
        straggling.SetBin(i, theta / (sigma * sigma) * std::exp(-theta * theta / (2 * sigma * sigma)) * perDegree);
    }

    // Atoms in the path, 1/mb.
    const double atoms = thickness * 1e-27 / (1.660538921e-21 * material.GetMeanAtomicMass());
    for (int k = 0; k < Compound::MaxIngredients; ++k) {
        if (!material.IsIngredientUsed(k)) continue;
        const Celement target = material.GetIngredient(k);
        const ReactionCinematique reaction(middleEnergy, projectile, 0, target, 0, projectile, 0, target, 0, false);
        const ReactionNew touching(projectile, target, middleEnergy, false);
        Element element{k, MakeCurve(angles, "deg", "1/deg"), MakeCurve(angles, "deg", "MeV/u"),
                        reaction.LabAngle(touching.grazingAngle, 0), reaction.maxAngle[0]};
        // When the grazing angle lies at or past the centre-of-mass angle of the largest
        // laboratory angle, its own laboratory angle is already falling again, and the kinematics
        // sets the limit instead.
        const double limit = touching.grazingAngle >= reaction.cmAngleOfMax[0] ? element.maxAngle : element.grazingAngle;
        for (int i = 0; i <= last; ++i) {
            element.energy.SetBin(i, middleEnergy);
            // The Rutherford formula diverges at angle 0, so that point keeps no scattering and
            // the full middle energy. From the limit on, both scattering and energy are 0.
            if (i == 0 || angles[i] >= std::min(limit, element.maxAngle)) {
                if (i > 0) element.energy.SetBin(i, 0);
                continue;
            }
            const double thetaCm = reaction.ConvertAngle(angles[i], 0, false);
            const double perSteradian = RutherfordCrossSection(reaction, thetaCm) * reaction.SolidAngleRatio(thetaCm, 0);
            // Turns a probability per steradian into one per degree by integrating over the ring
            // around the beam.
            element.scattering.SetBin(i, atoms * material.GetComponentFraction(k) * perSteradian * 2 * std::numbers::pi *
                                             std::sin(DegToRad(angles[i])) * perDegree);
            element.energy.SetBin(i, reaction.LabEnergy(thetaCm, 0));
        }
        elements.push_back(std::move(element));
    }

    distribution2 tail = MakeCurve(angles, "deg", "1/deg");
    for (int i = 0; i <= last; ++i) {
        double scattered = 0, energyLeft = 0;
        // Nearer the axis the Gaussian stands alone, since adding the steep single scattering
        // there would count the same deflections twice.
        if (angles[i] > TailStart * rmsAngle)
            for (const Element& element : elements) {
                const double value = element.scattering.GetValueAt(i);
                scattered += value;
                energyLeft += value * element.energy.GetValueAt(i) / middleEnergy;
            }
        const double gaussian = straggling.GetValueAt(i);
        tail.SetBin(i, scattered);
        total.SetBin(i, gaussian + scattered);
        // Mean share of energy left, with the Gaussian part taken as lossless: 0.3 of Gaussian and
        // 0.1 of scattering that keeps 0.8 give 0.38 / 0.4 = 0.95.
        if (gaussian + scattered > 0) recoil[i] = (gaussian + energyLeft) / (gaussian + scattered);
    }
    tailIntegral = tail.Integral();
    stragglingIntegral = straggling.Integral();
    sum.assign(angles.size(), 0);
    for (int i = 1; i <= last; ++i) sum[i] = sum[i - 1] + total.IntervalIntegral(i - 1);
}

double RuthDistr::SampleScatteringAngle(double& energy) const
{
    energy = startEnergy;
    if (sum.empty() || !(sum.back() > 0)) return 0;
    // The sum is not normalised to 1, so the random number is scaled by its last value.
    const double wanted = RandomUniform() * sum.back();
    // Leaving out both ends of the search keeps i between 1 and the last point, so i - 1 is valid
    // too.
    const auto next = std::upper_bound(sum.begin() + 1, sum.end() - 1, wanted);
    const int i = static_cast<int>(next - sum.begin());
    const double share = (wanted - sum[i - 1]) / (sum[i] - sum[i - 1]);
    energy = startEnergy * (recoil[i - 1] + share * (recoil[i] - recoil[i - 1]));
    return total.GetXAt(i - 1) + share * (total.GetXAt(i) - total.GetXAt(i - 1));
}
