/*
 * Plays a person through the fit dialog, typing, pressing and picking by control number, and
 * compares the card text, units and radius with what the block itself holds. The first test
 * follows one constraint through a unit change and a second-order choice up to Cancel; the second
 * leaves by OK.
 */
#include "dialogs/optics/design/fitdlg.h"

#include "../designtest.h"

namespace {

using D = TFitDlg;
using FitDialog = DesignTest;

TEST_F(FitDialog, CardsUnitsAndWhatCancelKeeps)
{
    Dipole(4).second[1](1, 0) = 0.02;    // the line before it is the unit matrix but for its signs and its dispersion
    auto& fit = Append<BLOCK_Fit>(BlockKind::Fit);
    OptBeam() = BEAM(2, 5, 1.5, 5, 0, 0);
    D dialog(host, fit);
    Type(dialog, D::Name, "FIT1");
    EXPECT_EQ(dialog.Text(D::Card), "10.0   -1.  2.   0   0.001   \"FIT1\"");
    // 2 mm and 1.5 mm in quadrature.
    EXPECT_EQ(dialog.Text(D::Radius), "2.5");
    for (int element : {2, 9, 28, 30}) EXPECT_FALSE(dialog.Control(D::Element + element)->isEnabled()) << element;

    Press(dialog, D::Centimetres);
    Press(dialog, D::Element + 5);
    EXPECT_EQ(dialog.Text(D::ValueUnit), "mm/%");
    Press(dialog, D::Element + 42);
    Pick(dialog, D::Relation, 2);
    Type(dialog, D::Value, "4");
    EXPECT_EQ(dialog.Text(D::Card), "10.2   7.  7.   4   0.001   \"FIT1\"");
    EXPECT_EQ(dialog.Text(D::Radius), "0.25");

    Press(dialog, D::Element + 43);
    Pick(dialog, D::Code, 1);
    Pick(dialog, D::Code + 1, 1);
    // 212 becomes -2. and 12. on the card, and is the zero-based second[1](1, 0) set above.
    EXPECT_EQ(fit.secondOrderCode, 212);
    EXPECT_EQ(dialog.Text(D::Card), "10.2   -2.  12.   4   0.001   \"FIT1\"");
    EXPECT_EQ(dialog.Text(D::SecondValue), "+2.000e-01");    // per cm
    // 0.2 per cm times the beam's 0.2 cm and 5.
    EXPECT_EQ(dialog.Text(D::Aberration), "+2.00e-01");
    Press(dialog, D::AberrationList);
    EXPECT_EQ(OptBeam()[0], 2);
    EXPECT_EQ(fit.cumulativeSecond[1].GetUnitsFlag(), OpticsUnits::Mm);

    Press(dialog, D::Cancel);
    EXPECT_EQ(fit.FormatConstraint(), "R12 = 0");
    EXPECT_EQ(fit.GetName(), "FIT1");
}

TEST_F(FitDialog, ARotationOpensTheElementsBetweenThePlanes)
{
    Append<BLOCK_Rotate>(BlockKind::Rotate).SetAngle(90);
    auto& fit = Append<BLOCK_Fit>(BlockKind::Fit);
    fit.precision = 1e-8;
    D dialog(host, fit);
    // Press fails on a grey control, so this also shows that element 2 is now open.
    Press(dialog, D::Element + 2);
    Press(dialog, D::Ok);
    EXPECT_EQ(fit.constraint, 2);
    EXPECT_EQ(fit.precision, 1e-8);
    EXPECT_FALSE(fit.IsNameGiven());
}

}    // namespace
