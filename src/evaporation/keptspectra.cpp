#include "evaporation/keptspectra.h"

#include <cmath>

KeptSpectra::KeptSpectra(const EnergyBins& bins) : bins(bins), initial(bins.GetCount())
{
    for (auto* spectra : {&feeding, &daughter, &particle}) spectra->fill(initial);
}

void KeptSpectra::Spread(Spectrum& spectrum, double centre_MeV, double width_MeV, double content_mb) const
{
    const double low = std::max(centre_MeV - width_MeV / 2, 0.), high = std::max(centre_MeV + width_MeV / 2, low);
    const int last = bins.Find(high);
    double rest_mb = content_mb;
    for (int bin = bins.Find(low); bin < last; bin++) {
        const double part_mb = content_mb * (bins.GetLow(bin + 1) - std::max(bins.GetLow(bin), low)) / (high - low);
        spectrum[bin] += part_mb;
        rest_mb -= part_mb;
    }
    spectrum[last] += std::max(rest_mb, 0.);
}

void KeptSpectra::AddInitial(const std::vector<SampledEnergy>& samples, double scale)
{
    const double step_MeV = samples.size() > 1 ? std::abs(samples[1].energy_MeV - samples[0].energy_MeV) : 0;
    for (const SampledEnergy& sample : samples) Spread(initial, sample.energy_MeV, step_MeV, scale * sample.weight);
}

void KeptSpectra::AddFeeding(int channel, const std::vector<EmissionStep>& steps, double scale, double rotation_MeV)
{
    for (const EmissionStep& step : steps)
        Spread(feeding[channel], step.heat_MeV + rotation_MeV, step.width_MeV, scale * step.weight);
}

void KeptSpectra::AddEmission(int channel, const std::vector<EmissionStep>& steps, double scale, double rotation_MeV)
{
    for (const EmissionStep& step : steps) {
        Spread(daughter[channel], step.heat_MeV + rotation_MeV, step.width_MeV, scale * step.weight);
        Spread(particle[channel], step.particle_MeV, step.width_MeV, scale * step.weight);
    }
}

// It ends where the last bin with content does.
std::optional<distribution2> KeptSpectra::MakeCurve(const Spectrum& spectrum, const char* name) const
{
    int last = bins.GetCount() - 1;
    while (last >= 0 && spectrum[last] <= 0) last--;
    if (last < 0) return std::nullopt;
    last = std::min(std::max(last + 1, 2), bins.GetCount() - 1);
    distribution2 curve(0, 1, last, name, "MeV");
    for (int bin = 0; bin <= last; bin++) curve.SetPoint(bin, bins.GetCentre(bin), spectrum[bin] / bins.GetWidth(bin));
    curve.UpdateLimits();
    return curve;
}

KeptDistributions KeptSpectra::Finish(const SCelement& nucleus, bool withBreakup) const
{
    Spectrum all = initial, unbroken(all.size()), remainder(all.size());
    std::array<Spectrum, DecayChannel::Gamma> decay;
    decay.fill(remainder);
    for (int bin = 0; bin < bins.GetCount(); bin++) {
        for (const Spectrum& fed : feeding) all[bin] += fed[bin];
        if (all[bin] <= 0) continue;
        const SCelement::Widths widths = nucleus.FinalWidths(bins.GetCentre(bin));
        double staying = 1;
        for (int i = 0; i < DecayChannel::Gamma; i++) {
            decay[i][bin] = all[bin] * widths.share[i];
            staying -= widths.share[i];
        }
        unbroken[bin] = all[bin] - decay[DecayChannel::Breakup][bin];
        if (staying > 1e-12) remainder[bin] = all[bin] * staying;
    }

    KeptDistributions kept;
    kept.nucleus = nucleus;
    for (int i = 0; i < DecayChannel::Gamma; i++) kept.channel[i] = MakeCurve(decay[i], DecayChannelNames[i]);
    for (int i = 0; i < DecayChannel::ParticleCount; i++) {
        kept.parent[i] = MakeCurve(feeding[i], DecayChannelNames[i]);
        kept.daughter[i] = MakeCurve(daughter[i], DecayChannelNames[i]);
        kept.particle[i] = MakeCurve(particle[i], DecayChannelNames[i]);
    }
    kept.initial = MakeCurve(initial, "initial");
    kept.remainder = MakeCurve(remainder, "remain");
    kept.sum = MakeCurve(unbroken, "sum");
    if (withBreakup) kept.sumWithBreakup = MakeCurve(all, "sum with breakup");
    kept.decayThreshold_MeV = nucleus.GetMinimumSeparationEnergy() + 0.0001;
    kept.fissionBarrier_MeV = nucleus.fissionBarrier;
    return kept;
}
