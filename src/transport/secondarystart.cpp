// Materials down the line that make new nuclei: what arrives there is recorded, and the products start from there.

#include "beamline/blocks/block_wedge.h"
#include "nucdata/kinematics.h"
#include "nucdata/proj.h"
#include "numerics/numericutilities.h"
#include "platform/options.h"
#include "transport/registry.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

// A distribution that is known by its statistics alone. The rectangle takes at most half of its variance, the Gaussian
// the rest.
static void FillFrom(distribution& shape, const Trans2block::Statistics& s)
{
    const double sigma = std::max(s.width, 1e-6), flat = std::clamp(s.high - s.low, 1e-6, std::sqrt(6.0) * sigma);
    shape.FillRectangleGauss(flat, s.mean, std::sqrt(sigma * sigma - flat * flat / 12));
}

static void TakeSlot(const D2calc& source, int slot, distribution& shape)
{
    if (Settings().secTarget.method == GaussianMethod || !source.transfer.slots[slot])
        FillFrom(shape, source.transfer.statistics[slot]);
    else
        shape.CopyNonZeroPart(*source.transfer.slots[slot], true, LinearMethod, false);
}

Walk::Step Walk::StartAtSecondaryTarget(Ccalc& record)
{
    Scratch::Frame frame(scratch);
    const int k = Options().mechanism - MechanismSecondaryTarget;
    BLOCK_Cible& target = Target();
    auto* const block = static_cast<BLOCK_Compound_CS*>(FindChargeChangingBlock(k));
    if (!block) return Step::Stop;
    D2calc* const source = FindD2calcForNucleus(CalculatedNuclei().productionTargets[k].products, record);
    if (!source) return Step::PlotDone;
    source->UpdateTotal();
    secondaryTarget = block;
    block->ResetTransmission();

    // The beam of parents is weaker than the primary one.
    target.ResetTransmission();
    const double perParent = std::max(source->crossSection_mb * block->material.GetAtomsPerMillibarn(), 1e-10);
    const double beam_pps = Projectile().GetIntensity(IntensityUnit::pps);
    target.unreactedFactor = beam_pps > 0 ? std::min(1.0, source->rate_pps / perParent / beam_pps) : 0;
    record.Put(ColCrossSectionTarget, source->crossSection_mb);
    record.Put(ColEnergyAfterTarget, source->energy_MeVu);
    record.Put(ColEnergyDeviation, source->energyWidth_MeVu);
    Transmission(target, record);

    const std::optional<distribution> aside = FillSetOfProduct(*source, *block, record);
    section = CountTunedBefore(block);
    record.SetQ(record.GetCharge(std::min(section, Options().chargeSectionCount - 1)));
    if (Options().chargeStatesOn) block->chargeFactor = record.GetOfBlock(*block, BlockColChargeRatio);
    Transmission(*block, record);
    StartSpotAndAngles(*source, *block);
    if (aside) spread.Add(Spread::Along(source->transfer.set->GetArgumentIndex() == e4Y ? 2 : 0)).shape = *aside;
    SumTargetSetMoments(*block);
    SumGaussAndAlign(*block, record, true, &block->unstoppedFactor);
    return block->GetTransmission() > 0 ? Step::Go : Step::Stop;
}

// The momenta of a product and its positions in the block: correlated where that was recorded, else each by itself. Returns
// how the positions of one momentum are spread there, besides the spot.
std::optional<distribution> Walk::FillSetOfProduct(const D2calc& source, BLOCK& block, const Ccalc& record)
{
    distrFour& set = Set();
    const int n = set[e4I].GetLastIndex();
    distribution& energies = scratch.New();
    const bool together = Settings().secTarget.method == DispersionMethod && source.transfer.set;
    std::optional<ProductByEnergy> product;
    if (together) {
        product = source.SumByEnergy(n);
        energies = product->energies;
    } else {
        for (int plane = 0; plane < 2; ++plane)
            TakeSlot(source, Trans2block::XPosition + plane, block.planes[plane].positionOut);
        TakeSlot(source, Trans2block::Energy, energies);
    }
    set.SetArgumentIndex(e4E);
    set[e4E].SetXFromGrid(energies);
    set.MapToArgument();
    for (int i = 0; i <= n; ++i) {
        set[e4I].SetValueAt(i, energies.GetValueAt(i));
        for (int component : {e4Ed, e4Eu, e4dXd, e4dXu, e4dYd, e4dYu}) set[component].SetBin(i, 0);
        for (int component : {e4X, e4Y, e4AX, e4AY}) set[component].SetBin(i, NearlyZero(i, n));
    }
    std::optional<distribution> aside;
    if (product) {
        const distrFour& places = *source.transfer.set;
        const int along = places.GetArgumentIndex(), across = along == e4X ? e4Y : e4X;
        for (int i = 0; i <= n; ++i) {
            set[along].SetBin(i, product->place_mm[i]);
            set[across].SetBin(i, places[across].Interpolate(product->place_mm[i]));
        }
        block.planes[along == e4Y].positionOut = product->places;
        IntensityAgainst(across, block.planes[across == e4Y].positionOut);
        aside = std::move(product->aside);
    }
    set.SetNucleus(record);
    set.CombineComponent1(true);
    set.SetArgument(e4P, true);
    return aside;
}

// Spot and angles arise in the block, so only the optics behind acts on them.
void Walk::StartSpotAndAngles(const D2calc& source, BLOCK& block)
{
    spread.Clear();
    for (int plane = 0; plane < 2; ++plane) {
        BLOCK_Component& here = block.planes[plane];
        distribution& spot = spread.Add(Spread::Along(2 * plane)).shape;
        distribution& angles = spread.Add(Spread::Along(2 * plane + 1)).shape;
        TakeSlot(source, Trans2block::XAngle + plane, angles);
        here.angle = angles;

        const double width = std::max(source.width_mm[plane], 1e-6);
        spot.FillGauss(-3 * width, 3 * width, 0, width);
        here.positionIn.Clear();
        here.positionWidth_mm = source.width_mm[plane];
        if (here.positionOut.ComputeMoments() < width) here.positionOut = spot;
    }
    AdoptMomentumWidths();
}

static void EnergyAndSpread(const Ccalc& record, distribution& momenta, double& energy, double& spread)
{
    const double p = momenta.GetMean();
    energy = EnergyFromMomentum(record, p);
    spread = EnergyFromMomentum(record, p + momenta.GetSigma()) - energy;
}

void Walk::BeginParentRecord(BLOCK_Compound_CS& block, const Ccalc& record, ParentRecord& parent)
{
    const int index = GetChargeChangeIndex(&block) - 1;
    if (index < 0 || index >= 3 || options->noProductionTargets || options->keepAllRates) return;
    if (Options().mechanism >= MechanismSecondaryTarget && !Settings().secTarget.tertiary) return;
    parent.index = index;
    EnergyAndSpread(record, block.momentumIn, parent.energyIn, parent.energyInSpread);

    const distrFour& set = Set();
    if (Settings().secTarget.method == DispersionMethod) {    // by the position in the plane in which the momenta are spread
        int plane = 0;
        if (block.GetKind() == BlockKind::Wedge)
            plane = static_cast<BLOCK_Wedge&>(block).plane;
        else {
            const double dx = std::abs(block.GetUpstreamDispersion(0)), dy = std::abs(block.GetUpstreamDispersion(1));
            plane = (dx < 0.01 && dy < 0.01) || dx > dy ? 0 : 1;
        }
        distrFour byPosition = set;
        distribution2& position = byPosition[plane == 0 ? e4X : e4Y];
        RegularizeMapping(set[e4I], set[e4P].GetAxis(), position.GetValues());
        position.ResetStatistics();
        byPosition.SetArgument(plane == 0 ? e4X : e4Y, false);    // where positions turn back, many momenta stand close together
        parent.set.emplace(DistrFourCount, 2);
        parent.set->Merge(byPosition);
    } else {
        parent.energies.emplace(0, 1, Settings().secTarget.NP2);
        IntensityAgainst(e4E, *parent.energies);
    }
}

void Walk::StoreParentRecord(BLOCK_Compound_CS& block, const Ccalc& record, ParentRecord& parent)
{
    EnergyAndSpread(record, block.momentumOut, parent.energyOut, parent.energyOutSpread);
    if (!(parent.energyOut > 0)) return;
    ProductionTarget& list = CalculatedNuclei().productionTargets[parent.index];
    P2calc entry(record, Options().mechanism, section);    // the charges up to here; the next one is made in this block
    P2calc* const known = list.parents.Find(entry);
    if (known) {    // only one that is itself such a product can have become another
        if (entry.mechanism < MechanismSecondaryTarget) return;
        for (D2calc& product : list.products) product.DropLinks(*known);
        known->productCount = 0;
    }

    double transmission = 1;
    for (BLOCK* b = Blocks().First(); b; b = b->GetNextEnabled()) {
        transmission *= record.GetOfBlock(*b, BlockColTransmission);
        if (b == &block) break;
    }
    transmission /= std::max(record.GetOfBlock(block, BlockColChargeRatio), 1e-99);
    entry.rate_pps = transmission * Projectile().GetIntensity(IntensityUnit::pps) * CalcProduction(record, 1);
    entry.arriving_pps = CalcRateAfterBlock(record, &block);
    if (!(entry.rate_pps > std::max(Settings().secTarget.threshold, Options().rateThreshold))) return;

    entry.energyIn_MeVu = parent.energyIn;
    entry.energyInSpread_MeVu = parent.energyInSpread;
    entry.energyOut_MeVu = parent.energyOut;
    entry.energyOutSpread_MeVu = parent.energyOutSpread;
    entry.energyAfterTarget_MeVu = record.Get(ColEnergyAfterTarget);
    entry.energyDeviation_MeVu = record.Get(ColEnergyDeviation);
    const Spread::Covariance own = spread.GetCovariance();
    for (int plane = 0; plane < 2; ++plane) {
        entry.width_mm[plane] = std::sqrt(std::max(own[2 * plane][2 * plane], 0.0));
        entry.transfer.StoreSlot(block.planes[plane].angle, Trans2block::XAngle + plane);
        entry.transfer.StoreSlot(block.planes[plane].positionOut, Trans2block::XPosition + plane);
    }
    if (parent.set) {
        entry.transfer.set = *parent.set;
        entry.transfer.statistics[Trans2block::Energy] = {parent.energyIn, parent.energyInSpread,
                                                          parent.energyIn - parent.energyInSpread,
                                                          parent.energyIn + parent.energyInSpread};
    } else
        entry.transfer.StoreSlot(*parent.energies, Trans2block::Energy);

    P2calc& stored = known ? *known = entry : list.parents.Add(entry);
    stored.productCount = TransmitCompoundBlock(list.products, stored, block);
}
