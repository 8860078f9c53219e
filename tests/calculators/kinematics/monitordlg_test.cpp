/*
 * Tests the reaction kinematics dialog for scattering, breakup, gamma emission, neutron beams and
 * fusion-fission, and the converter that passes its reaction on. Typing or pressing recalculates
 * the cells at once, and the cases compare them with known kinematics. The dialog starts from the
 * program's beam and mechanism and from the settings of the last such dialog, so the fixture
 * clears the latter before each case.
 */
#include "calculators/kinematics/monitordlg.h"

#include "../calculatortest.h"
#include "calculators/kinematics/commands.h"
#include "calculators/kinematics/utildifcsdlg.h"
#include "dialogs/materials/thicknessdlg.h"
#include "dialogs/models/crosssections/difcsfiledlg.h"
#include "dialogs/models/kinematics/fisdlgplotdlg.h"
#include "plots/window/runcontrol.h"
#include "savedtext.h"
#include "windows/choosers/cnsdlg.h"

using testing::HasSubstr;
using D = TMonitorDlg;
using P = ReactionPartners;

namespace {

struct KinematicsCalculator : CalculatorTest {
    KinematicsCalculator() { LastMonitorSettings() = {}, InitMonteCarloFissionSettings(); }

    // The answers are queued first because pressing the button opens the chooser.
    static void ChooseNucleus(Dialog& dialog, int button, const char* A, const char* Z)
    {
        NextDialog<TCNSDlg>([=](TCNSDlg& nucleus) {
            Type(nucleus, TCNSDlg::ProtonNumber, Z);
            Type(nucleus, TCNSDlg::MassNumber, A);
            Press(nucleus, Dialog::Ok);
        });
        Press(dialog, button);
    }
    // Asks for isHidden, as isVisible would be false for all controls of a dialog that has not
    // been shown itself.
    static bool Shows(const Dialog& dialog, int id) { return !dialog.Control(id)->isHidden(); }
};

}

TEST_F(KinematicsCalculator, ScatteringFollowsTheCells)
{
    Projectile() = Cproj(18, 22, 18, 100, 1, IntensityUnit::pnA);
    const std::string before = SavedText();
    D d(host);
    Type(d, D::CmAngleC, "60");
    EXPECT_EQ(d.Text(D::LabAngleC), "9.854");
    EXPECT_EQ(d.Text(D::MaxAngleC), "13.03");
    EXPECT_EQ(d.Text(D::QValue), "Q_value =  +0.00 MeV");
    const std::string rate = d.Text(D::RateC);
    Photograph(d, "monitor");

    // Now the laboratory angle is the given one. The cell shows a rounded 9.854, yet the angle of
    // 60 and the rate must not shift.
    Press(d, D::GiveLabC);
    EXPECT_EQ(d.Text(D::CmAngleC), "60");
    EXPECT_EQ(d.Text(D::RateC), rate);
    // 14 degrees lies beyond the maximum of 13.03, so no centre of mass angle belongs to it, and
    // the rate goes blank.
    Type(d, D::LabAngleC, "14");
    EXPECT_TRUE(Shows(d, D::BeyondMaximumNote));
    EXPECT_EQ(d.Text(D::CmAngleC), "Error!");
    EXPECT_EQ(d.Text(D::RateC), "");
    Type(d, D::LabAngleC, "0");
    EXPECT_TRUE(Shows(d, D::InBeamNote));
    EXPECT_EQ(d.Text(D::LabSolidAngleC), "0.2");
    Type(d, D::LabAngleC, "5");
    // The second point makes the number unreadable: results are emptied and the plots disabled
    // until the cell is right again.
    Type(d, D::WidthD, "1.2.");
    EXPECT_EQ(d.Text(D::LabEnergyC), "");
    EXPECT_FALSE(d.Control(D::KinematicsPlots)->isEnabled());
    Type(d, D::WidthD, "3");

    d.show();
    // Return in a cell opens the kinematics plot and must not close the dialog. The dialog is
    // shown first, so that the visibility check means something.
    SendKey(d.Control(D::WidthD), Qt::Key_Return);
    EXPECT_TRUE(d.isVisible());
    EXPECT_EQ(LastPlot().GetPlot().title, "Reaction's Kinematics");
    Photograph(LastPlot(), "kinematics");
    Press(d, D::RutherfordPlot);
    EXPECT_EQ(LastPlot().GetPlot().title, "Rutherford scattering");
    Photograph(LastPlot(), "rutherford");

    // A new dialog starts with the last settings, here the width of 3, but later changes in it do
    // not reach the older one.
    D next(host);
    EXPECT_EQ(next.Text(D::WidthD), "3");
    Type(next, D::DistanceC, "50");
    Press(d, D::PlotAfterReaction);
    EXPECT_EQ(d.Text(D::LabSolidAngleC), "0.2") << "each has its own settings";
    EXPECT_EQ(SavedText(), before);
}

TEST_F(KinematicsCalculator, MottIsWhatTheControlsShow)
{
    Projectile() = Cproj(4, 5, 4, 0.5, 1, IntensityUnit::pnA);
    D d(host);
    // 9Be on 9Be are identical particles. At 90 degrees the direct and the exchanged wave are
    // equal, so the ratio to Rutherford depends on the spin alone: 2 - 2/4 = 1.5.
    Type(d, D::CmAngleC, "90");
    const double rutherford = d.Number(D::CmCrossSectionC);
    Press(d, D::Mott);
    Pick(d, D::HalfSpin, 1);
    Press(d, D::Middle);
    Press(d, D::Entrance);
    EXPECT_NEAR(d.Number(D::CmCrossSectionC) / rutherford, 1.5, 0.02) << "2 - 2/(2s + 1) for spin 3/2";
    Photograph(d, "mott");

    NextDialog<TThicknessDlg>([](TThicknessDlg& target) {
        // With carbon as target the partners are no longer identical, so the Mott choice is
        // withdrawn, and the plot says so too.
        Type(target, TThicknessDlg::ElementZ, "6");
        Press(target, Dialog::Ok);
    });
    Press(d, D::TargetButton);
    EXPECT_FALSE(d.IsChecked(D::Mott));
    Press(d, D::RutherfordPlot);
    EXPECT_THAT(LastPlot().GetPlot().lines[2], HasSubstr("=No"));
}

TEST_F(KinematicsCalculator, BreakupGammaAndNeutronBeam)
{
    D d(host);
    Press(d, D::Breakup);
    EXPECT_EQ(d.Text(D::Name + P::C), "47Ca");
    EXPECT_TRUE(Shows(d, D::NegativeQNote));
    // Taking the whole 48Ca as fragment leaves nothing but a photon, so breakup turns into gamma
    // emission. The photon then gets the excitation of the beam nucleus.
    ChooseNucleus(d, D::FragmentButton, "48", "20");
    EXPECT_TRUE(Shows(d, D::GammaZeroNote));
    Type(d, D::Excitation + P::A, "3.832");
    EXPECT_EQ(d.Text(D::Excitation + P::D), "3.832");
    // The nucleus goes backward, so the photon goes straight forward. Its energy grows by gamma +
    // beta gamma = 1.7188, from 3.832 to 6.587 MeV.
    Type(d, D::CmAngleC, "180");
    EXPECT_NEAR(d.Number(D::LabEnergyD), 3.832 * (1.1503 + 0.5685), 0.005) << "Doppler shift at 140 MeV/u";
    Photograph(d, "gammaemission");

    Press(d, D::Neutron);
    EXPECT_TRUE(d.IsChecked(D::TwoBody));
    EXPECT_EQ(d.Text(D::Excitation + P::D), "0");
    ChooseNucleus(d, D::FragmentButton, "4", "2");
    EXPECT_EQ(d.Text(D::QValue), "Q_value =  -0.60 MeV") << "9Be(n,alpha)6He";
    // With Q = -0.60 MeV the threshold is about 0.60 x 10/9 = 0.67 MeV, so 0.5 MeV cannot start
    // the reaction.
    Type(d, D::Energy, "0.5");
    EXPECT_TRUE(Shows(d, D::ThresholdNote));
    EXPECT_FALSE(d.Control(D::FragmentPlot)->isEnabled());

    D next(host);
    EXPECT_EQ(next.Text(D::Name + P::A), d.Text(D::Name + P::A));
    EXPECT_EQ(next.Text(D::Energy), "0.5");
}

TEST_F(KinematicsCalculator, FusionFissionAndItsMonteCarloPlot)
{
    Options().mechanism = Mechanism::FusionFission;
    Projectile() = Cproj(92, 146, 92, 7, 1, IntensityUnit::pnA);
    SettingFragment().SetBareZN(54, 84);
    D d(host);
    // 238U and 9Be fuse to 247Cm. The fragment 138Xe leaves Z = 96 - 54 = 42 and A = 247 - 138 =
    // 109 for the partner, 109Mo.
    EXPECT_EQ(d.Text(D::Name + P::A), "247Cm");
    EXPECT_EQ(d.Text(D::Name + P::D), "109Mo");
    EXPECT_EQ(d.Text(D::Energy), "6.5 MeV/u");
    EXPECT_NEAR(d.Number(D::Excitation + P::A), 54, 1);

    using F = TFisDlgPlotDlg;
    NextDialog<F>([this](F& f) {
        EXPECT_GT(f.Number(F::NucleonsC), 1);
        Press(f, F::FinalFragment);
        Photograph(f, "fragmentdialog");
        Press(f, F::ThickTarget);
        Press(f, F::PlotKinds + int(MonteCarloFissionSettings::EA));
        Press(f, F::TkePlot);
        Photograph(LastPlot(), "tke");
        Press(f, F::Ok);
    });
    Press(d, D::FragmentPlot);
    TGraph& graph = LastPlot();
    EXPECT_TRUE(graph.IsRunning());
    EXPECT_THAT(graph.GetPlot().lines[1], HasSubstr("Target: Be"));
    CountGrid& grid = std::get<CountGrid>(graph.GetPlot().panes[0].content);
    // Fills the grid directly with 20000 events instead of waiting for the running plot. At most
    // 100 of them may fall outside its bins.
    graph.GetRun().GetSource()->Run(20000, grid);
    graph.GetRun().Stop();
    double counts = 0;
    grid.ForEachBin([&](double, double, double content) { counts += content; });
    EXPECT_GT(counts, 19900);
    Photograph(graph, "fragments");
}

TEST_F(KinematicsCalculator, ConverterHandsOnItsReaction)
{
    BindKinematicsCalculators(host);
    NextDialog<TUtilDifCSDlg>([](TUtilDifCSDlg& d) {
        ChooseNucleus(d, D::FragmentButton, "60", "30");
        EXPECT_EQ(d.Text(D::Name + P::C), "48Ca") << "more protons than there are";
        ChooseNucleus(d, D::FragmentButton, "49", "20");
        Type(d, D::Excitation + P::C, "2");
        // The neutron gains 5.146 MeV in 49Ca and costs 1.665 MeV in 9Be; with 2 MeV of excitation
        // 1.48 MeV remain.
        EXPECT_EQ(d.Text(D::QValue), "Q-value =  1.48 MeV") << "the neutron is bound by 5.146 and by 1.665 MeV";
        Photograph(d, "converter");
        Press(d, D::Ok);
    });
    commands.Run(OpenLabCmConverter);
    // Ok in the converter has opened a second dialog, found here as a child of the main window. It
    // must have received the excitation.
    const auto* second = dynamic_cast<T_DifCSFileDlg*>(owner.findChild<QDialog*>());
    ASSERT_TRUE(second);
    EXPECT_EQ(second->Number(T_DifCSFileDlg::Excitation), 2);
}
