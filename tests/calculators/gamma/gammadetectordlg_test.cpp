/*
 * Checks that the detector dialog converts between face area, distance and geometrical efficiency
 * without drift, and that its settings reach the isomer rates on Ok but not on Cancel.
 */
#include "calculators/gamma/gammadetectordlg.h"

#include "../calculatortest.h"
#include "transport/registry.h"

using GammaDetection = CalculatorTest;
using D = TGammaDetector;

TEST_F(GammaDetection, GeometryGivesItselfBack)
{
    D d(host);
    EXPECT_EQ(d.Text(D::Total), "0.939");
    Press(d, D::UseGeometry);
    Type(d, D::Area, "314.159");
    Type(d, D::Distance, "10");
    // An area of 314.159 is a disc of radius 10, seen from distance 10 under 45 degrees: (1 - cos
    // 45) / 2 = 14.645%. Recomputing any one of the three must give the same set.
    for (const int mode : {0, 1, 2}) {    // a cone of 45 degrees
        Press(d, D::Computed + mode);
        EXPECT_EQ(d.Text(D::Area), "314.159");
        EXPECT_EQ(d.Text(D::Distance), "10");
        EXPECT_EQ(d.Text(D::Geometrical), "14.645");
    }
    EXPECT_NEAR(d.Number(D::Total), 0.939 * 0.14645, 0.001);
    Photograph(d, "gamma");
    Press(d, D::EfficiencyPlot);
    EXPECT_EQ(LastPlot().GetPlot().lines[1], "Geometrical efficiency: 14.64%     Threshold: 100.0 keV  ");
    Photograph(LastPlot(), "gammaplot");

    Press(d, D::Computed + 1);
    // A flat face covers at most half of the sphere, so 60 becomes 50.
    Type(d, D::Geometrical, "60");
    EXPECT_EQ(d.Text(D::Geometrical), "50");
    Type(d, D::Coefficients, "1e");
    EXPECT_EQ(d.Text(D::Total), "");
}

TEST_F(GammaDetection, OkChangesTheIsomerRatesAndCancelNothing)
{
    Ccalc sulphur(Creglage(16, 27));    // 43S lives 415 ns in a state at 320 keV
    sulphur.Put(ColRate, 100);
    CalculatedNuclei().nuclei.push_back(sulphur);
    RebuildIsomerList();
    const auto seen = [] { return CalculatedNuclei().isomers.GetIsomers().at(0).GetLevels().at(0).detectedFraction; };
    const double before = seen();
    ASSERT_GT(before, 0);
    // 2.7981 is twice 1.39905, so Ok doubles the detected fraction. Cancel runs first, while the
    // old value still stands.
    for (const int button : {D::Cancel, D::Ok}) {
        D d(host);
        Type(d, D::Coefficients, "2.7981");
        Press(d, button);
        EXPECT_NEAR(seen() / before, button == D::Ok ? 2 : 1, 1e-9);
        EXPECT_EQ(Settings().gammaDetector.coef[0], button == D::Ok ? 2.7981 : 1.39905);
    }
}
