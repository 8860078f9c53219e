// Behind target and stripper: fragments, residues and the beam itself. What fission and two-body reactions make stands in
// "targetstep.cpp".

#include "beamline/optics/lineoptics.h"
#include "nucdata/collision/losscrosssection.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "nucdata/momentumconversion.h"
#include "nucdata/proj.h"
#include "numerics/numericutilities.h"
#include "platform/options.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"
#include "transport/chargestates.h"
#include "transport/convolve.h"
#include "transport/energyspreads.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

static bool HasGaussianMomenta() { return BeamEmittance().cards[5].GetParam1() == GaussShape; }

namespace {

// The momenta of a product where it is made in a material, by the energy of the beam.
class ReactionMomenta {
public:
    ReactionMomenta(const Ccalc& record, const Compound& material) : record(record), material(material)
    {
        const OptionRecord& o = Options();
        PerpendicularMomentumWidth(record, false, &width);
        if (!fragmentation) return;
        asymmetry = 0.01 * o.Asymmetry;
        const double sigma = record.Get(ColCrossSectionTarget);
        if (o.SecondaryReactions && ((sigma > 0 && sigma < 1e-98) || record.secondaryCoefApplied ||
                                     Blocks().Target().GetReactionFactor() > 2))
            ofSecondStep = GoldhaberMomentumWidth(record.GetA() + 2, record.GetA());
    }

    MomentumShape operator()(double beamEnergy) const
    {
        if (fragmentation && Options().velocityMethod == ConvolutionVelocity) {
            const ConvolutionTerms terms = GetConvolutionTerms(record, beamEnergy);
            return {terms.start, terms.sigma, terms.sigma, terms.tau};
        }
        const double made = EnergyOfFragment(record, beamEnergy, material), wide = GammaFromEnergy(beamEnergy) * width;
        double peak = MomentumFromEnergy(record, made);
        if (asymmetry != 0) {    // the mean velocity stays
            const double beta = (1 + RelativeVelocityWidth(record, made, wide)) * BetaFromEnergy(made);
            peak = MomentumFromEnergy(record, EnergyFromBeta(beta));
        }
        MomentumShape shape{peak, (1 + asymmetry) * wide, (1 - asymmetry) * wide};
        shape.Widen(ofSecondStep);
        return shape;
    }

private:
    const Ccalc& record;
    const Compound& material;
    const bool fragmentation = Options().mechanism == Mechanism::Fragmentation;
    double width = 0, asymmetry = 0, ofSecondStep = 0;
};

}    // namespace

// The ranges that the spread of its momenta gives an ion of this energy (mg/cm2, one sigma).
static double GetSpreadOfRanges(const Celement& ion, double energy_MeVu, const Compound& layer, double relativeMomentum)
{
    const double p = MomentumFromEnergy(ion, energy_MeVu);
    const auto range = [&](double part) { return GetRange(ion, EnergyFromMomentum(ion, p * part), layer); };
    return (range(1 + relativeMomentum) - range(1 - relativeMomentum)) / 2;
}

// The share that does not react on the way, beam or product.
static double GetUnreacted(const Ccalc& record, const Compound& material, const std::vector<ProductsByDepth::Depth>& depths)
{
    const Cproj& beam = Projectile();
    double sum = 0;
    int counted = 0;
    for (const ProductsByDepth::Depth& at : depths) {
        if (!(at.behind_MeVu > 0)) continue;
        const double whole = at.depth_mgcm2 + at.rest_mgcm2, share = whole > 0 ? at.rest_mgcm2 / whole : 0;
        const double ofBeam = FusionCrossSectionOnMaterial(beam, material, (beam.energy_MeVu + at.arriving_MeVu) / 2);
        const double ofProduct = FusionCrossSectionOnMaterial(record, material, (at.made_MeVu + at.behind_MeVu) / 2);
        sum += std::exp(-material.GetAtomsPerMillibarn() * ((1 - share) * ofBeam + share * ofProduct));
        ++counted;
    }
    return counted > 0 ? sum / counted : 1;
}

// False when nothing leaves the target.
bool Walk::SumTargetDepths(const Ccalc& record)
{
    BLOCK_Cible& target = Target();
    const Compound& material = target.material;
    const Cproj& beam = Projectile();
    const double E0 = beam.energy_MeVu;
    const bool gaussian = HasGaussianMomenta();
    const Celement& arriving = record.GetFlag() ? static_cast<const Celement&>(record) : beam;
    const ArrivingIons ions{E0, gaussian ? GetSpreadOfRanges(arriving, E0, material, GetBeamMomentumSpread()) : 0};
    const ReactionMomenta reaction(record, material);
    if (record.GetFlag()) ofTarget.Send(record, material, ions);
    else ofTarget.Make(beam, record, material, ions, std::cref(reaction));

    const DoubleRange momenta = ofTarget.GetMomenta();
    target.unstoppedFactor = momenta.high > 0;
    if (!(momenta.high > 0)) return false;
    target.unreactedFactor = GetUnreacted(record, material, ofTarget.GetDepths());
    distribution& out = target.momentumOut;
    out.SetLimits(momenta.low, momenta.high);
    out.Clear();
    ofTarget.AddTo(out, 1);
    if (!(momenta.low > 0)) target.unstoppedFactor = std::min(out.IntegralTrapezoid(), 1.0);
    if (!gaussian) {
        const double p = out.GetMean();
        distribution& ofBeam = scratch.New();
        ofBeam.FillShape(BeamEmittance().cards[5].GetParam1(), 0,
                         p * GetBeamMomentumSpread() * FadeNearStop(GetSpreadGrowthOfBeam(material)));
        Convolve(out, {&scratch.Copy(out), &ofBeam}, SplineMethod);
        if (out.GetLowEdge() < 0) out.RestrictRange(0, out.GetHighEdge());
    }
    return target.unstoppedFactor > 0;
}

static double GetBlockReactionRate(const BLOCK_Compound_CS& block)
{
    return block.material.GetAtomsPerMillibarn() * block.reactionScale;
}

// Behind the stripper, together with the products that it makes itself. False when nothing leaves it.
bool Walk::SumStripperDepths(const Ccalc& record)
{
    const BLOCK_Cible& target = Target();
    BLOCK_Stripper& stripper = Blocks().Stripper();
    const Compound& material = stripper.material;
    ofTarget.Cross(record, material);
    DoubleRange momenta = ofTarget.GetMomenta();

    double weights[2] = {GetBlockReactionRate(target) * record.Get(ColCrossSectionTarget),
                         GetBlockReactionRate(stripper) * record.Get(ColCrossSectionStripper)};
    const bool makesSome = Options().mechanism == Mechanism::Fragmentation && !record.IsBeam() && !record.GetFlag() &&
                           weights[1] > 0 && 100 * weights[1] > weights[0];
    if (makesSome) {
        const Cproj& beam = Projectile();
        const double E0 = beam.energy_MeVu, E = GetEnergyAfterMaterial(beam, E0, target.material);
        const double ofMomenta = GetSpreadOfRanges(beam, E0, target.material, GetBeamMomentumSpread());
        const double straggling = GetEnergyStraggling(beam, E0, target.material, target.material.GetEntry3());
        const IonRange inTarget = SelectRangeTable(beam, target.material), here = SelectRangeTable(beam, material);
        const double left = inTarget.GetRange(E);
        const double perRange = left > 0 ? (here.GetRange(inTarget.GetEnergyFromRange(1.01 * left)) -
                                            here.GetRange(inTarget.GetEnergyFromRange(0.99 * left))) / (0.02 * left) : 0;
        const double ofStraggling = (here.GetRange(E + straggling) - here.GetRange(std::max(E - straggling, 0.0))) / 2;
        const ReactionMomenta reaction(record, material);
        ofStripper.Make(beam, record, material, {E, std::hypot(perRange * ofMomenta, ofStraggling)}, std::cref(reaction));
        const DoubleRange own = ofStripper.GetMomenta();
        momenta = momenta.high > 0 ? DoubleRange{std::min(momenta.low, own.low), std::max(momenta.high, own.high)} : own;
    } else
        weights[0] = 1, weights[1] = 0;
    stripper.unstoppedFactor = momenta.high > 0;
    if (!(momenta.high > 0)) return false;

    const double all = weights[0] + weights[1];
    shareOfStripper = weights[1] / all;
    distribution& out = stripper.momentumOut;
    out.SetLimits(momenta.low, momenta.high);
    out.Clear();
    ofTarget.AddTo(out, weights[0] / all);
    if (makesSome) ofStripper.AddTo(out, weights[1] / all);
    // Those that stop in the target are counted there.
    if (!(momenta.low > 0))
        stripper.unstoppedFactor =
            std::min(out.IntegralTrapezoid() / (target.unstoppedFactor * (chargeTellsDepth ? target.chargeFactor : 1)), 1.0);
    if (chargeShares)    // the target gave them their charge
        for (int i = 0; i <= out.GetLastIndex(); ++i) {
            const double E = GetEnergyAfterLayer(record, EnergyFromMomentum(record, out.GetBinX(i)), material,
                                                 -material.GetEntry3());
            out.ScaleBin(i, chargeShares->Value(MomentumFromEnergy(record, E)));
        }
    return stripper.unstoppedFactor > 0;
}

// Fast heavy ions change their charge so slowly that behind target and stripper they still tell how far they have come: those
// of one charge state are made in some depths more often than in others. False when the matter does not make the charge.
bool Walk::SelectChargeByDepth(const Ccalc& record, bool behindStripper)
{
    const Compound &target = Target().material, &stripper = Blocks().Stripper().material;
    const std::vector<ProductsByDepth::Depth>& depths = ofTarget.GetDepths();
    const std::vector<ProductsByDepth::Depth>& inStripper = ofStripper.GetDepths();
    const bool makesSome = behindStripper && shareOfStripper > 0;
    if (depths.size() < 2) return false;

    const OptionRecord& o = Options();
    const double numbers[] = {double(record.GetZ()), double(record.GetA()), double(GetChargeAfterReaction(record)),
                              double(o.chargeModel), o.UB_Global, double(behindStripper), double(makesSome),
                              depths[0].behind_MeVu, depths.back().behind_MeVu, depths[0].rest_mgcm2, target.GetMeanZ(),
                              stripper.GetEntry3(), stripper.GetMeanZ(), makesSome ? inStripper[0].behind_MeVu : 0};
    ChargesByDepth& charges = chargesByDepth;
    if (!std::ranges::equal(charges.madeFor, numbers)) {
        charges.madeFor.assign(std::begin(numbers), std::end(numbers));
        const auto cross = [&](const Compound& material, double thickness, double behind, const ChargeFractions& before) {
            Compound rest = material;
            rest.SetThickness(std::max(thickness, 1e-6), ThicknessUnit::MgCm2);
            if (behind > 0) CalcChargeStateDistribution(record, behind, rest, before);
            return behind > 0 ? ChargeDistribution() : before;
        };
        const ChargeFractions made = OneCharge(record, GetChargeAfterReaction(record));
        charges.ofTarget.clear(), charges.ofStripper.clear();
        for (const ProductsByDepth::Depth& at : depths) {
            ChargeFractions now = cross(target, at.rest_mgcm2, at.behind_MeVu, made);
            if (behindStripper)
                now = cross(stripper, stripper.GetEntry3(),
                            GetEnergyAfterLayer(record, at.behind_MeVu, stripper, stripper.GetEntry3()), now);
            charges.ofTarget.push_back(now);
        }
        if (makesSome)
            for (const ProductsByDepth::Depth& at : inStripper)
                charges.ofStripper.push_back(cross(stripper, at.rest_mgcm2, at.behind_MeVu, made));
    }

    const int electrons = record.GetZ() - record.GetQ();
    for (size_t i = 0; i < depths.size(); ++i) ofTarget.Select(int(i), charges.ofTarget[i][electrons]);
    BLOCK_Compound& last = behindStripper ? static_cast<BLOCK_Compound&>(Blocks().Stripper()) : Target();
    distribution& out = last.momentumOut;
    const double all = out.IntegralTrapezoid();
    out.Clear();
    ofTarget.AddTo(out, makesSome ? 1 - shareOfStripper : 1);
    if (makesSome) {
        for (size_t i = 0; i < inStripper.size(); ++i) ofStripper.Select(int(i), charges.ofStripper[i][electrons]);
        ofStripper.AddTo(out, shareOfStripper);
    }
    last.chargeFactor = all > 0 ? std::min(out.IntegralTrapezoid() / all, 1.0) : 0;
    return chargeTellsDepth = true;
}
