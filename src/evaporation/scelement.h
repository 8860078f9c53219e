#pragma once

#include "evaporation/particleemission.h"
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

// The particles that a nucleus emits at one energy. The weights of a channel add up to its total.
struct ParticleSpectra {
    std::vector<EmissionStep> steps[DecayChannel::ParticleCount];
    double total[DecayChannel::ParticleCount];
    double tail = UsualSpectrumTail;    // given
};

// An excited nucleus: its thresholds and how it decays at an energy. Only channels switched on in the settings count.
class SCelement : public Celement {
public:
    static constexpr double NoThreshold = 1e20;

    explicit SCelement(const Celement& nucleus, const EvaporationSettings& settings = Settings().evaporation,
                       double angularMomentum = 0);

    void SetAngularMomentum(double angularMomentum);         // hbar

    double separationEnergy[DecayChannel::ParticleCount];    // MeV, NoThreshold for a closed channel
    double bindingByMass[DecayChannel::ParticleCount];       // the same, below 0 also while unbound nuclei don't count
    double coulombBarrier[DecayChannel::ParticleCount];
    double fissionBarrier;                                   // at L = 0; NoThreshold with fission switched off

    // Lowest energy (MeV) at which something leaves without tunnelling: separation energy + barrier, fission barrier.
    double GetEnergyThreshold(bool withFission) const { return withFission ? decayThreshold : particleThreshold; }
    double GetMinimumSeparationEnergy() const { return lowestSeparation; }

    struct Widths {
        double width[DecayChannel::Count];    // MeV; of break-up, which has none, 0
        double share[DecayChannel::Count];    // of all; break-up is taken out before the others compete
        double parentTemperature;
    };
    // Where the shares add up to less than 1, the rest cools down by gamma rays although their channel is switched off.
    Widths EmissionWidths(double excitation_MeV, ParticleSpectra* spectra = nullptr) const;
    // The same for what becomes of the nucleus: a gamma ray that leaves it hot enough to decay otherwise ends nothing.
    Widths FinalWidths(double excitation_MeV, ParticleSpectra* spectra = nullptr) const;
    bool CanDecay(double excitation_MeV) const { return excitation_MeV > decayOnset; }
    double GetTemperature(double excitation_MeV) const { return levels.Temperature(excitation_MeV - rotation_MeV); }

    // Energy bound in the rotation: it heats nothing.
    double GetRotationEnergy() const { return rotation_MeV; }

    // What the daughter of a particle channel keeps of it.
    double GetDaughterSpin(int channel) const { return spin * spinKept[channel]; }
    double GetDaughterRotation(int channel) const { return daughterRotation_MeV[channel]; }

    int GetOpenCount() const { return openCount; }
    int GetOpenChannel(int i) const { return open[i]; }

private:
    LevelModel levels, saddle;
    ParticleEmission emission[DecayChannel::ParticleCount];
    double widthFactor[DecayChannel::ParticleCount];
    double spinKept[DecayChannel::ParticleCount];
    double emissionRotation_MeV[DecayChannel::ParticleCount];    // of daughter and particle together, as they part
    double daughterRotation_MeV[DecayChannel::ParticleCount];
    int open[DecayChannel::ParticleCount];
    int openCount = 0;
    double spin = 0, rotation_MeV = 0;
    double barrierAtL = NoThreshold;
    double decayThreshold = NoThreshold, particleThreshold = NoThreshold, lowestSeparation = NoThreshold;
    double decayOnset = NoThreshold;    // with tunnelling and rotation
    double limitingTemperature = 0;
    double gammaFactor = 0;
    double saddleBands = 1;    // gain of states at a cold saddle
    bool tunnelling, meanEnergyOnly, gamma, breakup;
};
