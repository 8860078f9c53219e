/*
 * Compares fission barriers from several models with reference values, with measured barriers and
 * with the rule that rotation never raises them. FissionBarrier picks the model by its last
 * argument and looks into the user's table before it uses a formula. Mind the order of arguments:
 * BarFitBarrier takes Z before A, FissionBarrier and FisRotVanishingL take A before Z.
 */
#include "nucdata/decay/fissionbarrier.h"

#include "nucdata/element.h"
#include "nucdata/userfiles.h"
#include "platform/options.h"

TEST(FissionBarrier, BarfitGivesTheValuesOfItsAuthor)
{
    struct Case { const char* what; int Z, A; double L, barrier_MeV; };
    const Case cases[] = {
        {"58Ni", 28, 58, 0, 33.14},   {"58Ni", 28, 58, 25, 19.50},  {"58Ni", 28, 58, 40, 2.97},
        {"153Tb", 65, 153, 0, 28.88}, {"153Tb", 65, 153, 50, 16.16}, {"153Tb", 65, 153, 80, 0.26},
        {"229Np", 93, 229, 0, 3.76},  {"229Np", 93, 229, 45, 1.26},  {"229Np, beyond its last L", 93, 229, 70, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // The reference values have two decimals, so rounding alone can make 0.005. Past the last
        // L the barrier is 0, not negative.
        EXPECT_NEAR(BarFitBarrier(c.Z, c.A, c.L).barrier, c.barrier_MeV, 0.006);
    }
    EXPECT_NEAR(BarFitBarrier(82, 208, 0).vanishingL, 81.5, 0.05);
    EXPECT_EQ(FisRotVanishingL(208, 82), 93);
}

// Capote et al., Nucl. Data Sheets 110 (2009) 3107: every model must come close, or rates of heavy beams are off by
// orders of magnitude.
TEST(FissionBarrier, AllModelsComeCloseToMeasuredBarriers)
{
    struct Case { int Z, A; double measured_MeV, tolerance_MeV; };
    const Case cases[] = {{82, 208, 27.4, 3.5}, {84, 210, 21.2, 3.5}, {88, 226, 8.5, 3.5}, {92, 238, 6.3, 3.2}, {96, 246, 6.0, 4.2}};
    for (const Case& c : cases)
        for (int model = 0; model < BarrierModelCount; model++) {
            SCOPED_TRACE(Celement(c.Z, c.A - c.Z).GetName() + " by " + FissionBarrierModelNames[model]);
            EXPECT_NEAR(FissionBarrier(c.A, c.Z, 0, 1, model), c.measured_MeV, c.tolerance_MeV);
        }
}

TEST(FissionBarrier, RotationOnlyLowersIt)
{
    for (int model = 0; model < BarrierModelCount; model++)
        for (const auto& [Z, A] : {std::pair{47, 109}, {82, 208}, {92, 238}, {105, 262}}) {
            // Higher than any barrier, so that the first L passes.
            double last = 1000;
            for (int L = 0; L <= 120; L += 4) {
                const double barrier = FissionBarrier(A, Z, L, 1, model);
                // The 0.02 MeV leaves room for small numerical ripples between steps of L.
                EXPECT_LE(barrier, last + 0.02) << "Z " << Z << ", L " << L << ", model " << model;
                EXPECT_GE(barrier, 0);
                last = barrier;
            }
        }
}

using BarrierFiles = UserFiles;

TEST_F(BarrierFiles, TableOfTheUserComesFirst)
{
    Paths().fissionBarrierFiles[0] = "own-barriers.dat";
    // One line for each case: a comment, two barriers, two lines without proper Z and N, one
    // without a barrier, a good one, and a decimal comma.
    WriteWholeFile(InUserBin("own-barriers.dat"), "# mine\n92 146 5.1 7.7  # two humps\nabc 3 4\n82 x 3\n95 146\n82 126 25\n90 142 5,8\n");
    const int model = static_cast<int>(BarrierModel::ThomasFermi);
    // With two humps the second and higher one, 7.7, is the result.
    EXPECT_DOUBLE_EQ(FissionBarrier(238, 92, 0, 1, model), 7.7);
    // 25 MeV from the table times the factor 2.
    EXPECT_DOUBLE_EQ(FissionBarrier(208, 82, 0, 2, model), 50) << "the factor counts for tables too";
    EXPECT_GT(FissionBarrier(241, 95, 0, 1, model), 0.5) << "a line without a barrier leaves the formula";
    EXPECT_NE(FissionBarrier(232, 90, 0, 1, model), 8) << "a decimal comma makes no second barrier";
    EXPECT_EQ(FindBarrierTableFaults(), "own-barriers.dat, line 7: \"5,8\" is not a number (write 5.8).\n");
    // The paths are shared, so the file name is set back for later tests.
    Paths().fissionBarrierFiles[0] = "fis-barrier-user.dat";
}
