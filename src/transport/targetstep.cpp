// What leaves the target and the stripper: the energy of the fragment from the depth at which it was made, its momentum
// width, the energy loss and straggling of beam and fragment.

#include "beamline/calcblock.h"
#include "beamline/optics/lineoptics.h"
#include "evaporation/abrasionfission.h"
#include "nucdata/collision/losscrosssection.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/lossshape.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "nucdata/momentumconversion.h"
#include "nucdata/proj.h"
#include "numerics/numericutilities.h"
#include "platform/options.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"
#include "reactions/secondaryreactions.h"
#include "transport/convolve.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

static double Hypot(double a, double b, double c = 0) { return Hypot4(a, b, c, 0); }

// Half the difference of the energies behind a layer that is thinner and thicker by its unevenness.
static double EnergySpreadByDefect(const Celement& ion, double energy_MeVu, const Compound& layer)
{
    const double thickness = layer.GetEntry3(), error = layer.GetThicknessError3();
    if (error == 0) return 0;
    return std::abs(GetEnergyAfterLayerSigned(ion, energy_MeVu, layer, thickness + error) -
                    GetEnergyAfterLayerSigned(ion, energy_MeVu, layer, thickness - error)) / 2;
}

// Gaussian over some widths on both sides of a centre.
static void FillGauss(distribution& shape, double sigma, double span, double centre = 0)
{
    sigma = std::max(sigma, 1e-6);
    shape.FillGauss(-span * sigma, span * sigma, centre, sigma);
}

// Rare large losses, around the mean loss: that is what stopping powers tell.
static void FillLosses(distribution& shape, double straggling)
{
    FillLossShape(shape, straggling);
    shape.ShiftAxis(-shape.GetMean());
}

// The part of a spectrum below 0 belongs to ions that stop. Returns the fraction that does not, and keeps that part.
static double KeepPositivePart(distribution& energies)
{
    const double high = energies.GetHighEdge();
    if (energies.GetLowEdge() >= 0) return 1;
    if (high <= 0) {
        energies.Clear();
        return 0;
    }
    const double fraction = energies.IntegralFraction(0, high + 0.01);
    energies.RestrictRange(1e-5, high);
    return fraction;
}

static bool HasChargeColumn(const BLOCK& block)
{
    return Options().chargeStatesOn && block.firstColumn >= 0 &&
           ResultColumns()[block.firstColumn + BlockColChargeRatio].state == ColumnState::Applies;
}

// dp/p of the beam.
static double GetBeamMomentumSpread() { return std::max(BeamEmittance()[5], 1e-6) * 0.01; }
static int GetBeamMomentumShape() { return BeamEmittance().cards[5].GetParam1(); }

// The energy of a fragment where the beam has this one.
static double EnergyOfFragment(const Ccalc& record, double beamEnergy, const Compound& material)
{
    const double ratio = FragmentVelocityRatio(Projectile(), record, beamEnergy, Options().velocityMethod, true, material);
    return ScaleEnergyByVelocity(beamEnergy, ratio);
}

// The growth of a spread has a pole where the ions are about to stop. Beyond a limit it holds for few of them only and
// fades to 1, the value for ions that do stop, whose spectrum reaches 0 anyway. So rates follow a thickness smoothly.
static double FadeNearStop(double growth)
{
    constexpr double Limit = 4;
    return growth <= Limit ? growth : 1 + (Limit - 1) * Limit / growth;
}

// How much wider a momentum spread of the fragment is behind a layer than where the reaction made it, over all depths.
static double GetSpreadGrowth(const Ccalc& record, double beamEnergy, const Compound& material)
{
    const double thickness = material.GetEntry3();
    double sum = 0;
    for (int i = 0; i <= 2; ++i) {    // Simpson's rule
        const double depth = i * thickness / 2;
        const double E = GetEnergyAfterLayer(Projectile(), beamEnergy, material, depth);
        const double p = MomentumFromEnergy(record, EnergyOfFragment(record, E, material));
        const double step = 0.001 * p;
        const auto behind = [&](double momentum) {
            return MomentumFromEnergy(record, GetEnergyAfterLayer(record, EnergyFromMomentum(record, momentum), material, thickness - depth));
        };
        const double low = behind(p - step), high = behind(p + step);
        sum += (low > 0 ? FadeNearStop((high - low) / (2 * step)) : 1) * (i == 1 ? 4 : 1) / 6;
    }
    return sum;
}

// The same for the relative spread that a beam brings along.
static double GetSpreadGrowthOfBeam(const Compound& material)
{
    const Cproj& beam = Projectile();
    const auto behind = [&](double momentum) {
        return MomentumFromEnergy(beam, GetEnergyAfterLayer(beam, EnergyFromMomentum(beam, momentum), material, material.GetEntry3()));
    };
    const double p = MomentumFromEnergy(beam, beam.energy_MeVu), low = behind(0.999 * p), high = behind(1.001 * p);
    return low > 0 ? (high - low) / (0.001 * (high + low)) : 1;
}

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
        return area + (i < n ? (sharp.GetValueAt(i) + (sharp.GetValueAt(i + 1) - sharp.GetValueAt(i)) * rest / bin / 2) * rest : 0);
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
            left = Hypot(second, left);
            right = Hypot(second, right);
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

// Straggling of the beam before the reaction and of the fragment behind it, in the middle of the target (MeV/u).
// The gain is that of a fission fragment over the compound nucleus that breaks up.
static double GetStragglingInTarget(const Ccalc& record, const Compound& material, double gain)
{
    const Cproj& beam = Projectile();
    const double E0 = beam.energy_MeVu, thickness = material.GetEntry3();
    // A compound nucleus has only this share of the beam's energy per nucleon, and so of its spread.
    const bool fuses = !record.GetFlag() && (Options().mechanism == Mechanism::FusionResidue ||
                                             Options().mechanism == Mechanism::FusionFission);
    const double share = fuses ? EnergyOfFragment(record, E0, material) / E0 : 1;
    const double defect =
        (share * EnergySpreadByDefect(beam, E0, material) + EnergySpreadByDefect(record, share * gain * E0, material)) / 2;
    const double atMiddle = GetEnergyAfterLayer(beam, E0, material, thickness / 2);
    const double ofProjectile = atMiddle > 0 ? share * GetEnergyStraggling(beam, E0, material, thickness / 2) : 0;
    const double ofFragment = atMiddle > 0 ? GetEnergyStraggling(record, share * gain * atMiddle, material, thickness / 2)
                                           : GetEnergyStraggling(record, share * gain * E0, material, thickness);
    return Hypot(ofProjectile, ofFragment, defect);
}

// Straggling in the shape of the options, together with a Gaussian of another cause.
void Walk::FillStraggling(double straggling, double otherWidth, distribution& result)
{
    Scratch::Frame frame(scratch);
    const int shape = Options().EnergyStragShape;
    FillGauss(result, shape == 0 ? Hypot(otherWidth, straggling) : otherWidth, 4);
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
    return Hypot(byDepth, (up + down) / 2);
}

// How the energies of the sphere widen in the rest of the target. False when they do not.
static bool FillSphereWidening(MatrixKinem& kinematics, const Ccalc& record, const Compound& material, distribution& ramp)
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
    FillStraggling(GetStragglingInTarget(record, material, gain),
                   wide ? GetSphereUncertainty(kinematics, record, breakupEnergy) : 0, strag);
    Dump(strag, "straggling in target, MeV/u");
    Dump(fromMomentum, "from P, MeV/u");

    if (!record.GetFlag()) {
        double width = 0;
        for (const distribution* part : {&byDepth, &strag, &fromMomentum})
            width += part->GetHighEdge() - part->GetLowEdge();
        AverageOverSteps(scratch.Copy(byDepth), width / byDepth.GetLastIndex(), byDepth);
    }
    if (!wide) return Convolve(result, {&byDepth, &strag, &fromMomentum}, SplineMethod);

    // Fission and two-body fragments: a sphere of energies, which later cuts need apart from the rest.
    distribution& ramp = scratch.New();
    double centre = kinematics.GetCentralValue();
    bool widens = false;
    if (Options().mechanism == Mechanism::FusionFission) {    // its sphere is that in the middle of the target
        const distribution& made = kinematics.GetDistribution();
        CarryKinematics(record, made.GetLowEdge(), made.GetHighEdge(), material, material.GetEntry3() / 2);
        centre = GetEnergyAfterLayerSigned(record, centre, material, material.GetEntry3() / 2);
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
    const bool bothMake = mechanism == Mechanism::Fragmentation && o.crossSectionMethod != 0 && stripper.GetThickness() > 0;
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
    SpreadTargetEnergies(record, byDepth, meanEnergy, result);
    Dump(result, "TargetE, MeV/u with negative");

    const double leaving = KeepPositivePart(result);
    if (!wide || leaving == 0) target.unstoppedFactor = leaving;
    if (leaving == 0) return false;
    record.Put(ColEnergyDeviation, result.ComputeMoments());
    record.Put(ColEnergyAfterTarget, result.GetMean());
    if (HasChargeColumn(target)) target.chargeFactor = SelectCharge(record, material, result, false);

    const double lateral = (GetLateralStraggling(record, meanEnergy, material, target.GetThickness()) +
                            GetLateralStraggling(beam, meanEnergy, material, target.GetThickness())) / 2;
    SpreadPositions(target, lateral);
    ConvertEnergyToMomentumDistribution(record, result, target.momentumOut);
    return true;
}

// The fraction of ions in the charge state of the record behind a material. Slow ions change it across their spectrum,
// so there the spectrum is weighted point by point.
double Walk::SelectCharge(const Ccalc& record, const Compound& material, distribution& energies, bool behindTarget)
{
    const int electrons = record.GetZ() - record.GetQ();
    const double mean = energies.GetMean();
    const int mode = Options().UseChargeForEnergy;
    if (mode == 1 || (mode != 0 && mean < Options().EnergyValueAuto)) {
        const double before = std::max(energies.Integral(), 1e-20);
        for (int i = 0; i <= energies.GetLastIndex(); ++i) {
            const double E = energies.GetBinX(i);
            if (E <= 0 || energies.GetValueAt(i) <= 0) continue;
            CalcChargeStateDistribution(record, E, material, true);
            energies.ScaleBin(i, ChargeDistribution()[electrons]);
        }
        return energies.Integral() / before;
    }
    if (behindTarget) {    // the stripper starts from what the target leaves
        const Compound& target = Target().material;
        const double before = GetEnergyAfterLayer(record, mean, target, -target.GetEntry3());
        CalcChargeStateDistribution(record, before, target, true);
        CalcChargeStateDistribution(record, mean, material, false);
    } else
        CalcChargeStateDistribution(record, mean, material, true);
    return ChargeDistribution()[electrons];
}

// The spot behind a layer, widened by scattering sideways.
void Walk::SpreadPositions(BLOCK& block, double lateral_mm)
{
    const bool isTarget = &block == &Target();
    distribution& sideways = scratch.New();
    FillGauss(sideways, lateral_mm, 4);
    Dump(sideways, isTarget ? "Target Strag Lateral, mm" : "Stripper Strag Lateral, mm");
    for (int plane = 0; plane < 2; ++plane) {
        BLOCK_Component& there = block.planes[plane];
        Convolve(there.positionIn, {&Initial(plane).currS, &sideways}, FourPointMethod);
        Dump(there.positionIn, isTarget ? "X after target, mm" : "X after stripper, mm");
        Initial(plane).currS = there.positionOut = there.positionIn;
    }
}

// Energies behind the target for reactions spread evenly over its depth. Ions that stop have energies below 0. Returns
// the mean of the others, 0 when there are none.
double Walk::CalcTargetEnergyDistributions(Ccalc& record, distribution& energies)
{
    const OptionRecord& o = Options();
    BLOCK_Cible& target = Target();
    const Compound& material = target.material;
    const Cproj& beam = Projectile();
    const bool isBeam = record.GetFlag();
    const double thickness = std::max(target.GetThickness(), 1e-6);    // all depths have an energy of their own
    const int n = energies.GetLastIndex();
    const double E0 = beam.energy_MeVu;

    if (!(CalcFragmentEnergyRange(record, false).highest > 0)) return target.unstoppedFactor = 0;

    const double atoms = material.GetAtomsPerMillibarn();
    const double behindTarget = isBeam ? GetEnergyAfterLayerSigned(beam, E0, material, thickness) : 0;
    const double beamLoss = isBeam ? FusionCrossSectionOnMaterial(beam, material, (E0 + behindTarget) / 2) : 0;
    before.resize(n + 1);
    double survivors = 0, exits = 0;
    for (int i = 0; i <= n; ++i) {
        double weight, exitEnergy;
        if (isBeam) {
            exitEnergy = ((i - n / 2) * 1e-9 + 1) * behindTarget;
            weight = std::exp(-atoms * beamLoss);
        } else {
            // The projectile flies to this depth, the fragment through the rest.
            const double depth = thickness - i * thickness / n;
            const double Ep = GetEnergyAfterLayerSigned(beam, E0, material, depth);
            double Ef = Ep;
            const bool byVelocity = (o.mechanism == Mechanism::Fragmentation && Ep > 0 && o.velocityMethod != 3) ||
                                    o.mechanism == Mechanism::FusionResidue || o.mechanism == Mechanism::FusionFission;
            if (byVelocity)
                Ef = ScaleEnergyByVelocity(Ep, FragmentVelocityRatioInTarget(beam, record, Ep));
            else if (Ep > 0)
                Ef = GetBreakupEnergy(Ep);
            if (wide) Ef *= energyGain;
            exitEnergy = GetEnergyAfterLayerSigned(record, Ef, material, thickness - depth);
            const double f = static_cast<double>(i) / n;
            const double ofBeam = FusionCrossSectionOnMaterial(beam, material, (E0 + std::max(Ep, 0.0)) / 2);
            const double ofFragment =
                FusionCrossSectionOnMaterial(record, material, (std::max(Ef, 0.0) + std::max(exitEnergy, 0.0)) / 2);
            weight = std::exp(-atoms * ((1 - f) * ofBeam + f * ofFragment));
        }
        before[i] = exitEnergy;
        if (exitEnergy > 0) {
            survivors += weight;
            ++exits;
        }
    }
    if (exits == 0) return target.unstoppedFactor = 0;
    target.unreactedFactor = survivors / exits;

    if (isBeam) {    // a line
        energies.SetLimits(before[0], before[n]);
        for (int i = 0; i <= n; ++i) energies.SetValueAt(i, i > 0 && i < n);
    } else {
        distribution2& byDepth = anglePerMomentum;
        byDepth.SetLimits(0, thickness);
        for (int i = 0; i <= n; ++i) byDepth.SetValueAt(i, 1);
        byDepth.ChangeVariable(before.data(), 1);
        energies = byDepth;
        energies.Normalize();
    }
    energies.NormalizeIntegral(1);
    Dump(energies, "carre - E-target");
    double fraction, meanEnergy, sigma, maxValue, maxPosition;
    energies.GetPositivePartStats(fraction, meanEnergy, sigma, maxValue, maxPosition);

    if (o.mechanism == Mechanism::Fragmentation && !isBeam && o.velocityMethod == ConvolutionVelocity) {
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
    target.unstoppedFactor = exits / (n + 1);
    return meanEnergy;
}

bool Walk::CalcStripperDistributions(Ccalc& record)
{
    Scratch::Frame frame(scratch);
    const OptionRecord& o = Options();
    BLOCK_Cible& target = Target();
    BLOCK_Stripper& stripper = Blocks().Stripper();
    const Compound& material = stripper.material;
    const double thickness = stripper.GetThickness();

    stripper.momentumIn = target.momentumOut;
    if (!(thickness > 0) || o.mechanism == Mechanism::Isol) {
        stripper.momentumOut = target.momentumOut;
        for (int plane = 0; plane < 2; ++plane)
            stripper.planes[plane].positionIn = stripper.planes[plane].positionOut = target.planes[plane].positionIn;
    } else {
        distribution& energies = scratch.New();
        double energyIn = 0;
        const double energyOut = CalcStripperEnergyDistributions(record, energies, energyIn);
        Dump(energies, "X1 stripper, MeV/u");
        if (!(stripper.GetTransmission() > 0)) return false;

        distribution& defect = scratch.New();
        FillGauss(defect, EnergySpreadByDefect(record, energyIn, material), 5);
        const double straggling = std::max(GetEnergyStraggling(record, energyOut, material, thickness), 1e-6);
        distribution& strag = scratch.New();
        if (o.EnergyStragShape != 0)
            FillLosses(strag, straggling);
        else
            FillGauss(strag, straggling, 5);
        Dump(strag, "X1 Strag gauss, MeV/u");
        distribution& result = scratch.New();
        Convolve(result, {&energies, &strag, &defect}, SplineMethod);
        Dump(result, "Stripper, MeV/u with negative");
        if (result.GetLowEdge() < 0) stripper.unstoppedFactor = KeepPositivePart(result);
        if (!(stripper.unstoppedFactor > 0)) return false;

        if (wide) {
            const distribution& energiesBefore = kinematics.GetDistribution();
            CarryKinematics(record, energiesBefore.GetLowEdge(), energiesBefore.GetHighEdge(), material, thickness);
            distribution& old = scratch.Copy(energySpread);
            Convolve(energySpread, {&old, &strag}, SplineMethod);
        }
        if (o.chargeStatesOn) stripper.chargeFactor = SelectCharge(record, material, result, true);
        record.Put(ColEnergyDeviation, result.ComputeMoments());
        record.Put(ColEnergyAfterTarget, result.GetMean());
        ConvertEnergyToMomentumDistribution(record, result, stripper.momentumOut);
        SpreadPositions(stripper, GetLateralStraggling(record, energyOut, material, thickness));
    }
    for (BLOCK_Component& plane : stripper.planes) {
        plane.positionWidth_mm = plane.positionOut.GetSigmaFromFWHM();
        plane.angleWidth_mrad = plane.angle.GetSigmaFromFWHM();
    }
    FillSet(record);
    return true;
}

// The correlations start here: intensity by momentum, and the mean position and angle, still the same for all momenta.
void Walk::FillSet(const Ccalc& record)
{
    for (int plane = 0; plane < 2; ++plane) {
        BLOCK_Cible_Component& initial = Initial(plane);
        initial.meanPosition_mm = initial.currS.GetMean();
        initial.meanAngle_mrad = wide ? 0 : initial.currA.GetMean();
        initial.currS.ShiftAxis(-initial.meanPosition_mm);
        initial.currA.ShiftAxis(-initial.meanAngle_mrad);
    }
    distrFour& set = Set();
    const distribution& momenta = Blocks().Stripper().momentumOut;
    set.SetArgumentIndex(e4P);
    set[e4P].SetXFromGrid(momenta);
    set.MapToArgument();
    const int n = momenta.GetLastIndex();
    for (int i = 0; i <= n; ++i) {
        const double r = (i - n / 2.0) * 1e-5;    // keeps the axes apart when another quantity becomes the argument
        set[e4P].SetBin(i, momenta.GetBinX(i));
        set[e4I].SetValueAt(i, momenta.GetValueAt(i));
        set[e4X].SetBin(i, r + Initial(0).meanPosition_mm);
        set[e4Y].SetBin(i, r + Initial(1).meanPosition_mm);
        set[e4AX].SetBin(i, r + Initial(0).meanAngle_mrad);
        set[e4AY].SetBin(i, r + Initial(1).meanAngle_mrad);
        for (int k = e4Pd; k <= e4dYu; ++k) set[k].SetBin(i, 0);
    }
    set.SetNucleus(record);
    set.CombineComponent2(true);
    set.ClearSetFlag();
}

// The same behind the stripper, with the mean energy before it.
double Walk::CalcStripperEnergyDistributions(const Ccalc& record, distribution& result, double& energyIn)
{
    BLOCK_Cible& target = Target();
    BLOCK_Stripper& stripper = Blocks().Stripper();
    const Compound& material = stripper.material;
    const double thickness = stripper.GetThickness();
    const Cproj& beam = Projectile();
    const int n = result.GetLastIndex();
    before.resize(n + 1);

    // Fragments that come from the target.
    distribution& arriving = scratch.New();
    ConvertMomentumToEnergyDistribution(record, target.momentumOut, arriving);
    energyIn = arriving.GetMean();
    double highest = 0;
    for (int i = 0; i <= n; ++i) {
        before[i] = GetEnergyAfterLayerSigned(record, arriving.GetBinX(i), material, thickness);
        highest = std::max(highest, before[i]);
    }
    if (!(highest > 0)) return stripper.unstoppedFactor = 0;
    distribution2& mapped = anglePerMomentum;
    mapped.AssignFromDistribution(arriving);
    mapped.ChangeVariable(before.data(), 1);
    distribution& fromTarget = scratch.Copy(mapped);
    fromTarget.Normalize();
    fromTarget.NormalizeIntegral(1);
    Dump(fromTarget, "carre_cible - E-stripper");

    // Fragments made in the stripper itself, where it is thick enough to matter.
    const auto reactionRate = [](const BLOCK_Compound_CS& block) {
        return block.material.GetAtomsPerMillibarn() * block.reactionScale;
    };
    result = fromTarget;
    if (Options().mechanism == Mechanism::Fragmentation && !record.IsBeam() &&
        100 * reactionRate(stripper) > reactionRate(target)) {
        const double Ept = GetEnergyAfterLayerSigned(beam, beam.energy_MeVu, target.material, target.GetThickness());
        mapped.SetLimits(0, thickness);
        for (int i = 0; i <= n; ++i) {
            const double depth = i * thickness / n;
            const double Ep = GetEnergyAfterLayerSigned(beam, Ept, material, depth);
            const double Ef = Ep > 0 ? EnergyOfFragment(record, Ep, material) : Ep;
            before[i] = GetEnergyAfterLayerSigned(record, Ef, material, thickness - depth);
            mapped.SetValueAt(i, 1);
        }
        mapped.ChangeVariable(before.data(), 1);
        distribution& byDepth = scratch.Copy(mapped);
        byDepth.Normalize();
        Dump(byDepth, "carre_strip - E-stripper");

        // The spread of the beam behind the target, and that of the reaction.
        const double growth = GetSpreadGrowth(record, Ept, material), E = byDepth.GetMean();
        const double p = MomentumFromEnergy(record, E);
        const double beamSpread = GetBeamMomentumSpread() * FadeNearStop(GetSpreadGrowthOfBeam(target.material));
        const double ofMomentum = EnergyFromMomentum(record, p * (1 + beamSpread * growth)) - E;
        const double straggling = GetEnergyStraggling(beam, beam.energy_MeVu, target.material, target.GetThickness());
        distribution& ofBeam = scratch.New();
        FillGauss(ofBeam, Hypot(ofMomentum, straggling * growth), 3);
        const double gamma = Options().widthMethod == ConvolutionWidth ? 1 : GammaFromEnergy(E);
        const double width = gamma * MomentumWidthDefaultModel(record, false) * growth;
        const double asymmetry = Options().Asymmetry * 0.01;
        const double down = std::max(E - EnergyFromMomentum(record, p - (1 + asymmetry) * width), 1e-6);
        const double up = std::max(EnergyFromMomentum(record, p + (1 - asymmetry) * width) - E, 1e-6);
        distribution& ofReaction = scratch.New();
        ofReaction.FillAsymGaussNormalized(-4 * down, 4 * up, 0, down, up, false);
        distribution& fromStripper = scratch.New();
        Convolve(fromStripper, {&byDepth, &ofBeam, &ofReaction}, SplineMethod);
        fromStripper.NormalizeIntegral(1);
        Dump(fromStripper, "carre_strip - after strag & react");

        const double weights[] = {reactionRate(target) * record.Get(ColCrossSectionTarget),
                                  reactionRate(stripper) * record.Get(ColCrossSectionStripper)};
        const distribution* const parts[] = {&fromTarget, &fromStripper};
        if (weights[0] > 0 || weights[1] > 0) result.SumOf(2, parts, LinearMethod, false, weights, 1);
    }

    double energyOut, sigma, maxValue, maxPosition;
    result.GetPositivePartStats(stripper.unstoppedFactor, energyOut, sigma, maxValue, maxPosition);
    const double middle = std::max(0.1, (energyIn + energyOut) / 2);
    stripper.unreactedFactor =
        std::exp(-material.GetAtomsPerMillibarn() * FusionCrossSectionOnMaterial(record, material, middle));
    return energyOut;
}

// The energies of the kinematics behind a layer.
void Walk::CarryKinematics(const Ccalc& record, double lowest, double highest, const Compound& layer, double thickness)
{
    constexpr int Points = 16;
    std::vector<double> in(Points + 1), out(Points + 1);
    lowest = std::max(lowest, 0.0);
    for (int i = 0; i <= Points; ++i) {
        in[i] = lowest + i * std::max(highest - lowest, 1e-5) / Points;
        out[i] = GetEnergyAfterLayerSigned(record, in[i], layer, thickness);
    }
    kinematics.MapEnergies(in, out);
}
