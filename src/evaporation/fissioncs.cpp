#include "evaporation/fissioncs.h"

#include "evaporation/abrasionablation.h"
#include "evaporation/decaychains.h"
#include "nucdata/collision/basspotential.h"
#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/tables/mass.h"
#include "numerics/numericutilities.h"
#include "platform/novalue.h"
#include "platform/text.h"
#include "platform/user.h"

#include <algorithm>
#include <cmath>

namespace {

// Fragments spin (hbar); what the rotation holds goes into gamma rays. Wilhelmy et al., PRC 5 (1972) 2041.
constexpr double FragmentSpin = 7;

// Number of states up to the energy U above the barrier, continued exponentially through it.
double CountStates(double U, double a)
{
    const double x = std::max(U, 1.0);
    const double states = (std::sqrt(x / a) - 1 / (2 * a)) * std::exp(2 * std::sqrt(a * x));
    return U > 1 ? states : states * std::exp((U - 1) / 0.45);
}

// Gain of energy where a fragment or its partner has a closed shell.
double ShellEnergy(const FissionShell& shell, int n, int N)
{
    const auto well = [&](int centre) { return std::min(shell.dU + shell.C / 2 * Sqr(n - centre), 0.0); };
    return well(shell.N) + well(N - shell.N);
}

// Energy (MeV) that it costs to move charges between two touching fragments is half of this times their number squared.
constexpr double ChargeStiffness_MeV = 2.7;

// How the charge of a fragment of a given mass spreads around its mean. It oscillates between the two fragments, so
// cold fission has a width too (Nifenecker, J. Physique Lett. 41 (1980) 47). Far out the energy runs short, and the
// yields fall faster than a Gaussian. The numbers serve both the isotopic chains of Ramos et al., PRC 97 (2018) 054612,
// and the rarest fragments of uranium beams.
class ChargeDispersion {
public:
    ChargeDispersion(double aboveBarrier_MeV, int A) : reachSquared(1.6 + aboveBarrier_MeV / 17)
    {
        constexpr double coldWidth = 0.75, quantum_MeV = 2;
        const double T = std::sqrt(aboveBarrier_MeV / FermiGasParameter(A));
        width = coldWidth / std::sqrt(std::tanh(quantum_MeV / (2 * T)));
    }
    double GetWeight(double excess) const
    {
        return std::exp(-Sqr(excess / width) / 2 * (1 + Sqr(excess) / reachSquared));
    }
    double GetLargestExcess() const { return 5 * width; }

private:
    double width, reachSquared;
};

// Charge that a fragment of the mass A1 has more than its share when two liquid drops touch. The light one wins, as charge
// is better off outside the large drop. Energies of Myers and Swiatecki, Ark. Fys. 36 (1967) 343, shapes of Wilkins,
// Steinberg and Chasman, PRC 14 (1976) 1832.
double GetLiquidPolarisation(double A1, const Celement& nucleus)
{
    const double A2 = nucleus.GetA() - A1, share = static_cast<double>(nucleus.GetZ()) / nucleus.GetA();
    const double r1 = std::cbrt(A1), r2 = std::cbrt(A2);
    const double distance_fm = 1.16 * (1 + 2 / 3.0 * 0.625) * (r1 + r2) + 2;
    // change of the energy with the charge of the fragment: neutron excess at the surface, own charge, that of the other
    const double surface = 4 * 1.7826 * 17.9439 * (1 - 2 * share) * (1 / r1 - 1 / r2);
    const double own = 2 * 0.7053 * share * (r1 * r1 - r2 * r2);
    const double other = 1.44 * share * (A2 - A1) / distance_fm;
    return -(surface + own + other) / ChargeStiffness_MeV;
}

double EnergyAboveBarrier(const FissileNucleus& nucleus)
{
    return std::max(nucleus.excitation_MeV - FissionBarrierOf(nucleus), 0.5);
}

}

void FissionCSmatrix::Resize(int newMaxZ, int newMaxN)
{
    maxZ = newMaxZ;
    maxN = newMaxN;
    values.assign(static_cast<std::size_t>(maxZ + 1) * (maxN + 1), 0);
}

double FissionCSmatrix::GetSum() const
{
    double sum = 0;
    for (double value : values) sum += value;
    return sum;
}

FissionCS::FissionCS(const Celement& nucleus, int mechanism)
    : fissile(nucleus), mechanism(mechanism), oddEven(Options().OddEvenCorrections != 0),
      postScission(Options().PostScissionEvaporation != 0)
{
}

void FissionCS::SetExcitationEnergy(double excitation_MeV)
{
    fissile.excitation_MeV = excitation_MeV;
    ResetState();
}

void FissionCS::SetCrossSection(double crossSection_mb)
{
    fissile.crossSection_mb = crossSection_mb;
    ResetState();
}

void FissionCS::SetSpread(double width_MeV)
{
    spread_MeV = width_MeV;
    ResetState();
}

void FissionCS::SetNuclei(std::vector<FissileNucleus> several)
{
    nuclei = std::move(several);
    ResetState();
}

void FissionCS::SetOddEvenCorrections(bool on)
{
    oddEven = on;
    ResetState();
}

void FissionCS::SetPostScissionEvaporation(bool on)
{
    postScission = on;
    ResetState();
}

void FissionCS::SetFinePostScissionGrid(bool on)
{
    fineGrid = on;
    ResetState();
}

// How the neutrons are shared out: the more states a split leaves at the saddle, the likelier it is.
void FissionCS::ComputeMassYields()
{
    const int N = fissile.GetN(), A = fissile.GetA();
    const FissionShell* shells = Options().shellSet;
    split.assign(std::max(N + 1, 0), {});
    massYieldsValid = true;
    if (N < 4 || fissile.GetZ() < 4) return;

    const double E = EnergyAboveBarrier(fissile), k = fissile.GetLDCurvature(), a = FermiGasParameter(A);
    double sum = 0;
    for (int n = 1; n < N; n++) {
        const double liquid = k * Sqr(n - N / 2.0);
        const double gain[2] = {ShellEnergy(shells[0], n, N), ShellEnergy(shells[1], n, N)};
        const double fading = std::exp(-a * std::max(E - liquid, 0.0) / (0.4 * std::pow(A, 4.0 / 3)));
        const double all = CountStates(E - liquid - fading * (gain[0] + gain[1]), a);
        const double symmetric = std::min(CountStates(E - liquid, a), all);
        split[n].symmetric = symmetric;
        const double gains = gain[0] + gain[1];
        for (int i = 0; i < 2; i++) split[n].shell[i] = gains < 0 ? (all - symmetric) * gain[i] / gains : 0;
        sum += all;
    }
    if (sum <= 0) return;

    // On the way from the saddle to scission the valleys of the shells widen.
    std::vector<ModeYields> wide(split.size());
    for (int n = 1; n < N; n++) wide[n].symmetric = split[n].symmetric / sum;
    for (int i = 0; i < 2; i++) {
        const double sigma = std::max(shells[i].width * 4.58 * N / A, 0.01);
        for (int from = 1; from < N; from++) {
            if (split[from].shell[i] <= 0) continue;
            const int reach = static_cast<int>(5 * sigma) + 1;
            const int first = std::max(from - reach, 1), last = std::min(from + reach, N - 1);
            double norm = 0;
            for (int n = first; n <= last; n++) norm += std::exp(-Sqr((n - from) / sigma) / 2);
            for (int n = first; n <= last; n++)
                wide[n].shell[i] += split[from].shell[i] / sum * std::exp(-Sqr((n - from) / sigma) / 2) / norm;
        }
    }
    split = std::move(wide);
}

// Mean charge of a fragment with n neutrons; -1: without shells. Polarisation leaves the heavy fragment with less charge.
double FissionCS::GetMeanCharge(int n, int shell) const
{
    const double Z = fissile.GetZ(), N = fissile.GetN(), unchanged = Z * n / N;
    if (2 * n == fissile.GetN()) return unchanged;
    const double polarisation = shell < 0 ? GetLiquidPolarisation(n * fissile.GetA() / N, fissile)
                                          : Options().shellSet[shell].cpol * (2 * n > fissile.GetN() ? -1 : 1);
    // it is the one of a given mass, which of a given neutron number goes with the charge
    return unchanged + polarisation * fissile.GetA() / N;
}

// The fragments of this one nucleus at scission.
void FissionCS::ComputeExcitedYields()
{
    if (!massYieldsValid) ComputeMassYields();
    const int Z = fissile.GetZ(), N = fissile.GetN();
    excited.Resize(Z, N);

    const double E = EnergyAboveBarrier(fissile);
    const ChargeDispersion dispersion(E, fissile.GetA());
    // Of a given neutron number the charge varies more than of a given mass, as the mass goes with it.
    const double stretch = static_cast<double>(fissile.GetA()) / N, reach = dispersion.GetLargestExcess() * stretch;
    // Pairs survive cold fission; thermal fission of 235U shows about 24 percent more fragments of even charge.
    const double pairing = oddEven ? 0.35 * std::exp(-E / 3) : 0;
    const double pairingZ = fissile.IsEvenZ() ? pairing : 0, pairingN = fissile.IsEvenN() ? pairing / 4 : 0;

    double sum = 0;
    std::vector<double> weights(std::max(Z, 0));
    for (int n = 1; n < N; n++)
        for (int mode = -1; mode < 2; mode++) {
            const double part = mode < 0 ? split[n].symmetric : split[n].shell[mode];
            if (part <= 0) continue;
            const double mean = GetMeanCharge(n, mode);
            const int first = std::max(static_cast<int>(mean - reach), 1);
            const int last = std::min(static_cast<int>(mean + reach) + 1, Z - 1);
            double norm = 0;
            for (int z = first; z <= last; z++) norm += weights[z] = dispersion.GetWeight((z - mean) / stretch);
            if (norm <= 0) continue;
            for (int z = first; z <= last; z++) {
                const double parity = (1 + (z % 2 ? -pairingZ : pairingZ)) * (1 + (n % 2 ? -pairingN : pairingN));
                const double value = part * weights[z] / norm * parity;
                excited.Add(z, n, value);
                sum += value;
            }
        }

    const double scale = sum > 0 ? 2 * fissile.crossSection_mb / sum : 0;
    for (int z = 1; z < Z; z++)
        for (int n = 1; n < N; n++) excited.Set(z, n, excited.GetValue(z, n) * scale);
}

void FissionCS::SumOverPrefragments()
{
    excited.Resize(fissile.GetZ(), fissile.GetN());
    for (const FissileNucleus& nucleus : nuclei.empty() ? SpreadOverPrefragments(fissile, spread_MeV) : nuclei) {
        FissionCS part(nucleus, mechanism);
        part.fissile = nucleus;
        part.oddEven = oddEven;
        part.ComputeExcitedYields();
        for (int z = 1; z < fissile.GetZ(); z++)
            for (int n = 1; n < fissile.GetN(); n++) excited.Add(z, n, part.excited.GetValue(z, n));
        prefragments.push_back(std::move(part));
    }
}

bool FissionCS::ComputeZNYields(int Zmin, int Zmax, RunMonitor* monitor)
{
    if (yieldsValid && Zmin >= firstZ && Zmax <= lastZ) return true;
    if (!massYieldsValid) ComputeMassYields();
    const int Z = fissile.GetZ(), N = fissile.GetN();
    firstZ = Zmin;
    lastZ = Zmax;
    yieldsValid = false;
    prefragments.clear();
    SumOverPrefragments();
    for (int z = 1; z < Z; z++)
        for (int n = 1; n < N; n++)
            if (z < Zmin || z > Zmax || excited.GetValue(z, n) < GetSmallestYield()) excited.Set(z, n, 0);

    if (!EvaporateFragments(Zmin, Zmax, monitor)) {
        excited.Resize(-1, -1);
        return false;
    }

    yieldCount = 0;
    initialNeutrons.assign(N + 1, 0);
    neutrons.assign(N + 1, 0);
    protons.assign(Z + 1, 0);
    masses.assign(Z + N + 1, 0);
    for (int z = 1; z < Z; z++)
        for (int n = 0; n <= N; n++) {
            initialNeutrons[n] += excited.GetValue(z, n);
            const double value = final.GetValue(z, n);
            if (value <= 0) continue;
            yieldCount++;
            neutrons[n] += value;
            protons[z] += value;
            masses[z + n] += value;
        }
    yieldsValid = true;
    return true;
}

ExcitedNucleus FissionCS::GetExcitedFragment(int z, int n) const
{
    // In steps, so that many fragments have the same window.
    const double energy = std::round(ShareFragmentExcitation(Celement(z, n)).fragment_MeV * 5) / 5;
    const double halfWidth = 1.1774 * Options().FisEXsigma;
    return {z, n, excited.GetValue(z, n), energy - halfWidth, energy + halfWidth, WindowShape::Skewed};
}

bool FissionCS::EvaporateFragments(int Zmin, int Zmax, RunMonitor* monitor)
{
    const int Z = fissile.GetZ(), N = fissile.GetN();
    for (FissionCSmatrix* matrix : {&nucleonsIn, &neutronsIn}) matrix->Resize(Z, N);
    emission.reset();
    fragments.clear();
    final = excited;
    if (!postScission) return true;

    int possible = 0, allKept = 0;
    for (int z = std::max(Zmin, 1); z <= std::min(Zmax, Z - 1); z++) {
        int kept = 0;
        for (int n = 1; n < N; n++) {
            possible++;
            if (excited.GetValue(z, n) <= 0) continue;
            kept++;
            for (const FissionCS& part : prefragments)
                if (part.excited.GetValue(z, n) > 1e-4 * GetSmallestYield())
                    fragments.push_back(part.GetExcitedFragment(z, n));
        }
        if (!monitor) continue;
        allKept += kept;
        const double killed = 100 - 100.0 * allKept / possible;
        monitor->Report(5.0 * z / Z, Format("Calculating  Z=%d    NumN=%d     Killed=%.1f%%", z, kept, killed));
        if (monitor->StopRequested()) return false;
    }
    if (fragments.empty()) return true;

    EvaporationSettings& settings = fragmentSettings = Settings().evaporation;
    for (int i = 0; i < DecayChannel::Count; i++)
        settings.channel[i] = i == DecayChannel::Neutron || i == DecayChannel::Proton || i == DecayChannel::Alpha;
    settings.NPevaporation = fineGrid ? 32 : 16;

    AblationTask task;
    task.mode = AblationMode::InitialSet;
    task.initialSet = fragments;
    task.angularMomentum = FragmentSpin;
    const ManagementAbrationAblation run(task, monitor, settings);
    if (run.WasStopped()) return false;
    final.Resize(Z, N);
    for (const AbraAbla& result : run.GetResults()) {
        // where the excited fragment was too rare to be kept, most of the cold ones are missing too
        const bool wasKept = excited.GetValue(result.GetZ(), result.GetN()) > 0;
        if (result.residue <= 0 || (!wasKept && result.residue < GetSmallestYield())) continue;
        final.Set(result.GetZ(), result.GetN(), result.residue);
        nucleonsIn.Set(result.GetZ(), result.GetN(), result.emittedNucleons);
        neutronsIn.Set(result.GetZ(), result.GetN(), result.emittedNeutrons);
    }
    return true;
}

const FissionCS::Emission& FissionCS::GetEmission() const
{
    if (emission) return *emission;
    emission.emplace();
    emission->nucleons.Resize(excited.GetMaxZ(), excited.GetMaxN());
    emission->neutrons.Resize(excited.GetMaxZ(), excited.GetMaxN());
    if (!yieldsValid || fragments.empty()) return *emission;
    const std::vector<MeanEmission> means = GetMeanEmission(fragments, fragmentSettings, FragmentSpin);
    for (std::size_t i = 0; i < fragments.size(); i++) {
        const ExcitedNucleus& fragment = fragments[i];
        const double share = fragment.crossSection_mb / excited.GetValue(fragment.Z, fragment.N);
        emission->nucleons.Add(fragment.Z, fragment.N, share * means[i].nucleons);
        emission->neutrons.Add(fragment.Z, fragment.N, share * means[i].neutrons);
    }
    return *emission;
}

double FissionCS::GetSmallestYield() const { return Options().FisCS_Global * fissile.crossSection_mb; }

void FissionCS::ComputeSecondaryYieldArray()
{
    if (!yieldsValid) ComputeZNYields();
}

double FissionCS::GetYield(int Z, int N)
{
    if (!yieldsValid) ComputeZNYields();
    return final.GetValue(Z, N);
}

double FissionCS::GetExcitedYield(int Z, int N)
{
    if (!yieldsValid) ComputeZNYields();
    return excited.GetValue(Z, N);
}

// Without shells the fragments are longer at scission than the systematics of all splits has them. One near a closed
// shell stays round, so the two are closer; that fades as the nucleus gets more fissile. The sizes give the neutrons of
// thorium to californium: Wagemans, The Nuclear Fission Process (1991).
double FissionCS::GetScissionRepulsion(const Celement& fragment, const Celement& partner) const
{
    const double fissility = Sqr(static_cast<double>(fissile.GetZ())) / fissile.GetA();
    const double stretching_MeV = 4, compactness_MeV = std::clamp(12 - 1.7 * (fissility - 36), 0.0, 13.0);
    double shells = 0;
    if (const int n = fragment.GetN(); n < static_cast<int>(split.size())) {
        const double inShells = split[n].shell[0] + split[n].shell[1], all = inShells + split[n].symmetric;
        if (all > 0) shells = inShells / all;
    }
    return CoulombBarrierFromRadii(fragment, partner) - stretching_MeV + compactness_MeV * shells;
}

FissionCS::Shares FissionCS::ShareFragmentExcitation(const Celement& fragment) const
{
    Shares result{Celement(fissile.GetZ() - fragment.GetZ(), fissile.GetN() - fragment.GetN()), 0, 0};
    const auto massExcess = [](const Celement& nucleus) { return Masses().Lookup(nucleus.GetA(), nucleus.GetZ()); };
    const double before = massExcess(fissile), after1 = massExcess(fragment), after2 = massExcess(result.partner);
    double total = TotalFragmentExcitation(fissile, fragment, result.partner);
    if (HasValue(before) && HasValue(after1) && HasValue(after2)) {
        const double atHand = before - after1 - after2 + fissile.excitation_MeV;
        // The dissipated energy leaves out the deformation; together they are all that does not push the fragments apart.
        if (Options().FisTXEmethod == 0) total = std::max(total, atHand - GetScissionRepulsion(fragment, result.partner));
        total = std::min(total, std::max(atHand, 0.0));
    }
    // Heat spreads evenly; deformation goes to the softer fragment, as one with closed shells stays round
    // until the heat has washed them out.
    const double heat = std::clamp(fissile.excitation_MeV - FissionBarrierOf(fissile), 0.0, total);
    ShareExcitationBetweenFragments(fragment, result.partner, heat, result.fragment_MeV, result.partner_MeV);
    const double softness1 = LevelDensityParameter(fragment, heat, NuclearShape::GroundState);
    const double softness2 = LevelDensityParameter(result.partner, heat, NuclearShape::GroundState);
    result.fragment_MeV += (total - heat) * softness1 / (softness1 + softness2);
    result.partner_MeV = total - result.fragment_MeV;
    return result;
}

double TotalFragmentExcitation(const FissileNucleus& nucleus, const Celement& fragment1, const Celement& fragment2)
{
    if (Options().FisTXEmethod == 0) {
        // Benlliure et al., Nucl. Phys. A628 (1998) 458; the second part is dissipated between saddle and scission
        const double v = static_cast<double>(nucleus.GetZ()) * nucleus.GetZ() / nucleus.GetA();
        return std::max(nucleus.excitation_MeV - FissionBarrierOf(nucleus), 0.0) + std::max(3.53 * (v - 34.25), 0.0);
    }
    // Eur. Phys. J. A14 (2002) 459
    const auto massExcess = [](const Celement& element) { return Masses().Lookup(element.GetA(), element.GetZ()); };
    const double before = massExcess(nucleus), after1 = massExcess(fragment1), after2 = massExcess(fragment2);
    const double Q = HasValue(before) && HasValue(after1) && HasValue(after2) ? before - after1 - after2 : 0;
    const double a = LevelDensityParameter(fragment1) + LevelDensityParameter(fragment2);
    return nucleus.excitation_MeV + a * Sqr(Options().Fis_f * Q);
}

void ShareExcitationBetweenFragments(const Celement& fragment1, const Celement& fragment2, double total_MeV,
                                     double& excitation1_MeV, double& excitation2_MeV)
{
    // Near a closed shell a fragment has fewer states, so it takes less: neutrons come from its partner.
    const LevelModel levels1(fragment1.GetZ(), fragment1.GetN(), NuclearShape::GroundState, Settings().evaporation);
    const LevelModel levels2(fragment2.GetZ(), fragment2.GetN(), NuclearShape::GroundState, Settings().evaporation);
    excitation1_MeV = total_MeV / 2;
    for (int i = 0; i < 20; i++) {
        const double a1 = levels1.GetParameter(excitation1_MeV), a2 = levels2.GetParameter(total_MeV - excitation1_MeV);
        excitation1_MeV = total_MeV * a1 / (a1 + a2);
    }
    excitation2_MeV = total_MeV - excitation1_MeV;
}
