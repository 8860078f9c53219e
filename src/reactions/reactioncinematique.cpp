/*
 * Solves two-body kinematics through the centre-of-mass frame and derives curves, cross sections
 * and counting rates from it. Solve turns beam energy and rest energies into the frame's velocity,
 * the common momentum of the products and their angular limits. Boost carries a direction in that
 * frame to the laboratory, and the angle and energy queries as well as SolveAtAngle go through it.
 * These read the state that the last Solve left, so after a change of excitation or mass Solve has
 * to run again, and Fill for the curves. SolveAtAngle overwrites the kinetic energies of c and d,
 * while cmC and cmD keep those in the frame.
 */
#include "reactions/reactioncinematique.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "evaporation/abrasionablation.h"
#include "nucdata/compound.h"
#include "nucdata/constants.h"
#include "nucdata/kinematics.h"
#include "nucdata/tables/mass.h"
#include "platform/novalue.h"
#include "platform/options.h"

using std::numbers::pi;

// ---- a partner

void RelativElement::Set(const Celement& nucleus, double excitation, double kinetic)
{
    static_cast<Celement&>(*this) = nucleus;
    // The mass has to be set before the excitation, because SetExcitationEnergy computes the rest
    // energy from it.
    mass_u = IsGamma() ? 0 : GetNuclearMass();
    SetExcitationEnergy(excitation);
    SetKinetic(kinetic);
}

void RelativElement::SetExcitationEnergy(double excitation)
{
    excitation_MeV = IsGamma() || excitation < 0 ? 0 : excitation;
    rest_MeV = mass_u * MassUnit_MeV + excitation_MeV;
}

void RelativElement::UseMassNumber()
{
    mass_u = GetA();
    SetExcitationEnergy(0);
}

// Follows from p² = E² - m² with E = T + m; written with T it loses no digits when T is small
// against the mass.
double RelativElement::GetMomentum() const { return std::sqrt(kinetic_MeV * (kinetic_MeV + 2 * rest_MeV)); }

// ---- the reaction

ReactionCinematique::ReactionCinematique(double energy, const Celement& a, double excitationA, const Celement& b,
                                         double excitationB, const Celement& c, double excitationC, const Celement& d,
                                         double excitationD, bool breakup)
    : a(a, excitationA), b(b, excitationB), c(c, excitationC), d(d, excitationD), cmC(this->c), cmD(this->d),
      breakup(breakup)
{
    // Here c and d are the constructor's parameters, which hide the members. Until
    // EvaporateProduct runs, each product counts as its own final fragment.
    finals[0].nucleus = c;
    finals[1].nucleus = d;
    Solve(energy);
}

ReactionCinematique::ReactionCinematique(double energy, const Celement& a, double excitationA, const Compound& target,
                                         double excitationB, const Celement& c, double excitationC, const Celement& d,
                                         double excitationD, bool breakup)
    : ReactionCinematique(energy, a, excitationA, Celement(target), excitationB, c, excitationC, d, excitationD, breakup)
{
}

// Rest energies contain the excitations, so 2 MeV of excitation in C lower Q by 2 MeV and the same
// in A raises it. In a break-up b takes no part.
double ReactionCinematique::ComputeExcessEnergy()
{
    const double before = a.GetRestEnergy() + (breakup ? 0 : b.GetRestEnergy());
    return q_MeV = before - c.GetRestEnergy() - d.GetRestEnergy();
}

bool ReactionCinematique::HasMasses() const
{
    return HasValue(a.GetMass()) && (breakup || HasValue(b.GetMass())) && HasValue(c.GetMass()) && HasValue(d.GetMass());
}

// Q vanishes, up to rounding, when the mass numbers balance: 12 + 1 -> 11 + 2 gives 0. Otherwise
// each nucleon of difference counts as one mass unit of energy.
void ReactionCinematique::AssumeZeroQ()
{
    for (RelativElement* partner : {&a, &b, &c, &d}) partner->UseMassNumber();
    Solve(beamEnergy);
}

bool ReactionCinematique::Solve(double energy)
{
    beamEnergy = std::max(energy, 0.);
    ComputeExcessEnergy();
    // The beam energy is per mass unit except for partners without charge, where it is already the
    // total.
    a.SetKinetic(a.GetZ() == 0 ? beamEnergy : beamEnergy * a.GetMass());
    // Copies masses and excitations anew, so that changes made to c and d since the last call
    // count. The kinetic energies copied along are replaced in the loop below.
    cmC = c;
    cmD = d;

    // With mb = 0 a break-up needs no branch of its own: w becomes ma, eCm_MeV becomes 0, and Q
    // alone has to supply the energy of the products.
    const double ma = a.GetRestEnergy(), mb = breakup ? 0 : b.GetRestEnergy(), t = a.GetKineticEnergy();
    const double mc = c.GetRestEnergy(), md = d.GetRestEnergy();
    const double w = std::sqrt((ma + mb) * (ma + mb) + 2 * t * mb);    // all energy in the centre-of-mass frame
    eCm_MeV = 2 * t * mb / (w + ma + mb);                              // w - ma - mb without cancellation
    betaCm = std::sqrt(t * (t + 2 * ma)) / (t + ma + mb);
    gammaCm = (t + ma + mb) / w;

    // Equals w - mc - md, but is summed from small terms instead of being the difference of large
    // masses. The momentum formula below uses it as its first factor.
    const double available = eCm_MeV + q_MeV;
    possible = available >= 0 && w > 0;
    pCm_MeVc = possible ? std::sqrt(available * (w + mc + md) * (w - mc + md) * (w + mc - md)) / (2 * w) : 0;

    RelativElement* products[] = {&cmC, &cmD};
    for (int i = 0; i < 2; ++i) {
        const double m = products[i]->GetRestEnergy(), total = std::hypot(pCm_MeVc, m);
        // p²/(E + m) is E - m without cancellation. The lower bound avoids 0/0 for a massless
        // product without momentum.
        products[i]->SetKinetic(pCm_MeVc * pCm_MeVc / std::max(total + m, 1e-300));
        slowness[i] = pCm_MeVc > 0 ? betaCm * total / pCm_MeVc : 1e30;
        // Elastic recoils have exactly the velocity of the frame; rounding must not let them go backwards.
        if (std::abs(slowness[i] - 1) < 1e-9) slowness[i] = 1;

        double ownAngle;    // of this product in the centre-of-mass frame
        if (!possible) {
            maxAngle[i] = ownAngle = 0;
        } else if (slowness[i] > 1) {
            // A product slower than the frame is swept forward, so its laboratory angle has a
            // maximum, reached where the cosine in its own frame direction is -1/slowness. For a
            // slowness of 2 that is -0.5, or 120 degrees.
            maxAngle[i] = pCm_MeVc > 0 ? RadToDeg(std::asin(std::min(pCm_MeVc / (m * betaCm * gammaCm), 1.))) : 0;
            ownAngle = RadToDeg(std::acos(-1 / slowness[i]));
        } else {
            // A product faster than the frame reaches every laboratory angle. At equal velocity
            // the angle tends to 90 degrees as the product comes to rest.
            maxAngle[i] = slowness[i] == 1 ? 90 : 180;
            ownAngle = 180;
        }
        // Angles are quoted as those of C, so the direction of D is turned round: an elastic
        // recoil has its own angle of 180 degrees, which is stored as 0.
        cmAngleOfMax[i] = i == 0 || !possible ? ownAngle : 180 - ownAngle;
    }
    // Leaves c, d and the laboratory angles in a defined state, with C going forward.
    SolveAtAngle(0);
    return possible;
}

// From the direction of the product in the centre-of-mass frame to the laboratory.
ReactionCinematique::Motion ReactionCinematique::Boost(double cosine, double sine, int product) const
{
    if (!possible) return {0, 0};
    const RelativElement& own = product == 0 ? cmC : cmD;
    const double m = own.GetRestEnergy(), total = own.GetKineticEnergy() + m;
    // The Lorentz transformation gamma (p cos + beta E), with beta E written as p times slowness.
    // A slowness of exactly 1 thus cancels a cosine of -1 completely.
    const double along = gammaCm * pCm_MeVc * (cosine + slowness[product]), across = pCm_MeVc * sine;
    const double p2 = along * along + across * across;
    // A recoil that stands still has no direction; it comes to rest at a right angle.
    if (slowness[product] == 1 && p2 < 1e-16 * pCm_MeVc * pCm_MeVc) return {90, 0};
    const double labTotal = gammaCm * (total + betaCm * pCm_MeVc * cosine);
    return {RadToDeg(std::atan2(across, along)), p2 / std::max(labTotal + m, 1e-300)};
}

double ReactionCinematique::LabAngle(double thetaCm, int product) const
{
    // The absolute value of the sine below keeps the transverse momentum from going negative, so
    // the laboratory angle stays between 0 and 180 degrees.
    const double own = DegToRad(product == 0 ? thetaCm : 180 - thetaCm);
    return Boost(std::cos(own), std::abs(std::sin(own)), product).angle_deg;
}

double ReactionCinematique::LabEnergy(double thetaCm, int product) const
{
    const double own = DegToRad(product == 0 ? thetaCm : 180 - thetaCm);
    const double kinetic = Boost(std::cos(own), std::abs(std::sin(own)), product).kinetic_MeV;
    const double mass = (product == 0 ? c : d).GetMass();
    return mass > 0 ? kinetic / mass : kinetic;
}

// Solves for the cosine in the product's own direction, then turns the angle into that of C before
// choosing between solutions. With slowness 2 and a laboratory angle of 0, both 0 and 180 degrees
// are solutions for C, and fromBehind picks 180.
double ReactionCinematique::ConvertAngle(double thetaLab, int product, bool fromBehind) const
{
    thetaLab = std::abs(thetaLab);
    if (!possible || thetaLab > maxAngle[product] + 1e-9) return 0;
    // tan(lab) = sin(own)/(gamma (cos(own) + g)) is a quadratic equation for cos(own)
    const double g = slowness[product], lab = DegToRad(thetaLab);
    const double s = gammaCm * std::sin(lab), c0 = std::cos(lab);
    // The root reaches 0 at the largest laboratory angle, where both solutions merge; rounding
    // could make its argument slightly negative there.
    const double norm = s * s + c0 * c0, root = std::sqrt(std::max(c0 * c0 + s * s * (1 - g * g), 0.));
    double result = NoValue;
    for (const double sign : {1., -1.}) {
        const double cosine = std::clamp((-g * s * s + sign * c0 * root) / norm, -1., 1.);
        const double own = RadToDeg(std::acos(cosine)), theta = product == 0 ? own : 180 - own;
        // one of the two belongs to the opposite laboratory direction when the product outruns the frame
        if (g <= 1 && thetaLab > 0 && thetaLab < 180 && std::abs(LabAngle(theta, product) - thetaLab) > 1e-3) continue;
        // At exactly 0 or 180 degrees the roots are the two ends of the axis. A product that is
        // not slower than the frame keeps its direction there, so its own angle must equal the
        // laboratory angle.
        if (g <= 1 && (thetaLab == 0 || thetaLab == 180) && std::abs(own - thetaLab) > 1e-6) continue;
        if (!HasValue(result) || (fromBehind ? theta > result : theta < result)) result = theta;
    }
    return HasValue(result) ? std::clamp(result, 0., 180.) : 0;
}

// For slowness 1, gamma near 1 and a product going forward, this gives 4^1.5 / 2 = 4. The slope in
// the denominator vanishes at the largest laboratory angle, where 0 is returned instead of a
// division by zero.
double ReactionCinematique::SolidAngleRatio(double thetaCm, int product) const
{
    if (!possible) return 0;
    const double own = DegToRad(product == 0 ? thetaCm : 180 - thetaCm), g = slowness[product];
    const double cosine = std::cos(own), sine = std::sin(own);
    const double slope = gammaCm * std::abs(1 + g * cosine);
    if (!(slope > 0)) return 0;
    return std::pow(gammaCm * gammaCm * (cosine + g) * (cosine + g) + sine * sine, 1.5) / slope;
}

void ReactionCinematique::SolveAtAngle(double thetaCm)
{
    const double theta = DegToRad(thetaCm), cosine = std::cos(theta), sine = std::abs(std::sin(theta));
    // The momenta of the products are opposite in the centre-of-mass frame, hence the reversed
    // cosine for D.
    const Motion first = Boost(cosine, sine, 0), second = Boost(-cosine, sine, 1);
    c.SetKinetic(first.kinetic_MeV);
    d.SetKinetic(second.kinetic_MeV);
    angleC = first.angle_deg;
    angleD = second.angle_deg;
}

// The total energy in the centre-of-mass frame minus the ground-state mass of the compound. With
// masses from the tables, a break-up gives back the excitation of A.
double ReactionCinematique::GetCompoundExcitation() const
{
    const Celement compound(static_cast<int>(GetCompoundZ()), static_cast<int>(GetCompoundN()), -1, false);
    if (compound.IsGamma() || !HasValue(GetNuclideMassExcess(compound))) return NoValue;
    const double before = a.GetRestEnergy() + (breakup ? 0 : b.GetRestEnergy());
    return before + eCm_MeV - compound.GetNuclearMass() * MassUnit_MeV;
}

void ReactionCinematique::EvaporateProduct(RunMonitor* monitor, int product)
{
    const RelativElement& hot = product == 0 ? c : d;
    FinalFragment& final = finals[product];
    // This result stands when the product has no excitation or no charge, or when the calculation
    // yields no residue.
    final = {hot, 1, 0};
    const double excitation = hot.GetExcitationEnergy();
    if (excitation <= 0 || hot.GetZ() <= 0) return;

    AblationTask task;
    task.mode = AblationMode::ExcitedNucleus;
    task.initial = hot;
    // The excitation is spread over a window that widens with its root: 25 MeV gives 5.9 MeV to
    // either side, 19.1 to 30.9. Below about 1.4 MeV the lower edge would be negative and is cut
    // at 0.
    const double halfWidth = 1.18 * std::sqrt(excitation);
    task.lower_MeV = std::max(excitation - halfWidth, 0.);
    task.upper_MeV = excitation + halfWidth;
    const ManagementAbrationAblation run(task, monitor);
    double sum = 0, nucleons = 0, best = 0;
    for (const AbraAbla& residue : run.GetResults()) {
        sum += residue.residue;
        nucleons += residue.residue * (hot.GetA() - residue.GetA());
        if (residue.residue > best) best = residue.residue, final.nucleus = residue;
    }
    // The share refers to the cross section given to the task, the mean to the sum of the
    // residues: 30 mb that lost 1 nucleon and 10 mb that lost 3 give 60/40 = 1.5.
    if (sum > 0) final.share = best / task.crossSection_mb, final.evaporatedNucleons = nucleons / sum;
}

// ---- curves and cross sections

ReactionCinematiqueDistribution::ReactionCinematiqueDistribution(double energy, const Celement& a, const Celement& b,
                                                                 const Celement& c, const Celement& d, double excitationA,
                                                                 double excitationB, double excitationC,
                                                                 double excitationD, bool breakup)
    : ReactionCinematique(energy, a, excitationA, b, excitationB, c, excitationC, d, excitationD, breakup),
      fragAngl(0, 180, -1, "deg", "FragAngl"), resAngl(0, 180, -1, "deg", "ResAngl"),
      fragEner(0, 180, -1, "deg", "FragEner"), resEner(0, 180, -1, "deg", "ResEner"), beamSpin(a.GetA() % 2 ? 0.5 : 0)
{
    Fill(energy);
}

ReactionCinematiqueDistribution::ReactionCinematiqueDistribution(double energy, const Celement& a,
                                                                 const Compound& target, const Celement& c,
                                                                 const Celement& d, double excitationA,
                                                                 double excitationB, double excitationC,
                                                                 double excitationD, bool breakup)
    : ReactionCinematiqueDistribution(energy, a, Celement(target), c, d, excitationA, excitationB, excitationC,
                                      excitationD, breakup)
{
}

// Walks SolveAtAngle through the bins, so c, d and the laboratory angles are left at the last bin
// and no longer at 0 as after Solve.
void ReactionCinematiqueDistribution::Fill(double energy)
{
    Solve(energy);
    for (int i = 0; i <= fragAngl.GetLastIndex(); ++i) {
        SolveAtAngle(fragAngl.GetBinX(i));
        fragAngl.SetValueAt(i, angleC);
        resAngl.SetValueAt(i, angleD);
        fragEner.SetValueAt(i, c.GetEnergyPerNucleon());
        resEner.SetValueAt(i, d.GetEnergyPerNucleon());
    }
}

double ReactionCinematiqueDistribution::LabAngleAt(double thetaCm, int product) const
{
    // Angles beyond half a turn fold back and keep their sign: 200 counts as 160, -200 as -160,
    // and 370 as 10.
    double folded = std::fmod(std::abs(thetaCm), 360);
    if (folded > 180) folded = 360 - folded;
    const double angle = LabAngle(folded, product);
    return thetaCm < 0 ? -angle : angle;
}

namespace {

// Prefactor of 1/sin^4(theta/2), mb/sr, with the momentum in the centre-of-mass frame and the relative velocity.
double RutherfordPrefactor(const ReactionCinematique& r)
{
    // The target rests in the laboratory, so in the centre-of-mass frame it moves with the
    // velocity of the frame; its momentum there is also that of the projectile.
    const double momentum_MeVc = r.GetFrameGamma() * r.GetFrameBeta() * r.b.GetRestEnergy();
    const double pv_MeV = momentum_MeVc * BetaFromEnergy(r.beamEnergy);
    // The lower bound keeps the length finite for a beam at rest. The factor 10 below converts fm²
    // to mb.
    const double length = r.a.GetZ() * r.b.GetZ() * ChargeSquare_MeVfm / (2 * std::max(pv_MeV, 0.02));
    return 10 * length * length;
}

// An angle of exactly 0 is replaced by a tiny one, so that 1/sin^4 stays finite.
double HalfAngle(double theta_deg) { return theta_deg == 0 ? 0.5e-5 : std::abs(DegToRad(theta_deg)) / 2; }

// A spin that flips in the field lowers the scattering to large angles.
double MottCorrection(const ReactionCinematiqueDistribution& r, double halfAngle)
{
    if (!r.mott) return 1;
    const double beta = BetaFromEnergy(r.beamEnergy), s = std::sin(halfAngle);
    return 1 - beta * beta * s * s;
}

}    // namespace

// Without the mott switch, equal nuclei are treated like different ones.
bool IsIdenticalPair(const ReactionCinematiqueDistribution& r) { return r.mott && r.a.IsSameNucleus(r.b); }

double RutherfordCrossSection(const ReactionCinematique& r, double thetaCm)
{
    const double s = std::sin(HalfAngle(thetaCm));
    return RutherfordPrefactor(r) / (s * s * s * s);
}

double RutherfordCrossSectionAt(const ReactionCinematiqueDistribution& r, double thetaCm)
{
    if (!r.mott) return RutherfordCrossSection(r, thetaCm);
    const double half = HalfAngle(thetaCm);
    // The floor under the cosine keeps the recoil term finite at 180 degrees.
    const double s2 = std::pow(std::sin(half), 2), c2 = std::max(std::pow(std::cos(half), 2), 1e-11);
    double shape = 1 / (s2 * s2);
    if (IsIdenticalPair(r)) {
        // Nobody can tell the recoil from the scattered nucleus, and both waves interfere.
        const double eta = r.a.GetZ() * r.b.GetZ() * FineStructure / std::max(BetaFromEnergy(r.beamEnergy), 1e-5);
        // +1 for whole spins and -1 for half-odd ones: spin 0 gives 0.5, spin 1/2 gives 1.5, spin
        // 1 gives 2.5, which folds to 0.5. The added 0.5 keeps rounding away from the limits.
        const double symmetry = std::fmod(2 * r.beamSpin + 0.5, 2) < 1 ? 1 : -1;
        // At 90 degrees s2 = c2 = 0.5 and the logarithm is 0: spin 0 gives 4 + 4 + 8 = 16, spin
        // 1/2 gives 4 + 4 - 4 = 4.
        shape += 1 / (c2 * c2) + 2 * symmetry / (2 * r.beamSpin + 1) * std::cos(eta * std::log(s2 / c2)) / (s2 * c2);
    }
    return RutherfordPrefactor(r) * shape * MottCorrection(r, half);
}

double ReactionCinematiqueDistribution::CountRateBetween(double theta1, double theta2, double dPhi,
                                                         double crossSection) const
{
    const double t1 = DegToRad(std::min(theta1, theta2)), t2 = DegToRad(std::max(theta1, theta2));
    const double scale = beamIntensity * targetDensity * DegToRad(dPhi);
    // A constant cross section needs just the solid angle of the wedge, so an angle of 0 is
    // allowed here; the Rutherford integral below diverges there.
    if (crossSection != 0) return scale * crossSection * std::abs(std::cos(t1) - std::cos(t2));
    if (t1 == 0 || t2 == 0) return NoValue;
    if (IsIdenticalPair(*this)) {
        // the interference oscillates too fast for a closed form
        const int steps = 2000;
        double sum = 0;
        for (int i = 0; i < steps; ++i) {
            const double theta = t1 + (i + 0.5) * (t2 - t1) / steps;
            sum += std::sin(theta) * RutherfordCrossSectionAt(*this, RadToDeg(theta));
        }
        return scale * sum * (t2 - t1) / steps;
    }
    const auto term = [](double t) { return 1 / std::pow(std::sin(t / 2), 2); };
    // The integral of sin(t)/sin^4(t/2) is -2/sin²(t/2): from 60 to 90 degrees it gives 2 (4 - 2)
    // = 4. The Mott factor is taken at the middle of the interval and held constant, which fits
    // narrow intervals best.
    return scale * MottCorrection(*this, (t1 + t2) / 4) * 2 * RutherfordPrefactor(*this) * (term(t1) - term(t2));
}
