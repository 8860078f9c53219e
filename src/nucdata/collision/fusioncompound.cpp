#include "nucdata/collision/fusioncompound.h"

#include "nucdata/collision/basspotential.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "nucdata/targetmaterial.h"
#include "platform/novalue.h"

C_fusion_compound& FusionCompound()
{
    static C_fusion_compound compound(Projectile(), TargetMaterial());
    return compound;
}

void C_fusion_compound::Set(const Cproj& beam, const Compound& material)
{
    target = ListIsotopes(material.GetCurrentIngredient()).front().nucleus;
    Set(beam);
}

void C_fusion_compound::Set(const Cproj& beam)
{
    projectile.Assign(beam);
    Celement::Set(beam.GetZ() + target.GetZ(), beam.GetN() + target.GetN());
    UpdateQValue();
    Compute(beam.energy_MeVu);
}

void C_fusion_compound::UpdateQValue()
{
    const double masses[] = {projectile.GetMassExcess(), target.GetMassExcess(), GetMassExcess()};
    const bool known = HasValue(masses[0]) && HasValue(masses[1]) && HasValue(masses[2]);
    qValue = known ? masses[0] + masses[1] - masses[2] : NoValue;
}

void C_fusion_compound::Compute(double energy_MeVu)
{
    const double projectileMass = projectile.GetNuclearMass(), compoundMass = GetNuclearMass();
    if (!HasValue(qValue) || !(compoundMass > 0)) {
        energyCm = excitation = NoValue;
        barrierHeight = barrierRadius = fusionRadius = crossSection = 0;
        return;
    }
    energyCm = projectileMass * energy_MeVu * target.GetAtomicMass() / compoundMass;
    excitation = qValue + energyCm;
    const BassFusion fusion = BassFusionCrossSection(projectile, target, energyCm, qValue);
    barrierHeight = fusion.barrier_MeV;
    barrierRadius = fusion.barrierRadius_fm;
    fusionRadius = fusion.fusionRadius_fm;
    crossSection = fusion.crossSection_mb;
}
