/*
 * Follows an ion through a line of up to three solenoids, by steps through the field and by
 * matrices, and checks both against conserved quantities and reference figures. The tests change
 * the system of the fixture, then call the calculation or a scan directly, or write the settings
 * to the file from which the dialog takes them. The later tests cover that file, its refusal of
 * bad values and the hand-over from a solenoid block of the beamline.
 */
#include "beamline/calcblock.h"
#include "dialogs/optics/magnets/soldlg.h"
#include "nucdata/kinematics.h"
#include "utilities/tooltest.h"
#include "utilities/twinsol/twinsoldlg.h"
#include "utilities/twinsol/twinsolplot.h"

using R = TwinsolResults;
using D = TTwinsolDlg;

struct Twinsol : ToolTest {
    TwinsolSettings settings;
    // A reference into the settings, so what a test changes here is also what it writes to a file.
    G_twinsol& system = settings.system;
};

TEST_F(Twinsol, SpeedAndCanonicalAngularMomentumStay)
{
    system.solenoids[0].firstHalf = 1.5;
    system.solenoids[1].enabled = true;
    system.solenoids[1].direction = -1;
    system.ray = BEAM(5, 2, -5, 6, 0, 0);
    const R r = CalculateSystem(system);
    const double brho = BrhoFromEnergy(10, system.ion.GetIonMassAtOwnQ(), 18);
    // The first two terms are the angular momentum about the axis, the last one is the share of
    // the field. Their sum is conserved in a field symmetric about the axis, though either part
    // changes in the coils. With r in mm, Bz in T and Brho in T m the last term comes out in mm x
    // mrad without a factor.
    const auto momentum = [&](size_t i) {    // over the momentum of the ion, mm x mrad
        const auto& t = r.sets[R::RayTrace];
        return t[R::X][i] * t[R::P][i] - t[R::Y][i] * t[R::T][i] + r.Bz[i] * t[R::R][i] * t[R::R][i] / (2 * brho);
    };
    for (size_t i = 0; i < r.z.size(); ++i) {
        // A magnetic field does no work, so the speed must stay that of 10 MeV/u.
        ASSERT_NEAR(r.beta[i] / BetaFromEnergy(10), 1, 1e-6);
        ASSERT_NEAR(momentum(i) / momentum(0), 1, 0.005) << r.z[i];
    }
}

TEST_F(Twinsol, TraceEndsAtTheDistanceWhateverTheStep)
{
    const R coarse = CalculateSystem(system);
    EXPECT_EQ(coarse.z.size(), 187u);
    system.step /= 2;
    const R fine = CalculateSystem(system);
    // The margin is a part of the radius, since x or y alone may pass close to zero.
    for (const int k : {R::X, R::Y})
        EXPECT_NEAR(fine.sets[2][k].back(), coarse.sets[2][k].back(), 0.001 * fine.sets[2][R::R].back());

    // A ray on the axis stays straight, so its path is the distance of 7.4 m and its time is 7.4 /
    // (0.2998 x beta) ns. A step of 1 m does not divide 7.4, so the last step has to be cut short.
    system.ray = BEAM();
    for (const double step : {0.002, 0.1, 1.}) {
        system.step = step;
        EXPECT_NEAR(CalculateSystem(system).time_ns.back(), 7.4 / (0.299792458 * BetaFromEnergy(10)), 1e-6);
    }
    // This step would need more than ten million steps for 7.4 m and is refused.
    system.step = 7e-7;
    EXPECT_NE(FindTwinsolObstacle(system), "");
}

// The figures are those of an integration through the unexpanded Biot-Savart field of the two current sheets, and of
// thick lenses multiplied by hand. The hard-edged coils focus too strongly; the soft-edge term mends a part of that.
TEST_F(Twinsol, ShippedLineAgreesWithTheExactField)
{
    ASSERT_EQ(ReadTwinsolSettings(ProgramFolder() + "files/twinsol_init.twnsl", settings), "");
    const R r = CalculateSystem(system);
    EXPECT_NEAR(r.sets[R::RayTrace][R::X].back(), 2.229, 0.1);
    EXPECT_NEAR(r.sets[R::RayTrace][R::Y].back(), -0.254, 0.1);
    EXPECT_NEAR(r.sets[R::RayValues][R::R].back(), 18.20, 0.05);
    system.softCorrections = false;
    EXPECT_NEAR(TransportByMatrix(system, R::RayValues, 7.4)[R::R], 46.97, 0.05);
}

// Outside the field the angular momentum about the axis is what it was, whatever the sums of the lengths round to.
TEST_F(Twinsol, RaysLeaveTheLastCoilThroughItsEdge)
{
    system.solenoids[1].enabled = true;
    // The lengths are varied so that their sums round to either side of the coil edge. A ray that
    // ended just inside the coil would keep the rotation of the field.
    for (const double coil_m : {0.5944, 0.5945})
        for (const double first_m : {0.3, 0.5, 0.7, 1., 1.3}) {
            system.solenoids[0].firstHalf = first_m;
            system.solenoids[1].coilLength = coil_m;
            // The offsets depend on the lengths changed above and must be renewed before the
            // transport.
            system.UpdateOffsets();
            const auto v = TransportByMatrix(system, R::RayValues, system.GetTotalLength());
            // At the start x = 5, y = -5 and the angles are 20 and 25, so x p - y t = 5 x 25 + 5 x
            // 20 = 225.
            EXPECT_NEAR(v[R::X] * v[R::P] - v[R::Y] * v[R::T], 5 * 25 + 5 * 20, 1e-6) << coil_m << " " << first_m;
        }
}

TEST_F(Twinsol, AnglesJumpAtTheEdgeOfTheCoilAndNotBefore)
{
    system.solenoids[0].firstHalf = 1.5;
    // The dialog reads its settings from this file when it is built, so they have to be written
    // first.
    WriteTwinsolSettings(AbsolutePath(Paths().twinsolFile, Paths().filesDir), settings);
    D dialog(host);
    Press(dialog, D::Calculate);
    Pick(dialog, D::TrackPosition, 1);    // x1L
    EXPECT_EQ(dialog.Text(D::Result + 1), "20");
    // The result cells lie in rows of six, one row for each set: 6 + 1 is the first angle in the
    // second set and 6 + 3 the second angle. The same count selects the result of a scan below.
    EXPECT_EQ(dialog.Text(D::Result + 6 + 1), "20");
    EXPECT_EQ(dialog.Text(D::Result + 6 + 3), "25");
    const Plot plot = *ScanParameter(system, {0, 6 + R::T, 1}, monitor);
    for (const double angle : CurvesOf(plot, 1)[0].y) ASSERT_NEAR(angle, 20, 1e-9);

    // The trace now ends after 1 m, before the coil begins. Result 6 belongs to a matrix set,
    // which does not need the trace; result 12 = 2 x 6 is the first of the traced set and has no
    // value there.
    system.maxDistance = 1;
    EXPECT_EQ(FindScanObstacle(system, {0, 6, 1}), "");
    EXPECT_NE(FindScanObstacle(system, {0, 12, 1}), "");
}

TEST_F(Twinsol, NothingIsShownBehindAThickAbsorber)
{
    system.useAbsorber = true;
    system.absorber.SetThickness(1, ThicknessUnit::Mm);
    WriteTwinsolSettings(AbsolutePath(Paths().twinsolFile, Paths().filesDir), settings);
    D dialog(host);
    Press(dialog, D::Calculate);
    EXPECT_EQ(user.heard, std::vector<std::string>{
                              "Too thick midplane absorber!\nCheck thickness | Projectile stopped in the Absorber!"});
    // Behind the absorber the traced row and the energy go blank, while the second row, which
    // comes from matrices, remains.
    EXPECT_EQ(dialog.Text(D::Result + 12), "");
    EXPECT_EQ(dialog.Text(D::Energy), "");
    EXPECT_NE(dialog.Text(D::Result + 6), "");
    // The start lies before the absorber, so the same cells show the ray and its energy again.
    Pick(dialog, D::TrackPosition, 0);
    EXPECT_EQ(dialog.Text(D::Result + 12), "5");
    EXPECT_EQ(dialog.Text(D::Energy), "10");

    const Plot plot = MakeTwinsolPlot(settings, CalculateSystem(system));
    ASSERT_EQ(CurvesOf(plot, 2).size(), 6u);
    EXPECT_EQ(CurvesOf(plot, 2)[3].legend, "X  RayTrace");
    // The curve breaks off at the absorber, and point 100 lies behind it.
    EXPECT_FALSE(CurvesOf(plot, 2)[3].HasPoint(100));
}

TEST_F(Twinsol, ScanVariesTheChosenSolenoid)
{
    system.solenoids[2].enabled = true;
    system.UpdateOffsets();
    // The field at the centre of the defocusing solenoid grows as its setting does.
    system.ray = BEAM();
    const Plot plot = *ScanParameter(system, {6, 35, 10}, monitor);
    const Curve& Bz = CurvesOf(plot)[1];
    EXPECT_EQ(plot.panes[0].axes.x.title, "3-nd solenoid: B_field Max (T)");
    // The scan runs from 0.4 to 8 T, and the field at the centre must follow the setting over that
    // whole span.
    EXPECT_NEAR(Bz.y.back() - Bz.y.front(), 8 - 0.4, 0.03);
    EXPECT_EQ(plot.lines[2], "");

    const Plot ofCoil = *ScanParameter(system, {2, 18, 3}, monitor);
    EXPECT_NEAR(CurvesOf(ofCoil)[0].x.back(), 0.2962, 1e-9);
    EXPECT_TRUE(ofCoil.lines[2].starts_with("Attention!!!"));
}

TEST_F(Twinsol, ScanLeavesTheResultsAndRefusesAnEmptyRange)
{
    D dialog(host);
    Press(dialog, D::Calculate);
    const std::string before = dialog.Text(D::Result + 12);
    Press(dialog, D::Scan);
    Pick(dialog, D::TrackPosition, 7);
    EXPECT_EQ(dialog.Text(D::Result + 12), before);
    EXPECT_EQ(user.heard.size(), 0u);
    // This parameter has no range to scan here: the user hears one message, and the graph of the
    // first scan remains the single one.
    Pick(dialog, D::Parameter, 4);
    Press(dialog, D::Scan);
    EXPECT_EQ(user.heard.size(), 1u);
    EXPECT_EQ(GraphsOf(dialog).size(), 1u);
    // A changed input makes the results out of date, so the cells are cleared and the plot is
    // locked until the next calculation.
    Type(dialog, D::Distance, "5");
    EXPECT_EQ(dialog.Text(D::Result + 12), "");
    EXPECT_FALSE(dialog.Control(D::PlotSets)->isEnabled());
}

TEST_F(Twinsol, FileComesBackOrChangesNothing)
{
    TwinsolSettings read;
    ASSERT_EQ(ReadTwinsolSettings(ProgramFolder() + "files/twinsol_init.twnsl", read), "");
    // The values are moved away from those just read, so that the comparison fails if one of them
    // is not written.
    read.system.softCorrections = false;
    read.system.solenoids[2].electrode.enabled = true;
    read.plot = {{true, false, false}, true, 4};
    const std::string path = Paths().filesDir + "/a.twnsl";
    ASSERT_TRUE(WriteTwinsolSettings(path, read));
    ASSERT_EQ(ReadTwinsolSettings(path, settings), "");
    // Writing what was read back and comparing the two files covers each stored value without
    // naming it.
    WriteTwinsolSettings(path + "2", settings);
    EXPECT_EQ(ReadWholeFile(path + "2"), ReadWholeFile(path));

    EXPECT_EQ(ReadTwinsolSettings(Write("b.twnsl", "[twinsol]\nMaxDistance=3\nStep=0"), settings),
              "[twinsol] Step = 0: must be above 0");
    EXPECT_NE(ReadTwinsolSettings(Write("b.twnsl", "[plot_options]\nComboSelectPos=6"), settings), "");
    EXPECT_EQ(settings.plot.coordinate, 4);
    // The distance of 3 stood before the faulty step in the refused file, so values must not be
    // taken over until the whole file has passed.
    EXPECT_NE(system.maxDistance, 3);
    EXPECT_EQ(ReadTwinsolSettings(Write("b.twnsl", "[twinsol]\nMaxDistance=3"), settings), "");
    // A file without plot options sets them back to their defaults, whereas system values it does
    // not mention stay as they were.
    EXPECT_EQ(settings.plot.coordinate, 0);
    EXPECT_FALSE(system.softCorrections);
}

TEST_F(Twinsol, FailedLoadAndSaveKeepNameAndDialog)
{
    D dialog(host);
    // Without this the last check would fail in any case, as a dialog that was not shown is not
    // visible.
    dialog.show();
    user.names = {Write("bad.twnsl", "[projectile]\nZ=0")};
    Press(dialog, D::Load);
    // The name of a file that could not be read must not replace the current one.
    EXPECT_EQ(Paths().twinsolFile, "twinsol_origin.twnsl");
    // The folder does not exist, so the saving fails, and the dialog must stay open to keep the
    // input.
    Paths().twinsolFile = "no folder/a.twnsl";
    Press(dialog, D::SaveAndExit);
    EXPECT_EQ(user.heard.back(), "error: open file | a.twnsl");
    EXPECT_TRUE(dialog.isVisible());
}

TEST_F(Twinsol, SolenoidBlockHandsItsTuningOver)
{
    OpenExample();
    auto& block = *static_cast<BLOCK_Sol*>(CreateBlock(BlockKind::Solenoid));
    ResultColumns().InitTable();
    AssignChargeSections();
    RecalculateOptics();
    block.direction = -1;
    block.solenoid.maxField = 3.25;
    // Takes the place of the command that opens the utility: it reads the file the button has just
    // written. Were the command not run, the settings would keep their defaults and the checks
    // below would fail.
    commands.On(19977, [&] { ReadTwinsolSettings(AbsolutePath(Paths().twinsolFile, Paths().filesDir), settings); });
    Press(TSolDlg(host, block), TSolDlg::TwinSol);
    EXPECT_TRUE(Paths().twinsolFile.starts_with("SolBlock "));
    EXPECT_EQ(system.solenoids[0].maxField, 3.25);
    EXPECT_EQ(system.solenoids[0].direction, -1);
    EXPECT_TRUE(system.ion.Is(42, 16));
    // The energy must belong to the rigidity of 3.879 T m for mass 41.97 and charge 16, the fully
    // stripped ion.
    EXPECT_NEAR(system.ion.energy_MeVu, EnergyFromBrho(3.879, 41.97, 16), 1);
}
