/*
 * Follows excited nuclei through their successive emissions to find how many nucleons they lose on
 * average and how often they fission. DecayChains first lists, heavy to light, the nuclei that the
 * starting ones can reach; Calculate then fills their tables from the light end, so that each
 * nucleus can add what its daughters do. Get gives results only after Calculate. Of the two
 * functions built on this, one returns means for given nuclei and the other sorts the fission of
 * prefragments into three regions of excitation energy.
 */
#include "evaporation/decaychains.h"

#include "evaporation/ablationstart.h"
#include "platform/user.h"

#include <algorithm>
#include <cmath>

namespace {

// What becomes of excited nuclei on average. Worked out from the light nuclei up, as each needs its daughters.
class DecayChains {
public:
    // The nuclei below lastZ don't count: what becomes one ends there.
    DecayChains(const Beginning& begin, const EvaporationSettings& settings, double angularMomentum = 0, int lastZ = 1)
        : bins(settings.NPevaporation, begin.GetHighestEnergy())
    {
        // Both limits must be final before GetPlace is first used, because maxN sets its row
        // length.
        for (const Beginning::Source& source : begin.sources) {
            maxZ = std::max(maxZ, source.Z);
            maxN = std::max(maxN, source.N);
        }
        // Heavy to light: which nuclei are reached, and with how much energy at most.
        std::vector<double> reach(GetPlace(maxZ, maxN) + 1, -1);
        for (const Beginning::Source& source : begin.sources)
            for (const SampledEnergy& sample : begin.samples[source.sample]) {
                double& energy = reach[GetPlace(source.Z, source.N)];
                energy = std::max(energy, sample.energy_MeV);
            }
        index.assign(reach.size(), -1);
        // A daughter is lighter than its parent, so its highest energy is final by the time the
        // loop gets to it.
        for (int A = maxZ + maxN; A > 0; A--)
            for (int Z = std::max(A - maxN, lastZ); Z <= std::min(A, maxZ); Z++) {
                const double E = reach[GetPlace(Z, A - Z)];
                if (E < 0) continue;
                index[GetPlace(Z, A - Z)] = static_cast<int>(chain.size());
                chain.emplace_back(Celement(Z, A - Z, -1, false), settings, angularMomentum);
                // One entry for each bin from zero up to that of the highest energy reached, so
                // hot nuclei have longer tables than cold ones.
                fates.emplace_back(bins.Find(E) + 1);
                const SCelement& nucleus = chain.back();
                for (int k = 0; k < nucleus.GetOpenCount(); k++) {
                    const int i = nucleus.GetOpenChannel(k);
                    // What tunnels through half of the barrier is too rare to count in a mean.
                    const double rest = E - nucleus.separationEnergy[i] - nucleus.coulombBarrier[i] / 2;
                    double& energy = reach[GetPlace(Z - EmittedParticles[i].Z, A - Z - EmittedParticles[i].N)];
                    // A negative rest may replace the -1, but the nucleus still counts as not
                    // reached.
                    energy = std::max(energy, rest);
                }
            }
    }

    bool Calculate(RunMonitor* monitor = nullptr);    // false when stopped

    const EnergyBins& GetBins() const { return bins; }
    // Valid only for a nucleus in the chain and an energy no higher than the one that reached it;
    // neither is tested here.
    MeanEmission Get(int Z, int N, double energy_MeV) const { return fates[index[GetPlace(Z, N)]][bins.Find(energy_MeV)]; }

private:
    // Row Z, column N: with maxN = 146, Z = 92 and N = 146 give 92 * 147 + 146 = 13670.
    std::size_t GetPlace(int Z, int N) const { return static_cast<std::size_t>(Z) * (maxN + 1) + N; }

    EnergyBins bins;
    int maxZ = 0, maxN = 0;
    std::vector<SCelement> chain;
    std::vector<int> index;                          // place -> chain, -1
    // Runs parallel to chain: fates[c] belongs to chain[c].
    std::vector<std::vector<MeanEmission>> fates;    // by energy bin
};

bool DecayChains::Calculate(RunMonitor* monitor)
{
    ParticleSpectra spectra;
    spectra.tail = 3e-3;    // enough for mean values
    // Backwards through the chain means light to heavy, so the tables of the daughters are
    // complete when a parent reads them.
    for (std::size_t c = chain.size(); c-- > 0;) {
        const SCelement nucleus = chain[c];    // a copy: the tables that it works out go with it
        const int Z = nucleus.GetZ(), N = nucleus.GetN();
        if (monitor && c % 64 == 0) {
            monitor->Report(100.0 * (chain.size() - c) / chain.size(), "A = " + std::to_string(Z + N));
            if (monitor->StopRequested()) return false;
        }
        for (std::size_t bin = 0; bin < fates[c].size(); bin++) {
            const double E = bins.GetCentre(static_cast<int>(bin));
            // A nucleus too cold to decay keeps its zeros: it emits nothing and does not fission.
            if (!nucleus.CanDecay(E)) continue;
            const SCelement::Widths widths = nucleus.FinalWidths(E, &spectra);
            MeanEmission& mean = fates[c][bin];
            // Fission at once; the loop over the daughters adds what fissions later.
            mean.fission = widths.share[DecayChannel::Fission];
            for (int k = 0; k < nucleus.GetOpenCount(); k++) {
                const int i = nucleus.GetOpenChannel(k);
                if (widths.share[i] < 1e-6) continue;
                const EmittedParticle& particle = EmittedParticles[i];
                // The emitted particle counts even if its daughter is not in the chain. The chain
                // then simply ends with this emission.
                mean.nucleons += widths.share[i] * (particle.Z + particle.N);
                mean.neutrons += widths.share[i] * particle.N;
                const int daughter = index[GetPlace(Z - particle.Z, N - particle.N)];
                if (daughter < 0) continue;
                const std::vector<MeanEmission>& later = fates[daughter];
                // Turns the weights of the steps into parts of the channel's share: with a share
                // of 0.4 and a total of 8, a step of weight 2 gets 0.1.
                const double scale = widths.share[i] / spectra.total[i];
                for (const EmissionStep& step : spectra.steps[i]) {
                    const double share = scale * step.weight, rest_MeV = step.heat_MeV + nucleus.GetDaughterRotation(i);
                    // The daughter's table ends at the energy left after half the Coulomb barrier.
                    // A hotter step takes the last entry instead of reading past the end.
                    const MeanEmission& rest = later[std::min<std::size_t>(bins.Find(rest_MeV), later.size() - 1)];
                    mean.nucleons += share * rest.nucleons;
                    mean.neutrons += share * rest.neutrons;
                    mean.fission += share * rest.fission;
                }
            }
        }
    }
    return true;
}

}

std::vector<MeanEmission> GetMeanEmission(const std::vector<ExcitedNucleus>& nuclei, const EvaporationSettings& settings,
                                          double angularMomentum)
{
    Beginning begin;
    for (const ExcitedNucleus& nucleus : nuclei) begin.AddWindow(nucleus);
    DecayChains chains(begin, settings, angularMomentum);
    // Without a monitor it can't be stopped, so the result needs no test.
    chains.Calculate();
    // Has to wait until the chain exists, as the samples are gathered in its bins.
    for (std::vector<SampledEnergy>& sample : begin.samples) sample = Gather(sample, chains.GetBins());
    std::vector<MeanEmission> result(nuclei.size());
    // Relies on AddWindow having added one source for each nucleus, in the same order. The
    // weighted sums are means only if the weights of a source add up to one.
    for (std::size_t i = 0; i < nuclei.size(); i++)
        for (const SampledEnergy& sample : begin.samples[begin.sources[i].sample]) {
            const MeanEmission mean = chains.Get(nuclei[i].Z, nuclei[i].N, sample.energy_MeV);
            result[i].nucleons += sample.weight * mean.nucleons;
            result[i].neutrons += sample.weight * mean.neutrons;
            result[i].fission += sample.weight * mean.fission;
        }
    return result;
}

bool CalcPrefragmentFission(const Celement& projectile, int lastZ, const EvaporationSettings& settings,
                            std::array<FissionRegion, 3>& regions, RunMonitor* monitor)
{
    Beginning begin;
    begin.AddAllPrefragments(projectile, lastZ, settings.geomAACorrection != 0);
    // Nothing to calculate: the regions stay as the caller passed them.
    if (begin.sources.empty()) return true;
    DecayChains chains(begin, settings, 0, lastZ);
    if (!chains.Calculate(monitor)) return false;

    // Made from the same number and highest energy as the bins inside the chain, so both divide
    // the energies alike.
    const EnergyBins bins(settings.NPevaporation, begin.GetHighestEnergy());
    // Sums weighted with the fission cross section, so that dividing by content gives means. Z and
    // N are those of the prefragment before it emits anything.
    struct Sums {
        double content = 0, energy = 0, energy2 = 0, Z = 0, N = 0;
        std::vector<double> spectrum;
    } sums[3];
    for (Sums& region : sums) region.spectrum.assign(bins.GetCount(), 0);
    for (const Beginning::Source& source : begin.sources)
        for (const SampledEnergy& sample : begin.samples[source.sample]) {
            const double E = sample.energy_MeV;
            const double fission = source.crossSection_mb * sample.weight * chains.Get(source.Z, source.N, E).fission;
            // An energy equal to either boundary belongs to the middle region: with boundaries at
            // 40 and 150 MeV, both 40 and 150 go there.
            Sums& region = sums[E < Options().BoundaryLow ? 0 : E <= Options().BoundaryHigh ? 1 : 2];
            region.content += fission;
            region.energy += fission * E;
            region.energy2 += fission * E * E;
            region.Z += fission * source.Z;
            region.N += fission * source.N;
            region.spectrum[bins.Find(E)] += fission;
        }

    for (int i = 0; i < 3; i++) {
        const Sums& sum = sums[i];
        FissionRegion& region = regions[i];
        region.crossSection_mb = sum.content;
        region.function = distribution2(0, 1, bins.GetCount() - 1, "Excit", "MeV");
        // Dividing by the bin width makes the curve a density even if the widths differ: 6 mb in a
        // bin of 3 MeV become 2 mb/MeV.
        for (int bin = 0; bin < bins.GetCount(); bin++)
            region.function.SetPoint(bin, bins.GetCentre(bin), sum.spectrum[bin] / bins.GetWidth(bin));
        region.function.UpdateLimits();
        // Without fission there is nothing to divide by. The curve is zero then, and the mean
        // values keep what they held before the call.
        if (sum.content <= 0) continue;
        region.meanExcitation_MeV = sum.energy / sum.content;
        // Equal parts at 40 and 60 MeV have a mean of 50 and a mean square of 2600, hence a width
        // of 10. Rounding can push the difference just below zero, where the root would fail.
        region.width_MeV = std::sqrt(std::max(sum.energy2 / sum.content - region.meanExcitation_MeV * region.meanExcitation_MeV, 0.0));
        region.meanZ = sum.Z / sum.content;
        region.meanN = sum.N / sum.content;
    }
    return true;
}
