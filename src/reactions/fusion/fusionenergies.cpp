#include "reactions/fusion/fusionenergies.h"

#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/text.h"

ThinTargetFusion::ThinTargetFusion() : compound(Projectile(), setup.target)
{
    setup.thickness_mgcm2 = 0.01;
    // The compound nucleus takes all the momentum of the beam, whatever mechanism the experiment has.
    setup.velocityRatio = compound.GetProjectileMass() / compound.GetNuclearMass();
}

double ThinTargetFusion::GetBeamEnergy(int quantity, double value) const
{
    if (!(value > 0) || (quantity == FusionEnergy::ResiduePerNucleon && value > RangeEnergyGrid.back())) return 0;
    const double projectile_u = compound.GetProjectileMass();
    const double reduced_u = projectile_u * compound.GetTargetMass() / compound.GetNuclearMass();
    double energy = value;
    switch (quantity) {
        case FusionEnergy::Beam: energy = value / projectile_u; break;
        case FusionEnergy::CentreOfMass: energy = value / reduced_u; break;
        case FusionEnergy::Excitation:
            energy = HasValue(compound.GetQValue()) ? (value - compound.GetQValue()) / reduced_u : 0;
            break;
        case FusionEnergy::Recoil: energy = value / (projectile_u - reduced_u); break;
        case FusionEnergy::ResiduePerNucleon:
            // backwards through stripper and target
            if (const double stripper = setup.stripper.GetEntry3(); stripper > 0)
                energy = GetEnergyAfterLayer(setup.residue, energy, setup.stripper, -stripper);
            energy = GetEnergyAfterLayer(setup.residue, energy, setup.target, -setup.thickness_mgcm2);
            energy /= setup.velocityRatio * setup.velocityRatio;
    }
    return energy > 0 && energy <= RangeEnergyGrid.back() ? energy : 0;
}

FusionEnergies ThinTargetFusion::Calculate(double beam_MeVu) const
{
    FusionSetup atEnergy = setup;
    atEnergy.energy_MeVu = beam_MeVu;
    std::array<FusionDepth, 3> depths;
    CalcFusionAtTargetDepths(atEnergy, depths);
    const FusionDepth& front = depths.front();
    C_fusion_compound formed = compound;
    formed.Compute(beam_MeVu);
    const double beam_MeV = compound.GetProjectileMass() * beam_MeVu;
    return {{beam_MeVu, beam_MeV, front.eCm_MeV, front.excitation_MeV, beam_MeV - front.eCm_MeV,
             front.residueEnergy_MeVu},
            front.fusion_mb, front.residueCharge, formed.GetFusionRadius()};
}

std::string ThinTargetFusion::GetLine(double beam_MeVu) const
{
    return Format("%s(%s MeV/u) + %s -> %s *  -> %s", setup.projectile.GetName().c_str(),
                  beam_MeVu > 0 ? Format("%.1f", beam_MeVu).c_str() : "0", setup.target.BuildFormula().c_str(),
                  compound.GetName().c_str(), setup.residue.GetName().c_str());
}

std::string GetChargeModelWarning(double energy_MeVu)
{
    const int model = Options().chargeModel;
    if (!(energy_MeVu > 0)) return "";
    const double lowest = ChargeModels[model].lowest_MeVu, highest = ChargeModels[model].highest_MeVu;
    if (energy_MeVu < lowest)
        return Format("Charge-state model %d holds only above %g MeV/u;\nmodel 5 is for slow ions", model, lowest);
    if (energy_MeVu > highest)
        return Format("Charge-state model %d holds only below %g MeV/u;\nthis ion is faster", model, highest);
    return "";
}
