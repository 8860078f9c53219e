/*
 * Checks the dialog of a single solenoid and the drawing of its scheme. The dialog works on its
 * own values and hands them to the solenoid of the fixture on Ok, so the tests look at the cells
 * first and at the solenoid after Ok or Cancel. The electrode has a second dialog nested in the
 * first, and its values pass through both.
 */
#include "utilities/twinsol/solenoiddlg.h"

#include "drive.h"
#include "scripteduser.h"
#include "utilities/twinsol/twinsolplot.h"

using D = TSolenoidDlg;

struct Solenoid : testing::Test {
    ScriptedUser user;
    Commands commands;
    o_solenoid solenoid;
    Cproj ion{8, 8, 8, 10, 1, IntensityUnit::pnA};
    // Must stay the last member, since it is built from those above.
    D dialog{{nullptr, user, commands}, solenoid, ion, true};
};

TEST_F(Solenoid, FieldAndCurrentFollowEachOther)
{
    const double before = solenoid.current;
    // B(0) = MA x I x L / sqrt(R^2 + L^2 / 4); for L = 0.6 m and R = 0.4 m the root is 0.5 m
    Type(dialog, D::FirstGeometry, "0.4");
    Type(dialog, D::FirstGeometry + 1, "0.5");
    Type(dialog, D::FirstGeometry + 2, "0.6");
    Type(dialog, D::FirstGeometry + 3, "0.4");
    Type(dialog, D::FirstGeometry + 6, "0.02");
    Type(dialog, D::MaxField, "3");
    EXPECT_EQ(dialog.Text(D::Current), "125");
    EXPECT_EQ(dialog.Text(D::FieldScale), "2.5");
    EXPECT_EQ(dialog.Text(D::CellLength), "0.9");

    // From here the current is the input and the field follows it, so the field can no longer be
    // typed: 50 x 0.024 = 1.2.
    Press(dialog, D::ByCurrent);
    EXPECT_TRUE(static_cast<QLineEdit*>(dialog.Control(D::MaxField))->isReadOnly());
    Type(dialog, D::Current, "50");
    EXPECT_EQ(dialog.Text(D::MaxField), "1.2");

    EXPECT_EQ(solenoid.current, before);    // nothing before Ok
    Press(dialog, D::Ok);
    EXPECT_EQ(solenoid.current, 50);
    EXPECT_EQ(solenoid.fieldMode, o_solenoid::CurrentGiven);
}

TEST_F(Solenoid, ACoilFitsIntoItsCell)
{
    Type(dialog, D::FirstGeometry + 2, "0.7");
    Press(dialog, D::Ok);
    EXPECT_EQ(user.heard.size(), 1u);
    // The first 27 characters are the opening sentence of the message; the rest is left unchecked.
    EXPECT_EQ(user.heard.back().substr(0, 27), "Check geometry consistency!");
    // The refused 0.7 must not reach the solenoid.
    EXPECT_EQ(solenoid.coilLength, 0.5944);
}

TEST_F(Solenoid, ElectrodeBelongsToTheDialogUntilOk)
{
    Press(dialog, D::UseElectrode);
    // Has to be set up before the button is pressed, because the press opens the electrode dialog
    // that this function answers.
    NextDialog<TElectrodeDlg>([](TElectrodeDlg& electrode) {
        Type(electrode, TElectrodeDlg::First + 4, "-25000");
        Press(electrode, TElectrodeDlg::Ok);
    });
    Press(dialog, D::Electrode);
    Press(dialog, D::Cancel);
    // Ok in the inner dialog hands the potential to the outer one, and Cancel there drops it
    // together with the tick.
    EXPECT_EQ(solenoid.electrode.innerPotential, -30000);
    EXPECT_FALSE(solenoid.electrode.enabled);
}

TEST_F(Solenoid, SchemeOutlinesCoilBodyAndElectrode)
{
    solenoid.firstHalf = 1;
    solenoid.secondHalf = 0.5;
    solenoid.coilLength = 0.4;
    solenoid.electrode = {.enabled = true, .innerRadius = 0.03, .outerRadius = 0.3, .length = 0.6, .center = 0.3};
    const Plot plot = MakeSolenoidScheme(solenoid);
    const std::vector<Curve>& outlines = std::get<CurveSet>(plot.panes[0].content).curves;
    // The centre lies at 1, the first half of the cell. The coil of 0.4 spans 0.8 to 1.2 and is
    // drawn 0.001 inside that. The electrode is centred at 1 + 0.3 and would span 1 to 1.6, but
    // the cell ends at 1.5, so it is cut at 1.49.
    const ValueRange along[] = {{0.801, 1.199}, {0.7, 1.3}, {1, 1.49}};    // the electrode ends with the cell
    ASSERT_EQ(outlines.size(), 3u);
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(GetXRange({outlines[i]}).low, along[i].low, 1e-9) << outlines[i].legend;
        EXPECT_NEAR(GetXRange({outlines[i]}).high, along[i].high, 1e-9) << outlines[i].legend;
    }
    EXPECT_EQ(GetYRange({outlines[2]}).low, 0.03);
}
