/*
 * Exercises reading, writing and lookup of cross-section lists (CSfile) and of angular
 * distributions (DifCcross). A test passes in a short text, as a string or through a file in a
 * scratch folder, then compares the return code, the entries and the report with fixed values. A
 * rejected row does not make a read fail: it is left out, and the report names it with its line.
 * Lists are opened by bare name in the folder the fixture creates, angular files by their full
 * path.
 */
#include "nucdata/collision/csfile.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <numbers>

#include "numerics/distribution/distribution2.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

// Removing the folder with all its contents and resetting the global settings keeps one test's
// files and options from reaching the next.
struct CSfileTest : testing::Test {
    std::filesystem::path folder = std::filesystem::path(Paths().userDir) / "CrossSections";

    CSfileTest() { std::filesystem::create_directories(folder); }
    ~CSfileTest() override
    {
        std::filesystem::remove_all(folder);
        Settings() = {};
    }
    // Binary mode keeps each \r\n and \n as typed on every platform. The temporary stream closes
    // at the end of the statement, so the file is complete before a test reads it.
    void WriteFile(const std::string& name, const std::string& text) { std::ofstream(folder / name, std::ios::binary) << text; }
};

}    // namespace

TEST_F(CSfileTest, LinesOfEveryKind)
{
    WriteFile("mixed.cs",
              "! measured 2012\r\n"
              "16 28 1.5e-3\n"
              "16, 26\t0.05 0.01\n"
              "|16| 24 2 R3\n"
              "12 28 2,5\n"            // a decimal comma would read as value 2 with error 5
              "12,26,3.5,1\n"
              "14 30 2.5,0.5\n"
              "12 x 3\n"               // damaged
              "-1 5 3\n"
              "\n"
              "12 30 -4 R0\n"
              "12 32 nan\n"
              "16 28 7 R8");           // another reaction, no line end
    CSfile list;
    list.SetFileName("mixed.cs");
    ASSERT_EQ(list.Read(), 1);
    EXPECT_EQ(list.CountEntries(), 6);
    EXPECT_EQ(list.GetComment(), "! measured 2012\r\n");
    // A row without an R field is stored as reaction 0. The same nucleus with R8 is a second
    // entry, so neither row overwrites the other.
    EXPECT_EQ(list.GetCrossSection(Celement(16, 28), 0), 1.5e-3);
    EXPECT_EQ(list.GetCrossSection(Celement(16, 28), 8), 7);
    EXPECT_EQ(list.GetError(Celement(16, 26), 0), 0.01);
    EXPECT_EQ(list.GetCrossSection(Celement(16, 24), 3), 2);
    EXPECT_EQ(list.GetCrossSection(Celement(16, 24), 0), NoValue);
    EXPECT_EQ(list.GetCrossSection(Celement(12, 26), 0), 3.5);
    EXPECT_EQ(list.GetError(Celement(12, 26), 0), 1);
    EXPECT_EQ(list.GetError(Celement(14, 30), 0), 0.5);
    EXPECT_NE(list.GetReport().find("mixed.cs, line 5: \"2,5\" is not a number (write 2.5)"), std::string::npos) << list.GetReport();
    EXPECT_NE(list.GetReport().find("line 8"), std::string::npos) << list.GetReport();
}

// A spreadsheet, FORTRAN and a paper write numbers that only begin like one of ours.
TEST_F(CSfileTest, HalfReadableNumbersAreNamedWithTheirLine)
{
    // The text in told is only a fragment to be found in the report. Without blanks the comma ends
    // the first field, hence "35;50;7"; with blanks after the semicolons the row splits properly
    // and 7,21 alone is at fault.
    const struct { const char *row, *told; } refused[] = {
        {"35;50;7,21;0,58", "line 2: \"35;50;7\" is not a number."},
        {"35 50 1.20D-03", "\"1.20D-03\""},
        {"35 50 7.21+-0.58", "\"7.21+-0.58\""},
        {"35 50 7.21(58)", "\"7.21(58)\""},
        {"35 50 7.2l R3", "\"7.2l\""},
        {"35; 50; 7,21; 0,58", "(write 7.21"},
    };
    for (const auto& c : refused) {
        CSfile list;
        list.ReadText(std::string("34 50 1\n") + c.row + "\n");
        EXPECT_EQ(list.CountEntries(), 1) << c.row;
        EXPECT_NE(list.GetReport().find(c.told), std::string::npos) << c.row << ": " << list.GetReport();
    }
    // An error may stand in brackets if it is written out as 0.58, and words after the error are
    // ignored. In this test 7.21(58) is refused, so it cannot be taken for an error of 58.
    for (const char* row : {"35 50 7.21 0.58 2012Ku", "35 50 +7.21 (0.58)", "35; 50; 7.21; 0.58", "35 50 7.21(0.58)"}) {
        CSfile list;
        list.ReadText(row);
        EXPECT_EQ(list.GetCrossSectionAt(0), 7.21) << row;
        // Reaction -1 matches an entry whatever its reaction is; these rows are stored under 0.
        EXPECT_EQ(list.GetError(Celement(35, 50), -1), 0.58) << row;
        EXPECT_EQ(list.GetReport(), "") << row;
    }
}

TEST_F(CSfileTest, MissingFileSaysSo)
{
    CSfile list;
    // With no file name set the code is -1; a file that cannot be opened, for reading or writing,
    // gives -2.
    EXPECT_EQ(list.Read(), -1);
    list.SetFileName("nowhere.cs");
    EXPECT_EQ(list.Read(), -2);
    EXPECT_NE(list.GetReport().find("nowhere.cs"), std::string::npos);
    EXPECT_EQ(list.Write("no/such/folder/x.cs"), -2);
}

TEST_F(CSfileTest, ThousandsOfEntriesThereAndBack)
{
    CSfile list;
    for (int i = 0; i < CSfile::MaxEntries; ++i)
        ASSERT_EQ(list.SetEntry(Celement(1 + i / 120, i % 120), 1 + i, i % 3, i % 9), i);
    // N = 150 does not occur in the loop, so this would need a new place instead of replacing an
    // entry.
    EXPECT_EQ(list.SetEntry(Celement(99, 150), 1, 0, 0), -2) << "the list is full";

    // A differential cross section stays with its integral.
    DifCcross differential;
    distribution2 isotropic(0, 180, 4);
    for (int i = 0; i <= 4; ++i) isotropic.SetBin(i, 10);
    differential.SetOmegaDistribution(isotropic, "angles.txt", "");
    // Entry 7 was stored as Z 1, N 7, reaction 7 % 9 = 7. The differential data therefore join
    // that entry, and its value changes from 8 to 4 pi * 10 = 125.66 while the count stays the
    // same.
    ASSERT_EQ(list.SetDifEntry(Celement(1, 7), 7, &differential), 7);
    EXPECT_EQ(list.CountEntries(-1, 2), 1);

    ASSERT_EQ(list.Write("all.cs", "line one\nline two"), 1);
    CSfile back;
    back.SetFileName("all.cs");
    ASSERT_EQ(back.Read(), 1);
    EXPECT_EQ(back.GetReport(), "");
    EXPECT_EQ(back.GetComment(), "!line one\r\n!line two\r\n");
    ASSERT_EQ(back.CountEntries(), CSfile::MaxEntries);
    for (int i = 0; i < CSfile::MaxEntries; ++i) {
        ASSERT_EQ(back.GetEntryZ(i), list.GetEntryZ(i));
        ASSERT_EQ(back.GetReactionAt(i), list.GetReactionAt(i));
        ASSERT_NEAR(back.GetCrossSectionAt(i), list.GetCrossSectionAt(i), 1e-3 * list.GetCrossSectionAt(i));
    }
    EXPECT_NEAR(back.GetCrossSectionAt(7), 125.66, 0.05) << "10 mb/sr over the whole sphere";
    // The comment read back already carries its "!" marks. Equal texts show that they are not
    // doubled and that a second round changes nothing.
    EXPECT_EQ(back.WriteText(back.GetComment()), list.WriteText("line one\nline two"));
}

TEST_F(CSfileTest, ReadingAgain)
{
    CSfile list;
    list.ReadText("10 10 1 R0\n11 11 2 R0\n12 12 3 R0\n");
    list.ReadText("10 10 5 R0\n");
    EXPECT_EQ(list.GetCrossSectionAt(0), 5) << "in its place";
    // From here on a repeated nucleus loses its old place and goes to the end: the count stays 3
    // and the new value is at index 2.
    list.AppendOverwrite = 1;
    list.ReadText("10 10 6 R0\n");
    EXPECT_EQ(list.CountEntries(), 3);
    EXPECT_EQ(list.GetCrossSectionAt(2), 6) << "at the end";
    list.RemoveEntry(Celement(11, 11), -1);
    EXPECT_EQ(list.CountEntries(), 2);
    EXPECT_EQ(list.FindEntry(Celement(11, 11), 0), CSfile::Absent);
}

TEST_F(CSfileTest, ExcitationEnergies)
{
    CSfile list;
    // Two energies are averaged, (20 + 30) / 2 = 25, and a single one is taken as it is. The row
    // without an energy is left out, so 92 144 moves up to index 1.
    list.ReadText("92 146 10 R4 20 30\n92 145 10 R4\n92 144 10 R4 15\n", CSfileMode::WithExcitation);
    ASSERT_EQ(list.CountEntries(), 2);
    EXPECT_EQ(list.GetEntryMeanExcitation(0), 25);
    EXPECT_EQ(list.GetEntryMeanExcitation(1), 15);
}

TEST_F(CSfileTest, AngularDistribution)
{
    WriteFile("angles.txt", "! 12C(p,p)\n90 2\n; second\n30 4 forward\n150 0\n200 5\n-3 1\n60, 3\n");
    DifCcross data;
    DifCcross::Statistics statistics;
    // Four rows are accepted, since 200 and -3 degrees are out of range, and points at 0 and 180
    // are added.
    EXPECT_EQ(data.ReadFile((folder / "angles.txt").string(), &statistics), 6) << "with the ends of the range";
    EXPECT_EQ(statistics.rows, 4);
    EXPECT_EQ(statistics.comments, 2);
    EXPECT_EQ(statistics.lines, 8);
    EXPECT_EQ(data.GetComment(), " 12C(p,p)");
    EXPECT_EQ(data.GetFileName(), "angles.txt");
    // The line through 60 degrees, 3 and 30 degrees, 4 reaches 5 at 0 degrees. At the other end,
    // the line through 90, 2 and 150, 0 would reach -1 at 180, but the value stops at 0.
    EXPECT_NEAR(data.GetOmegaDistribution()->Interpolate(0), 5, 1e-9);
    EXPECT_EQ(data.GetOmegaDistribution()->GetLastValue(), 0);

    WriteFile("one.txt", "0 10\n");    // the same in all directions
    EXPECT_EQ(data.ReadFile((folder / "one.txt").string()), 2);
    EXPECT_NEAR(data.GetIntegral(), 4 * std::numbers::pi * 10, 0.1);

    // 10 mb/sr up to 30.5 degrees, then less and less
    const std::string points = "0 10.0\n30.5 10.0\n60 2.5\n180 0\n";
    WriteFile("points.txt", points);
    ASSERT_EQ(data.ReadFile((folder / "points.txt").string(), &statistics), 4);
    EXPECT_EQ(statistics.leftOut, "");
    struct Case { const char *row, *told; } refused[] = {
        {"30,5 10,0", "line 5: \"30,5\" is not a number (write 30.5)."},
        {"30\t12,6", "line 5: \"12,6\" is not a number (write 12.6)."},
        {"30,5 10", "\"30,5\" is not"},
        {"30 1.20D-03", "line 5: \"1.20D-03\" is not a number."},
        {"30;12,6", "\"30;12\""},
        {"12C at 30 degrees", "\"12C\""},
        {"181 1", "line 5: an angle from 0 to 180"},
    };
    const double integral_mb = data.GetIntegral();
    for (const Case& c : refused) {
        WriteFile("comma.txt", points + c.row + "\n");
        EXPECT_EQ(data.ReadFile((folder / "comma.txt").string(), &statistics), 4) << c.row;
        EXPECT_NE(statistics.leftOut.find(c.told), std::string::npos) << statistics.leftOut;
        EXPECT_EQ(data.GetIntegral(), integral_mb);
    }
    // A comma separates here because there is no other second number. In "30,5 10" a number
    // follows after the blank, so the comma counts as a decimal one and the row is refused.
    for (const char* row : {"60,3", "60, 3", "60,3 forward", "60 , 3"}) {    // commas between the numbers
        WriteFile("comma.txt", std::string(row) + "\n");
        data.ReadFile((folder / "comma.txt").string(), &statistics);
        EXPECT_EQ(statistics.leftOut, "") << row;
        EXPECT_NEAR(data.GetIntegral(), 4 * std::numbers::pi * 3, 0.1) << row;
    }
    std::string fine;
    for (int i = 0; i < 2003; ++i) fine += Format("%.2f 1\n", 0.05 * i);
    WriteFile("fine.txt", fine);
    EXPECT_EQ(data.ReadFile((folder / "fine.txt").string(), &statistics), 2001);    // and 180 degrees
    EXPECT_NE(statistics.leftOut.find("line 2001: the distribution is full with 2000 angles."), std::string::npos);

    // The failed read empties data, so the copy must own its distribution to keep its integral.
    const DifCcross copy = data;
    EXPECT_EQ(data.ReadFile((folder / "missing.txt").string()), -2);
    EXPECT_FALSE(data.HasFileName());
    EXPECT_EQ(data.GetThetaDistribution(), nullptr);
    EXPECT_GT(copy.GetIntegral(), 0);
}
