// The dialogs of the production mechanisms as the menu opens them.

#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/recentfiles.h"
#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/evaporation/fissionbarrierdlg.h"
#include "dialogs/models/fission/abrasionfissiondlg.h"
#include "dialogs/models/fragmentation/convolutiondlg.h"
#include "dialogs/models/fragmentation/fragmentationdlg.h"
#include "dialogs/models/mechanism/mechanismdlg.h"
#include "experiment/experimentstate.h"
#include "reactions/modelcrosssections.h"
#include "transport/registry.h"

#include "drive.h"
#include "scripteduser.h"
#include "testexperiment.h"

namespace {

struct MechanismMenu : TestExperiment {
    void Open(const char* example)
    {
        CreateDefaultSetup();
        recent.SetSettingsFile(folder + "/kovapp.ini");
        auto* window = new TMainWindow(frame, user, commands, recent);
        frame.setCentralWidget(window);
        ASSERT_TRUE(window->GetDocuments().LoadDocument(SourceFolder() + "examples/" + example));
        AblationRangeSettings().question = nullptr;    // it would wait five seconds for an answer
        CurrentNucleus() = SettingFragment();
        commands.Run(CalculateNucleus);
        ASSERT_TRUE(HasRates()) << testing::PrintToString(user.heard);
    }
    static bool HasRates() { return CalculatedNuclei().GetLastIndex() >= 0; }

    ScriptedUser user;
    Commands commands;
    TMyRecentFiles recent;
    TFrame frame{user, commands};
};

TEST_F(MechanismMenu, WhatAChildAcceptedOutlivesTheCancelOfItsParents)
{
    Open("ca48_wedge.kpp");
    NextDialog<TMechanismDlg>([](TMechanismDlg& dialog) { Press(dialog, TMechanismDlg::FurtherMechanism + 1); });
    commands.Run(18820);
    EXPECT_TRUE(HasRates()) << "nothing was accepted";
    EXPECT_EQ(Options().MechanismMask, 1);

    const int velocityMethod = Options().velocityMethod;
    NextDialog<TMechanismDlg>([](TMechanismDlg& mechanisms) {
        NextDialog<TFragmentationDlg>([](TFragmentationDlg& fragmentation) {
            Press(fragmentation, TFragmentationDlg::Velocity + 4);
            NextDialog<TConvolutionDlg>([](TConvolutionDlg& convolution) {
                Type(convolution, TConvolutionDlg::Sigma, "70");
                Press(convolution, Dialog::Ok);
            });
            Press(fragmentation, TFragmentationDlg::VelocityConvolutionSettings);
            Press(fragmentation, Dialog::Cancel);
        });
        Press(mechanisms, TMechanismDlg::MechanismSettings);
        Press(mechanisms, Dialog::Cancel);
    });
    commands.Run(18820);
    EXPECT_FALSE(HasRates());
    EXPECT_EQ(Options().SigmaConvol, 70);
    EXPECT_EQ(Options().velocityMethod, velocityMethod);
}

TEST_F(MechanismMenu, AnotherMainRegionOfTheFissionExampleGivesTheSameRate)
{
    Open("u238_fission.kpp");
    const double rate_pps = CalculatedNuclei().rateSum;
    NextDialog<TMechanismDlg>([](TMechanismDlg& mechanisms) {
        NextDialog<TAbrasionFissionDlg>([](TAbrasionFissionDlg& regions) {
            Press(regions, TAbrasionFissionDlg::MainRegion + 1);
            Press(regions, Dialog::Ok);
        });
        Press(mechanisms, TMechanismDlg::MechanismSettings + Mechanism::AbrasionFissionLow);
        Press(mechanisms, Dialog::Ok);
    });
    commands.Run(18820);
    EXPECT_FALSE(HasRates());
    EXPECT_EQ(Options().mechanism, Mechanism::AbrasionFissionMiddle);
    CurrentNucleus() = SettingFragment();
    commands.Run(CalculateNucleus);
    EXPECT_NEAR(CalculatedNuclei().rateSum / rate_pps, 1, 1e-6);
    EXPECT_EQ(user.heard, std::vector<std::string>());
}

TEST_F(MechanismMenu, FusionExampleMakesItsResidueAndOpensTheDialogsOfFusion)
{
    Open("kr86_fusion.kpp");
    EXPECT_GT(CalculatedNuclei().rateSum, 100);
    EXPECT_FALSE(commands.IsAllowed(19976)) << "fusion has no prefragments";
    NextDialog<TApfDlg>([](TApfDlg& dialog) { EXPECT_FALSE(dialog.Has(TApfDlg::Modify)); });
    commands.Run(18021);
    NextDialog<TFissionBarrierDlg>([](TFissionBarrierDlg& dialog) {
        EXPECT_EQ(dialog.GetNucleus().GetName(), "134Ce");
        Press(dialog, TFissionBarrierDlg::Model + 1);
        Press(dialog, Dialog::Ok);
    });
    commands.Run(18022);
    EXPECT_FALSE(HasRates());
}

}    // namespace
