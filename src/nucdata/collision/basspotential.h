#pragma once

class Celement;
class distribution;

// Coulomb barriers and the potential between two nuclei that fuse. Distances in fm, energies in MeV, cross sections
// in mb.

// 1/(1 + exp x), exactly 0 for x > 100 and 1 for x < -25.
double FermiFunction(double x);

// Coulomb barrier of two touching nuclei.
double CoulombBarrierSimple(const Celement& a, const Celement& b);
double CoulombBarrierSimple(int z1, int a1, int z2, int a2);

// Coulomb energy of two elongated fragments at scission: the systematics of their total kinetic energy.
double CoulombBarrierFromRadii(const Celement& a, const Celement& b);
double CoulombBarrierFromRadii(int z1, int a1, int z2, int a2);

// Nuclear part of the potential: the proximity form of Bass, or Woods and Saxon.
struct NuclearWell {
    bool woodsSaxon = false;
    double depth_MeV = 105, radius_fm = 1.12, diffuseness_fm = 0.75;    // of Woods and Saxon; R = radius (A1^1/3 + A2^1/3)
};
NuclearWell GetNuclearWell();    // as the fusion options say

// Barrier of one partial wave. Where the potential has no pocket any more, the values are those at the touching
// distance.
struct FusionBarrier {
    double height_MeV = 0, radius_fm = 0;
    bool hasPocket = false;
};

// Potential between the centres of two spherical nuclei.
class FusionPotential {
public:
    FusionPotential(int z1, int a1, int z2, int a2, const NuclearWell& well = {});

    double Nuclear(double r_fm) const;
    double Coulomb(double r_fm) const;
    double Centrifugal(double r_fm, double l) const;
    double Total(double r_fm, double l) const { return Nuclear(r_fm) + Coulomb(r_fm) + Centrifugal(r_fm, l); }

    double TouchingRadius() const { return touching_fm; }    // sum of the two half-density radii
    FusionBarrier Barrier(double l) const;
    // Where an incoming partial wave turns back; the touching distance when its energy (MeV) lies above the barrier.
    double OuterTurningPoint(double energy_MeV, double l) const;
    // Sharp cut-off fusion cross section (mb) and the distance that limits it.
    double ClassicalCrossSection(double eCm_MeV, const FusionBarrier& barrier, double* radius_fm = nullptr) const;

private:
    NuclearWell well;
    double zz, touching_fm, strength_fm, wellRadius_fm, centrifugal_MeVfm2;
};

struct BassFusion {
    double barrier_MeV = 0;
    double fusionRadius_fm = 0;     // where the cross section is taken
    double barrierRadius_fm = 0;    // where the potential has its maximum
    double crossSection_mb = 0;     // of the chosen shape
    double classical_mb = 0;        // sharp cut-off: 0 below the barrier
    double quantum_mb = 0;          // parabolic barriers of a BarrierSpread: smooth through them
};

enum class BarrierTransmission { Classical = 0, QuantumMechanical = 1 };

// Fusion of two nuclei at the centre-of-mass energy. All cross sections are 0 when eCm + Q is not positive or eCm lies
// below a tenth of the interaction barrier. The curves, when given, are filled over the distance between the centres:
// cross section ("BassCS", mb) and potential at L = 0 ("BassV", MeV).
BassFusion BassFusionCrossSection(const Celement& projectile, const Celement& target, double eCm_MeV, double q_MeV,
                                  BarrierTransmission shape, distribution* crossSectionCurve = nullptr,
                                  distribution* potentialCurve = nullptr);
// With the shape chosen in the fusion options.
BassFusion BassFusionCrossSection(const Celement& projectile, const Celement& target, double eCm_MeV, double q_MeV);
