#include "app/reverseconfiguration.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_wedge.h"
#include "montecarlo/gates.h"
#include "nucdata/kinematics.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "platform/mechanismset.h"
#include "platform/options.h"

#include <cmath>
#include <utility>

// A map that is given, not calculated: the way back is the inverse map, seen with left and right exchanged.
static void TurnMapAround(BLOCK_Optic& section)
{
    section.SetMatrixUnits(OpticsUnits::Mm);
    if (section.matrix.Determinant() == 0) return;
    const MATRIX back = section.matrix.Inverse();
    SecondOrderMap opposite = section.second;
    for (OPTICAL_MATRIX& output : opposite) output.ScaleInPlace(-1);
    OPTICAL_MATRIX first, sides;
    SecondOrderMap second;
    ComposeSecondOrder(OPTICAL_MATRIX(), opposite, back, SecondOrderMap(), first, second);
    ComposeSecondOrder(back, SecondOrderMap(), OPTICAL_MATRIX(), second, first, second);
    for (int i : {0, 3, 4}) sides(i, i) = -1;    // x, the vertical angle, the path
    ComposeSecondOrder(sides, SecondOrderMap(), first, second, first, second);
    ComposeSecondOrder(first, second, sides, SecondOrderMap(), section.matrix, section.second);
    section.higherOrders.clear();
}

static void TurnMagnetAround(BLOCK_D& magnet)
{
    magnet.angle_deg = -magnet.angle_deg;
    std::swap(magnet.entrance, magnet.exit);
    std::swap(magnet.useEntranceFace, magnet.useExitFace);
    if (magnet.GetSEMethod() == ElementMode::Element) magnet.UpdateMatrix();
}

static void TurnDriftAround(BLOCK_Drift& drift, ReverseKind kind)
{
    if (kind == ReverseKind::GoForward) {
        // A sextupole sees the dispersion from the other side.
        const bool sextupole = drift.GetMode() == DriftMode::Multipole && drift.GetLength(true) > 0
                            && drift.CheckMultipoleFields() >= 2;
        if (!sextupole) return;
        drift.sextField_kG = -drift.sextField_kG;
        drift.UpdateMatrix();    // the fields follow the rigidity
        if (drift.GetCosyFileName().empty()) drift.UpdateMultipoleMatrix();    // also where the map is kept otherwise
        return;
    }
    if (drift.IsStandardDrift()) drift.SetElementType(DriftMode::BeamLine);
    if (drift.GetMode() != DriftMode::BeamLine) return;
    drift.matrix(0, 1) = -drift.matrix(0, 1);
    drift.matrix(2, 3) = -drift.matrix(2, 3);
}

static void TurnBlockAround(BLOCK& block, ReverseKind kind)
{
    const bool forward = kind == ReverseKind::GoForward;
    if (forward) {
        block.planes[0].slits.Invert();
        auto* optic = dynamic_cast<BLOCK_Optic*>(&block);
        if (optic && optic->GetSEMethod() == ElementMode::Section) TurnMapAround(*optic);
    }

    if (auto* wedge = dynamic_cast<BLOCK_Wedge*>(&block))
        wedge->orientation = wedge->orientation >= 1 ? 0 : forward ? 1 : 2;
    // What was lost in the material is now gained.
    if (block.GetKind() == BlockKind::Wedge || block.GetKind() == BlockKind::Material) {
        Compound& material = static_cast<BLOCK_Compound&>(block).material;
        if (const double thickness = material.GetThickness()) material.SetThicknessValue(-thickness);
    }
    if (block.GetKind() == BlockKind::Dipole && forward) TurnMagnetAround(static_cast<BLOCK_D&>(block));
    if (auto* drift = dynamic_cast<BLOCK_Drift*>(&block)) TurnDriftAround(*drift, kind);
}

// Left behind by an earlier reversal or an import: it bends nothing.
static bool IsTuningMagnet(const BLOCK& block)
{
    if (block.GetKind() != BlockKind::Dipole) return false;
    const auto& magnet = static_cast<const BLOCK_D&>(block);
    const MATRIX& m = magnet.matrix;
    for (double value : {magnet.angle_deg, m(0, 1), m(2, 3), m(0, 5), m(2, 5), m(1, 5), m(3, 5)})
        if (std::abs(value) >= 0.001) return false;
    return true;
}

std::string ReverseConfiguration(ReverseKind kind)
{
    BlockList& line = Blocks();
    const BLOCK* const cup = FindFirstFaradayCup();
    BLOCK_Optic* const end = cup ? FindOpticalUpstream(cup->GetPrevEnabled()) : FindLastOptical();
    if (!end) return "The line has no optical block.";
    const double momentum = end->GetReferenceMomentum();
    if (!(end->GetBrho() > 0 && momentum > 0)) return "The setting fragment does not reach the last optical block.";
    if (cup)
        for (const BLOCK* before = cup->GetPrev(); line.Last() != before;) DeleteBlock(line.Last());

    // The new beam: the setting fragment as it leaves the last magnet.
    Creglage& fragment = SettingFragment();
    fragment.SetQ(fragment.GetCharge(end->GetChargeSection()));
    const double energy_MeVu = EnergyFromMomentum(fragment, momentum);

    std::vector<BLOCK*> stretch;
    for (BLOCK* b = line.Stripper().GetNext(); b != end->GetNext(); b = b->GetNext()) stretch.push_back(b);
    // From the end, while the fragment still reaches each block with the rigidity for which its fields are given.
    for (size_t i = stretch.size(); i-- > 0;) TurnBlockAround(*stretch[i], kind);
    for (size_t i = 0; i < stretch.size() / 2; ++i) SwapBlocks(stretch[i], stretch[stretch.size() - 1 - i]);

    for (BLOCK *next, *block = line.Stripper().GetNext(); block; block = next) {
        next = block->GetNext();
        if (IsTuningMagnet(*block)) DeleteBlock(block);
    }
    ReleaseGatesOfDeletedBlocks();
    auto& tuning = static_cast<BLOCK_D&>(*CreateBlock(BlockKind::Dipole, "tuning", &line.Stripper()));
    tuning.radius_m = 1;
    tuning.angle_deg = 1e-5;
    tuning.SetLength(1e-5);
    tuning.quadsBefore = tuning.quadsAfter = 0;
    for (BLOCK_Component& plane : tuning.planes) plane.slits.Disable();
    tuning.SetSecondOrder(false);
    tuning.SetZmQ(fragment.GetZ() - fragment.GetQ());
    tuning.SetBrho(BrhoFromMomentum(momentum, fragment.GetQ()));

    SchemeOptions& scheme = Settings().scheme;
    scheme.initialAngle += 180;
    if (scheme.initialAngle >= 360) scheme.initialAngle -= 360;

    Options().mechanism = Mechanism::Fragmentation;
    ResetMechanismMask();
    line.Target().material.SetThicknessValue(0);
    Projectile().SetNucleus(fragment);
    Projectile().energy_MeVu = energy_MeVu;
    return "";
}
