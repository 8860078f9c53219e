/*
 * Drives the calculators for alpha decay, spontaneous fission, proton and cluster radioactivity
 * through their controls. A test makes a nucleus current, opens the dialog, types and presses, and
 * reads the result cells. It then leaves with Ok or Cancel and checks which options were kept.
 */
#include "calculators/decay/alphadecaydlg.h"
#include "calculators/decay/clusterradlg.h"
#include "calculators/decay/protonradlg.h"
#include "calculators/decay/spontaneousdlg.h"

#include "calculators/calculatorsetup.h"
#include "experiment/optionsfile.h"
#include "platform/files.h"
#include "windows/panes/showbitwin.h"

using DecayCalculators = CalculatorSetup;

TEST_F(DecayCalculators, AlphaDecay)
{
    using D = TAlphaDecayDlg;
    MakeCurrent("212Po");
    D dialog(host);
    EXPECT_EQ(dialog.Text(D::QAlpha), "8.954");
    EXPECT_EQ(dialog.Text(D::Measured), "3.0e-07");
    Press(dialog, D::FirstModel + 3);
    EXPECT_EQ(Options().alphaModel, 3);
    EXPECT_EQ(dialog.Text(D::FinalResult), "4.9e-07");    // lg T = -6.311
    EXPECT_FALSE(IsShown(dialog, D::Bound) || IsShown(dialog, D::Unbound));

    Type(dialog, D::Element, "Ca");
    Type(dialog, D::MassNumber, "48");
    EXPECT_EQ(dialog.Text(D::FinalResult), "stable");
    EXPECT_TRUE(IsShown(dialog, D::Bound));
    EXPECT_FALSE(IsShown(dialog, D::FirstResult));
    // The model was already in the options while the dialog was open; Cancel has to restore it,
    // and the nucleus typed over as 48Ca as well.
    Press(dialog, D::Cancel);
    EXPECT_EQ(Options().alphaModel, 0);
    EXPECT_EQ(CurrentNucleus().GetName(), "212Po");
}

TEST_F(DecayCalculators, FissionModelBecomesTheDefaultAndAWrongOneDoesNot)
{
    using D = TSpontaneousDlg;
    MakeCurrent("252Cf");
    D dialog(host);
    EXPECT_EQ(dialog.Text(D::FissilityRatio), "38.1");
    EXPECT_EQ(dialog.Text(D::MeasuredYears), "0.42");    // 2.645 years
    // Fission into two equal halves: the mass excess of the nucleus minus twice that of a half,
    // 76.035 + 155.54 = 231.575 MeV.
    EXPECT_NEAR(dialog.Number(D::QSymmetric), 76.035 + 2 * 77.77, 0.3);
    EXPECT_EQ(dialog.Text(D::ModelName), "Max");
    Press(dialog, D::FirstModel + 2);
    // The cell holds a decimal logarithm: lg 86 = 1.93. The tolerance of 1 allows a factor of ten
    // either way.
    EXPECT_NEAR(dialog.Number(D::FinalYears), 1.93, 1) << "86 years for this branch";
    Press(dialog, D::MakeDefault);
    Press(dialog, D::Ok);
    // Cleared in memory, so that the 2 found after reading can only come from the file.
    Options().spontaneousFissionModel = 0;
    ReadAppIni();
    EXPECT_EQ(Options().spontaneousFissionModel, 2);

    // Models out of range are replaced on reading: 6 becomes 4 and -1 becomes 0.
    WriteWholeFile(folder + "/kovapp.ini", "[SpontaneousFission]\nModel=6\n[AlphaDecay]\nModel=-1\n");
    ReadAppIni();
    EXPECT_EQ(Options().spontaneousFissionModel, 4);
    EXPECT_EQ(Options().alphaModel, 0);
}

TEST_F(DecayCalculators, Protons)
{
    using D = TProtonRADlg;
    MakeCurrent("151Lu");
    D dialog(host);
    EXPECT_NEAR(dialog.Number(D::FirstSeparation), -1.241, 0.005);
    EXPECT_EQ(dialog.Text(D::Orbital), "5");
    EXPECT_NEAR(std::log10(dialog.Number(D::Final) / 0.127), 0, 1);    // measured
    Pick(dialog, D::Momentum1p, 3);
    EXPECT_EQ(dialog.Text(D::Final), dialog.Text(D::HalfLife1p + 2));
    Pick(dialog, D::Use, 2);
    EXPECT_EQ(dialog.Text(D::Final), "xp-bound");
    Pick(dialog, D::Use, 0);

    Type(dialog, D::Radius, "0");
    // A radius of zero blanks the cells, one space in each, so no result of the former radius
    // remains.
    EXPECT_EQ(dialog.Text(D::HalfLife1p) + dialog.Text(D::Width1p) + dialog.Text(D::Final), "   ");
    Press(dialog, D::Ok);
    EXPECT_THAT(user.heard, testing::ElementsAre("Check cells! | Error!"));
    Press(dialog, D::Shells);
    EXPECT_THAT(Opened<TShowBitWin>().windowTitle().toStdString(), testing::StartsWith("Nuclear shells"));
    Press(dialog, D::Cancel);
    EXPECT_EQ(Options().protonRadius, 1.17);
    EXPECT_EQ(Options().protonL1, 0);
}

TEST_F(DecayCalculators, ClusterReachesTheOptionsOnlyWithOk)
{
    using D = TClusterRADlg;
    const std::string before = SavedText();
    // Cancel comes first, because Ok leaves 14 in the options and the dialog is expected to open
    // with 12C both times.
    for (int button : {D::Cancel, D::Ok}) {
        MakeCurrent("222Ra");
        D dialog(host);
        EXPECT_EQ(dialog.Text(D::ClusterName), "12C");
        // Registered before the press, since the chooser opens during it. 222Ra without 14C leaves
        // 208Pb.
        NextDialog<TCNSDlg>([](TCNSDlg& chooser) {
            Type(chooser, TCNSDlg::MassNumber, "14");
            Press(chooser, TCNSDlg::Ok);
        });
        Press(dialog, D::ChooseCluster);
        Type(dialog, D::Radius, "1.0475");
        EXPECT_EQ(dialog.Text(D::ResidueName), "208Pb");
        EXPECT_NEAR(dialog.Number(D::FirstResult), 11.01, 0.3);
        Type(dialog, D::Excitation, "60");
        EXPECT_TRUE(IsShown(dialog, D::Unbound));
        Type(dialog, D::Element, "He");
        EXPECT_EQ(dialog.Text(D::ResidueName), "wrong");
        Press(dialog, button);
        EXPECT_EQ(Options().clusterA, button == D::Ok ? 14 : 12);
        EXPECT_EQ(Options().clusterRadius, button == D::Ok ? 1.0475 : 1.02);
    }
    EXPECT_EQ(SavedText(), before);
}
