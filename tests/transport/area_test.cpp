#include "transport/area.h"

#include "ca48line.h"
#include "reactions/secondaryreactions.h"

#include <gtest/gtest.h>

// The beam is in no table of secondary reactions, and the lowest corner of this area does not exist.
TEST(Area, SecondaryReactionsAreCalculatedOnce)
{
    const Ca48Line line(0);
    Options().SecondaryReactions = 1;
    SecondaryReactionMemory().Clear();
    ClearCalculatedNuclei();
    RunMonitorThatNeverStops monitor;
    int tables = 0;
    const AreaHooks hooks{.chooseRange = [&](Celement&) { return ++tables > 0; }};
    EXPECT_EQ(CalcArea(Projectile(), Celement(6, 26), monitor, hooks), AreaEnding::Finished);
    EXPECT_EQ(tables, 1);
    const int sulphur = FindCalculatedElement(Celement(16, 26));
    ASSERT_GE(sulphur, 0);
    EXPECT_GT(CalculatedNuclei()[sulphur].GetOfBlock(Blocks().Target(), BlockColSecondaryReactions), 1.01);

    CurrentNucleus().SetBareZN(15, 26);
    EXPECT_TRUE(CalcNucleusAllMechanisms(monitor, hooks));
    EXPECT_EQ(tables, 1);
    const AreaHooks refusing{.chooseRange = [](Celement&) { return false; }};
    EXPECT_EQ(CalcArea(Projectile(), Celement(6, 20), monitor, refusing), AreaEnding::Refused);
    SecondaryReactionMemory().Clear();
}
