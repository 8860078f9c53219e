#include "evaporation/scelement.h"

#include "nucdata/collision/basspotential.h"
#include "nucdata/constants.h"
#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/tables/mass.h"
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

// Growth of the touching distance by tunnelling (fm).
double GetTunnellingDistance(int A, const EvaporationSettings& settings)
{
    if (!settings.modeManual) return CubeRootPolynomial(A, settings);
    return settings.tunnelling ? settings.R_Evaporation : 0;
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
    : Celement(nucleus), levels(nucleus.GetZ(), nucleus.GetN(), NuclearShape::GroundState, settings)
{
    const int Z = GetZ(), N = GetN(), A = GetA();
    const double massExcess = Masses().Lookup(A, Z);
    const bool countUnbound = settings.takeAccountUnstable && (settings.modeManual || A < settings.autoABound);
    const double L = angularMomentum;
    if (L > 0) rotation_MeV = 34.55 * L * (L + 1) / std::pow(A, 5.0 / 3);

    for (int i = 0; i < DecayChannel::ParticleCount; i++) {
        separationEnergy[i] = coulombBarrier[i] = NoThreshold;
        widthFactor[i] = 0;
        const EmittedParticle& particle = EmittedParticles[i];
        const int dZ = Z - particle.Z, dN = N - particle.N, dA = dZ + dN;
        // what is left must be a nucleus: a deuteron that breaks up counts as a proton that lost its neutron
        if (!settings.channel[i] || dZ < 1 || dN < 0 || (dN == 0 && dZ > 1) || !HasValue(massExcess)) continue;
        const double daughterExcess = Masses().Lookup(dA, dZ);
        if (!HasValue(daughterExcess)) continue;

        const int particleA = particle.Z + particle.N;
        const double touching = std::cbrt(particleA) + std::cbrt(dA);
        double S = daughterExcess + particle.massExcess_MeV - massExcess;
        if (!countUnbound) S = std::max(S, 0.0);
        separationEnergy[i] = S;
        if (particle.Z > 0) {
            // The lighter the particle, the farther out it appears. Effective barriers of protons from tin and lead: 6.8
            // and 9.3 MeV (Dostrovsky, Fraenkel, Friedlander, Phys. Rev. 116 (1959) 683).
            const double tunnel = 0.4 / std::sqrt(particleA) * GetTunnellingDistance(A, settings);
            coulombBarrier[i] = 1.438 * particle.Z * dZ / (1.36 * touching + 0.5 + tunnel);
        } else coulombBarrier[i] = 0;

        // Weisskopf, Phys. Rev. 52 (1937) 295
        const double R = 1.2 * (std::cbrt(dA) + (particleA > 1 ? std::cbrt(particleA) : 0));
        widthFactor[i] = particle.spinFactor * particle.mass_MeV * R * R / (M_PI * HbarC_MeVfm * HbarC_MeVfm);
        daughter[i] = LevelModel(dZ, dN, NuclearShape::GroundState, settings);
        open[openCount++] = i;
        lowestSeparation = std::min(lowestSeparation, S);
        particleThreshold = std::min(particleThreshold, S + coulombBarrier[i]);
    }

    fissionBarrier = NoThreshold;
    decayThreshold = particleThreshold;
    if (settings.channel[DecayChannel::Fission] && Z > 1) {
        fissionBarrier = FissionBarrier(A, Z);
        barrierAtL = L > 0 ? FissionBarrier(A, Z, L) : fissionBarrier;
        saddle = LevelModel(Z, N, NuclearShape::Saddle, settings);
        decayThreshold = std::min(decayThreshold, barrierAtL);
    }
    if (settings.channel[DecayChannel::Breakup]) {
        breakup = true;
        limitingTemperature = InterpolateSettingAtMass(A);
    }
    if (settings.channel[DecayChannel::Gamma]) gammaFactor = 0.624e-9 * std::pow(A, 1.6);
}

SCelement::Widths SCelement::EmissionWidths(double excitation_MeV) const
{
    Widths result{};
    const double E = excitation_MeV - rotation_MeV;
    if (E <= 0 && decayThreshold > E) return result;
    double logDensity, T;
    levels.Get(std::max(E, 0.0), logDensity, T);
    result.parentTemperature = T;

    double particles = 0;
    for (int k = 0; k < openCount; k++) {
        const int i = open[k];
        const double available = E - separationEnergy[i] - coulombBarrier[i];
        if (available <= 0) continue;
        double logDaughter;
        daughter[i].Get(available, logDaughter, result.temperature[i]);
        result.available[i] = available;
        result.width[i] = widthFactor[i] * result.temperature[i] * result.temperature[i] * std::exp(logDaughter - logDensity);
        particles += result.width[i];
    }

    double sum = particles;
    if (E > barrierAtL) {
        // Bohr and Wheeler, Phys. Rev. 56 (1939) 426
        double logSaddle, saddleT;
        saddle.Get(E - barrierAtL, logSaddle, saddleT);
        const Dissipation dissipation = GetDissipation(barrierAtL, T);
        double width = saddleT / (2 * M_PI) * std::exp(logSaddle - logDensity) * dissipation.kramers;
        if (dissipation.delay_s > 0) width *= std::exp(-dissipation.delay_s * particles / hbar_MeVs);
        result.width[DecayChannel::Fission] = width;
        sum += width;
    }
    if (gammaFactor > 0) {
        result.width[DecayChannel::Gamma] = gammaFactor * std::pow(T, 5);
        sum += result.width[DecayChannel::Gamma];
    }

    const double broken = breakup ? FermiFunction((limitingTemperature - T) / Options().BreakupDiffuseness) : 0;
    result.share[DecayChannel::Breakup] = broken;
    if (sum > 0)
        for (int i = 0; i < DecayChannel::Count; i++)
            if (result.width[i] > 0) result.share[i] = (1 - broken) * result.width[i] / sum;
    return result;
}

SCelement::Widths SCelement::FinalWidths(double excitation_MeV) const
{
    Widths result = EmissionWidths(excitation_MeV);
    const double gamma = result.share[DecayChannel::Gamma], others = 1 - result.share[DecayChannel::Breakup] - gamma;
    // the spectrum of dipole radiation, E^3 exp(-E/T), has its mean at 4 T
    const double rest_MeV = excitation_MeV - rotation_MeV - 4 * result.parentTemperature;
    if (gamma <= 0 || others <= 0 || rest_MeV < decayThreshold) return result;
    for (int i = 0; i < DecayChannel::Count; i++)
        if (i != DecayChannel::Breakup) result.share[i] *= (others + gamma) / others;
    result.share[DecayChannel::Gamma] = 0;
    return result;
}
