#include "reactions/fusiondepths.h"

#include "beamline/blocks/block_compound.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "nucdata/targetmaterial.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/reactionnew.h"

std::array<FusionDepth, 3>& FusionDepthTable()
{
    static std::array<FusionDepth, 3> table;
    return table;
}

FusionSetup::FusionSetup()
    : projectile(Projectile()), residue(SettingFragment()), energy_MeVu(Projectile().energy_MeVu),
      target(TargetMaterial()), stripper(Blocks().Stripper().material), thickness_mgcm2(target.GetEntry3()),
      velocityRatio(FragmentVelocityRatio(projectile, residue, energy_MeVu, CompoundVelocity, false, target))
{
}

void CalcFusionAtTargetDepths() { CalcFusionAtTargetDepths(FusionSetup(), FusionDepthTable()); }

void CalcFusionAtTargetDepths(const FusionSetup& setup, std::array<FusionDepth, 3>& table)
{
    const auto& [projectile, residue, beamEnergy, target, stripper, thickness, ratio] = setup;
    const double stripperThickness = stripper.GetEntry3();

    ReactionNew reaction(projectile, ListIsotopes(target.GetCurrentIngredient()).front().nucleus, beamEnergy);
    for (int i = 0; i < 3; ++i) {
        const double depth = 0.5 * i * thickness;
        const double energy = GetEnergyAfterLayer(projectile, beamEnergy, target, depth);
        reaction.SetEnergy(energy);

        FusionDepth& row = table[i];
        row.energy_MeVu = reaction.energy_MeVu;
        row.eCm_MeV = reaction.eCm;
        row.excitation_MeV = reaction.excitation;
        row.capture_mb = reaction.fusion.crossSection_mb;
        row.formationProbability = reaction.formationProbability;
        row.fusion_mb = row.capture_mb * row.formationProbability;

        double after = GetEnergyAfterLayer(residue, row.energy_MeVu * ratio * ratio, target, thickness - depth);
        if (stripperThickness > 0) after = GetEnergyAfterLayer(residue, after, stripper, stripperThickness);
        row.residueEnergy_MeVu = after;
        row.residueCharge = CalcChargeStateDistribution(residue, after, stripperThickness > 0 ? stripper : target);
    }
}
