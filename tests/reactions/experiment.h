#pragma once

#include <gtest/gtest.h>

#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"

// A beam on a thin beryllium target with all options at their defaults, as every test of the reaction models starts.
struct ReactionTest : testing::Test {
    ReactionTest()
    {
        Settings() = {};
        SetTarget(4, 100);
        ConnectTargetMaterial(+[]() -> const Compound& { return target; });
    }
    ~ReactionTest() override
    {
        Settings() = {};
        Projectile() = Cproj();
    }

    static void SetBeam(int a, int z, double energy_MeVu)
    {
        Projectile() = Cproj(z, a - z, z, energy_MeVu, 1, IntensityUnit::pnA);
    }
    static void SetTarget(int z, double thickness_mgcm2) { target = Compound(z, thickness_mgcm2, ThicknessUnit::MgCm2Path); }

    inline static Compound target{4, 100, ThicknessUnit::MgCm2Path};
};
