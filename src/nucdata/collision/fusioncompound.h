#pragma once

#include "nucdata/element.h"

class Compound;
class Cproj;

// The compound nucleus of projectile and target (the main element of its material, and its most frequent isotope), with
// the energies (MeV) of their fusion. It keeps the values of the last Set or Compute.
class C_fusion_compound : public Celement {
public:
    C_fusion_compound(const Cproj& projectile, const Compound& target) { Set(projectile, target); }

    void Set(const Cproj& projectile, const Compound& target);
    void Set(const Cproj& projectile);   // on the same target nucleus
    void Compute(double energy_MeVu);    // for another energy of the projectile
    void UpdateQValue();

    double GetQValue() const { return qValue; }
    double GetECM() const { return energyCm; }
    double GetExcitationEnergy() const { return excitation; }
    double GetBarrierHeight() const { return barrierHeight; }
    double GetBarrierRadius() const { return barrierRadius; }              // fm
    double GetFusionRadius() const { return fusionRadius; }                // fm
    double GetFusionCrossSection() const { return crossSection; }          // mb
    const Celement& GetProjectile() const { return projectile; }
    const Celement& GetTarget() const { return target; }
    double GetProjectileMass() const { return projectile.GetNuclearMass(); }
    double GetTargetMass() const { return target.GetNuclearMass(); }

private:
    Celement projectile, target;
    double qValue = 0, energyCm = 0, excitation = 0;
    double barrierHeight = 0, barrierRadius = 0, fusionRadius = 0, crossSection = 0;
};

C_fusion_compound& FusionCompound();    // of the program
