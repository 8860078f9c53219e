/*
 * Calculates how a foil heats up, suffers displacements and evaporates at the centre of the beam
 * spot. EvaluateFoil ties it together: the spot gives the flux per cm2, the pulse structure gives
 * the share of time with beam, and the energy loss gives the heat. The power within a pulse sets
 * the heating times, while the mean power sets temperature and lifetimes. The smaller functions
 * can be called on their own and mostly answer 0 for input they cannot use.
 */
#include "utilities/foil/foilmodel.h"

#include "beamline/lastchoice.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/range.h"
#include "numerics/distribution/distribution2.h"
#include "numerics/gauss2d.h"
#include "numerics/numericutilities.h"
#include "plotdata/grid.h"

#include <algorithm>

using std::numbers::pi;

// Stands in an exponent, so evaporation is extremely sensitive to heat: from 2500 K to 3000 K the
// exponential grows about 260 times.
constexpr double SublimationTemperature_K = 83500;

static double Fourth(double x) { return Sqr(Sqr(x)); }

FoilSettings& RememberedFoilSettings()
{
    static LastChoice<FoilSettings> settings;
    return *settings;
}

// ---- the beam

namespace {

// Tabulates the Gaussian spot once and inverts its running sum, so a share of the beam can be
// looked up as a radius.
struct GaussTables {
    GaussTables()
    {
        double sum = 0;
        for (int i = 0; i <= radial.GetLastIndex(); ++i) {
            radial.SetValueAt(i, Gauss2DRadialDensity(radial.GetBinX(i), 1, 1));
            radii.SetValueAt(i, sum += radial.GetValueAt(i));
        }
        // The sum must become a share between 0 and 1 before the axes are swapped, because it is
        // then the axis that is looked up.
        radii.NormalizeToMax();
        radii.SwapAxes();
    }
    distribution radial{0, 4, 512};    // against the radius in sigmas
    distribution2 radii{0, 4, 512};    // against the share inside
};

const GaussTables& Tables()
{
    static const GaussTables tables;
    return tables;
}

}    // namespace

double GetGaussRadius(double percent) { return Tables().radii.Interpolate(0.01 * percent); }

double SigmaFromArea(double area_cm2, double percent)
{
    // Written as a negated condition so that NaN is refused as well.
    if (!(area_cm2 >= 1e-20 && percent >= 5 && percent <= 99.9)) return 0;
    // The factor 100 turns cm2 into mm2, so the radius of the circle and the sigma are in mm.
    return std::sqrt(100 * area_cm2 / pi) / GetGaussRadius(percent);
}

FoilSpot CalcFoilSpot(const FoilSetup& setup)
{
    const double product_mm2 = std::max(setup.beam[0] * setup.beam[2], 0.0);
    FoilSpot spot;
    if (setup.settings.BeamShape != FoilSettings::Gaussian) {
        // Half sides of 3 and 2 mm give 4 x 6 = 24 mm2 or 0.24 cm2, and a centre value of 4.17 per
        // cm2. A vanishing area leaves 0 there, which EvaluateFoil takes as no spot.
        spot.area_cm2 = 0.01 * product_mm2 * (setup.settings.BeamShape == FoilSettings::Ellipse ? pi : 4);
        if (spot.area_cm2 > 1e-10) spot.centre_percm2 = 1 / spot.area_cm2;
        return spot;
    }
    constexpr double centre_sigmas = 0.02;
    spot.radius_mm = std::sqrt(product_mm2);
    if (spot.radius_mm < 1e-10) return spot;
    spot.area_cm2 = 0.01 * pi * Sqr(spot.radius_mm * GetGaussRadius(setup.settings.procent));
    // The peak density is the share inside a tiny disc divided by the area of the disc. A sigma of
    // 1 mm gives about 0.159 per mm2, or 15.9 per cm2.
    spot.centre_percm2 =
        100 * Tables().radial.IntegralBetween(0, centre_sigmas) / (pi * Sqr(centre_sigmas * spot.radius_mm));
    return spot;
}

FoilPulses ReducePulseStructure(const FoilSettings& s, double spotWidth_mm)
{
    if (s.FluxStructure == FoilSettings::Stationary) return {};
    // The factor 10 turns cm into mm: 5 Hz at 20 cm is 6283 mm/s, so a spot 6 mm wide passes in
    // about 0.95 ms.
    const double speed_mms = 2 * pi * s.RotationTargetFrequency * s.RotationTargetRadius * 10;
    const double passage = speed_mms > 1e-10 ? spotWidth_mm / speed_mms : 0;
    const double turn = 1 / std::max(s.RotationTargetFrequency, 1e-10);

    FoilPulses pulses{s.PulseDuration, s.RepetitionFrequency};
    if (s.FluxStructure == FoilSettings::Rotating) pulses = {std::min(passage, turn), s.RotationTargetFrequency};
    if (s.FluxStructure == FoilSettings::PulsedAndRotating) {
        // The point is hit when a pulse and its passage under the spot fall together.
        const double p1 = std::max(s.PulseDuration, 1e-12), p2 = std::max(passage, 1e-12);
        const double period = std::max(1 / std::max(s.RepetitionFrequency, 1e-10), p1);
        // The shorter window sets the length, and the rate is chosen so that the on ratio is the
        // product of both duty factors. Pulses of 0.01 s at 5 Hz and a passage of 0.95 ms at 5
        // turns per second give 0.25 Hz and 0.05 x 0.0048 = 0.00024.
        pulses = {std::min(s.PulseDuration, passage), std::max(p1, p2) / (period * std::max(turn, p2))};
    }
    if (!(pulses.rate_Hz > 0)) pulses.rate_Hz = 1;
    // Pulses that overlap count as a continuous beam, hence the upper limit of 1.
    pulses.onRatio = std::clamp(pulses.length_s * pulses.rate_Hz, 1e-20, 1.0);
    return pulses;
}

double GetLostPowerShare(const Cproj& projectile, const Compound& foil)
{
    const double E = projectile.energy_MeVu;
    return E > 0 ? std::max(1 - GetEnergyAfterMaterial(projectile, E, foil) / E, 0.0) : 0;
}

// ---- radiation damage

// Half of the nuclear stopping goes into displacements.
double DisplacementCrossSection(const Cproj& projectile, const Celement& element, double displacement_eV)
{
    const double Zp = projectile.GetZ(), Zt = element.GetZ();
    const double Mp = projectile.GetNuclearMass(), Mt = element.GetAtomicMass();
    const double screening_cm = 0.9 * 5.3e-9 * std::pow(std::sqrt(Zp) + std::sqrt(Zt), -2.0 / 3);
    const double e = 6.945e12 * screening_cm * Mt * Mp * projectile.energy_MeVu / (Zp * Zt * (Mp + Mt));
    // Leaves before the logarithm of a vanishing energy and the division by the displacement
    // energy.
    if (!(e >= 1e-10) || displacement_eV < 1e-10) return 0;
    const double reduced = e > 10 ? std::log(e) / (2 * e)
                                  : 1.7 * std::sqrt(e) * (std::log(e) + 2.72) / (1 + 6.8 * e + 3.4 * std::pow(e, 1.5));
    const double stopping_eVcm2 = 1.809557368467719e-6 * Zp * Zt * screening_cm * Mp * reduced / (Mp + Mt);
    return 0.5 * stopping_eVcm2 / displacement_eV;
}

double GetDamageK1(const FoilSettings& s, int projectileZ)
{
    // With the default constants uranium, Z = 92, gets 50 x exp(-6.44) = 0.08.
    return s.SelectK1 ? s.foil_k10 * std::exp(s.foil_k11 * projectileZ) : s.foil_k1;
}

double DamageLifetime(const FoilSettings& s, int projectileZ, double displacements_pers, double T)
{
    if (!(displacements_pers * T > 0)) return 0;
    // Ten times the displacement rate shortens the life about 18 times, while a hotter foil lives
    // longer under this law.
    return GetDamageK1(s, projectileZ) * std::pow(displacements_pers, -1.25) * std::exp(-s.foil_k2 / T);
}

// ---- heat and sublimation

double StationaryFoilTemperature(double power, double emissivity, double T0)
{
    // Solves power = 2 x emissivity x StefanBoltzmann x (T^4 - T0^4), the 2 standing for both
    // faces. At 10 W/cm2, emissivity 0.8 and 293 K the foil reaches about 1026 K.
    return emissivity < 1e-10 ? T0 : std::pow(0.5 * power / emissivity / StefanBoltzmann + Fourth(T0), 0.25);
}

double FoilHeatCapacity(const FoilSettings& s, double T)
{
    constexpr double carbon[] = {0.0127, 0.002872, -1.45e-6, 3.12e-10, -2.38e-14};    // [3]
    if (s.HeatCapacityMode == 1) return s.CapacityConstant;
    return EvalPolynomial(4, std::max(std::min(T, 3973.0), s.InitialTemperature), carbon);
}

double FoilHeatingRate(const FoilSettings& s, double T, double thickness_gcm2, double power)
{
    if (thickness_gcm2 <= 0) return 0;
    const double capacity = FoilHeatCapacity(s, std::clamp(T, 0.1, 7946.0)) * thickness_gcm2;
    // The radiating temperature is not allowed below that of the surroundings, so a cold foil does
    // not gain heat through this term.
    const double T0 = s.InitialTemperature, radiating = std::max(std::min(T, 1e10), T0);
    const double balance = power - 2 * s.epsilon * StefanBoltzmann * (Fourth(radiating) - Fourth(T0));
    return capacity > 1e-30 ? balance / capacity : balance * capacity;
}

static double Evaporation(double alpha, double T)
{
    // Negative because it is a loss; callers add it to the thickness.
    return -alpha * std::exp(-SublimationTemperature_K / T) / std::sqrt(T);
}

double SublimationRate1(const FoilSettings& s, double T) { return Evaporation(s.Alpha1, std::max(T, 1.0)); }

double SublimationRate2(double thickness_cm, double u, double alpha)
{
    // A foil that is used up loses nothing more, and the square root of zero is kept out of the
    // divisor.
    return thickness_cm * u * alpha < 1e-20 ? 0 : Evaporation(alpha, std::sqrt(std::sqrt(u * Sqr(thickness_cm))));
}

// A thinner foil takes less power and cools, so the loss slows down over many decades of time.
double StationarySublimationLifetime(const FoilSettings& s, const Compound& foil, double power, int intervals,
                                     Curve* thickness)
{
    const double d_cm = 0.1 * foil.GetThicknessInUnit(ThicknessUnit::MmPath);
    const double radiation = 2 * d_cm * s.epsilon * StefanBoltzmann / s.KOVAcoef;
    if (!(radiation >= 1e-30)) return -1;
    // Chosen so that u x thickness^2 is T^4: the absorbed power falls with the thickness and the
    // temperature with it. KOVAcoef ends up as a factor of the power.
    const double u = power / d_cm / radiation;
    double rate = SublimationRate2(d_cm, u, s.Alpha2);
    if (!(rate < -1e-40) || -d_cm / rate > 1e60) return -2;

    // The time the foil would last at its first rate. The grid runs from a hundredth of it up to
    // 15 decades beyond, as cooling stretches the process.
    const double scale = std::log10(-d_cm / rate);
    double lifetime = -1, left = d_cm, before = std::pow(10, scale - 2);
    for (const double logTime : LinearGrid(scale - 2, scale + 15, intervals)) {
        const double time = std::pow(10, logTime), next = left + rate * (time - before);
        // Only the first crossing of half thickness counts, interpolated between two steps. If
        // none occurs, the -1 stays.
        if (lifetime < 0 && next < d_cm / 2) lifetime = InterpolateLinear(left, before, next, time, d_cm / 2);
        left = std::max(next, 0.0);
        rate = SublimationRate2(left, u, s.Alpha2);
        before = time;
        if (thickness) thickness->Add(logTime, 1e4 * left);
    }
    return lifetime;
}

std::optional<FoilResults> EvaluateFoil(const FoilSetup& setup)
{
    const FoilSettings& s = setup.settings;
    const Cproj& beam = setup.projectile;
    const double centre = CalcFoilSpot(setup).centre_percm2;

    FoilResults r;
    r.current_puAcm2 = centre * 0.001 * beam.GetIntensity(IntensityUnit::pnA);
    // No spot, no intensity or NaN all end here, so the code below can rely on a positive flux.
    if (!(r.current_puAcm2 > 0)) return {};
    r.pulses = ReducePulseStructure(s, 2 * setup.beam[0]);
    r.beamPower = centre * 1000 * beam.GetIntensity(IntensityUnit::kW);
    r.flux_percm2s = centre * beam.GetIntensity(IntensityUnit::pps);
    r.lostPower = r.beamPower * GetLostPowerShare(beam, setup.foil);

    // Over many pulses the foil sees the average, so temperature, displacements and both lifetimes
    // use the on ratio.
    const double meanPower = r.lostPower * r.pulses.onRatio;
    r.displacements_pers =
        r.flux_percm2s * r.pulses.onRatio * DisplacementCrossSection(beam, Celement(setup.foil), s.DisplacementEnergy);
    r.temperature_K = StationaryFoilTemperature(meanPower, s.epsilon, s.InitialTemperature);
    r.damageLifetime_s = DamageLifetime(s, beam.GetZ(), r.displacements_pers, r.temperature_K);
    r.sublimationLifetime_s = StationarySublimationLifetime(s, setup.foil, meanPower);

    const auto timeForOneKelvin = [&](double T, double power) {
        const double rate = std::abs(FoilHeatingRate(s, T, setup.GetThickness_gcm2(), power));
        // A rate of practically zero yields 1 s instead of a division by zero.
        return rate < 1e-30 ? 1 : 1 / rate;
    };
    r.rise_s = timeForOneKelvin(s.InitialTemperature, r.lostPower);
    r.fall_s = timeForOneKelvin(r.temperature_K, 0);
    // Taken 1 K above the stationary temperature, since with a continuous beam heating and
    // radiation cancel exactly at that temperature and would give no rate.
    r.plateau_s = timeForOneKelvin(r.temperature_K + 1, r.lostPower);
    return r;
}
