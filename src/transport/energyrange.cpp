#include "beamline/blocks/block_compound.h"
#include "nucdata/matter/range.h"
#include "nucdata/momentumconversion.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "reactions/fragmentvelocity.h"
#include "transport/energyspreads.h"
#include "transport/temporarily.h"
#include "transport/transmission.h"

#include <algorithm>
#include <functional>

// Evaporation leaves the greater part of the compound nucleus. The light particles that it takes away fly otherwise.
bool IsResidueOfFusion(const Celement& nucleus)
{
    const Compound& target = Blocks().Target().material;
    const Celement &beam = Projectile(), &partner = target.GetIngredient(target.GetMainIngredient());
    const int Z = beam.GetZ() + partner.GetZ(), N = beam.GetN() + partner.GetN();
    return nucleus.GetZ() <= Z && nucleus.GetN() <= N && 2 * nucleus.GetA() > Z + N;
}

FragmentEnergyRange CalcFragmentEnergyRange(const Ccalc& record, bool withStripper)
{
    const Cproj& beam = Projectile();
    const int mechanism = record.GetMechanism();
    const Temporarily<int> itsReaction(Options().mechanism, mechanism);
    if (mechanism == Mechanism::Isol) {    // the source accelerates them; there is no target on their way
        const int charge = record.GetCharge(0);
        const double E = 0.001 * charge * beam.GetSourceVoltage() / record.GetIonMass(charge);
        return {E, E, E, E};
    }
    if (mechanism == Mechanism::FusionResidue && !IsResidueOfFusion(record)) return {};
    const BLOCK_Cible& target = Blocks().Target();
    const BLOCK_Stripper& stripper = Blocks().Stripper();
    const double T = target.GetThickness(), Ts = stripper.GetThickness();
    const bool isBeam = record.GetFlag();
    const auto fragment = [&](double E) {    // as it is made by a projectile of this energy
        return E > 0 ? ScaleEnergyByVelocity(E, FragmentVelocityRatioInTarget(beam, record, E, isBeam)) : 0;
    };
    const auto behind = [](const Celement& ion, double E, const Compound& layer, double t) {
        return GetEnergyAfterLayer(ion, E, layer, t);
    };

    const double E0 = beam.energy_MeVu;
    const double atExit = behind(beam, E0, target.material, T);
    const double E1 = behind(record, fragment(E0), target.material, T), E2 = fragment(atExit);
    FragmentEnergyRange range{std::min(E1, E2), std::max(E1, E2), 0,
                              fragment(behind(beam, E0, target.material, T / 2))};

    if (Ts > 0 && withStripper && mechanism != Mechanism::FusionResidue && mechanism != Mechanism::FusionFission) {
        const auto madeInStripper = [&](double E) {
            return E > 0 ? ScaleEnergyByVelocity(E, FragmentVelocityRatio(beam, record, E, Options().velocityMethod,
                                                                          true, stripper.material, isBeam))
                         : 0;
        };
        const double behindStripper = behind(beam, atExit, stripper.material, Ts);
        const auto [low, high] = std::minmax({behind(record, E1, stripper.material, Ts),
                                              behind(record, E2, stripper.material, Ts),
                                              behind(record, madeInStripper(atExit), stripper.material, Ts),
                                              madeInStripper(behindStripper)});
        range.lowest = low;
        range.highest = high;
    }
    range.mean = (std::max(range.lowest, 0.0) + range.highest) / 2;
    if (range.highest < range.lowest + 1e-5) {
        range.lowest = std::max(range.mean - 5e-6, 0.0);
        range.highest = range.mean + 5e-6;
    }
    return range;
}

double GetBeamEnergyAtOrigin(const Ccalc& record)
{
    const Compound& material = Blocks().Target().material;
    const double thickness = material.GetEntry3();
    const auto beamAt = [&](double depth) {
        return GetEnergyAfterLayer(Projectile(), Projectile().energy_MeVu, material, depth);
    };
    const auto leaves = [&](double depth) {
        return GetEnergyAfterLayer(record, beamAt(depth), material, thickness - depth) > 0;
    };
    const auto [first, last] = FindOpenDepths(thickness, std::ref(leaves));
    return beamAt((first + last) / 2);
}

double CalcUsefulTargetThickness(const Ccalc& record)
{
    const Temporarily<int> itsReaction(Options().mechanism, record.GetMechanism());
    const Cproj& beam = Projectile();
    const Compound& target = Blocks().Target().material;

    const bool isBeam = record.GetFlag();
    const double E0 = beam.energy_MeVu;
    const double atEntrance = ScaleEnergyByVelocity(E0, FragmentVelocityRatioInTarget(beam, record, E0, isBeam));
    // The fragment must still have this energy behind the last material. That of a light beam never has much.
    double E = std::min(0.001, 0.1 * atEntrance);
    if (BLOCK* end = FindEndOfLine()) {
        BLOCK* block = end->GetPrevEnabled();
        if (block && !block->IsBehindFaradayCup())
            for (; block && block != Blocks().First(); block = block->GetPrevEnabled()) {
                if (!block->IsMaterialBlock()) continue;
                const Compound& layer = static_cast<BLOCK_Compound*>(block)->material;
                if (layer.GetEntry3() > 0) E = GetEnergyAfterLayer(record, E, layer, -layer.GetEntry3());
            }
    }
    const double ratio = FragmentVelocityRatioInTarget(beam, record, E, isBeam);
    const double ofFragment = GetRange(record, atEntrance, target) - GetRange(record, E, target);
    const double ofBeam = GetRange(beam, E0, target) - GetRange(beam, E / (ratio * ratio), target);
    return std::max(ofBeam, ofFragment);
}
