/*
 * Tests the half-life calculations for alpha decay, fission, cluster and proton emission, then the
 * lookup that chooses among sources, the display units and the isomer marks. Formulas are compared
 * with hand-worked sums tightly and with measurements loosely, mostly as decimal logarithms.
 * Across these functions 1e20 seconds stands for stable or too long to matter, while NoValue means
 * that no answer exists. The options are global, so a test that changes them must put them back.
 */
#include "../tools/table.h"
#include "nucdata/decay/decaymodels.h"
#include "nucdata/decay/halflife.h"
#include "nucdata/decay/isomer.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "programfiles.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(AlphaDecay, Formulas)
{
    // 212Po, 8.954 MeV: worked out by hand
    EXPECT_NEAR(AlphaDecayLogHalfLife(8.954, 82, 1), -6.513, 0.001);
    // 82 is the charge left behind by the alpha particle, 84 - 2. The result is the logarithm of
    // seconds: -6.5 is about 0.3 microseconds.
    EXPECT_NEAR(AlphaDecayLogHalfLife(8.954, 82, 2), -6.598, 0.001);
    EXPECT_NEAR(AlphaDecayLogHalfLife(8.954, 82, 3), -6.311, 0.001);
    // Within a factor of ten of the measured 0.299 microseconds
    for (int model = 1; model <= 3; ++model) {
        EXPECT_NEAR(std::log10(CalcAlphaDecayHalfLife(Celement(84, 128), model)), -6.52, 1);
    }
    EXPECT_EQ(CalcAlphaDecayHalfLife(Celement(2, 4), 1), NoValue);
    EXPECT_EQ(CalcAlphaDecayHalfLife(Celement(84, 128), 5), NoValue);
    EXPECT_EQ(CalcAlphaDecayHalfLife(Celement(60, 84), 0), 1e20) << "144Nd, 1.9 MeV";
    // Number 4 is held to the measured value within a few percent, while formulas 1 to 3 may miss
    // it by a factor of ten.
    EXPECT_NEAR(CalcAlphaDecayHalfLife(Celement(84, 128), 4), 0.299e-6, 1e-8);
}

TEST(SpontaneousFission, Formulas)
{
    // 10^16.3 years are about 6e23 seconds, so the result is cut off at 1e20.
    EXPECT_EQ(CalcSpontaneousFissionHalfLife(Celement(92, 146), 2), 1e20);    // 10^16.3 years
    EXPECT_EQ(CalcSpontaneousFissionHalfLife(Celement(92, 146), 4), 1e20);
    EXPECT_EQ(CalcSpontaneousFissionHalfLife(Celement(92, 146), 6), NoValue);
    // 256Fm: d = 10, g = 4: 21.08 - 21.438 - 2.093 + 2.998 - 2.676 = -2.131; measured 2.9 h, 10^-3.5 years
    EXPECT_NEAR(std::log10(CalcSpontaneousFissionHalfLife(Celement(100, 156), 2) / 31556926), -2.131, 0.002);
    // 257Fm is odd: Z - 92 in the second form, an addend in the first
    EXPECT_NEAR(std::log10(CalcSpontaneousFissionHalfLife(Celement(100, 157), 3) / 31556926),
                21.08 - 17.084 - 1.335 + 1.529 - 3.332, 0.002);
    EXPECT_NEAR(SpontaneousFissionLogYears(Celement(108, 156), 2), -10.5, 1.5) << "264Hs as measured";
    // Far outside the known nuclei the result must not run down to zero, where its logarithm would
    // be infinite.
    EXPECT_GE(CalcSpontaneousFissionHalfLife(Celement(130, 150), 2), 1e-20);
    // 238Cf and 244Fm live 21 and 3.1 ms; the barrier model is good to an order of magnitude there
    EXPECT_NEAR(std::log10(CalcSpontaneousFissionHalfLife(Celement(98, 140), 5) / 0.021), 0, 1);
    EXPECT_NEAR(std::log10(CalcSpontaneousFissionHalfLife(Celement(100, 144), 5) / 0.0031), 0, 1);
}

// Radius parameters with which the measured half-lives of cluster emitters are met (Phys. Rev. C 79 (2009) 064616).
TEST(BarrierPenetration, ClusterEmitters)
{
    struct Case { const char* what; int Z, A, clusterZ, clusterA; double radius_fm, logHalfLife; };
    const Case cases[] = {
        {"222Ra, 14C",  88, 222,  6, 14, 1.0475, 11.01}, {"228Th, 20O",  90, 228,  8, 20, 1.025, 20.87},
        {"232U, 24Ne",  92, 232, 10, 24, 0.99,   21.05}, {"234U, 26Ne",  92, 234, 10, 26, 1.01,  25.06},
        {"236Pu, 28Mg", 94, 236, 12, 28, 0.981,  21.67}, {"238Pu, 30Mg", 94, 238, 12, 30, 0.986, 25.70},
        {"242Cm, 34Si", 96, 242, 14, 34, 0.981,  23.24},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const int restZ = c.Z - c.clusterZ, restA = c.A - c.clusterA;
        // The energy released is the mass excess of the parent less those of both fragments. For
        // 222Ra these are 14C and the rest 208Pb, with Z 88 - 6 = 82 and A 222 - 14 = 208.
        const double q = GetMassExcessByMethod(c.A, c.Z) - GetMassExcessByMethod(c.clusterA, c.clusterZ) -
                         GetMassExcessByMethod(restA, restZ);
        const double width = DecayHalfLifeModel2(c.clusterA, c.clusterZ, restA, restZ, 0, c.radius_fm, q)[0];
        // Half-life is the constant divided by the width at L = 0. The tolerance of 0.15 in the
        // logarithm is a factor of 1.4.
        EXPECT_NEAR(std::log10(DecayWidthConstant / width), c.logHalfLife, 0.15);
    }
}

// Both codes go through the same barrier: what differs is the reduced width, by a factor of 3/2.
TEST(BarrierPenetration, ExactAndSemiclassical)
{
    for (const double q : {0.3, 1.241, 4.0}) {
        const DecayWidths exact = DecayHalfLifeModel1(150, 70, 1, 1, 8, 1.17, q);
        const DecayWidths semiclassical = DecayHalfLifeModel2(150, 70, 1, 1, 8, 1.17, q);
        for (int L = 0; L <= 8; ++L) EXPECT_NEAR(exact[L] / semiclassical[L], 1.5, 0.08) << q << " MeV, L = " << L;
    }
    // A zero radius or a negative energy gives a width of 0, not an error, so a caller must check
    // before dividing by it.
    EXPECT_EQ(DecayHalfLifeModel1(150, 70, 1, 1, 8, 0, 1)[0], 0);
    EXPECT_EQ(DecayHalfLifeModel2(150, 70, 1, 1, 8, 1.17, -1)[0], 0);
}

TEST(ProtonEmission, ByOrbitalAndOptions)
{
    const Celement lutetium151(71, 80);
    // Taken before the options change, as the reference for the calls below.
    const double ownOrbital = CalcProtonEmissionHalfLife(lutetium151);    // h11/2: L = 5
    // The option holds L + 1: 1 means L = 0, and 6 means L = 5, which must repeat the nucleus's
    // own orbital exactly. The default leaves the choice to the nucleus.
    Options().protonL1 = 1;
    EXPECT_LT(CalcProtonEmissionHalfLife(lutetium151), ownOrbital * 1e-2) << "no centrifugal barrier";
    Options().protonL1 = 6;
    EXPECT_DOUBLE_EQ(CalcProtonEmissionHalfLife(lutetium151), ownOrbital);
    Options().protonUse = 2;
    EXPECT_EQ(CalcProtonEmissionHalfLife(lutetium151), 1e20);
    // The last two calls need the defaults again, since protonUse 2 gave 1e20 even for a proton
    // emitter.
    Options() = {};
    EXPECT_NEAR(std::log10(ownOrbital), -0.9, 1.5);    // measured 0.127 s
    EXPECT_EQ(CalcProtonEmissionHalfLife(Celement(82, 126)), 1e20);
    EXPECT_EQ(CalcProtonEmissionHalfLife(Celement(3, 1)), NoValue) << "4Li is above its barrier";
}

TEST(HalfLife, Sources)
{
    EXPECT_NEAR(GetHalfLife(Celement(27, 33), 0), 5.2711 * 3.154e7, 1e5);    // 60Co
    EXPECT_EQ(GetHalfLife(Celement(82, 126), 2), 1e20);
    EXPECT_NEAR(FindDatabaseHalfLife(Celement(82, 126)).abundance, 52.4, 0.1);
    EXPECT_EQ(GetHalfLifeFromSource(Celement(2, 3), HalfLifeSource::BetaTable, true), NoValue);
    EXPECT_EQ(GetHalfLife(Celement(2, 3), 1), NoValue) << "5He is unbound";
    EXPECT_EQ(GetHalfLifeFromSource(Celement(82, 126), 7), NoValue);

    // The mode is overwritten by the call, so it is set to 16 again each time. It comes back as 1
    // for stable 56Fe, 0 for 26O with half-life 0, and 5 for 212Po, which decays by alpha
    // emission.
    int mode = 16;
    EXPECT_EQ(GetPartialHalfLife(26, 30, mode), 1e20);
    EXPECT_EQ(mode, 1);
    mode = 16;
    EXPECT_EQ(GetPartialHalfLife(8, 18, mode), 0);
    EXPECT_EQ(mode, 0);
    mode = 16;
    EXPECT_NEAR(GetPartialHalfLife(84, 128, mode), 0.299e-6, 1e-8);
    EXPECT_EQ(mode, 5);
}

TEST(HalfLife, DisplayUnits)
{
    struct Case { double seconds, value; const char* unit; };
    // The values -776 and -777 are marks, not times: too short to show, and stable. The latter
    // applies to 2e20 seconds but not yet to 5e19, which is 5e19 / 3.154e7 = 1.585e12 years.
    const Case cases[] = {{90, 1.5, "m"},        {3.154e7, 1, "y"},        {5e-22, -776, "ys"}, {2e20, -777, "stable"},
                          {5e19, 1.58529, "Ty"}, {0.0021, 2.1, "ms"},      {1e-20, 10, "zs"}};
    for (const Case& c : cases) {
        double value = 0;
        EXPECT_STREQ(HalfLifeToDisplayUnit(c.seconds, value), c.unit);
        EXPECT_NEAR(value, c.value, 1e-5);
    }
}

TEST(IsomerMarks, StandAtTheNucleiOfTheTable)
{
    std::map<int, int> isomers;
    // A nucleus can have several rows in the table, but the marks hold one record for each nucleus
    // with their number.
    for (const Row& row : ReadTable(SourceFolder() + "data/isomers.tsv")) ++isomers[Celement(Int(row.at("Z")), Int(row.at("N"))).GetCode()];
    // The sizes are compared first because isomers[mark.code] below adds a zero for an unknown
    // code and would change the size.
    EXPECT_EQ(IsomerFlags().size(), isomers.size());
    for (const IsomerFlag& mark : IsomerFlags()) EXPECT_EQ(mark.number, isomers[mark.code]) << mark.code;
    EXPECT_EQ(FindInNuclideList(Celement(4, 5)), -1) << "9Be has none";
}
