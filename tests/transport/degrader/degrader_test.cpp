// Degraders for the line of the example: 450 mg/cm2 of aluminium at a dispersion of -60 mm per percent, designed for
// the last dipole with its slits of 5 mm to either side.

#include "testexperiment.h"
#include "transport/ca48line.h"
#include "transport/degrader/curvedfoil.h"
#include "transport/degrader/degraderplots.h"

namespace {

// Wedge angles of the unchanged line. At the first, ions of different momentum end at the same
// place; at the second they leave the wedge with the same energy.
constexpr double Achromatic_mrad = -0.88, Monochromatic_mrad = -4.25;

// Owns the line and the dialog data made from it. A test that changes optics or slits calls
// Prepare() again before it asks for angles, since the data keep what was found when they were
// made.
struct Degraders : TestExperiment {
    Degraders()
    {
        ClearCalculatedNuclei();
        Prepare();
    }
    // Makes new dialog data, which loses the former target block; the last dipole is therefore set
    // again at the end, and a test that wants another block must name it after this call.
    void Prepare()
    {
        RecalculateOptics();
        data.emplace(wedge);
        data->FindUpstreamSlitLimits();
        data->targetBlock = line.dipoles[3];
    }
    // Exchanges the dispersions and the slits of the two planes in each dipole and lets the wedge
    // slope along y. The line is then the same one turned by 90 degrees, so the expected angles
    // stay as they are. Nothing turns it back.
    void TurnIntoY()
    {
        for (BLOCK_D* dipole : line.dipoles) {
            std::swap(dipole->matrix(0, 5), dipole->matrix(2, 5));
            std::swap(dipole->planes[0].slits, dipole->planes[1].slits);
        }
        wedge.plane = 1;
        Prepare();
    }
    // The grid begins 150 mm left of the axis and is 300 mm long. With 16 intervals it has 17
    // points, 18.75 mm apart, and the axis lies on the middle one.
    static CustomShape Grid(int intervals)
    {
        CustomShape shape;
        shape.Build(intervals, 150, 300);
        return shape;
    }
    static double Rate() { return Ca48Line::Transmit(16, 26).Get(ColRate); }

    Ca48Line line;
    // Bound to the wedge of the line, so the line has to be declared before it.
    BLOCK_Wedge& wedge = *line.wedge;
    std::optional<BLOCK_Wedge_Dlg> data;
    RunMonitorThatNeverStops monitor;
};

TEST_F(Degraders, FormulaAndScanFindBothAnglesInBothPlanes)
{
    // Kept to show later that the scan, which tries many angles, puts the wedge back.
    const double rate = Rate(), angle = wedge.GetAngle();
    EXPECT_NEAR(angle, Achromatic_mrad, 0.01);    // found by bisection on single ions
    // The y plane has to come last because TurnIntoY() is not undone.
    for (int plane : {0, 1}) {
        if (plane == 1) TurnIntoY();
        const DegraderAngles formula = CalcDispersivePlaneOptics(*data);
        EXPECT_NEAR(formula.achromatic_mrad / Achromatic_mrad, 1, 0.03);
        EXPECT_NEAR(formula.monochromatic_mrad / Monochromatic_mrad, 1, 0.03);
        // In x the number of intervals doubles from 16 to 1024, seven scans; in y it grows by the
        // factor 8, which makes three.
        for (int intervals = 16; intervals <= 1024; intervals *= plane == 0 ? 2 : 8) {
            SCOPED_TRACE(testing::Message() << "plane " << plane << ", " << intervals << " intervals");
            const WedgeAngleScan scan = ScanWedgeAngles(*data, intervals, monitor);
            EXPECT_NEAR(scan.angles.achromatic_mrad, Achromatic_mrad, 0.03);
            EXPECT_NEAR(scan.angles.monochromatic_mrad, Monochromatic_mrad, 0.05);
        }
        // Equal to the last digit, not merely close: a scan that left a slit or an angle slightly
        // changed would show here.
        if (plane == 0) { EXPECT_EQ(Rate(), rate); }
    }
    EXPECT_EQ(wedge.GetAngle(), angle);
    EXPECT_TRUE(CalculatedNuclei().nuclei.empty());
}

// Each layer enlarges the relative deviations. Two ions of the setting fragment, 0.6 % apart, tell where they end.
TEST_F(Degraders, LayersBesideTheWedgeCountInItsAngle)
{
    const struct { const char* what; BLOCK* before; double silicon_mm; } cases[] = {
        {"behind the wedge", &wedge, 3}, {"between the later dipoles", line.dipoles[2], 1},
        {"before the wedge", line.dipoles[1], 1}, {"between the first dipoles", line.dipoles[0], 3}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        auto& layer = static_cast<BLOCK_M&>(*CreateBlock(BlockKind::Material, "", c.before));
        layer.material = Compound(14, c.silicon_mm, ThicknessUnit::Mm);
        // The layer must act by its energy loss alone and cut nothing.
        for (BLOCK_Component& plane : layer.planes) plane.slits.SetUsed(false);
        // The new block needs its charge section and its result columns first. Then the magnets
        // are tuned to the momentum that the layer leaves, and only after that are the dialog data
        // made from the line.
        AssignChargeSections();
        ResultColumns().InitTable();
        TuneForSettingFragment();
        Prepare();
        const DegraderAngles formula = CalcDispersivePlaneOptics(*data);
        const Celement sulphur(16, 26);
        // Follows one ion with charge 16 whose momentum is off by the given percentage, from the
        // first dipole to the end of the line, and returns its final x. Disabled blocks are passed
        // over.
        const auto endsAt = [&](double percent) {
            double x_mm = 0, p = MomentumFromBrho(line.dipoles[0]->GetBrho(), 16) * (1 + 0.01 * percent);
            for (const BLOCK* block = line.dipoles[0]; block; block = block->GetNextEnabled())
                if (block->IsOptical()) {
                    const auto& dipole = static_cast<const BLOCK_D&>(*block);
                    // Each dipole images x onto -x and adds its dispersion times the deviation in
                    // percent. With 60 mm per percent, an excess of 0.3 % shifts the ion by 18 mm.
                    x_mm = dipole.matrix(0, 5) * 100 * (BrhoFromMomentum(p, 16) / dipole.GetBrho() - 1) - x_mm;
                } else {
                    // The thickness is taken where the ion crosses the layer. This ties its energy
                    // loss to its position, and so the result to the angle of the wedge.
                    const auto& matter = static_cast<const BLOCK_Compound&>(*block);
                    const double behind = GetEnergyAfterLayer(sulphur, EnergyFromMomentum(sulphur, p), matter.material,
                                                              matter.GetThicknessAt(x_mm, 0));
                    p = MomentumFromEnergy(sulphur, behind);
                }
            return x_mm;
        };
        wedge.SetAngle(formula.achromatic_mrad);
        wedge.SetAngle(formula.achromatic_mrad);
        EXPECT_NEAR(endsAt(0.3), endsAt(-0.3), 0.6);
        // The counter-test: only 0.2 mrad beside the angle of the formula, the two ions end at
        // least twice as far apart as was allowed above.
        wedge.SetAngle(formula.achromatic_mrad - 0.2);
        EXPECT_GT(std::abs(endsAt(0.3) - endsAt(-0.3)), 1.2);
        // The next case must find the line without this layer.
        DeleteBlock(&layer);
    }
}

TEST_F(Degraders, NeitherLaterSlitsNorACoarseGridMisleadTheScan)
{
    BLOCK* const detector = CreateBlock(BlockKind::Material);    // behind the last slits
    ResultColumns().InitTable();
    wedge.SetThicknessParams(1500, ThicknessUnit::MgCm2);
    TuneForSettingFragment();
    // The spot of the beam blurs the momenta across narrow slits, but it is as likely on one side as on the other: by single
    // rays too both widths are least at the slopes of the formula.
    const struct { BLOCK* block; double opening_mm; } cases[] = {{detector, 60}, {line.dipoles[3], 10}};
    for (const auto& c : cases) {
        line.dipoles[1]->planes[0].slits.SetWidth(c.opening_mm);
        Prepare();
        // Only now, since Prepare() has just chosen the last dipole again.
        data->targetBlock = c.block;
        const DegraderAngles formula = CalcDispersivePlaneOptics(*data);
        const DegraderAngles scan = ScanWedgeAngles(*data, 16, monitor).angles;
        EXPECT_NEAR(scan.achromatic_mrad / formula.achromatic_mrad, 1, 0.02) << c.opening_mm;
        EXPECT_NEAR(scan.monochromatic_mrad / formula.monochromatic_mrad, 1, 0.02) << c.opening_mm;
        // Also with the detector as the target block, the slits before it must be in use after the
        // scan.
        EXPECT_TRUE(line.dipoles[3]->planes[0].slits.IsUsed());
    }
}

TEST_F(Degraders, TheScanShowsTheDispersionThatTheWedgeLeaves)
{
    // A flat layer widens the momenta by the factor 1 / (1 - 0.88 / 4.25) and the second half disperses by 60 mm/%.
    const WedgeAngleScan scan = ScanWedgeAngles(*data, 16, monitor);
    // Point 8 is the middle of the 16 intervals, where the trial angle is zero and the degrader is
    // a flat layer.
    EXPECT_NEAR(scan.reducedDispersion.x[8], 0, 1e-9);
    // The two halves cancel except for 60 * 0.88 / 4.25, about 12.4 mm per percent.
    EXPECT_NEAR(std::abs(scan.reducedDispersion.y[8]), 60 * 0.88 / 4.25, 0.5);

    const Plot plot = MakeWedgeAnglePlot(*data, scan);
    // A fatal check, because the panes are indexed right below.
    ASSERT_EQ(plot.panes.size(), 4u);
    EXPECT_EQ(plot.panes[1].xMarker.centre, scan.angles.achromatic_mrad);
    EXPECT_EQ(plot.panes[2].xMarker.centre, scan.angles.monochromatic_mrad);
}

TEST_F(Degraders, ADetectorInWhichTheIonsStopCanBeTheBlock)
{
    auto& stopper = static_cast<BLOCK_M&>(*CreateBlock(BlockKind::Material));
    stopper.material = Compound(14, 50, ThicknessUnit::Mm);
    // With the last slits out of the way, ions far from the axis reach the detector too.
    line.dipoles[3]->planes[0].slits.Disable();
    ResultColumns().InitTable();
    data->targetBlock = &stopper;
    EXPECT_NEAR(ScanWedgeAngles(*data, 64, monitor).angles.monochromatic_mrad, Monochromatic_mrad, 0.2);
}

TEST_F(Degraders, WithoutSlitsOrTransmissionThereAreNoAngles)
{
    ScriptedUser user;
    // The user breaks off during the scan. What was transmitted so far is reported, but no angle
    // is given, and the wedge has its old angle again.
    user.escapeAfter = 5;
    const WedgeAngleScan stopped = ScanWedgeAngles(*data, 16, *user.Watch(""));
    EXPECT_TRUE(stopped.stopped && stopped.transmitted && !HasValue(stopped.angles.achromatic_mrad));
    EXPECT_NEAR(wedge.GetAngle(), Achromatic_mrad, 0.01);

    // At this field the fragment no longer gets through the second dipole, which the scan and the
    // shape search each report in their own way.
    line.dipoles[1]->SetBrho(2);
    EXPECT_FALSE(ScanWedgeAngles(*data, 16, monitor).transmitted);
    CustomShape shape = Grid(16);
    EXPECT_EQ(SearchCustomShape(shape, *data, ProfileAim::Achromatic, monitor).failure, ShapeResults::NothingOnAxis);

    line.dipoles[1]->planes[0].slits.Disable();
    // The open slits are noticed only by new dialog data, as the limits upstream are looked up
    // there.
    Prepare();
    EXPECT_FALSE(HasValue(CalcDispersivePlaneOptics(*data).monochromatic_mrad));
}

TEST(LocateMinimum, FindsWhereTheFlanksMeet)
{
    const struct { const char* what; std::vector<double> values; double place; } cases[] = {
        {"|x - 2.25|", {2.25, 1.25, 0.25, 0.75, 1.75}, 2.25},
        {"the left flank is twice as steep", {4.2, 2.2, 0.2, 0.9, 1.9}, 2.1},
        {"mirrored at the left end", {0.75, 0.25, 1.25, 2.25}, 0.75},
        {"mirrored at the right end", {2.25, 1.25, 0.25, 0.75}, 2.25},
        {"trials without transmission", {NoValue, 1.25, 0.25, 0.75, 1.75, NoValue}, 2.25},
        {"lowest at an end", {3, 2, 1}, NoValue},
        {"lowest at the last transmitted one", {3, 2, 1, NoValue}, NoValue},
        {"a flank that falls away", {0.5, 1, 0, 2, 3}, NoValue}};
    for (const auto& c : cases) {
        Curve curve("");
        // The count before adding serves as x, so the places are indices from 0.
        for (double value : c.values) curve.Add(curve.GetCount(), value);
        EXPECT_NEAR(LocateMinimum(curve), c.place, 1e-9) << c.what;
    }
}

TEST_F(Degraders, TheNeighboursTellTheThickness)
{
    // Nothing but the fields of the magnets on both sides tells the result: it is the aluminium
    // that explains the step between them.
    EXPECT_NEAR(CalcThicknessFromNeighbours(*data), 450, 0.5);
    // With the magnets as they are, a foil behind the wedge takes over its share.
    static_cast<BLOCK_M*>(CreateBlock(BlockKind::Material, "", &wedge))->material =
        Compound(13, 100, ThicknessUnit::MgCm2);
    EXPECT_NEAR(CalcThicknessFromNeighbours(*data), 350, 0.5);
    // So does the gas of a separator, before which the ions are faster than its field tells.
    TuneBlockForFragment(static_cast<BLOCK_Optic&>(*CreateBlock(BlockKind::GasFS, "", &wedge)));
    Prepare();
    EXPECT_NEAR(CalcThicknessFromNeighbours(*data), 450, 0.5);
}

TEST_F(Degraders, WedgeFoilAndShapeAreOneDegrader)
{
    const double rate = Rate();
    std::vector<double> thickness;
    // Thirteen points across the region that the ions use serve as the reference for both other
    // profiles.
    for (double x = -30; x <= 30; x += 5) thickness.push_back(wedge.GetThicknessAt(x));
    const auto expectSame = [&](WedgeProfile mode) {
        wedge.SetProfileMode(mode);
        // Much closer than a homogeneous layer, which is off by 1.6 % at the slits.
        for (size_t i = 0; i < thickness.size(); ++i)
            EXPECT_NEAR(wedge.GetThicknessAt(-30. + 5 * i) / thickness[i], 1, 0.001);
        EXPECT_NEAR(Rate() / rate, 1, 0.02);
    };
    // Read while the wedge still has its plain profile; both replacements are scaled to this
    // thickness on the axis.
    const double centre_um = wedge.material.GetThicknessInUnit(ThicknessUnit::MicronPath);

    wedge.profile = std::make_unique<CurvedProfile>();
    wedge.profile->Build(16, 150, 300);
    ASSERT_TRUE(CalcCurvedFoil(*wedge.profile, *data, wedge.GetAngle()));
    // The foil has its form from the angle and only now its thickness, so this has to follow the
    // calculation.
    wedge.profile->CalcFromThickness(centre_um);
    expectSame(WedgeProfile::Curved);

    for (int intervals : {16, 64, 256}) {
        SCOPED_TRACE(intervals);
        CustomShape shape = Grid(intervals);
        // From the second grid on, the wedge already carries the shape found with the previous
        // one, and the search must not depend on it.
        const ShapeResults results = SearchCustomShape(shape, *data, ProfileAim::Achromatic, monitor);
        ASSERT_EQ(results.failure, ShapeResults::None);
        EXPECT_NEAR(results.AngleAtZero(), Achromatic_mrad, 0.05);
        for (const auto& end : {results.points.front(), results.points.back()})
            EXPECT_NEAR(end.angle_mrad, Achromatic_mrad, 0.05);    // far beyond the slits
        EXPECT_FALSE(wedge.planes[0].slits.IsUsed());
        shape.CalcFromThickness(centre_um);
        // The wedge gets its own copy and the local shape ends with the loop.
        wedge.customShape = std::make_unique<CustomShape>(shape);
        expectSame(WedgeProfile::Custom);
    }
}

TEST_F(Degraders, AMonochromaticShapeGivesOneEnergyThoughItMissesTheSlits)
{
    CustomShape shape = Grid(64);
    EXPECT_NEAR(SearchCustomShape(shape, *data, ProfileAim::Monochromatic, monitor).AngleAtZero(), Monochromatic_mrad,
                0.1);
    const ShapeResults traced = TraceCustomShape(shape, *data, true, monitor);
    // The 64 intervals are 4.69 mm wide and the axis is point 32, so point 38 lies at 6 * 4.69 =
    // 28.1 mm.
    const BeamAtBlock& outer = traced.points[38].beam;    // at 28 mm, where the ions arrive with 1 MeV/u less
    EXPECT_NEAR(outer.energy_MeVu.mean, traced.centre.energy_MeVu.mean, 0.02);
    // With equal energies nothing brings the ions back to the axis: they arrive as far out as they
    // crossed the wedge, beyond the slits of 5 mm. The sign depends on the imaging, hence the
    // absolute value.
    EXPECT_NEAR(std::abs(outer.position_mm.mean), 28, 1);
    EXPECT_TRUE(line.dipoles[3]->planes[0].slits.IsUsed());
}

TEST_F(Degraders, AThickShapeIsFoundThroughSlitsOnTheWay)
{
    wedge.material.SetThickness(1500, ThicknessUnit::MgCm2);
    Ca48Line::SetSlit(*line.dipoles[3], 20);
    BLOCK* const detector = CreateBlock(BlockKind::Material);
    ResultColumns().InitTable();
    TuneForSettingFragment();
    // Gives the thick wedge its achromatic angle, which is the value the shape is compared with
    // below.
    line.MakeAchromatic();
    Prepare();
    data->targetBlock = detector;
    CustomShape shape = Grid(16);
    const ShapeResults results = SearchCustomShape(shape, *data, ProfileAim::Achromatic, monitor);
    EXPECT_NEAR(results.AngleAtZero() / wedge.GetAngle(), 1, 0.02);
}

TEST_F(Degraders, SlitsNarrowerThanTheGridMakeNoShape)
{
    // The points of the grid are 18.75 mm apart, so only the one on the axis gets ions through
    // this opening, and one point gives no slope.
    Ca48Line::SetSlit(*line.dipoles[1], 10);
    Prepare();
    CustomShape shape = Grid(16);
    EXPECT_EQ(SearchCustomShape(shape, *data, ProfileAim::Achromatic, monitor).failure, ShapeResults::TooFewPoints);
    // A failed search leaves a shape without thickness, not a half-finished one.
    EXPECT_EQ(shape.thickness->GetMaxValue(), 0);
}

TEST_F(Degraders, NoShapeIsFoundWhereTheThicknessHasNoEffect)
{
    const auto search = [&](ProfileAim aim) {
        CustomShape shape = Grid(64);
        return SearchCustomShape(shape, *data, aim, monitor).failure;
    };
    wedge.SetEnabled(false);
    // Without the energy loss in the wedge the later magnets need higher fields.
    TuneForSettingFragment();
    for (ProfileAim aim : {ProfileAim::Achromatic, ProfileAim::Monochromatic})
        EXPECT_EQ(search(aim), ShapeResults::NoEffect);

    wedge.SetEnabled(true);
    // Right behind the wedge the position of an ion does not yet depend on the thickness it
    // crossed, but its energy does. So the achromatic search finds no effect while the
    // monochromatic one succeeds.
    data->targetBlock = CreateBlock(BlockKind::Drift, "", &wedge);
    ResultColumns().Rebuild();
    RecalculateOptics();
    EXPECT_EQ(search(ProfileAim::Achromatic), ShapeResults::NoEffect);
    EXPECT_EQ(search(ProfileAim::Monochromatic), ShapeResults::None);
}

TEST_F(Degraders, TheHeightOfAFoilIsTheIntegralOfItsSlope)
{
    // With u = t / e0 the height is e0 / 2k (u sqrt(u2 - 1) - arcosh u) for a wedge of k micron per mm.
    for (double k : {-2.0, 3.0}) {
        CurvedProfile foil;
        foil.Build(256, 100, 300);
        ASSERT_TRUE(CalcCurvedFoil(foil, *data, k));
        // The foil reaches from -100 to 200 mm, so its thinnest end is at 200 mm for a negative k
        // and at -100 mm for a positive one. For k = -2 the centre of 1667 micron leaves e0 =
        // 1267, and over 300 mm the thickness grows by 600 to u = 1.47.
        const double centre = 4500 / 2.699, e0 = centre - (k < 0 ? 400 : 300), u = 1 + 300 * std::abs(k) / e0;
        EXPECT_NEAR(foil.e0_um, e0, 0.01);
        EXPECT_NEAR(foil.h_mm, e0 / (2 * std::abs(k)) * (u * std::sqrt(u * u - 1) - std::acosh(u)), 0.05);
        // The height is counted from the thinnest end.
        EXPECT_EQ(k < 0 ? foil.height->GetLastValue() : foil.height->GetFirstValue(), 0);
    }
    CurvedProfile foil;
    foil.Build(16, 150, 300);
    EXPECT_TRUE(CalcCurvedFoil(foil, *data, 0) && foil.h_mm == 0);
    EXPECT_FALSE(CalcCurvedFoil(foil, *data, 20));    // 1.67 mm are used up after 83 mm
}

TEST_F(Degraders, AFitReturnsThePolynomialThatMadeTheShape)
{
    const WedgeAngles made{{1.667, -9e-4, 2e-6, -3e-9, 4e-11}, 4};
    CustomShape shape = Grid(32);
    ASSERT_TRUE(FillPolynomialShape(shape, made));
    shape.CalcFromThickness(1667);    // through its slopes, as when it becomes the current one
    WedgeAngles found{.order = 4};
    const ShapeFit fit = FitCustomShape(shape, -100, 100, found);
    // Compared as ratios, since the coefficients reach from 1.667 down to 4e-11 and no absolute
    // tolerance would suit them all.
    for (int k = 0; k <= 4; ++k) EXPECT_NEAR(found.coef[k] / made.coef[k], 1, 1e-5) << k;
    // The points are 9.375 mm apart with number 16 on the axis. Number 6 at -93.75 mm and number
    // 26 at 93.75 mm are the outermost within 100 mm.
    EXPECT_EQ(fit.report.at(3), "I_start=6;   I_stop=26;   N_points=21");

    // The second range begins beyond the end of the grid at 150 mm. The third holds the points
    // from 0 to 46.875 mm, which are six, one fewer than the fit accepts below.
    const struct { double left, right; const char* problem; } cases[] = {
        {5, 5, "Should be X_right > X_left"}, {151, 200, "not overcrossed"}, {0, 47, "not enough points"}};
    for (const auto& c : cases)
        EXPECT_NE(FitCustomShape(shape, c.left, c.right, found).problem.find(c.problem), std::string::npos);
    EXPECT_EQ(FitCustomShape(shape, 0, 57, found).problem, "");    // seven points

    // 1 + 0.01 x reaches zero at -100 mm, inside the grid. The shape is refused and left with zero
    // thickness and a finite height.
    EXPECT_FALSE(FillPolynomialShape(shape, {{1, 0.01}, 1}));
    EXPECT_EQ(shape.thickness->GetFirstValue(), 0);
    EXPECT_TRUE(std::isfinite(shape.h_mm));
}

}  // namespace
