// What leaves the stripper: the fragments of the target, slowed down, and those that it makes itself.

#include "nucdata/collision/losscrosssection.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "nucdata/momentumconversion.h"
#include "nucdata/proj.h"
#include "numerics/numericutilities.h"
#include "platform/options.h"
#include "reactions/fragmentwidth.h"
#include "transport/convolve.h"
#include "transport/energyspreads.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

bool Walk::CalcStripperDistributions(Ccalc& record)
{
    Scratch::Frame frame(scratch);
    BLOCK_Cible& target = Target();
    BLOCK_Stripper& stripper = Blocks().Stripper();
    stripper.momentumIn = target.momentumOut;
    if (!(stripper.GetThickness() > 0) || Options().mechanism == Mechanism::Isol) {
        stripper.momentumOut = target.momentumOut;
        for (int plane = 0; plane < 2; ++plane)
            stripper.planes[plane].positionIn = stripper.planes[plane].positionOut = target.planes[plane].positionIn;
    } else if (!CrossStripper(record))
        return false;
    for (BLOCK_Component& plane : stripper.planes) {
        plane.positionWidth_mm = plane.positionOut.GetSigmaFromFWHM();
        plane.angleWidth_mrad = plane.angle.GetSigmaFromFWHM();
    }
    FillSet(record);
    return true;
}

// False when nothing leaves it.
bool Walk::CrossStripper(Ccalc& record)
{
    BLOCK_Stripper& stripper = Blocks().Stripper();
    const Compound& material = stripper.material;
    const double thickness = stripper.GetThickness();
    distribution& energies = scratch.New();
    double energyIn = 0;
    const double energyOut = CalcStripperEnergyDistributions(record, energies, energyIn);
    Dump(energies, "X1 stripper, MeV/u");
    if (!(stripper.GetTransmission() > 0)) return false;

    distribution& defect = scratch.New();
    FillGaussOver(defect, EnergySpreadByDefect(record, energyIn, material), 5);
    const double straggling = std::max(GetEnergyStraggling(record, energyOut, material, thickness), 1e-6);
    distribution& strag = scratch.New();
    if (Options().EnergyStragShape != 0)
        FillLosses(strag, straggling);
    else
        FillGaussOver(strag, straggling, 5);
    Dump(strag, "X1 Strag gauss, MeV/u");
    distribution& result = scratch.New();
    Convolve(result, {&energies, &strag, &defect}, SplineMethod);
    Dump(result, "Stripper, MeV/u with negative");
    if (result.GetLowEdge() < 0) stripper.unstoppedFactor = KeepPositivePart(result);
    if (!(stripper.unstoppedFactor > 0)) return false;

    if (wide) {
        CarryKinematics(record, material, thickness);
        distribution& old = scratch.Copy(energySpread);
        Convolve(energySpread, {&old, &strag}, SplineMethod);
    }
    stripper.chargeFactor = SelectCharge(record, material, result, true);
    record.Put(ColEnergyDeviation, result.ComputeMoments());
    record.Put(ColEnergyAfterTarget, result.GetMean());
    ConvertEnergyToMomentumDistribution(record, result, stripper.momentumOut);
    const double lateral_mm = GetLateralStraggling(record, energyOut, material, thickness);
    SpreadPositions(stripper, {lateral_mm, lateral_mm});
    return true;
}

static double GetBlockReactionRate(const BLOCK_Compound_CS& block)
{
    return block.material.GetAtomsPerMillibarn() * block.reactionScale;
}

// The energies behind the stripper without its straggling, and its losses. Returns the mean energy of the ions that
// leave it; energyIn gets that before it.
double Walk::CalcStripperEnergyDistributions(const Ccalc& record, distribution& result, double& energyIn)
{
    BLOCK_Cible& target = Target();
    BLOCK_Stripper& stripper = Blocks().Stripper();
    const Compound& material = stripper.material;
    const int n = result.GetLastIndex();

    distribution& arriving = scratch.New();
    ConvertMomentumToEnergyDistribution(record, target.momentumOut, arriving);
    energyIn = arriving.GetMean();
    before.resize(n + 1);
    for (int i = 0; i <= n; ++i)
        before[i] = GetEnergyAfterLayerSigned(record, arriving.GetBinX(i), material, stripper.GetThickness());
    if (std::ranges::none_of(before, [](double E) { return E > 0; })) return stripper.unstoppedFactor = 0;
    mapped.AssignFromDistribution(arriving);
    mapped.ChangeVariable(before.data(), 1);
    distribution& fromTarget = scratch.Copy(mapped);
    fromTarget.Normalize();
    fromTarget.NormalizeIntegral(1);
    Dump(fromTarget, "carre_cible - E-stripper");
    result = fromTarget;

    // Its own fragments count where it is thick enough to matter.
    const double ofTarget = GetBlockReactionRate(target), ofStripper = GetBlockReactionRate(stripper);
    if (Options().mechanism == Mechanism::Fragmentation && !record.IsBeam() && 100 * ofStripper > ofTarget) {
        distribution& fromStripper = scratch.New();
        FillStripperProducts(record, fromStripper);
        const double weights[] = {ofTarget * record.Get(ColCrossSectionTarget),
                                  ofStripper * record.Get(ColCrossSectionStripper)};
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

// The energies of the fragments made in the stripper: by their depth, the spread of the beam and that of the reaction.
void Walk::FillStripperProducts(const Ccalc& record, distribution& result)
{
    const Compound &target = Target().material, &material = Blocks().Stripper().material;
    const double thickness = material.GetEntry3();
    const Cproj& beam = Projectile();
    const int n = result.GetLastIndex();
    const double arriving = GetEnergyAfterLayerSigned(beam, beam.energy_MeVu, target, target.GetEntry3());
    for (int i = 0; i <= n; ++i) {
        const double depth = i * thickness / n;
        const double Ep = GetEnergyAfterLayerSigned(beam, arriving, material, depth);
        const double Ef = Ep > 0 ? EnergyOfFragment(record, Ep, material) : Ep;
        before[i] = GetEnergyAfterLayerSigned(record, Ef, material, thickness - depth);
    }
    distribution& byDepth = scratch.New();
    SpreadOverDepth(thickness, byDepth);
    Dump(byDepth, "carre_strip - E-stripper");

    const double growth = GetSpreadGrowth(record, arriving, material), E = byDepth.GetMean();
    const double p = MomentumFromEnergy(record, E);
    const double beamSpread = GetBeamMomentumSpread() * FadeNearStop(GetSpreadGrowthOfBeam(target));
    const double ofMomentum = EnergyFromMomentum(record, p * (1 + beamSpread * growth)) - E;
    const double straggling = GetEnergyStraggling(beam, beam.energy_MeVu, target, target.GetEntry3());
    distribution& ofBeam = scratch.New();
    FillGaussOver(ofBeam, Hypot4(ofMomentum, straggling * growth, 0, 0), 3);

    const double gamma = Options().widthMethod == ConvolutionWidth ? 1 : GammaFromEnergy(E);
    const double width = gamma * MomentumWidthDefaultModel(record, false) * growth;
    const double asymmetry = Options().Asymmetry * 0.01;
    const double down = std::max(E - EnergyFromMomentum(record, p - (1 + asymmetry) * width), 1e-6);
    const double up = std::max(EnergyFromMomentum(record, p + (1 - asymmetry) * width) - E, 1e-6);
    distribution& ofReaction = scratch.New();
    ofReaction.FillAsymGaussNormalized(-4 * down, 4 * up, 0, down, up, false);

    Convolve(result, {&byDepth, &ofBeam, &ofReaction}, SplineMethod);
    result.NormalizeIntegral(1);
    Dump(result, "carre_strip - after strag & react");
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
    spread.Clear();
    for (int i = 0; i < 4; ++i)
        spread.Add(Spread::Along(i)).shape = i % 2 ? Initial(i / 2).currA : Initial(i / 2).currS;
    for (int plane = 0; plane < 2; ++plane) spread[2 * plane + 1].ray[2 * plane] = anglesInTarget[plane].flight;
    distrFour& set = Set();
    const distribution& momenta = Blocks().Stripper().momentumOut;
    set.SetArgumentIndex(e4P);
    set[e4P].SetXFromGrid(momenta);
    set.MapToArgument();
    const int n = momenta.GetLastIndex();
    for (int i = 0; i <= n; ++i) {
        const double r = NearlyZero(i, n);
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
