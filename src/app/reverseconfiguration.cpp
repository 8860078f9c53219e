#include "app/reverseconfiguration.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_sol.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/blocks/block_wien.h"
#include "montecarlo/gates.h"
#include "nucdata/kinematics.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "platform/mechanismset.h"
#include "platform/options.h"

#include <cmath>
#include <utility>

// The way back through a map: its inverse, in a line that is passed forwards seen with left and right exchanged.
static void TurnMapAround(BLOCK_Optic& optic, ReverseKind kind)
{
    optic.SetMatrixUnits(OpticsUnits::Mm);
    if (optic.matrix.Determinant() == 0) return;
    const MATRIX back = optic.matrix.Inverse();
    SecondOrderMap opposite = optic.second;
    for (OPTICAL_MATRIX& output : opposite) output.ScaleInPlace(-1);
    OPTICAL_MATRIX first, sides;
    SecondOrderMap second;
    ComposeSecondOrder(OPTICAL_MATRIX(), opposite, back, SecondOrderMap(), first, second);
    ComposeSecondOrder(back, SecondOrderMap(), OPTICAL_MATRIX(), second, first, second);
    if (kind == ReverseKind::GoForward) {
        for (int i : {0, 3, 4}) sides(i, i) = -1;    // x, the vertical angle, the path
        ComposeSecondOrder(sides, SecondOrderMap(), first, second, first, second);
        ComposeSecondOrder(first, second, sides, SecondOrderMap(), first, second);
    }
    optic.matrix = first;
    optic.second = second;
    optic.higherOrders.clear();
    optic.SetHighOrder(false);

    // From here on the map is given. Neither its file nor the ideal magnet knows the way back.
    optic.FreeLinkName();
    if (optic.GetSEMethod() == ElementMode::Element) {
        optic.remotePermission = false;
        optic.automatic = optic.GetKind() == BlockKind::Drift ? AutoUpdate::KeepMatrix : AutoUpdate::Nothing;
    }
    if (auto* filter = dynamic_cast<BLOCK_Wien*>(&optic)) filter->DispersionCoefficientFromMatrix();
    if (auto* deflector = dynamic_cast<BLOCK_ED*>(&optic)) deflector->UpdateEnergyMatrix();
}

static void TurnMagnetAround(BLOCK_D& magnet)
{
    std::swap(magnet.entrance, magnet.exit);
    std::swap(magnet.useEntranceFace, magnet.useExitFace);
    magnet.angle_deg = -magnet.angle_deg;
    if (auto* onPlatform = dynamic_cast<BLOCK_D6*>(&magnet)) {
        onPlatform->inclination_deg = -onPlatform->inclination_deg;
        onPlatform->minAngle_deg = -std::exchange(onPlatform->maxAngle_deg, -onPlatform->minAngle_deg);
    }
}

// The fields as they are met from the other side, where left is right.
static void TurnFieldsAround(BLOCK_Optic& optic)
{
    switch (optic.GetKind()) {
        case BlockKind::Dipole:
        case BlockKind::CompDip:
        case BlockKind::GasFS: TurnMagnetAround(static_cast<BLOCK_D&>(optic)); break;
        case BlockKind::ElecDip: {
            auto& deflector = static_cast<BLOCK_ED&>(optic);
            if (deflector.direction == 0) deflector.angle_deg = -deflector.angle_deg;
            break;
        }
        case BlockKind::Wien: {
            auto& filter = static_cast<BLOCK_Wien&>(optic);
            if (filter.plane == 0) filter.bending = 1 - filter.bending;
            break;
        }
        case BlockKind::Solenoid: {
            o_solenoid& solenoid = static_cast<BLOCK_Sol&>(optic).solenoid;
            std::swap(solenoid.firstHalf, solenoid.secondHalf);
            solenoid.UpdateGeometry();
            break;
        }
        case BlockKind::Drift: {
            auto& drift = static_cast<BLOCK_Drift&>(optic);
            drift.sextField_kG = -drift.sextField_kG;    // it sees the dispersion from the other side
            break;
        }
        default: break;
    }
}

// False: nothing tells the map but itself.
static bool CalculateFromFields(BLOCK_Optic& optic)
{
    if (optic.GetKind() == BlockKind::Wien) return optic.UpdateMatrix(true);
    if (auto* drift = dynamic_cast<BLOCK_Drift*>(&optic)) {
        if (drift->CheckMultipoleFields() < 2) return true;    // from both sides it is the same
        drift->UpdateMatrix();    // the fields follow the rigidity
        drift->UpdateMultipoleMatrix();    // also where the map is kept otherwise
        return true;
    }
    return optic.UpdateMatrix();
}

static void TurnOpticsAround(BLOCK_Optic& optic, ReverseKind kind)
{
    const bool forward = kind == ReverseKind::GoForward;
    if (auto* turn = dynamic_cast<BLOCK_Rotate*>(&optic)) {    // seen from the other side it turns the same way
        if (!forward) turn->SetAngle(-turn->GetAngle());
        return;
    }
    if (auto* axis = dynamic_cast<BLOCK_Shift*>(&optic)) {
        for (int i = 0; i < 4; ++i)
            if (!forward || i == 1 || i == 2) axis->shift[i] = -axis->shift[i];
        return;
    }
    if (forward) TurnFieldsAround(optic);
    if (forward && optic.CanRecalculate() && CalculateFromFields(optic)) return;
    if (auto* drift = dynamic_cast<BLOCK_Drift*>(&optic); drift && drift->IsStandardDrift())
        drift->SetElementType(DriftMode::BeamLine);
    TurnMapAround(optic, kind);
}

static void TurnBlockAround(BLOCK& block, ReverseKind kind)
{
    const bool forward = kind == ReverseKind::GoForward;
    if (forward) block.planes[0].slits.Invert();
    if (block.IsOptical()) TurnOpticsAround(static_cast<BLOCK_Optic&>(block), kind);
    if (auto* wedge = dynamic_cast<BLOCK_Wedge*>(&block))
        wedge->orientation = wedge->orientation >= 1 ? 0 : forward ? 1 : 2;
    // What was lost in the material is now gained.
    if (block.GetKind() == BlockKind::Wedge || block.GetKind() == BlockKind::Material) {
        Compound& material = static_cast<BLOCK_Compound&>(block).material;
        if (const double thickness = material.GetThickness()) material.SetThicknessValue(-thickness);
    }
}

// A solenoid always has the map of its field. For the way back that becomes one that is given.
static BLOCK* ReplaceSolenoid(BLOCK& solenoid)
{
    auto& section = static_cast<BLOCK_Drift&>(*CreateBlock(BlockKind::Drift, solenoid.GetName(), &solenoid));
    section.SetElementType(DriftMode::BeamLine);
    section.SetLength(solenoid.GetLength(true));
    section.SetEnabled(solenoid.IsEnabled());
    section.matrix = static_cast<BLOCK_Sol&>(solenoid).matrix;
    for (int plane = 0; plane < 2; ++plane) section.planes[plane].slits = solenoid.planes[plane].slits;
    DeleteBlock(&solenoid);
    return &section;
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
    if (kind == ReverseKind::GoBackwards)
        for (BLOCK*& block : stretch)
            if (block->GetKind() == BlockKind::Solenoid) block = ReplaceSolenoid(*block);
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
