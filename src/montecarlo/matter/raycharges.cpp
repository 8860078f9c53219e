/*
 * Settles, for one ion behind one block's layer, whether a new charge is drawn and which charge
 * the line accepts next. The constructor looks down the line once and leaves the answers in
 * material and required. Apply, in the header, then calls Draw for a ray if a material was kept,
 * and compares the charge with required. Draw fills the table known as rays come and may reset the
 * thickness of its own material, so drawing changes the object.
 */
#include "montecarlo/matter/raycharges.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/chargesections.h"
#include "beamline/travellingion.h"
#include "montecarlo/rays/raytables.h"
#include "nucdata/matter/chargestates.h"
#include "platform/options.h"

#include <numeric>

ChargeMode GetChargeMode()
{
    const OptionRecord& o = Options();
    if (!o.chargeStatesOn || !o.charge) return ChargeMode::Given;
    const bool followsThickness = UsesGlobal(o.chargeModel) && o.globalEquilibriumMode == 1;
    return followsThickness ? ChargeMode::NonEquilibrium : ChargeMode::Equilibrium;
}

RayCharges::RayCharges(const Creglage& nucleus, const BLOCK& block, ChargeMode mode)
    : ion(nucleus), equilibrium(mode != ChargeMode::NonEquilibrium)
{
    if (mode == ChargeMode::Given) return;
    const auto ofSection = [&](const BLOCK& tuned) {
        return nucleus.GetCharge(std::max(static_cast<const BLOCK_Optic&>(tuned).GetChargeSection(), 0));
    };
    const BLOCK& stripper = Blocks().Stripper();
    const bool endsTarget = &block == &stripper || (&block == &Blocks().Target() && !GivesNewCharge(stripper));
    for (const BLOCK* next = block.GetNextActive(); next; next = next->GetNextActive()) {
        if (next->IsFaradayCup() && block.IsTuned()) required = ofSection(block);
        // The charge is changed again here, so no section behind this block can select the charge
        // that leaves ours.
        if (GivesNewCharge(*next)) break;
        if (next->IsTuned()) required = ofSection(*next);
        else if (next->IsFaradayCup() && endsTarget) required = nucleus.GetCharge(0);
        if (next->IsTuned() || next->IsFaradayCup()) break;
    }
    // An equilibrium charge does not depend on the one before it, so it is drawn only where
    // something selects it. Without equilibrium the next layer starts from this charge, so it is
    // always drawn.
    if (GivesNewCharge(block) && (required > 0 || !equilibrium)) material = *LayerOf(block);
}

int RayCharges::Draw(const Ray& ray, double path_mgcm2, RayRandom& random)
{
    using Energies = LogKnots<5>;
    using Paths = LogKnots<2>;
    const int Z = ion.GetZ();
    const int64_t energy = Energies::Near(std::max(ray.energy_MeVu, 1e-6), random.Bits());
    const int64_t path = equilibrium ? 0 : Paths::Near(std::max(path_mgcm2, 1e-6), random.Bits());
    const int electrons = equilibrium ? 0 : Z - std::clamp(ray.charge, 1, Z);

    std::vector<double>& sums = known[uint64_t(energy << 32 | path << 8 | electrons)];
    if (sums.empty()) {
        if (!equilibrium) {
            // The path crossed already contains the slant of the ray, so an angle of the material
            // must not lengthen it again.
            material->SetAngle(0);
            material->SetThickness(Paths::At(path), ThicknessUnit::MgCm2);
        }
        if (equilibrium) CalcChargeStateDistribution(ion, Energies::At(energy), *material, true);
        else CalcChargeStateDistribution(ion, Energies::At(energy), *material, OneCharge(ion, Z - electrons));
        const ChargeFractions& fractions = ChargeDistribution();
        sums.resize(Z);
        std::partial_sum(fractions.begin(), fractions.begin() + Z, sums.begin());
    }
    // Index i stands for i electrons, so the charge is Z - i. With Z = 3, sums {0.5, 0.8, 1} and a
    // draw of 0.6, index 1 is found and the charge is 2. The search leaves out the last entry,
    // which keeps the charge at 1 or more, and scaling by the last sum spares normalizing the
    // fractions.
    return Z - int(std::upper_bound(sums.begin(), sums.end() - 1, random.Uniform() * sums.back()) - sums.begin());
}
