// The dialogs of the production mechanisms as the menu opens them.

#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/recentfiles.h"
#include "beamline/blocks/block_optic.h"
#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/evaporation/fissionbarrierdlg.h"
#include "dialogs/models/fission/abrasionfissiondlg.h"
#include "dialogs/models/fragmentation/convolutiondlg.h"
#include "dialogs/models/fragmentation/fragmentationdlg.h"
#include "dialogs/models/mechanism/mechanismdlg.h"
#include "experiment/experimentstate.h"
#include "nucdata/proj.h"
#include "platform/mechanismset.h"
#include "reactions/epax.h"
#include "reactions/modelcrosssections.h"
#include "reactions/usercs/reducedcrosssections.h"
#include "transport/registry.h"
#include "transport/transmission.h"

#include "drive.h"
#include "scripteduser.h"
#include "testexperiment.h"

namespace {

// Brings up the main window with an example whose rate is calculated. The tests then open dialogs
// by command number, and see from the rates whether a change was taken over: an accepted one drops
// them, a cancelled one keeps them.
struct MechanismMenu : TestExperiment {
    // To be called once in a test, as it makes a new main window. The frame owns that window from
    // setCentralWidget on. A failed assertion leaves this function only, and the test goes on.
    void Open(const char* example)
    {
        CreateDefaultSetup();
        recent.SetSettingsFile(folder + "/kovapp.ini");
        window = new TMainWindow(frame, user, commands, recent);
        frame.setCentralWidget(window);
        Load(SourceFolder() + "examples/" + example);
        AblationRangeSettings().question = nullptr;    // it would wait five seconds for an answer
        // Without a rate here, HasRates would be false from the start and could not show that a
        // dialog dropped the results.
        ASSERT_GT(CalculateRate(), 0) << testing::PrintToString(user.heard);
    }
    void Load(const std::string& path) { ASSERT_TRUE(window->GetDocuments().LoadDocument(path)); }
    // The name is put ready before the command asks for it. The path comes back even if saving
    // failed, which is reported by then.
    std::string Save()
    {
        user.names = {folder + "/saved.kpp"};
        EXPECT_TRUE(window->GetDocuments().CmFileSaveAs());
        return folder + "/saved.kpp";
    }
    double CalculateRate()
    {
        // Old rates go first, so the sum is that of the setting fragment alone and not of nuclei
        // calculated earlier.
        commands.Run(ClearRates);
        CurrentNucleus() = SettingFragment();
        commands.Run(CalculateNucleus);
        return CalculatedNuclei().rateSum;
    }
    // Tells whether entries exist, not whether their rate is above zero: the last index is below 0
    // when the list is empty.
    static bool HasRates() { return CalculatedNuclei().GetLastIndex() >= 0; }

    // The frame takes references to user and commands, so these stand before it: they are made
    // earlier and destroyed later.
    ScriptedUser user;
    Commands commands;
    TMyRecentFiles recent;
    TFrame frame{user, commands};
    TMainWindow* window = nullptr;
};

TEST_F(MechanismMenu, WhatAChildAcceptedOutlivesTheCancelOfItsParents)
{
    Open("ca48_wedge.kpp");
    // The button is pressed but Ok is not, so the mask must stay 1 and the rates must survive.
    NextDialog<TMechanismDlg>([](TMechanismDlg& dialog) { Press(dialog, TMechanismDlg::FurtherMechanism + 1); });
    commands.Run(18820);
    EXPECT_TRUE(HasRates()) << "nothing was accepted";
    EXPECT_EQ(Options().MechanismMask, 1);

    const int velocityMethod = Options().velocityMethod;
    // Three dialogs deep, each script registers that of its child before the press that opens it.
    // Only the innermost is accepted: its sigma of 70 stays, while the velocity method chosen in
    // its parent is forgotten.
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
    // One accepted child is enough to make the rates out of date, though both dialogs above it
    // were cancelled.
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
        // The settings buttons are numbered by mechanism, so the number of the mechanism is added
        // to the first of them.
        Press(mechanisms, TMechanismDlg::MechanismSettings + Mechanism::AbrasionFissionLow);
        Press(mechanisms, Dialog::Ok);
    });
    commands.Run(18820);
    EXPECT_FALSE(HasRates());
    EXPECT_EQ(Options().mechanism, Mechanism::AbrasionFissionMiddle);
    // The main region is only one of those that take part, so choosing another must not change the
    // sum. Rates were dropped, so this one is calculated anew.
    EXPECT_NEAR(CalculateRate() / rate_pps, 1, 1e-6);
    EXPECT_EQ(user.heard, std::vector<std::string>());
}

// The main region and the mask of those that take part must agree. Were only one of them put back
// by the Cancel, the main mechanism could be one that is switched off.
TEST_F(MechanismMenu, AcceptedRegionsStayTogetherWhenTheMechanismDialogIsCancelled)
{
    Open("u238_fission.kpp");
    EXPECT_EQ(Options().MechanismMask, 0x70) << "all regions of the document";
    NextDialog<TMechanismDlg>([](TMechanismDlg& mechanisms) {
        NextDialog<TAbrasionFissionDlg>([](TAbrasionFissionDlg& regions) {
            // The middle region becomes the main one before the low one is taken out.
            Press(regions, TAbrasionFissionDlg::MainRegion + 1);
            Press(regions, TAbrasionFissionDlg::TakesPart);
            Press(regions, Dialog::Ok);
        });
        Press(mechanisms, TMechanismDlg::MechanismSettings + Mechanism::AbrasionFissionLow);
        Press(mechanisms, Dialog::Cancel);
    });
    commands.Run(18820);
    // 0x70 has bits 4, 5 and 6 set; without the low region, bit 4, it is 0x60.
    EXPECT_EQ(Options().MechanismMask, 0x60);
    EXPECT_GT(CalculateRate(), 0);
    for (const Ccalc& entry : CalculatedNuclei().nuclei) EXPECT_NE(entry.GetMechanism(), Mechanism::AbrasionFissionLow);
}

// Tuning asks for the kinematics alone, never for a cross section.
TEST_F(MechanismMenu, TuningFollowsNewRegions)
{
    Open("u238_fission.kpp");
    // The region is changed directly, without a dialog, so nothing but the tuning itself can
    // notice it.
    AbrasionFissionRegions().nuclei[0].SetParameters(Celement(90, 140), 400, 60, 10);
    const double tuned = TuneForSettingFragment();
    const double rigidity_Tm = FindFirstTuned()->GetBrho();
    commands.Run(28877);
    // Compared exactly: the tuning before command 28877 must already have used the new region, or
    // the two would differ.
    EXPECT_EQ(TuneForSettingFragment(), tuned);
    EXPECT_EQ(FindFirstTuned()->GetBrho(), rigidity_Tm);
}

TEST_F(MechanismMenu, RegionsOfADocumentBelongToItsBeam)
{
    // A reference, so it shows the regions as they are after each load below.
    const AF_FissileRegion& regions = AbrasionFissionRegions();
    Open("u238_fission.kpp");
    // Fills the regions for uranium, so that there is something the next document could wrongly
    // inherit.
    ASSERT_TRUE(RunAbrasionFission(AbrasionFissionRegions()));
    Load(SourceFolder() + "examples/pb208_charges.kpp");
    // The first region starts from the beam less one proton: 208Pb gives 207Tl, and further down
    // 209Bi (83 protons, 126 neutrons) gives 208Pb.
    EXPECT_EQ(regions.nuclei[0].GetName(), "207Tl");
    EXPECT_FALSE(regions.hints[0]) << "those of uranium";

    // Under fragmentation nothing resets the regions when the beam changes.
    Load(SourceFolder() + "examples/u238_fission.kpp");
    Options().mechanism = Mechanism::Fragmentation;
    Projectile().SetNucleus(Celement(83, 126));
    Load(Save());
    EXPECT_EQ(regions.nuclei[0].GetName(), "208Pb");
}

TEST_F(MechanismMenu, ADocumentHasTheSameRateWhateverWasOpenBefore)
{
    Open("u238_fission.kpp");
    Options().mechanism = Mechanism::CoulombFission;
    const std::string path = Save();
    // The first rate too is taken after loading the file, so that both come from the same stored
    // figures.
    Load(path);
    const double rate_pps = CalculateRate();
    ASSERT_GT(rate_pps, 0);

    // Another energy and a calculation with it leave model results behind that do not fit the
    // file. Loading must get rid of them, to the last digit.
    Projectile().energy_MeVu *= 1.08;
    commands.Run(28877);
    CalculateRate();
    Load(path);
    EXPECT_EQ(CalculateRate(), rate_pps);
}

TEST_F(MechanismMenu, FusionResiduesFollowTheStoppingPowers)
{
    Open("kr86_fusion.kpp");
    const auto crossSection = [] { return CrossSections().CrossSectionOfNucleus(SettingFragment()); };
    const double before_mb = crossSection();
    NextDialog<TMechanismDlg>([](TMechanismDlg& dialog) {
        dialog.findChild<QTabWidget*>()->setCurrentIndex(1);
        // Picks a method other than the present one, whichever that is; otherwise nothing would
        // change and the comparison below would mean nothing.
        Pick(dialog, TMechanismDlg::EnergyLoss, Options().energyLossMethod == 0 ? 1 : 0);
        Press(dialog, Dialog::Ok);
    });
    commands.Run(18820);
    const double after_mb = crossSection();
    EXPECT_NE(after_mb, before_mb);
    commands.Run(28877);
    // Command 28877 brings no further change, so the accepted dialog alone had already renewed the
    // cross section.
    EXPECT_EQ(crossSection(), after_mb);
}

TEST_F(MechanismMenu, AFurtherMechanismTakesNoSecondaryReactionsOfAnotherBeam)
{
    Open("ca48_wedge.kpp");
    // Secondary reactions are calculated for the beam of the example, 48Ca, before the beam
    // becomes 47Ca (20 protons, 27 neutrons). The rate must be the same before and after command
    // 28877, so nothing of the first beam may enter it.
    ASSERT_TRUE(CalcSecondaryReactionsDownToHydrogen(nullptr));
    Options().SecondaryReactions = 1;
    Options().mechanism = Mechanism::TwoBody;
    EnableMechanism(Mechanism::TwoBody);
    Projectile().SetNucleus(Celement(20, 27));
    const double rate_pps = CalculateRate();
    ASSERT_GT(rate_pps, 0);
    commands.Run(28877);
    EXPECT_EQ(CalculateRate(), rate_pps);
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
    // Accepting another barrier model drops the rates.
    EXPECT_FALSE(HasRates());
}

}    // namespace
