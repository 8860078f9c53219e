#pragma once

#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"

#include <gtest/gtest.h>

// A beam on a target for each test: 48Ca at 140 MeV/u on beryllium unless it sets others. Default settings before and
// after it.
struct BeamOnTarget : testing::Test {
    BeamOnTarget()
    {
        Settings() = {};
        ConnectTargetMaterial(+[]() -> const Compound& { return target; });
        SetBeam(20, 28, 140);
        SetTarget(4, 9);
    }
    ~BeamOnTarget() override
    {
        Settings() = {};
        Projectile() = Cproj();
    }

    static void SetBeam(int Z, int N, double energy_MeVu) { Projectile() = Cproj(Z, N, Z, energy_MeVu, 1, IntensityUnit::pnA); }
    static void SetTarget(int Z, int A, double thickness_mgcm2 = 100)
    {
        target = Compound(Z, thickness_mgcm2, ThicknessUnit::MgCm2);
        target.SetIngredientMass(0, A);
    }
    static inline Compound target{4};
};
