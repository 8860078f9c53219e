// Maps on their way in and out: matrix files, COSY listings, reports.

#include "beamline/blocks/block_d.h"
#include "beamline/optics/cosymap.h"
#include "beamline/optics/matrixfile.h"
#include "beamline/optics/matrixreport.h"
#include "beamline/optics/raymap.h"
#include "beamline/optics/singular.h"
#include "platform/files.h"
#include "testexperiment.h"

#include <cmath>

namespace {

using namespace std::string_literals;

MATRIX Square(int size, std::initializer_list<double> values)
{
    MATRIX m(size, size);
    int i = 0;
    // Fills row by row: with size 3 the value at i = 5 goes to row 1, column 2. The list must not
    // hold more than size * size values.
    for (double value : values) m(i / size, i % size) = value, ++i;
    return m;
}

TEST(MatrixFile, KeepsSmallAndLargeElements)
{
    MATRIX matrix = Square(2, {99.99, 100, 3e-7, 0});
    matrix.SetUnitsFlag(OpticsUnits::Cm);
    const std::string text = MakeMatrixText(matrix);
    // The first line holds size and units. Numbers such as 99.99 and zero are written with six
    // decimals, while 100 and 3e-7 take an exponent, so that small elements do not vanish.
    EXPECT_EQ(text, "2 1 \n99.990000 1.00000e+02  \n3.00000e-07 0.000000  \n");
    MATRIX read(6, 6);
    ASSERT_EQ(ReadMatrixText(text, MatrixUse::Any, read), "");
    EXPECT_EQ(MakeMatrixText(read), text);
    // Brackets, commas, tabs and carriage returns only separate numbers, and text after the last
    // element is ignored.
    ASSERT_EQ(ReadMatrixText("2 0\r\n(1,\t2)\r\n[3, 4]\r\nremark", MatrixUse::Any, read), "");
    EXPECT_EQ(read(1, 1), 4);
}

TEST(MatrixFile, DamagedOnesChangeNothing)
{
    // Five of the six rows that an optical matrix needs; the cases below vary the sixth or leave
    // it out.
    const std::string row = "1 0 0 0 0 0 \n", five = row + row + row + row + row;
    const char *size = "Wrong size of matrix!", *format = "Bad format of matrix!";
    const struct { const char* what; std::string text; const char* message; } cases[] = {
        {"empty", "", size},
        {"binary", "\x89PNG\0\x1a\xff"s, size},
        {"size 1", "1 0\n1\n", size},
        {"size 7", "7 0\n", size},
        {"not optical", "5 0\n" + five, "This is not an Optical matrix! \nDimension of matrix is \nnot equal to 6."},
        {"unknown units", "6 2\n" + five + row, format},
        {"short file", "6 0\n" + five, format},
        {"short row", "6 0\n" + five + "1 0 0 0 0 \n", format},
        {"word", "6 0\n" + five + "1 0 x 0 0 0\n", format},
        {"two points", "6 0\n" + five + "1 0 1.2.3 0 0 0\n", format},
        {"infinite", "6 0\n" + five + "1 0 1e999 0 0 0\n", format}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // Each case starts from a known matrix, so equal text afterwards shows that a refused file
        // left no half-read elements behind.
        MATRIX matrix = DriftMatrix(2);
        EXPECT_EQ(ReadMatrixText(c.text, MatrixUse::Optical, matrix), c.message);
        EXPECT_EQ(MakeMatrixText(matrix), MakeMatrixText(DriftMatrix(2)));
    }
}

TEST(Singular, GoesByRoundingAndNotByTheSizeOfTheDeterminant)
{
    // The first and third rows add up to twice the second, but these decimals are not exact in
    // binary, so the computed determinant need not be zero.
    EXPECT_TRUE(IsSingular(Square(3, {.1, .2, .3, .4, .5, .6, .7, .8, .9})));
    // The second row is a tenth of the first; at this size rounding alone can leave a large
    // determinant.
    EXPECT_TRUE(IsSingular(Square(2, {1e9 / 3, 1e9 / 7, 1e9 / 30, 1e9 / 70})));
    EXPECT_TRUE(IsSingular(Square(2, {1, 2, 0, 0})));
    // The determinant is only 1e-27, yet the matrix is triangular with no zero on its diagonal and
    // can be inverted.
    EXPECT_FALSE(IsSingular(Square(3, {1e-9, 0, 0, 0, 1e-9, 1e9, 0, 0, 1e-9})));
    EXPECT_FALSE(IsSingular(Square(2, {1, 1, 1, 1.000001})));
}

TEST(CosyMap, Powers)
{
    // The result is the sum of the powers, or a negative code. The powers need a number in front
    // of them; five digits are too few and ten too many, a power of 5 is accepted and 6 is not,
    // and digits after the sixth have to be zero.
    const struct { const char* line; int order; } cases[] = {
        {" 1 110001\r\n", 3}, {" 1\t020000000 ", 2}, {"100000", -1}, {" 1 000006", -2}, {" -------", -2},
        {" 1 10000", -3}, {" 1 0000000000", -4}, {" 1 0000001", -5}, {" 1 555555", 30}, {"", -1}};
    std::vector<int> indices;
    for (const auto& c : cases) EXPECT_EQ(ParseCosyExponents(c.line, indices), c.order) << c.line;
    ParseCosyExponents(" 1 020001", indices);
    // An index is repeated as often as its power says: 020001 gives index 1 twice and index 5
    // once.
    EXPECT_EQ(indices, std::vector({1, 1, 5}));
}

struct CosyLink : TestExperiment {
    CosyLink()
    {
        Blocks() = BlockList();
        magnet = static_cast<BLOCK_D*>(CreateBlock(BlockKind::Dipole));
    }
    // Writes the listing under one fixed name, replacing the one before, and returns what the
    // update of the magnet reports.
    int Link(const std::string& text)
    {
        WriteWholeFile(Paths().filesDir + "/map.txt", text);
        magnet->SetCosyFileName("map.txt");
        return UpdateFromCosyLink(*magnet);
    }
    BLOCK_D* magnet;
};

TEST_F(CosyLink, TouchingNumbersGiveThePolynomialTheyWereMadeFrom)
{
    // Each row gives five coefficients and then the powers they belong to. Numbers may touch, as
    // in 0.0000000E+00-0.1396952, where only the sign separates them.
    ASSERT_EQ(Link("a map\r\n"
                   "  0.5000000    -0.1000000     0.0000000E+00 0.0000000E+00-0.1396952     100000\r\n"
                   "  0.0000000E+00-0.2000000E+01 0.0000000E+00 0.0000000E+00 0.0000000E+00 010000\r\n"
                   " -0.2500000E-01-0.1000000E-02 0.0000000E+00 0.0000000E+00 0.0000000E+00 110001\r\n"
                   " ------------------------------------------------------------------------------\r\n"), 3);
    EXPECT_TRUE(magnet->HasSecondOrder() && magnet->HasHighOrder());
    // x = 2 cm, a = 3 mrad, d = 4 %
    double ray[6] = {20, 3, 0, 0, 0, 4};
    // Input and output are the same array, so the new angle must still be calculated from the old
    // position.
    RayMap(*magnet, 5).Transport(ray, ray);
    // The listing is in cm, the ray in mm. The term 110001 contributes 2 * 3 * 4 = 24, so x = 0.5
    // * 2 - 0.025 * 24 = 0.4 cm, or 4 mm.
    EXPECT_NEAR(ray[0], 10 * (0.5 * 2 - 0.025 * 24), 1e-12);
    EXPECT_NEAR(ray[1], -0.1 * 2 - 2 * 3 - 0.001 * 24, 1e-12);
    EXPECT_NEAR(ray[4], 10 * -0.1396952 * 2, 1e-12);
    EXPECT_EQ(ray[5], 4);

    const ReportLines lines = MakeBlockMapReport("D", MapFamily::Local, BlockMap(*magnet), OpticsUnits::Cm).lines;
    EXPECT_EQ(lines[5], "  1 [X]:    +5.0000e-01   0            0            0            0            0         ");
    EXPECT_EQ(lines.back(), "          2    3     T / XTD     2-110001   -1.0000e-03");
}

TEST_F(CosyLink, ABadListingLeavesTheBlockItsMap)
{
    const std::string good = " 0.5 0.1 0.0 0.0 0.0 100000\n";
    // Lines are counted from 1, and 0 means that no line is to blame. In 0.5-100 the sign
    // separates two touching numbers, which leaves six coefficients in place of five.
    const struct { const char* what; std::string text; int result, line; } cases[] = {
        {"empty", "", CosyNoTerms, 0},
        {"text", "Dear colleague,\nhere it is.", CosyNoTerms, 0},
        {"binary", "\0\xff\x01\n\0"s, CosyNoTerms, 0},
        {"four coefficients", good + " 0.5 0.1 0.0 0.0 010000\n", CosyBadLine, 2},
        {"overflow of a column", good + good + " 0.5 ***** 0.0 0.0 0.0 010000\n", CosyBadLine, 3},
        {"exponent without its E", " 0.5-100 0.1 0.0 0.0 0.0 010000\n", CosyBadLine, 1},
        {"cut off", good + " 0.5 0.1 0.0 0.", CosyBadLine, 2}};
    // Set once and not renewed between the cases, so a change made by any of them would show.
    magnet->matrix = DriftMatrix(2);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(Link(c.text), c.result);
        EXPECT_EQ(ReadCosyMap(c.text).badLine, c.line);
        EXPECT_EQ(MakeMatrixText(magnet->matrix), MakeMatrixText(DriftMatrix(2)));
    }
    magnet->SetCosyFileName("missing.txt");
    EXPECT_EQ(UpdateFromCosyLink(*magnet), CosyCannotOpen);
}

// The listing was made from the exact helix, the block calculates by the matrix theory.
TEST_F(CosyLink, TheSamplesAreTheSectorMagnetThatTheyClaimToBe)
{
    magnet->angle_deg = 90;
    magnet->radius_m = 3;
    // Without faces only the homogeneous sector remains, which is what both sample files describe.
    magnet->useEntranceFace = magnet->useExitFace = false;
    magnet->CalcMatrix(true);
    magnet->SetMatrixUnits(OpticsUnits::Mm);
    // All three maps are brought to mm, as elements can be compared only in the same units.
    BlockMap listed = ReadCosyFile(SourceFolder() + "examples/sector90.cosy").map;
    listed.SetUnits(OpticsUnits::Mm);
    MATRIX stored(6, 6);
    ASSERT_EQ(ReadMatrixText(*ReadWholeFile(SourceFolder() + "examples/sector90.mat"), MatrixUse::Optical, stored), "");
    EXPECT_TRUE(listed.hasHigher);
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) {
            EXPECT_NEAR(listed.first(i, j), magnet->matrix(i, j), 1e-5) << i << j;
            EXPECT_NEAR(stored(i, j), magnet->matrix(i, j), 1e-5) << i << j;
            // The second order is compared for the four transverse coordinates only, and within
            // the stored lower triangle.
            for (int k = 0; i < 4 && k <= j; ++k)
                EXPECT_NEAR(listed.second[i](j, k), magnet->second[i](j, k), 1e-7) << i << j << k;
        }
}

TEST(AberrationReport, WeighsTheLargestSecondOrderAgainstTheFirst)
{
    BlockMap map;
    map.second[0](5, 1) = 0.3;      // 0.3 * 5 mrad * 2 % = 3 mm against 1 mm
    // Each coefficient is multiplied by the two beam sizes it belongs to: -0.2 * 5 * 5 = -5. The
    // ratio to the first order decides on the remark: 3 is very critical, 1 critical and 0.5 calls
    // for attention.
    map.second[1](1, 1) = -0.2;     // 5 mrad against 5
    map.second[2](3, 2) = 0.1;      // 0.5 mm against 1
    const ReportLines lines = MakeAberrationReport("F", map, BEAM(1, 5, 1, 5, 0, 2), OpticsUnits::Mm).lines;
    // Takes the five rows before the last line. Term names count from 1, so second[0](5, 1)
    // appears as 126, and a row without a term shows 000.
    EXPECT_EQ(ReportLines(lines.end() - 6, lines.end() - 1),
              ReportLines({"  1 [X]:  11     +1.00e+00    |   126    +3.00e+00  |  VERY Critical",
                           "  2 [T]:  22     +5.00e+00    |   222    -5.00e+00  |  Critical",
                           "  3 [Y]:  33     +1.00e+00    |   334    +5.00e-01  |  attention",
                           "  4 [F]:  44     +5.00e+00    |   000    +0.00e+00  |   ",
                           "  5 [L]:  00     +0.00e+00    |   000    +0.00e+00  |   "}));
}

}    // namespace
