// The snapshot of a block and the guard of the whole experiment. The saved document tells whether all came back.

#include "experiment/experimentguard.h"

#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocks/block_sol.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/blocks/block_wien.h"
#include "beamline/blocksnapshot.h"
#include "examplesetup.h"
#include "nucdata/proj.h"
#include "nucdata/tables/mass.h"
#include "savedtext.h"
#include "testexperiment.h"
#include "transport/registry.h"

#include <stdexcept>

namespace {

struct Guards : TestExperiment {
    Guards() { OpenExample(); }
    // Static, like Calculate, because the lambda tryOut below captures nothing and still calls
    // both. The result is dereferenced unchecked, so the example must contain a wedge.
    static BLOCK_Wedge& Wedge() { return static_cast<BLOCK_Wedge&>(*FindBlockOfKind(BlockKind::Wedge, 1)); }
    static void Calculate(int Z, int N)
    {
        RunMonitorThatNeverStops monitor;
        // The calculation is given no nucleus, only the monitor, so the current one has to be set
        // first.
        CurrentNucleus().SetBareZN(Z, N);
        CalcNucleusTransmission(monitor);
    }
};

// Something of every layer of the block's class.
void Disturb(BLOCK& block)
{
    block.SetName("tried out");
    block.planes[1].slits.SetSlits(-3, 4, false);
    // The casts give null for a block without that layer, so each kind gets just the changes that
    // its class can take.
    if (auto* layer = dynamic_cast<BLOCK_Compound*>(&block)) layer->material = Compound(79, 12);
    if (auto* optic = dynamic_cast<BLOCK_Optic*>(&block)) {
        optic->SetLength(2.5);
        optic->SetEnergy(9000);
        optic->matrix(0, 1) += 1;
    }
    if (auto* gap = dynamic_cast<RFGap*>(&block)) gap->phaseShift_deg += 30;
    if (auto* separator = dynamic_cast<BLOCK_GFS*>(&block)) separator->SetPressure(3);
    if (auto* solenoid = dynamic_cast<BLOCK_Sol*>(&block)) solenoid->solenoid.maxField += 1;
    if (auto* wedge = dynamic_cast<BLOCK_Wedge*>(&block)) {
        // A new profile object, not merely new numbers in the old one, so a restore has to bring
        // back the ownership too.
        wedge->profile = std::make_unique<CurvedProfile>();
        wedge->profile->Build(16, 10, 20);
        wedge->SetProfileMode(WedgeProfile::Curved);
    }
}

TEST_F(Guards, EveryKindOfBlockComesBackInItsPlace)
{
    for (int kind = 0; kind < BlockKindCount; ++kind) {
        SCOPED_TRACE(BlockKindNames[kind]);
        // The first two kinds are taken from the example itself. The others are created here and
        // deleted at the end of the pass, so that the next kind meets the same line of blocks.
        BLOCK& block = kind < 2 ? *FindBlockOfKind(BlockKind(kind), 1) : *CreateBlock(BlockKind(kind), "", &Wedge());
        const std::string before = SavedText();
        const BLOCK* const neighbours[2] = {block.GetPrev(), block.GetNext()};
        {
            const BlockSnapshot snapshot(block);
            Disturb(block);
            // Without a visible change in the saved text, the equality after the scope would prove
            // nothing. The snapshot restores the block when it is destroyed at the closing brace.
            EXPECT_NE(SavedText(), before);
        }
        EXPECT_EQ(SavedText(), before);
        EXPECT_EQ(block.GetPrev(), neighbours[0]);
        EXPECT_EQ(block.GetNext(), neighbours[1]);
        if (kind >= 2) DeleteBlock(&block);
    }
}

TEST_F(Guards, AProfileIsCopiedAndKeepsItsAddress)
{
    // Gives the wedge a curved profile of length 20 first, so that the snapshot has one to copy.
    // Building it anew with 100 must then be undone within the same object.
    Disturb(Wedge());
    const CurvedProfile* const profile = Wedge().profile.get();
    {
        const BlockSnapshot snapshot(Wedge());
        Wedge().profile->Build(32, 50, 100);
    }
    EXPECT_EQ(Wedge().profile.get(), profile);
    EXPECT_EQ(profile->L_mm, 20);
}

TEST_F(Guards, WhatWasConfirmedStaysUnlessItRestsOnAnotherMode)
{
    // The snapshot is taken in beam-line mode with length 1. If the mode is unchanged, the
    // confirmed length 3 survives the restore; if it was confirmed in standard mode, the length
    // goes back to 1 along with the mode. Name and slits survive in both passes.
    for (bool otherMode : {false, true}) {
        auto& drift = static_cast<BLOCK_Drift&>(*CreateBlock(BlockKind::Drift));
        drift.SetElementType(DriftMode::BeamLine);
        drift.SetLength(1);
        BlockSnapshot snapshot(drift);
        EXPECT_FALSE(snapshot.KeepsSomething());
        if (otherMode) drift.SetElementType(DriftMode::Standard);
        drift.SetName("confirmed");
        drift.SetLength(3);
        snapshot.KeepGeneralSettings();
        drift.planes[0].slits.SetSlits(-1, 2, false);
        snapshot.KeepSlits();
        // Changed after the last Keep call and never confirmed, so the restore takes it back to 0.
        drift.quadField_kG = 7;
        snapshot.Restore();

        EXPECT_EQ(drift.GetName(), "confirmed");
        EXPECT_EQ(drift.planes[0].slits.GetRight(), 2);
        EXPECT_EQ(drift.GetLength(), otherMode ? 1 : 3);
        EXPECT_EQ(drift.GetMode(), DriftMode::BeamLine);
        EXPECT_EQ(drift.quadField_kG, 0);

        drift.quadField_kG = 5;
        // After the release a restore does nothing, so the 5 stays.
        snapshot.Release();
        snapshot.Restore();
        EXPECT_EQ(drift.quadField_kG, 5);
    }
}

TEST_F(Guards, TheExperimentComesBackAlsoAfterAnError)
{
    Calculate(16, 26);
    // The address is kept as well as the rate: the guard must give back the very list that was
    // there, not an equal copy of it.
    const Ccalc* const stored = &CalculatedNuclei()[0];
    const double rate = FreshRate();
    ASSERT_GT(rate, 0);
    const std::string before = SavedText();
    Experiment().isModified = false;

    const auto tryOut = [] {
        // Lives inside the lambda, so that the exception destroys it, and thereby restores the
        // experiment, before EXPECT_THROW returns and the checks begin.
        ExperimentGuard guard;
        EXPECT_FALSE(CalculatedNuclei().nuclei.empty());
        ClearCalculatedNuclei();
        Projectile().energy_MeVu = 90;
        BeamEmittance()[0] = 3;
        SettingFragment() = Creglage(15, 25);
        Options().chargeStatesOn = true;
        SetDistributionPoints(16);
        Masses().SetMethod(1, -1, -1);
        Masses().ApplyMethod();
        TuneForSettingFragment();
        Calculate(15, 25);
        for (BLOCK* block = Blocks().First(); block; block = block->GetNext()) Disturb(*block);
        SwapBlocks(&Wedge(), Blocks().Last());
        CreateBlock(BlockKind::Dipole, "", &Blocks().Stripper());
        Wedge().SetEnabled(false);
        RecalculateOptics();
        Experiment().isModified = true;
        // Thrown last, when blocks, options, masses and results have all been changed.
        throw std::runtime_error("a full disk");
    };
    EXPECT_THROW(tryOut(), std::runtime_error);

    EXPECT_EQ(SavedText(), before);
    EXPECT_FALSE(Experiment().isModified);
    EXPECT_EQ(&CalculatedNuclei()[0], stored);
    // Compared exactly, so even a small remnant of the other masses or optics in the rate would
    // show.
    EXPECT_EQ(FreshRate(), rate);
}

TEST_F(Guards, ResultsAreCopiedSetAsideOrLeftToTheWork)
{
    using enum ExperimentGuard::Results;
    // "seen" counts the nuclei after the explicit restore, "left" those after the guard is gone.
    // Each case starts with one nucleus and adds another under the guard. Copied goes 1, 2, 1;
    // SetAside goes 0, 1 and then gets its old one back; Unguarded goes 1, 2 and stays at 2.
    const struct { ExperimentGuard::Results results; size_t seen, left; } cases[] = {
        {Copied, 1, 1}, {SetAside, 0, 1}, {Unguarded, 1, 2}};
    for (const auto& c : cases) {
        ClearCalculatedNuclei();
        Calculate(16, 26);
        const double thickness = Blocks().Target().GetThickness();
        {
            ExperimentGuard guard(c.results);
            Blocks().Target().material.SetThickness(1, ThicknessUnit::MgCm2);
            // Restoring early does not end the guard: the nucleus added afterwards is still
            // dropped at the closing brace, unless the results are unguarded.
            guard.Restore();
            EXPECT_EQ(Blocks().Target().GetThickness(), thickness);
            EXPECT_EQ(CalculatedNuclei().nuclei.size(), c.seen);
            AddCalculatedNucleus(Ccalc(15, 24));
        }
        EXPECT_EQ(CalculatedNuclei().nuclei.size(), c.left);
    }
}

}  // namespace
