#pragma once

#include "beamline/block_compound.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"

// A beam on a thin beryllium target with all options at their defaults, as every test of the reaction models starts.
struct ReactionTest : testing::Test {
    ReactionTest()
    {
        Settings() = {};
        SetTarget(4, 100);
        TargetMaterial = [this]() -> const Compound& { return target; };
    }
    ~ReactionTest() override
    {
        Settings() = {};
        Projectile() = Cproj();
        TargetMaterial = old;
    }

    void SetBeam(int a, int z, double energy_MeVu) { Projectile() = Cproj(z, a - z, z, energy_MeVu, 1, IntensityUnit::pnA); }
    void SetTarget(int z, double thickness_mgcm2) { target = Compound(z, thickness_mgcm2, ThicknessUnit::MgCm2Path); }

    Compound target;
    std::function<const Compound&()> old = TargetMaterial;
};
