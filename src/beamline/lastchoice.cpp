#include "beamline/lastchoice.h"

#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"

ReactionKey GetReactionKey()
{
    const Cproj& beam = Projectile();
    return {DocumentNumber(), Options().mechanism, beam.GetZ(), beam.GetN(), beam.energy_MeVu, TargetMaterial().BuildFormula()};
}

FragmentKey GetFragmentKey() { return {GetReactionKey(), SettingFragment().GetZ(), SettingFragment().GetN()}; }
