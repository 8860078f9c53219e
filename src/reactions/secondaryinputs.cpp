#include "reactions/secondaryinputs.h"

#include "evaporation/abrasionfission.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/tables/mass.h"
#include "reactions/epax.h"

SecondaryInputs::SecondaryInputs(const Compound& target)
{
    const OptionRecord& o = Options();
    const Cproj& beam = Projectile();
    Add(beam.GetZ(), beam.GetA(), static_cast<float>(beam.energy_MeVu), Masses().GetRevision());
    for (int i = 0; i < Compound::MaxIngredients; ++i)
        if (target.IsIngredientUsed(i))
            Add(target.GetIngredientZ(i), target.GetIngredientA(i), target.GetIngredientAtoms(i));

    const bool fragmentation = o.mechanism == Mechanism::Fragmentation;
    const SecReactionFilter& f =
        fragmentation ? Settings().secReactions.fragmentation : Settings().secReactions.fission;
    Add(f.ellipse, f.NdeltaTop, f.ZdeltaTop, f.NdeltaBot, f.ZdeltaBot, f.FilterUse0, f.FilterUse1, f.FilterUse2);
    Add(o.mechanism, o.crossSectionMethod, o.secondaryCrossSection, o.NPsecondary_reactions, o.CrossSection_FitFile);
    Add(o.EPAX_p_Norm, o.EPAX_p_Un, o.EPAX_p_Up0, o.EPAX_p_Up1, o.EPAX_p_Up2, o.EPAX_p_H);

    if (o.CrossSection_FitFile)
        for (const Ccross& entry : UserCrossSections().GetEntries())
            if (entry.reaction == o.mechanism) Add(entry.nucleus.GetCode(), entry.value);

    if (fragmentation && o.crossSectionMethod != AbrasionAblationMethod) return;
    evaporation = Settings().evaporation;
    breakup = o;
    fusion = o;
    Add(o.AA_fast, o.FissionBarrierMode, o.FissionBarrierFactor);
    if (!fragmentation) AddFission();
}

void SecondaryInputs::AddFission()
{
    const OptionRecord& o = Options();
    Add(o.OddEvenCorrections, o.PostScissionEvaporation, o.FisTXEmethod, o.Fis_f, o.FisEXsigma, o.FisCS_Global);
    Add(o.DeexcitFunctionPoints, o.FisEXmanually, o.FisCSmanually);
    for (const FissionShell& shell : o.shellSet) Add(shell.N, shell.dU, shell.C, shell.cpol, shell.width);
    if (!Mechanism::IsAbrasionFission(o.mechanism)) return;
    const FissileNucleus& region = AbrasionFissionRegions().nuclei[o.mechanism - Mechanism::AbrasionFissionLow];
    Add(region.GetCode(), region.crossSection_mb, region.excitation_MeV, region.width_MeV);
}
