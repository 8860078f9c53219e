#pragma once

class Celement;
class Compound;

// Velocity of a reaction product over the velocity of the projectile. Energies in MeV per mass unit.

// Codes of the option "V calculation"; CompoundVelocity is that of a compound nucleus.
enum VelocityMethod {
    ConstantVelocity = 0, BorrelVelocity = 1, RamiVelocity = 2, ConvolutionVelocity = 3, TwoBodyVelocity = 4,
    MorrisseyVelocity = 5, CompoundVelocity = 10
};

// By the method given, in a material. Never below the centre-of-mass velocity; with the two-body limit (and the option
// for it) not above that of a two-body reaction. 1 for the primary beam and where the kinematics of the mechanism (fission,
// two-body) brings the velocities itself.
double FragmentVelocityRatio(const Celement& projectile, const Celement& fragment, double energy_MeVu, int method,
                             bool twoBodyLimit, const Compound& material, bool isBeam = false);

// By the method of the options, in the production target.
double FragmentVelocityRatioInTarget(const Celement& projectile, const Celement& fragment, double energy_MeVu,
                                     bool isBeam = false);

// A model's velocity for a fragment of the beam, with the shift by picked-up nucleons and the two-body limit as the
// options ask for them.
double CorrectVelocityRatio(double ratio, const Celement& fragment, double energy_MeVu);

// The mass whose new surface slows a fragment down in the model of Rami: its own, or that of its prefragment.
double GetRamiMass(const Celement& projectile, const Celement& fragment);
// By one method in the production target, without the two-body limit.
double RamiVelocityRatio(const Celement& fragment, double energy_MeVu);
double MorrisseyVelocityRatio(const Celement& projectile, const Celement& fragment, double energy_MeVu);
double TwoBodyVelocityRatio(double energy_MeVu, const Celement& projectile, const Celement& target,
                            const Celement& fragment, const Celement& residue, double angle_deg);
// With what is left of projectile and target, such as a neutron. Where that is nothing, it is elastic scattering.
double TwoBodyVelocityRatio(double energy_MeVu, const Celement& projectile, const Celement& target,
                            const Celement& fragment, double angle_deg);
