/*
 * Covers the lookup tables around the chart of nuclides: shell levels, the map of isotope codes,
 * conversion between plot axes and nuclei, the search in the nuclide database, and isomers. Most
 * tests go there and back, such as writing a map and reading it again or turning a nucleus into
 * two axis values and recovering it. The databases keep a current record, which a search moves, so
 * results must not depend on where an earlier call left it. Keys again have the form 1000 Z + N.
 */
#include "nucdata/decay/isomer.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/nuclideaxes.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "nucdata/tables/shell.h"
#include "nucdata/userfiles.h"
#include "platform/dbase.h"
#include "platform/novalue.h"
#include "platform/options.h"

#include <cmath>

using Maps = UserFiles;
using Isomers = TestExperiment;

TEST(Shell, LevelOfNucleon)
{
    struct Case { int nucleon; const char* text; int l; };
    // The number in brackets is the place within the level and its capacity 2j + 1. Nucleon 20 is
    // the last of four in d 3/2, and nucleon 21 therefore opens f 7/2 with its eight places.
    const Case cases[] = {{1, "1 s 1/2     [1/2]", 0},   {20, "1 d 3/2     [4/4]", 2}, {21, "1 f 7/2     [1/8]", 3},
                          {126, "1 i 13/2     [14/14]", 6}, {200, "2 h 11/2     [2/12]", 5}};
    for (const Case& c : cases) {
        const std::optional<SubLevel> level = Shell::GetLevelOfNucleon(c.nucleon);
        // Stops the test here, because the next lines dereference the level.
        ASSERT_TRUE(level);
        EXPECT_EQ(level->GetText(), c.text);
        EXPECT_EQ(level->GetOrbitalL(), c.l);
    }
    EXPECT_FALSE(Shell::GetLevelOfNucleon(0));
    // The levels hold 200 nucleons, counted from 1, so 0 and 201 lie just outside at either end.
    EXPECT_FALSE(Shell::GetLevelOfNucleon(201));
}

TEST_F(Maps, ReadWriteAndLookUp)
{
    IsotopeMap map;
    WriteWholeFile(InUserBin("map.iso"), "0@\n1\n01\n");
    // Lines are Z and characters are N, counted from 0. Lines may be of different length, and the
    // result is the number of cells read: 2 + 1 + 2 = 5.
    EXPECT_EQ(map.Read(InUserBin("map.iso")), 5);
    EXPECT_EQ(map.Get(0, 0), -1);
    EXPECT_EQ(map.Get(0, 1), IsotopeCode::Unknown);
    EXPECT_EQ(map.Get(2, 1), IsotopeCode::Stable);
    // A place outside the chart, Z above 200 or N above 500, answers with 0 and does not touch the
    // array.
    EXPECT_EQ(map.Get(201, 0), 0);
    EXPECT_EQ(map.Get(5, 501), 0);
    EXPECT_EQ(map.Read(InUserBin("missing.iso")), -1);
    EXPECT_EQ(map.Get(2, 1), IsotopeCode::Stable) << "a missing file leaves the map as it was";

    // The far corner of the chart has to be stored, whereas the next call lies beyond it and must
    // have no effect.
    map.Set(200, 500, 18);
    map.Set(201, 0, 5);
    ASSERT_TRUE(map.Write(InUserBin("map.iso")));
    IsotopeMap again;
    // Writing fills up the short lines: the file has a cell for each of the 201 x 501 places, and
    // the code 18 takes a single one.
    EXPECT_EQ(again.Read(InUserBin("map.iso")), 201 * 501);
    EXPECT_EQ(again.Get(200, 500), 18);
    EXPECT_EQ(again.Get(2, 1), IsotopeCode::Stable);
    EXPECT_EQ(again.Get(0, 1), 0) << "the first line stands for no element";

    // Codes index tables of names and colours.
    WriteWholeFile(InUserBin("map.iso"), "\xEF\xBB\xBF" "0@\n1!1\n");
    EXPECT_EQ(again.Read(InUserBin("map.iso")), 5) << "an editor's mark of UTF-8 is no cell";
    // A character that stands for no code becomes None, so that whatever is looked up by the code
    // stays within its table.
    EXPECT_EQ(again.Get(1, 1), IsotopeCode::None);
}

TEST_F(Maps, ReachableIsotopes)
{
    WriteIsotopeTable();
    const Celement unknown(10, 40);
    SetIsotopeCode(unknown, IsotopeCode::Unknown);
    // The rate files are looked for below the program's directory. Pointing it to the user's one
    // lets the test supply a file of its own.
    Paths().programBinDir = Paths().userBinDir;
    EXPECT_LT(MarkReachableIsotopes(2, 1), 1);
    std::filesystem::create_directories(InUserBin("rates"));
    WriteWholeFile(InUserBin("rates/VEDO_rate.cs"), "10 40 1e-5\n");
    EXPECT_GE(MarkReachableIsotopes(2, 1), 1);    // 1e-5 pps x 172800 s = 1.7 ions
    EXPECT_EQ(GetMapCode(unknown), IsotopeCode::Reachable);
    // The same 1.7 ions are fewer than the 2 now asked for, so the mark set before must be
    // withdrawn again.
    MarkReachableIsotopes(2, 2);
    EXPECT_EQ(GetMapCode(unknown), IsotopeCode::Unknown);
}

TEST(Chart, NuclideFromAxes)
{
    struct Case { int kind1, kind2, value1, value2, code; };
    // From A = 13 and N - Z = 2 follows N = 7.5, hence no nucleus. A = 14 gives N = 8 and Z = 6.
    // With N - Z = 44 and N - 2Z = -38 the difference is Z = 82. Twice the same axis determines
    // nothing.
    const Case cases[] = {
        {Axis::A, Axis::NminusZ, 13, 2, -777},   {Axis::A, Axis::NminusZ, 14, 2, 6008}, {Axis::Z, Axis::A, 82, 208, 82126},
        {Axis::Z, Axis::Z, 1, 1, -777},          {Axis::NminusZ, Axis::Nminus2Z, 44, -38, 82126},
        {Axis::Nminus2Z, Axis::A, -38, 208, 82126}, {Axis::SumA, Axis::N, 208, 82, 82126}, {Axis::Z, Axis::N, 0, 5, -777},
    };
    for (const Case& c : cases) EXPECT_EQ(NuclideCodeFromAxes(c.kind1, c.kind2, c.value1, c.value2), c.code);

    // Whatever two axes a plot has, its points are the nuclei it was made from.
    for (int kind1 = 0; kind1 < 5; ++kind1) {
        for (int kind2 = 0; kind2 < 5; ++kind2) {
            if (kind1 == kind2) continue;
            for (const int code : {20028, 82126, 41051}) {
                const int Z = code / 1000, N = code % 1000;
                EXPECT_EQ(NuclideCodeFromAxes(kind1, kind2, AxisValue(Z, N, kind1), AxisValue(Z, N, kind2)), code);
            }
        }
    }
    EXPECT_EQ(CountAxisValues({1, 10, 0, 0}), 10);
    // The last number selects a parity: 0 takes all ten values from 1 to 10, while 1 and 2 leave
    // five each.
    EXPECT_EQ(CountAxisValues({1, 10, 0, 1}), 5);
    EXPECT_EQ(CountAxisValues({1, 10, 0, 2}), 5);
}

TEST(Chart, RangeOfALine)
{
    const auto tinAndUnbound = [](const Celement& nucleus) {
        return nucleus.GetZ() != 50 ? 0 : nucleus.GetN() < 55 ? IsotopeCode::Unbound : nucleus.GetN() <= 80 ? 1 : 0;
    };
    ChartLine line{Axis::Z, Axis::N};
    FindAxisRange(line, 50, tinAndUnbound);
    EXPECT_EQ(line.lower, 55);
    // The last isotope with a code has N = 80, and the upper end lies one above it. The lower end
    // is the first bound one itself.
    EXPECT_EQ(line.upper, 81);
    // The flag lets unbound nuclei count too, which moves the lower end from 55 down to 1.
    FindAxisRange(line, 50, tinAndUnbound, true);
    EXPECT_EQ(line.lower, 1);
    FindAxisRange(line, 51, tinAndUnbound);
    // A line without any nucleus is told by a lower end one above the upper.
    EXPECT_EQ(line.lower, line.upper + 1);
}

TEST(NuclideDatabase, FindsEveryRecordFromEverywhere)
{
    const DBF& nuclides = NuclideDatabase();
    ASSERT_GT(nuclides.count, 3000);
    for (const int start : {1, nuclides.count / 3, nuclides.count}) {
        for (const int record : {1, 2, nuclides.count / 2, nuclides.count - 1, nuclides.count}) {
            // Moves the current record to the first, a third of the way or the last before each
            // search, so that both directions and both ends are tried.
            d_getrec(NuclideDatabase(), start);
            Celement nucleus(1, 0, -1, false);
            nucleus.SetFromCode(static_cast<int>(d_getnum(nuclides, record, 1)));
            EXPECT_EQ(FindNuclideInDatabase(nucleus), record);
        }
    }
    EXPECT_FALSE(IsInNuclideDatabase(Celement(130, 200)));
    EXPECT_FALSE(IsInNuclideDatabase(Celement(50, 300)));
}

TEST_F(Isomers, DecayFraction)
{
    Settings().gammaDetector.start = 0;
    Settings().gammaDetector.gate = 20;
    IsomerLevel level;
    level.halfLife_us = 1;
    level.isomericRatio = 0.5;
    level.intensity = 0.8;
    // Both times are in ns: 1000 in the laboratory and 500 in the ion's own frame. Only the second
    // one counts for the decay, half of the half-life of 1 microsecond.
    level.UpdateDecayFraction({{3, {1000, 500}}});    // at gamma = 2
    EXPECT_DOUBLE_EQ(level.flightTime_us, 1);
    EXPECT_NEAR(level.decayFraction, 0.70716, 1e-5);    // exp(-0.693 x 0.5)
    // Isomeric ratio times intensity, 0.5 x 0.8. The loss in flight is kept apart in the decay
    // fraction.
    EXPECT_DOUBLE_EQ(level.population, 0.4);
}

TEST_F(Isomers, StoreKeepsEachNucleusOnce)
{
    // 54Fe has a well-known isomer of 0.36 microseconds.
    IsomerStore store;
    const Celement iron(26, 28);
    // The store receives a function instead of the arrivals themselves. Both times are equal here,
    // so there is no time dilation to allow for.
    const auto arriving = [](double rate_pps, double time_ns) {
        return [=] { return IsomerArrivals{{rate_pps, {time_ns, time_ns}}}; };
    };
    // Negative results are reasons for a refusal: -1 for a rate of zero and, further below, -3 for
    // a nucleus without a known isomer.
    EXPECT_EQ(store.Register(iron, arriving(0, 300)), -1);
    const int index = store.Register(iron, arriving(5, 600));
    ASSERT_GE(index, 0);
    // Must be taken now, because registering the same nucleus again replaces its arrivals in the
    // same place.
    const double old = store.GetIsomers()[index].SumLevelValues();
    EXPECT_EQ(store.Register(iron, arriving(10, 300)), index);
    EXPECT_EQ(store.Register(Celement(20, 20), arriving(10, 300)), -3);
    const Cisomer& isomer = store.GetIsomers()[index];
    EXPECT_EQ(isomer.GetIonRate(), 10);
    // 300 ns less in flight with a half-life of 0.364 microseconds leave 2^(0.3/0.364) = 1.77
    // times as many.
    EXPECT_NEAR(isomer.SumLevelValues() / old, std::exp2(0.3 / 0.364), 0.02) << "younger by 300 ns";
    ASSERT_GT(isomer.GetCount(), 0);
    EXPECT_NEAR(isomer.GetLevels()[0].halfLife_us, 0.364, 0.01);
    EXPECT_GT(isomer.SumLevelValues(), 0);

    // The last of the records, and the first when there are not so many
    int place = isomer.GetCount();
    EXPECT_EQ(FindIsomerRecords(iron, place), isomer.GetCount());
    // The search also leaves the database at the record asked for. Places count from 1, hence the
    // - 1.
    EXPECT_EQ(IsomerDatabase().current, isomer.GetFirstRecord() + isomer.GetCount() - 1);
    place = isomer.GetCount() + 2;
    FindIsomerRecords(iron, place);
    // A place beyond the last is put back to 1 in the caller's variable.
    EXPECT_EQ(place, 1);
}
