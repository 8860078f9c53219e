// What leaves the target: the energy of the fragment from the depth at which it was made, its momentum width, the
// energy loss and straggling of beam and fragment.

#include "beamline/calcblock.h"
#include "beamline/optics/lineoptics.h"
#include "nucdata/collision/losscrosssection.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "nucdata/momentumconversion.h"
#include "nucdata/proj.h"
#include "numerics/numericutilities.h"
#include "platform/options.h"
#include "reactions/epax.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"
#include "reactions/secondaryreactions.h"
#include "transport/breakup.h"
#include "transport/chargestates.h"
#include "transport/convolve.h"
#include "transport/energyspreads.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

static bool HasChargeColumn(const BLOCK& block)
{
    return Options().chargeStatesOn && block.firstColumn >= 0 &&
           ResultColumns()[block.firstColumn + BlockColChargeRatio].state == ColumnState::Applies;
}

static int GetBeamMomentumShape() { return BeamEmittance().cards[5].GetParam1(); }

// A spectrum with sharp ends loses or gains up to a bin of a coarser grid when it is sampled there. Each point of the
// result is the mean over one step of that grid.
static void AverageOverSteps(const distribution& sharp, double step, distribution& result)
{
    const double low = sharp.GetLowEdge(), high = sharp.GetHighEdge();
    result.SetLimits(low - step / 2, high + step / 2);
    const int n = sharp.GetLastIndex();
    const double bin = (high - low) / n;
    const auto below = [&, i = 0, area = 0.0](double x) mutable {    // area up to x, for rising x
        x = std::clamp(x, low, high);
        while (i < n && low + (i + 1) * bin <= x) {
            area += (sharp.GetValueAt(i) + sharp.GetValueAt(i + 1)) / 2 * bin;
            ++i;
        }
        const double rest = x - (low + i * bin);
        if (i == n) return area;
        const double left = sharp.GetValueAt(i), right = sharp.GetValueAt(i + 1);
        return area + (left + (right - left) * rest / bin / 2) * rest;
    };
    auto front = below, back = below;
    for (int j = 0; j <= result.GetLastIndex(); ++j) {
        const double x = result.GetBinX(j);
        result.SetValueAt(j, (front(x + step / 2) - back(x - step / 2)) / step);
    }
}

void Walk::CalcTargetSlitsDistribution()
{
    Scratch::Frame frame(scratch);
    BLOCK_Cible& target = Target();
    for (int plane = 0; plane < 2; ++plane) {
        const int coordinate = 2 * plane;
        distribution& spot = Initial(plane).currS;
        spot.FillShape(BeamEmittance().cards[coordinate].GetParam1(), BeamAxisOffset()[coordinate],
                       std::max(BeamEmittance()[coordinate], 1e-6));
        const SlitLimits& slits = target.planes[plane].slits;
        if (slits.IsUsed()) {
            const double fraction = spot.IntegralFraction(slits.GetLeft(), slits.GetRight());
            target.planes[plane].spaceFactor = fraction;
            if (fraction < 1) {
                distribution& cut = scratch.New();
                cut.FillRectangle(slits.GetWidth(), slits.GetCenter(), Options().CutEdgeEffect != 0);
                for (int i = 0; i <= cut.GetLastIndex(); ++i)
                    cut.ScaleBin(i, std::max(spot.Value(cut.GetBinX(i), FourPointMethod), 0.0));
                spot = cut;
            }
        }
        Dump(spot, "X after target slits, mm");
    }
}

// What the reaction and the momentum spread of the beam add to the mean energy of a fragment behind the target.
void Walk::FillMomentumSpread(const Ccalc& record, double meanEnergy, distribution& fromMomentum)
{
    Scratch::Frame frame(scratch);
    const OptionRecord& o = Options();
    const BLOCK_Cible& target = Target();
    const Compound& material = target.material;
    const bool isBeam = record.GetFlag();
    const int mechanism = o.mechanism;

    double asymmetry = 0, energyShift = 0;
    const double width = GammaFromEnergy(meanEnergy) * MomentumWidthDefaultModel(record, isBeam);
    if (mechanism == Mechanism::Fragmentation && !isBeam && o.widthMethod != ConvolutionWidth) {
        asymmetry = o.Asymmetry * 0.01;
        if (asymmetry != 0)
            energyShift = EnergyFromBeta((RelativeVelocityWidth(record, meanEnergy, width) + 1) *
                                         BetaFromEnergy(meanEnergy)) - meanEnergy;
    }
    double left = (1 + asymmetry) * width, right = (1 - asymmetry) * width;
    const double sigma = record.Get(ColCrossSectionTarget);
    if (o.SecondaryReactions &&
        ((sigma > 0 && sigma < 1e-98) || record.secondaryCoefApplied || target.GetReactionFactor() > 2)) {
        const int A = record.GetA();    // made in two steps
        if (mechanism == Mechanism::Fragmentation) {
            const double second = GoldhaberMomentumWidth(A + 2, A);
            left = Hypot4(second, left, 0, 0);
            right = Hypot4(second, right, 0, 0);
        } else if (wide)
            left = right = GoldhaberMomentumWidth(A + 10, A);
    }
    if (isBeam || (mechanism == Mechanism::Fragmentation && o.widthMethod == ConvolutionWidth)) left = right = 0;
    left = std::max(left, 1e-4);
    right = std::max(right, 1e-4);

    // A spread that arises before the end of the target grows on the rest of the way, since slow ions lose more.
    // That of the beam has the whole target for it.
    const double growthOfBeam = GetSpreadGrowthOfBeam(material);
    const double growth = isBeam ? growthOfBeam : GetSpreadGrowth(record, Projectile().energy_MeVu, material);
    left *= growth;
    right *= growth;
    const double p = MomentumFromEnergy(record, meanEnergy);
    const double beamSpread = p * GetBeamMomentumSpread() * (isBeam ? growth : FadeNearStop(growthOfBeam));

    distribution& byReaction = scratch.New();
    byReaction.FillAsymGaussNormalized(-4 * left, 4 * right, 0, left, right, false);
    distribution& ofBeam = scratch.New();
    ofBeam.FillShape(GetBeamMomentumShape(), p, beamSpread);
    distribution& momenta = scratch.New();
    Convolve(momenta, {&byReaction, &ofBeam}, LinearMethod);
    ConvertMomentumToEnergyDistribution(record, momenta, fromMomentum);
    fromMomentum.ShiftAxis(energyShift - meanEnergy);
}

// Straggling of the beam before the reaction and of the fragment behind it, for the middle one of some depths (MeV/u).
// The gain is that of a fission fragment over the compound nucleus that breaks up.
static double GetStragglingInTarget(const Ccalc& record, const Compound& material, const DoubleRange& depths, double gain)
{
    const Cproj& beam = Projectile();
    const double E0 = beam.energy_MeVu, thickness = material.GetEntry3(), depth = (depths.low + depths.high) / 2;
    // A compound nucleus has only this share of the beam's energy per nucleon, and so of its spread.
    const bool fuses = !record.GetFlag() && (Options().mechanism == Mechanism::FusionResidue ||
                                             Options().mechanism == Mechanism::FusionFission);
    const double share = fuses ? EnergyOfFragment(record, E0, material) / E0 : 1;
    const auto madeAt = [&](double E) { return share * gain * E; };
    const double arriving = GetEnergyAfterLayer(beam, E0, material, depth);
    // In a thicker target both have a longer way.
    const auto behindTarget = [&](double growth) {
        const double made = madeAt(GetEnergyAfterLayerSigned(beam, E0, material, growth * depth));
        return GetEnergyAfterLayerSigned(record, made, material, growth * (thickness - depth));
    };
    const double error = thickness > 0 ? material.GetThicknessError3() / thickness : 0;
    const double defect = error > 0 ? std::abs(behindTarget(1 + error) - behindTarget(1 - error)) / 2 : 0;
    const double ofProjectile = arriving > 0 ? share * GetEnergyStraggling(beam, E0, material, depth) : 0;
    const double ofFragment = arriving > 0 ? GetEnergyStraggling(record, madeAt(arriving), material, thickness - depth)
                                           : GetEnergyStraggling(record, madeAt(E0), material, thickness);
    return Hypot4(ofProjectile, ofFragment, defect, 0);
}

// Straggling in the shape of the options, together with a Gaussian of another cause.
void Walk::FillStraggling(double straggling, double otherWidth, distribution& result)
{
    Scratch::Frame frame(scratch);
    const int shape = Options().EnergyStragShape;
    FillGaussOver(result, shape == 0 ? Hypot4(otherWidth, straggling, 0, 0) : otherWidth, 4);
    if (shape != 1) return;
    distribution& loss = scratch.New();
    FillLosses(loss, straggling);
    Convolve(result, {&scratch.Copy(result), &loss}, SplineMethod);
}

// The sphere of fission and two-body fragments has other sizes too (MeV/u): where the beam is faster, and for fragments
// of another excitation.
static double GetSphereUncertainty(MatrixKinem& kinematics, const Ccalc& record, double breakupEnergy)
{
    const Cproj& beam = Projectile();
    const double width = kinematics.EvaluateAtEnergy(breakupEnergy);    // with the part that flies backwards
    const double ratio = FragmentVelocityRatioInTarget(beam, record, beam.energy_MeVu);
    const double atEntrance = kinematics.EvaluateAtEnergy(ScaleEnergyByVelocity(beam.energy_MeVu, ratio));
    const bool fromMiddle = Options().mechanism == Mechanism::FusionFission;    // else from the end of the target
    const double byDepth = std::abs(atEntrance - width) / (fromMiddle ? 1 : 2);

    using Kind = MatrixKinem::Kind;
    double up = 0, down = 0;
    int count = 0;
    const MatrixKinem::EnergyRecord& middle = kinematics.GetRecord(Kind::MidTarget);
    if (Options().mechanism != Mechanism::TwoBody)
        for (Kind kind : {Kind::LessExcited, Kind::MoreExcited}) {
            const MatrixKinem::EnergyRecord& other = kinematics.GetRecord(kind);
            if (!(other.lowest > 0)) continue;
            up += std::abs(middle.highest - other.highest);
            down += std::abs(middle.lowest - other.lowest);
            ++count;
        }
    if (count == 2) up /= 2, down /= 2;
    return Hypot4(byDepth, (up + down) / 2, 0, 0);
}

// How the energies of the sphere widen in the rest of the target. False when they do not.
static bool FillSphereWidening(MatrixKinem& kinematics, const Ccalc& record, const Compound& material,
                               distribution& ramp)
{
    using Kind = MatrixKinem::Kind;
    const MatrixKinem::EnergyRecord& middle = kinematics.GetRecord(Kind::MidTarget);
    const auto afterHalf = [&](double energy) {
        return GetEnergyAfterLayerSigned(record, energy, material, material.GetEntry3() / 2);
    };
    MatrixKinem::EnergyRecord& carried = kinematics.GetRecord(Kind::Transported);
    carried = {afterHalf(middle.lowest), afterHalf(middle.reference), afterHalf(middle.highest), middle.maxAngle};
    const MatrixKinem::EnergyRecord& behind = kinematics.GetRecord(Kind::AfterTarget);
    const double lower = (carried.reference - carried.lowest) - (behind.reference - behind.lowest);
    const double upper = (carried.highest - carried.reference) - (behind.highest - behind.reference);
    if (!(lower > 0 && upper > 0)) return false;
    const double r = lower / upper;
    const double b = (1 / r + 2 - r) / (r + 1 / r);
    ramp.FillRamp(-lower, std::max(b, 0.0), upper, std::max((1 - b) / r + 1, 0.0));
    return true;
}

// The energies by the depth of the reaction, with all that spreads them. Those of ions that stop lie below 0.
void Walk::SpreadTargetEnergies(const Ccalc& record, distribution& byDepth, double meanEnergy, distribution& result)
{
    Scratch::Frame frame(scratch);
    const Compound& material = Target().material;
    distribution& fromMomentum = scratch.New();
    FillMomentumSpread(record, meanEnergy, fromMomentum);
    distribution& strag = scratch.New();
    const double gain = wide && Options().mechanism == Mechanism::FusionFission ? energyGain : 1;
    FillStraggling(GetStragglingInTarget(record, material, openDepths, gain),
                   wide ? GetSphereUncertainty(kinematics, record, breakupEnergy) : 0, strag);
    Dump(strag, "straggling in target, MeV/u");
    Dump(fromMomentum, "from P, MeV/u");

    if (!record.GetFlag()) {
        double width = 0;
        for (const distribution* part : {&byDepth, &strag, &fromMomentum})
            width += part->GetHighEdge() - part->GetLowEdge();
        AverageOverSteps(scratch.Copy(byDepth), width / byDepth.GetLastIndex(), byDepth);
    }
    if (wide)
        AddSphere(record, byDepth, strag, fromMomentum, result);
    else
        Convolve(result, {&byDepth, &strag, &fromMomentum}, SplineMethod);
}

// Fission and two-body fragments: a sphere of energies, which later cuts need apart from the rest.
void Walk::AddSphere(const Ccalc& record, distribution& byDepth, distribution& strag, distribution& fromMomentum,
                     distribution& result)
{
    const Compound& material = Target().material;
    distribution& ramp = scratch.New();
    double centre = kinematics.GetCentralValue();
    bool widens = false;
    if (Options().mechanism == Mechanism::FusionFission) {    // its sphere is that in the middle of the target
        // Where the fragments from there would stop, those from the back of the target still get out.
        const double way = std::min(material.GetEntry3() / 2, 0.8 * GetRange(record, centre, material));
        CarryKinematics(record, material, way);
        centre = GetEnergyAfterLayerSigned(record, centre, material, way);
    } else
        widens = FillSphereWidening(kinematics, record, material, ramp);
    if (widens) Dump(ramp, "carre2-fission, MeV/u");
    distribution& sphere = scratch.Copy(kinematics.GetDistribution());
    sphere.ShiftAxis(-centre);
    distribution& all = scratch.New();
    Convolve(all, {&fromMomentum, &strag, widens ? &ramp : nullptr}, LinearMethod);
    Convolve(energySpread, {&all, &byDepth}, SplineMethod);
    Convolve(result, {&sphere, &energySpread}, SplineMethod);
    kinematics.ShiftEnergy(result.GetMean() - kinematics.GetCentralValue());
    energySpread.ShiftAxis(-energySpread.GetMean());
}

// Ions of a source are already free of the target.
void Walk::LeaveIonSource(Ccalc& record)
{
    BLOCK_Cible& target = Target();
    distribution& energies = scratch.New();
    ConvertMomentumToEnergyDistribution(record, target.momentumIn, energies);
    target.momentumOut = target.momentumIn;
    record.Put(ColEnergyDeviation, energies.ComputeMoments());
    record.Put(ColEnergyAfterTarget, energies.GetMean());
    for (int plane = 0; plane < 2; ++plane)
        target.planes[plane].positionIn = target.planes[plane].positionOut = Initial(plane).currS;
}

bool Walk::CalcTargetDistributions(Ccalc& record, bool refreshCrossSection)
{
    Scratch::Frame frame(scratch);
    const OptionRecord& o = Options();
    BLOCK_Cible& target = Target();
    BLOCK_Stripper& stripper = Blocks().Stripper();
    const Compound& material = target.material;
    const Cproj& beam = Projectile();
    const int mechanism = o.mechanism;

    record.SetQ(record.GetCharge(0));
    // Where the stripper makes fragments too, both cross sections weight their energies.
    const bool bothMake =
        mechanism == Mechanism::Fragmentation && o.crossSectionMethod != AbrasionAblationMethod &&
        stripper.GetThickness() > 0;
    if (refreshCrossSection || bothMake) GetProductionCrossSection(record);
    target.chargeFactor = stripper.chargeFactor = 1;

    const double beamMomentum = mechanism == Mechanism::Isol
                                    ? MomentumFromEnergy(record, CalcFragmentEnergyRange(record, false).mean)
                                    : MomentumFromEnergy(beam, beam.energy_MeVu);
    target.momentumIn.FillShape(GetBeamMomentumShape(), beamMomentum, beamMomentum * GetBeamMomentumSpread());
    if (mechanism == Mechanism::Isol) {
        LeaveIonSource(record);
        return true;
    }

    // From every depth of the target comes another energy.
    distribution& byDepth = scratch.New();
    const double meanEnergy = CalcTargetEnergyDistributions(record, byDepth);
    Dump(byDepth, "X1 carre square, MeV/u");
    if (!(target.GetTransmission() > 0) || (wide && !(kinematics.ProjectMatrix() > 0))) return false;
    distribution& result = scratch.New();
    // The sphere is laid around the mean of these energies, so they must be of ions that get out.
    const double ofDepths = wide && mechanism != Mechanism::FusionFission ? KeepPositivePart(byDepth) : 1;
    SpreadTargetEnergies(record, byDepth, meanEnergy, result);
    Dump(result, "TargetE, MeV/u with negative");

    const double leaving = KeepPositivePart(result);
    target.unstoppedFactor = sampledPart * ofDepths * leaving;
    if (wide) {    // the slow side of a sphere stops first; its ions must not be counted for the fast side
        target.unstoppedFactor *= std::min(kinematics.ProjectMatrix(), 1.0);
        momentaCut = leaving < 0.999;
    }
    if (leaving == 0) return false;
    record.Put(ColEnergyDeviation, result.ComputeMoments());
    record.Put(ColEnergyAfterTarget, result.GetMean());
    target.chargeFactor = SelectCharge(record, material, result, false);

    FlyThroughTarget(record, meanEnergy);
    ConvertEnergyToMomentumDistribution(record, result, target.momentumOut);
    return true;
}

// The fraction of ions in the charge state of the record behind a material. Slow ions change it across their spectrum,
// so there the spectrum is weighted point by point. It selects nothing where later matter, such as the gas of a separator,
// gives them the charge of the first magnet.
double Walk::SelectCharge(const Ccalc& record, const Compound& material, distribution& energies, bool behindTarget)
{
    if (!HasChargeColumn(behindTarget ? static_cast<const BLOCK&>(Blocks().Stripper()) : Target())) return 1;
    const int electrons = record.GetZ() - record.GetQ();
    const double mean = energies.GetMean();
    const int mode = Options().UseChargeForEnergy;
    const bool byLayer = FollowsChargesByLayer(record) && mean >= Options().UB_Global;    // the path counts, too
    if (!byLayer && (mode == 1 || (mode != 0 && mean < Options().EnergyValueAuto))) {
        const double before = std::max(energies.Integral(), 1e-20);
        distribution& shares = chargeShares.emplace(energies);
        shares.Clear();
        for (int i = 0; i <= energies.GetLastIndex(); ++i) {
            const double E = energies.GetBinX(i);
            if (E <= 0) continue;
            CalcChargeStateDistribution(record, E, material, true);
            shares.SetValueAt(i, ChargeDistribution()[electrons]);
            energies.ScaleBin(i, ChargeDistribution()[electrons]);
        }
        return energies.Integral() / before;
    }
    if (behindTarget) {    // the stripper starts from what the target leaves
        const Compound& target = Target().material;
        const double before = GetEnergyAfterLayer(record, mean, target, -target.GetEntry3());
        CalcChargeStateDistribution(record, before, target, true);
        CalcChargeStateDistribution(record, mean, material, ChargeDistribution());
    } else
        CalcChargeStateDistribution(record, mean, material, true);
    return ChargeDistribution()[electrons];
}

// In a long target the ions fly apart: by the angles of the beam on all of the way, by those of the reaction behind it. So
// places and angles go together.
void Walk::FlyThroughTarget(const Ccalc& record, double meanEnergy)
{
    const Compound& material = Target().material;
    const Cproj& beam = Projectile();
    const double thickness = Target().GetThickness(), middle = (openDepths.low + openDepths.high) / 2;
    const double entering = GetEnergyAfterLayer(record, meanEnergy, material, -thickness);
    const double lateral_mm = (GetLateralStraggling(record, entering, material, thickness) +
                               GetLateralStraggling(beam, beam.energy_MeVu, material, thickness)) / 2;

    // The angles of the reaction are those for the energy behind the target; where they arise the ions are faster.
    const double atOrigin = GetEnergyAfterLayer(record, meanEnergy, material, middle - thickness);
    const double slower = MomentumFromEnergy(record, meanEnergy) / MomentumFromEnergy(record, atOrigin);
    const double metresPerMgcm2 = 1e-5 / material.GetDensity(), length = metresPerMgcm2 * thickness;
    const double mean = slower * (length - metresPerMgcm2 * middle);
    const double squares = Sqr(mean) + Sqr(slower * metresPerMgcm2 * (openDepths.high - openDepths.low)) / 12;
    std::array<double, 2> apart_mm;
    for (int plane = 0; plane < 2; ++plane) {
        AnglesInTarget& angles = anglesInTarget[plane];
        const double ofBeam = Sqr(angles.ofBeam), ofReaction = Sqr(angles.ofReaction);
        const double variance = ofBeam * Sqr(length) + ofReaction * squares + Sqr(lateral_mm);
        const double together =
            ofBeam * length + ofReaction * mean + std::sqrt(0.75) * angles.ofScattering * lateral_mm;
        // Of a thin target that is lost in the spot, and the directions of a sphere are cut on their own.
        const double all = ofBeam + ofReaction + Sqr(angles.ofScattering);
        if (!wide && Sqr(together) > 0.01 * all * Sqr(Initial(plane).currS.ComputeMoments()))
            angles.flight = together / all;
        apart_mm[plane] = std::sqrt(std::max(variance - angles.flight * together, 0.0));
        Initial(plane).currS.ShiftAxis(length * BeamAxisOffset()[2 * plane + 1]);
    }
    SpreadPositions(Target(), apart_mm);
}

// The spot behind a layer, wider by what moves the ions sideways whatever their angle.
void Walk::SpreadPositions(BLOCK& block, const std::array<double, 2>& sideways_mm)
{
    const bool isTarget = &block == &Target();
    for (int plane = 0; plane < 2; ++plane) {
        Scratch::Frame frame(scratch);
        distribution &sideways = scratch.New(), &spot = Initial(plane).currS;
        FillGaussOver(sideways, sideways_mm[plane], 4);
        Dump(sideways, isTarget ? "Target Strag Lateral, mm" : "Stripper Strag Lateral, mm");
        Convolve(spot, {&scratch.Copy(spot), &sideways}, FourPointMethod);

        BLOCK_Component& there = block.planes[plane];
        there.positionIn = spot;
        if (const double flight = anglesInTarget[plane].flight; !IsRounding(flight)) {
            distribution& byAngle = scratch.Copy(Initial(plane).currA);
            byAngle.ShiftAxis(-byAngle.GetMean());
            byAngle.ScaleAxis(flight, false);
            Convolve(there.positionIn, {&spot, &byAngle}, FourPointMethod);
        }
        Dump(there.positionIn, isTarget ? "X after target, mm" : "X after stripper, mm");
        there.positionOut = there.positionIn;
    }
}

namespace {

struct WayOut {
    double atReaction, made, behind;    // energies (MeV/u) of beam and fragment; below 0 for an ion that stops
};

// Of a fragment where the beam has the energy Ep. The gain is that over the nucleus that breaks up.
double GetEnergyMade(const Ccalc& record, double Ep, double gain)
{
    const OptionRecord& o = Options();
    double Ef = Ep;
    const bool byVelocity = (o.mechanism == Mechanism::Fragmentation && Ep > 0 && o.velocityMethod != ConvolutionVelocity) ||
                            o.mechanism == Mechanism::FusionResidue || o.mechanism == Mechanism::FusionFission;
    if (byVelocity)
        Ef = ScaleEnergyByVelocity(Ep, FragmentVelocityRatioInTarget(Projectile(), record, Ep));
    else if (Ep > 0)
        Ef = GetBreakupEnergy(o.mechanism, Ep);
    return Ef * gain;
}

// The fraction that does not react again, when the fragment flies through this share of the target.
double GetUnreacted(const Ccalc& record, const WayOut& way, double share)
{
    const Compound& material = Blocks().Target().material;
    const Cproj& beam = Projectile();
    const double ofBeam =
        FusionCrossSectionOnMaterial(beam, material, (beam.energy_MeVu + std::max(way.atReaction, 0.0)) / 2);
    const double ofFragment =
        FusionCrossSectionOnMaterial(record, material, (std::max(way.made, 0.0) + std::max(way.behind, 0.0)) / 2);
    return std::exp(-material.GetAtomsPerMillibarn() * ((1 - share) * ofBeam + share * ofFragment));
}

}    // namespace

// The energies behind the target for reactions spread evenly over its depth, and its losses. False when none leaves.
bool Walk::FillEnergiesByDepth(const Ccalc& record, distribution& energies)
{
    BLOCK_Cible& target = Target();
    const double thickness = std::max(target.GetThickness(), 1e-6);    // all depths have an energy of their own
    const int n = energies.GetLastIndex();
    const double E0 = Projectile().energy_MeVu;
    const IonRange ofBeam = SelectRangeTable(Projectile(), target.material);
    openDepths = {0, thickness};
    sampledPart = 1;
    if (record.GetFlag()) {    // the beam: a line
        const double behind = ofBeam.GetEnergyAfterLayerSigned(E0, thickness);
        target.unstoppedFactor = behind > 0;
        if (!(behind > 0)) return false;
        target.unreactedFactor = GetUnreacted(record, {behind, behind, behind}, 0);
        energies.SetLimits((1 - n / 2 * 1e-9) * behind, (1 + n / 2 * 1e-9) * behind);
        for (int i = 0; i <= n; ++i) energies.SetValueAt(i, i > 0 && i < n);
        return true;
    }

    // The projectile flies to the depth of the reaction, the fragment through the rest.
    const IonRange ofFragment = SelectRangeTable(record, target.material);
    const auto follow = [&](double depth) {
        const double Ep = ofBeam.GetEnergyAfterLayerSigned(E0, depth);
        const double made = GetEnergyMade(record, Ep, wide ? energyGain : 1);
        return WayOut{Ep, made, ofFragment.GetEnergyAfterLayerSigned(made, thickness - depth)};
    };
    // Slow residues get out of a thin part of a thick target. Straggling lets some come from a little deeper.
    if (!wide) openDepths = FindOpenDepths(thickness, [&](double depth) { return follow(depth).behind > 0; });
    const double margin = 0.5 * (openDepths.high - openDepths.low);
    const double first = std::max(openDepths.low - margin, 0.0), last = std::min(openDepths.high + margin, thickness);
    sampledPart = (last - first) / thickness;
    before.resize(n + 1);
    double survivors = 0, exits = 0;
    int counted = 0;
    // Where all leave, their losses hardly change from one depth to the next.
    const int stride = follow(first).behind > 0 && follow(last).behind > 0 ? 4 : 1;
    for (int i = 0; i <= n; ++i) {
        const double depth = last - i * (last - first) / n;
        const WayOut way = follow(depth);
        before[i] = way.behind;
        if (!(way.behind > 0)) continue;
        ++exits;
        if (i % stride != 0) continue;
        survivors += GetUnreacted(record, way, 1 - depth / thickness);
        ++counted;
    }
    target.unstoppedFactor = exits / (n + 1);
    if (exits == 0) return false;
    target.unreactedFactor = survivors / counted;
    SpreadOverDepth(last - first, energies);
    return true;
}

// The spectrum of ions that come from all depths of a layer alike, with the energies in "before".
void Walk::SpreadOverDepth(double thickness, distribution& energies)
{
    mapped.SetLimits(0, thickness);
    for (int i = 0; i <= mapped.GetLastIndex(); ++i) mapped.SetValueAt(i, 1);
    mapped.ChangeVariable(before.data(), 1);
    energies = mapped;
    energies.Normalize();
}

// The energies by depth, with the tail of the reaction where its model has one. Ions that stop have energies below 0.
// Returns the mean of the others, 0 when there are none.
double Walk::CalcTargetEnergyDistributions(Ccalc& record, distribution& energies)
{
    const OptionRecord& o = Options();
    BLOCK_Cible& target = Target();
    const double E0 = Projectile().energy_MeVu;
    if (!(CalcFragmentEnergyRange(record, false).highest > 0) || !FillEnergiesByDepth(record, energies))
        return target.unstoppedFactor = 0;
    energies.NormalizeIntegral(1);
    Dump(energies, "carre - E-target");
    double fraction, meanEnergy, sigma, maxValue, maxPosition;
    energies.GetPositivePartStats(fraction, meanEnergy, sigma, maxValue, maxPosition);

    if (o.mechanism == Mechanism::Fragmentation && !record.GetFlag() && o.velocityMethod == ConvolutionVelocity) {
        const distribution momenta = FragmentMomentumDistribution(record, (E0 + meanEnergy) / 2);
        distribution& tail = scratch.New();
        ConvertMomentumToEnergyDistribution(record, momenta, tail);
        tail.ShiftAxis(-(E0 + meanEnergy) / 2);    // what the reaction adds to the beam's own energy
        distribution& byDepth = scratch.Copy(energies);
        Convolve(energies, {&byDepth, &tail}, SplineMethod);
        energies.GetPositivePartStats(fraction, meanEnergy, sigma, maxValue, maxPosition);
    }
    if (o.SecondaryReactions && (o.mechanism == Mechanism::Fragmentation || wide) && !record.secondaryCoefApplied &&
        SecondaryReactionMemory().GetMechanism() == o.mechanism)
        target.SetReactionFactor(SecondaryReactionMemory().GetCorrection(record));
    return meanEnergy;
}

// The energies of the kinematics behind a layer.
void Walk::CarryKinematics(const Ccalc& record, const Compound& layer, double thickness)
{
    constexpr int Points = 16;
    std::vector<double> in(Points + 1), out(Points + 1);
    const distribution& energies = kinematics.GetDistribution();
    const double lowest = std::max(energies.GetLowEdge(), 0.0), highest = energies.GetHighEdge();
    for (int i = 0; i <= Points; ++i) {
        in[i] = lowest + i * std::max(highest - lowest, 1e-5) / Points;
        out[i] = GetEnergyAfterLayerSigned(record, in[i], layer, thickness);
    }
    kinematics.MapEnergies(in, out);
}
