#include "evaporation/pickupmodel.h"

#include "beamontarget.h"
#include "evaporation/initialsetstatistics.h"
#include "platform/files.h"
#include "programfiles.h"

#include <algorithm>
#include <cmath>

using Pickup = BeamOnTarget;

static PickupChannel Find(const std::vector<PickupChannel>& channels, int dN, int dZ)
{
    EXPECT_EQ(std::ranges::count_if(channels, [&](auto& c) { return c.dN == dN && c.dZ == dZ; }), 1);
    return *std::ranges::find_if(channels, [&](auto& c) { return c.dN == dN && c.dZ == dZ; });
}

TEST_F(Pickup, ChannelsByHand)
{
    SetBeam(18, 22, 140);
    const std::vector<PickupChannel> channels = PickupModel(100);
    const PickupChannel exchange = Find(channels, -2, 1);
    EXPECT_NEAR(exchange.abrasionFactor, 22. * 21 / (40 * 39), 1e-12);
    EXPECT_NEAR(exchange.pickupFactor, 4. / 9, 1e-12);
    EXPECT_NEAR((exchange.lower_MeV + exchange.upper_MeV) / 2, 10 + 2 * 11 + 7, 1e-9);
    EXPECT_NEAR(exchange.upper_MeV - exchange.lower_MeV, 2.356 * 0.64 * std::sqrt(2 * 121 + 49), 1e-9);

    // radii 3.851 and 2.287 fm, beta 0.4942: x = 0.4143
    const PickupChannel neutron = Find(channels, 1, 0);
    EXPECT_EQ(neutron.abrasionFactor, 1);
    EXPECT_NEAR(neutron.poissonFactor, 0.4143 * std::exp(-0.4143), 2e-4);
    EXPECT_GT(Find(channels, 5, 4).crossSection_mb, 0) << "all of 9Be";
    EXPECT_EQ(Find(channels, 0, 5).crossSection_mb, 0) << "more protons than it has";
}

TEST_F(Pickup, EveryChannelIsANucleusAndTogetherTheyGiveTheTotal)
{
    for (const Celement& beam : {Celement(3, 4), Celement(1, 0), Celement(92, 146)})
        for (int mode : {1, 2, 3}) {
            SCOPED_TRACE(beam.GetName() + ", mode " + std::to_string(mode));
            SetBeam(beam.GetZ(), beam.GetN(), 50);
            Options().pickupMode = mode;
            const InitialSetStatistics set(GetPickupSet(PickupModel(250)));
            EXPECT_NEAR(set.sum_mb, 250, 1e-9);
            EXPECT_GE(set.minZ, 1);
            EXPECT_GE(set.minN, 0);
        }
    Options().pickupLambda = 0;
    EXPECT_TRUE(GetPickupSet(PickupModel(250)).empty());
}

TEST_F(Pickup, GeometricalCrossSectionsIgnoreTheTotal)
{
    Options().pickupCrossSection = 0;
    const double one_mb = Find(PickupModel(1), 1, 0).crossSection_mb;
    EXPECT_EQ(Find(PickupModel(250), 0, 1).crossSection_mb, one_mb) << "the same ring of the target";
    EXPECT_GT(one_mb, 30);
    EXPECT_LT(one_mb, 1500);    // all reactions of 48Ca with 9Be
    EXPECT_EQ(Projectile().GetName(), "48Ca");
}

TEST_F(Pickup, WroteTheShippedExample)
{
    SetBeam(18, 22, 140);
    const std::string text = MakePickupFileText(GetPickupSet(PickupModel(100)), 100);
    EXPECT_TRUE(text.starts_with("! 40Ar(140.0 MeV/u) + Be -> pickup\n"));
    EXPECT_EQ(ReadTextFile(SourceFolder() + "data/package/CrossSections/ar40_pickup.csev"), text);
}
