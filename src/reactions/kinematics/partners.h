#pragma once

#include "nucdata/element.h"

#include <array>

enum class ReactionKind { TwoBody = 0, Scattering = 1, Breakup = 2 };

// Who takes part in B(A,C)D, or in the break-up of A. C and D may be neutrons or photons, and so may A.
struct ReactionPartners {
    static constexpr int A = 0, B = 1, C = 2, D = 3;

    // Each finds D, and changes a C that cannot be made: to A itself, in a break-up to A less a neutron.
    // A break-up that leaves A whole emits a photon, unless a particle is wanted.
    enum class Emitted { Anything, Particle };
    void DeriveResidual(Emitted emitted = Emitted::Anything);
    void DeriveTwoBodyResidual();    // here C may take all nucleons: a capture

    double GetMassExcess(int partner) const;    // MeV; 0 for the target of a break-up, NoValue when unknown
    double GetQValue() const;                   // MeV, with the excitations; NoValue without a mass
    bool EmitsGamma() const { return nuclei[D].IsGamma(); }

    std::array<Celement, 4> nuclei;
    std::array<double, 4> excitation_MeV = {};
    ReactionKind kind = ReactionKind::TwoBody;
};

inline Celement MakeParticle(int Z, int N) { return Celement(Z, N, -1, false); }    // Z may be 0
