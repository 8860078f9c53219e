#include "montecarlo/line/raytarget.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/optics/lineoptics.h"
#include "montecarlo/reaction/fragmentreaction.h"
#include "montecarlo/reaction/twobodyreaction.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "transport/chargestates.h"

#include <numbers>

enum { Target, Stripper };

RayTarget::Foil::Foil(BLOCK_Compound_CS& block, const Ccalc& nucleus, double energy_MeVu, double highestEnergy_MeVu)
    : thickness_mgcm2(Options().mechanism == Mechanism::Isol ? 0 : block.GetThickness()),
      defect_mgcm2(Options().defect && thickness_mgcm2 > 0 ? block.material.GetThicknessError3() : 0),
      beamEnergy_MeVu(energy_MeVu), charges(nucleus, block, GetChargeMode())
{
    if (thickness_mgcm2 == 0) return;
    MatterEffects effects = MatterEffects::FromOptions();
    if (!nucleus.GetFlag())
        ofProduct.emplace(nucleus, block.material, effects, highestEnergy_MeVu);
    else if (Options().primaryBeamScattering && effects.scattering) {
        rutherford.emplace(Projectile(), energy_MeVu, block.material, thickness_mgcm2, 30, 10);
        if (rutherford->GetMethod() < RuthDistr::Usable) rutherford.reset();
        effects.scattering = !rutherford;    // its table holds the many small deflections too
    }
    ofBeam.emplace(Projectile(), block.material, effects, highestEnergy_MeVu);
}

// An ion source gives all nuclei its voltage, and they meet no target.
static Cproj FindArriving(const Ccalc& nucleus)
{
    Cproj arriving = Projectile();
    if (nucleus.GetMechanism() != Mechanism::Isol) return arriving;
    arriving.SetNucleus(nucleus);
    arriving.SetQ(nucleus.GetCharge(0));
    arriving.energy_MeVu = CalcFragmentEnergyRange(nucleus, false).mean;
    return arriving;
}

RayTarget::RayTarget(const Ccalc& nucleus)
    : beam(FindArriving(nucleus), BeamEmittance(), BeamAxisOffset()),
      highestEnergy_MeVu(4 * Projectile().energy_MeVu + 30),    // a light recoil has twice the velocity of the beam
      slits(Opening::OfSlits(Blocks().Target())),
      chargeOfProduct(GetChargeAfterReaction(nucleus)),
      firstCharge(nucleus.GetCharge(0)),
      counters{&Blocks().Target().losses, &Blocks().Stripper().losses}
{
    const Cproj& projectile = Projectile();
    const Compound &target = Blocks().Target().material, &stripper = Blocks().Stripper().material;
    const double E0 = projectile.energy_MeVu, behindTarget = GetEnergyAfterMaterial(projectile, E0, target);
    foils.emplace_back(Blocks().Target(), nucleus, E0, highestEnergy_MeVu);
    foils.emplace_back(Blocks().Stripper(), nucleus, behindTarget, highestEnergy_MeVu);
    if (nucleus.GetFlag() || nucleus.GetMechanism() == Mechanism::Isol) return;

    const double inTarget = target.GetAtomsPerMillibarn() * nucleus.Get(ColCrossSectionTarget);
    const double inStripper = stripper.GetAtomsPerMillibarn() * nucleus.Get(ColCrossSectionStripper);
    if (Options().mechanism == Mechanism::Fragmentation && inStripper > 0)
        stripperShare = inStripper / (inStripper + std::max(inTarget, 0.0));

    const double middle = GetEnergyAfterLayer(projectile, E0, target, target.GetEntry3() / 2);
    const double margin = 1.05 + 0.1 * std::abs(BeamEmittance()[5]);
    const BeamEnergies energies{std::min(GetEnergyAfterMaterial(projectile, behindTarget, stripper), E0) / margin,
                                middle > 1e-5 ? middle : E0 / 2, E0 * margin};
    if (IsTwoBodyMechanism(Options().mechanism))
        reaction = std::make_unique<TwoBodyReaction>(nucleus, energies);
    else
        reaction = std::make_unique<FragmentReaction>(nucleus, energies);
}

inline int RayTarget::Pass(const std::optional<RayLayer>& layer, Ray& ray, double thickness_mgcm2, RayRandom& random)
{
    path_mgcm2 = 0;
    if (!layer) return 0;
    const RayLayer::Passage passage = layer->Cross(ray, thickness_mgcm2, random);
    path_mgcm2 = passage.path_mgcm2;
    return passage.fate == RayLayer::Fate::Leaves ? 0 : GetLossReason(passage.fate);
}

inline int RayTarget::SelectCharge(Foil& foil, Ray& ray, RayRandom& random)
{
    if (!foil.charges.Draws() || !(path_mgcm2 > 0)) return 0;
    chargeDrawn = true;
    return foil.charges.Apply(ray, path_mgcm2, random) ? 0 : LossCounters::ChargeState;
}

int RayTarget::PassPrimary(Foil& foil, Ray& ray, double thickness_mgcm2, RayRandom& random)
{
    double before_mgcm2 = 0;
    if (foil.rutherford) {    // one collision, somewhere in the foil
        const double depth = random.Uniform() * thickness_mgcm2;
        if (const int reason = Pass(foil.ofBeam, ray, depth, random)) return reason;
        before_mgcm2 = path_mgcm2;
        thickness_mgcm2 -= depth;
        double recoiled_MeVu;
        const double theta = DegToRad(foil.rutherford->SampleScatteringAngle(recoiled_MeVu));
        ray.SetEnergy(ray.energy_MeVu * recoiled_MeVu / foil.beamEnergy_MeVu);
        if (!ray.DeflectBy(theta, 2 * std::numbers::pi * random.Uniform())) return LossCounters::Stopped;
    }
    if (const int reason = Pass(foil.ofBeam, ray, thickness_mgcm2, random)) return reason;
    path_mgcm2 += before_mgcm2;
    return SelectCharge(foil, ray, random);
}

RayTarget::Loss RayTarget::CarryPrimary(Ray& ray, const double thickness_mgcm2[2], RayRandom& random)
{
    for (const int i : {Target, Stripper})
        if (const int reason = PassPrimary(foils[i], ray, thickness_mgcm2[i], random))
            return {i, reason, i == Target ? RayCode::PrimaryInTarget : RayCode::PrimaryInStripper};
    return {};
}

// Every depth of a foil makes the product equally often; beam and product are lost each by its own cross section.
RayTarget::Loss RayTarget::MakeProduct(Ray& ray, const double thickness_mgcm2[2], RayRandom& random)
{
    const int made = stripperShare > 0 && random.Uniform() < stripperShare ? Stripper : Target;
    const bool inTarget = made == Target;
    if (!inTarget)
        if (const int reason = Pass(foils[Target].ofBeam, ray, thickness_mgcm2[Target], random))
            return {Target, reason, RayCode::BeamBeforeStripper};

    const double depth = random.Uniform() * thickness_mgcm2[made];
    if (const int reason = Pass(foils[made].ofBeam, ray, depth, random))
        return {made, reason, inTarget ? RayCode::BeamInTarget : RayCode::BeamInStripper};
    if (!reaction->React(ray, random))
        return {made, LossCounters::Stopped, inTarget ? RayCode::NoProductInTarget : RayCode::NoProductInStripper};
    ray.charge = chargeOfProduct;

    for (int i = made; i <= Stripper; ++i) {
        int reason = Pass(foils[i].ofProduct, ray, thickness_mgcm2[i] - (i == made ? depth : 0), random);
        if (!reason) reason = SelectCharge(foils[i], ray, random);
        if (reason)
            return {i, reason, !inTarget ? RayCode::StripperProduct
                               : i == Target ? RayCode::FragmentInTarget : RayCode::FragmentInStripper};
    }
    return {};
}

int RayTarget::MakeRay(Ray& ray, double& ahead_m, RayRandom& random)
{
    ray = beam.Draw(random, ahead_m);
    ray.freePaths = random.Exponential();
    chargeDrawn = false;
    double thickness_mgcm2[2];
    for (const int i : {Target, Stripper}) {
        const Foil& foil = foils[i];
        thickness_mgcm2[i] = foil.thickness_mgcm2;
        if (foil.defect_mgcm2 > 0)
            thickness_mgcm2[i] = std::max(random.Gauss(foil.thickness_mgcm2, foil.defect_mgcm2), 0.0);
    }

    Loss loss = reaction ? MakeProduct(ray, thickness_mgcm2, random) : CarryPrimary(ray, thickness_mgcm2, random);
    if (loss.foil < 0) {
        if (!(ray.energy_MeVu > 0)) loss = {Target, LossCounters::Stopped, RayCode::NoEnergyAtStart};
        else if (!slits.Passes(ray.x_mm, ray.y_mm)) loss = {Target, LossCounters::Slits, RayCode::TargetSlits};
    }
    if (!chargeDrawn) ray.charge = firstCharge;

    counters[Target]->CountPassage();
    if (loss.foil != Target) counters[Stripper]->CountPassage();
    return loss.foil < 0 ? RayCode::Arrived : LoseRay(*counters[loss.foil], loss.reason, loss.code);
}
