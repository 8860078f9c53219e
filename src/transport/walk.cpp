/*
 * Follows one nucleus from the target along the beam line and finds the share that gets through.
 * Transmit() clears the last walk with Begin(), treats target and stripper or a secondary target,
 * and then hands each enabled block to Process() until one ends the walk. Each block changes the
 * distributions kept at the target, takes its incoming momentum from the block before it, and
 * writes its loss factors into the record. The total comes from those factors, so blocks must be
 * taken in beam order and factors written before a walk stops. Without storing, the caller's
 * record is put back at the end.
 */
#include "transport/walk.h"

#include "beamline/blocks/block_delay.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_wien.h"
#include "beamline/calcblock.h"
#include "beamline/chargesections.h"
#include "beamline/optics/lineoptics.h"
#include "nucdata/constants.h"
#include "nucdata/decay/halflife.h"
#include "nucdata/kinematics.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "reactions/secondaryreactions.h"
#include "transport/chargestates.h"
#include "transport/registry.h"
#include "transport/temporarily.h"

#include <algorithm>
#include <cmath>

// Distributions are handed out in turn and used again. A reused one keeps its old contents and
// axis, so the caller has to fill it. One whose size no longer fits the NP option is replaced.
distribution& Scratch::New()
{
    const int n = Options().NP;
    if (used == pool.size()) pool.emplace_back(0, 1, n);
    distribution& next = pool[used++];
    if (next.GetLastIndex() != n) next = distribution(0, 1, n);
    return next;
}

// The walk belongs to the target block, which lets a nested calculation exchange it for another.
// Ask for it anew rather than keep the reference.
Walk& TargetWalk() { return Blocks().Target().GetData<Walk>(BlockUser::Transport); }
MatrixKinem& TargetKinematics() { return TargetWalk().kinematics; }
const distribution& TargetEnergySpread() { return TargetWalk().GetEnergySpread(); }

Walk::Walk() : energySpread(0, 1, Options().NP), mapped(0, 1, Options().NP) { Resize(); }

// Testing one of the two is enough, because they are always renewed together. Their contents are
// lost when NP changes.
void Walk::Resize()
{
    const int n = Options().NP;
    if (mapped.GetLastIndex() != n) {
        energySpread = distribution(0, 1, n);
        mapped = distribution2(0, 1, n);
    }
    kinematics.Resize(n);
}

// Returns before the title is formatted when no dump is wanted. A title longer than 99 characters
// is cut.
void Walk::Dump(const distribution& shape, const char* format, ...) const
{
    if (!Options().dumpDistributions && !distribution::DebugDumpIsOpen()) return;
    char title[100];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(title, sizeof title, format, arguments);
    va_end(arguments);
    shape.DebugDump(title);
}

double TransmitNucleus(Ccalc& record, const WalkOptions& options) { return TargetWalk().Transmit(record, options); }

// With a solenoid in the line, the nucleus itself becomes the setting fragment for the walk. The
// optics must be recalculated after each of the two changes, or the matrices would belong to the
// other nucleus.
double TransmitInOwnLine(Ccalc& record, const WalkOptions& options)
{
    if (!HasSolenoid(true)) return TransmitNucleus(record, options);
    const Creglage setting = SettingFragment();
    SettingFragment().Assign(record);
    RecalculateOptics();
    const double transmission = TransmitNucleus(record, options);
    SettingFragment().Assign(setting);
    RecalculateOptics();
    return transmission;
}

// Works on a copy and leaves the entry alone. Without init the copy keeps its columns, such as the
// charge fractions, instead of starting afresh.
double TransmitAgain(const Ccalc& entry, WalkOptions options)
{
    Ccalc record = entry;
    options.init = options.store = false;
    return TransmitInOwnLine(record, options);
}

// Transmit() returns 0 also for a rate below the threshold, so such a nucleus is not added unless
// keepAllRates is set.
bool TransmitAndStore(Ccalc& record, WalkOptions options)
{
    options.store = true;
    const double transmission = TransmitInOwnLine(record, options);
    if (transmission > 0) AddCalculatedNucleus(record);
    return transmission > 0;
}

// Returns the transmission, 0 when nothing worth keeping comes through or a plot was filled on the
// way, or NoValue for a plot filled at the secondary target.
double Walk::Transmit(Ccalc& record, const WalkOptions& walkOptions)
{
    // A question that comes up on the way may start a walk of its own.
    const Temporarily<const WalkOptions*> own(options, &walkOptions);
    const bool store = options->store;
    record.ResizeResults();
    const Temporarily<int> itsReaction(Options().mechanism, record.GetMechanism());
    // Taken before Begin() changes the record.
    if (!store) backup.Assign(record);
    struct Restore {    // on every way out the caller's record is as it was, or holds the results
        Walk& walk;
        Ccalc& record;
        bool active;
        ~Restore() { if (active) record.Assign(walk.backup); }
    } restore{*this, record, !store};

    Begin(record);
    BLOCK* current = &Target();    // where the walk stands; after it, the block in which it ended, or none
    Step step = Step::Go;
    if (Options().mechanism >= MechanismSecondaryTarget) {
        step = StartAtSecondaryTarget(record);
        if (step == Step::PlotDone) return NoValue;
        if (secondaryTarget) current = secondaryTarget;
    } else {
        step = StartAtTarget(record, current);
    }

    // Stays 0 when nothing is stored, and is not used then.
    double production = 0;    // nuclei made per beam particle
    if (step == Step::Go) {
        current->lastWalk = BLOCK::Reach::Passed;
        current->StoreCorrelationSlopes();
        if (StoreForPlot(*current)) return 0;
        if (options->blockStatistics) current->StoreDistributions(record);

        const bool worthWalking = !store || FindProduction(record, production);
        // With no block to go to, the line is not closed below. When the rate was too low, the
        // production of 0 makes the stored rate 0 as well.
        current = worthWalking && !options->targetOnly ? current->GetNextEnabled() : nullptr;
        while (current && (step = Process(*current, record)) == Step::Go) current = current->GetNextEnabled();
        if (step == Step::PlotDone) return 0;
    }
    // A Faraday cup ends the walk by design, not by loss, so its transmission is left as it is.
    if (current && !options->targetOnly && !current->IsFaradayCup()) CloseLineFrom(*current, record);

    const double transmission = record.ComputeTotalTransmission();
    if (!store) return transmission;
    // A transmission of 0.5, 1e9 beam particles per second and 1e-6 nuclei per particle give 500
    // per second.
    const double rate = transmission * Projectile().GetIntensity(IntensityUnit::pps) * production;
    record.Put(ColRate, rate);
    if (!Options().chargeStatesOn) record.Put(ColReactionTotal, rate);
    return rate < Options().rateThreshold && !options->keepAllRates ? 0 : transmission;
}

// Forgets the walk before.
void Walk::Begin(Ccalc& record)
{
    BLOCK_Cible& target = Target();
    target.ResetTransmission();
    Blocks().Stripper().ResetTransmission();
    if (options->store) record.secondaryCoefApplied = false;
    // Disabled blocks are included, so that none keeps a mark from an earlier walk.
    for (BLOCK* block = &target; block; block = block->GetNext()) block->lastWalk = BLOCK::Reach::None;

    const int mechanism = Options().mechanism;
    // Columns from FixedColumnCount on start at 1, as if nothing were lost, and those before at 0.
    // For a plot all start at 1. Without init the values of the caller stay.
    if (options->init) {
        for (int column = 0; column < record.GetColumnCount(); ++column)
            record.Put(column, column >= FixedColumnCount || options->plotSet ? 1 : 0);
        if (Options().SecondaryReactions == 1 && record.Get(ColCrossSectionTarget) < 1e-98 &&
            SecondaryReactionMemory().GetMechanism() == mechanism)
            target.SetReactionFactor(SecondaryReactionMemory().GetCorrection(record));
    }
    record.SetMechanism(mechanism);
    if (options->init && Options().chargeStatesOn) PutChargeFractions(record);
    // This charge and the section counter, set to 0 below, belong together; AdvanceSection() later
    // moves both.
    record.SetQ(record.GetCharge(0));
    spectrumOfRings = wide = Mechanism::HasKinematics(mechanism);
    chargeShares.reset();
    valid = true;
    anglesCut = false;
    for (int plane : {0, 1}) ForgetPositions(plane);
    decaysPerNs = GetDecayRate(record);
    section = 0;
    secondaryTarget = nullptr;
}

// The nuclei made per beam particle. False, and none, when already their rate behind the stripper is too low to keep.
bool Walk::FindProduction(Ccalc& record, double& production)
{
    // Folding comes first: it moves the secondary gain out of the target's factor and into the
    // cross section, so that the rate below contains it once.
    FoldSecondaryReactions(record);
    production = CalcProduction(record, 1);
    // Later blocks are not counted yet. With a threshold of 0.01, a rate of 0.001 here already
    // ends the walk.
    const double rate = Projectile().GetIntensity(IntensityUnit::pps) * production * Transmission(Target(), record) *
                        Transmission(Blocks().Stripper(), record);
    const bool tooLow = rate < Options().rateThreshold && !options->keepAllRates;
    if (tooLow) production = 0;
    return !tooLow;
}

// Nothing comes through the block in which the walk ended, nor through those behind it.
void Walk::CloseLineFrom(BLOCK& first, Ccalc& record)
{
    // Correlations and statistics are cleared too, so that values of an earlier nucleus do not
    // show up behind the point where this one ended.
    for (BLOCK* block = &first; block; block = block->GetNextEnabled()) {
        record.PutOfBlock(*block, BlockColTransmission, 0);
        block->correlation = {};
        if (options->blockStatistics) block->ClearDistributionStats();
    }
}

// That of the charge which the next section of the line selects.
static void TakeChargeFraction(double& factor, const BLOCK& block, const Ccalc& record)
{
    if (Options().chargeStatesOn) factor = record.GetOfBlock(block, BlockColChargeRatio);
}

// Target and stripper. It ends in whichever of the two lets nothing pass.
Walk::Step Walk::StartAtTarget(Ccalc& record, BLOCK*& current)
{
    BLOCK_Cible& target = Target();
    BLOCK_Stripper& stripper = Blocks().Stripper();

    // Set before anything can fail, because Transmit() closes the line from the block where the
    // walk ended.
    current = &target;
    target.lastWalk = BLOCK::Reach::Arrived;
    CalcTargetSlitsDistribution();
    if (options->blockStatistics) target.ClearDistributionStats();
    // Besides being a share, this may be zero or a negative error code, and both end the walk.
    const double forward = CalcAngleAfterReaction(record);
    if (!(forward > 0)) return Step::Stop;
    CalcTargetDistributions(record, true);
    if (!chargeShares && !chargeTellsDepth) TakeChargeFraction(target.chargeFactor, target, record);
    // Multiplied, so that the share already in the factor is kept: 0.9 and 0.8 give 0.72.
    target.unstoppedFactor *= forward;
    if (!(Transmission(target, record) > 0)) return Step::Stop;
    if (options->blockStatistics) target.StoreDistributions(record);
    target.lastWalk = BLOCK::Reach::Passed;

    current = &stripper;
    stripper.lastWalk = BLOCK::Reach::Arrived;
    if (options->blockStatistics) stripper.ClearDistributionStats();
    CalcStripperDistributions(record);
    TransformMaterialBlock(stripper, record);
    if (!chargeShares && !chargeTellsDepth) TakeChargeFraction(stripper.chargeFactor, stripper, record);
    // The stripper is not marked as passed here; Transmit() does that for whichever block the
    // start ended in.
    return Transmission(stripper, record) > 0 ? Step::Go : Step::Stop;
}

// The distributions at the block that a plot asks for. True when this was it.
bool Walk::StoreForPlot(BLOCK& block)
{
    // Blocks are told apart by address. The pointer is written again after Assign(), so that the
    // set names this block whatever was copied.
    if (!options->plotSet || options->plotSet->block != &block) return false;
    options->plotSet->Assign(options->plotAtEntrance ? Target().entry : Set());
    options->plotSet->block = &block;
    return true;
}

// Without matter in between an ion cannot arrive with another charge.
bool Walk::ChangesChargeWithoutMatter(BLOCK& block, Ccalc& record)
{
    // In section 0 the charge is compared with itself, so nothing is closed there. With charges 36
    // and 35 in the first two sections and no matter between them, the second magnet gets factors
    // of 0.
    if (!options->init || record.GetCharge(section) == record.GetCharge(std::max(section - 1, 0)) ||
        GivesNewCharge(block) || HasChargeChangerBefore(block))
        return false;
    for (BLOCK_Component& plane : block.planes) plane.spaceFactor = plane.angularFactor = 0;
    return true;
}

void Walk::AdvanceSection(Ccalc& record)
{
    // The counter goes on, but the charge stays that of the last section: with four sections, a
    // counter of 4 still reads index 3.
    ++section;
    record.SetQ(record.GetCharge(std::min(section, Options().chargeSectionCount - 1)));
}

// A nucleus that the beam hardly makes directly, but fragments of the beam do: the yield by secondary reactions becomes
// part of its cross section.
void Walk::FoldSecondaryReactions(Ccalc& record)
{
    // A positive cross section below 1e-98 stands for a nucleus not made directly. With 1e-99 and
    // a gain of 50 it becomes 5e-98. The gain and the reaction factor are then set to 1, and the
    // target's factors are written again, or the gain would count twice.
    BLOCK_Cible& target = Target();
    const double gain = record.GetOfBlock(target, BlockColSecondaryReactions);
    const double sigma = record.Get(ColCrossSectionTarget);
    const bool applies = Options().mechanism == Mechanism::Fragmentation || wide;
    if (!Options().SecondaryReactions || !applies || !(sigma > 0 && sigma < 1e-98) || gain <= 1) return;
    record.Put(ColCrossSectionTarget, sigma * gain);
    record.PutOfBlock(target, BlockColSecondaryReactions, 1);
    target.SetReactionFactor(1);
    record.secondaryCoefApplied = true;
    Transmission(target, record);
}

// Takes the nucleus through one block: old factors are cleared, the kind of block decides the
// treatment, and the losses go into the record. Stop makes Transmit() close the line from this
// block on, unless it is a Faraday cup.
Walk::Step Walk::Process(BLOCK& block, Ccalc& record)
{
    if (!Set().HasIntensity()) {
        valid = false;
        return Step::Stop;
    }
    block.lastWalk = BLOCK::Reach::Arrived;
    block.ResetTransmission();
    block.correlation = {};
    // Has to come before the block changes the distributions.
    Target().CopyFourDistributions();
    if (options->blockStatistics) block.ClearDistributionStats();

    Step step = Step::Go;
    switch (block.GetKind()) {
        case BlockKind::Rotate: TransformRotateBlock(block); break;
        case BlockKind::Shift: TransformShiftBlock(block); break;
        case BlockKind::GasFS: step = ProcessGasFilled(static_cast<BLOCK_GFS&>(block), record); break;
        default:
            step = block.IsOptical() ? ProcessOptic(static_cast<BLOCK_Optic&>(block), record)
                                     : ProcessMaterial(static_cast<BLOCK_Compound&>(block), record);
    }
    if (step != Step::Go) return step;
    // Decay changes a factor of the block after its others were written, so they are written once
    // more. Material blocks have done this themselves.
    if (!block.IsMaterialBlock()) {
        DecayInFlight(block, record);
        Transmission(block, record);
    }

    if (valid) {
        block.lastWalk = BLOCK::Reach::Passed;
        block.StoreCorrelationSlopes();
        if (options->blockStatistics) block.StoreDistributions(record);
    }
    // Asked before the intensity is tested, so that a plot of an empty distribution also counts as
    // done.
    if (StoreForPlot(block)) return Step::PlotDone;
    if (Set().HasIntensity()) return Step::Go;
    valid = false;
    return Step::Stop;
}

// Writes the factors of the block into the record. False when nothing is left.
bool Walk::Passes(BLOCK& block, Ccalc& record) { return Transmission(block, record) > 0 && Set().HasIntensity(); }

// The factors are written even though the walk ends, so the record holds the loss that ended it.
Walk::Step Walk::StopAt(BLOCK& block, Ccalc& record)
{
    Transmission(block, record);
    return Step::Stop;
}

// A solenoid passes ions whatever its rigidity, and a Wien filter does so when switched off. Other
// blocks need a positive rigidity.
bool LetsIonsPass(const BLOCK_Optic& block)
{
    const auto* const filter = dynamic_cast<const BLOCK_Wien*>(&block);
    return block.GetKind() == BlockKind::Solenoid || block.GetBrho() > 0 || (filter && filter->IsOff());
}

static bool CloseWithoutField(BLOCK_Optic& block)
{
    if (LetsIonsPass(block)) return false;
    block.planes[0].spaceFactor = block.planes[1].spaceFactor = 0;
    return true;
}

// The gas needs its own order: acceptance first, then energy loss and scattering, and only then
// the test for a changed charge. LeaveOptic() applies the slits last, to the ions behind the gas.
Walk::Step Walk::ProcessGasFilled(BLOCK_GFS& block, Ccalc& record)
{
    if (CloseWithoutField(block)) return StopAt(block, record);
    TakeChargeFraction(block.gasFactors[1], block, record);
    block.momentumIn = block.GetPrevEnabled()->momentumOut;

    const double accepted = ApplyAngularAcceptance(block, record);
    if (!(Transmission(block, record) > 0)) return Step::Stop;
    // Only with kinematics does a cut in angle also change the momentum spectrum. A loss below
    // 0.01 % is not worth a new one.
    bool aligned = accepted < 0.9999 && wide;
    if (aligned) SumGaussAndAlign(block, record, true);
    if (block.IsGasEnabled()) {
        valid &= SlowDownInGas(block, record);
        if (!valid) return StopAt(block, record);
        ScatterInGas(block, record);
        aligned = true;    // the gas has made the new spectrum
    }
    if (ChangesChargeWithoutMatter(block, record)) return StopAt(block, record);
    return LeaveOptic(block, record, aligned, false);
}

Walk::Step Walk::ProcessOptic(BLOCK_Optic& block, Ccalc& record)
{
    // Blocks that are not tuned need no field and select no charge, so both tests are skipped for
    // them.
    if (block.IsTuned() && (CloseWithoutField(block) || ChangesChargeWithoutMatter(block, record)))
        return StopAt(block, record);
    block.momentumIn = block.GetPrevEnabled()->momentumOut;

    const double accepted = ApplyAngularAcceptance(block, record);
    if (!Passes(block, record) || !(accepted > 0)) return Step::Stop;
    // Waiting may leave nothing, which is why the factors are tested again before the more costly
    // steps.
    if (block.GetKind() == BlockKind::Delay) {
        ApplyDelay(static_cast<BLOCK_Delay&>(block), record);
        if (!Passes(block, record)) return Step::Stop;
    }
    const bool aligned = accepted < 0.9999 && wide;
    if (aligned) SumGaussAndAlign(block, record, true);
    return Set().HasIntensity() ? LeaveOptic(block, record, aligned, acceptanceCut) : Step::Stop;
}

// The slits and the map of an optical block. Aligned: it has its outgoing spectrum already; cut: that must be renewed.
Walk::Step Walk::LeaveOptic(BLOCK_Optic& block, Ccalc& record, bool aligned, bool cut)
{
    ApplySlitsAndGates(block, record);
    if (!Passes(block, record)) return Step::Stop;
    // A cut by slits takes away part of the momenta, so the outgoing spectrum is made anew even if
    // it was aligned before. Otherwise the incoming one is simply passed on.
    if (slitCut || cut) {
        SumGaussAndAlign(block, record, true);
        if (!Set().HasIntensity()) return Step::Stop;
        CutKinematicsByMomentum(block, record);
    } else if (!aligned)
        block.momentumOut = block.momentumIn;
    TransformOpticBlock(block);
    if (!Passes(block, record)) return Step::Stop;
    // The distributions now describe the ions behind the block. FindPlaceOf() in the tuning relies
    // on this.
    if (options->atBlock) options->atBlock(block);
    // The factors of this block were written with its own charge; the next charge holds from here
    // on.
    if (block.IsTuned()) AdvanceSection(record);
    return Step::Go;
}

// The slits stand in front of the matter: they cut first, and the layer then slows down what is
// left. The spectrum after the cut becomes the incoming one of this block.
Walk::Step Walk::ProcessMaterial(BLOCK_Compound& block, Ccalc& record)
{
    ApplySlitsAndGates(block, record);
    if (slitCut) {
        SumGaussAndAlign(block, record, false);
        CutKinematicsByMomentum(block, record);
    } else
        block.momentumIn = block.GetPrevEnabled()->momentumOut;
    // Called before the energy loss, unlike in an optical block.
    if (options->atBlock) options->atBlock(block);
    if (block.IsFaradayCup()) return Step::Stop;    // the end of the line

    auto& layer = static_cast<BLOCK_Compound_CS&>(block);
    ParentRecord parent;
    // The parent is recorded while the ions still have the energy at which they enter the
    // production target. It is completed further down, if something comes through.
    if (options->store && layer.IsProductionTarget()) BeginParentRecord(layer, record, parent);
    if (!SlowDownInMaterial(block, record)) valid = false;
    TransformMaterialBlock(block, record);
    TakeChargeFraction(block.chargeFactor, block, record);
    if (!(Transmission(block, record) > 0)) {
        valid = false;
        return Step::Stop;
    }
    if (parent.index >= 0) StoreParentRecord(layer, record, parent);
    Set().SetArgument(e4P, true);
    return Step::Go;
}

// A delay block tells itself how long the ions stay.
void Walk::DecayInFlight(BLOCK& block, const Ccalc& record)
{
    // Writes only to the block; the caller has to pass the new factor on to the record.
    const bool waits = block.GetKind() == BlockKind::Delay && static_cast<const BLOCK_Delay&>(block).time.use;
    if (decaysPerNs == 0 || waits || !(block.GetLength() > 0)) return;
    const double p = (block.momentumIn.GetMean() + block.momentumOut.GetMean()) / 2;    // they differ in a gas
    // Momentum over rest energy is beta times gamma, which turns length into time in the ion's own
    // frame. For 10 m at 0.5 this is about 67 ns, and with 0.01 decays per ns about 51 % survive.
    // Without momentum nothing does.
    const double betaGamma = p / (record.GetNuclearMass() * MassUnit_MeV);
    block.survivalInFlight = betaGamma > 0 ? std::exp(-decaysPerNs * block.GetLength() * NsPerMetre / betaGamma) : 0;
}

// Fragments wait in a delay block: some decay, and some are lost by the rate and otherwise.
void Walk::ApplyDelay(BLOCK_Delay& block, Ccalc& record)
{
    // Each of the three losses is applied only when its switch is on, and each has its own factor.
    // The values are chosen by the mass number of the fragment.
    const int A = record.GetA();
    if (block.rateEfficiency.use)
        block.rateFactor = block.rateEfficiency.GetRegion(A).Interpolate(CalcRateAfterBlock(record, &block));
    if (block.time.use) {
        const double halfLife_s = GetHalfLife(record, 2);
        // 0.693 is ln 2, so a wait of one half-life leaves half of the ions, and two leave a
        // quarter.
        block.survivalFactor = halfLife_s > 0 ? std::exp(-0.693 * block.time.GetRegion(A).value / halfLife_s) : 0;
    }
    // Given in percent: 85 becomes 0.85. Entries outside 0 to 100 are held at the limits, so that
    // the block cannot create ions.
    if (block.efficiency.use)
        block.efficiencyFactor = std::clamp(block.efficiency.GetRegion(A).value * 0.01, 0.0, 1.0);
}
