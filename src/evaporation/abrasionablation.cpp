#include "evaporation/abrasionablation.h"

#include "evaporation/ablationstart.h"
#include "evaporation/keptspectra.h"
#include "nucdata/decay/halflife.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "nucdata/targetmaterial.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/user.h"

#include <algorithm>
#include <cmath>
#include <span>

// One pass over the chart of nuclides, from heavy to light.
class Cascade {
public:
    Cascade(ManagementAbrationAblation& run, const AblationTask& task, const EvaporationSettings& settings)
        : run(run), task(task), settings(settings)
    {
        slotCount = 1;    // what the collision made
        for (int i = 0; i < DecayChannel::ParticleCount; i++)
            if (settings.channel[i]) slot[i] = slotCount++;
    }

    bool Populate();
    bool Go(RunMonitor* monitor);

private:
    // Excitation energies of one nucleus that come from one group of angular momenta.
    struct Population {
        std::vector<double> content;     // mb, by way of feeding and bin
        std::vector<double> energy;      // sum of content x energy: each bin decays at its own mean energy
        std::vector<double> nucleons, neutrons;    // sum of content x number emitted so far
        double total = 0, spin = 0;      // mb, and the sum of content x angular momentum: all turn with the mean
    };
    // Over all that a nucleus receives, for its mean values.
    struct Sums {
        double energy = 0, unbroken = 0, unbrokenHeat = 0, fissionEnergy = 0, nucleons = 0, neutrons = 0;
    };

    std::unique_ptr<Population>& GetPlace(int Z, int N, std::size_t group)
    {
        return places[(static_cast<std::size_t>(Z) * (maxN + 1) + N) * spins.size() + group];
    }
    Population& GetPopulation(int Z, int N, std::size_t group);
    bool IsKept(int Z, int N) const { return task.kept && task.kept->GetZ() == Z && task.kept->GetN() == N; }
    void DecayNucleus(int Z, int N);
    void DecayGroup(const SCelement& nucleus, const Population& population, std::size_t group, AbraAbla& result,
                    Sums& sums);
    void Emit(const SCelement& nucleus, int channel, double part_mb, double nucleons, double neutrons,
              std::size_t group);
    void PassOnIfShortLived(AbraAbla& result);

    ManagementAbrationAblation& run;
    const AblationTask& task;
    const EvaporationSettings& settings;
    ParticleSpectra spectra;
    std::vector<double> spins;    // with which the groups begin
    int slot[DecayChannel::ParticleCount] = {};
    int slotCount;
    int maxZ = 0, maxN = 0;
    std::optional<EnergyBins> bins;
    std::vector<std::unique_ptr<Population>> places;
    std::vector<std::unique_ptr<Population>> unused;
    std::optional<KeptSpectra> keptSpectra;
    // What short-lived residues leave behind: mb by Z and N, and by channel.
    std::map<std::pair<int, int>, std::array<double, DecayChannel::ParticleCount>> coldDaughters;
};

// False when there is nothing to begin with.
bool Cascade::Populate()
{
    Beginning begin;
    const auto add = [&](const ExcitedNucleus& nucleus) {
        if (nucleus.Z < std::max(task.lastZ, 0) || nucleus.N < 0 || nucleus.crossSection_mb <= 0) return;
        begin.AddWindow(nucleus);
    };
    const int Z = task.initial.GetZ(), N = task.initial.GetN();
    const bool scaled = settings.geomAACorrection != 0;
    if (task.mode == AblationMode::Fragmentation) {
        begin.AddAllPrefragments(task.initial, task.lastZ, scaled);
    } else if (task.mode == AblationMode::InitialSet) {
        if (!task.initialSet.empty()) {
            for (const ExcitedNucleus& nucleus : task.initialSet) add(nucleus);
        } else {
            const std::string file = task.initialSetFile.empty() ? Paths().evaporationInitialFile : task.initialSetFile;
            for (const ExcitedNucleus& nucleus : ReadInitialSet(file, run.problem)) add(nucleus);
        }
    } else if (!task.spinGroups.empty()) {
        for (const SpinGroup& group : task.spinGroups) {
            const int number = static_cast<int>(spins.size());
            begin.sources.push_back({group.Z, group.N, 1, number, number});
            begin.samples.push_back(group.energies);
            spins.push_back(group.angularMomentum);
        }
    } else {
        double crossSection = task.crossSection_mb;
        if (crossSection == AbrasionCrossSection) {
            Beginning prefragment;
            prefragment.AddAllPrefragments(Projectile(), task.lastZ, scaled, Z, N);
            crossSection = 0;
            for (const Beginning::Source& source : prefragment.sources) crossSection += source.crossSection_mb;
        }
        add({Z, N, crossSection, task.lower_MeV, task.upper_MeV, task.shape});
    }
    // Results have no place for nuclei beyond the chart.
    std::erase_if(begin.sources, [](const Beginning::Source& s) { return s.Z > MaxZ || s.N > MaxN; });
    if (begin.sources.empty()) return false;

    const bool fast = task.mode == AblationMode::Fragmentation && Options().AA_fast;
    // Compound nuclei have the same bins at all the usual energies, or their excitation functions would be ragged.
    const double leastRange_MeV = spins.empty() ? 0 : 100;
    bins.emplace(fast ? 8 : settings.NPevaporation, std::max(begin.GetHighestEnergy(), leastRange_MeV));
    if (spins.empty()) spins = {task.angularMomentum};

    if (task.kept) keptSpectra.emplace(*bins);
    for (const Beginning::Source& source : begin.sources)
        if (IsKept(source.Z, source.N)) keptSpectra->AddInitial(begin.samples[source.sample], source.crossSection_mb);
    for (std::vector<SampledEnergy>& sample : begin.samples) sample = Gather(sample, *bins);

    for (const Beginning::Source& source : begin.sources) {
        maxZ = std::max(maxZ, source.Z);
        maxN = std::max(maxN, source.N);
    }
    places.resize(static_cast<std::size_t>(maxZ + 1) * (maxN + 1) * spins.size());
    run.results.reserve(places.size() / spins.size());    // they are large: none shall be moved
    for (const Beginning::Source& source : begin.sources) {
        Population& population = GetPopulation(source.Z, source.N, source.group);
        for (const SampledEnergy& point : begin.samples[source.sample]) {
            const int bin = bins->Find(point.energy_MeV);
            const double content = source.crossSection_mb * point.weight;
            population.content[bin] += content;
            population.energy[bin] += content * point.energy_MeV;
            population.total += content;
            population.spin += content * spins[source.group];
            run.totalInitial += content;
        }
    }
    return true;
}

Cascade::Population& Cascade::GetPopulation(int Z, int N, std::size_t group)
{
    std::unique_ptr<Population>& place = GetPlace(Z, N, group);
    if (place) return *place;
    if (unused.empty()) {
        place = std::make_unique<Population>();
    } else {
        place = std::move(unused.back());
        unused.pop_back();
    }
    place->content.assign(static_cast<std::size_t>(slotCount) * bins->GetCount(), 0);
    place->energy.assign(bins->GetCount(), 0);
    place->nucleons.assign(bins->GetCount(), 0);
    place->neutrons.assign(bins->GetCount(), 0);
    place->total = place->spin = 0;
    return *place;
}

// The particle takes a part of the energy and of the angular momentum along, the daughter keeps the rest.
void Cascade::Emit(const SCelement& nucleus, int channel, double part_mb, double nucleons, double neutrons,
                   std::size_t group)
{
    const EmittedParticle& particle = EmittedParticles[channel];
    const double scale = part_mb / spectra.total[channel], rotation = nucleus.GetDaughterRotation(channel);
    const int Z = nucleus.GetZ() - particle.Z, N = nucleus.GetN() - particle.N;
    if (IsKept(nucleus.GetZ(), nucleus.GetN()))
        keptSpectra->AddEmission(channel, spectra.steps[channel], scale, rotation);
    if (Z < task.lastZ || N < task.lastN || part_mb < NegligibleContent_mb) return;
    if (IsKept(Z, N)) keptSpectra->AddFeeding(channel, spectra.steps[channel], scale, rotation);

    Population& daughter = GetPopulation(Z, N, group);
    daughter.total += part_mb;
    daughter.spin += part_mb * nucleus.GetDaughterSpin(channel);
    nucleons += particle.Z + particle.N;
    neutrons += particle.N;
    double* content = &daughter.content[static_cast<std::size_t>(slot[channel]) * bins->GetCount()];
    for (const EmissionStep& step : spectra.steps[channel]) {
        const double part = scale * step.weight, rest = step.heat_MeV + rotation;
        const int target = bins->Find(rest);
        content[target] += part;
        daughter.energy[target] += part * rest;
        daughter.nucleons[target] += part * nucleons;
        daughter.neutrons[target] += part * neutrons;
    }
}

void Cascade::DecayGroup(const SCelement& nucleus, const Population& population, std::size_t group, AbraAbla& result,
                         Sums& sums)
{
    const int count = bins->GetCount();
    for (int bin = count - 1; bin >= 0; bin--) {
        double content = 0;
        for (int s = 0; s < slotCount; s++) content += population.content[s * count + bin];
        if (content <= 0) continue;
        const double E = population.energy[bin] / content;
        const bool decays = nucleus.CanDecay(E) || E > nucleus.GetRotationEnergy();
        if (content < NegligibleContent_mb && nucleus.CanDecay(E)) continue;
        result.incoming += content;
        sums.energy += population.energy[bin];

        double staying = 1;    // share that ends here
        double broken = 0;
        if (decays) {
            // Beyond its maximum a channel of fusion lives on the fastest particles, as long as they leave a cold
            // daughter.
            spectra.tail = UsualSpectrumTail;
            if (!task.spinGroups.empty() && E - nucleus.GetRotationEnergy() < 60)
                spectra.tail = std::clamp(NegligibleContent_mb / content, 1e-12, UsualSpectrumTail);
            const SCelement::Widths widths = nucleus.FinalWidths(E, &spectra);
            broken = widths.share[DecayChannel::Breakup];
            double leaving = 0;
            for (int k = 0; k < nucleus.GetOpenCount(); k++) {
                const int i = nucleus.GetOpenChannel(k);
                const double part = content * widths.share[i];
                if (part <= 0) continue;
                leaving += widths.share[i];
                result.decay[i] += part;
                Emit(nucleus, i, part, population.nucleons[bin] / content, population.neutrons[bin] / content, group);
            }

            const double fission = content * widths.share[DecayChannel::Fission];
            if (fission > 0) {
                leaving += widths.share[DecayChannel::Fission];
                result.decay[DecayChannel::Fission] += fission;
                sums.fissionEnergy += fission * E;
            }
            if (broken > 0) {
                leaving += broken;
                result.decay[DecayChannel::Breakup] += content * broken;
            }
            // what is left cools down by gamma rays
            result.decay[DecayChannel::Gamma] += content * widths.share[DecayChannel::Gamma];
            staying = std::max(1 - leaving, 0.0);
            if (staying < 1e-12) staying = 0;
        }
        sums.unbroken += content * (1 - broken);
        sums.unbrokenHeat += content * (1 - broken) * (E - nucleus.GetRotationEnergy());
        result.residue += content * staying;
        sums.nucleons += population.nucleons[bin] * staying;
        sums.neutrons += population.neutrons[bin] * staying;

        for (int i = 0; i < DecayChannel::ParticleCount; i++) {
            if (slot[i] == 0) continue;
            const double part = population.content[slot[i] * count + bin];
            result.feeding[i] += part;
            result.residueFrom[i] += part * staying;
        }
        const double made = population.content[bin];
        result.initial += made;
        result.residueFrom[DecayChannel::Initial] += made * staying;
    }
}

void Cascade::DecayNucleus(int Z, int N)
{
    const auto groups = std::span(&GetPlace(Z, N, 0), spins.size());
    const auto isFilled = [](const auto& population) { return population && population->total > 0; };
    const auto cold = coldDaughters.find({Z, N});
    if (std::ranges::none_of(groups, isFilled) && cold == coldDaughters.end()) return;

    SCelement nucleus(Celement(Z, N, -1, false), settings);
    run.index[static_cast<std::size_t>(Z) * (MaxN + 1) + N] = static_cast<int>(run.results.size());
    AbraAbla& result = run.results.emplace_back(nucleus);

    Sums sums;
    for (std::size_t group = 0; group < groups.size(); group++) {
        if (!groups[group]) continue;
        const Population& population = *groups[group];
        if (population.total > 0) {
            nucleus.SetAngularMomentum(population.spin / population.total);
            DecayGroup(nucleus, population, group, result, sums);
        }
        unused.push_back(std::move(groups[group]));
    }

    result.feeding[DecayChannel::Initial] = result.initial;
    if (result.incoming > 0) result.meanExcitation = sums.energy / result.incoming;
    if (sums.unbroken > 0) result.temperature = result.GetTemperature(sums.unbrokenHeat / sums.unbroken);
    if (const double fission = result.decay[DecayChannel::Fission]; fission > 0)
        result.fissionExcitation = sums.fissionEnergy / fission;
    if (result.residue > 0) {
        result.emittedNucleons = sums.nucleons / result.residue;
        result.emittedNeutrons = sums.neutrons / result.residue;
    }
    if (IsKept(Z, N)) run.kept = keptSpectra->Finish(nucleus, settings.channel[DecayChannel::Breakup]);

    for (int i = 0; cold != coldDaughters.end() && i < DecayChannel::ParticleCount; i++)
        for (double* sum : {&result.incoming, &result.feeding[i], &result.residue, &result.residueFrom[i]})
            *sum += cold->second[i];
    if (settings.avoidUnboundCS) PassOnIfShortLived(result);

    for (int i = 0; i < DecayChannel::Gamma; i++) result.outgoing += result.decay[i];
    run.totalResidue += result.residue;
    for (int i = 0; i < DecayChannel::Count; i++) run.channelTotal[i] += result.decay[i];
}

// By what a cold nucleus falls apart within 1 ns; -1 when it doesn't.
static int FindPromptDecay(const SCelement& nucleus)
{
    const int Z = nucleus.GetZ(), N = nucleus.GetN();
    if (N == 0 && Z > 1) return DecayChannel::Proton;
    const auto isShortLived = [&] {
        const double halfLife_s = GetHalfLife(nucleus, 2);
        return !HasValue(halfLife_s) || halfLife_s < 1e-9;
    };
    const double* const weakest = std::ranges::min_element(nucleus.bindingByMass);
    if (*weakest < 0 && isShortLived()) return static_cast<int>(weakest - nucleus.bindingByMass);

    // 6Be and 26O hold each single nucleon, but not a pair: that counts also while the hot nuclei emit no pairs.
    const int code = GetIsotopeCode(nucleus);
    if (code != IsotopeCode::None && code != IsotopeCode::Unbound) return -1;
    const double before = Masses().Lookup(Z + N, Z);
    for (const int channel : {DecayChannel::TwoNeutrons, DecayChannel::TwoProtons}) {
        const EmittedParticle& pair = EmittedParticles[channel];
        const double after = Z > pair.Z && N >= pair.N ? Masses().Lookup(Z + N - 2, Z - pair.Z) : NoValue;
        if (HasValue(before) && HasValue(after) && after + pair.massExcess_MeV < before && isShortLived())
            return channel;
    }
    return -1;
}

// Such residues never reach a detector: they become their daughters, whether the run follows those or not.
void Cascade::PassOnIfShortLived(AbraAbla& result)
{
    const int channel = result.residue > 0 ? FindPromptDecay(result) : -1;
    if (channel < 0) return;
    const Celement daughter = result.GetDaughter(channel);
    if (daughter.GetN() >= task.lastN) coldDaughters[{daughter.GetZ(), daughter.GetN()}][channel] += result.residue;
    result.decay[channel] += result.residue;
    result.residue = 0;
    result.residueFrom.fill(0);
}

// False when stopped.
bool Cascade::Go(RunMonitor* monitor)
{
    const int highestA = maxZ + maxN;
    for (int A = highestA; A > 0; A--) {
        if (monitor) {
            monitor->Report(100.0 * (highestA - A) / highestA, "A = " + std::to_string(A));
            if (monitor->StopRequested()) return false;
        }
        for (int Z = std::min(maxZ, A); Z >= std::max({task.lastZ, A - maxN, 0}); Z--) DecayNucleus(Z, A - Z);
    }
    return true;
}

ManagementAbrationAblation::ManagementAbrationAblation(const AblationTask& task, RunMonitor* monitor,
                                                       const EvaporationSettings& settings)
    : index(static_cast<std::size_t>(MaxZ + 1) * (MaxN + 1), -1), initialNucleus(task.initial)
{
    Cascade cascade(*this, task, settings);
    if (cascade.Populate() && !cascade.Go(monitor)) {
        *this = ManagementAbrationAblation();
        stopped = true;
        return;
    }
    WriteFiles(task, settings.fullCsFile != 0);
}

double ManagementAbrationAblation::GetCrossSection(int A, int Z) const
{
    const AbraAbla* result = FindResult(Z, A - Z);
    return result ? result->residue : 0;
}

const AbraAbla* ManagementAbrationAblation::FindResult(int Z, int N) const
{
    if (Z < 0 || Z > MaxZ || N < 0 || N > MaxN || index.empty()) return nullptr;
    const int place = index[static_cast<std::size_t>(Z) * (MaxN + 1) + N];
    return place < 0 ? nullptr : &results[place];
}

double ManagementAbrationAblation::GetFirstChanceFission() const
{
    const AbraAbla* result = FindResult(initialNucleus.GetZ(), initialNucleus.GetN());
    return result ? result->decay[DecayChannel::Fission] : 0;
}

// Tables that the program's cross-section lists read again: comments begin with "!".
void ManagementAbrationAblation::WriteFiles(const AblationTask& task, bool detailed)
{
    const auto write = [&](const std::string& path, const std::string& text) {
        if (!path.empty() && !WriteWholeFile(path, text)) problem += "Can't write " + path + "\n";
    };
    if (!task.crossSectionFile.empty()) {
        std::string text = detailed ? "! Z   N  residue,mb     error   initial     incoming    outgoing    <Ex>     T\n"
                                    : "! Z   N  residue,mb\n";
        for (const AbraAbla& result : results) {
            if (result.residue <= 0) continue;
            AppendFormat(text, "%3d %3d  %9.3e", result.GetZ(), result.GetN(), result.residue);
            if (detailed)
                AppendFormat(text, "  0       %9.3e   %9.3e   %9.3e   %6.2f   %5.2f", result.initial, result.incoming,
                             result.outgoing, result.meanExcitation, result.temperature);
            text += "\n";
        }
        write(task.crossSectionFile, text);
    }
    if (!task.parentDaughterFile.empty()) {
        std::string text = "! Z   N  parent   CS,mb       daughter CS,mb\n";
        for (const AbraAbla& result : results) {
            const int parent = result.GetMainParentChannel(), daughter = result.GetMainDaughterChannel();
            AppendFormat(text, "%3d %3d  %-8s %9.3e   %-8s %9.3e\n", result.GetZ(), result.GetN(),
                         result.GetMainParentName().c_str(), parent < 0 ? 0 : result.feeding[parent],
                         result.GetMainDaughterName().c_str(), daughter < 0 ? 0 : result.decay[daughter]);
        }
        write(task.parentDaughterFile, text);
    }
    if (!task.fissionFile.empty()) {
        std::string text = "! Z   N  |fission,mb |<Ex>,MeV\n";
        for (const AbraAbla& result : results)
            if (result.decay[DecayChannel::Fission] > 0)
                AppendFormat(text, "%3d %3d  |%8.3e |%7.2f\n", result.GetZ(), result.GetN(),
                             result.decay[DecayChannel::Fission], result.fissionExcitation);
        AppendFormat(text, "  sum  |%8.3e\n", GetTotalFission());
        write(task.fissionFile, text);
    }
}

int AbraAbla::GetMainParentChannel() const
{
    const auto largest = std::max_element(feeding.begin(), feeding.begin() + DecayChannel::ParticleCount);
    return *largest > 0 ? static_cast<int>(largest - feeding.begin()) : -1;
}

int AbraAbla::GetMainDaughterChannel() const
{
    const auto largest = std::max_element(decay.begin(), decay.begin() + DecayChannel::Gamma);
    return *largest > 0 ? static_cast<int>(largest - decay.begin()) : -1;
}

Celement AbraAbla::GetParent(int channel) const
{
    if (channel < 0 || channel >= DecayChannel::ParticleCount) return *this;
    return Celement(GetZ() + EmittedParticles[channel].Z, GetN() + EmittedParticles[channel].N, -1, false);
}

Celement AbraAbla::GetDaughter(int channel) const
{
    if (channel < 0 || channel >= DecayChannel::ParticleCount) return *this;
    return Celement(GetZ() - EmittedParticles[channel].Z, GetN() - EmittedParticles[channel].N, -1, false);
}

std::string AbraAbla::GetMainParentName() const
{
    const int channel = GetMainParentChannel();
    return channel < 0 ? "" : GetParent(channel).GetName();
}

std::string AbraAbla::GetMainDaughterName() const
{
    const int channel = GetMainDaughterChannel();
    if (channel < 0) return "";
    return channel < DecayChannel::ParticleCount ? GetDaughter(channel).GetName() : DecayChannelNames[channel];
}

static ModelInputs GetRunInputs()
{
    return ModelInputs().AddBeam().AddTarget(TargetMaterial()).AddDecay().Add(Options().AA_fast);
}

void AASettingsSnapshot::Store()
{
    all = GetRunInputs();
    decay = ModelInputs().AddDecay();
}

bool AASettingsSnapshot::HasSameModels() const { return decay == ModelInputs().AddDecay(); }
bool AASettingsSnapshot::IsUnchanged() const { return all == GetRunInputs(); }

CachedAblation& FragmentationRun()
{
    static CachedAblation cache{&GetRunInputs};
    return cache;
}

// The energies of the compound nuclei follow the thickness and the stopping powers, their number the fusion model.
CachedAblation& FusionEvaporationRun()
{
    static CachedAblation cache{[] { return GetRunInputs().AddSlowingDown().AddFusion(); }};
    return cache;
}

void ClearAblationRuns()
{
    FragmentationRun().run.reset();
    FusionEvaporationRun().run.reset();
}

std::string FormatEvaporationSwitches()
{
    std::string text;
    for (int i = 0; i < DecayChannel::Count; i++) {
        text += Settings().evaporation.channel[i] ? '1' : '0';
        if (i % 4 == 3) text += ' ';
    }
    return text;
}
