#pragma once

#include "evaporation/ablationstart.h"
#include "evaporation/abrasionablation.h"

// Gathers the spectra of one nucleus while a cascade runs. The cascade lets each step of a particle spectrum act at a
// single energy; here the step covers its width, or the curves would look like combs.
class KeptSpectra {
public:
    explicit KeptSpectra(const EnergyBins& bins);

    // Weights times the scale are mb. The rotation is that of the daughter.
    void AddInitial(const std::vector<SampledEnergy>& evenSamples, double scale);
    void AddFeeding(int channel, const std::vector<EmissionStep>& steps, double scale, double rotation_MeV);
    void AddEmission(int channel, const std::vector<EmissionStep>& steps, double scale, double rotation_MeV);

    // Shares what came in among the channels of the nucleus.
    KeptDistributions Finish(const SCelement& nucleus, bool withBreakup) const;

private:
    using Spectrum = std::vector<double>;    // mb by bin

    void Spread(Spectrum& spectrum, double centre_MeV, double width_MeV, double content_mb) const;
    std::optional<distribution2> MakeCurve(const Spectrum& spectrum, const char* name) const;

    const EnergyBins& bins;
    Spectrum initial;
    std::array<Spectrum, DecayChannel::ParticleCount> feeding, daughter, particle;
};
