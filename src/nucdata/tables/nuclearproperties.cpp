/*
 * Derives separation energies, decay energies, pairing measures, decay modes and reaction Q values
 * from differences of mass excesses. GetNuclearProperty takes ready values from the nuclide
 * database where asked to, and otherwise lets Neighbourhood compute them. Neighbourhood asks
 * GetNuclearProperty again for the nuclei it compares, each time for a simpler property, which
 * ends the recursion. Sum carries values and errors along, and one unknown value makes its result
 * unknown. The decay modes and Q values build on the same pieces with the program's own masses.
 */
#include "nucdata/tables/nuclearproperties.h"

#include "nucdata/collision/basspotential.h"
#include "nucdata/compound.h"
#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/proj.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "nucdata/targetmaterial.h"
#include "platform/novalue.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace {

// A number with its error; either may be unknown.
struct Quantity {
    double value = NoValue;
    double error = NoValue;
};

struct Term {
    double factor;
    Quantity quantity;
};

// Adds a constant, taken as exact, and weighted terms. Errors add in squares, as for independent
// quantities: 0.3 and 0.4 give 0.5. A term with an unknown error spoils only the error.
Quantity Sum(double constant, std::initializer_list<Term> terms)
{
    Quantity sum{constant, 0};
    bool errorsKnown = true;
    for (const Term& term : terms) {
        if (!HasValue(term.quantity.value)) return {};
        sum.value += term.factor * term.quantity.value;
        errorsKnown = errorsKnown && HasValue(term.quantity.error);
        sum.error += std::pow(term.factor * term.quantity.error, 2);
    }
    sum.error = errorsKnown ? std::sqrt(sum.error) : NoValue;
    return sum;
}

// Properties of one nucleus and its neighbours, all with masses from the same source.
class Neighbourhood {
public:
    Neighbourhood(int Z, int N, int source, bool useDatabase) : Z(Z), N(N), source(source), useDatabase(useDatabase) {}

    Quantity Mass(int dZ, int dN) const
    {
        const int z = Z + dZ, n = N + dN;
        // GetMassExcessByMethod does not check the chart when the source is a formula, so it is
        // done here. Z = N = 0 is allowed and has mass excess 0, which lets a deuteron be taken
        // off a deuteron.
        if (z < 0 || n < 0 || z > MaxZ || n > MaxN) return {};
        Quantity mass;
        mass.value = GetMassExcessByMethod(z + n, z, &mass.error, source);
        return mass;
    }

    Quantity At(int dZ, int dN, int property) const
    {
        const int z = Z + dZ, n = N + dN;
        if (z < 0 || n < 0 || z > MaxZ || n > MaxN) return {};
        Quantity result;
        // Goes through GetNuclearProperty and not Get, so that a neighbour too is read from the
        // database, or refused as unknown, when useDatabase is set.
        result.value = GetNuclearProperty(Celement(z, n, -1, false), property, &result.error, source, useDatabase);
        return result;
    }

    // Emission of a particle with this mass excess.
    Quantity Separation(int z, int n, double massExcess) const
    {
        // Mass of the rest plus that of the particle minus that of the nucleus: for a neutron from
        // Z = 1, N = 1 this is 7.28897 + 8.07132 - 13.13572 = 2.22457 MeV. A negative result means
        // that the nucleus is unbound against this emission.
        return Sum(massExcess, {{1, Mass(-z, -n)}, {-1, Mass(0, 0)}});
    }

    Quantity Get(int property) const;

private:
    Quantity Staggering(int separation, int dZ, int dN) const
    {
        // The sign makes the usual odd-even step positive from either side: separation energies of
        // 6 at odd N and 8 at even N give 2 for both.
        const double sign = (dN != 0 ? N : Z) % 2 != 0 ? 1 : -1;
        return Sum(0, {{sign, At(dZ, dN, separation)}, {-sign, At(0, 0, separation)}});
    }

    // Second difference over the neighbours on both sides.
    Quantity PairingGap(int separation, int dZ, int dN) const
    {
        // With 6, 8, 6 MeV around an even number: -0.25 * 6 + 0.5 * 8 - 0.25 * 6 = 1. When both
        // steps are set, the parity of Z decides.
        const double quarter = (dZ == 0 ? N : Z) % 2 != 0 ? 0.25 : -0.25;
        return Sum(0, {{quarter, At(dZ, dN, separation)},
                       {-2 * quarter, At(0, 0, separation)},
                       {quarter, At(-dZ, -dN, separation)}});
    }

    Quantity LowestThreshold() const;

    int Z, N, source;
    bool useDatabase;
};

Quantity Neighbourhood::Get(int property) const
{
    const bool oddN = N % 2 != 0, oddZ = Z % 2 != 0;
    switch (property) {
        case Property::S1n: return Separation(0, 1, NeutronMassExcess);
        case Property::S2n: return Separation(0, 2, 2 * NeutronMassExcess);
        case Property::S1p: return Separation(1, 0, HydrogenMassExcess);
        case Property::S2p: return Separation(2, 0, 2 * HydrogenMassExcess);
        case Property::QAlpha: return Sum(-AlphaMassExcess, {{1, Mass(0, 0)}, {-1, Mass(-2, -2)}});
        case Property::QBetaMinus: return Sum(0, {{1, Mass(0, 0)}, {-1, Mass(1, -1)}});
        // A difference of atomic masses; the two electron masses that a positron decay costs are
        // not taken off.
        case Property::QBetaPlus: return Sum(0, {{1, Mass(0, 0)}, {-1, Mass(-1, 1)}});
        case Property::MassExcess: return Mass(0, 0);
        case Property::BindingEnergy:
        case Property::BindingPerNucleon: {
            Quantity binding;
            binding.value = GetBindingEnergyByMethod(Z + N, Z, &binding.error, source);
            return property == Property::BindingEnergy ? binding : Sum(0, {{1.0 / (Z + N), binding}});
        }
        case Property::Sd: return Separation(1, 1, DeuteronMassExcess);
        case Property::S3He: return Separation(2, 1, Helium3MassExcess);
        case Property::St: return Separation(1, 2, TritonMassExcess);
        case Property::LowestThreshold: return LowestThreshold();

        case Property::NeutronStaggering: return Staggering(Property::S1n, 0, 1);
        case Property::NeutronStaggeringOdd: return oddN ? Staggering(Property::S1n, 0, 1) : Quantity();
        case Property::NeutronStaggeringEven: return oddN ? Quantity() : Staggering(Property::S1n, 0, 1);
        case Property::NeutronStaggeringMean:
        case Property::NeutronStaggeringDifference:
            // Joins the even member at N with the odd one at N - 1. For odd N the first term is
            // unknown and so is the result.
            return Sum(0, {{0.5, Get(Property::NeutronStaggeringEven)},
                           {property == Property::NeutronStaggeringMean ? 0.5 : -0.5,
                            At(0, -1, Property::NeutronStaggeringOdd)}});
        case Property::ProtonStaggering: return Staggering(Property::S1p, 1, 0);
        case Property::ProtonStaggeringOdd: return oddZ ? Staggering(Property::S1p, 1, 0) : Quantity();
        case Property::ProtonStaggeringEven: return oddZ ? Quantity() : Staggering(Property::S1p, 1, 0);
        case Property::ProtonStaggeringMean:
        case Property::ProtonStaggeringDifference:
            return Sum(0, {{0.5, Get(Property::ProtonStaggeringEven)},
                           {property == Property::ProtonStaggeringMean ? 0.5 : -0.5,
                            At(-1, 0, Property::ProtonStaggeringOdd)}});
        case Property::StaggeringDifferenceSum:
            return Sum(0, {{1, Get(Property::NeutronStaggeringDifference)},
                           {1, Get(Property::ProtonStaggeringDifference)}});

        case Property::NeutronPairingGap: return PairingGap(Property::S1n, 0, 1);
        case Property::ProtonPairingGap: return PairingGap(Property::S1p, 1, 0);
        case Property::DeuteronPairingGap: return PairingGap(Property::Sd, 1, 1);
        case Property::NeutronPairingGapFromMasses: {
            // The second difference of S1n written out in masses, where the neutron mass cancels.
            // Each mass enters once, so the error does not count shared masses several times as in
            // NeutronPairingGap.
            const double quarter = oddN ? 0.25 : -0.25;
            return Sum(0, {{3 * quarter, Mass(0, 0)},
                           {-quarter, Mass(0, 1)},
                           {-3 * quarter, Mass(0, -1)},
                           {quarter, Mass(0, -2)}});
        }
        default: return {};
    }
}

// The energy at which the first particle leaves or the nucleus splits. A pair counts per nucleon.
Quantity Neighbourhood::LowestThreshold() const
{
    const Quantity s1n = At(0, 0, Property::S1n), s2n = At(0, 0, Property::S2n);
    const Quantity s1p = At(0, 0, Property::S1p), s2p = At(0, 0, Property::S2p);
    for (const Quantity& s : {s1n, s2n, s1p, s2p}) {
        if (!HasValue(s.value)) return {};
    }
    const auto side = [](const Quantity& one, const Quantity& two) {
        // Two bound values: 8 and 14 give 14 / 2 = 7. As soon as one is negative, the lower one
        // counts undivided.
        if (one.value >= 0 && two.value >= 0) return Quantity{two.value / 2, two.error};
        return one.value < two.value ? one : two;
    };
    Quantity neutron = side(s1n, s2n);
    // Together these conditions mean that S2n is negative and not above S1n. The mean below equals
    // (S1n(N - 1) + S1n(N + 1)) / 2.
    if (!(s1n.value >= 0 && s2n.value >= 0) && s1n.value >= s2n.value && N % 2 == 0) {
        // Pairing hides how loosely the last pair sits: the mean of the odd neighbours shows it.
        const Quantity mean =
            Sum(NeutronMassExcess, {{0.5, Mass(0, -2)}, {-0.5, Mass(0, -1)}, {0.5, Mass(0, 0)}, {-0.5, Mass(0, 1)}});
        if (HasValue(mean.value)) neutron.value = std::min(neutron.value, mean.value);
    }
    const Quantity proton = side(s1p, s2p);
    Quantity lowest = proton.value < neutron.value ? proton : neutron;

    // The highest barrier among the models, less 1, is the threshold for fission; the start value
    // keeps it from falling below -10.
    double fission = -10;
    const Celement nucleus(Z, N, -1, false);
    for (int model = 0; model < BarrierModelCount; ++model) {
        fission = std::max(fission, FissionBarrierOf(nucleus, 0, 1.0, model) - 1);
    }
    if (fission < lowest.value) {
        lowest.value = fission;
        if (HasValue(lowest.error)) lowest.error *= 2;
    }
    return lowest;
}

double PairingEnergy(double below, double own, double above)
{
    if (!HasValue(below) || !HasValue(own) || !HasValue(above)) return NoValue;
    // Half of what the nucleus exceeds the mean of its neighbours by: 6, 8, 6 give 1. One that
    // lies below the mean gets 0, not a negative energy.
    return std::max(0.0, own - (below + above) / 2) / 2;
}

double SubtractPairing(double energy, const Celement& nucleus, bool neutronPairing, bool protonPairing)
{
    const double neutron = neutronPairing ? NeutronPairingEnergy(nucleus) : 0;
    const double proton = protonPairing ? ProtonPairingEnergy(nucleus) : 0;
    return energy - (HasValue(neutron) ? neutron : 0) - (HasValue(proton) ? proton : 0);
}

Quantity MassOf(const Celement& nucleus)
{
    Quantity mass;
    mass.value = GetNuclideMassExcess(nucleus, &mass.error);
    return mass;
}

}  // namespace

double GetNuclearProperty(const Celement& nucleus, int property, double* error, int source, bool useDatabase)
{
    if (error != nullptr) *error = nucleus.GetA() < 1 ? 0 : NoValue;
    if (nucleus.GetA() < 1) return 0;
    if (property == Property::HalfLife) return GetDatabaseHalfLife(nucleus, error);

    source = std::max(source, 0);
    if (useDatabase && (source == 0 || source / 100 == 1)) {
        // Relies on the order of the Property values: those up to BindingPerNucleon are read from
        // the database, later ones go on to be computed.
        if (property <= Property::BindingPerNucleon) return GetDatabaseProperty(nucleus, property, error);
        // A derived property is given only for a nucleus whose binding energy the database has;
        // without this test estimated masses would supply one.
        if (!HasValue(GetDatabaseProperty(nucleus, Property::BindingEnergy))) return NoValue;
    } else if (useDatabase && source / 100 == 2) {
        // With code 0 the nucleus does not count as one of the user's, and an estimate must not
        // pass for his value.
        if (Masses().GetCodeForNucleus(nucleus, s_me_table::Kind::UserFile) == 0) return NoValue;
    }

    const Quantity result = Neighbourhood(nucleus.GetZ(), nucleus.GetN(), source, useDatabase).Get(property);
    if (error != nullptr) *error = result.error;
    return result.value;
}

DecayData GetDecayMode(const Celement& nucleus)
{
    const int Z = nucleus.GetZ(), N = nucleus.GetN();
    // Source 0 without the database filter: estimated masses count too, so nuclei beyond the
    // measured ones also get a mode.
    const Neighbourhood around(Z, N, 0, false);
    const auto energy = [&](int property) { return around.Get(property).value; };
    const auto withBarrier = [](double e, double barrier) { return HasValue(e) ? e + barrier : NoValue; };

    DecayData data;
    data.S1p = data.S2p = data.S1pBarrier = data.S2pBarrier = data.QAlpha = data.QAlphaBarrier = NoValue;
    data.QBetaMinus = energy(Property::QBetaMinus);
    data.QBetaPlus = energy(Property::QBetaPlus);
    data.S1n = energy(Property::S1n);
    data.S2n = energy(Property::S2n);
    // An unknown energy counts as unbound: it is a large negative number.
    if (data.S1n < 0 && N >= 1) {
        data.mode = 1;
    } else if (data.S2n < 0 && N >= 2) {
        data.mode = 2;
    }
    if (data.mode != 0) return data;

    data.QAlpha = energy(Property::QAlpha);
    if (Z >= 2) {
        data.S1p = energy(Property::S1p);
        data.S1pBarrier = withBarrier(data.S1p, CoulombBarrierSimple(1, 1, Z - 1, Z - 1 + N));
    }
    if (Z >= 3) {
        data.S2p = energy(Property::S2p);
        data.S2pBarrier = withBarrier(data.S2p, CoulombBarrierSimple(2, 2, Z - 2, Z - 2 + N));
    }
    if (Z >= 3 && N >= 3) {
        data.QAlphaBarrier = withBarrier(data.QAlpha, -CoulombBarrierSimple(2, 4, Z - 2, Z + N - 4));
    }
    // The order ranks the decays: protons above their barrier, then alpha above its own, then
    // protons that are unbound but held by the barrier. An unknown S1p or S2p passes as negative
    // and gives 3 or 4, while an unknown alpha energy does not qualify.
    data.mode = Z >= 2 && data.S1pBarrier < 0   ? 3
                : Z >= 3 && data.S2pBarrier < 0 ? 4
                : data.QAlphaBarrier > 0        ? 7
                : Z >= 2 && data.S1p < 0        ? 5
                : Z >= 3 && data.S2p < 0        ? 6
                                                : 0;
    if (data.mode != 0) return data;

    const double released[] = {data.QAlpha, data.QBetaMinus, data.QBetaPlus};
    for (int i = 0; i < 3; ++i) {
        // Two decimal digits for each open decay: alpha 8, beta minus 9, beta plus 10. Alpha and
        // beta minus make 8 * 100 + 9 = 809, all three 80910.
        if (released[i] > 0) data.mode = data.mode * 100 + 8 + i;
    }
    return data;
}

std::string DecayData::GetText() const
{
    static const char* const names[] = {"",   "1n",       "2n",    "1p+CB", "2p+CB", "1p",
                                        "2p", "alpha+CB", "Alpha", "Beta-", "Beta+"};
    if (mode == 0) return "stable";
    if (mode < 8) return std::string(names[mode]) + "  unbound";
    std::string text;
    for (int rest = mode; rest > 0; rest /= 100) {
        // The last decay sits in the lowest digits, so each further name goes in front: 80910
        // reads "Alpha, Beta-, Beta+".
        text = names[rest % 100] + (text.empty() ? "" : ", " + text);
    }
    return "Decays: " + text;
}

bool IsParticleUnbound(const Celement& nucleus, int* mode)
{
    const int found = GetDecayMode(nucleus).mode;
    if (mode != nullptr) *mode = found;
    // Modes 5 and 6 are left out: there the barrier holds the protons back.
    return (found >= 1 && found <= 4) || found == 7;
}

double GetReactionQValue(const Celement& nucleus, double* error, bool withTarget, bool neutronPairing,
                         bool protonPairing)
{
    if (error != nullptr) *error = NoValue;
    const Celement& projectile = Projectile();
    const Celement target = withTarget ? Celement(TargetMaterial()) : Celement(0, 0, -1, false);
    // The rest takes what projectile and target leave over; a nucleus with more protons or
    // neutrons than both together gives NoValue.
    const int Z = projectile.GetZ() + target.GetZ() - nucleus.GetZ();
    const int N = projectile.GetN() + target.GetN() - nucleus.GetN();
    if (Z < 0 || Z > MaxZ || N < 0 || N > MaxN) return NoValue;

    const Quantity rest = Z > 0 ? MassOf(Celement(Z, N)) : Quantity{N * NeutronMassExcess, 0};    // free neutrons
    const Quantity q = Sum(0, {{1, MassOf(projectile)}, {1, MassOf(target)}, {-1, MassOf(nucleus)}, {-1, rest}});
    if (!HasValue(q.value)) return NoValue;
    if (error != nullptr) *error = q.error;
    return SubtractPairing(q.value, nucleus, neutronPairing, protonPairing);
}

double GetFragmentQValue(const Celement& nucleus)
{
    const Celement& projectile = Projectile();
    if (nucleus.GetZ() >= projectile.GetZ() && nucleus.GetN() >= projectile.GetN()) {
        const double q = GetReactionQValue(nucleus);
        // Turned round, so that both branches are positive when energy has to be spent. An unknown
        // Q value falls through to the plain mass difference.
        if (HasValue(q)) return -q;
    }
    return Sum(0, {{1, MassOf(nucleus)}, {-1, MassOf(projectile)}}).value;
}

double GetBeamMassDifference(const Celement& nucleus, double* error, bool neutronPairing, bool protonPairing)
{
    const Quantity difference = Sum(0, {{1, MassOf(Projectile())}, {-1, MassOf(nucleus)}});
    if (error != nullptr) *error = difference.error;
    if (!HasValue(difference.value)) return NoValue;
    return SubtractPairing(difference.value, nucleus, neutronPairing, protonPairing);
}

double NeutronPairingEnergy(const Celement& nucleus)
{
    const Neighbourhood around(nucleus.GetZ(), nucleus.GetN(), 0, false);
    // For N = 0 the step is 0, so the neighbour below stays on the chart.
    const int below = nucleus.GetN() < 2 ? -nucleus.GetN() : -1;
    return PairingEnergy(around.At(0, below, Property::S1n).value, around.Get(Property::S1n).value,
                         around.At(0, 1, Property::S1n).value);
}

double ProtonPairingEnergy(const Celement& nucleus)
{
    const Neighbourhood around(nucleus.GetZ(), nucleus.GetN(), 0, false);
    // Keeps the lower neighbour at Z = 1 or above: Z = 2 steps by -1, Z = 1 by 0.
    const int below = nucleus.GetZ() < 3 ? 1 - nucleus.GetZ() : -1;
    return PairingEnergy(around.At(below, 0, Property::S1p).value, around.Get(Property::S1p).value,
                         around.At(1, 0, Property::S1p).value);
}

double GetPropertyBelowMaximum(const Celement& nucleus, double* error, int mode)
{
    if (error != nullptr) *error = NoValue;
    const int Z = nucleus.GetZ();
    Quantity largest{-1e50, NoValue};
    int largestN = 0;
    // Looks for the most bound isotope of the element, estimates included; of equal ones the
    // lightest stays.
    for (int N = 0; N < MaxN; ++N) {
        Quantity binding;
        binding.value = GetBindingEnergyByMethod(Z + N, Z, &binding.error);
        if (HasValue(binding.value) && binding.value > largest.value) {
            largest = binding;
            largestN = N;
        }
    }
    Quantity own;
    own.value = GetNuclideBindingEnergy(nucleus, &own.error);
    const Quantity distance = Sum(0, {{1, largest}, {-1, own}});
    if (!HasValue(distance.value)) return NoValue;

    double result = distance.value;
    if (mode == 1) {
        const double s1n = GetNuclearProperty(nucleus, Property::S1n);
        // Beyond the peak, or with a last neutron that is unbound or of unknown energy (-777),
        // there is no answer.
        if (nucleus.GetN() > largestN || !(s1n >= 0)) return NoValue;
        // S1n is the binding gained with the last neutron, so the sum is the distance of the
        // isotope with N - 1 from the maximum. At the peak itself it is S1n alone. The error
        // handed back does not include that of S1n.
        result += s1n;
    }
    if (error != nullptr) *error = distance.error;
    return result;
}
