#include "platform/mechanismset.h"

#include "platform/options.h"

#include <gtest/gtest.h>

TEST(MechanismSet, CountsAbrasionFissionOnceAndKeepsTheMainMechanism)
{
    int& mask = Options().MechanismMask;
    const struct { int mask, count; } cases[] = {{0, 0}, {0x70, 1}, {0x151, 3}, {0x1FF, 7}, {0xE00, 0}};
    for (const auto& c : cases) {
        mask = c.mask;
        EXPECT_EQ(CountEnabledMechanisms(), c.count) << c.mask;
    }

    Options().mechanism = Mechanism::FusionFission;
    mask = 0x5;
    EnsureMainMechanismEnabled();
    EXPECT_EQ(mask, 0x5);
    mask = 0x3;
    EnsureMainMechanismEnabled();
    EXPECT_EQ(mask, 0x4) << "the further mechanisms are dropped";

    EnableMechanism(31);
    SaveMechanismMask();
    Options().HML_show = 5;
    ResetMechanismMask();
    EnableAbrasionFission(true);
    EXPECT_EQ(mask, 0x54);
    RestoreMechanismMask();
    EXPECT_EQ(static_cast<unsigned>(mask), 0x80000004u);
    Settings() = {};
}
