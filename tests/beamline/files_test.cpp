/*
 * Checks wedge thickness and the files that go with blocks: curved profiles, efficiencies by rate,
 * and magnet calibrations. Each reader is first given a good file and then damaged ones, and has
 * to name the line at fault and keep the data it held before. The fixture writes the files into a
 * folder of its own and points the user directory there, as the readers of efficiencies and
 * calibrations get a bare file name.
 */
#include "beamline/blocks/block_delay.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/blocks/calibrationtable.h"
#include "line.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "scripteduser.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <sstream>

#include <unistd.h>

using testing::HasSubstr;

struct WedgeFiles : Line {
    // Members are initialised before this body runs, so userDir has kept the original path and
    // folder is known.
    WedgeFiles() { std::filesystem::create_directories(folder + "calibrations"); }
    ~WedgeFiles() override
    {
        std::filesystem::remove_all(folder);
        Paths().userDir = userDir;
    }
    // Redirects the user directory to the test folder, which the destructor undoes, and returns
    // the bare name, so that the call can stand inside that of a reader.
    std::string Write(const std::string& name, const std::string& text)
    {
        EXPECT_TRUE(WriteWholeFile(folder + "calibrations/" + name, text));
        Paths().userDir = folder;
        return name;
    }
    const std::string userDir = Paths().userDir;
    const std::string folder =    // one for each process, as tests run side by side
        testing::TempDir() + "kova_beamline_" + std::to_string(getpid()) + "/";
};

TEST_F(WedgeFiles, LinearWedge)
{
    auto& wedge = Add<BLOCK_Wedge>(BlockKind::Wedge);
    wedge.SetThicknessParams(500, ThicknessUnit::MgCm2);
    EXPECT_DOUBLE_EQ(wedge.GetThicknessAt(5), 500);    // new wedges are homogeneous
    wedge.SetProfileMode(WedgeProfile::Wedge);
    wedge.SetAngle(10);
    // 10 mrad over 5000 microns adds 50 microns, and one micron is 0.1 * density in mg/cm2 with
    // the density in g/cm3.
    const double step = std::tan(0.01) * 5000 * 0.1 * wedge.material.GetDensity();    // 5 mm of the material
    EXPECT_NEAR(wedge.GetThicknessAt(5), 500 + step, 1e-9);
    EXPECT_NEAR(wedge.GetThicknessAt(-5), 500 - step, 1e-9);
    // The slope now runs in the other plane, so a shift in the first coordinate changes nothing.
    wedge.plane = 1;
    EXPECT_NEAR(wedge.GetThicknessAt(5, 0), 500, 1e-9);
    EXPECT_EQ(wedge.GetThicknessAt(0, -1e6), 0);    // beyond the thin end there is nothing
}

static CurvedProfile MakeProfile()
{
    CurvedProfile profile;
    profile.Build(40, 30, 60);
    for (int i = 0; i <= 40; ++i) {    // a part of a circle of 100 mm
        // The derivative of the height in the next line but one; at the rim, x = 30, the slope is
        // 30 / 95.4 = 0.314.
        const double x = profile.tangent->GetBinX(i), slope = x / std::sqrt(100 * 100 - x * x);
        profile.tangent->SetBin(i, slope);
        profile.height->SetBin(i, 100 - std::sqrt(100 * 100 - x * x));
    }
    return profile;
}

TEST_F(WedgeFiles, ProfileFollowsTheThickness)
{
    auto& wedge = Add<BLOCK_Wedge>(BlockKind::Wedge);
    wedge.material.SetThickness(200, ThicknessUnit::Micron);
    wedge.profile = std::make_unique<CurvedProfile>(MakeProfile());
    wedge.SetProfileMode(WedgeProfile::Curved);
    wedge.SetThicknessParams(300, ThicknessUnit::Micron);
    wedge.profile->CalcFromThickness(300);
    EXPECT_NEAR(wedge.GetThicknessAt(0), wedge.GetThickness(), 1e-6);
    // a layer of even thickness is thicker along the beam by 1 / cos where its surface is steep
    EXPECT_NEAR(wedge.GetThicknessAt(30) / wedge.GetThicknessAt(0), 1 / std::sqrt(1 - 0.09), 1e-3);
    // Goes past the wedge and its profile straight to the material; the thickness at a point still
    // has to follow.
    wedge.material.SetThickness(600, ThicknessUnit::Micron);    // whoever changes it
    EXPECT_NEAR(wedge.GetThicknessAt(0), wedge.GetThickness(), 1e-6);
    EXPECT_NEAR(wedge.GetSlope(), 0, 1e-6);
}

TEST_F(WedgeFiles, ProfileFileAndItsDamages)
{
    CurvedProfile profile = MakeProfile();
    profile.SetText(6, "comments here: steep\n");
    profile.CalcFromThickness(250);
    std::ostringstream out;
    profile.Write(out);
    const std::string good = out.str();

    CurvedProfile read;
    std::string error;
    // A profile may stand inside a larger document, so the reader has to stop right behind its own
    // last line.
    std::istringstream document(good + "[next section]\n");
    ASSERT_EQ(read.Read(document, error), 1) << error;
    EXPECT_EQ(read.texts[6], "comments here: steep");
    EXPECT_NEAR(read.thickness->Value(12), profile.thickness->Value(12), 1e-3);
    EXPECT_NEAR(read.L_mm, 60, 1e-9);
    std::string rest;
    std::getline(document, rest);
    EXPECT_EQ(rest, "[next section]");    // what follows in a document is left alone

    const auto replaced = [&](const std::string& from, const std::string& to) {
        std::string text = good;
        const size_t at = text.find(from);
        EXPECT_NE(at, std::string::npos) << from;
        // If the pattern is not found, at is npos and replace throws out_of_range, so a case can't
        // run unnoticed on undamaged text.
        return text.replace(at, from.size(), to);
    };
    struct Damage {
        const char* what;
        std::string text;
        int code;
        const char* place;
    };
    const Damage damages[] = {
        {"empty", "", -3, "line 1"},
        {"another file", "; a list of nuclei\n", -2, "line 1"},
        {"cut in the header", good.substr(0, good.find("NP")), -4, "line"},
        {"too few points", replaced("; 40 ", "; 15 "), -8, "line 6"},
        {"too many points", replaced("; 40 ", "; 1025 "), -8, "line 6"},
        {"a point that does not exist", replaced("\n40\t", "\n41\t"), -100, "line 50"},
        {"a point twice", replaced("\n7\t", "\n6\t"), -100, "line 17: point 6"},
        {"cut in the data", good.substr(0, good.find("\n31\t") + 1), -40, "31 of 41"},
        {"a word in place of the thickness", replaced("\n3\t-25.5000\t", "\n3\t-25.5000\tthick "), -303, "line 13"},
        {"half a number in its place", replaced("\n3\t-25.5000\t", "\n3\t-25.5000\t1.2D1 "), -303, "line 13"},
    };
    for (const Damage& d : damages) {
        SCOPED_TRACE(d.what);
        std::istringstream in(d.text);
        EXPECT_EQ(read.Read(in, error), d.code);
        EXPECT_THAT(error, HasSubstr(d.place));
        // The same object goes through all the cases, so a failed read that changed anything would
        // show here.
        EXPECT_NEAR(read.thickness->Value(12), profile.thickness->Value(12), 1e-3);    // as it was
    }
    ScriptedUser user;
    EXPECT_EQ(read.Read(user, folder + "missing.degra"), -1);
    EXPECT_THAT(user.heard.back(), HasSubstr("Can't open"));
}

TEST_F(WedgeFiles, EfficiencyFile)
{
    EfficiensyRegion region;
    // The header gives the number of points, then whether the rates and whether the efficiencies
    // are logarithms to base 10. Commas and words behind the numbers are allowed.
    ASSERT_EQ(region.file.SetFileName(Write("rate.eff", "3 1 0\n1 0.5\n2 0.7 half way\n3, 0.9\n"), true), 1);
    EXPECT_NEAR(region.Interpolate(100), 0.7, 1e-9);    // log10 of the rate is 2
    // Outside the table the value at its nearer end holds. The rate 0 has no logarithm and gives
    // 1.
    EXPECT_EQ(region.Interpolate(0.5), 0.5);
    EXPECT_EQ(region.Interpolate(10000), 0.9);
    EXPECT_EQ(region.Interpolate(0), 1);

    struct Damage {
        const char *text, *place;
        int code;
    };
    // Only the first element names its type, from which the type of the whole list is deduced.
    for (const Damage& d : {Damage{"points\n", "line 1", -2}, {"3\n", "line 1", -3}, {"1 0 0\n1 1\n", "line 1", -4},
                            {"3 0 0\n1 1\n2 1\n", "line 4", -5}, {"3 0 0\n1 1\nx 1\n3 1\n", "line 3", -6},
                            {"3 0 0\n1 1\n3 1\n2 1\n", "line 4", -6}}) {
        SCOPED_TRACE(d.text);
        EXPECT_EQ(region.file.SetFileName(Write("bad.eff", d.text), true), d.code);
        EXPECT_THAT(region.file.GetError(), HasSubstr(d.place));
        EXPECT_EQ(region.file.GetFileName(), "rate.eff");
        EXPECT_NEAR(region.Interpolate(100), 0.7, 1e-9);
    }
    ASSERT_EQ(region.file.SetFileName(Write("logs.eff", "2 0 1\n1 -1\n2 -1\n"), true), 1);
    // The efficiencies are logarithms here and the rates are not: 10 to the power -1 is 0.1.
    EXPECT_NEAR(region.Interpolate(1.5), 0.1, 1e-12);

    ASSERT_EQ(region.file.SetFileName(Write("decades.eff", "4 0 0\n1e2 0.5\n1e4 0.4\n1e6 0.2\n1e8 0.01\n"), true), 1);
    // Between the points at 1e6 and 1e8 the curve has to stay within their values 0.2 and 0.01,
    // without overshooting where it bends.
    for (double rate = 2e6; rate < 1e8; rate *= 2) {
        EXPECT_LE(region.Interpolate(rate), 0.2) << rate;
        EXPECT_GE(region.Interpolate(rate), 0.01) << rate;
    }

    const EfficiensyStruct regions;
    EXPECT_EQ(&regions.GetRegion(50), &regions.regions[0]);
    EXPECT_EQ(&regions.GetRegion(150), &regions.regions[1]);
    EXPECT_EQ(&regions.GetRegion(600), &regions.regions[2]);
}

TEST_F(WedgeFiles, CalibrationFile)
{
    CalibrationTable table;
    ASSERT_EQ(table.Read(Write("D1.cal", "2 4 dipole\n0 0\n10, 0.1 ; comment\n20 0.19\n30 0.27\n")), "");
    EXPECT_NEAR(table.Lookup(CalibrationTable::Current, CalibrationTable::FieldRead, 10), 0.1, 1e-12);
    // The last two points give 0.008 for each unit of current, so 0.35 is reached at 30 + 0.08 /
    // 0.008 = 40.
    EXPECT_NEAR(table.Lookup(CalibrationTable::FieldRead, CalibrationTable::Current, 0.35), 40, 1e-9);    // straight on
    const auto searched = {CalibrationTable::Current, CalibrationTable::FieldRead, CalibrationTable::FieldSet};
    // The header promises three columns, but a word follows two numbers in each row, so two
    // columns remain.
    EXPECT_EQ(table.Read(Write("words.cal", "3 2\n10 0.1 first\n30 0.27 last\n"), searched), "");
    EXPECT_EQ(table.GetColumns(), 2);
    EXPECT_THAT(table.Read(Write("bad.cal", "2 3\n0 0\n10\n20 1\n")), HasSubstr("bad.cal, line 3"));
    EXPECT_NEAR(table.Lookup(CalibrationTable::Current, CalibrationTable::FieldRead, 30), 0.27, 1e-12);    // as it was
}
