/*
 * Carries single rays of one nucleus, or of the ions of an input file, through the blocks and
 * returns the two plotted values. The constructor settles the probes and how far rays must go;
 * Prepare then finds the production rate and builds the steps for each ion, and must come before
 * TransportRay. Each ray starts at the target, at a secondary target or from the file, and Walk
 * takes it from step to step while the gates test it. The ray behind each step is kept in rays,
 * which the probes, GetValue and ScanEnergyDeposition read afterwards.
 */
#include "montecarlo/line/transplot.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/travellingion.h"
#include "montecarlo/quantities.h"
#include "nucdata/proj.h"
#include "reactions/secondaryreactions.h"
#include "transport/chargestates.h"
#include "transport/registry.h"
#include "transport/temporarily.h"
#include "transport/transmission.h"

// Three decimal digits each for N and charge: Z = 20, N = 28 and charge 20 give 20028020.
// PrepareInputRays takes the code apart again, so both must change together.
static int GetIonCode(int Z, int N, int charge) { return (Z * 1000 + N) * 1000 + charge; }

MC_TransPlot::MC_TransPlot(const Ccalc& given, int mechanism, const TransPlot_component& x,
                           const TransPlot_component& y, const s_RayFileData* rayFile, bool inputRays)
    : nucleus(given),
      mechanism(mechanism),
      inputRays(inputRays),
      gates(MonteCarloGates()),
      blocks(ListRayBlocks()),
      roles(blocks.size()),
      gatesAt(blocks.size()),
      blur{Options().AZQ_Xsigma, Options().AZQ_Ysigma},
      signedRadius(Options().MC_RadialSign),
      rewinds(Options().outside_cikl),
      usesSpreads(Options().outside_sigma),
      bunchWidth_ns(Projectile().bunchWidth_ns),
      gateCounters(Blocks().Target().gateLosses)
{
    nucleus.ResizeResults();
    nucleus.SetMechanism(mechanism);
    if (!Options().chargeStatesOn) TakeChargesOfLine(nucleus);
    // The charge of section 0 becomes the nucleus's own; AddLine later builds the key of the line
    // from it.
    nucleus.SetQ(nucleus.GetCharge(0));

    probes[AxisX] = RayProbe(x, blocks);
    probes[AxisY] = RayProbe(y, blocks);
    for (int i = 0; i < GateCount; ++i)
        if (gates[i].IsActive() && gates[i].Validate(true))
            probes[FirstGate + i] = RayProbe(gates[i].component, blocks);
    // A probe matches itself at the latest, so the search ends at i. A gate on the quantity and
    // place of the x axis gets 0 and shares its reading.
    for (int i = 0; i < ProbeCount; ++i)
        for (sharedWith[i] = 0; !probes[i].MeasuresAs(probes[sharedWith[i]]);) ++sharedWith[i];
    depositionAxis = x.quantity == RayQuantity::Deposition ? AxisX : y.quantity == RayQuantity::Deposition ? AxisY : -1;
    FindLastStep(rayFile);
}

// Rays go as far as anything is asked of them. Where nothing but an energy loss or a range is, they may stop.
void MC_TransPlot::FindLastStep(const s_RayFileData* rayFile)
{
    int lastPlain = -1, stopping = -1;
    const auto need = [&](int step, bool loss, bool range) {
        roles[step].needsLoss |= loss;
        roles[step].needsRange |= range;
        // Losses and ranges are known even for a ray that ends in the block, so they are kept
        // apart from quantities that need the ray behind it.
        int& latest = loss || range ? stopping : lastPlain;
        latest = std::max(latest, step);
    };
    for (int i = 0; i < ProbeCount; ++i) {
        if (i >= FirstGate && !gates[i - FirstGate].IsActive()) continue;
        const int quantity = probes[i].GetQuantity();
        need(probes[i].GetStep(), quantity == RayQuantity::EnergyLoss, quantity == RayQuantity::Range);
    }
    for (int i = 0; rayFile && i < rayFile->locationCount; ++i)
        for (int k = 0; k < rayFile->fieldCount; ++k)
            need(std::clamp(rayFile->locationIndexes[i], 0, int(blocks.size()) - 1),
                 rayFile->fieldIds[k] == RayField::EnergyLoss, rayFile->fieldIds[k] == RayField::Range);

    lastStep = std::max(lastPlain, stopping);
    if (depositionAxis >= 0) roles[probes[depositionAxis].GetStep()].trackSlices = 8 * Options().NP;
    RayStep::Role& last = roles[lastStep];
    // With a position asked at step 4 and an energy loss at step 7, rays may stop in step 7. With
    // both at step 7 they may not, unless it is a Faraday cup or its energy deposition is tracked.
    last.mayStop = stopping > lastPlain || last.trackSlices > 0 || blocks[lastStep]->IsFaradayCup();

    for (int i = 0; i < GateCount; ++i) {
        const RayProbe& probe = probes[FirstGate + i];
        // A gate between two blocks waits for the last step, where both of its places are behind
        // the ray.
        if (gates[i].IsActive())
            gatesAt[RayQuantity::NeedsTwoBlocks(probe.GetQuantity()) ? lastStep : probe.GetStep()] |= 1 << i;
    }
}

// ---- preparation

// Cross sections, and the nuclei made per second.
void MC_TransPlot::FindProduction()
{
    double gain = 1;    // by secondary reactions in the target
    // A nucleus already calculated with this mechanism lends its cross sections and its gain,
    // provided that its target cross section is above zero.
    const int known = FindCalculatedNucleus(nucleus, MatchKind::SameMechanism, mechanism);
    ProductionCrossSections sigma;
    if (known >= 0 && CalculatedNuclei()[known].Get(ColCrossSectionTarget) > 0) {
        const Ccalc& entry = CalculatedNuclei()[known];
        sigma = {entry.Get(ColCrossSectionTarget), entry.Get(ColCrossSectionStripper)};
        gain = entry.GetOfBlock(Blocks().Target(), BlockColSecondaryReactions);
    } else {
        sigma = CalcProductionCrossSection(nucleus);
        // The remembered correction holds for one mechanism only, so it is used just when that is
        // ours.
        if (Options().SecondaryReactions && mechanism != Mechanism::FusionResidue &&
            SecondaryReactionMemory().GetMechanism() == mechanism)
            gain = SecondaryReactionMemory().GetCorrection(nucleus);
    }
    nucleus.Put(ColCrossSectionTarget, sigma.target);
    nucleus.Put(ColCrossSectionStripper, sigma.stripper);
    // A gain of zero or less counts as none, so it cannot wipe out the production.
    production_pps = CalcProduction(nucleus, Projectile().GetIntensity(IntensityUnit::pps)) * (gain > 0 ? gain : 1);
}

void MC_TransPlot::AddLine(RayIon ion)
{
    const int code = GetIonCode(ion.nucleus.GetZ(), ion.nucleus.GetN(), ion.nucleus.GetQ());
    // The ion is moved into the map first and the steps are built from it there. Entries of a
    // std::map keep their address when others are added, so line stays valid until lines is
    // cleared.
    line = &lines.emplace(code, Line{std::move(ion)}).first->second;
    line->steps.reserve(lastStep + 1);
    for (int i = 0; i <= lastStep; ++i) line->steps.emplace_back(*blocks[i], line->ion, roles[i]);
}

// An ion that was measured with one charge. Where the options know no charge fractions, it has behind matter the charge
// that the line selects there.
static Creglage ChargedIon(int Z, int N, int charge)
{
    Creglage ion(Z, N, charge);
    // The measured charge is set for all sections first; only those behind matter are replaced
    // below.
    ion.SetAllCharges(charge);
    ion.SetQ(charge);
    if (!Options().chargeStatesOn || GetChargeMode() != ChargeMode::Given) return ion;
    Creglage selected = ion;
    selected.SetChargesFromStrippers();
    bool crossedMatter = false;
    for (const BLOCK* block = Blocks().Stripper().GetNextActive(); block; block = block->GetNextActive()) {
        crossedMatter |= GivesNewCharge(*block);
        // The block that gives a new charge counts as crossed itself. Tuned blocks before it keep
        // the measured charge.
        if (!crossedMatter || !block->IsTuned()) continue;
        const int section = static_cast<const BLOCK_Optic*>(block)->GetChargeSection();
        ion.SetCharge(section, selected.GetCharge(section));
    }
    return ion;
}

int MC_TransPlot::PrepareInputRays()
{
    if (!inputFile.Read(GetInputRaysPath())) return NoInputFile;
    std::map<int, double> highest;
    for (const InputRay& ray : inputFile.GetRays()) {
        double& energy = highest[GetIonCode(ray.Z, ray.N, ray.charge)];
        // The highest energy for each ion, with five spreads of margin: 100 MeV/u with a spread of
        // 2 counts as 110.
        energy = std::max(energy, ray.energy_MeVu.value + 5 * std::abs(ray.energy_MeVu.spread));
    }
    for (const auto& [code, energy] : highest) {
        RayIon ion(ChargedIon(code / 1000000, code / 1000 % 1000, code % 1000));
        ion.referenceEnergy_MeVu = energy;
        // Leaves ample room above the reference: 110 gives 230.
        ion.highestEnergy_MeVu = 2 * energy + 10;
        // StartFromFile sets the reference energy anew for each ray.
        ion.ownReference = ion.ownCharge = true;
        AddLine(std::move(ion));
    }
    production_pps = 1;
    prepared = true;
    return InputFile;
}

// Each early return leaves prepared false, so TransportRay then answers NotPrepared.
void MC_TransPlot::PrepareSecondary(int stage)
{
    D2calc* const product = FindD2calcForNucleus(CalculatedNuclei().productionTargets[stage].products, nucleus);
    const auto place = std::find(blocks.begin(), blocks.end(), FindChargeChangingBlock(stage));
    if (!product || place == blocks.end()) return;
    firstStep = int(place - blocks.begin());
    // The product does not exist before this block, so neither axis may ask for it further up.
    if (std::min(probes[AxisX].GetStep(), probes[AxisY].GetStep()) < firstStep) return;
    // The matrix is tested only after this call, and the sampler in secondary is built from the
    // product after that.
    product->ComputeTotal(true);
    if (!product->matrix) return;
    secondary.emplace(*product);

    // The beam of parents is weaker than the primary one.
    FindProduction();
    // The rate from the primary beam is only an upper limit here.
    production_pps = std::min(production_pps, product->rate_pps);
    const BLOCK_Optic* const magnet = FindTunedDownstream(*place, true);
    // The charge that the next tuned magnet selects, or a bare nucleus if there is none.
    secondaryCharge = magnet ? nucleus.GetCharge(magnet->GetChargeSection()) : nucleus.GetZ();
    secondaryCharges = RayCharges(nucleus, **place, GetChargeMode());

    RayIon ion(nucleus);
    ion.referenceEnergy_MeVu = product->energy_MeVu;
    ion.highestEnergy_MeVu = 2 * Projectile().energy_MeVu + 10;
    ion.ownReference = true;
    AddLine(std::move(ion));
    prepared = true;
}

int MC_TransPlot::Prepare()
{
    prepared = false;
    production_pps = 0;
    lines.clear();
    // One ray for each step up to the last, so that steps can serve as indexes.
    rays.assign(lastStep + 1, Ray());
    if (inputRays) return PrepareInputRays();
    if (mechanism < 0 || mechanism >= TransportMechanismCount) return Product;

    // The option holds our mechanism until this function returns, for the calculations below that
    // read it.
    const Temporarily<int> own(Options().mechanism, mechanism);
    if (mechanism >= MechanismSecondaryTarget) {
        PrepareSecondary(mechanism - MechanismSecondaryTarget);
        return Product;
    }
    // Must come before the target is built: it puts the cross sections into the nucleus, and
    // RayTarget shares the reactions between target and stripper by them.
    FindProduction();
    target.emplace(nucleus);
    RayIon ion(nucleus);
    ion.highestEnergy_MeVu = target->GetHighestEnergy();
    const double momentum = Blocks().Stripper().CalcEnergyAt(nucleus, -1);
    // Without a positive momentum the beam energy serves as the reference.
    ion.referenceEnergy_MeVu = momentum > 0 ? EnergyFromMomentum(nucleus, momentum) : Projectile().energy_MeVu;
    AddLine(std::move(ion));
    prepared = true;
    return nucleus.GetFlag() ? PrimaryBeam : Product;
}

// ---- a ray

int MC_TransPlot::StartAtTarget(Ray& ray)
{
    double ahead_m;
    if (const int code = target->MakeRay(ray, ahead_m, random); code < 0) return code;
    ray.life_ns = line->ion.DrawLife(random);
    // Stored before the shift below, so step 0 shows the ray without its place in the bunch, while
    // the steps behind it include that.
    rays[0] = ray;
    if (ahead_m != 0) {
        // A ray ahead in the bunch arrives earlier: 0.3 m at a beta of 0.5 is about 2 ns.
        ray.time_ns -= ahead_m * NsPerMetre / ray.beta;
        ray.length_m -= ahead_m;
    }
    return RayCode::Arrived;
}

int MC_TransPlot::StartAtSecondaryTarget(Ray& ray)
{
    LossCounters& counters = Blocks().Target().losses;
    counters.CountPassage();
    const D2matrix_MC::Ray start = secondary->Sample();
    ray = {start.x_mm, start.xAngle_mrad, start.y_mm, start.yAngle_mrad};
    ray.SetEnergy(start.energy_MeVu);
    // Written as a negation so that an energy that is not a number is lost too.
    if (!(ray.energy_MeVu > 0)) return LoseRay(counters, LossCounters::Stopped, RayCode::NoEnergy);
    ray.freePaths = random.Exponential();
    ray.life_ns = line->ion.DrawLife(random);
    // Drawn for each ray if the charges are drawn, else the fixed one found by PrepareSecondary.
    ray.charge = secondaryCharges.Draws() ? GetChargeAfterReaction(line->ion.nucleus) : secondaryCharge;
    line->ion.referenceEnergy_MeVu = ray.energy_MeVu;

    LossCounters& there = blocks[firstStep]->losses;
    there.CountPassage();
    // The depth is even over the thickness, and the ray's charge is settled over this path.
    const double path_mgcm2 = random.Uniform() * LayerOf(*blocks[firstStep])->GetEntry3();    // it is made at any depth
    if (!secondaryCharges.Apply(ray, path_mgcm2, random)) return LoseRay(there, LossCounters::ChargeState, RayCode::InMaterial);
    rays[firstStep] = ray;
    return RayCode::Arrived;
}

int MC_TransPlot::StartFromFile(Ray& ray)
{
    const InputRay* const given = inputFile.ReadInputRay(rewinds);
    if (!given) return RayCode::NoMoreRays;
    // Picks the steps of this ion. PrepareInputRays made a line for every ion in the file, so the
    // code is found.
    line = &lines.at(GetIonCode(given->Z, given->N, given->charge));
    // Without spreads the central values are taken as they are.
    const auto draw = [&](InputRay::Value v) { return usesSpreads ? random.Gauss(v.value, v.spread) : v.value; };

    LossCounters& counters = Blocks().Target().losses;
    counters.CountPassage();
    ray.SetEnergy(draw(given->energy_MeVu));
    if (!(ray.energy_MeVu > 0)) return LoseRay(counters, LossCounters::Stopped, RayCode::NoEnergyAtStart);
    blocks[0]->losses.CountPassage();
    ray.x_mm = draw(given->x_mm);
    ray.y_mm = draw(given->y_mm);
    ray.a_mrad = draw(given->a_mrad);
    ray.b_mrad = draw(given->b_mrad);
    ray.time_ns = draw(given->time_ns);
    ray.charge = given->charge;
    ray.freePaths = random.Exponential();
    ray.life_ns = line->ion.DrawLife(random);
    line->ion.referenceEnergy_MeVu = ray.energy_MeVu;
    rays[0] = ray;
    return RayCode::Arrived;
}

// A detector answers a ray once, whoever asks.
inline double MC_TransPlot::Measure(int probe)
{
    // Probes that measure the same share one slot, and isMeasured has a bit for each slot already
    // filled for this ray. So a gate and an axis on one position see the same blurred value, and a
    // gate up to 10 mm leaves nothing plotted above 10.
    const int i = sharedWith[probe];
    if (!(isMeasured >> i & 1)) {
        isMeasured |= 1 << i;
        measured[i] =
            probes[i].AddResolution(probes[i].Read(rays.data(), line->ion, line->steps.data(), random), random);
    }
    return measured[i];
}

int MC_TransPlot::ApplyGates(int step)
{
    for (int i = 0; i < GateCount; ++i) {
        if (!(gatesAt[step] >> i & 1)) continue;
        // Counted before the skip below, so a gate that cannot judge the ray still counts its
        // passage.
        gateCounters[i].CountPassage();
        if (probes[FirstGate + i].GetFirstStep() < firstStep) continue;    // the ray was not yet made there
        const double value = Measure(FirstGate + i);
        // Both limits belong to the inside.
        const bool inside = value >= gates[i].lower && value <= gates[i].upper;
        if (inside == (gates[i].logic == o_gate::Inside)) continue;
        // Marks the ray as rejected by a gate; passed still tells how far it came.
        reached = -1;
        return LoseRay(gateCounters[i], LossCounters::AngularAcceptance,
                       (inside ? RayCode::InsideGate : RayCode::OutsideGate) - i);
    }
    return RayCode::Arrived;
}

int MC_TransPlot::Walk(Ray& ray)
{
    for (int i = firstStep; i <= lastStep; ++i) {
        // At the first step the ray is already behind the block and stored, so only the gates are
        // left to test.
        if (i > firstStep) {
            RayStep& step = line->steps[i];
            const int code = step.Pass(ray, line->ion, random);
            // Stored even if the ray is lost, since a loss at the exit still counts as reached.
            rays[i] = ray;
            if (code < 0) {
                // The block then counts as reached but not as passed.
                if (RayStep::AtExit(code)) reached = i;
                return code;
            }
            if (step.HasAperture() && !step.CheckSlitsAlongBlock(rays[i - 1], ray)) {
                reached = i;
                return LoseRay(blocks[i]->losses, LossCounters::Aperture, RayCode::Aperture);
            }
        }
        // Set before the gates, which read this step and may take reached back.
        reached = passed = i;
        if (gatesAt[i])
            if (const int code = ApplyGates(i); code < 0) return code;
    }
    return RayCode::Arrived;
}

inline double MC_TransPlot::GetPlotValue(int axis)
{
    const double value = Measure(axis);
    const int quantity = probes[axis].GetQuantity();
    // Relies on the order of the quantities: those from Mass on are spread around their whole
    // numbers, the ones before are not.
    if (quantity < RayQuantity::Mass) return value;
    const int step = probes[axis].GetStep();
    // Neighbouring masses at one charge lie 1 / charge apart in A/Q, so the width shrinks
    // likewise: 0.5 at charge 20 becomes 0.025.
    return random.Gauss(value, blur[axis] / (quantity == RayQuantity::AOverQ ? line->steps[step].GetCharge(rays[step]) : 1));
}

int MC_TransPlot::TransportRay(double& x, double& y)
{
    x = y = 0;
    reached = passed = -1;
    // Forgets the readings of the ray before; without this Measure would return them again.
    isMeasured = 0;
    if (!prepared) return RayCode::NotPrepared;

    Ray ray;
    int code = inputRays ? StartFromFile(ray) : secondary ? StartAtSecondaryTarget(ray) : StartAtTarget(ray);
    if (code < 0) return code;
    // Comes after the start, since a ray from the file selects its line there, and before Walk,
    // where gates may read a folded time. The start lies within half a bunch width on either side
    // of zero.
    line->ion.startTime_ns = (random.Uniform() - 0.5) * bunchWidth_ns;
    code = Walk(ray);
    if (code < 0) return code;
    x = GetPlotValue(AxisX);
    // Copied with its blur, so two axes of the same quantity agree exactly instead of being spread
    // separately.
    y = sharedWith[AxisY] == AxisX ? x : GetPlotValue(AxisY);
    return code;
}

double MC_TransPlot::GetValue(int quantity, int step) const
{
    // Exact: neither the detector resolution nor the blur of the axes is added.
    return GetRayValue(quantity, rays[step], line->ion, line->steps[step], signedRadius);
}

// Needs a deposition axis, as its number is used as an index. The result is overwritten by the
// next call.
const std::vector<MC_TransPlot::Deposit>& MC_TransPlot::ScanEnergyDeposition()
{
    deposits.clear();
    const int step = probes[depositionAxis].GetStep();
    const RayProbe& other = probes[1 - depositionAxis];
    const std::vector<RayLayer::TrackPoint>& track = line->steps[step].GetTrack();
    // The loop puts each point of the track in place of the ray behind the step, so that the other
    // probe reads it there. The real one comes back on return.
    const Temporarily<Ray> behind(rays[step], rays[step]);
    double before = 0;
    for (size_t i = 0; i < track.size(); ++i) {
        rays[step] = track[i].ray;
        const double here = other.Read(rays.data(), line->ion, line->steps.data(), random);
        const double from_mm = i > 0 ? track[i - 1].depth_mm : 0, to_mm = track[i].depth_mm;
        // A point no deeper than the one before makes no slice.
        if (to_mm > from_mm) {
            // The loss grows along the track, so the slice gets the difference of its two ends.
            const double energy_MeV = track[i].ray.loss_MeV - track[i - 1].ray.loss_MeV;
            const bool perDepth = other.GetQuantity() == RayQuantity::Deposition;
            // From 0.5 to 1 mm with a loss rising from 10 to 13 MeV, the slice has 3 MeV, or 6 per
            // mm. Another quantity is averaged over the two ends.
            deposits.push_back(
                {from_mm, to_mm, energy_MeV, perDepth ? energy_MeV / (to_mm - from_mm) : (before + here) / 2});
        }
        before = here;
    }
    return deposits;
}
