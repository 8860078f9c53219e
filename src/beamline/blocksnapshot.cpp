/*
 * Copies a block as its full type and assigns the copy back in place when the snapshot is restored
 * or destroyed unreleased. Changes to be retained are held as actions that run after that
 * assignment, each with the value it captured when it was registered. Snapshots of the other
 * blocks can be attached; they are restored and released together with this one. A snapshot refers
 * to its block, so the block must stay alive until the release.
 */
#include "beamline/blocksnapshot.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_delay.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocks/block_sol.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/blocks/block_wien.h"

namespace {

// Calls act with the block cast to its real class, so that copies and assignments take the derived
// members along instead of slicing them off. The casts are unchecked: the kind must match the
// class. A new kind needs its case here, or act does not run and the snapshot has nothing saved.
template <class Action>
void WithOwnType(BLOCK& block, Action act)
{
    switch (block.GetKind()) {
        case BlockKind::Target: return act(static_cast<BLOCK_Cible&>(block));
        case BlockKind::Stripper: return act(static_cast<BLOCK_Stripper&>(block));
        case BlockKind::Wedge: return act(static_cast<BLOCK_Wedge&>(block));
        case BlockKind::Material: return act(static_cast<BLOCK_M&>(block));
        case BlockKind::FaradayCup: return act(static_cast<BLOCK_FC&>(block));
        case BlockKind::Dipole: return act(static_cast<BLOCK_D&>(block));
        case BlockKind::Wien: return act(static_cast<BLOCK_Wien&>(block));
        case BlockKind::Drift: return act(static_cast<BLOCK_Drift&>(block));
        case BlockKind::Rotate: return act(static_cast<BLOCK_Rotate&>(block));
        case BlockKind::Shift: return act(static_cast<BLOCK_Shift&>(block));
        case BlockKind::ElecDip: return act(static_cast<BLOCK_ED&>(block));
        case BlockKind::GasFS: return act(static_cast<BLOCK_GFS&>(block));
        case BlockKind::CompDip: return act(static_cast<BLOCK_D6&>(block));
        case BlockKind::RFsepar: return act(static_cast<BLOCK_Kicker&>(block));
        case BlockKind::RFbuncher: return act(static_cast<BLOCK_Buncher&>(block));
        case BlockKind::Solenoid: return act(static_cast<BLOCK_Sol&>(block));
        case BlockKind::Delay: return act(static_cast<BLOCK_Delay&>(block));
        case BlockKind::Fit: return act(static_cast<BLOCK_Fit&>(block));
    }
}

}  // namespace

BlockSnapshot::BlockSnapshot(BLOCK& block) : block(block)
{
    WithOwnType(block, [this]<class Block>(Block& whole) { saved = std::make_shared<Block>(whole); });
}

void BlockSnapshot::Restore() const
{
    if (released) return;
    WithOwnType(block, [this]<class Block>(Block& whole) { whole = Saved<Block>(); });
    if (!block.IsNameGiven()) block.SetName("", false);    // its number may be another one by now
    // These have to follow the assignment, which would otherwise overwrite what they put back.
    for (const auto& again : kept) again();
    for (const auto& other : others) other->Restore();
}

void BlockSnapshot::Release()
{
    released = true;
    // The others need it as well, since their destructors would restore them.
    for (const auto& other : others) other->Release();
}

void BlockSnapshot::TakeOthers()
{
    // A second call keeps the states taken first, not those tuned since.
    if (!others.empty()) return;
    for (BLOCK* other = Blocks().First(); other; other = other->GetNext())
        if (other != &block) others.push_back(std::make_unique<BlockSnapshot>(*other));
}

void BlockSnapshot::Keep(std::function<void()> again) { kept.push_back(std::move(again)); }

bool BlockSnapshot::IsInSavedMode() const
{
    // The cast requires an optical block; the callers test IsOptical before they ask.
    if (static_cast<BLOCK_Optic&>(block).GetSEMethod() != Saved<BLOCK_Optic>().GetSEMethod()) return false;
    return block.GetKind() != BlockKind::Drift ||
           static_cast<BLOCK_Drift&>(block).GetMode() == Saved<BLOCK_Drift>().GetMode();
}

void BlockSnapshot::KeepSlits()
{
    for (BLOCK_Component& plane : block.planes)
        KeepMembers(plane.slits, plane.angularAcceptance_mrad, plane.useAngularAcceptance);
    KeepMembers(block.slitShape, block.apertureShape);
    if (block.IsOptical()) KeepMembers(static_cast<BLOCK_Optic&>(block).acceptanceShape);
    // Registered last, so it runs with the kept slits in place: the distributions that came back
    // with the block belong to the old ones.
    Keep([this] { block.ResetDistributions(); });
}

void BlockSnapshot::KeepGeneralSettings()
{
    // The name is kept before the mode is compared, so it stays even if the block has changed its
    // mode.
    Keep([this, name = block.GetName(), given = block.IsNameGiven()] { block.SetName(given ? name : "", given); });
    if (!block.IsOptical() || !IsInSavedMode()) return;
    auto& optic = static_cast<BLOCK_Optic&>(block);
    KeepMembers(optic.quadsBefore, optic.quadsAfter, optic.hideQuadsBefore, optic.hideQuadsAfter);
    if (block.GetKind() != BlockKind::RFsepar) KeepMembers(optic.fieldLengthCoefficient);    // there it is derived
    if (!optic.HasOwnOptics()) return;    // the length follows from the geometry
    // The length is captured now and set again after a restoration just if it differs.
    Keep([this, length_m = block.GetLength(true)] {
        if (block.GetLength(true) != length_m) block.SetLength(length_m);
    });
}

void BlockSnapshot::KeepMatrix()
{
    if (!block.IsOptical() || !IsInSavedMode()) return;
    auto& optic = static_cast<BLOCK_Optic&>(block);
    KeepMembers(optic.matrix, optic.second, optic.higherOrders);
    Keep([&optic, second = optic.HasSecondOrder(), high = optic.HasHighOrder(), link = optic.GetCosyFileName()] {
        optic.SetSecondOrder(second);
        optic.SetHighOrder(high);
        optic.SetCosyFileName(link);
    });
}

void BlockSnapshot::KeepCalibration()
{
    // The casts ask for the class instead of the kind, so a block that is neither optical nor a
    // detector passes through without an effect.
    if (auto* optic = dynamic_cast<BLOCK_Optic*>(&block))
        Keep([optic, file = optic->GetCalibrationFileName()] { optic->SetCalibrationFileName(file); });
    if (auto* detector = dynamic_cast<BLOCK_M*>(&block))
        KeepMembers(detector->calibrEnergy, detector->calibrTime, detector->calibrX, detector->calibrY);
}
