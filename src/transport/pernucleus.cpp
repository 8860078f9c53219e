/*
 * Calculates how the current nucleus is made and transmitted, by the mechanism set in the options.
 * CalcNucleusTransmission skips what is already known and lets CalcOne fill the shared work
 * record: cross section first, then transmission, then totals. For abrasion-fission it goes on to
 * the other excitation regions that are switched on. Mechanism, secondary reactions and target
 * material are global, so each is replaced for one scope and comes back on leaving it.
 */
#include "beamline/blocks/block_compound.h"
#include "evaporation/abrasionfission.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/proj.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/options.h"
#include "platform/user.h"
#include "reactions/epax.h"
#include "reactions/secondaryreactions.h"
#include "transport/chargestates.h"
#include "transport/registry.h"
#include "transport/temporarily.h"

#include <algorithm>

// Below this cross section (mb) a nucleus is not produced; a calculated 0 is kept as a still smaller value.
constexpr double NotProduced = 1e-98, ProducedNever = 1e-99;

void GetProductionCrossSection(Ccalc& record)
{
    // A nucleus already calculated by this mechanism lends its cross sections and secondary
    // reaction factor; otherwise they are calculated below.
    const int i = FindCalculatedNucleus(record, MatchKind::SameMechanism, record.GetMechanism());
    if (i >= 0) {
        const Ccalc& known = CalculatedNuclei()[i];
        BLOCK_Cible& target = Blocks().Target();
        const double gain = known.GetOfBlock(target, BlockColSecondaryReactions);
        record.Put(ColCrossSectionTarget, known.Get(ColCrossSectionTarget));
        record.Put(ColCrossSectionStripper, known.Get(ColCrossSectionStripper));
        record.PutOfBlock(target, BlockColSecondaryReactions, gain);
        record.secondaryCoefApplied = known.secondaryCoefApplied;
        // The target block is shared, so without this it would keep the factor it held before.
        target.SetReactionFactor(gain);
        return;
    }
    const ProductionCrossSections sigma = CalcProductionCrossSection(record);
    record.Put(ColCrossSectionTarget, sigma.target);
    record.Put(ColCrossSectionStripper, sigma.stripper);
}

ProductionCrossSections CalcProductionCrossSection(const Ccalc& record, bool withStripper)
{
    const OptionRecord& o = Options();
    const int mechanism = record.GetMechanism();
    // The option follows the record until return, since a caller may ask for a region other than
    // the one set in the options.
    const Temporarily<int> itsReaction(Options().mechanism, mechanism);
    const auto fromUserList = [&] {
        return o.CrossSection_FitFile ? UserCrossSections().GetCrossSection(record, mechanism) : NoValue;
    };
    if (mechanism == Mechanism::Isol) {
        // A negative value means that the list gives nothing, and 1 takes its place; a listed 0
        // stays 0.
        const double sigma = fromUserList();
        return {sigma < 0 ? 1 : sigma, 0};
    }
    if (mechanism >= MechanismSecondaryTarget) {
        D2calcArray& products = CalculatedNuclei().productionTargets[mechanism - MechanismSecondaryTarget].products;
        D2calc* const source = FindD2calcForNucleus(products, record);
        // Links may have come or gone, so the mean cross section is renewed before it is read.
        if (source) source->UpdateTotal();
        return {source ? source->crossSection_mb : 0, 0};
    }
    const BLOCK_Cible& target = Blocks().Target();
    const BLOCK_Stripper& stripper = Blocks().Stripper();
    if (record.GetFlag()) {    // as many "products" as beam particles
        // The reciprocal makes atoms times cross section equal 1: 0.002 atoms per mb give 500 mb.
        const double inTarget = target.material.GetAtomsPerMillibarn();
        const double inStripper = stripper.material.GetAtomsPerMillibarn();
        return {inTarget > 0 ? 1 / inTarget : 1, inStripper > 0 ? 1 / inStripper : 0};
    }

    ProductionCrossSections sigma{fromUserList(), 0};
    if (sigma.target < 0) sigma.target = CrossSections().CrossSection(record.GetZ(), record.GetA());
    // This stays under NotProduced, so CalcOne still treats the nucleus as not produced.
    if (sigma.target == 0) sigma.target = ProducedNever;
    if (mechanism == Mechanism::Fragmentation && withStripper && stripper.GetThickness() > 0) {
        const int method = o.crossSectionMethod == AbrasionAblationMethod ? EPAX_31a : o.crossSectionMethod;
        // CrossSection takes no material, so the target block holds the stripper's during the
        // call. The target value has to be finished before.
        const Temporarily<Compound> material(Blocks().Target().material, stripper.material);
        sigma.stripper = std::max(CrossSections().CrossSection(record.GetZ(), record.GetA(), method), 0.0);
    }
    return sigma;
}

double SumAbrasionFissionCrossSections(const Celement& nucleus)
{
    double sum = 0;
    // Each bit of HML_show switches one region on: 5 takes regions 0 and 2.
    for (int region = 0; region < 3; ++region)
        if (Options().HML_show >> region & 1) {
            const Ccalc record(nucleus, Mechanism::AbrasionFissionLow + region);
            sum += std::max(CalcProductionCrossSection(record, false).target, 0.0);
        }
    // Three regions of 1e-99 add up to 3e-99, which goes back to 1e-99, the mark of a calculated
    // 0.
    return sum > ProducedNever && sum < NotProduced ? ProducedNever : sum;
}

// One nucleus by the present mechanism, into the work record.
static bool CalcOne(RunMonitor& monitor, const WalkOptions& options, bool otherRegion)
{
    OptionRecord& o = Options();
    Ccalc& record = WorkCalc();
    record.AssignSetting(CurrentNucleus());
    record.SetResultsToOne();
    if (o.mechanism == Mechanism::Isol) record.SetAllCharges(Projectile().GetQ());
    // Must precede the cross section, which is looked up by the mechanism of the record.
    record.SetMechanism(o.mechanism);
    GetProductionCrossSection(record);

    bool produced = record.Get(ColCrossSectionTarget) >= NotProduced;
    // Even with too small a cross section the nucleus is followed if the secondary correction
    // exceeds 1, but not in a further region.
    if (!produced && o.SecondaryReactions == 1 && !otherRegion)
        produced = SecondaryReactionMemory().GetCorrection(record) > 1;
    bool finished = true;
    if (!produced) {
        for (int column = 0; column < FixedColumnCount; ++column)
            if (column != ColReaction) record.Put(column, 0);
    } else {
        const Temporarily<int> secondary(o.SecondaryReactions, otherRegion ? 0 : o.SecondaryReactions);
        if (o.chargeStatesOn) {
            ChargeStateOptimization statistics;
            finished = CalcChargeStateCombinations(record, monitor, options, statistics);
            if (o.debugChargeStateOptim && ShowChargeStateStatistics) {
                ShowChargeStateStatistics(statistics);
                o.debugChargeStateOptim = 0;
            }
        } else {
            WalkOptions walk = options;
            walk.init = false;
            TransmitAndStore(record, walk);
        }
    }
    UpdateTotals(record);
    return finished;
}

bool CalcNucleusTransmission(RunMonitor& monitor, const WalkOptions& options)
{
    OptionRecord& o = Options();
    const Creglage& nucleus = CurrentNucleus();
    if (GetShownIsotopeCode(nucleus) < 1) return true;
    // Reads the option at each call, so in the loop it asks about the region just set. With block
    // statistics nothing counts as known.
    const auto isKnown = [&] {
        return !options.blockStatistics && FindCalculatedNucleus(nucleus, MatchKind::SameMechanism, o.mechanism) >= 0;
    };
    if (isKnown()) return true;

    const int requested = o.mechanism;
    bool finished = CalcOne(monitor, options, false);

    // Abrasion-fission: the other excitation regions make the same nucleus too.
    if (Mechanism::IsAbrasionFission(requested) && !options.blockStatistics) {
        const Temporarily<int> restore(o.mechanism, requested);
        // CalcOne overwrites the work record, so this copy can be put back when a further region
        // gives no rate.
        const Ccalc ofRequested = WorkCalc();
        for (int region = 0; region < 3 && finished; ++region) {
            o.mechanism = Mechanism::AbrasionFissionLow + region;
            if (o.mechanism == requested || !(o.HML_show >> region & 1) || isKnown()) continue;
            finished = CalcOne(monitor, options, true);
            if (!(WorkCalc().Get(ColRate) > 0)) WorkCalc() = ofRequested;
        }
    }
    return finished;
}
