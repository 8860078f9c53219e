/*
 * Collects the settings and data behind the secondary-reaction coefficients into one record, which
 * Base_SR compares with a fresh one to decide whether its tables must be rebuilt. An input left
 * out here would let outdated tables survive a change.
 */
#include "reactions/secondaryinputs.h"

#include "evaporation/abrasionfission.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/compound.h"
#include "nucdata/tables/mass.h"
#include "reactions/epax.h"

ModelInputs GetSecondaryInputs(const Compound& target)
{
    const OptionRecord& o = Options();
    ModelInputs inputs;
    inputs.AddBeam().AddTarget(target).Add(Masses().GetRevision());

    const bool fragmentation = o.mechanism == Mechanism::Fragmentation;
    const SecReactionFilter& f =
        fragmentation ? Settings().secReactions.fragmentation : Settings().secReactions.fission;
    inputs.Add(f.ellipse, f.NdeltaTop, f.ZdeltaTop, f.NdeltaBot, f.ZdeltaBot, f.FilterUse0, f.FilterUse1, f.FilterUse2);
    inputs.Add(o.mechanism, o.crossSectionMethod, o.secondaryCrossSection, o.NPsecondary_reactions, o.CrossSection_FitFile);
    inputs.Add(o.EPAX_p_Norm, o.EPAX_p_Un, o.EPAX_p_Up0, o.EPAX_p_Up1, o.EPAX_p_Up2, o.EPAX_p_H);

    // Entries for other mechanisms are skipped, so editing those does not force a rebuild.
    if (o.CrossSection_FitFile)
        for (const Ccross& entry : UserCrossSections().GetEntries())
            if (entry.reaction == o.mechanism) inputs.Add(entry.nucleus.GetCode(), entry.value);

    // Decay, fusion and fast-stage settings count for fragmentation only with abrasion-ablation;
    // other methods stop here.
    if (fragmentation && o.crossSectionMethod != AbrasionAblationMethod) return inputs;
    inputs.AddDecay().AddFusion().Add(o.AA_fast);
    if (fragmentation) return inputs;
    inputs.AddFission();
    // The check keeps the difference a valid index of a region.
    if (Mechanism::IsAbrasionFission(o.mechanism))
        inputs.AddFissileNucleus(AbrasionFissionRegions().nuclei[o.mechanism - Mechanism::AbrasionFissionLow]);
    return inputs;
}
