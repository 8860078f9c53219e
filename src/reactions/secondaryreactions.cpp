#include "reactions/secondaryreactions.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "nucdata/compound.h"
#include "nucdata/isotopemap.h"
#include "nucdata/losscrosssection.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/text.h"
#include "platform/user.h"
#include "reactions/epax.h"

namespace {

constexpr double SmallestCrossSection_mb = 1e-99;    // of nuclei that the beam does not make itself

std::string DescribeSettings(const Compound& target)
{
    const OptionRecord& o = Options();
    const Cproj& beam = Projectile();
    std::string text = Format("%d %d %.5g %d %d %d %d %d %g %g %g %g %g %d", beam.GetZ(), beam.GetA(), beam.energy_MeVu,
                              o.mechanism, o.crossSectionMethod, o.secondaryCrossSection, o.NPsecondary_reactions,
                              o.CrossSection_FitFile, o.EPAX_p_Norm, o.EPAX_p_Un, o.EPAX_p_Up0, o.EPAX_p_Up1, o.EPAX_p_Up2,
                              o.EPAX_p_H);
    for (int i = 0; i < Compound::MaxIngredients; ++i)
        if (target.IsIngredientUsed(i))
            AppendFormat(text, " %d-%d-%d", target.GetIngredientZ(i), target.GetIngredientA(i), target.GetIngredientAtoms(i));
    return text;
}

// Which parents take part on the way from the beam to a fragment.
class ParentFilter {
public:
    ParentFilter(const Celement& beam, SecondaryProcedure procedure) : beam(beam)
    {
        const SecReactionSettings& all = Settings().secReactions;
        record = Options().mechanism == Mechanism::Fragmentation ? &all.fragmentation : &all.fission;
        const int uses[] = {record->FilterUse0, record->FilterUse1, record->FilterUse2};
        use = uses[static_cast<int>(procedure)];
    }

    bool Passes(const Celement& parent, const Celement& fragment) const
    {
        if (use == 0) return true;
        return ((use & 1) && InCorner(parent, fragment)) || ((use & 2) && NearDiagonal(parent, fragment));
    }

private:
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
    const SecReactionFilter* record;
    int use;
};

// What the beam makes itself.
double DirectCrossSection(const Celement& nucleus)
{
    double value = NoValue;
    if (Options().CrossSection_FitFile == 1) value = UserCrossSections().GetCrossSection(nucleus, Options().mechanism);
    if (value < 0) value = CrossSections().CrossSectionOfNucleus(nucleus);
    return std::max(value, SmallestCrossSection_mb);
}

// Yield behind a part x of the target without secondary reactions, per unit of the production coefficient.
double DirectYield(double beamLoss, double loss, double x)
{
    const double difference = (loss - beamLoss) * x;
    if (std::abs(difference) < 1e-9) return x * std::exp(-beamLoss * x);
    return x * std::exp(-beamLoss * x) * -std::expm1(-difference) / difference;
}

}    // namespace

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
    settings = DescribeSettings(TargetMaterial());
    mechanism = Options().mechanism;
}

void Base_SR::Refresh()
{
    if (entries.empty()) return;
    const bool thicker = TargetMaterial().GetEntry3() > thickness_mgcm2 * 1.0001;
    if (thicker || settings != DescribeSettings(TargetMaterial())) Rebuild();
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
    const std::size_t k = std::min(static_cast<std::size_t>(x), factors.size() - 2);
    // Factors of nuclei without direct production grow with the thickness from nothing.
    return std::max(std::exp(factors[k] + (x - static_cast<double>(k)) * (factors[k + 1] - factors[k])), 1.);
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

// With x from 0 to 1 across the target, s the losses and p the production coefficients:
//     dN_i/dx = -s_i N_i + sum over parents j of p_ji N_j
// Only heavier nuclei feed lighter ones, so one pass in falling order of the mass solves each slice.
int SecondaryReactionsInTarget(Base_SR& memory, User* owner, const Compound& target, SecondaryProcedure procedure,
                               const Celement& fragment, const Celement* highest)
{
    memory.Rebuild();
    memory.settings = DescribeSettings(target);
    const Cproj& beam = Projectile();
    const double thickness = target.GetEntry3(), atoms = target.GetAtomsPerMillibarn();
    const int maxZ = highest ? highest->GetZ() : beam.GetZ(), maxN = highest ? highest->GetN() : beam.GetN();
    const int minZ = std::max(fragment.GetZ(), 1), minN = fragment.GetN();
    if (!(thickness > 0) || !(atoms > 0) || minZ > maxZ || minN > maxN) return 0;
    const int square = (maxZ - minZ + 1) * (maxN - minN + 1);
    const std::unique_ptr<RunMonitor> monitor = owner ? owner->Watch("Secondary reactions") : nullptr;

    // The nuclei that take part, the beam first and then by falling mass.
    const ParentFilter filter(beam, procedure);
    const bool forAll = procedure == SecondaryProcedure::AllCoefficients;
    std::vector<Celement> nuclei;
    for (int z = minZ; z <= maxZ; ++z)
        for (int n = minN; n <= maxN; ++n) {
            const Celement nucleus(z, n);
            if (nucleus.IsSameNucleus(beam)) continue;
            if (!nucleus.IsSameNucleus(fragment) &&
                (GetIsotopeCode(nucleus) <= 0 || (!forAll && !filter.Passes(nucleus, fragment)))) continue;
            nuclei.push_back(nucleus);
        }
    std::sort(nuclei.begin(), nuclei.end(), [](const Celement& a, const Celement& b) {
        return a.GetA() != b.GetA() ? a.GetA() > b.GetA() : a.GetZ() > b.GetZ();
    });
    if (nuclei.size() >= Base_SR::MaxEntries) nuclei.resize(Base_SR::MaxEntries - 1);
    nuclei.insert(nuclei.begin(), beam);
    const std::size_t count = nuclei.size();

    // Losses and production at the energy in the middle of the target.
    double energy = GetEnergyAfterLayer(beam, beam.energy_MeVu, target, thickness / 2);
    if (!(energy > 0)) energy = beam.energy_MeVu / 2;
    std::vector<double> loss(count), direct(count, 0);
    for (std::size_t i = 0; i < count; ++i) {
        loss[i] = atoms * FusionCrossSectionOnMaterial(nuclei[i], target, energy);
        if (i > 0) direct[i] = atoms * DirectCrossSection(nuclei[i]);
    }

    // Production of i by a fragment j, in row i. The beam's own column stays free: it has its own mechanism.
    const int method = EPAX_100 + (Options().secondaryCrossSection == 0 ? 0 : Options().secondaryCrossSection == 1 ? 1 : 3);
    std::vector<float> production(count * (count - 1) / 2, 0);
    const auto row = [&](std::size_t i) { return production.data() + i * (i - 1) / 2; };
    for (std::size_t j = 1; j < count; ++j) {
        if (monitor && nuclei[j].GetA() != nuclei[j - 1].GetA()) {
            monitor->Report(90. * static_cast<double>(j) / static_cast<double>(count), "Secondary reactions of " + nuclei[j].GetName());
            if (monitor->StopRequested()) {
                memory.Rebuild();
                return 0;
            }
        }
        for (int k = 0; k < Compound::MaxIngredients; ++k) {
            if (!target.IsIngredientUsed(k)) continue;
            const double share = atoms * target.GetComponentFraction(k);
            const EpaxTable table(method, nuclei[j].GetZ(), nuclei[j].GetA(), target.GetIngredientA(k));
            for (std::size_t i = j + 1; i < count; ++i) {
                const int z = nuclei[i].GetZ(), n = nuclei[i].GetN();
                // Fragments only lose nucleons; what the formula gives for others is not meant.
                if (z > nuclei[j].GetZ() || n > nuclei[j].GetN() || (forAll && !filter.Passes(nuclei[j], nuclei[i]))) continue;
                row(i)[j] += static_cast<float>(share * table.Get(z, z + n));
            }
        }
    }

    const int slices = std::max(Options().NPsecondary_reactions / 2, 4);
    const double h = 1. / slices;
    std::vector<double> number(count, 0), mean(count, 0), gain(count, 0);
    std::vector<double> survival(count), reach(count);    // over one slice, and what a steady source leaves behind it
    for (std::size_t i = 0; i < count; ++i) {
        survival[i] = std::exp(-loss[i] * h);
        reach[i] = loss[i] * h > 1e-9 ? -std::expm1(-loss[i] * h) / loss[i] : h;
    }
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

    for (int slice = 1; slice <= slices; ++slice) {
        const double x = slice * h;
        for (std::size_t i = 0; i < count; ++i) {
            double source = 0;
            if (i > 0) {
                const float* produced = row(i);
                source = direct[i] * mean[0];
                for (std::size_t j = 1; j < i; ++j) source += produced[j] * mean[j];
                if (i == asked) {
                    gain[0] = gain[0] * survival[i] + direct[i] * mean[0] * reach[i];
                    for (std::size_t j = 1; j < i; ++j) gain[j] = gain[j] * survival[i] + produced[j] * mean[j] * reach[i];
                }
            }
            const double before = number[i];
            number[i] = before * survival[i] + source * reach[i];
            const double rest = loss[i] * h > 1e-6 ? (h - reach[i]) / loss[i] : h * h / 2;
            mean[i] = (before * reach[i] + source * rest) / h;
            if (i == 0) continue;

            const double primary = direct[i] * DirectYield(loss[0], loss[i], x);
            memory.entries[i - 1].logFactor[slice] =
                primary > 0 ? static_cast<float>(std::max(std::log(number[i] / primary), 0.)) : 0;
            const double values[Base_SR::CurveCount] = {number[i], primary, std::max(number[i] - primary, 0.),
                                                        h * loss[i] * mean[i], direct[i] * x};
            for (int c = 0; c < Base_SR::CurveCount; ++c) {
                memory.sumCurves[c].AddAt(slice, values[c]);
                if (i == asked) memory.fragmentCurves[c].SetBin(slice, values[c]);
            }
        }
    }
    // A nucleus that is not made directly has no factor at thickness 0; the next one continues it.
    for (Base_SR::Entry& entry : memory.entries)
        if (entry.logFactor[1] > 10) entry.logFactor[0] = entry.logFactor[1] - 1;

    for (std::size_t j = 0; asked > 0 && j < asked; ++j)
        if (j == 0 || gain[j] > 0) memory.parents.push_back({nuclei[j], gain[j]});
    return square;
}
