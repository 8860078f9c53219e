/*
 * Changes beam, target, stripper or options and runs the checks again, then compares what they
 * adjusted and what they told a scripted user. The checks remember the last state, so many tests
 * run them twice: the first run may speak, the second must stay silent. Setup and options are
 * global, so they are made anew for each test before the fixture takes references into the blocks.
 * Clear the heard messages after a preparing run, because whole lists of messages are compared.
 */
#include "app/setupchecks.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/optics/lineoptics.h"
#include "experiment/changes.h"
#include "experiment/experimentstate.h"
#include "nucdata/collision/fusioncompound.h"
#include "platform/mechanismset.h"
#include "platform/options.h"
#include "scripteduser.h"

#include <gtest/gtest.h>

struct DefaultSetup {
    DefaultSetup()
    {
        CreateDefaultSetup();
        Options() = {};
    }
};

// DefaultSetup is a base and not a member so that it runs before target and stripper are bound;
// they refer to blocks that it creates.
struct Checks : testing::Test, DefaultSetup {
    Checks()
    {
        Projectile() = Cproj(20, 28, 20, 5, 1, IntensityUnit::pnA);
        checks.Run(user);
        // The first run may speak about the new beam. What is heard from here on belongs to the
        // test.
        user.heard.clear();
    }
    ScriptedUser user;
    SetupChecks checks;
    Compound& target = Blocks().Target().material;
    Compound& stripper = Blocks().Stripper().material;
};

TEST_F(Checks, CompoundNucleusFollowsBeamAndTarget)
{
    target.SetIngredientZ(0, 28);
    checks.Run(user);
    // 20 protons of the beam and 28 of the target make 48.
    EXPECT_EQ(FusionCompound().GetZ(), 48);
    EXPECT_TRUE(user.heard.empty());

    // There is no nucleus with 184 protons. It matters once fusion is asked for, and is told once.
    Projectile().Set(92, 146);
    target.SetIngredientZ(0, 92);
    checks.Run(user);
    EXPECT_TRUE(user.heard.empty());
    Options().mechanism = Mechanism::FusionResidue;
    checks.Run(user);
    checks.Run(user);
    EXPECT_EQ(user.heard, std::vector<std::string>{"This compound nucleus doesn't exist! | \"KOVA++\" -  Attention!"});
}

TEST_F(Checks, StripperTiltsWithTheTargetWhenTheyAreHeldTogether)
{
    stripper.SetThickness(1, ThicknessUnit::MgCm2);
    target.SetAngle(30);
    checks.Run(user);
    EXPECT_EQ(stripper.GetAngle(), 0);

    Options().holdAngles = 1;
    checks.Run(user);
    EXPECT_EQ(stripper.GetAngle(), 30);
    EXPECT_EQ(user.heard,
              std::vector<std::string>{"Angle of stripper has been changed! | See menu 'Options->Preferences'"});
}

// The regions that a calculation found are lost with the beam, whether fission is the main reaction or a further one.
TEST_F(Checks, TellsThatTheRegionsOfFissionStartedAnew)
{
    Projectile() = Cproj(92, 146, 92, 200, 1, IntensityUnit::pnA);
    for (const int mechanism : {Mechanism::AbrasionFissionLow, Mechanism::Fragmentation}) {
        Options().mechanism = mechanism;
        ResetMechanismMask();
        EnableAbrasionFission(true);
        // 200 sets the starting point and its messages are dropped. The step to 230 must give the
        // one message, the second 230 none.
        for (const double energy_MeVu : {200., 230., 230.}) {
            Projectile().energy_MeVu = energy_MeVu;
            checks.Run(user);
            if (energy_MeVu == 200) user.heard.clear();
        }
        EXPECT_EQ(user.heard, std::vector<std::string>{"AF exctiation energy regions have been changed due to "
                                                       "modifications in the beam-target combination. | Check AF "
                                                       "settings"})
            << mechanism;
    }
    // The main mechanism is fragmentation after the loop, so no fission is left and another beam
    // energy changes nothing worth telling.
    EnableAbrasionFission(false);
    user.heard.clear();
    Projectile().energy_MeVu = 300;
    checks.Run(user);
    EXPECT_TRUE(user.heard.empty());
}

TEST_F(Checks, TellsOfALineWithoutFiniteDispersion)
{
    auto* quadrupole = static_cast<BLOCK_Drift*>(CreateBlock(BlockKind::Drift));
    quadrupole->SetLength(1);
    quadrupole->StoreMode(DriftMode::Multipole);
    // Good, bad, bad, good: one message for the whole bad stretch, none for the good ends.
    for (double field_kG : {5., -1e9, -1e9, 5.}) {
        quadrupole->quadField_kG = field_kG;
        // The field reaches the dispersion in two steps, first the matrix of the block and then
        // that of the line, so both have to be calculated before the check.
        quadrupole->UpdateMultipoleMatrix();
        RecalculateOptics();
        checks.CheckDispersion(user);
    }
    EXPECT_EQ(user.heard, std::vector<std::string>{"Momentum Dispersion is wrong! Check! | Probable Error!"});
}

TEST_F(Checks, FissionRegionsStartAgainForAnotherBeam)
{
    Options().mechanism = Mechanism::AbrasionFissionLow;
    Projectile() = Cproj(92, 146, 92, 1000, 1, IntensityUnit::pnA);
    checks.Run(user);
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_NE(user.heard[0].find("Check AF settings"), std::string::npos);
    checks.Run(user);
    EXPECT_EQ(user.heard.size(), 1u);
}
