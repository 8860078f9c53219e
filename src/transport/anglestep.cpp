// Angles: behind the reaction, through matter, and within the acceptance of a block.

#include "beamline/blocks/block_optic.h"
#include "beamline/optics/lineoptics.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/straggling.h"
#include "nucdata/proj.h"
#include "numerics/numericutilities.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "reactions/fragmentwidth.h"
#include "transport/breakup.h"
#include "transport/convolve.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>
#include <vector>

double CalcAngularAcceptanceFactor(double mass_u, double longitudinal, double transverse, double energy_MeV,
                                   double theta_rad)
{
    if (longitudinal <= 0) longitudinal = 1;
    if (transverse <= 0) transverse = 1;
    const double M = mass_u * MassUnit_MeV * energy_MeV;    // half the squared momentum
    const double sine = std::sin(theta_rad), along = 1 - std::cos(theta_rad);
    return std::sqrt(M) * std::exp(-M * (along * along / longitudinal + sine * sine / transverse));
}

double FindProductAngle(double mass_u, double longitudinal, double transverse, double energy_MeV, double fraction)
{
    const auto density = [&](double angle_mrad) {
        return CalcAngularAcceptanceFactor(mass_u, longitudinal, transverse, energy_MeV, angle_mrad * 0.001);
    };
    const double least = fraction * density(0);
    if (!(least > 0)) return 0.1;    // it does not move
    double low = 0, high = 4000;
    if (density(high) > least) return high;
    for (int i = 0; i < 24; ++i) {
        const double middle = (low + high) / 2;
        (density(middle) > least ? low : high) = middle;
    }
    return high;
}

void FillProductAngles(distribution& angles, double mass_u, double longitudinal, double transverse, double energy_MeV)
{
    const double range = FindProductAngle(mass_u, longitudinal, transverse, energy_MeV, 0.002);
    angles.SetLimits(-range, range);
    for (int i = 0; i <= angles.GetLastIndex(); ++i)
        angles.SetValueAt(i, CalcAngularAcceptanceFactor(mass_u, longitudinal, transverse, energy_MeV,
                                                         angles.GetBinX(i) * 0.001));
}

// The angles of a fragment or residue by the momentum that it gets in the reaction, at this energy (MeV/u).
static void FillRecoilAngles(const Ccalc& record, double energy, distribution& angles)
{
    double along = 0, across = FragmentMomentumWidthTotal(record, false, &along);
    // That of a residue is for both planes together; what it emits leaves to all sides alike.
    if (Options().mechanism == Mechanism::FusionResidue) across = along;
    const double mass = record.GetNuclearMass();
    FillProductAngles(angles, mass, Sqr(GammaFromEnergy(energy) * along), Sqr(across), mass * energy);
}

// Returns the part of the ions that flies forward: 0 when they have no energy, or a code below 0.
double Walk::CalcAngleAfterReaction(Ccalc& record)
{
    Scratch::Frame frame(scratch);
    BLOCK_Cible& target = Target();
    scattering.Clear();
    if (Options().mechanism == Mechanism::Isol) {
        FillTargetAngles(0, {});
        return 1;
    }
    const FragmentEnergyRange range = CalcFragmentEnergyRange(record, false);
    double energy = range.mean;
    if (!(energy > 0)) return target.planes[0].angularFactor = target.planes[1].angularFactor = 0;

    double forward = 1, ofCone = 0;
    std::array<distribution*, 2> byReaction{};
    if (wide) {
        // A compound nucleus may be far slower than its fragments, and would lose what they do not.
        const int mechanism = Options().mechanism;
        const bool fused = mechanism == Mechanism::FusionFission;
        // The others take the energy behind the target, but not much less than they were made with: the cone of
        // fragments does not open while they slow down.
        if (!fused) energy = std::max(energy, 0.9 * GetBeamEnergyAtOrigin(record));
        energy = breakupEnergy = fused ? range.atProduction : GetBreakupEnergy(mechanism, energy);
        forward = CalcReactionKinematics(record, energy);
        momentaCut = false;
        if (!(forward > 0)) return forward;
        energyGain = kinematics.GetCentralValue() / energy;
        for (int plane = 0; plane < 2; ++plane) byReaction[plane] = &scratch.Copy(kinematics.GetRowOrColumn(plane));
        // The cone is wider where the beam is slower.
        const double fastest = fused ? range.highest : std::max(GetBreakupEnergy(mechanism, range.highest), energy);
        const double narrowest = kinematics.SetReferenceEnergy(fastest), here = kinematics.SetReferenceEnergy(energy);
        if (here > 0 && narrowest > 0) ofCone = std::abs(here - narrowest) * 0.57625 * M_SQRT1_2;
    } else if (!record.GetFlag()) {
        byReaction.fill(&scratch.New());
        FillRecoilAngles(record, energy, *byReaction[0]);
        Dump(*byReaction[0], "angle after reaction, mrad");
    }

    const double half = target.GetThickness() / 2;
    const double ofBeam = GetAngularStraggling(Projectile(), Projectile().energy_MeVu, target.material, half);
    const double ofFragment = GetAngularStraggling(record, energy, target.material, half);
    FillTargetAngles(Hypot4(ofBeam, ofFragment, ofCone, 0), byReaction);
    return forward;
}

// The angles behind the target: those of the beam, a Gaussian of scattering, and those of a reaction, if any.
void Walk::FillTargetAngles(double scattering_mrad, const std::array<distribution*, 2>& byReaction)
{
    const double sigma = std::max(scattering_mrad, 0.001);
    distribution& inTarget = scratch.New();
    inTarget.FillGauss(-3 * sigma, 3 * sigma, 0, sigma);
    distribution& divergence = scratch.New();
    for (int plane = 0; plane < 2; ++plane) {
        const int coordinate = 2 * plane + 1;
        distribution& initial = Initial(plane).currA;
        divergence.FillShape(BeamEmittance().cards[coordinate].GetParam1(), BeamAxisOffset()[coordinate],
                             std::max(BeamEmittance()[coordinate], 1e-6));
        Convolve(initial, {&inTarget, &divergence}, LinearMethod);
        if (wide) kinematics.GetComponent(plane) = initial;
        distribution& all = Target().planes[plane].angle;
        Convolve(all, {&scratch.Copy(initial), byReaction[plane]}, FourPointMethod, true);
        Dump(all, "A1%c result convolution, mrad", "xy"[plane]);
        initial = all;
        if (initial.GetBinWidth() > 1e10) initial.FillGauss(-1000, 1000, 0, 300);
    }
}

// Fission and two-body reactions throw the fragments onto a sphere. Returns the part that flies forward, or a code.
double Walk::CalcReactionKinematics(const Ccalc& record, double energy)
{
    const OptionRecord& o = Options();
    const FoundYields found = FindFissionYields(record);
    if (found.fault) return found.fault;
    const FissionCS* const yields = found.yields;
    const DifCcross* const differential = FindUserAngles(record);
    const auto compute = [&](MatrixKinem::Kind kind) {
        return kinematics.ComputeReactionKinematics(record, yields, differential, energy, kind);
    };
    if (!(compute(MatrixKinem::MidTarget) > 0)) return NoValue;
    for (MatrixKinem::Kind kind : {MatrixKinem::LessExcited, MatrixKinem::MoreExcited}) {
        kinematics.GetRecord(kind) = {};
        if (yields && o.FisEXsigma > 0) compute(kind);
    }
    const double forward = compute(MatrixKinem::AfterTarget);
    if (o.dumpDistributions || distribution::DebugDumpIsOpen()) {
        kinematics.SaveMatrix(Paths().userDir + "kinematics.txt");
        kinematics.SaveEnergyDistribution(Paths().userDir + "kinematics_energy.txt");
    }
    return forward > 0 ? forward : NoValue;
}

// Scattering in a layer widens the angles from here on.
void Walk::TransformMaterialBlock(BLOCK& block, const Ccalc& record)
{
    if (!valid) return;
    Scratch::Frame frame(scratch);
    const Compound* const layer = LayerOf(block);
    double thickness = layer ? layer->GetEntry3() : 0;
    if (Options().mechanism == Mechanism::Isol && &block == &Blocks().Stripper()) thickness = 0;

    const BLOCK& previous = *block.GetPrevEnabled();
    const bool scatters = thickness != 0 && block.momentumOut.GetMaxValue() > 0;
    distribution& spread = scratch.New();
    if (scatters) {
        const double energy = EnergyFromMomentum(record, std::max(block.momentumOut.GetMean(), 0.0));
        const double sigma =
            std::clamp(GetAngularStraggling(record, std::max(energy, 0.5), *layer, thickness), 1e-6, 15.0);
        spread.FillGauss(-2 * sigma, 2 * sigma, 0, sigma);
    }
    for (int plane = 0; plane < 2; ++plane) {
        distribution& angles = block.planes[plane].angle;
        if (&block != &previous) angles = previous.planes[plane].angle;
        Dump(angles, "A-Mater %s bcp->o_dis_A %d", block.GetName().c_str(), plane);
        if (!scatters) continue;
        const double magnification = Scatter(block, Scattering::Along(2 * plane + 1), spread);
        Dump(Initial(plane).currA, "A-Mater %s bcc->currA %d", block.GetName().c_str(), plane);
        if (wide && magnification != 0) {
            distribution& atTarget = scratch.Copy(spread);
            atTarget.ScaleAxis(1 / std::abs(magnification), false);
            distribution& besidesReaction = kinematics.GetComponent(plane);
            Convolve(besidesReaction, {&scratch.Copy(besidesReaction), &atTarget}, LinearMethod);
        }
        Convolve(angles, {&scratch.Copy(angles), &spread}, wide ? LinearMethod : FourPointMethod, true);
        if (angles.GetBinWidth() > 1e10) angles.FillGauss(-1000, 1000, 0, 300);
        Dump(angles, "A-Mater %s bc->o_disA %d", block.GetName().c_str(), plane);
    }
}

// ---- angular acceptance

// In an ellipse the number of ions grows with the radius.
static void WeightBySinAngle(distribution& angles_mrad)
{
    for (int i = 0; i <= angles_mrad.GetLastIndex(); ++i)
        angles_mrad.ScaleBin(i, std::sin(std::abs(angles_mrad.GetBinX(i)) * 0.001));
}

double Walk::ApplyAngularAcceptance(BLOCK_Optic& block)
{
    acceptanceCut = false;
    ellipse = {};
    double total = 1;
    BLOCK& previous = *block.GetPrevEnabled();
    distrFour& set = Set();
    for (int plane = 0; plane < 2; ++plane) {
        BLOCK_Component& here = block.planes[plane];
        if (!here.useAngularAcceptance)
            here.angle = previous.planes[plane].angle;
        else {
            if (!set.HasIntensity()) return 0;
            here.angularFactor = CalcAngularAcceptance(block, plane);
            total *= here.angularFactor;
            if (total == 0 || !set.HasIntensity()) return 0;
        }
        here.angle.GetHalfMaxPoints(here.angleOutStats.left, here.angleOutStats.mean, here.angleOutStats.right);
        if (!set.HasIntensity()) return 0;
    }
    if (total < 0.5 && wide) {
        set.ClearSetFlag();
        set.SetArgument(e4E, false);
        set.Regrid();
    }
    return total;
}

// What of the angles lies within the acceptance; each part of the angle keeps only the ions that pass.
double Walk::CalcAngularAcceptance(BLOCK_Optic& block, int plane)
{
    Scratch::Frame frame(scratch);
    const BLOCK& previous = *block.GetPrevEnabled();
    const distribution& in = previous.planes[plane].angle;
    distribution& out = block.planes[plane].angle;
    const double halfAcceptance = block.planes[plane].angularAcceptance_mrad;
    const int shape = block.acceptanceShape;
    if (!(in.GetMaxValue() > 0)) return 0;
    const double inside = wide && shape == 1 ? 0.3 * halfAcceptance : halfAcceptance;    // clear of the corners too
    if (std::abs(in.GetXmin()) < inside && std::abs(in.GetMax()) < inside) {
        out = in;
        return 1;
    }
    distribution& weighted = scratch.Copy(in);
    weighted.Normalize();
    weighted.NormalizeToMax();
    if (shape == 1) WeightBySinAngle(weighted);
    Dump(weighted, "TR_AcceptAn");
    double transmission = weighted.IntegralFraction(-halfAcceptance, halfAcceptance, false,
                                                    3 * weighted.GetBinWidth() <= halfAcceptance);
    if (shape == 1) transmission = std::sqrt(transmission);    // of both planes together it is the fraction itself

    distribution& window = scratch.New();
    window.FillRectangle(2 * halfAcceptance, 0, Options().CutEdgeEffect != 0);
    out = window;
    for (int j = 0; j <= out.GetLastIndex(); ++j)
        out.ScaleBin(j, std::max(in.Value(out.GetBinX(j), FourPointMethod, true), 0.0));

    // The term of the momentum holds the mean angle, so also that of a tilted beam and of a shifted axis.
    const BLOCK_Optic* const optic = FindOpticalUpstream(&previous);
    const int angle = plane == 0 ? e4AX : e4AY;
    CollectTerms(optic, 2 * plane + 1);
    const size_t ofMomentum = terms.GetCount();
    distribution& byMomentum = scratch.New();
    IntensityAgainst(angle, byMomentum);
    terms.Add({&byMomentum, nullptr, 1, "P"});

    window.ScaleAxis(-1, false);
    distribution& accepted = scratch.New();
    for (size_t k = 0; k < ofMomentum; ++k) {
        if (std::abs(terms[k].scale) < 0.001) continue;
        distribution& source = *terms[k].source;
        CutAngleTerm(k, window, source, accepted);
        for (int j = 0; j <= accepted.GetLastIndex(); ++j)
            accepted.ScaleBin(j, std::max(source.Value(accepted.GetBinX(j), FourPointMethod, true), 0.0));
        source = accepted;
    }
    if (wide && std::abs(terms[Terms::OwnAngle].scale) > 1e-4) transmission = CutKinematicAngles(block, window, plane);
    if (optic && transmission > 0 && Set().HasIntensity()) {    // ions of some momenta are lost more than others
        CutAngleTerm(ofMomentum, window, byMomentum, accepted);
        CutSetByGate(accepted, angle);
        acceptanceCut = true;
        const bool dispersed = byMomentum.GetHighEdge() - byMomentum.GetLowEdge() > 0.1 * halfAcceptance;
        if (dispersed) spectrumOfRings = false;
    }
    return transmission;
}

// The share of ions that is accepted, over the values that a term has where it arose. A value passes when, with all
// other terms added, it lies in the window.
void Walk::CutAngleTerm(size_t k, distribution& mirrored, const distribution& term, distribution& accepted)
{
    terms.Sum(accepted, FourPointMethod, true, k, {&mirrored});
    accepted.ScaleAxis(-1 / terms[k].scale, false);
    accepted.Normalize();
    Dump(accepted, "A-Accept gate %s", terms[k].tag);
    accepted.RestrictRange(std::max(accepted.GetLowEdge(), term.GetLowEdge()),
                           std::min(accepted.GetHighEdge(), term.GetHighEdge()), FourPointMethod, true);
}

// Fragments of fission belong to a direction by their energy, so a cut in the angle changes their spectrum.
double Walk::CutKinematicAngles(const BLOCK_Optic& block, distribution& mirrored, int plane)
{
    distrFour& set = Set();
    if (!set.HasIntensity()) return 0;
    set.SetArgument(e4E, true);
    std::vector<double> energies(set[e4I].GetLastIndex() + 1);
    for (std::size_t j = 0; j < energies.size(); ++j) energies[j] = set[e4I].GetXAt(j);
    const std::vector<double> before = kinematics.GetSpectrum(energies, energySpread);

    // In the coordinates of the target: the acceptance as a function of the angle that the reaction gives. The angles
    // of beam and scattering, and all that adds to the angle later, smear its edges but keep its area.
    distribution& accepted = scratch.New();
    const double magnification = terms[Terms::OwnAngle].scale;
    distribution& ofBeam = scratch.Copy(kinematics.GetComponent(plane));
    ofBeam.ScaleAxis(magnification, false);
    terms.Sum(accepted, FourPointMethod, true, Terms::OwnAngle, {&mirrored, &ofBeam});
    accepted.NormalizeToMax(true);
    accepted.MultiplyValues(std::min(std::abs(mirrored.Integral()) / std::max(accepted.Integral(), 1e-30), 1.0));
    accepted.ScaleAxis(-1 / magnification, false);
    accepted.Normalize();
    const double inChargeState = GetChargeShareOfRings();
    double ofAll = kinematics.Evaluate(plane, accepted);
    if (block.acceptanceShape == 1) {
        const double half = block.planes[plane].angularAcceptance_mrad / std::abs(magnification);
        const double blur = std::sqrt(std::max(Sqr(accepted.ComputeMoments()) - half * half / 3, 0.0));
        ellipse[plane] = {accepted.GetMean(), half, blur};
        if (ellipse[0].half > 0 && ellipse[1].half > 0) ofAll *= kinematics.CutCorners(ellipse);
    }
    if (!(ofAll > 0) || !(kinematics.ProjectMatrix() > 0)) return 0;
    // The fast and the slow fragments, which pass best, have other charges than the rest.
    if (inChargeState > 0) ofAll = std::min(ofAll * GetChargeShareOfRings() / inChargeState, 1.0);
    const std::vector<double> after = kinematics.GetSpectrum(energies, energySpread);
    double arriving = 0, leaving = 0;
    for (std::size_t j = 0; j < energies.size(); ++j) {
        const double share = before[j] < 1e-30 ? 0 : std::min(after[j] / before[j], 1.0);
        const std::size_t low = j > 0 ? j - 1 : j, high = j + 1 < energies.size() ? j + 1 : j;
        const double momenta = std::abs(set[e4P].GetValueAt(high) - set[e4P].GetValueAt(low));
        const double intensity = momenta * set[e4I].GetValueAt(j);
        arriving += intensity;
        leaving += intensity * share;
        set[e4I].MultiplyAt(j, share);
    }
    if (!set.HasIntensity()) return 0;
    // Slits before have left only some of the momenta, and with them some directions.
    return momentaCut && Options().FisMomCutForAngDist != 0 ? leaving / arriving : ofAll;
}
