// The line is set for one nucleus: every magnet to the momentum that the setting fragment has when it gets there.

#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/optics/lineoptics.h"
#include "beamline/transmissionanswers.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/momentumconversion.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "reactions/epax.h"
#include "transport/convolve.h"
#include "transport/registry.h"
#include "transport/temporarily.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <vector>

// The momentum is turned into an energy, taken through the block's layer and turned back. A
// negative thickness runs the layer in reverse, giving the momentum in front of it from that
// behind it. A block without a layer returns its input untouched, even zero or a negative value;
// with a layer, such input gives 0.
static double CarryMomentum(const Celement& ion, double momentum, const BLOCK& block, bool backwards = false)
{
    const Compound* layer = LayerOf(block);
    if (!layer) return momentum;
    if (!(momentum > 0)) return 0;
    const double thickness = backwards ? -layer->GetEntry3() : layer->GetEntry3();
    return MomentumFromEnergy(ion, GetEnergyAfterLayer(ion, EnergyFromMomentum(ion, momentum), *layer, thickness));
}

// Where the line is tuned on a distribution.
static double FindOptimum(distribution& shape, bool kinematic)
{
    // Without kinematics the peak or the mean is taken, as BrhoMeanMax says. With kinematics the
    // spectrum may have two peaks, so BrhoMeMaLeRi can also choose the mean of its lower or its
    // upper half peak.
    if (!kinematic) return Options().BrhoMeanMax ? shape.GetMean() : shape.GetRefinedMaxPosition(1);
    double low, high;
    switch (Options().BrhoMeMaLeRi) {
        case 1: return shape.GetMean();
        case 2: shape.GetHalfPeakMeans(low, high); return low;
        case 3: shape.GetHalfPeakMeans(low, high); return high;
        default: return shape.GetRefinedMaxPosition(1);
    }
}

// The record gets the results.
static double CalcOptimumOf(Ccalc& record)
{
    // Results, charge and mechanism must be set before the energy range and the walk are
    // calculated, since both work from this record. A return of -780 is an error code, 0 means
    // that nothing comes out, and a positive value is a momentum.
    record.SetResultsToOne();
    record.SetQ(record.GetCharge(0));    // whichever section was looked at last
    // Code further down reads the mechanism from the global options, not from the record, so the
    // option follows the record for the length of this call.
    const Temporarily<int> itsReaction(Options().mechanism, record.GetMechanism());
    if (record.GetMechanism() == Mechanism::FusionResidue && !IsResidueOfFusion(record)) return -780;
    if (!(CalcFragmentEnergyRange(record, true).mean > 0)) return 0;
    return TargetWalk().CalcOptimum(record, Mechanism::HasKinematics(record.GetMechanism()));
}

// Overwrites the shared work record, so results that a caller still needs from WorkCalc() have to
// be taken out beforehand.
double CalcSettingFragmentOptimum()
{
    WorkCalc().AssignSetting(SettingFragment());
    return CalcOptimumOf(WorkCalc());
}

// Follows the nucleus through target and stripper and takes the optimum of the momentum behind
// them. With kinematics the spectrum is first weighted with the share that the first magnet
// accepts at each energy. The result is a momentum, 0 when nothing comes out, or a negative error
// code.
double Walk::CalcOptimum(Ccalc& record, bool kinematic)
{
    static const WalkOptions plain;
    // The methods called below read their options through this pointer. A walk under way may have
    // set it to its own, so defaults stand in for them until the return.
    const Temporarily<const WalkOptions*> own(options, &plain);
    wide = kinematic;
    valid = true;
    section = 0;
    BLOCK_Cible& target = Target();
    BLOCK_Stripper& stripper = Blocks().Stripper();
    stripper.ResetTransmission();
    CalcTargetSlitsDistribution();
    target.ResetTransmission();
    if (kinematic && CrossSections().CrossSectionOfNucleus(record) < 0) return -780;
    const double forward = CalcAngleAfterReaction(record);
    // Values below -776 are error codes, which the caller gets unchanged. TuneForSettingFragment()
    // recognises them by its limit of -777.
    if (kinematic && forward < -776) return forward;
    if (!CalcTargetDistributions(record, false) || !CalcStripperDistributions(record)) return 0;
    if (!kinematic) return FindOptimum(stripper.momentumOut, false);

    // Of fission fragments only those count that the first magnet accepts.
    Scratch::Frame frame(scratch);
    distribution& energies = scratch.New();
    ConvertMomentumToEnergyDistribution(record, stripper.momentumOut, energies);
    double limit[2], element[2];
    if (CalcApertureLimit(limit, element)) {
        std::vector<double> points(energies.GetLastIndex() + 1);
        for (std::size_t i = 0; i < points.size(); ++i) points[i] = energies.GetBinX(i);
        // The full spectrum must be taken here, because Evaluate() below changes what the
        // kinematics give. It is the denominator of the weights.
        const std::vector<double> all = kinematics.GetSpectrum(points, energySpread);
        double accepted = 1;
        for (int plane = 0; plane < 2; ++plane) {
            distribution& others = scratch.Copy(kinematics.GetComponent(plane));
            distribution& window = scratch.New();
            distribution& acceptance = scratch.New();
            // The limit is a half width, so a limit of 20 gives a window 40 wide around 0.
            window.FillRectangle(2 * limit[plane], 0, Options().CutEdgeEffect != 0);
            Convolve(acceptance, {&others, &window}, LinearMethod);
            acceptance.ScaleAxis(-1, false);
            acceptance.Normalize();
            accepted *= kinematics.Evaluate(plane, acceptance);
        }
        if (accepted < 1) {
            // The same energies are asked for again, now with the acceptance in effect. A bin that
            // had 4 and keeps 1 is scaled by 0.25. The ratio is held at 1 at most, and a bin that
            // was practically empty becomes 0 instead of being divided by almost nothing.
            const std::vector<double> left = kinematics.GetSpectrum(points, energySpread);
            for (std::size_t i = 0; i < points.size(); ++i)
                energies.ScaleBin(i, all[i] > 1e-20 ? std::min(left[i] / all[i], 1.0) : 0);
            if (!(energies.GetMaxValue() > 0)) return 0;
            // Rays that stand for the ion in the line start with the energy of these, not of all.
            record.Put(ColEnergyAfterTarget, energies.GetMean());
            record.Put(ColEnergyDeviation, energies.GetSigma());
        }
    }
    // The peak is looked for in energy, but callers expect a momentum as in the case without
    // kinematics.
    return MomentumFromEnergy(record, FindOptimum(energies, true));
}

// Returns 1 when the line is set, -1 without a usable beam or fragment, -2 when no fragment leaves
// the stripper, and otherwise the error code of the optimum. A fragment with no neutrons is
// accepted.
int TuneForSettingFragment()
{
    const Creglage& fragment = SettingFragment();
    if (Projectile().GetZ() < 1 || !(Projectile().energy_MeVu > 0) || fragment.GetZ() < 1 || fragment.GetN() < 0)
        return -1;
    double p = CalcSettingFragmentOptimum();
    if (p <= -777) return static_cast<int>(p);
    if (!(p > 0)) {
        // A first magnet at zero makes SelectedMomentum() return 0, so blocks tuned from it later
        // select nothing either, unless it lets ions pass without a field.
        if (BLOCK_Optic* first = FindTunedDownstream(Blocks().First(), true)) first->SetBrho(0);
        return -2;
    }
    // The optimum already holds behind the stripper, so the stripper's own layer must not be
    // counted again.
    for (BLOCK* block = Blocks().Stripper().GetNextEnabled(); block; block = block->GetNextEnabled()) {
        // The loss comes before the setting: a separator with gas is set for the momentum behind
        // its gas. Once the fragment is stopped, p stays 0 for the blocks that follow. SetEnergy()
        // is given a momentum here, in spite of its name.
        p = std::max(CarryMomentum(fragment, p, *block), 0.0);
        if (block->IsOptical()) static_cast<BLOCK_Optic*>(block)->SetEnergy(p);
        if (block->IsFaradayCup()) break;
    }
    RecalculateOptics();
    return 1;
}

// What a tuned block selects. One that is not set, because the fragment does not get there, selects nothing.
static double SelectedMomentum(const BLOCK_Optic& block)
{
    return LetsIonsPass(block) ? std::max(block.GetReferenceMomentum(), 0.0) : 0;
}

// Sets one block without a new calculation of the optimum. The momentum comes from the nearest
// tuned block upstream or, without one, from the stripper, and is carried through the matter in
// between. The setting of that upstream block must therefore be right already.
void TuneBlockForFragment(BLOCK_Optic& block)
{
    if (block.GetKind() == BlockKind::RFsepar) {
        block.SetEnergy(0);
        return;
    }
    const Creglage& fragment = SettingFragment();
    BLOCK_Optic* const before = FindTunedUpstream(block.GetPrevEnabled());
    BLOCK* const start = before ? static_cast<BLOCK*>(before) : &Blocks().Stripper();
    double p = before ? SelectedMomentum(*before) : std::max(Blocks().Stripper().CalcEnergyAt2(fragment), 0.0);
    // Starts behind the upstream block, whose reference momentum already includes its own gas.
    for (BLOCK* b = start->GetNext(); b && b != &block; b = b->GetNext())    // the block itself may be disabled
        if (b->IsEnabled()) p = CarryMomentum(fragment, p, *b);
    if (block.IsGasFilledSeparator()) p = CarryMomentum(fragment, p, block);
    block.SetEnergy(p);
    RecalculateOptics();
}

// The order must run downstream, since each block takes its momentum from the tuned one before it.
void RetuneTunedBlocks(BLOCK* first)
{
    for (BLOCK_Optic* b = FindTunedDownstream(first); b; b = FindTunedDownstream(b->GetNextEnabled()))
        TuneBlockForFragment(*b);
}

// Works against the beam: the setting of the next tuned block downstream is carried back to this
// one, which is set to it. Without such a block the result is 0 and this block keeps its setting.
double GetBlockSettingForFragment(BLOCK_Optic& block)
{
    if (block.GetKind() == BlockKind::RFsepar) {
        block.SetEnergy(0);
        return block.GetBrho();
    }
    const Creglage& fragment = SettingFragment();
    BLOCK_Optic* const behind = FindTunedDownstream(block.GetNextEnabled());
    if (!behind) return 0;
    double p = SelectedMomentum(*behind);
    // Begins with the block downstream itself, because its setting holds behind its gas, and that
    // loss has to be undone too. This block is left out, as its own setting is what is sought.
    for (BLOCK* b = behind; b && b != &block; b = b->GetPrev())
        if (b->IsEnabled()) p = CarryMomentum(fragment, p, *b, true);
    block.SetEnergy(p);
    RecalculateOptics();
    return block.GetBrho();
}

// Returns the ion's energy in front of the block and sets nothing. A given energy counts only when
// no tuned block stands upstream; a negative one asks for the calculation from the stripper.
double SetEnergyFromUpstream(const Creglage& ion, BLOCK* block, double energy_MeVu)
{
    BLOCK_Optic* const before = FindTunedUpstream(block->GetPrevEnabled());
    if (!before && energy_MeVu >= 0) return energy_MeVu;
    BLOCK* const start = before ? static_cast<BLOCK*>(before) : &Blocks().Stripper();
    double E = EnergyFromMomentum(ion, before ? before->CalcEnergyAt(ion) : start->CalcEnergyAt2(ion));
    for (BLOCK* b = start->GetNextEnabled(); b && b != block; b = b->GetNextEnabled())
        if (b->IsMaterialBlock() && LayerOf(*b)) E = GetEnergyAfterMaterial(ion, E, *LayerOf(*b));
    return E;
}

void SetRigidity(BLOCK_Optic& block, double brho_Tm)
{
    // Velocity filters and solenoids are set for the momentum that the fragment has at this rigidity.
    if (dynamic_cast<BLOCK_D*>(&block)) block.SetBrho(brho_Tm);
    else block.SetEnergy(MomentumFromBrho(brho_Tm, block.SettingIon().charge));
    RecalculateOptics();
}

// Where the ions of a momentum behind the stripper stand at a block that the walk has just reached; NoValue when none of them do.
static double FindPlaceOf(double momentum, const BLOCK& block, int plane)
{
    // A material block reports before its ions lose energy, an optical one after they have passed
    // its gas. The momentum is carried to the same point, or it would be looked up at the wrong
    // place in the distribution.
    for (const BLOCK* b = Blocks().Stripper().GetNextEnabled(); b; b = b->GetNextEnabled()) {
        if (b != &block || b->IsOptical()) momentum = CarryMomentum(SettingFragment(), momentum, *b);    // also a gas
        if (b == &block) break;
    }
    const distribution2& places = Blocks().Target().current[plane == 0 ? e4X : e4Y];
    return momentum > places.GetLowEdge() && momentum < places.GetHighEdge() ? places.Interpolate(momentum) : NoValue;
}

bool TuneAtSlitCentre(BLOCK_Optic& block)
{
    // The plane with the greater dispersion is used, and x when both are equal, because a change
    // of setting moves the fragment most there.
    const int plane = std::abs(block.GetDispersion(1)) > std::abs(block.GetDispersion(0));
    // Positions that an earlier slit has cut would no longer tell where the fragment comes to.
    std::vector<BLOCK*> places;
    // Each element puts its slits back when it is destroyed. A deque builds them in place and does
    // not move them while it grows.
    std::deque<Temporarily<SlitLimits>> openSlits;
    // The block itself is included although it is tuned. The next tuned block ends the range,
    // since the places behind it depend on its setting too.
    for (BLOCK* b = &block; b && (b == &block || !(b->IsTuned() || b->IsFaradayCup())); b = b->GetNextEnabled()) {
        SlitLimits open = b->planes[plane].slits;
        open.Disable();
        openSlits.emplace_back(b->planes[plane].slits, open);
        places.push_back(b);
    }
    Ccalc record(SettingFragment());
    const bool kinematic = Mechanism::HasKinematics(record.GetMechanism());
    // Fission has two peaks, which may be as high as each other. Their momentum tells that for which the line is tuned.
    const double tuned = kinematic ? CalcSettingFragmentOptimum() : 0;
    std::map<const BLOCK*, double> peakAt;    // mm
    TransmitInOwnLine(record, {.atBlock = [&](BLOCK& b) {
        const double place = tuned > 0 ? FindPlaceOf(tuned, b, plane) : NoValue;
        if (HasValue(place)) peakAt[&b] = place;
    }});
    // The real slits must be back before the loop below reads their edges.
    openSlits.clear();
    // Multiplied by this inverse, the matrix up to a later block becomes that from the entrance of
    // this block alone, free of the dispersion made upstream.
    const OPTICAL_MATRIX toBlock = GetCumulativeMatrix(block.GetPrevEnabled()).Inverse();

    // The changes of the setting (%) that bring the fragment to the edges of the slits. Without slits it goes to the axis.
    double low = -HUGE_VAL, high = HUGE_VAL;
    // Each call narrows the range of changes that all slits so far allow. With the fragment at 10
    // mm, slits from -5 to 20 mm and 10 mm/%, the ends are 1.5 and -1, so the setting may change
    // by -1 to 1.5 %. Sorting them also covers a negative dispersion.
    const auto limitBy = [&](BLOCK& b, double left, double right) {
        const OPTICAL_MATRIX line = GetCumulativeMatrix(&b);
        const double dispersion = line.Multiply(toBlock)(2 * plane, 5);    // mm/%, of this setting alone
        // Where the setting hardly moves the fragment, the slits say nothing about it, and the
        // division would give huge changes.
        if (std::abs(dispersion) < 0.0001) return;
        const bool fastOnLeft = line(2 * plane, 5) < 0;
        distribution positions = b.planes[plane].positionIn;
        // Mirrored, the positions rise with momentum, so the lower and upper peaks mean the same
        // as in a momentum spectrum. The sign is turned back in the result.
        if (fastOnLeft) positions.ScaleAxis(-1, true);
        const auto ofPeak = peakAt.find(&b);
        const double at = ofPeak != peakAt.end() ? ofPeak->second : FindOptimum(positions, kinematic) * (fastOnLeft ? -1 : 1);
        const auto [first, last] = std::minmax({(at - left) / dispersion, (at - right) / dispersion});
        low = std::max(low, first);
        high = std::min(high, last);
    };
    for (BLOCK* b : places)
        if (const SlitLimits& own = b->planes[plane].slits; b->WasReached() && own.IsUsed())
            limitBy(*b, own.GetLeft(), own.GetRight());
    if (low == -HUGE_VAL) limitBy(block, 0, 0);
    // No single setting suits all slits, and the old one is kept.
    if (low > high) return false;
    // The middle of the range is taken: -1 and 1.5 % give 0.25 %, a factor of 1.0025. If no
    // dispersion could be used, the range is still open and the setting stays, with true as the
    // result.
    if (low > -HUGE_VAL) SetRigidity(block, (1 + 0.01 * (low + high) / 2) * block.GetBrho());
    return true;
}

// Energy of the beam behind the target, if it has this charge at the first tuned block; NoValue without one.
static double BeamEnergyByFirstMagnet(int charge)
{
    // The magnet's rigidity gives the energy for this charge. Going back to the target, each
    // layer's loss is added again by a negative thickness.
    const Cproj& beam = Projectile();
    const BLOCK* const magnet = FindFirstTuned(true);
    if (!magnet) return NoValue;
    double energy = EnergyFromBrho(GetFirstTunedSetting(), beam.GetIonMass(charge), charge);
    for (const BLOCK* b = magnet->GetPrevEnabled(); b != &Blocks().Target(); b = b->GetPrevEnabled())
        if (const Compound* layer = LayerOf(*b))
            energy = GetEnergyAfterLayer(beam, energy, *layer, -layer->GetEntry3());
    return energy;
}

// Energy in front of the target: the loss in the target is added to the energy behind it.
double CalcEnergyFromBrho(int charge)
{
    const Compound& target = Blocks().Target().material;
    const double behind = BeamEnergyByFirstMagnet(charge);
    return HasValue(behind) ? GetEnergyAfterLayer(Projectile(), behind, target, -target.GetEntry3()) : NoValue;
}

// The result is a thickness of target material, not an energy: ranges of 500 at the beam energy
// and 320 behind leave 180. An energy behind the target above that of the beam has no such
// thickness and gives NoValue.
double CalcMaxEnergyFromBrho(int charge)
{
    const Compound& target = Blocks().Target().material;
    const double behind = BeamEnergyByFirstMagnet(charge), E0 = Projectile().energy_MeVu;
    if (!HasValue(behind) || behind > E0) return NoValue;
    return GetRange(Projectile(), E0, target) - GetRange(Projectile(), behind, target);
}

// What a calculation at the target changes there, put back at the end of a scope. The target gets a walk of its own for
// it, since another one may be under way and ask.
namespace {
class TargetState {
public:
    TargetState() : walk(Blocks().Target().ExchangeData(BlockUser::Transport, nullptr)) { Exchange(); }
    // The values go back first, then the earlier walk. The one used in between comes out of the
    // exchange and is destroyed.
    ~TargetState()
    {
        Exchange();
        Blocks().Target().ExchangeData(BlockUser::Transport, std::move(walk));
    }
    TargetState(const TargetState&) = delete;

private:
    struct Layer {
        BLOCK_Component planes[2];
        distribution momentumIn{0, 1, 1}, momentumOut{0, 1, 1};
        double factors[3];
    };
    std::unique_ptr<BlockData> walk;
    Layer layers[2];
    BLOCK_Cible_Component components[2];
    distrFour current, entry;
    double reactionFactor = 1;
    bool saved = false;

    // Called twice: the first call copies the live values into this object, the second copies them
    // back. Anything else that a calculation changes at target or stripper must be added here, or
    // it will leak into the walk under way.
    void Exchange()
    {
        BLOCK_Cible& target = Blocks().Target();
        BLOCK_Compound* const blocks[2] = {&target, &Blocks().Stripper()};
        for (int i = 0; i < 2; ++i) {
            BLOCK_Compound& b = *blocks[i];
            double* const factors[3] = {&b.unreactedFactor, &b.chargeFactor, &b.unstoppedFactor};
            for (int k = 0; k < 3; ++k) Move(*factors[k], layers[i].factors[k]);
            for (int plane = 0; plane < 2; ++plane) Move(b.planes[plane], layers[i].planes[plane]);
            Move(b.momentumIn, layers[i].momentumIn);
            Move(b.momentumOut, layers[i].momentumOut);
        }
        for (int plane = 0; plane < 2; ++plane) Move(target.components[plane], components[plane]);
        Move(target.current, current);
        Move(target.entry, entry);
        if (saved)
            target.SetReactionFactor(reactionFactor);
        else
            reactionFactor = target.GetReactionFactor();
        saved = true;
    }
    // The direction follows from "saved", which may change only after the last Move() of a call.
    template <class T>
    void Move(T& live, T& kept) { saved ? live = kept : kept = live; }
};
}  // namespace

void ConnectTransmission()
{
    TransmissionAnswers& answers = AskTransmission();
    answers.settingOptimum = [](const Creglage& ion) {
        // Declared first and so destroyed last, after the result has been built.
        const TargetState state;
        Ccalc record(ion);
        const double momentum = CalcOptimumOf(record);
        if (!(momentum > 0)) return TransmissionAnswers::Optimum();
        return TransmissionAnswers::Optimum{momentum, record.Get(ColEnergyAfterTarget), record.Get(ColEnergyDeviation)};
    };
    // The result is written only when true is returned. The total is updated before the strongest
    // link is asked for.
    answers.secondaryReaction = [](int stage, const Creglage& ion, TransmissionAnswers::Secondary& result) {
        if (stage < 0 || stage > 2) return false;
        D2calc* const product = FindD2calcForNucleus(CalculatedNuclei().productionTargets[stage].products, ion);
        if (product) product->UpdateTotal();
        const P2D* link = product ? product->GetStrongestLink() : nullptr;
        if (!link) return false;
        result = {*link->parent, link->parent->energyAfterTarget_MeVu, link->parent->energyDeviation_MeVu,
                  product->energy_MeVu, product->energyWidth_MeVu};
        return true;
    };
    // The record is local and thrown away; what remains is the state in which the walk leaves the
    // blocks.
    answers.transmitSettingFragment = [] {
        Ccalc record(SettingFragment());
        record.SetResultsToOne();
        TransmitNucleus(record, {.store = false, .init = false});
    };
}
