// By mouse from the default set-up to a rate: target, wedge, its angle, tuning.

#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/recentfiles.h"
#include "beamline/blocks/block_optic.h"
#include "dialogs/materials/blocks/wedgedlg.h"
#include "dialogs/materials/degrader/curvedwedgedlg.h"
#include "drive.h"
#include "examplesetup.h"
#include "testexperiment.h"
#include "transport/registry.h"
#include "ui/glyphbutton.h"
#include "windows/choosers/cnsdlg.h"
#include "windows/panes/mainpanes.h"
#include "windows/panes/showblock.h"
#include "windows/panes/showsetup.h"

namespace {

using MaterialsJourney = TestExperiment;
using W = TWedgeDlg;
using A = TCurvedWedgeDlg;
constexpr int Target = 18843, Tune = 19901, OneNucleus = 18869, Open = 24332, SaveAs = 24334;

// A script is handed to NextDialog before the command that opens its dialog, because the checks
// right after the command already need what the dialog accepted.
TEST_F(MaterialsJourney, FromTheDefaultSetupToARate)
{
    CreateDefaultSetup();
    ScriptedUser user;
    Commands commands;
    TMyRecentFiles recent;
    recent.SetSettingsFile(folder + "/kovapp.ini");
    TFrame frame{user, commands};
    auto* window = new TMainWindow(frame, user, commands, recent);
    frame.setCentralWidget(window);
    window->RefreshAll();
    const auto choose = [&](int command) { commands.Action(command)->trigger(); };
    const auto calculate = [&] {
        NextDialog<TCNSDlg>([](TCNSDlg& dialog) {
            Type(dialog, TCNSDlg::Element, "S");
            Type(dialog, TCNSDlg::MassNumber, "42");
            Press(dialog, Dialog::Ok);
        });
        choose(OneNucleus);
        return CalculatedNuclei().rateSum;
    };

    NextDialog<TTargetDlg>([](TTargetDlg& dialog) {
        Type(dialog, TTargetDlg::Symbol, "Be");
        Type(dialog, TTargetDlg::Thickness + 1, "350");
        Type(dialog, TTargetDlg::Angle, "60");
        Press(dialog, Dialog::Ok);
    });
    choose(Target);
    // The ion crosses the tilted target on a longer way: 350 typed at 60 degrees gives 350 / cos
    // 60 = 700, so GetThickness counts the angle in.
    EXPECT_NEAR(Blocks().Target().GetThickness(), 700, 1e-9);
    choose(Tune);

    auto& wedge = static_cast<BLOCK_Wedge&>(*FindBlockOfKind(BlockKind::Wedge, 1));
    window->GetPanes().GetSetup().FindPane(wedge)->button->click();
    const auto shape = [](W& dialog) {
        EXPECT_EQ(dialog.Text(W::Symbol) + " " + dialog.Text(W::Density), "Al 2.699");
        Press(dialog, W::InputUnit + 1);
        Type(dialog, W::Thickness + 1, "450");
        Press(dialog, W::Profile);
        Press(dialog, W::SetSpectrometer);
        NextDialog<A>([](A& angle) {
            Pick(angle, A::TargetBlock, static_cast<QComboBox*>(angle.Control(A::TargetBlock))->findText("FP_slits"));
            Press(angle, A::FixScanned);
            Press(angle, Dialog::Ok);
        });
        // This press opens the angle dialog, so its script had to be registered just above; its Ok
        // comes before that of the wedge.
        Press(dialog, W::CalculateWedgeAngle);
        Press(dialog, Dialog::Ok);
    };
    // The click above returns before the wedge dialog is there, so the script can still be
    // registered from the event loop. The rounds of processEvents let both happen before the angle
    // is checked.
    RunLater(window, [=] { NextDialog<W>(shape); });    // as the dialog opens
    for (int i = 0; i < 3; ++i) QCoreApplication::processEvents();
    // The matter of the example, whose wedge has -0.88 mrad at twice this dispersion.
    EXPECT_NEAR(wedge.GetAngle(), -1.76, 0.2);

    // The shaped wedge changes the energy behind it, so the magnets are set again before a rate is
    // asked for.
    choose(Tune);
    const double rate = calculate();
    EXPECT_GT(rate, 0);

    // One name answers the question of SaveAs, the other that of Open.
    user.names = {folder + "/files/run.kpp", folder + "/files/run.kpp"};
    choose(SaveAs);
    // The default set-up replaces the document in memory, so that the second rate can only come
    // from what the file holds.
    CreateDefaultSetup();
    choose(Open);
    commands.Run(ClearRates);
    EXPECT_NEAR(calculate() / rate, 1, 1e-4);
}

}  // namespace
