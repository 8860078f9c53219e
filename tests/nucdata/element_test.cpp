/*
 * Tests how nuclei, fragments with a charge for each section, and beams are built, read from text,
 * named and converted. Missing or impossible input is replaced by a usable nucleus or charge, so
 * the tables mainly show what odd input turns into. The number and electrons of the sections come
 * from the shared options, which a fixture sets and resets. The beam tests check that intensities
 * agree in different units.
 */
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "platform/options.h"

#include <gtest/gtest.h>

TEST(Element, SetKeepsWithinWhatExists)
{
    // For N, -1 asks for the standard isotope, and for Q it asks for the bare ion. Only when
    // strict is off may Z be 0.
    struct Case { const char* what; int Z, N, Q; bool strict; int z, a, q; };
    const Case cases[] = {
        {"photon",                                  0, -1, -1, false,  0,   0,  0},
        {"the same asked for strictly is hydrogen", 0, -1, -1, true,   1,   1,  1},
        {"neutron",                                 0,  1, -1, false,  0,   1,  0},
        {"standard isotope of chlorine",           17, -1, -1, true,  17,  35, 17},
        {"of copper, 63.546",                      29, -1, -1, true,  29,  64, 29},
        {"of uranium",                             92, -1, -1, true,  92, 238, 92},
        {"charge kept",                            20, 28, 18, true,  20,  48, 18},
        {"beyond the tables",                     203, 300, -1, true, 203, 503, 203},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const Celement nucleus(c.Z, c.N, c.Q, c.strict);
        EXPECT_EQ(nucleus.GetZ(), c.z);
        EXPECT_EQ(nucleus.GetA(), c.a);
        EXPECT_EQ(nucleus.GetQ(), c.q);
    }
    EXPECT_EQ(Celement(203, 300).GetName(), "503K3");
    // Beyond the tables a mass must still come out, as other code divides by it or multiplies with
    // it.
    EXPECT_GT(Celement(203, 300).GetElementMass(), 500);
}

TEST(Element, ParseAndName)
{
    struct Case { const char* text; int Z, A, Q; };
    // A number behind the symbol is the charge, so "u35" is 238U with charge 35. But "312C6" has
    // the symbol C6, while the plus in "12C6+" makes the 6 a charge. "n" is nitrogen, an unknown
    // symbol gives Z 1 with the mass kept, empty text gives 1H, and a mass number too long is cut
    // to 9999.
    const Case cases[] = {
        {"238U", 92, 238, 92}, {"U", 92, 238, 92},   {"u35", 92, 238, 35},   {"U 35", 92, 238, 35},
        {"12C6+", 6, 12, 6},   {"12C 5+", 6, 12, 5}, {"  48ca20+;x", 20, 48, 20}, {"12Xx", 1, 12, 1},
        {"n", 7, 14, 7},       {"", 1, 1, 1},        {"0", 1, 1, 1},         {"312C6", 126, 312, 126},
        {"132Sn50+", 50, 132, 50}, {"99999999999He", 2, 9999, 2},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.text);
        Celement nucleus;
        nucleus.Parse(c.text);
        EXPECT_EQ(nucleus.GetZ(), c.Z);
        EXPECT_EQ(nucleus.GetA(), c.A);
        EXPECT_EQ(nucleus.GetQ(), c.Q);
    }

    EXPECT_EQ(Celement(6, 6).GetName(), "12C");
    // A one-digit mass gets a leading blank, so names line up in columns; the second argument pads
    // at the end instead.
    EXPECT_EQ(Celement(2, 2).GetName(), " 4He");
    EXPECT_EQ(Celement(6, 6).GetName(0, true), "12C ");
    EXPECT_EQ(Celement(92, 146).GetName(1), "238U92+");
    EXPECT_EQ(Celement(92, 146).GetName(10), "$238$U");
    // The third argument appends how the nucleus was made, with a shorter mark when 100 is added.
    EXPECT_EQ(Celement(92, 146).GetName(0, false, 3), "238U_CoulFis");
    EXPECT_EQ(Celement(92, 146).GetName(0, false, 103), "238U$CF$");
    EXPECT_EQ(Celement(92, 146).GetName(0, false, 777), "238U[beam]");
    EXPECT_EQ(Celement(0, 1, -1, false).GetName(), " 1n");
    EXPECT_EQ(Celement(0, 0, -1, false).GetName(), "gamma");
}

// Every nucleus survives its own name, also those whose symbol ends in a digit.
TEST(Element, NameReadBack)
{
    for (int Z = 1; Z <= MaxZ; ++Z) {
        // About one and a half neutrons per proton and three electrons left: Z 92 gives N 138 and
        // charge 89. The charge stays at least 1 for the lightest.
        const Celement nucleus(Z, Z + Z / 2, std::max(1, Z - 3));
        Celement read;
        read.Parse(nucleus.GetName(1));
        EXPECT_TRUE(read.IsSameIon(nucleus)) << nucleus.GetName(1);
    }
}

class Sections : public testing::Test {
protected:
    void SetUp() override
    {
        Options().chargeSectionCount = 3;
        Options().sectionElectrons = {0, 1, 30};
    }
    // The options outlive a test, so they go back to their defaults.
    void TearDown() override { Options() = {}; }
};

TEST_F(Sections, SettingFragmentNames)
{
    Creglage fragment(20, 28);
    fragment.Parse("48Ca 20+ 19+ 18+");
    // The first argument sets the style: 2 joins the first and last charge, 3 lists them, 4 puts
    // blanks between them, and 12 is style 2 with $ marks.
    EXPECT_EQ(fragment.GetName(2), "48Ca20+..18+");
    EXPECT_EQ(fragment.GetName(3), "48Ca20+19+18+");
    EXPECT_EQ(fragment.GetName(4), "48Ca 20+ 19+ 18+");
    EXPECT_EQ(fragment.GetName(12), "$48$Ca$20+$$..$$18+$");
    EXPECT_EQ(fragment.GetName(3, false, 1), "48Ca_FusRes 20+19+18+");

    // Two charges for three sections: the third comes out as 16+, bare sulphur.
    fragment.Parse("42S  16+ 14+");
    EXPECT_EQ(fragment.GetName(4, true), "42S  16+ 14+ 16+");
}

TEST_F(Sections, ChargesFollowTheOptions)
{
    Creglage fragment(20, 28);
    fragment.SetChargesFromStrippers();
    // The charge is Z less the electrons of the section, 20 - 1 = 19.
    EXPECT_EQ(fragment.GetCharge(1), 19);
    EXPECT_EQ(fragment.GetCharge(2), 20) << "it cannot have 30 electrons";
    // A charge above Z is cut down to Z.
    fragment.SetAllCharges(50);
    EXPECT_EQ(fragment.GetCharge(2), 20);

    // The fragment asks the options on each call, so the new count holds without setting it up
    // again.
    Options().chargeSectionCount = 2;
    EXPECT_EQ(fragment.GetNumChargeStates(), 2);
    EXPECT_EQ(fragment.GetCharge(1), 20);
}

TEST(Projectile, IntensityUnits)
{
    Cproj beam(20, 28, 20, 140, 1, IntensityUnit::pnA);
    // One pnA of ions with charge 20 is 20 enA. Divided by 1.6e-19 C, 1e-9 A give 6.25e9 ions per
    // second, and 48 * 140 MeV = 6720 MeV per ion make 6.72 W.
    EXPECT_DOUBLE_EQ(beam.GetIntensity(IntensityUnit::enA), 20);
    EXPECT_DOUBLE_EQ(beam.GetIntensity(IntensityUnit::pps), 6.25e9);
    EXPECT_NEAR(beam.GetIntensity(IntensityUnit::kW), 0.00672, 1e-9);

    beam.SetIntensity(0.00672, IntensityUnit::kW);
    EXPECT_NEAR(beam.GetIntensity(IntensityUnit::pnA), 1, 1e-9);
    // The intensity stays fixed in the unit in which it was set, here kW, and the others follow
    // from the present energy.
    beam.energy_MeVu = 70;    // half the energy: twice the ions for the same power
    EXPECT_NEAR(beam.GetIntensity(IntensityUnit::pnA), 2, 1e-9);

    beam.SetIntensity(1.5e9, IntensityUnit::pps);
    EXPECT_EQ(beam.GetIntensityText(), "1.5e+9 pps");
    EXPECT_EQ(beam.GetTitle(1), "48Ca (70 MeV/u)");
}
