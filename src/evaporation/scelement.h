#pragma once

#include "evaporation/leveldensity.h"
#include "nucdata/element.h"

// Ways in which an excited nucleus decays, in the order of the settings and of all tables.
namespace DecayChannel {
enum : int { Neutron, TwoNeutrons, Proton, TwoProtons, Alpha, Deuteron, Triton, Helium3, Fission, Breakup, Gamma, Count };
constexpr int ParticleCount = 8;    // the first eight emit a particle
constexpr int Initial = 10;         // in tables of feeding: not from a parent but from the collision
}

struct EmittedParticle {
    int Z, N;
    double spinFactor;      // 2s + 1
    double mass_MeV;
    double massExcess_MeV;
};
extern const EmittedParticle EmittedParticles[DecayChannel::ParticleCount];
extern const char* const DecayChannelNames[DecayChannel::Count];    // "1n", "2n", "1p", "2p", "a" ...

// An excited nucleus: its thresholds and how it decays at an energy. Only channels switched on in the settings count.
class SCelement : public Celement {
public:
    static constexpr double NoThreshold = 1e20;

    explicit SCelement(const Celement& nucleus, const EvaporationSettings& settings = Settings().evaporation,
                       double angularMomentum = 0);

    double separationEnergy[DecayChannel::ParticleCount];    // MeV, NoThreshold for a closed channel
    double coulombBarrier[DecayChannel::ParticleCount];
    double fissionBarrier;                                   // at L = 0; NoThreshold with fission switched off

    // Lowest energy (MeV) at which something is emitted: separation energy + barrier, and the fission barrier.
    double GetEnergyThreshold(bool withFission) const { return withFission ? decayThreshold : particleThreshold; }
    double GetMinimumSeparationEnergy() const { return lowestSeparation; }

    struct Widths {
        double width[DecayChannel::Count];    // MeV; of break-up, which has none, 0
        double share[DecayChannel::Count];    // of all; break-up is taken out before the others compete
        // Of the daughters: highest excitation energy and the temperature there, MeV.
        double available[DecayChannel::ParticleCount], temperature[DecayChannel::ParticleCount];
        double parentTemperature;
    };
    Widths EmissionWidths(double excitation_MeV) const;
    // The same for what becomes of the nucleus: a gamma ray that leaves it hot enough to decay otherwise ends nothing.
    Widths FinalWidths(double excitation_MeV) const;
    double GetTemperature(double excitation_MeV) const { return levels.Temperature(excitation_MeV - rotation_MeV); }

    // Energy bound in the rotation: it heats nothing.
    double GetRotationEnergy() const { return rotation_MeV; }

    int GetOpenCount() const { return openCount; }
    int GetOpenChannel(int i) const { return open[i]; }

private:
    LevelModel levels, saddle, daughter[DecayChannel::ParticleCount];
    double widthFactor[DecayChannel::ParticleCount];
    int open[DecayChannel::ParticleCount];
    int openCount = 0;
    double rotation_MeV = 0;
    double barrierAtL = NoThreshold;
    double decayThreshold = NoThreshold, particleThreshold = NoThreshold, lowestSeparation = NoThreshold;
    double limitingTemperature = 0;
    double gammaFactor = 0;
    bool breakup = false;
};
