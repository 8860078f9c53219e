#include "reactions/reactionline.h"

#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "nucdata/targetmaterial.h"
#include "platform/text.h"

std::string GetReactionLine(const std::string& target, const std::string& product, int nameFormat)
{
    return Format("%s(%.1f MeV/u) + %s -> %s", Projectile().GetName(nameFormat).c_str(), Projectile().energy_MeVu,
                  target.c_str(), product.c_str());
}

std::string GetReactionLine(BeamMark mark)
{
    const Creglage& fragment = SettingFragment();
    const char* beam = mark == BeamMark::On && fragment.IsBeam() ? "[beam]" : "";
    return GetReactionLine(TargetMaterial().GetTitle(0), fragment.GetName() + beam);
}

std::string GetCollisionText() { return Projectile().GetName() + " + " + TargetMaterial().GetTitle(0); }
