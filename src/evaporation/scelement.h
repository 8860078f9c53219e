#pragma once

#include "evaporation/leveldensity.h"
#include "nucdata/element.h"

// Ways in which an excited nucleus decays, in the order of the settings and of all tables.
namespace DecayChannel {
enum : int { Neutron, TwoNeutrons, Proton, TwoProtons, Alpha, Deuteron, Triton, Helium3, Fission, Breakup, Gamma, Count };
constexpr int ParticleCount = 8;    // the first eight emit a particle
}

struct EmittedParticle {
    int Z, N;
    double spinFactor;      // 2s + 1
    double mass_MeV;
};
extern const EmittedParticle EmittedParticles[DecayChannel::ParticleCount];
extern const char* const DecayChannelNames[DecayChannel::Count];    // "1n", "2n", "1p", "2p", "a" ...

// An excited nucleus: its thresholds and how it decays at an energy. Only channels switched on in the settings count.
class SCelement : public Celement {
public:
    static constexpr double NoThreshold = 1e20;

    explicit SCelement(const Celement& nucleus, const EvaporationSettings& settings = Settings().evaporation,
                       double L = 0);

    double separationEnergy[DecayChannel::ParticleCount];    // MeV, NoThreshold for a closed channel
    double coulombBarrier[DecayChannel::ParticleCount];
    double fissionBarrier;                                   // at the L given; NoThreshold when it can't fission

    // Lowest energy (MeV) at which something is emitted: separation energy + barrier, and the fission barrier.
    double GetEnergyThreshold(bool withFission) const { return withFission ? decayThreshold : particleThreshold; }
    double GetMinimumSeparationEnergy() const { return lowestSeparation; }

    struct Widths {
        double width[DecayChannel::Count];    // MeV
        double share[DecayChannel::Count];    // of all; break-up is taken out before the others compete
    };
    Widths EmissionWidths(double excitation_MeV) const;
    double GetTemperature(double excitation_MeV) const { return levels.Temperature(excitation_MeV); }

    // Temperature (MeV) of the daughter of a particle channel at its highest energy.
    double GetDaughterTemperature(int channel, double excitation_MeV) const;

protected:
    LevelModel levels, saddle, daughter[DecayChannel::ParticleCount];
    double widthFactor[DecayChannel::ParticleCount];
    double rotation_MeV = 0;
    double decayThreshold, particleThreshold, lowestSeparation;
    double limitingTemperature = 0, breakupDiffuseness = 0;
    double dissipation = 0;                                  // 1/s, 0 without
    bool kramers = false, stepFunction = false, gamma = false;
};
