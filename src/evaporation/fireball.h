#pragma once

#include <vector>

class Celement;

// Abrasion: target and projectile as spheres with sharp edges, where the target punches out what stands in its way.
// The impact parameter decides how many nucleons remain. Mass numbers given here are those of the remaining nucleus.
// Bowman, Swiatecki, Tsang, LBL-2908 (1973); Gosset et al., PRC 16 (1977) 629.
class Fireball {
public:
    // Which surface energy the excited surface gets: the two models have an option each.
    enum class Use { Abrasion, FragmentVelocity };

    explicit Fireball(Use use = Use::Abrasion) : use(use) {}

    // Follows the projectile, the main element of the target and the options; does nothing when they are the same.
    void Update();
    void Set(const Celement& projectile, const Celement& target, double energy_MeVu, bool scaleToReactions);

    int GetProjectileA() const { return projectileA; }
    int GetProjectileZ() const { return projectileZ; }
    double GetMaxImpactParameter() const { return radiusSum_fm * scale; }    // where nothing is cut off any more

    // fm; -1 when not even a central collision leaves so few nucleons.
    double GetImpactParameter(double remainingA) const;
    // Cross section (mb) for a prefragment of this mass.
    double GetRingCrossSection(int remainingA) const;

    // What the cut does to the prefragment.
    struct Cut {
        double surfaceExcess_fm2;    // more surface than a sphere of its volume
        double distortion;           // factor on the surface energy for deep cuts
        double chordProjectile_fm;   // path of the target inside the projectile, along and across the beam
        double chordTarget_fm;
        double friction_MeV;         // energy from friction along that path
        double surfaceEnergy_MeV;    // surface coefficient x excess x distortion
    };
    Cut GetCut(double remainingA) const;

private:
    double Sample(const std::vector<double>& curve, double impactParameter_fm) const;

    Use use;
    int projectileA = 0, projectileZ = 0, targetA = 0, targetZ = 0;
    double energy_MeVu = 0;
    bool scaled = false;
    double radiusProjectile_fm = 0, radiusTarget_fm = 0, radiusSum_fm = 0;
    double scale = 1;                        // rings add up to the total reaction cross section
    double step_fm = 0;
    std::vector<double> remaining;           // mass left, by unscaled impact parameter
    std::vector<double> surfaceExcess;
};

// Of a sphere with a sharp edge and the volume of the nucleus, fm.
double SharpRadius(int A);

// The geometries of the program, brought up to date by every call.
Fireball& AbrasionGeometry();
Fireball& VelocityGeometry();                // for fragment velocities and momentum widths

// Cross section (mb) of the collisions that leave this mass.
double AbrasionRingCrossSection(const Fireball& geometry, int remainingA);

// Chance that the nucleons left are these: Z protons and N neutrons out of the projectile.
double AbrasionHypergeometricFactor(int Z, int N, int projectileZ, int projectileN);
