#pragma once

#include "nucdata/element.h"

class distribution;

// Momentum distributions of reaction products (MeV/c, one sigma of one component, in the frame of the projectile unless
// stated). Energies in MeV per mass unit.

// Codes of the option "Method v-sigma".
enum WidthMethod { GoldhaberWidth = 0, MorrisseyWidth = 1, FriedmanWidth = 2, ConvolutionWidth = 3 };

// Parallel width by a method for the present beam and mechanism; 0 for the beam itself and for mechanisms 2 to 8, whose
// kinematics brings the spread. Method 3 comes with the Lorentz factor.
double MomentumWidthByMechanism(const Celement& fragment, int method, bool corrections, bool isBeam);
// By the method of the options, with their corrections.
double MomentumWidthDefaultModel(const Celement& fragment, bool isBeam);

// Width perpendicular to the beam, widened by the orbital deflection. The parallel width on request.
double PerpendicularMomentumWidth(const Celement& fragment, bool isBeam, double* parallelWidth = nullptr);
inline double FragmentMomentumWidthTotal(const Celement& fragment, bool isBeam, double* reactionWidth = nullptr)
{
    return PerpendicularMomentumWidth(fragment, isBeam, reactionWidth);
}

// A width coefficient corrected for the Coulomb energy (0) or the projectile mass (1). With useOptions only if switched on.
double MomentumWidthCorrection(int which, double width_MeVc, bool useOptions);

// Spread of the momentum of the removed nucleons among the others, per unit of the width of one.
double StatisticalFactor(int projectileA, int fragmentA);

// Goldhaber, Phys. Lett. B 53 (1974) 306, with the coefficient of the options.
double GoldhaberMomentumWidth(int projectileA, int fragmentA);

// Friedman, Phys. Rev. C 27 (1983) 569: width from the tail of the removed cluster at the surface of the fragment. Mass and
// charge of what stays, and the energy that separates both (MeV).
double FriedmanMomentumWidth(double mass, double charge, int projectileA, int projectileZ, double separation_MeV,
                             bool coulomb);

// Of the product of an evaporation chain, from the recoil of the emitted particles.
double ThermalMomentumWidth(const Celement& excited, const Celement& final, double excitation_MeV);

// Distance of peak and mean of an asymmetric momentum distribution, as part of the beam velocity.
double RelativeVelocityWidth(const Celement& fragment, double energy_MeVu, double width_MeVc);

// Energy that separates the fragment from the projectile: what binds the removed nucleons, and the surface of the cut.
struct SeparationEnergy {
    double qValue_MeV, surface_MeV;
    double Get(int mode) const;    // 0 Q value, 1 surface, 2 both; at least 0.1 MeV
};
SeparationEnergy GetSeparationEnergy(const Celement& fragment);

// What stays of the projectile in the model of Friedman: the fragment or, with the option for it, its prefragment.
struct FriedmanCore {
    Celement nucleus;
    double mass, charge;    // of a prefragment the means, which lie between whole numbers
    SeparationEnergy separation;
};
FriedmanCore GetFriedmanCore(const Celement& fragment);

// Symmetry around half the projectile mass: a lighter fragment moves like the heavy rest of the projectile. A heavier one is
// returned as it is.
Celement GetHeavyPartner(const Celement& projectile, const Celement& fragment);

// Convolution model: a Gaussian from the abraded nucleons folded with a tail to low momenta from friction.
struct ConvolutionResult {
    double peakRatio = 1, meanRatio = 1;    // velocity over that of the beam
    double width = 0;                       // FWHM/2.355; all widths with the Lorentz factor
    double tau = 0;                         // slope of the tail, MeV/c
    double separationEnergy = 0;            // MeV
    double rightWidth = 0, leftWidth = 0;
    double fwhm = 0;
    double peakMomentum = 0;                // MeV/c

    double GetAsymmetry() const;            // percent by which the left width exceeds the mean of both; NoValue without any
};

// Its terms (MeV/c, laboratory): where the tail starts, the width of the Gaussian and the slope of the tail.
struct ConvolutionTerms {
    double start, sigma, tau;
};
ConvolutionTerms GetConvolutionTerms(const Celement& fragment, double energy_MeVu);
// Momentum distribution (MeV/c, laboratory) of the fragment by the convolution model. Symmetry around half the
// projectile mass: 0 no, 1 yes, -1 as the options say.
distribution FragmentMomentumDistribution(const Celement& fragment, double energy_MeVu, int symmetry = -1,
                                          ConvolutionResult* result = nullptr);
// The mode says where the separation energy comes from, as in SeparationEnergy::Get; -1 as the options say.
ConvolutionResult GetConvolutionResult(const Celement& fragment, double energy_MeVu, int symmetry = -1, int mode = -1);
