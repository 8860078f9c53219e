/*
 * Keeps the four partners of a reaction consistent: D follows from A, B and C by conservation of
 * protons and neutrons, and the Q value from mass excesses and excitations.
 */
#include "reactions/kinematics/partners.h"

#include "nucdata/tables/mass.h"
#include "platform/novalue.h"

void ReactionPartners::DeriveResidual(Emitted emitted)
{
    auto& [a, b, c, d] = nuclei;
    if (kind == ReactionKind::Breakup) {
        const int Z = a.GetZ() - c.GetZ(), N = a.GetN() - c.GetN();
        const bool possible = Z >= 0 && N >= 0 && (Z + N > 0 || emitted == Emitted::Anything);
        // If C does not fit into A, a single neutron is split off instead: 9Be with C = 10Be
        // becomes 8Be + n.
        if (!possible) c = MakeParticle(a.GetZ(), a.GetN() - 1);
        d = possible ? MakeParticle(Z, N) : MakeParticle(0, 1);
        return;
    }
    DeriveTwoBodyResidual();
    if (kind == ReactionKind::Scattering || d.IsGamma()) c = a, d = b;
}

void ReactionPartners::DeriveTwoBodyResidual()
{
    auto& [a, b, c, d] = nuclei;
    const int Z = a.GetZ() + b.GetZ() - c.GetZ(), N = a.GetN() + b.GetN() - c.GetN();
    // A residual outside the table of nuclides falls back to the elastic channel.
    if (Z >= 0 && Z <= MaxZ && N >= 0 && N <= MaxN) d = MakeParticle(Z, N);
    else c = a, d = b;
}

double ReactionPartners::GetMassExcess(int partner) const
{
    if (nuclei[partner].IsGamma() || (partner == B && kind == ReactionKind::Breakup)) return 0;
    return GetNuclideMassExcess(nuclei[partner]);
}

double ReactionPartners::GetQValue() const
{
    double energy[4];
    for (const int i : {A, B, C, D}) {
        // One unknown mass makes the whole Q value unknown.
        if (!HasValue(energy[i] = GetMassExcess(i))) return NoValue;
        if (i != B || kind != ReactionKind::Breakup) energy[i] += excitation_MeV[i];
    }
    return (energy[A] - energy[C]) + (energy[B] - energy[D]);    // exactly 0 for elastic scattering
}
