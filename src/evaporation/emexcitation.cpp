/*
 * Works out how often the charge of a passing target nucleus excites the projectile, and what the
 * projectile does then. A cross section is the photon number from PhotonSource times the
 * photo-absorption from PhotoAbsorption, divided by the photon energy and summed over the
 * ingredients of the target by their fractions. Fission and neutron emission come from ablation
 * runs at single energies. For the fission curve the probability has to come first, since that
 * step sets the energy grid; the excitation is then multiplied in.
 */
#include "evaporation/emexcitation.h"

#include "evaporation/abrasionablation.h"
#include "nucdata/constants.h"
#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/targetmaterial.h"
#include "numerics/numericutilities.h"
#include "platform/novalue.h"
#include "platform/user.h"

#include <algorithm>
#include <cmath>

namespace {

// The passing charge as a flash of photons: everything that does not depend on their energy.
struct PhotonSource {
    double beta = 0, gamma = 1;
    double smallestDistance_fm = 0;      // closer collisions are nuclear reactions
    double charge = 0;

    PhotonSource(const Celement& projectile, const Celement& target, double beamEnergy_MeVu)
        : beta(BetaFromEnergy(beamEnergy_MeVu)), gamma(GammaFromEnergy(beamEnergy_MeVu)), charge(target.GetZ())
    {
        const double Ap = projectile.GetA(), At = target.GetA();
        // The distance stays zero here, which makes Count return no photons.
        if (beta <= 0 || Ap < 1 || At < 1) return;
        const double p13 = std::cbrt(Ap), t13 = std::cbrt(At);
        const double reducedMass_MeV = MassUnit_MeV * Ap * At / (Ap + At);
        // 1.44 MeV fm is the square of the elementary charge. The slower the beam, the more it is
        // deflected and the larger the smallest distance becomes.
        const double deflection_fm = 1.44 * projectile.GetZ() * target.GetZ() / (reducedMass_MeV * beta * beta);
        // Benesh, Cook, Vary, PRC 40 (1989) 1198
        smallestDistance_fm = 1.34 * (p13 + t13 - 0.75 * (1 / p13 + 1 / t13)) + M_PI * deflection_fm / (2 * gamma);
    }

    double Adiabaticity(double energy_MeV) const
    {
        // Compares the duration of the collision with the period of the excitation. 10 MeV at 15
        // fm with gamma * beta = 1 give 150 / 197.3 = 0.76; far above 1 the photon numbers fall
        // exponentially.
        return beta > 0 ? energy_MeV * smallestDistance_fm / (HbarC_MeVfm * gamma * beta) : 0;
    }

    struct Numbers {
        double E1, M1, E2;
    };
    Numbers Count(double energy_MeV) const
    {
        const double xi = Adiabaticity(energy_MeV);
        // The Bessel functions diverge at zero, and beyond 300 they are of the order of exp(-300),
        // so nothing is lost by returning zero.
        if (xi <= 0 || xi > 300) return {0, 0, 0};
        const double K0 = std::cyl_bessel_k(0, xi), K1 = std::cyl_bessel_k(1, xi);
        const double b2 = beta * beta, difference = K1 * K1 - K0 * K0;
        const double flux = 2 / M_PI * charge * charge * FineStructure;
        // Each is the integral over the collisions beyond the smallest distance. At beta = 1 the
        // three formulas agree; in slower beams E2 gains most, through 1 / beta^4.
        return {flux / b2 * (xi * K0 * K1 - xi * xi * b2 / 2 * difference),
                flux * (xi * K0 * K1 - xi * xi / 2 * difference),
                flux / (b2 * b2) * (2 * (1 - b2) * K1 * K1 + xi * Sqr(2 - b2) * K0 * K1 - xi * xi * b2 * b2 / 2 * difference)};
    }
};

// Has no unit and is 1 at E0. Its integral over the energy is pi / 2 * width, which is why the
// callers divide by that.
double Lorentz(double E, double E0, double width) { return Sqr(E * width) / (Sqr(E * E - E0 * E0) + Sqr(E * width)); }

// Photo-absorption of the projectile (mb). Systematics of Capote et al., Nucl. Data Sheets 110 (2009) 3107.
struct PhotoAbsorption {
    double A, Z, N;

    explicit PhotoAbsorption(const Celement& nucleus) : A(nucleus.GetA()), Z(nucleus.GetZ()), N(nucleus.GetN()) {}

    double Dipole(double E) const
    {
        // For A = 208 this is 5.3 + 8.5 = 13.7 MeV.
        const double E0 = 31.2 / std::cbrt(A) + 20.6 / std::pow(A, 1.0 / 6);
        // The integral of the cross section over the energy, in MeV mb: 60 * 126 * 82 / 208 = 2980
        // for lead-208.
        const double sumRule = 60 * N * Z / A;
        const auto resonance = [&](double energy) {
            const double width = 0.026 * std::pow(energy, 1.91);
            return 2 / (M_PI * width) * sumRule * Lorentz(E, energy, width);
        };
        // deformed nuclei vibrate more slowly along their long axis
        const bool deformed = (A >= 150 && A <= 190) || A >= 222;
        // One third of the strength goes to the long axis and two thirds to the two short ones, so
        // the sum rule still holds.
        return deformed ? resonance(0.82 * E0) / 3 + 2 * resonance(1.05 * E0) / 3 : resonance(E0);
    }
    double IsoscalarQuadrupole(double E) const
    {
        // Heavier nuclei have narrower resonances: 3.6 MeV at A = 208. The lower limit takes over
        // only above A = 300.
        const double width = std::max(6.11 - 0.012 * A, 2.5);
        // This sum rule is for the cross section divided by the energy squared, hence the factor E
        // * E.
        return 0.22e-3 * Z * Z / std::cbrt(A) * E * E * 2 / (M_PI * width) * Lorentz(E, 63 / std::cbrt(A), width);
    }
    double IsovectorQuadrupole(double E) const
    {
        constexpr double width = 7;
        // Lies at about twice the energy of the isoscalar one: 21.9 against 10.6 MeV for A = 208.
        return 0.22e-3 * N * Z / std::cbrt(A) * E * E * 2 / (M_PI * width) * Lorentz(E, 130 / std::cbrt(A), width);
    }
};

const Celement& MainNucleus(const Compound& target) { return target.GetIngredient(target.GetMainIngredient()); }

double GetExcitationOn(const Celement& target, double energy_MeV, const Celement& projectile, double beamEnergy_MeVu,
                       Resonance resonance)
{
    const PhotonSource::Numbers photons = PhotonSource(projectile, target, beamEnergy_MeVu).Count(energy_MeV);
    const PhotoAbsorption absorption(projectile);
    // Photon numbers are per relative energy interval dE / E; dividing by the energy gives mb/MeV.
    const double dipole = photons.E1 * absorption.Dipole(energy_MeV) / energy_MeV;
    const double isoscalar = photons.E2 * absorption.IsoscalarQuadrupole(energy_MeV) / energy_MeV;
    const double isovector = photons.E2 * absorption.IsovectorQuadrupole(energy_MeV) / energy_MeV;
    switch (resonance) {
    case Resonance::Dipole: return dipole;
    case Resonance::IsoscalarQuadrupole: return isoscalar;
    case Resonance::IsovectorQuadrupole: return isovector;
    case Resonance::Sum: return dipole + isoscalar + isovector;
    }
    return NoValue;
}

}

double EMExcitation(double energy_MeV, const Celement& projectile, const Compound& target, double beamEnergy_MeVu,
                    Resonance resonance)
{
    // Keeps the division by the energy, and by beta in the photon numbers, away from zero.
    if (energy_MeV < 1e-5 || beamEnergy_MeVu < 1e-5) return 0;
    double sum = 0;
    for (int i = 0; i < Compound::MaxIngredients; i++)
        if (target.IsIngredientUsed(i))
            sum += target.GetComponentFraction(i) *
                   GetExcitationOn(target.GetIngredient(i), energy_MeV, projectile, beamEnergy_MeVu, resonance);
    return sum;
}

double VirtualPhotonNumber(double energy_MeV, const Celement& projectile, const Compound& target,
                           double beamEnergy_MeVu, Multipole multipole, double* adiabaticity)
{
    const PhotonSource source(projectile, MainNucleus(target), beamEnergy_MeVu);
    // Set before the test below, so the caller gets it even when the photon number is returned as
    // zero.
    if (adiabaticity) *adiabaticity = source.Adiabaticity(energy_MeV);
    if (energy_MeV < 1e-5 || beamEnergy_MeVu < 1e-5) return 0;
    const PhotonSource::Numbers photons = source.Count(energy_MeV);
    return multipole == Multipole::E1 ? photons.E1 : multipole == Multipole::M1 ? photons.M1 : photons.E2;
}

double AdiabaticityParameter(double energy_MeV, const Celement& projectile, const Compound& target,
                             double beamEnergy_MeVu)
{
    return PhotonSource(projectile, MainNucleus(target), beamEnergy_MeVu).Adiabaticity(energy_MeV);
}

double GetMeanBeamEnergyInTarget()
{
    const Cproj& beam = Projectile();
    const Compound& target = TargetMaterial();
    // A beam that stops inside the target counts only as far as its range: with 1000 mg/cm2 of
    // target and a range of 600, the energy is taken after 300.
    const double way_mgcm2 = std::min(target.GetEntry3(), GetRange(beam, beam.energy_MeVu, target));
    return GetEnergyAfterLayer(beam, beam.energy_MeVu, target, way_mgcm2 / 2);
}

int CountEMIntervals(double low_MeV, double high_MeV)
{
    // From 2 to 41.3 MeV: 39.3 is rounded up to 40 pairs, so 80 steps of 0.49 MeV.
    return 2 * static_cast<int>(std::ceil((high_MeV - low_MeV) / (2 * LargestEMStep_MeV)));
}

static void SetEMGrid(distribution& curve, double low_MeV, double high_MeV)
{
    // A curve that already has more points than needed keeps their number; the limits and contents
    // are replaced.
    const int intervals = std::max(curve.GetLastIndex(), CountEMIntervals(low_MeV, high_MeV));
    curve.Assign(distribution(low_MeV, high_MeV, intervals, "Excit", "MeV"));
}

void MultiplyByEMExcitation(distribution& curve, double beamEnergy_MeVu)
{
    // Works in place, so a second call on the same curve would apply the excitation twice.
    for (int i = 0; i <= curve.GetLastIndex(); i++)
        curve.MultiplyAt(i, EMExcitation(curve.GetBinX(i), Projectile(), TargetMaterial(), beamEnergy_MeVu,
                                         Resonance::Sum));
}

void InitEMExcitationDistribution(distribution& curve, double beamEnergy_MeVu, double Emax_MeV)
{
    SetEMGrid(curve, 2, std::max(Emax_MeV, 10.0));
    // Starts from ones, so that the multiplication leaves the excitation cross section itself.
    curve.AddConstant(1);
    MultiplyByEMExcitation(curve, beamEnergy_MeVu);
}

EMDecay DecayAfterEMExcitation(double energy_MeV, double step_MeV, int evaporationPoints)
{
    // Neutrons, protons and gamma rays compete with fission; charged clusters hardly do.
    EvaporationSettings settings = Settings().evaporation;
    const int channels[DecayChannel::Count] = {1, 0, 1, 0, 0, 0, 0, 0, 1, 0, 1};
    // Overrides the user's choice of channels in a copy; settings not changed here still apply.
    std::copy(std::begin(channels), std::end(channels), settings.channel);
    settings.NPevaporation = evaporationPoints;
    settings.avoidUnboundCS = 0;

    const Cproj& projectile = Projectile();
    AblationTask task;
    task.initial = projectile;
    task.lastZ = std::max(projectile.GetZ() - 1, 1);
    // Half a step wide in all, and not below zero: 20 MeV with a step of 0.5 gives 19.875 to
    // 20.125.
    task.lower_MeV = std::max(energy_MeV - step_MeV / 4, 0.0);
    task.upper_MeV = energy_MeV + step_MeV / 4;
    const ManagementAbrationAblation run(task, nullptr, settings);

    EMDecay decay{run.GetTotalFission()};
    // The first entry is for the loss of one neutron. A nucleus that the run doesn't list leaves
    // its entry at zero.
    for (int k = 1; k <= 4; k++)
        if (const AbraAbla* result = run.FindResult(projectile.GetZ(), projectile.GetN() - k))
            decay.neutrons[k - 1] = result->residue;
    return decay;
}

bool CalcEMFissionProbability(distribution& curve, double Emax_MeV, RunMonitor* monitor)
{
    const double barrier = FissionBarrierOf(Projectile());
    SetEMGrid(curve, barrier, std::max(barrier + 2, Emax_MeV));

    // Far above the resonances and the barrier the probability is smooth: every eighth point is enough there.
    const double smooth_MeV = std::max(30.0, barrier + 20);
    const int last = curve.GetLastIndex();
    // known is the last point calculated, i the next. With a barrier of 6 MeV each point is
    // calculated up to 30 MeV, then every eighth. Capping i at last makes sure that the end point
    // is calculated too, and the loop stops after it.
    for (int i = 0, known = 0; known < last; i = std::min(i + (curve.GetBinX(i) < smooth_MeV ? 1 : 8), last)) {
        if (monitor) {
            monitor->Report(100.0 * i / (last + 1), "EM fission");
            if (monitor->StopRequested()) {
                // A half-filled curve must not pass for a result.
                curve.Clear();
                return false;
            }
        }
        const double before = curve.GetValueAt(known);
        const double here = DecayAfterEMExcitation(curve.GetBinX(i), curve.GetBinWidth()).fission;
        // Straight line between the calculated points: from 0.4 at point 80 to 0.8 at point 88,
        // point 82 gets 0.5. In the first round i equals known, so the loop is empty and nothing
        // is divided by zero.
        for (int j = known + 1; j < i; j++) curve.SetValueAt(j, before + (here - before) * (j - known) / (i - known));
        curve.SetValueAt(i, here);
        known = i;
    }
    return true;
}

bool RunEMExcitationFission(distribution& curve, double beamEnergy_MeVu, double Emax_MeV, RunMonitor* monitor)
{
    // The probability doesn't depend on the beam energy, so a caller with several beam energies
    // can calculate it once and multiply copies of it.
    if (!CalcEMFissionProbability(curve, Emax_MeV, monitor)) return false;
    MultiplyByEMExcitation(curve, beamEnergy_MeVu);
    return true;
}
