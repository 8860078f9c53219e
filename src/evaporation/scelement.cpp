#include "evaporation/scelement.h"

#include "evaporation/ablationstart.h"
#include "nucdata/collision/basspotential.h"
#include "nucdata/constants.h"
#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/kinematics.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/shell.h"
#include "numerics/numericutilities.h"
#include "platform/novalue.h"

#include <algorithm>
#include <cmath>

const EmittedParticle EmittedParticles[DecayChannel::ParticleCount] = {
    {0, 1, 2, 939.6, NeutronMassExcess},  {0, 2, 1, 1879, 2 * NeutronMassExcess},
    {1, 0, 2, 938.3, HydrogenMassExcess}, {2, 0, 1, 1876.5, 2 * HydrogenMassExcess},
    {2, 2, 1, 3727.4, AlphaMassExcess},    {1, 1, 3, 1875.6, DeuteronMassExcess},
    {1, 2, 2, 2808.9, TritonMassExcess},   {2, 1, 2, 2808.4, Helium3MassExcess}};

const char* const DecayChannelNames[DecayChannel::Count] = {"1n", "2n",  "1p",  "2p",    "a",    "d",
                                                            "t",  "3he", "Fis", "Brkup", "Gamma"};

namespace {

constexpr double hbar_MeVs = 6.582119e-22;

// Moment of inertia (u fm2) of a rigid sphere with a diffuse surface: Davies and Nix, PRC 14 (1976) 1977.
double GetInertia(double A) { return A * (0.4 * Sqr(1.16 * std::cbrt(A)) + 2); }

// Energy (MeV) of the lowest state with this angular momentum.
double GetRotation(double L, double inertia, int A)
{
    if (L <= 0) return 0;
    const double rigid = HbarC_MeVfm * HbarC_MeVfm / (2 * MassUnit_MeV) * L * (L + 1) / inertia;
    // Paired nucleons take no part in a slow rotation, which halves the moment of inertia, until it has broken a pair.
    const double pair = 24 / std::sqrt(A);
    return rigid - pair * std::expm1(-rigid / pair);
}

// Correction dR (fm) of the barrier that charged particles tunnel through.
double GetTunnellingDistance(int A, const EvaporationSettings& settings)
{
    if (!settings.modeManual) return CubeRootPolynomial(A, settings);
    return settings.tunnelling ? settings.R_Evaporation : 0;
}

// On every state of the saddle stands a rotational band. A deformed ground state has them too, one near closed shells
// only its vibrations, so it fissions more than its barrier suggests: Junghans et al., Nucl. Phys. A629 (1998) 635.
double GetSaddleBands(int Z, int N)
{
    constexpr double deformed = 0.15;
    const double deformation = 0.022 + 0.003 * Shell::CountValence(N) + 0.005 * Shell::CountValence(Z);
    return std::clamp(Sqr(deformed / deformation), 1.0, 10.0);
}

// All particles get the mean energy of the spectrum.
void ReduceToMean(std::vector<EmissionStep>& steps, double total)
{
    EmissionStep mean{0, 0, total};
    for (const EmissionStep& step : steps) {
        mean.particle_MeV += step.particle_MeV * step.weight / total;
        mean.heat_MeV += step.heat_MeV * step.weight / total;
    }
    steps.assign(1, mean);
}

// Friction in the nucleus delays fission and sends part of the flux back over the saddle.
struct Dissipation {
    double kramers;       // factor on the width: Kramers, Physica 7 (1940) 284
    double delay_s;       // until the flux is stationary: Bhatt, Grange, Hiller, PRC 33 (1986) 954
};

Dissipation GetDissipation(double barrier_MeV, double temperature_MeV)
{
    constexpr double omega = 1.519e21;    // 1/s: curvature of the barrier, 1 MeV
    const double beta = Options().DissipationBeta * 1e21;
    Dissipation result{1, 0};
    if (Options().DissipationKramers) {
        const double r = beta / (2 * omega);
        result.kramers = std::sqrt(1 + r * r) - r;
    }
    if (Options().DissipationStepFunction && beta > 0 && temperature_MeV > 0 && barrier_MeV > 0) {
        const double growth = std::log(10 * barrier_MeV / temperature_MeV);
        result.delay_s = std::max(beta < M_SQRT2 * omega ? growth / beta : growth * beta / (2 * omega * omega), 0.0);
    }
    return result;
}

}

SCelement::SCelement(const Celement& nucleus, const EvaporationSettings& settings, double angularMomentum)
    : Celement(nucleus), levels(nucleus.GetZ(), nucleus.GetN(), NuclearShape::GroundState, settings),
      tunnelling(!settings.modeManual || settings.tunnelling), meanEnergyOnly(settings.daughterExcitation != 0),
      gamma(settings.channel[DecayChannel::Gamma] != 0), breakup(settings.channel[DecayChannel::Breakup] != 0)
{
    const int Z = GetZ(), N = GetN(), A = GetA();
    const double massExcess = Masses().Lookup(A, Z);
    const bool countUnbound = settings.takeAccountUnstable && (settings.modeManual || A < settings.autoABound);

    for (int i = 0; i < DecayChannel::ParticleCount; i++) {
        separationEnergy[i] = bindingByMass[i] = coulombBarrier[i] = NoThreshold;
        widthFactor[i] = spinKept[i] = emissionRotation_MeV[i] = daughterRotation_MeV[i] = 0;
        const EmittedParticle& particle = EmittedParticles[i];
        const int dZ = Z - particle.Z, dN = N - particle.N, dA = dZ + dN;
        // what is left must be a nucleus: a deuteron that breaks up counts as a proton that lost its neutron
        if (!settings.channel[i] || dZ < 1 || dN < 0 || (dN == 0 && dZ > 1) || !HasValue(massExcess)) continue;
        const double daughterExcess = Masses().Lookup(dA, dZ);
        if (!HasValue(daughterExcess)) continue;

        const int particleA = particle.Z + particle.N;
        const double touching = std::cbrt(particleA) + std::cbrt(dA);
        double S = bindingByMass[i] = daughterExcess + particle.massExcess_MeV - massExcess;
        if (!countUnbound) S = std::max(S, 0.0);
        separationEnergy[i] = S;

        // A hot nucleus emits over a lower barrier than a cold one has in fusion, and the lighter the particle, the
        // farther out it appears. The weight of dR gives the proton-rich fragments of krypton and xenon beams.
        const double correction_fm = 0.9 / particleA * GetTunnellingDistance(A, settings);
        const double distance_fm = 1.36 * touching + 0.5 + correction_fm;
        const double reducedMass = static_cast<double>(particleA) * dA / A;
        EmissionBarrier barrier{1.438 * particle.Z * dZ / std::max(distance_fm, 1.0)};
        if (tunnelling && particle.Z > 0)
            barrier.sommerfeld = 0.15746 * particle.Z * dZ * std::sqrt(reducedMass / barrier.height_MeV);
        coulombBarrier[i] = barrier.height_MeV;
        emission[i] = ParticleEmission(LevelModel(dZ, dN, NuclearShape::GroundState, settings), barrier);

        // Daughter and particle turn as one body until they part, so each keeps its share of the moment of inertia.
        const double orbit = reducedMass * Sqr(1.36 * touching);
        spinKept[i] = GetInertia(dA) / (GetInertia(dA) + orbit);

        const double R = 1.2 * (std::cbrt(dA) + (particleA > 1 ? std::cbrt(particleA) : 0));
        widthFactor[i] = particle.spinFactor * particle.mass_MeV * R * R / (M_PI * HbarC_MeVfm * HbarC_MeVfm);
        open[openCount++] = i;
        lowestSeparation = std::min(lowestSeparation, S);
        particleThreshold = std::min(particleThreshold, S + coulombBarrier[i]);
    }

    fissionBarrier = NoThreshold;
    if (settings.channel[DecayChannel::Fission] && Z > 1) {
        fissionBarrier = FissionBarrier(A, Z);
        saddle = LevelModel(Z, N, NuclearShape::Saddle, settings);
        saddleBands = GetSaddleBands(Z, N);
    }
    if (breakup) limitingTemperature = InterpolateSettingAtMass(A);
    gammaFactor = 0.624e-9 * std::pow(A, 1.6);
    SetAngularMomentum(angularMomentum);
}

void SCelement::SetAngularMomentum(double angularMomentum)
{
    spin = std::max(angularMomentum, 0.0);
    rotation_MeV = GetRotation(spin, GetInertia(GetA()), GetA());
    barrierAtL = fissionBarrier;
    if (spin > 0 && fissionBarrier < NoThreshold) {
        // The long shape at the saddle turns more easily, even where the drop has no barrier left to lose and shells
        // alone hold the nucleus. So it is in 254No: Henning et al., Phys. Rev. Lett. 113 (2014) 262505.
        const double highest = std::max(fissionBarrier - rotation_MeV / 4, 0.0);
        barrierAtL = std::min(FissionBarrier(GetA(), GetZ(), spin), highest);
    }
    decayThreshold = std::min(particleThreshold, barrierAtL);
    decayOnset = rotation_MeV + barrierAtL;
    for (int k = 0; k < openCount; k++) {
        const int i = open[k];
        const double inertia = GetInertia(GetA() - EmittedParticles[i].Z - EmittedParticles[i].N);
        emissionRotation_MeV[i] = GetRotation(spin, inertia / spinKept[i], GetA());
        daughterRotation_MeV[i] = GetRotation(GetDaughterSpin(i), inertia, GetA());
        const double needed = separationEnergy[i] + (tunnelling ? 0 : coulombBarrier[i]) + emissionRotation_MeV[i];
        decayOnset = std::min(decayOnset, needed);
    }
}

SCelement::Widths SCelement::EmissionWidths(double excitation_MeV, ParticleSpectra* spectra) const
{
    Widths result{};
    excitation_MeV = std::min(excitation_MeV, rotation_MeV + HottestNucleus_MeV);
    const double E = excitation_MeV - rotation_MeV;
    if (E <= 0 && !CanDecay(excitation_MeV)) return result;
    double logDensity, T;
    levels.Get(std::max(E, 1e-3), logDensity, T);
    result.parentTemperature = T;

    double particles = 0;
    for (int k = 0; k < openCount; k++) {
        const int i = open[k];
        std::vector<EmissionStep>* steps = spectra ? &spectra->steps[i] : nullptr;
        if (steps) steps->clear();
        const double available = excitation_MeV - separationEnergy[i] - emissionRotation_MeV[i];
        const double total =
            emission[i].Integrate(available, logDensity, steps, spectra ? spectra->tail : UsualSpectrumTail);
        if (spectra) spectra->total[i] = total;
        if (steps && meanEnergyOnly && total > 0) ReduceToMean(*steps, total);
        result.width[i] = widthFactor[i] * total;
        particles += result.width[i];
    }

    double sum = particles;
    if (E > barrierAtL) {
        // Bohr and Wheeler, Phys. Rev. 56 (1939) 426
        double logSaddle, saddleT;
        saddle.Get(E - barrierAtL, logSaddle, saddleT);
        const Dissipation dissipation = GetDissipation(barrierAtL, T);
        const double bands = 1 + (saddleBands - 1) * FermiFunction((E - barrierAtL - 40) / 10);  // they fade with heat
        double width = saddleT / (2 * M_PI) * std::exp(logSaddle - logDensity) * bands * dissipation.kramers;
        if (dissipation.delay_s > 0) width *= std::exp(-dissipation.delay_s * particles / hbar_MeVs);
        result.width[DecayChannel::Fission] = width;
        sum += width;
    }
    // Tunnelling takes time. Whatever the switch says, gamma rays end the cascade when nothing is faster.
    const double radiation = gammaFactor * Sqr(Sqr(T)) * T;
    if (gamma) result.width[DecayChannel::Gamma] = radiation;
    if (gamma || (tunnelling && E < decayThreshold)) sum += radiation;

    const double broken = breakup ? FermiFunction((limitingTemperature - T) / Options().BreakupDiffuseness) : 0;
    result.share[DecayChannel::Breakup] = broken;
    if (sum > 0)
        for (int i = 0; i < DecayChannel::Count; i++)
            if (result.width[i] > 0) result.share[i] = (1 - broken) * result.width[i] / sum;
    return result;
}

SCelement::Widths SCelement::FinalWidths(double excitation_MeV, ParticleSpectra* spectra) const
{
    Widths result = EmissionWidths(excitation_MeV, spectra);
    const double rays = result.share[DecayChannel::Gamma], others = 1 - result.share[DecayChannel::Breakup] - rays;
    // the spectrum of dipole radiation, E^3 exp(-E/T), has its mean at 4 T
    const double rest_MeV = excitation_MeV - rotation_MeV - 4 * result.parentTemperature;
    if (rays <= 0 || others <= 0 || rest_MeV < decayThreshold) return result;
    for (int i = 0; i < DecayChannel::Count; i++)
        if (i != DecayChannel::Breakup) result.share[i] *= (others + rays) / others;
    result.share[DecayChannel::Gamma] = 0;
    return result;
}
