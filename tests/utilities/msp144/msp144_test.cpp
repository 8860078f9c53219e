#include "experiment/changes.h"
#include "experiment/windowsettings.h"
#include "utilities/msp144/msp144.h"
#include "utilities/msp144/mspdlg.h"
#include "utilities/tooltest.h"

using Msp144 = ToolTest;

TEST_F(Msp144, EachQuantityComesBackFromTheOtherTwo)
{
    EXPECT_NEAR(MspEnergy(1, 2, 8, 16), 12.6, 1e-9);
    EXPECT_NEAR(MspCoefficient(3.5), 5.85, 1e-9);
    for (const double B : {0.01, 0.3, 0.842, 1.25, 2., 3.7}) {
        const double E = MspEnergy(B, 2.3, 10, 40);
        EXPECT_NEAR(MspField(E, 2.3, 10, 40) / B, 1, 1e-8);
        EXPECT_NEAR(MspDistance(E, B, 10, 40), 2.3, 1e-12);
    }
    EXPECT_FALSE(HasValue(MspField(1.001 * MspEnergy(3.778, 2.3, 10, 40), 2.3, 10, 40)));
}

TEST_F(Msp144, GasIsIsobutaneAtOneAtmosphere)
{
    // An alpha particle of 5.5 MeV goes about 3 mg/cm2 in butane; half a metre holds 121 mg/cm2.
    const Compound gas = WindowSettings().mspDetectorMaterial;
    EXPECT_NEAR(gas.GetDensity() / gas.CalcGasDensity(293.15, 760), 1, 0.01);
    EXPECT_NEAR(MspGasPressure(Celement(2, 2), 5.5 / 4, gas), 760 * 3.2 / 121, 2.5);
}

TEST_F(Msp144, DialogAndItsScale)
{
    using D = TMSP144Dlg;
    using S = TMSP_det_Dlg;
    WindowOptions().mspFocalScale = {};
    ChangedOptions() = {};
    D dialog(host);
    EXPECT_EQ(dialog.Text(D::Channel), "905.3");
    EXPECT_EQ(dialog.Text(D::Given + int(D::Field)), "");    // 140 MeV/u are too many
    EXPECT_EQ(dialog.Text(D::Coefficient), "");
    Type(dialog, D::Given + int(D::Energy), "606");
    EXPECT_NEAR(dialog.Number(D::Given + int(D::Field)), 1, 0.002);

    for (const int button : {S::Cancel, S::Ok}) {
        EXPECT_EQ(WindowOptions().mspFocalScale.a, 0.19);
        NextDialog<S>([=](S& scale) {
            Type(scale, S::A, "0.9");
            Press(scale, S::GivenInChannels);
            Type(scale, S::Channels, "1100");
            Press(scale, button);
        });
        Press(dialog, D::Scale);
    }
    EXPECT_TRUE(ChangedOptions().first >> 11 & 1) << "the options file gets the scale";
    EXPECT_EQ(dialog.Text(D::Given + int(D::Distance)), "3.23");
    EXPECT_TRUE(dialog.Control(D::Warning)->isVisibleTo(&dialog));
    Press(dialog, D::Quit);
    EXPECT_NEAR(WindowOptions().mspFocalScale.xm, 3.23, 1e-9);
    WindowOptions().mspFocalScale = {};
}
