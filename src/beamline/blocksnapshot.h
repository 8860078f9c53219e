#pragma once

#include "beamline/block.h"

#include <functional>
#include <memory>
#include <vector>

// All that a block of any kind holds, to put it back later: settings, matrices, matter, profiles, slits, name, and the
// distributions of the last nucleus. The block is restored in place, so pointers to it and to its members stay valid.
//
//     BlockSnapshot snapshot(block);                             a member of the block's dialog
//     if (TAccDlg(...).exec()) snapshot.KeepSlits();             confirmed there, so it outlasts Cancel
//     snapshot.TakeOthers();                                     before the dialog tunes the rest of the line
//     OK:      snapshot.Release();
//     Cancel:  snapshot.Restore(); snapshot.Release();
//
// Only the block itself comes back. What the line derives from it (AssignChargeSections, RecalculateOptics) is the
// caller's to bring up to date. The block must outlive a snapshot that is not released.
class BlockSnapshot {
public:
    explicit BlockSnapshot(BLOCK& block);
    BlockSnapshot(const BlockSnapshot&) = delete;
    BlockSnapshot& operator=(const BlockSnapshot&) = delete;
    ~BlockSnapshot() { Restore(); }

    void Restore() const;                 // as often as needed; does nothing once released
    void Release();                       // the block stays as it is now
    void TakeOthers();                    // from now on all other blocks go with this one

    BLOCK& GetBlock() const { return block; }
    // The block as it was. It stands outside the line: read its values, calculate nothing with it.
    template <class Block = BLOCK>
    const Block& Saved() const { return static_cast<const Block&>(*saved); }

    // ---- What has been confirmed in another dialog meanwhile, and is to stay as it is now.
    void KeepSlits();              // with apertures, angular acceptances and their shapes
    void KeepGeneralSettings();    // the name; length and quadrupoles unless they rest on another mode of the block
    void KeepMatrix();             // all orders and the COSY link, unless they rest on another mode of the block
    void KeepCalibration();        // the file of an optical block, the channel calibrations of a detector
    template <class... Member>
    void KeepMembers(Member&... members)    // of the block itself: KeepMembers(drift.quadField_kG, drift.quadRadius_cm)
    {
        (Keep([&members, value = members] { members = value; }), ...);
    }
    void Keep(std::function<void()> again);    // anything else: runs behind every restoration, in the order given
    bool KeepsSomething() const { return !kept.empty(); }

private:
    bool IsInSavedMode() const;    // section or element, and the use of a drift

    BLOCK& block;
    std::shared_ptr<const BLOCK> saved;
    std::vector<std::function<void()>> kept;
    std::vector<std::unique_ptr<BlockSnapshot>> others;
    bool released = false;
};
