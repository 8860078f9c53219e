#include "evaporation/modelinputs.h"

#include "evaporation/fissilenucleus.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/tables/mass.h"
#include "nucdata/targetmaterial.h"

ModelInputs& ModelInputs::AddBeam()
{
    const Cproj& beam = Projectile();
    return Add(beam.GetZ(), beam.GetA(), beam.energy_MeVu);
}

ModelInputs& ModelInputs::AddTarget(const Compound& target)
{
    for (int i = 0; i < Compound::MaxIngredients; ++i)
        if (target.IsIngredientUsed(i))    // the mass tells an isotope from the natural mixture
            Add(target.GetIngredientZ(i), target.GetIngredientA(i), target.GetIngredientAtoms(i), target.GetIngredientMass(i));
    return Add(target.GetMainIngredient(), target.IsGas());
}

ModelInputs& ModelInputs::AddSlowingDown()
{
    return Add(TargetMaterial().GetEntry3(), TargetMaterial().GetDensity(), Options().energyLossMethod);
}

ModelInputs& ModelInputs::AddDecay()
{
    evaporation = Settings().evaporation;
    breakup = Options();
    return Add(Options().FissionBarrierMode, Options().FissionBarrierFactor, Masses().GetRevision());
}

ModelInputs& ModelInputs::AddFusion()
{
    fusion = Options();
    return *this;
}

ModelInputs& ModelInputs::AddFission()
{
    const OptionRecord& o = Options();
    Add(o.OddEvenCorrections, o.PostScissionEvaporation, o.FisTXEmethod, o.Fis_f, o.FisEXsigma, o.FisCS_Global);
    Add(o.DeexcitFunctionPoints);
    if (o.DeexcitFunctionPoints == 2) Add(o.FisEXmanually, o.FisCSmanually);
    for (const FissionShell& shell : o.shellSet) Add(shell.N, shell.dU, shell.C, shell.cpol, shell.width);
    return *this;
}

ModelInputs& ModelInputs::AddFissileNucleus(const FissileNucleus& nucleus)
{
    return Add(nucleus.GetCode(), nucleus.crossSection_mb, nucleus.excitation_MeV, nucleus.width_MeV);
}
