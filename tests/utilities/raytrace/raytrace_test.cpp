/*
 * Feeds small hand-written files of ray crossings and ray traces to their readers and checks the
 * return codes, the curves and the plots made from them. A text goes through Write into the user's
 * folder, is read into the array or the trace of the fixture, and is then turned into a grid, a
 * plot or curves whose values can be followed by hand. The last test opens the dialog in its start
 * modes and looks at the graphs and messages that result.
 */
#include "utilities/raytrace/moterdlg.h"
#include "utilities/tooltest.h"

using D = TMoterPlotDlg;

// The array and the trace start empty in each test, and the remembered choices of the dialog are
// cleared because they outlive it.
struct RayFiles : ToolTest {
    RayFiles() { RememberedMoterSettings() = {}; }
    Array_MOTER_location array;
    MoterTrace trace;
};

TEST_F(RayFiles, IntersectionFilesWithFaults)
{
    std::string many;
    // One ray at 21 different locations, which the reader refuses with -4.
    for (int i = 0; i < 21; ++i) many += Format("1 %d 0 0 0 0 0 0\n", i);
    // Zero or more means the file was read, a negative code names the fault. Windows line ends and
    // a missing last line end are accepted. A blank line or a remark gives -2, and a line with
    // seven numbers instead of eight gives -3.
    const std::pair<std::string, int> cases[] = {{"1 1 0 0 0 0 0 0\r\n2 1 0 0 0 0 0 0", 2},
                                                 {"", 0},
                                                 {"1 1 0 0 0 0 0 0\n\n", -2},
                                                 {"! some rays of it\n", -2},
                                                 {"1 1 0 0 0 0 0", -3},
                                                 {many, -4}};
    for (const auto& [text, code] : cases) EXPECT_EQ(array.ReadFile(Write("a.motsec", text)), code) << text;
}

TEST_F(RayFiles, LostRayDoesNotMixTheOthers)
{
    // X at the second location is twice that at the first. Ray 3 is lost, ray 5 has no number there.
    array.ReadFile(Write("a.motsec",
                         "1 7 0 0 0 0 0 0\n1 9 0 0 0 0 0 0\n2 7 1 0 0 0 0 0\n2 9 2 0 0 0 0 0\n3 7 2 0 0 0 0 0\n"
                         "4 7 5 0 0 0 0 0\n4 9 10 0 0 0 0 0\n5 7 3 0 0 0 0 0\n5 9 NaN 0 0 0 0 0\n"));
    // Each pair is the index of a location, not its number, and the index of a coordinate. Here X
    // at location 7 goes against X at location 9.
    MOTER_struct_plot grid{{0, 0}, {1, 0}};
    ASSERT_EQ(grid.Fill(array), 1);
    // The upper end is the 10 of ray 4, the largest X at location 9.
    EXPECT_EQ(grid.yRange, (ValueRange{0, 10}));
    double sum = 0;
    for (const MapCell& cell : grid.cells) {
        sum += cell.value;
        // Rays are paired by number. Pairing by order would put ray 3 at the first location beside
        // ray 4 at the second, 2 against 10, off the line y = 2x.
        if (cell.value > 0) { EXPECT_NEAR(cell.y, 2 * cell.x, 1e-9); }
    }
    // Rays 1, 2 and 4 remain, as ray 3 is lost and ray 5 has no X at location 9.
    EXPECT_EQ(sum, 3);
    const Plot plot = MakePhaseSpacePlot(array, {0, 0}, {1, 2}, "a.motsec");
    EXPECT_EQ(plot.lines[2], "Y  [cm] :  location 9");
    // For Y at location 9 ray 5 counts again, since just its X is not a number: rays 1, 2, 4 and
    // 5.
    EXPECT_EQ(plot.panes[0].gate->statistics.sum, 4);
}

TEST_F(RayFiles, TraceIsTurnedBackIntoItsFirstFrame)
{
    ASSERT_EQ(trace.ReadTraceFile(Write("a.motrace", "!RotateZ180\n!BLOCK 1 99 0 2 4 0 3 0 \"Q 1\"\n"
                                                     "4 0 0 0 1 3 2 0 0 4 1 5 6 0\n!RotateZ180\n"
                                                     "4 1 0 0 1 3 2 0 0 4 1 5 6 0\n4 2 0 0 1 3 2 0 0 4 -1 5 6 0\n"
                                                     "4 3 0 0 1 3\n8 0 0 0 1\n\n9 0 0 0 1\n")), 1);
    // The file names rays 4, 8 and 9, with a blank line before the last, and two rays are kept.
    ASSERT_EQ(trace.rays.size(), 2u);
    for (MOTER_TraceRay& ray : trace.rays) ray.BuildCurves(false, 0);
    const MOTER_TraceRay& ray = trace.rays[0];
    // The lines of ray 4 hold the same 1 here. The second !RotateZ180 turns it to -1 from the
    // second point on, and the -1 in the eleventh column of the third point turns it back once.
    EXPECT_EQ(ray.trajectory[0].y, (std::vector<double>{1, -1, 1, -1}));
    // The fourth line ends after six numbers, so a curve fed from a later column gets NoValue
    // there and not the value of the point before.
    EXPECT_EQ(ray.trajectory[2].y, (std::vector<double>{2, -2, -2, NoValue}));
    EXPECT_EQ(ray.field[0].y, (std::vector<double>{3, 3, 3, -3}));
    EXPECT_EQ(ray.field[8].y, (std::vector<double>{5, 5, 5, NoValue}));

    const Plot plot = MakeTrajectoryPlots(trace, 1, "a.motrace");
    const BlockPlotPosition& block = plot.panes[0].blocks.at(0);
    EXPECT_EQ(block.name, "Q 1");
    EXPECT_EQ(block.kind, BlockPlotPosition::OfTracedBlock(int(BlockKind::Drift), "", 0, 1).kind);
    EXPECT_EQ(block.y2, 3);
    // In this pane the block reaches up to 10000, but it must not stretch the axis, which still
    // begins above -10.
    EXPECT_EQ(plot.panes[2].blocks.at(0).y2, 10000);
    EXPECT_GT(plot.panes[2].axes.y.GetLow(), -10);
}

TEST_F(RayFiles, SmoothedFieldKeepsItsSignOnUnevenSteps)
{
    std::string text;
    // The step grows from 0.1 to 0.5 at z = 50, so smoothing that counted points instead of
    // lengths would damp the two parts differently.
    for (double z = 0; z < 100; z += z < 50 ? 0.1 : 0.5)
        text += Format("1 %g 0 0 0 0 0 0 0 %g 1 0 0 0\n", z, std::sin(z / 5));
    trace.ReadTraceFile(Write("a.motrace", text));
    trace.rays.at(0).BuildCurves(true, 2);
    const Curve &field = trace.rays[0].field[2], &slope = trace.rays[0].field[5];
    // For a width of 2 and a wave sin(z / 5) the factor is exp(-0.08) = 0.923.
    const double damping = std::exp(-0.5 * 2 * 2 / 25);    // of a wave by a Gaussian
    // Points 100 to 499 are z from 10 to about 50. The beginning is left out, where the Gaussian
    // lacks neighbours on one side, and the last points have both step sizes within reach.
    for (int i = 100; i < 500; ++i) {
        ASSERT_NEAR(field.y[i], damping * std::sin(field.x[i] / 5), 0.003);
        ASSERT_NEAR(slope.y[i], damping * std::cos(slope.x[i] / 5) / 5, 0.001);
    }
}

TEST_F(RayFiles, StartOnAFilePlotsIt)
{
    Paths().moterIntersectionFile = ProgramFolder() + "files/MOTER/solenoids.motsec";
    Paths().moterTraceFile = ProgramFolder() + "files/MOTER/solenoids.motrace";
    for (const auto& [mode, plots] :
         {std::pair{StartMode::Plain, 0u}, {StartMode::Intersections, 1}, {StartMode::Traces, 2}}) {
        D dialog(host, mode);
        QCoreApplication::processEvents();
        EXPECT_EQ(GraphsOf(dialog).size(), plots);
        // The dialog is not shown, so the test asks whether the button would be visible together
        // with it.
        EXPECT_EQ(dialog.Control(D::CloseAll)->isVisibleTo(&dialog), plots > 0);
    }
    EXPECT_EQ(RememberedMoterSettings().x.location, 2);

    // The new file has a single location, so the remembered choice of 2 no longer fits and the
    // dialog falls back to location 1.
    Paths().moterIntersectionFile = Write("a.motsec", "1 1 0 0 0 0 0 0\n");
    Paths().moterTraceFile = Write("a.motrace", "! nothing\n");
    D dialog(host, StartMode::Traces);
    EXPECT_EQ(user.heard, std::vector<std::string>{"a.motrace | No rays in the file!"});
    EXPECT_FALSE(dialog.Control(D::CloseAll)->isVisibleTo(&dialog));
    EXPECT_EQ(dialog.Text(D::XLocation), "location 1");

    int starts = 0;
    // The command is replaced by a counter, so the button can be pressed without starting a
    // program.
    commands.On(14758, [&] { ++starts; });
    Press(dialog, D::StartMoter);
    EXPECT_EQ(starts, 1);
}
