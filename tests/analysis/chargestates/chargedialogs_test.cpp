/*
 * Checks how the charge state dialogs change the setup: which buttons only calculate, which ones
 * write charges into the dipoles, and when the charge state option is turned on. The fixture
 * starts with that option off and all charges at 80, so a dipole's GetZmQ() tells directly which
 * charge was accepted. Dialogs are driven either through a command, with a handler waiting for
 * them, or directly as objects.
 */
#include "analysis/chargestates/cn2chargedlg.h"
#include "analysis/chargestates/commands.h"
#include "dialogs/models/chargestates/optchargeshowresultsdlg.h"
#include "dialogs/models/chargestates/showchstoptimdlg.h"

#include "drive.h"
#include "experiment/experimentstate.h"
#include "savedtext.h"
#include "testexperiment.h"
#include "transport/heavyline.h"

namespace {

using Results = TOptChargeShowResultsDlg;

// The line is optional so that it can be built in the constructor's body, after the default setup
// exists. Tuning is replaced by a counter, which lets a test see how often it was asked for.
struct ChargeDialogs : TestExperiment {
    ChargeDialogs()
    {
        CreateDefaultSetup();
        line.emplace();
        HeavyLine::SetCharges(80, 80);
        Options().chargeStatesOn = 0;
        CurrentNucleus().Assign(SettingFragment());
        commands.On(TuneLine, [this] { ++tunings; });
        BindChargeStateCommands(host);
    }
    std::optional<HeavyLine> line;
    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
    RunMonitorThatNeverStops monitor;
    int tunings = 0;
};

TEST_F(ChargeDialogs, CalculateLeavesAllAsItIsAndAcceptSetsTheBlocks)
{
    using D = TCN2chargeDlg;
    CalcNucleusTransmission(monitor);
    // The saved text serves as a picture of the whole setup, so Calculate is caught if it changes
    // anything that is saved.
    const std::string before = SavedText();
    NextDialog<D>([&](D& dialog) {
        EXPECT_FALSE(dialog.Control(D::Ok)->isEnabled());
        Press(dialog, D::Calculate);
        EXPECT_EQ(SavedText(), before);
        const std::string best = dialog.Text(D::BestCharges);
        EXPECT_NE(best, dialog.Text(D::CurrentCharges));
        Press(dialog, D::Ok);
        // Accepting does not close this window; it shows the new charges as the current ones and
        // can be used further.
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_EQ(dialog.Text(D::CurrentCharges), best);
        // GetZmQ() is Z - Q, so with Z = 80 a best charge of 78 would give 2.
        EXPECT_EQ(80 - line->dipoles[0]->GetZmQ(), std::stoi(best));
        // Changing an input makes the old result void: the best charges are blanked and Calculate
        // is enabled again.
        Press(dialog, D::NDown);
        EXPECT_EQ(dialog.Text(D::BestCharges), " ");
        EXPECT_TRUE(dialog.Control(D::Calculate)->isEnabled());
    });
    commands.Run(29708);
    EXPECT_EQ(user.heard, std::vector<std::string>{"Charge state option has been turned on!"
                                                   " | Option is changed!"});
    EXPECT_EQ(Options().NP, Options().NPcharge_states);
    EXPECT_EQ(tunings, 1);
}

TEST_F(ChargeDialogs, ResultsAskBeforeTheyTurnChargeStatesOn)
{
    Creglage current = SettingFragment(), best = current;
    best.SetAllCharges(78);

    // With the last argument true the window closes by itself. Charge states are still off here,
    // and as nobody can be asked, nothing is accepted.
    Results unattended(host, current, best, 1e3, 50, true);
    unattended.exec();
    EXPECT_EQ(unattended.GetOutcome(), Results::Outcome::Nothing);
    EXPECT_TRUE(user.heard.empty());

    Results dialog(host, current, best, 1e3, 50);
    // Used up in order: No goes to AcceptAndRepeat, which must leave the dipoles alone, and Yes to
    // Accept.
    user.answers = {Answer::No, Answer::Yes};
    Press(dialog, Results::AcceptAndRepeat);
    EXPECT_EQ(dialog.GetOutcome(), Results::Outcome::Nothing);
    EXPECT_EQ(line->dipoles[3]->GetZmQ(), 0);
    Press(dialog, Results::Accept);
    EXPECT_EQ(dialog.GetOutcome(), Results::Outcome::Accepted);
    EXPECT_EQ(line->dipoles[3]->GetZmQ(), 2);
    EXPECT_EQ(dialog.Text(Results::CurrentCharges), "78+ 78+ 78+ 78+ ");
    EXPECT_FALSE(dialog.Control(Results::Accept)->isEnabled());

    best.SetAllCharges(77);
    // The Yes above has turned charge states on, so an unattended window now accepts and asks for
    // a repeat: 80 - 77 = 3.
    Results next(host, current, best, 1e3, 50, true);
    next.exec();
    EXPECT_EQ(next.GetOutcome(), Results::Outcome::Repeat);
    EXPECT_EQ(line->dipoles[0]->GetZmQ(), 3);
}

TEST_F(ChargeDialogs, StatisticsAreShownOnce)
{
    using D = TShowChStOptimDlg;
    Options().chargeStatesOn = Options().debugChargeStateOptim = 1;
    // No count can be negative, so the comparison below fails if the window never opens.
    double good = -1;
    NextDialog<D>([&](D& dialog) {
        good = dialog.Number(D::Good);
        double percent = 0;
        for (int id : {D::GoodShare, D::LastShare, D::ZeroShare, D::RemovedShare}) percent += dialog.Number(id);
        EXPECT_NEAR(percent, 100, 0.03);
    });
    CalcNucleusTransmission(monitor);
    EXPECT_EQ(good, CalculatedNuclei().nuclei.size());
    // Showing the statistics clears the flag, and the next calculation runs without the window.
    EXPECT_EQ(Options().debugChargeStateOptim, 0);
}

}  // namespace
