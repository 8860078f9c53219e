/*
 * Compares traced rays with first-order formulas, then checks the dialog on top of the same
 * calculation. Trace sets the field relative to the beam, lets the other fields follow and returns
 * the results, so a test must change angle, drift or energy before it calls it.
 */
#include "nucdata/kinematics.h"
#include "utilities/analyzer/analyzerdlg.h"
#include "utilities/tooltest.h"

struct Analyzer : ToolTest {
    AnalyzerResults Trace(double beamOverSetting = 1)
    {
        // A ratio of 1 puts the beam exactly on the setting; 0.2 makes the field five times too
        // strong for it.
        setup.fields[AnalyzerSetup::Brho0] = setup.GetBeamBrho() / beamOverSetting;
        setup.FollowGivenField();
        return *TraceAnalyzer(setup);
    }
    AnalyzerSetup setup{Cproj(), 0.1, 0.01};
};

TEST_F(Analyzer, SmallShiftsAreThoseOfFirstOrder)
{
    for (const bool drift : {false, true})
        for (const double angle : {30, 90, 135, 200, 300, 405}) {
            SCOPED_TRACE(angle);
            setup.angle_deg = angle;
            setup.useDrift = drift;
            const AnalyzerResults r = Trace();
            const double c = std::cos(DegToRad(angle)), s = std::sin(DegToRad(angle)), L = drift ? 1 : 0;
            // The radius is 3 m, and one metre per 100 % is 10 mm per %. Without drift, 60 degrees
            // give 10 * 3 * (1 - 0.5) = 15.
            const double dispersion = 10 * (3 * (1 - c) + L * s);    // mm/%
            // The first index steps the rigidity and the second the starting position; 1 is the
            // middle of both.
            EXPECT_NEAR(r.rays[2][1].shift_mm, 0.01 * dispersion, 3e-4);
            EXPECT_NEAR(r.rays[1][0].shift_mm, -0.1 * (c - L * s / 3), 1e-4);
            if (dispersion > 0) { EXPECT_NEAR(r.brhoDispersion, dispersion, 0.01); }
        }
}

TEST_F(Analyzer, DispersionOnAndOffTheSetting)
{
    setup.angle_deg = 60;
    for (const double ratio : {1 + 1e-9, 1 + 1e-6, 1.0005}) EXPECT_NEAR(Trace(ratio).brhoDispersion, 15, 0.05) << ratio;
    EXPECT_FALSE(HasValue(Trace(0.2).rays[1][1].shift_mm));

    // The electric rigidity of a slow ion goes with the square of its momentum.
    setup.projectile.energy_MeVu = 0.1;
    // Sets the fields for the slow beam while the magnetic one is still given; only then does the
    // electric field become the given one.
    Trace();
    setup.given = AnalyzerSetup::E0;
    const AnalyzerResults electric = *TraceAnalyzer(setup);
    // One percent of magnetic rigidity is two percent of electric rigidity here, hence 2 * 15.
    EXPECT_NEAR(electric.brhoDispersion, 30, 0.05);
    EXPECT_NEAR(electric.erhoDispersion, 15, 0.05);
}

TEST_F(Analyzer, DialogClearsItsResultsAtEveryChange)
{
    using D = TBeamAnalyzer;
    OpenExample();
    D dialog(host);
    EXPECT_NEAR(dialog.Number(D::FieldCell), 4.17, 0.02);
    Type(dialog, D::FieldCell, "4");
    Type(dialog, D::Radius, "2");
    // The second field cell follows as 4 / 2. With radius 0 below there is no quotient, and it
    // keeps its last value.
    EXPECT_EQ(dialog.Text(D::FieldCell + 1), "2");
    Press(dialog, D::Calculate);
    EXPECT_GT(dialog.Number(D::ShiftCell(2, 1)), dialog.Number(D::ShiftCell(0, 1)));
    Press(dialog, D::PlotRays);
    EXPECT_EQ(CurvesOf(GraphsOf(dialog).at(0)->GetPlot()).size(), 11u);
    Type(dialog, D::Radius, "0");
    EXPECT_EQ(dialog.Text(D::BrhoDispersion), "---");
    EXPECT_EQ(dialog.Text(D::FieldCell + 1), "2");
    EXPECT_TRUE(dialog.Control(D::RadiusWarning)->isVisibleTo(&dialog));
}
