#include "reactions/kinematics/fragmentpair.h"

#include "evaporation/fissilenucleus.h"
#include "evaporation/fissioncs.h"
#include "nucdata/collision/basspotential.h"
#include "nucdata/kinematics.h"
#include "platform/options.h"
#include "platform/text.h"
#include "platform/user.h"
#include "plotdata/samplecurve.h"
#include "reactions/fragmentwidth.h"
#include "reactions/kinematics/reactionplace.h"
#include "reactions/reactioncinematique.h"

#include <map>

static FissileNucleus GetFissileNucleus(const ReactionCinematique& r)
{
    const Celement nucleus(static_cast<int>(r.GetCompoundZ()), static_cast<int>(r.GetCompoundN()));
    return FissileNucleus(nucleus, 1, r.breakup ? r.a.GetExcitationEnergy() : std::max(r.GetCompoundExcitation(), 0.));
}

PairExcitation GetSystematicExcitation(const ReactionCinematique& r)
{
    const FissileNucleus nucleus = GetFissileNucleus(r);
    FissionCS fission(nucleus, Mechanism::FusionFission);
    fission.SetExcitationEnergy(nucleus.excitation_MeV);
    fission.ComputeMassYields();    // shells make compact fragments
    const FissionCS::Shares shares = fission.ShareFragmentExcitation(r.c);
    // A single nucleon has no states to take its share.
    const double total = shares.fragment_MeV + shares.partner_MeV;
    if (r.c.GetA() < 2 || r.d.GetA() < 2) return {r.c.GetA() < 2 ? 0 : total, r.d.GetA() < 2 ? 0 : total};
    return {shares.fragment_MeV, shares.partner_MeV};
}

static void SetExcitation(ReactionCinematique& r, PairExcitation excitation)
{
    r.c.SetExcitationEnergy(excitation.c);
    r.d.SetExcitationEnergy(excitation.d);
    r.Solve(r.beamEnergy);
}

void ExciteFragments(ReactionCinematique& r, PairExcitation excitation)
{
    SetExcitation(r, excitation);
    for (const int product : {0, 1}) r.EvaporateProduct(nullptr, product);
}

double GetFinalKineticEnergy(const ReactionCinematique& r)
{
    if (!r.IsPossible()) return NoValue;
    return r.GetFinalFragment(0).nucleus.GetNuclearMass() * r.cmC.GetEnergyPerNucleon() +
           r.GetFinalFragment(1).nucleus.GetNuclearMass() * r.cmD.GetEnergyPerNucleon();
}

EmissionBroadening GetEmissionBroadening(const ReactionCinematique& reaction, const Compound* target)
{
    const Celement& final = reaction.GetFinalFragment(0).nucleus;
    if (reaction.c.GetA() <= final.GetA()) return {};
    ReactionCinematique r = reaction;
    if (target) r.Solve(std::max(GetEnergyAtPlace(r.a, r.beamEnergy, *target, ReactionPlace::Middle), 1e-5));
    if (!r.IsPossible()) return {};
    r.SolveAtAngle(90);

    // A kick sigma in the fragment's own frame: along its path it changes the laboratory energy by beta gamma sigma,
    // across it the direction.
    const double sigma = ThermalMomentumWidth(r.c, final, r.c.GetExcitationEnergy());
    const double betaGamma = r.c.GetMomentum() / r.c.GetRestEnergy(), mass_u = final.GetNuclearMass();
    return {betaGamma * sigma / mass_u, 1000 * std::atan2(sigma, betaGamma * mass_u * MassUnit_MeV)};
}

// ---------------------------------------------------------------- all splits

namespace {

// All NoValue for a split that has no mass or no energy.
struct Split {
    double systematicTke = NoValue, tke = NoValue;
    PairExcitation excitation{NoValue, NoValue};
    double lightNucleons = NoValue, heavyNucleons = NoValue, nucleons = NoValue;
};

Split CalcSplit(const ReactionCinematique& r, const FissileNucleus& nucleus, const Celement& light,
                const Celement& heavy)
{
    ReactionCinematique split(r.beamEnergy, nucleus, nucleus.excitation_MeV, r.b, 0, light, 0, heavy, 0, true);
    if (!split.HasMasses()) return {};
    const PairExcitation excitation = GetSystematicExcitation(split);
    SetExcitation(split, excitation);
    if (!split.IsPossible()) return {};
    ExciteFragments(split, excitation);
    const double first = split.GetFinalFragment(0).evaporatedNucleons;
    const double second = split.GetFinalFragment(1).evaporatedNucleons;
    return {CoulombBarrierFromRadii(light, heavy), GetFinalKineticEnergy(split), excitation, first, second,
            first + second};
}

void SetTextLines(Plot& plot, const ReactionCinematique& r, const FissileNucleus& nucleus)
{
    const OptionRecord& options = Options();
    const auto& [first, second] = options.shellSet;
    plot.lines[0] = Format("Excitation energy: %.1f MeV;      TXEmethod: %1d%s   Shells: N1={%d,%.2f,%.2f},  "
                           "N2={%d,%.2f,%.2f}",
                           nucleus.excitation_MeV, options.FisTXEmethod,
                           options.FisTXEmethod == 1 ? Format(" (f=%.4f);", options.Fis_f).c_str() : ";", first.N,
                           first.dU, first.C, second.N, second.dU, second.C);
    plot.lines[1] = "assuming an unchanged charge density to get a fragment neutron number";
    plot.lines[2] = "no shells and pairing corrections for TKE(Wilkins)";
    if (!r.breakup) plot.lines[2] += ";  suggesting Fusion-Fission reaction";
}

}    // namespace

Plot MakeFissionTkePlot(const ReactionCinematique& r, RunMonitor& monitor)
{
    const FissileNucleus nucleus = GetFissileNucleus(r);
    const int Z = nucleus.GetZ(), N = nucleus.GetN();
    std::vector<Curve> energies{Curve("TKE systematics (Wilkins) [A]"), Curve("TKE from calculations [B]"),
                                Curve("Excitation Energy (Light) from [B]"),
                                Curve("Excitation Energy (Heavy) from [B]")};
    std::vector<Curve> nucleons{Curve("<d_n> - from light fragment"), Curve("<d_n> - from heavy fragment"),
                                Curve("<d_n> - sum")};
    std::map<int, Split> known;    // by the light fragment: half of the splits come twice
    for (int z = 2; z <= Z - 2; ++z) {
        monitor.Report((z - 2) * 100 / (Z - 3), "");
        const int n = static_cast<int>(double(z) * N / Z + (z > Z - z ? 0.5 : 0));    // unchanged charge density
        Celement light(z, n), heavy(Z - z, N - n);
        if (heavy.GetN() < light.GetN()) std::swap(light, heavy);
        const auto [entry, isNew] = known.try_emplace(light.GetCode());
        if (isNew) entry->second = CalcSplit(r, nucleus, light, heavy);
        const Split& s = entry->second;
        const double left[] = {s.systematicTke, s.tke, s.excitation.c, s.excitation.d};
        const double right[] = {s.lightNucleons, s.heavyNucleons, s.nucleons};
        for (int i = 0; i < 4; ++i) energies[i].Add(z, left[i]);
        for (int i = 0; i < 3; ++i) nucleons[i].Add(z, right[i]);
    }

    Plot plot{PlotKind::Curves, "TKE and <d_n> of fissioning nucleus: " + nucleus.GetName(10) + "*"};
    plot.wide = true;
    const AxisScale zAxis{"Z (Atomic number)", {2, Z - 2.}};
    const ValueRange emitted = GetYRange(nucleons);
    TMyPlot& left = plot.AddPane({0, 1000, 500, 0});
    left.SetupAxes(zAxis, {"Energy (MeV)", {0, std::max(GetYRange(energies).high, 1.)}}, Headroom::Wide);
    left.SetCurves(std::move(energies));
    TMyPlot& right = plot.AddPane({500, 1000, 1000, 0});
    right.SetupAxes(zAxis, {"Average number of evaporated nucleons",
                            emitted.high > 0 ? ValueRange{0.9 * emitted.low, emitted.high} : ValueRange{0, 1}},
                    Headroom::Slight);
    right.SetCurves(std::move(nucleons));
    for (TMyPlot& pane : plot.panes) pane.xMarker = MarkBetween(r.c.GetZ(), r.d.GetZ(), 1e-5);
    SetTextLines(plot, r, nucleus);
    return plot;
}
