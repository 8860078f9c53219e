#include "dialogs/optics/beam/beamdlg.h"

#include "beamline/blocks/block_compound.h"
#include "dialogs/optics/beam/beamoptimumdlg.h"
#include "../designtest.h"
#include "windows/choosers/choosenucleus.h"
#include "windows/panes/isotable.h"

namespace {

using D = TBeamDlg;
using namespace BeamCells;

struct BeamDialog : DesignTest {
    const BeamRequest whole = {.emittance = &BeamEmittance(), .offset = &BeamAxisOffset(), .ofExperiment = true};
};

TEST_F(BeamDialog, EachQuantityAndIntensityGivesTheOthers)
{
    // 48Ca20+ has 47.9416 u
    const char* const energies[] = {"140", "6711.82", "4.23414", "25.3873", "335591"};
    const char* const intensities[] = {"2000", "100", "6.25e11", "0.672"};
    D dialog(host, Projectile(), whole);
    for (int k = 0; k < 5; ++k) {
        Press(dialog, D::EnergyChoice + k);
        Type(dialog, D::EnergyCell + k, "1");
        Type(dialog, D::EnergyCell + k, energies[k]);
        for (int i = 0; i < 5; ++i) {
            EXPECT_NEAR(dialog.Number(D::EnergyCell + i) / atof(energies[i]), 1, 2e-4) << k << i;
            EXPECT_EQ(IsWritable(dialog, D::EnergyCell + i), i == k);
        }
    }
    for (int k = 0; k < 4; ++k) {
        Press(dialog, D::IntensityChoice + k);
        Type(dialog, D::IntensityCell + k, intensities[k]);
        for (int i = 0; i < 4; ++i)
            EXPECT_NEAR(dialog.Number(D::IntensityCell + i) / atof(intensities[i]), 1, 2e-4) << k << i;
    }
    EXPECT_LT(dialog.Number(D::BrhoBehind), 4.234);
    Blocks().Stripper().material.SetThicknessValue(1e5);    // stops the beam
    Type(dialog, D::IntensityCell + 3, "0.672");
    EXPECT_EQ(dialog.Text(D::PowerLoss), "0.672");
    EXPECT_EQ(dialog.Text(D::BrhoBehind), "0");
}

TEST_F(BeamDialog, TheChosenQuantityStaysWhenTheChargeChanges)
{
    D dialog(host, Projectile(), whole);
    Press(dialog, D::EnergyChoice + D::Rigidity);
    Type(dialog, D::EnergyCell + D::Rigidity, "0.2");
    const double energy = dialog.Number(D::EnergyCell);
    Type(dialog, D::Charge, "10");
    EXPECT_EQ(dialog.Text(D::EnergyCell + D::Rigidity), "0.2");
    Press(dialog, D::Ok);
    EXPECT_NEAR(Projectile().energy_MeVu / energy, 0.25, 3e-4);
    EXPECT_EQ(Projectile().GetQ(), 10);
}

TEST_F(BeamDialog, LookingAndCancellingChangeNoDigit)
{
    Options().mechanism = Mechanism::Isol;    // opens with the voltage, of which five digits are shown
    Projectile().energy_MeVu = 0.00123456789;
    BeamEmittance()[0] = 0.123456789;
    BeamAxisOffset()[2] = 0.017;
    const std::string before = SavedText();
    D looked(host, Projectile(), whole);
    EXPECT_TRUE(looked.IsChecked(D::EnergyChoice + D::SourceVoltage));
    for (int id : {int(Centimetres), int(D::EnergyChoice + D::Momentum), int(D::Ok)}) Press(looked, id);
    EXPECT_EQ(looked.result(), QDialog::Accepted);

    D cancelled(host, Projectile(), whole);
    for (int id : {int(D::MassNumber), int(D::Frequency), int(Size), int(D::OffsetT), D::IntensityCell + 1})
        Type(cancelled, id, "44");
    Press(cancelled, D::Cancel);
    EXPECT_EQ(SavedText(), before);
    EXPECT_EQ(Projectile().energy_MeVu, 0.00123456789);
    EXPECT_EQ(BeamEmittance()[0], 0.123456789);
}

TEST_F(BeamDialog, RefusesImpossibleBeamsAndWarnsOfRadioactiveOnes)
{
    const struct { int cell; const char *text, *heard; } cases[] = {
        {D::EnergyCell, "0", "Check cells! | Error!"},
        {D::EnergyCell, "1e", "Check cells! | Error!"},
        {D::IntensityCell + 1, "-1", "Check cells! | Error!"},
        {D::EnergyCell, "2e6", "Check cells! | Error!"},
        {D::OffsetX, "-200000", "Check cells! | Error!"},
        {Size + 5, "", "Check cells! | Error!"},
        {D::MassNumber, "22", "Particle is unstable! | Error!"}};
    const std::string before = SavedText();
    for (const auto& c : cases) {
        D dialog(host, Projectile(), whole);
        user.heard.clear();
        Type(dialog, c.cell, c.text);
        Press(dialog, D::Ok);
        EXPECT_EQ(LastHeard(), c.heard) << c.cell;
        EXPECT_EQ(SavedText(), before);
    }
    D dialog(host, Projectile(), whole);
    Type(dialog, D::MassNumber, "50");
    Press(dialog, D::Ok);
    EXPECT_EQ(LastHeard(), "Particle is not stable! | Warning!");
    EXPECT_EQ(Projectile().GetA(), 50);
}

TEST_F(BeamDialog, APickOnTheChartKeepsAllOtherCells)
{
    TIsoTable chart(host);
    chart.resize(900, 600);
    chart.show();
    commands.On(PickOnChart, [&] {
        QTimer::singleShot(0, &chart, [&] {
            const QPoint place = chart.PlaceOf(Celement(18, 22)).center();
            QMouseEvent press(QEvent::MouseButtonPress, place, place, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
            QCoreApplication::sendEvent(chart.viewport(), &press);
        });
        AnswerPickOnChart(chart);
        NextDialog<D>([](D& again) { Press(again, D::Ok); });
    });
    NextDialog<D>([](D& dialog) {
        Press(dialog, Centimetres);
        for (int id : std::array<int, 4>{Size, D::OffsetY, D::Frequency, D::EnergyCell}) Type(dialog, id, "1.5");
        Press(dialog, D::TableOfNuclides);
    });
    ASSERT_TRUE(EditBeam(host, Projectile(), whole));
    EXPECT_EQ(Projectile().GetName(1), "40Ar18+");
    EXPECT_EQ(Projectile().energy_MeVu, 1.5);
    EXPECT_EQ(Projectile().rfFrequency_MHz, 1.5);
    EXPECT_EQ(BeamEmittance()[0], 15);
    EXPECT_EQ(BeamAxisOffset()[2], 15);
    EXPECT_TRUE(CurrentNucleus().IsSameNucleus(Projectile()));
}

TEST_F(BeamDialog, PairsOfCoordinates)
{
    D dialog(host, Projectile(), whole);
    Press(dialog, D::Mode2D);
    Pick(dialog, D::Partner, 1);
    EXPECT_EQ(LastHeard(), "You can not link a parameter with itself! | Error!");
    Pick(dialog, D::Partner, 2);
    Pick(dialog, D::Shape2D, 3);
    EXPECT_EQ(dialog.Text(D::Shape2D + 1), "Rectangle hollow");
    EXPECT_EQ(dialog.Text(D::Shape1D + 1), "Rectangle uniform");
    EXPECT_FALSE(dialog.Control(D::Mode2D + 1)->isEnabled());

    Press(dialog, D::Mode2D + 2);
    Pick(dialog, D::Partner + 2, 2);
    EXPECT_EQ(LastHeard(), "This parameter has been already link by another one! | Error!");
    Press(dialog, D::Ok);    // Y is left without a partner
    EXPECT_EQ(LastHeard(), "Beam emittance shapes have been corrected by KOVA++! | Please check modified shapes");
    EXPECT_FALSE(BeamEmittance().cards[0].IsLinked());
    Press(dialog, D::Ok);
    EXPECT_EQ(BeamEmittance().cards[0].GetLink(), 2);
    EXPECT_EQ(BeamEmittance().cards[1].GetLink(), 1);
    EXPECT_FALSE(BeamEmittance().cards[2].IsLinked());

    D again(host, Projectile(), whole);
    Pick(again, D::Partner, 0);
    EXPECT_TRUE(again.Control(D::Mode2D + 1)->isEnabled());
    EXPECT_FALSE(again.IsChecked(D::Mode2D + 1));
}

TEST_F(BeamDialog, UtilitiesGetLess)
{
    BEAM beam(1, 2, 3, 4, 5, 6);
    Cproj own;
    const struct { BeamRequest request; bool x, t, intensity, frequency; } cases[] = {
        {{.emittance = &beam}, true, true, true, true},
        {{.emittance = &beam, .mode = BeamRequest::SizeAndMomentum}, true, false, false, false},
        {{.emittance = &beam, .mode = BeamRequest::AllSizes}, true, true, false, false},
        {{}, false, false, true, false}};
    for (const auto& c : cases) {
        D dialog(host, own, c.request);
        EXPECT_EQ(IsWritable(dialog, Size), c.x);
        EXPECT_EQ(IsWritable(dialog, Size + 1), c.t);
        EXPECT_EQ(IsWritable(dialog, D::IntensityCell + 1), c.intensity);
        EXPECT_EQ(IsWritable(dialog, D::Frequency), c.frequency);
        EXPECT_EQ(!dialog.Text(D::PowerLoss).empty(), c.frequency);
        EXPECT_FALSE(IsWritable(dialog, D::OffsetX));
        Type(dialog, D::MassNumber, "50");
        Press(dialog, D::Ok);
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
        EXPECT_EQ(beam[1], 2);
    }
    EXPECT_EQ(LastHeard(), "");
}

TEST_F(BeamDialog, OptimumBeamIsStoredInMmAndStaysAfterCancel)
{
    D dialog(host, Projectile(), whole);
    NextDialog<TBeamOptimumDlg>([](TBeamOptimumDlg& optimum) {
        Press(optimum, Centimetres);
        Type(optimum, Size, "-0.2");
        Press(optimum, Dialog::Ok);
    });
    Press(dialog, D::OptimumBeam);
    Press(dialog, D::Cancel);
    EXPECT_DOUBLE_EQ(OptBeam()[0], 2);
    EXPECT_EQ(OptBeam().GetUnitsFlag(), OpticsUnits::Mm);
}

}    // namespace
