#include "platform/dbase.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/text.h"
#include "testexperiment.h"

#include <cmath>
#include <map>

using Package = TestExperiment;

TEST_F(Package, NuclidesAgreeWithTheEvaluation)
{
    DBF nuclides;
    nuclides.path = Paths().programBinDir + "/kova2013.dbf";
    ASSERT_EQ(d_open(nuclides), 0);
    ASSERT_EQ(nuclides.FieldCount(), 22);
    EXPECT_TRUE(nuclides.isSorted);

    // AME2012 and NUBASE2012; energies in MeV.
    struct Case {
        int key;
        double mass, binding, betaMinus, S2n, alpha, Sn, Sp;
        const char *halfLife, *unit;
    };
    const Case cases[] = {
        {92146, 47.3089, 1801.69, -0.1472, 11.2800, 4.2698, 6.1542, 7.5075, "4.468", "Gy"},
        {20028, -44.2248, 416.001, 0.2787, 17.2290, -13.976, 9.9526, 15.8018, "0.187", "stable"},
        {16026, -17.6377, 344.116, 7.2752, 10.9425, -15.892, 6.7005, 19.947, "1.013", "sec"},
        {50082, -76.5439, 1102.84, 3.0917, 12.5537, -11.727, 7.3431, 15.8073, "39.7", "sec"},
        {82126, -21.7481, 1636.43, -2.8784, 14.1056, 0.5172, 7.3679, 8.0036, "52.4", "stable"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.key);
        const int record = d_find(nuclides, c.key);
        ASSERT_GT(record, 0);
        const double expected[] = {c.mass, c.binding, c.betaMinus, c.S2n, c.alpha, c.Sn, c.Sp};
        const int fields[] = {5, 6, 7, 8, 10, 11, 12};
        for (int i = 0; i < 7; ++i) EXPECT_NEAR(d_getnum(nuclides, record, fields[i]), expected[i], 0.006) << fields[i];
        EXPECT_EQ(d_gettext(nuclides, record, 13), c.halfLife);
        EXPECT_EQ(d_gettext(nuclides, record, 14), c.unit);
    }

    // The natural abundances of an element are shares of a whole.
    std::map<std::string, double> abundance;
    for (int record = 1; record <= nuclides.count; ++record) {
        for (int field = 5; field <= 22; ++field) {
            const std::string text = d_gettext(nuclides, record, field);
            EXPECT_LE(text.size(), 13u);
            EXPECT_TRUE(field == 14 || text == "*" || text.find_first_not_of("-0123456789.") == text.npos) << text;
        }
        if (d_gettext(nuclides, record, 14) == "stable") {
            abundance[d_gettext(nuclides, record, 3)] += d_getnum(nuclides, record, 13);
        }
    }
    for (const char* symbol : {"H", "Ca", "Ni", "Sn", "Xe", "Pb"}) EXPECT_NEAR(abundance[symbol], 100, 0.02) << symbol;
}

TEST_F(Package, IsotopeMap)
{
    const std::string map = *ReadWholeFile(Paths().programBinDir + "/table2016.iso");
    ASSERT_EQ(map.size(), 201u * 502);
    struct Case {
        const char* what;
        int Z, N, code;
    };
    const Case cases[] = {
        {"238U, alpha", 92, 146, 5},           {"48Ca counts as stable", 20, 28, 1},
        {"40K, beta plus and minus", 19, 21, 4}, {"212Bi, alpha and beta minus", 83, 129, 7},
        {"252Cf, fission and alpha", 98, 154, 14}, {"11Li, with neutrons", 3, 8, 17},
        {"151Lu, protons and beta plus", 71, 80, 9}, {"8Be, gone at once", 4, 4, 15},
        {"5He, neutrons", 2, 3, 15},           {"60Fe", 26, 34, 3},
        {"no such calcium", 20, 60, 0},        {"148Sn, not made yet", 50, 98, 16},
    };
    for (const Case& c : cases) EXPECT_EQ(map[size_t(c.Z) * 502 + size_t(c.N)] - '0', c.code) << c.what;
}

TEST_F(Package, HalfLivesOfValueFiles)
{
    std::map<int, double> beta, alpha;
    for (auto [file, table] : {std::pair(Paths().betaHalfLifeFile, &beta), std::pair(Paths().alphaHalfLifeFile, &alpha)}) {
        const std::string text = *ReadWholeFile(file);
        for (size_t start = 0; start < text.size(); start = text.find('\n', start) + 1) {
            int key = 0;
            double value_s = 0;
            if (text[start] == '!') {
                EXPECT_LT(text.find('\n', start) - start, 79u);    // a longer comment would end the reading
            } else {
                ScanDouble(value_s, ScanInt(key, text.c_str() + start));
                EXPECT_GT(value_s, 0) << key;
                (*table)[key] = value_s;
            }
        }
    }
    EXPECT_NEAR(beta[27033], 1.66e8, 1e6);              // 60Co, 5.27 y
    EXPECT_NEAR(alpha[83129], 60.55 * 60 / 0.3594, 5);  // 212Bi, 36 percent of 61 minutes
    EXPECT_NEAR(std::log10(beta[50090] / 0.05), 0, 0.7);    // 140Sn: 50 ms from the trend of its neighbours
}

TEST_F(Package, GammaRaysOfIsomers)
{
    DBF isomers;
    isomers.path = Paths().programBinDir + "/isomer.dbf";
    ASSERT_EQ(d_open(isomers), 0);
    ASSERT_EQ(isomers.FieldCount(), 21);
    EXPECT_TRUE(isomers.isSorted);
    const int record = d_find(isomers, 18 * 1000000 + 9 * 10000 + 184);    // 18F, 184 keV of the 1121 keV isomer
    ASSERT_GT(record, 0);
    EXPECT_EQ(d_getnum(isomers, record, 8), 0.162);
    EXPECT_EQ(d_getnum(isomers, record, 10), 1121.36);
    EXPECT_EQ(d_gettext(isomers, record, 12), "5+");

    std::map<int, int> perNucleus;
    for (const int key : isomers.keys) EXPECT_LE(++perNucleus[key / 10000], 49);
}

TEST_F(Package, Materials)
{
    const std::string text = *ReadWholeFile(Paths().programBinDir + "/compound.dat");
    EXPECT_EQ(text.back(), '\n');
    EXPECT_NE(text.find("\nMylar,C10H8O4,1.4"), std::string::npos);
    EXPECT_EQ(std::count(text.begin(), text.end(), '*'), 4);
}
