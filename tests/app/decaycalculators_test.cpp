// The calculators of decays, evaporation and fusion as the menu opens them.

#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/recentfiles.h"
#include "calculators/evaporation/evaporationdlg.h"
#include "calculators/reactions/fusioncalcdlg.h"
#include "calculators/reactions/fusioninfdlg.h"
#include "experiment/experimentstate.h"
#include "plots/choice/fusionplotdlg.h"
#include "ui/windowtools.h"

#include "drive.h"
#include "savedtext.h"
#include "scripteduser.h"
#include "testexperiment.h"

using DecayCalculatorMenu = TestExperiment;

// Keeps the twelve dialogs in a map by command number. The text of the document is taken after
// each load and compared once the dialogs have been used, so a dialog that writes into the
// document fails the test.
TEST_F(DecayCalculatorMenu, AllStayOpenWhileAnotherDocumentIsLoadedAndChangeNone)
{
    ScriptedUser user;
    Commands commands;
    TMyRecentFiles recent;
    TFrame frame{user, commands};
    CreateDefaultSetup();
    recent.SetSettingsFile(folder + "/kovapp.ini");
    auto* window = new TMainWindow(frame, user, commands, recent);
    frame.setCentralWidget(window);
    ASSERT_TRUE(window->GetDocuments().LoadDocument(SourceFolder() + "examples/kr86_fusion.kpp"));
    const std::string fusion = SavedText();

    std::map<int, Dialog*> open;
    for (int command : {18855, 19015, 19016, 19017, 19018, 19019, 29915, 10700, 19002, 10701, 18751, 19005}) {
        commands.Run(command);
        // Since C++17 the right side of an assignment is evaluated first, so open.size() counts
        // only the earlier dialogs: 0 for 18855, 1 for 19015. The index fits as long as the list
        // holds the dialogs in the order of opening; value() gives null past its end, which the
        // assertion catches.
        open[command] = dynamic_cast<Dialog*>(window->findChildren<QDialog*>().value(open.size()));
        ASSERT_TRUE(open[command] && open[command]->isVisible()) << command;
    }
    for (int command : {10700, 19002}) Press(*open[command], Dialog::Ok);
    EXPECT_GT(open[10700]->Number(TEvaporationDlg::FinalCrossSection), 0);
    NextDialog<TFusionPlotDlg>([](TFusionPlotDlg&) {});
    Press(*open[18751], TFusionInfDlg::PlotFunction);
    EXPECT_EQ(SavedText(), fusion);

    // After the second load 18751 must still show this text, while 10701 shows the new reaction.
    const std::string reaction = open[18751]->Text(FusionDialog::Reaction);
    ASSERT_TRUE(window->GetDocuments().LoadDocument(SourceFolder() + "examples/ca48_wedge.kpp"));
    const std::string fragmentation = SavedText();
    Type(*open[10701], TFusionCalcDlg::FirstEnergy, "5");
    EXPECT_EQ(open[10701]->Text(FusionDialog::Reaction), "48Ca(5.0 MeV/u) + Be -> 57Cr *  -> 42S");
    EXPECT_EQ(open[18751]->Text(FusionDialog::Reaction), reaction);
    for (const auto& [command, dialog] : open) {
        // The nucleus is changed just before closing, so neither Ok nor Cancel may carry it into
        // the document.
        if (dialog->Has(TCNSDlg::NUp)) Press(*dialog, TCNSDlg::NUp);
        Press(*dialog, command == 18855 || command == 29915 ? Dialog::Ok : Dialog::Cancel);
    }
    EXPECT_TRUE(GetModelessWindows(window).empty());
    EXPECT_EQ(SavedText(), fragmentation);
}
