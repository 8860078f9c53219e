/*
 * Test fixture that puts the global state of the program back to known values before and after
 * each test, so that no test depends on another.
 */
#pragma once

#include "beamline/blocks/block_compound.h"
#include "beamline/optics/lineoptics.h"
#include "beamline/transmissionanswers.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "platform/options.h"

#include <gtest/gtest.h>

// An empty line behind target and stripper, with default options, for 42S.
struct Line : testing::Test {
    Line() { Reset(); }
    ~Line() override { Reset(); }
    static void Reset()
    {
        Blocks() = BlockList();
        Settings() = {};
        SettingFragment() = Creglage(16, 26);
        Projectile() = Cproj();
        BeamEmittance() = BEAM(1, 5, 1, 5, 0, 0.1);
        AskTransmission() = {};
    }
    template <class Block>
    static Block& Add(BlockKind kind)
    {
        // The cast is not checked: Block has to be a class of the object that CreateBlock makes
        // for this kind.
        return *static_cast<Block*>(CreateBlock(kind));
    }
};
