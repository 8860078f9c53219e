#include "../raytest.h"

#include "montecarlo/files/isotopelist.h"
#include "platform/files.h"
#include "platform/text.h"
#include "transport/heavyline.h"

#include <sys/resource.h>

#include <csignal>

namespace {

class RayFiles : public RayTest {
protected:
    // Runs until the file is complete; returns its lines.
    std::vector<std::string> Write(BLOCK* last)
    {
        run = MakeTransmissionRun(user, {At(RayQuantity::X, last), At(RayQuantity::Y, last), {}, sulphur, 0, true});
        for (int i = 0; run->Run(1000, grid); ++i) EXPECT_LT(i, 1000);
        std::vector<std::string> lines;
        const std::string text = ReadWholeFile(Paths().filesDir + "/" + Paths().monteCarloRayFile).value_or("");
        for (LineReader reader(text); reader.Next();) lines.push_back(reader.line);
        return lines;
    }
    s_RayFileData& settings = Settings().rayFile;
    CountGrid grid{CountGrid::Holds::Events, 400, {-20, 20}, 400, {-20, 20}};
    std::unique_ptr<TransmissionRun> run;
};

}    // namespace

TEST(InputRayLines, AreRaysOnlyWhenComplete)
{
    const struct { const char* line; bool isRay; double time_ns = 0; } cases[] = {
        {"16 26 16 1 0 2 0 3 0 4 0 100 0", true},
        {"16,26,16 (1 0) (2 0) (3 0) (4 0) 1e2 0 7 0.5 remark", true, 7},
        {"16 26 16 1 0 2 0 3 0 4 0 100 0 remark 7", true},
        {"16;26;16;1;0;2;0;3;0;4;0;100;0;7;0", true, 7},
        {"16 26 16 1 0 2 0 3 0 4 0 100 0 ; 7 were seen", true},
        {"16 26 16 1 0 2 0 3 0 4 0 100", false},
        {"16 26 16 left 0 2 0 3 0 4 0 100 0", false},
        {"16 26 17 1 0 2 0 3 0 4 0 100 0", false},
        {"0 26 1 1 0 2 0 3 0 4 0 100 0", false},
        {"16 501 16 1 0 2 0 3 0 4 0 100 0", false},
        {"", false}};
    for (const auto& c : cases) {
        const std::optional<InputRay> ray = ParseInputRay(c.line);
        ASSERT_EQ(ray.has_value(), c.isRay) << c.line;
        if (ray) {
            EXPECT_EQ(std::tuple(ray->b_mrad.value, ray->energy_MeVu.value, ray->time_ns.value),
                      std::tuple(4, 100, c.time_ns));
        }
    }
}

TEST_F(RayFiles, OfInputAreReadAsTheyAreCounted)
{
    Paths().monteCarloInputRaysFile = "two.inrays";
    WriteWholeFile(GetInputRaysPath(), "! head\n16 26 16 1 0 0 0 0 0 0 0 100 0\n\n16 25 15 2 0 0 0 0 0 0 0 100 0\r\n");
    EXPECT_EQ(CountInputRays(GetInputRaysPath()), 2);
    for (const int recycle : {0, 1}) {
        Options().outside_cikl = recycle;
        BLOCK* const stripper = &Blocks().Stripper();
        run = MakeTransmissionRun(
            user, {At(RayQuantity::X, stripper), At(RayQuantity::Y, stripper), IsotopeSource::InputRays});
        EXPECT_EQ(run->Run(5, grid), recycle);
        EXPECT_EQ(run->GetTried(), recycle ? 5 : 2);
        EXPECT_EQ(run->GetNuclei()[0].sumX, recycle ? 7 : 3);
    }
    WriteWholeFile(GetInputRaysPath(), "! nothing\n");
    EXPECT_FALSE(MakeTransmissionRun(user, {At(0, end), At(0, end), IsotopeSource::InputRays})->Run(5, grid));
}

TEST_F(RayFiles, HaveTheLinesAskedFor)
{
    settings.rayCount = 3000;
    settings.fieldCount = 2;
    settings.locationIndexes[1] = 5;
    settings.spatialUnit = 1;
    settings.separator = 2;
    std::vector<std::string> lines = Write(end);
    ASSERT_EQ(lines.size(), 4u + 3000);
    EXPECT_THAT(lines[0],
                testing::EndsWith("(Projectile Fragmentation); N_Locations=2;  N_fields=2;  N_Rays=3000;  Mode=0"));
    EXPECT_EQ(lines[2], "! location #02 : " + end->GetName());
    EXPECT_EQ(lines[3], "! N ,01-X [cm],01-X'(Theta) [mrad],02-X [cm],02-X'(Theta) [mrad]");
    Moments x_cm;
    for (int i = 1; i <= 3000; ++i) {
        int number;
        double x;
        ASSERT_EQ(std::sscanf(lines[3 + i].c_str(), "%d,%*f,%*f,%lf", &number, &x), 2);
        ASSERT_EQ(number, i);
        x_cm.Add(x);
    }
    TMyPlot pane;
    pane.content = grid;
    pane.gate = Contour::Rectangle(-20, -20, 20, 20);
    pane.ComputeContourStats();
    EXPECT_EQ(pane.gate->statistics.sum, 3000);
    EXPECT_NEAR(10 * x_cm.Mean(), pane.gate->statistics.meanX, 0.005);
    EXPECT_NEAR(10 * x_cm.Width(), pane.gate->statistics.widthX, 0.005);

    settings.writeAllRays = 1;
    settings.header = 0;
    lines = Write(end);
    ASSERT_EQ(lines.size(), 1u + 3000);
    EXPECT_EQ(std::ranges::count_if(lines, [](auto& text) { return text.ends_with(",--no--,--no--"); }),
              3000 - run->GetAccepted());
    EXPECT_TRUE(run->Run(10, grid));    // without a second file
    EXPECT_TRUE(user.heard.empty());
}

TEST_F(RayFiles, WrittenBehindTheStripperGoOnAsInput)
{
    const double behindTarget =
        RaySample(sulphur, At(0, &Blocks().Stripper()), At(0, &Blocks().Stripper()), 50000).Transmission();
    const double atEnd = RaySample(sulphur, At(0, end), At(0, end), 50000).Transmission();
    settings.rayCount = 30000;
    settings.outputMode = 1;
    Write(&Blocks().Stripper());
    Paths().monteCarloInputRaysFile = Paths().monteCarloRayFile;
    Options().outside_cikl = 0;
    run = MakeTransmissionRun(user, {At(0, end), At(0, end), IsotopeSource::InputRays});
    EXPECT_FALSE(run->Run(100000, grid));
    EXPECT_EQ(run->GetTried(), 30000);
    EXPECT_NEAR(run->GetAccepted() / 30000.0, atEnd / behindTarget, 0.012);
}

// Ions of mercury that leave the target with 78 charges meet magnets set for 78 before the degrader and for 77 behind it.
TEST_F(RayFiles, HeavyIonsTakeTheChargesThatMatterGives)
{
    const HeavyLine heavy;
    heavy.SetCharges(78, 77);
    BLOCK* const last = heavy.dipoles[3];
    const Creglage mercury = SettingFragment();
    for (const bool fractions : {true, false}) {
        Options().charge = fractions;
        MC_TransPlot direct(Ccalc(mercury), 0, At(0, last), At(0, last));
        direct.Prepare();
        std::string text;
        int started = 0, arrived = 0;
        for (double x, y; started < 20000;) {
            arrived += direct.TransportRay(x, y) > 0;
            if (!direct.HasPassed(0)) continue;
            const Ray& ray = direct.GetRay(0);
            AppendFormat(text, "80 123 %d %g 0 %g 0 %g 0 %g 0 %g 0 %g 0\n", ray.charge, ray.x_mm, ray.a_mrad, ray.y_mm,
                         ray.b_mrad, ray.energy_MeVu, ray.time_ns);
            ++started;
        }
        Options().outside_cikl = 0;
        Paths().monteCarloInputRaysFile = "mercury.inrays";
        ASSERT_TRUE(WriteWholeFile(GetInputRaysPath(), text));
        MC_TransPlot fromFile(Ccalc(mercury), 0, At(0, last), At(0, last), nullptr, true);
        ASSERT_EQ(fromFile.Prepare(), MC_TransPlot::InputFile);
        int again = 0;
        for (double x, y; fromFile.TransportRay(x, y) != RayCode::NoMoreRays;) again += fromFile.HasPassed(5);
        EXPECT_GT(arrived, 500) << fractions;
        EXPECT_NEAR(double(again) / arrived, 1, 0.05) << fractions;
    }
}

TEST_F(RayFiles, ThatCannotBeWrittenAreTold)
{
    const MonteCarloRequest request{At(0, end), At(0, end), {}, sulphur, 0, true};
    Paths().monteCarloRayFile = "/dev/full";
    settings.header = 0;
    settings.writeAllRays = 1;
    run = MakeTransmissionRun(user, request);
    EXPECT_TRUE(run->Run(20, grid));
    run->Stop();
    Paths().monteCarloRayFile = "no folder/a.ray";
    EXPECT_FALSE(MakeTransmissionRun(user, request)->Run(20, grid));
    EXPECT_THAT(user.heard,
                testing::ElementsAre("21 errors have been counted during writing to disk! | Some lines lost!",
                                     "Can't open rays file! | a.ray"));

    // As on a full disk: the first bytes fit, the others do not.
    const std::string old = Paths().filesDir + "/old.ray";
    Paths().monteCarloRayFile = "old.ray";
    WriteWholeFile(old, "old rays");
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    for (const rlim_t size : {rlim_t(100), limit.rlim_cur}) {
        const rlimit full{size, limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
        run = MakeTransmissionRun(user, request);
        run->Run(20, grid);
        run->Stop();
        setrlimit(RLIMIT_FSIZE, &limit);
        EXPECT_EQ(ReadWholeFile(old) == "old rays", size == 100);
    }
    EXPECT_EQ(user.heard.size(), 3u);
}

TEST_F(RayFiles, OfIsotopesTellWhatIsWrong)
{
    const std::string path = folder + "/a.listiso";
    WriteWholeFile(path,
                   "; head\n50 82 R3 48+ 49+ 49+ 47+ remark\n50 82 R0 48+\n16 26 1 16 16 17 16\n\n16 201 R0 1\n16 26 "
                   "R9 1\n16 26 R0\n");
    const IsotopeList list = *ReadMCIsotopeList(path);
    EXPECT_EQ(std::tuple(list.total, list.good, list.trouble, list.bad), std::tuple(8, 1, 2, 4));
    EXPECT_TRUE(list.lacksReactionLetter);
    EXPECT_EQ(list.MakeReport("a").back(), "03__CoulFis:\t1");
    EXPECT_EQ(list.nuclei[0].GetCharge(3), 47);
    EXPECT_EQ(list.nuclei[1].GetCharge(0), 50);

    ASSERT_TRUE(WriteMCIsotopeList(path, list.nuclei));
    const IsotopeList again = *ReadMCIsotopeList(path);
    EXPECT_EQ(again.good, 3);
    EXPECT_TRUE(again.nuclei[0].MatchesChargeStates(list.nuclei[0], 3));
    EXPECT_FALSE(ReadMCIsotopeList(folder + "/none"));
}

TEST_F(RayFiles, OfTheExampleGoThroughItsLine)
{
    Paths().monteCarloIsotopeListFile = SourceFolder() + "examples/ca48_wedge.listiso";
    Paths().monteCarloInputRaysFile = SourceFolder() + "examples/ca48_wedge.inrays";
    EXPECT_EQ(ReadMCIsotopeList(Paths().monteCarloIsotopeListFile)->good, 6);
    for (const IsotopeSource source : {IsotopeSource::List, IsotopeSource::InputRays}) {
        run = MakeTransmissionRun(user, {At(0, end), At(0, end), source});
        run->Run(5000, grid);
        EXPECT_GT(run->GetAccepted(), source == IsotopeSource::List ? 50 : 2500);
    }
}
