#include "reactions/secondaryreactions.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "nucdata/collision/losscrosssection.h"
#include "nucdata/compound.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/targetmaterial.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/user.h"
#include "reactions/epax.h"
#include "reactions/modelcrosssections.h"
#include "reactions/secondaryinputs.h"

namespace {

// Which parents take part on the way from the beam to a fragment.
class ParentFilter {
public:
    ParentFilter(const Celement& beam, SecondaryProcedure procedure)
        : beam(beam), forAll(procedure == SecondaryProcedure::AllCoefficients)
    {
        const SecReactionSettings& all = Settings().secReactions;
        record = Options().mechanism == Mechanism::Fragmentation ? &all.fragmentation : &all.fission;
        const int uses[] = {record->FilterUse0, record->FilterUse1, record->FilterUse2};
        use = uses[static_cast<int>(procedure)];
    }

    // For one fragment its parents are chosen once; for all of them each pair counts for itself.
    bool TakesPart(const Celement& nucleus, const Celement& fragment) const { return forAll || Passes(nucleus, fragment); }
    bool Feeds(const Celement& parent, const Celement& daughter) const { return !forAll || Passes(parent, daughter); }

private:
    bool Passes(const Celement& parent, const Celement& fragment) const
    {
        if (use == 0) return true;
        return ((use & 1) && InCorner(parent, fragment)) || ((use & 2) && NearDiagonal(parent, fragment));
    }

    bool InCorner(const Celement& p, const Celement& f) const
    {
        return (p.GetN() >= beam.GetN() - record->NdeltaTop && p.GetZ() >= beam.GetZ() - record->ZdeltaTop) ||
               (p.GetN() <= f.GetN() + record->NdeltaBot && p.GetZ() <= f.GetZ() + record->ZdeltaBot);
    }

    // Isotopes on each side of the line from the beam to the fragment.
    bool NearDiagonal(const Celement& p, const Celement& f) const
    {
        const int dz = beam.GetZ() - f.GetZ(), dn = beam.GetN() - f.GetN();
        if (dz == 0) return std::abs(p.GetZ() - f.GetZ()) <= record->ellipse;
        const double onLine = f.GetN() + static_cast<double>(dn) * (p.GetZ() - f.GetZ()) / dz;
        return std::abs(p.GetN() - onLine) <= record->ellipse;
    }

    const Celement& beam;
    bool forAll;
    const SecReactionFilter* record;
    int use;
};

// Yield behind a part x of the target without secondary reactions, per unit of the production coefficient.
double DirectYield(double beamLoss, double loss, double x)
{
    const double difference = (loss - beamLoss) * x;
    if (std::abs(difference) < 1e-9) return x * std::exp(-beamLoss * x);
    return x * std::exp(-beamLoss * x) * -std::expm1(-difference) / difference;
}

// The nuclei between the highest one and the fragment that take part: the beam first, then by falling mass.
std::vector<Celement> CollectNuclei(const Celement& beam, const Celement& highest, const Celement& fragment,
                                    const ParentFilter& filter)
{
    std::vector<Celement> nuclei;
    for (int z = std::max(fragment.GetZ(), 1); z <= highest.GetZ(); ++z)
        for (int n = fragment.GetN(); n <= highest.GetN(); ++n) {
            const Celement nucleus(z, n);
            if (nucleus.IsSameNucleus(beam)) continue;
            const bool takesPart = GetIsotopeCode(nucleus) > 0 && filter.TakesPart(nucleus, fragment);
            if (takesPart || nucleus.IsSameNucleus(fragment)) nuclei.push_back(nucleus);
        }
    std::sort(nuclei.begin(), nuclei.end(), [](const Celement& a, const Celement& b) {
        return a.GetA() != b.GetA() ? a.GetA() > b.GetA() : a.GetZ() > b.GetZ();
    });
    if (nuclei.size() >= Base_SR::MaxEntries) nuclei.resize(Base_SR::MaxEntries - 1);
    nuclei.insert(nuclei.begin(), beam);
    return nuclei;
}

// Production of each nucleus of such a list by the heavier ones before it, per beam particle in the whole target. The beam's
// own column stays empty: it has its own mechanism.
class ProductionMatrix {
public:
    explicit ProductionMatrix(std::size_t count) : values(count * (count - 1) / 2, 0) {}
    const float* Row(std::size_t i) const { return values.data() + i * (i - 1) / 2; }

    // False when the user stopped it.
    bool Fill(const std::vector<Celement>& nuclei, const Compound& target, const ParentFilter& filter, RunMonitor& monitor)
    {
        const int model = Options().secondaryCrossSection;
        const int method = model == 0 ? EPAX_100 : model == 1 ? EPAX_215 : EPAX_31a;
        const std::size_t count = nuclei.size();
        for (std::size_t j = 1; j < count; ++j) {
            const Celement& parent = nuclei[j];
            if (parent.GetA() != nuclei[j - 1].GetA()) {
                const double percent = 90. * static_cast<double>(j) / static_cast<double>(count);
                monitor.Report(percent, "Secondary reactions of " + parent.GetName());
                if (monitor.StopRequested()) return false;
            }
            for (int k = 0; k < Compound::MaxIngredients; ++k) {
                if (!target.IsIngredientUsed(k)) continue;
                const double share = target.GetAtomsPerMillibarn() * target.GetComponentFraction(k);
                const EpaxTable table(method, parent.GetZ(), parent.GetA(), target.GetIngredientA(k));
                for (std::size_t i = j + 1; i < count; ++i) {
                    const int z = nuclei[i].GetZ(), n = nuclei[i].GetN();
                    // Fragments only lose nucleons; what the formula gives for others is not meant.
                    if (z > parent.GetZ() || n > parent.GetN() || !filter.Feeds(parent, nuclei[i])) continue;
                    values[i * (i - 1) / 2 + j] += static_cast<float>(share * table.Get(z, z + n));
                }
            }
        }
        return true;
    }

private:
    std::vector<float> values;    // row by row
};

}    // namespace

double DirectCrossSection(const Celement& nucleus)
{
    double value = NoValue;
    if (Options().CrossSection_FitFile == 1) value = UserCrossSections().GetCrossSection(nucleus, Options().mechanism);
    if (value < 0) value = CrossSections().CrossSectionOfNucleus(nucleus);
    return std::max(value, SmallestCrossSection_mb);
}

// ---- the memory

void Base_SR::Clear()
{
    entries.clear();
    places.clear();
    parents.clear();
    fragmentCurves.clear();
    sumCurves.clear();
    thickness_mgcm2 = 0;
}

void Base_SR::Rebuild()
{
    Clear();
    inputs = std::make_shared<ModelInputs>(GetSecondaryInputs(TargetMaterial()));
    mechanism = Options().mechanism;
}

void Base_SR::Refresh()
{
    if (entries.empty()) return;
    const bool thicker = TargetMaterial().GetEntry3() > thickness_mgcm2 * 1.0001;
    if (thicker || *inputs != GetSecondaryInputs(TargetMaterial())) Rebuild();
}

int Base_SR::Find(const Celement& nucleus) const
{
    if (entries.empty()) return -1;
    const int z = nucleus.GetZ(), n = nucleus.GetN();
    if (z < 0 || z > MaxZ || n < 0 || n > MaxN) return -2;
    const int place = places[z * (MaxN + 1) + n];
    return place >= 0 ? place : -2;
}

int Base_SR::FindNucleus(const Celement& nucleus, bool refresh)
{
    if (refresh) Refresh();
    return Find(nucleus);
}

double Base_SR::GetCorrectionAt(int i) const
{
    if (i < 0 || i >= GetSize()) return NoValue;
    const std::vector<float>& factors = entries[i].logFactor;
    const double slices = static_cast<double>(factors.size()) - 1;
    const double x = std::clamp(TargetMaterial().GetEntry3() / thickness_mgcm2, 0., 1.) * slices;

    // What n further steps add to the direct yield grows as the n-th power of the thickness. Below the first slice
    // the power of the second one goes on.
    const std::size_t k = std::clamp<std::size_t>(static_cast<std::size_t>(x), 1, factors.size() - 2);
    const double low = std::expm1(double(factors[k])), high = std::expm1(double(factors[k + 1]));
    const double start = static_cast<double>(k);
    if (!(low > 0 && high > 0)) return 1 + (x < 1 ? low * x : low + (high - low) * (x - start));
    const double power = std::log(high / low) / std::log1p(1 / start);
    return 1 + low * std::pow(x / start, x < 1 ? std::max(power, 1.) : power);
}

double Base_SR::GetCorrection(const Celement& nucleus, bool refresh)
{
    const int i = FindNucleus(nucleus, refresh);
    return i >= 0 ? GetCorrectionAt(i) : 1;
}

Base_SR& SecondaryReactionMemory(SecondaryTable table)
{
    static Base_SR ordinary, scan;
    return table == SecondaryTable::Scan ? scan : ordinary;
}

bool& UseScanSecondaryTable()
{
    static bool use = false;
    return use;
}

Base_SR& SecondaryReactionMemory()
{
    return SecondaryReactionMemory(UseScanSecondaryTable() ? SecondaryTable::Scan : SecondaryTable::Ordinary);
}

// ---- the calculation

int SecondaryReactionsInTarget(Base_SR& memory, User* owner, const Compound& target, SecondaryProcedure procedure,
                               const Celement& fragment, const Celement* highest)
{
    struct Unwatched : RunMonitor {
        void Report(double, const std::string&) override {}
        bool StopRequested() override { return false; }
    };
    const std::unique_ptr<RunMonitor> monitor = owner ? owner->Watch("Secondary reactions") : std::make_unique<Unwatched>();
    return SecondaryReactionsInTarget(memory, *monitor, target, procedure, fragment, highest);
}

// With x from 0 to 1 across the target, s the losses and p the production coefficients:
//     dN_i/dx = -s_i N_i + sum over parents j of p_ji N_j
// Only heavier nuclei feed lighter ones, so one pass in falling order of the mass solves each slice.
int SecondaryReactionsInTarget(Base_SR& memory, RunMonitor& monitor, const Compound& target, SecondaryProcedure procedure,
                               const Celement& fragment, const Celement* highest)
{
    memory.Rebuild();
    const Cproj& beam = Projectile();
    const double thickness = target.GetEntry3(), atoms = target.GetAtomsPerMillibarn();
    const Celement& top = highest ? *highest : beam;
    const int elements = top.GetZ() - std::max(fragment.GetZ(), 1) + 1, isotopes = top.GetN() - fragment.GetN() + 1;
    if (!(thickness > 0) || !(atoms > 0) || elements < 1 || isotopes < 1) return 0;

    const ParentFilter filter(beam, procedure);
    const std::vector<Celement> nuclei = CollectNuclei(beam, top, fragment, filter);
    const std::size_t count = nuclei.size();

    // Losses and production at the energy in the middle of the target.
    double energy = GetEnergyAfterLayer(beam, beam.energy_MeVu, target, thickness / 2);
    if (!(energy > 0)) energy = beam.energy_MeVu / 2;
    std::vector<double> loss(count), direct(count, 0);
    const bool& modelRefused = AblationRangeSettings().escapeRequested;
    const bool refusedBefore = modelRefused;
    for (std::size_t i = 0; i < count; ++i) {
        loss[i] = atoms * FusionCrossSectionOnMaterial(nuclei[i], target, energy);
        if (i > 0) direct[i] = atoms * DirectCrossSection(nuclei[i]);
        if (modelRefused && !refusedBefore) return 0;
    }
    memory.inputs = std::make_shared<ModelInputs>(GetSecondaryInputs(target));    // a model run may have renewed its regions

    ProductionMatrix production(count);
    if (!production.Fill(nuclei, target, filter, monitor)) {
        memory.Rebuild();
        return 0;
    }

    const int slices = std::max(Options().NPsecondary_reactions / 2, 4);
    const double h = 1. / slices;
    std::vector<double> number(count, 0), mean(count, 0), gain(count, 0), lost(count);
    number[0] = 1;

    memory.thickness_mgcm2 = thickness;
    memory.mechanism = Options().mechanism;
    memory.places.assign((MaxZ + 1) * (MaxN + 1), -1);
    for (std::size_t i = 1; i < count; ++i) {
        memory.places[nuclei[i].GetZ() * (MaxN + 1) + nuclei[i].GetN()] = static_cast<int>(i) - 1;
        memory.entries.push_back({nuclei[i], std::vector<float>(slices + 1, 0)});
    }
    std::size_t asked = 0;    // the fragment among the nuclei
    for (std::size_t i = 1; i < count; ++i)
        if (nuclei[i].IsSameNucleus(fragment)) asked = i;
    const distribution empty(0, thickness, slices, "mg/cm2");
    memory.fragmentCurves.assign(Base_SR::CurveCount, empty);
    memory.sumCurves.assign(Base_SR::CurveCount, empty);

    const auto advance = [&](double step) {
        for (std::size_t i = 0; i < count; ++i) {
            // What survives the step, and what a steady source leaves behind it.
            const double survival = std::exp(-loss[i] * step);
            const double reach = loss[i] * step > 1e-9 ? -std::expm1(-loss[i] * step) / loss[i] : step;
            double source = 0;
            if (i > 0) {
                const float* produced = production.Row(i);
                source = direct[i] * mean[0];
                for (std::size_t j = 1; j < i; ++j) source += produced[j] * mean[j];
                for (std::size_t j = 0; i == asked && j < i; ++j)
                    gain[j] = gain[j] * survival + (j == 0 ? direct[i] : produced[j]) * mean[j] * reach;
            }
            const double rest = loss[i] * step > 1e-6 ? (step - reach) / loss[i] : step * step / 2;
            mean[i] = (number[i] * reach + source * rest) / step;
            number[i] = number[i] * survival + source * reach;
            lost[i] += step * loss[i] * mean[i];
        }
    };

    for (int slice = 1; slice <= slices; ++slice) {
        // Many slices of a long list take seconds.
        if (slice % 8 == 1 && slice > 1) {
            monitor.Report(90 + 10. * slice / slices, "Secondary reactions through the target");
            if (monitor.StopRequested()) {
                memory.Rebuild();
                return 0;
            }
        }
        // What takes three reactions or more grows too steeply at first for whole slices.
        const int steps = slice == 1 ? 8 : slice == 2 ? 4 : slice <= 4 ? 2 : 1;
        std::ranges::fill(lost, 0);
        for (int step = 0; step < steps; ++step) advance(h / steps);

        const double x = slice * h;
        for (std::size_t i = 1; i < count; ++i) {
            const double primary = direct[i] * DirectYield(loss[0], loss[i], x);
            memory.entries[i - 1].logFactor[slice] =
                primary > 0 ? static_cast<float>(std::max(std::log(number[i] / primary), 0.)) : 0;
            const double values[Base_SR::CurveCount] = {number[i], primary, std::max(number[i] - primary, 0.),
                                                        lost[i], direct[i] * x};
            for (int c = 0; c < Base_SR::CurveCount; ++c) {
                memory.sumCurves[c].AddAt(slice, values[c]);
                if (i == asked) memory.fragmentCurves[c].SetBin(slice, values[c]);
            }
        }
    }

    for (std::size_t j = 0; asked > 0 && j < asked; ++j)
        if (j == 0 || gain[j] > 0) memory.parents.push_back({nuclei[j], gain[j]});
    return elements * isotopes;
}
