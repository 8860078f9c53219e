#include "reactions/kinematics/reactionplace.h"

#include "nucdata/compound.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"

static double GetDepth(const Compound& target, ReactionPlace place) { return 0.5 * int(place) * target.GetEntry3(); }

static double Cross(const Celement& particle, double energy, const Compound& target, double path_mgcm2)
{
    if (particle.GetZ() < 1 || path_mgcm2 <= 0 || energy <= 0) return energy;
    return GetEnergyAfterLayer(particle, energy, target, path_mgcm2);
}

double GetEnergyAtPlace(const Celement& beam, double energy, const Compound& target, ReactionPlace place)
{
    return Cross(beam, energy, target, GetDepth(target, place));
}

double GetEnergyAtDetector(const Celement& product, double energy, double angle_deg, const Compound& target,
                           ReactionPlace place)
{
    if (product.GetZ() < 1) return energy;
    const double cosine = std::abs(std::cos(DegToRad(angle_deg))), depth = GetDepth(target, place);
    if (cosine < 1e-12) return 0;
    return Cross(product, energy, target, (std::abs(angle_deg) > 90 ? depth : target.GetEntry3() - depth) / cosine);
}
