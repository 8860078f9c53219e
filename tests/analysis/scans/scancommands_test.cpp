/*
 * Drives the scans and fits of a beam line through their commands and dialogs, then checks the
 * plots, the files and the state of the experiment that they leave behind. The fixture opens an
 * example and binds the commands to a scripted user, while its Run gives each dialog that appears
 * the next step from a queue. Options, settings, blocks and calculated nuclei are global and
 * shared with the code under test, so many tests take the saved text or a rate beforehand and
 * compare it afterwards. A test that alters the line under an open window raises the set-up
 * revision so that the window can notice.
 */
#include "analysis/choice/scannucleusdlg.h"
#include "analysis/optics/commands.h"
#include "analysis/optics/opticfitsettingsdlg.h"
#include "analysis/optics/opticsfitdlg.h"
#include "analysis/scans/batchfiledlg.h"
#include "analysis/scans/commands.h"
#include "analysis/scans/datafitdlg.h"
#include "analysis/scans/opttargetdlg.h"
#include "analysis/scans/rangedlgs.h"
#include "analysis/scans/resultfile.h"
#include "analysis/scans/showratedlg.h"
#include "analysis/scans/twdlg.h"
#include "beamline/setuprevision.h"
#include "dialogs/models/chargestates/optchargeshowresultsdlg.h"
#include "drive.h"
#include "mixedline.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/proj.h"
#include "platform/files.h"
#include "plots/choice/plotcsdlg.h"
#include "plots/window/graph.h"
#include "reactions/epax.h"
#include "savedtext.h"
#include "studies/scans/targetwedge.h"
#include "testexperiment.h"
#include "transport/area.h"
#include "transport/degrader/curvedfoil.h"
#include "transport/registry.h"

namespace {

using Step = std::function<void(Dialog&)>;
const Step Accept = [](Dialog& dialog) { Press(dialog, Dialog::Ok); };
const Step Refuse = [](Dialog& dialog) { Press(dialog, Dialog::Cancel); };
// A countdown that starts here does not reach zero during a test. The distance it has moved
// afterwards tells how often the scan asked whether to stop.
constexpr int Never = std::numeric_limits<int>::max();

// The members are used by the constructor and by Host, which takes the window, the user and the
// commands and therefore stands after them.
struct ScanCommands : TestExperiment {
    ScanCommands()
    {
        OpenExample();
        // These settings outlive a single test, so they are put back to their defaults before any
        // command can read them.
        AblationRangeSettings() = {};
        // The commands ask for the path of the document when they need it. Result files take the
        // stem "run7" from it, as in "run7_TW.fit".
        BindScanCommands(host, [] { return "/far/away/run7.kpp"; });
        BindLineOpticsCommands(host, [] { return "/far/away/run7.kpp"; });
        // Simple handlers for commands that a scan may call in turn. Both drop the calculated
        // nuclei, since these no longer belong to the line once it has been checked or tuned.
        commands.On(CheckRates, ClearCalculatedNuclei);
        commands.On(TuneLine, [] { TuneForSettingFragment(), ClearCalculatedNuclei(); });
    }

    // Looks at all levels below the main window and matches derived classes too, but leaves out
    // hidden windows. A test that counts plots thus sees only those on the screen.
    template <class Window>
    QList<Window*> Find() const
    {
        QList<Window*> found;
        for (QWidget* window : main.findChildren<QWidget*>())
            if (auto* wanted = dynamic_cast<Window*>(window); wanted && wanted->isVisible()) found << wanted;
        return found;
    }
    // Only direct children may be deleted here, because each takes its own children with it. A
    // recursive list would delete those a second time.
    void CloseWindows() { qDeleteAll(main.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)); }

    // A step for each dialog that the command opens, one after the other.
    void Run(int command, std::deque<Step> steps)
    {
        // A modal dialog blocks commands.Run until it is closed, so the steps have to come from a
        // timer that also ticks in the event loop of the dialog.
        QTimer next;
        next.callOnTimeout([&] {
            auto* const dialog = dynamic_cast<Dialog*>(QApplication::activeModalWidget());
            if (!dialog) return;
            // A dialog that nobody expected is rejected while the failure message is built.
            // Otherwise it would stay open and the test would hang instead of failing.
            ASSERT_FALSE(steps.empty()) << dialog->windowTitle().toStdString() << (dialog->reject(), "");
            const Step step = steps.front();
            steps.pop_front();
            step(*dialog);
        });
        next.start(0);
        commands.Run(command);
        // The batch window is not modal, so the timer does not see it and it is still open when
        // the command returns. It gets the first step, and the queue is emptied at the same time.
        // That queue must hold at least one step.
        for (TBatchFileDlg* dialog : Find<TBatchFileDlg>()) std::exchange(steps, {}).front()(*dialog);
        // A step left over means that an expected dialog did not open.
        EXPECT_TRUE(steps.empty());
    }

    // The nuclei of the batch run, in place of the dialogs of its corners.
    Step Batch(Celement first, Celement second)
    {
        // The step runs after this method has returned, so both nuclei are captured by value.
        return [=, this](Dialog& dialog) {
            for (const auto& [button, corner] :
                 {std::pair{TBatchFileDlg::FirstCorner, first}, {TBatchFileDlg::SecondCorner, second}}) {
                // The handler is replaced before each press, so the same command yields the first
                // nucleus for one button and the second for the other.
                commands.On(ChooseNucleus, [corner = corner] { CurrentNucleus().SetBare(corner); });
                Press(dialog, button);
            }
            Accept(dialog);
        };
    }

    // Keeps the scans short: they calculate the line once or more for each point of the grid, and
    // the tests repeat them many times.
    static void UseSmallGrids()
    {
        Options().NPforOptimalTargetPlot = 4;
        Settings().twOptimization = {.firstMin = 400,
                                     .firstMax = 800,
                                     .T_N = 2,
                                     .widthMin = 100,
                                     .widthMax = 300,
                                     .W_N = 2,
                                     .secondMin = 1,
                                     .secondMax = 2,
                                     .dP = 0,
                                     .dN = 1};
        Settings().aaFit = {.E_N = 2, .S_N = 1};
    }
    // Gives the fit of command 19036 something to fit: two measured values at Z = 16, for N = 25
    // and 26. It changes the saved options, so it has to be called before the text for comparison
    // is taken.
    static void UseMeasuredCrossSections()
    {
        Options().crossSectionMethod = AbrasionAblationMethod;
        Options().CrossSection_FitFile = 1;
        Settings().evaporation.NPevaporation = 8;
        AblationRangeSettings().lastZ = 16;
        for (int N : {25, 26}) UserCrossSections().SetEntry({16, N}, 0.01, 0, 0);
    }

    ScriptedUser user;
    Commands commands;
    QWidget main;
    Host host{&main, user, commands};
    RunMonitorThatNeverStops monitor;
};

}  // namespace

TEST_F(ScanCommands, TheRigidityScanOffersWhereTheLineStands)
{
    using D = TCNscanDlg;
    const auto offered = [&] {
        std::pair<double, double> range;
        // The typed 4.5 is thrown away with the dialog. The next call must offer a range around
        // the magnet again and not this number.
        Run(29707, {[&](Dialog& dialog) {
                range = {dialog.Number(D::Min), dialog.Number(D::Max)};
                Type(dialog, D::Max, "4.5");
                dialog.done(QDialog::Rejected);
            }});
        return range;
    };
    BLOCK_Optic* const magnet = FindFirstTuned();
    for (const double brho_Tm : {0.7, 8.0}) {
        magnet->SetBrho(brho_Tm);
        const auto [low, high] = offered();
        // The range is a tenth to either side: 0.7 gives 0.63 to 0.77, and 8.0 gives 7.2 to 8.8.
        EXPECT_NEAR(low, 0.9 * brho_Tm, 0.001);
        EXPECT_NEAR(high, 1.1 * brho_Tm, 0.001);
    }
    // A tenth above 8.1 would be 8.91, but the upper end offered stays at 8.8.
    magnet->SetBrho(8.1);
    EXPECT_NEAR(offered().second, 8.8, 0.001) << "it still fits";
    Blocks().DeleteSpectrometer();
    // Without a magnet no dialog may open, so the queue is empty and any dialog would fail the
    // test.
    Run(29707, {});
    EXPECT_EQ(user.heard.back(), "The line has no magnet that could be scanned | Brho scanning");
}

TEST_F(ScanCommands, EveryWayOutGivesTheExperimentBack)
{
    // For each command the dialogs it opens, the number of plots it leaves and the result file it
    // writes, if it has one.
    const struct {
        int command;
        std::deque<Step> steps;
        int plots;
        const char* file;
    } scans[] = {{29707, {Accept}, 1, nullptr},
                 {21482, {Accept}, 1, nullptr},
                 {29705, {Accept, Accept}, 2, nullptr},
                 {29706, {Accept, Accept}, 5, "run7_TW.fit"},
                 {7017, {Batch({15, 25}, {16, 26})}, 0, "run7_batch.txt"},
                 {19036, {Accept}, 5, "run7_net.fit"}};
    BuildMixedLine();
    UseSmallGrids();
    BLOCK_Wedge& wedge = *FindWedge(0);
    // A wedge with a computed curved profile is harder to give back than a plain thickness, so the
    // scans are run with one in the line.
    wedge.profile = std::make_unique<CurvedProfile>();
    wedge.profile->Build(16, 40, 80);
    ASSERT_TRUE(CalcCurvedFoil(*wedge.profile, BLOCK_Wedge_Dlg(wedge), wedge.GetAngle()));
    wedge.SetProfileMode(WedgeProfile::Curved);

    for (const auto& scan : scans) {
        SCOPED_TRACE(scan.command);
        ClearCalculatedNuclei();
        CalcArea({16, 26}, {16, 25}, monitor);
        // Only the last scan in the table needs the cross sections, so the others run before the
        // options are changed.
        if (scan.command == 19036) UseMeasuredCrossSections();
        // The preparation itself may have marked the document as modified. Clearing the mark here
        // makes any later one the work of the scan.
        Experiment().isModified = false;
        const double rate_pps = FreshRate(), stored_pps = CalculatedNuclei().rateSum;
        const std::string before = SavedText();
        ASSERT_GT(rate_pps, 0);
        ASSERT_GT(stored_pps, 0);
        // One way through the command. Whatever way it ends, the saved text, the stored rates, a
        // newly calculated rate and the modified mark must be as before. Old windows are closed
        // first, so plots and batch dialogs belong to this way alone.
        const auto tryWay = [&](const char* way, int escapeAt, std::deque<Step> steps) {
            SCOPED_TRACE(way);
            CloseWindows();
            user.escapeAfter = escapeAt;
            Run(scan.command, steps);
            EXPECT_EQ(SavedText(), before);
            EXPECT_EQ(CalculatedNuclei().rateSum, stored_pps);
            EXPECT_EQ(FreshRate(), rate_pps);
            EXPECT_FALSE(Experiment().isModified);
        };

        tryWay("full run", Never, scan.steps);
        EXPECT_EQ(Find<TGraph>().size(), scan.plots);
        // How often a complete run asked for Escape. If it asked 40 times, the ways below stop it
        // at questions 1, 21 and 40.
        const int questions = Never - user.escapeAfter;
        const std::string path = ResultPath(scan.file ? scan.file : "none");
        const std::optional<std::string> result = ReadWholeFile(path);
        // A file of more than 100 characters must exist exactly when the table names one.
        EXPECT_EQ(result.value_or("").size() > 100, scan.file != nullptr);

        tryWay("Cancel", Never, {Refuse});
        if (scan.file) {
            // A folder under the name of the temporary file makes writing fail. The result of the
            // full run must survive this unchanged, which shows that the file is replaced only
            // after the new one is complete.
            std::filesystem::create_directory(TemporaryNameOf(path));
            tryWay("file error", Never, scan.steps);
            EXPECT_TRUE(user.heard.back().starts_with("Error of file creation!"));
            EXPECT_EQ(ReadWholeFile(path), result);
            std::filesystem::remove(TemporaryNameOf(path));
        }
        for (const int escapeAt : {1, questions / 2 + 1, questions}) {
            tryWay("Esc", escapeAt, scan.steps);
            // The countdown reached zero, so Escape was really delivered. After it, at most one
            // more question is allowed: the scan has to give up instead of asking at every
            // remaining point.
            EXPECT_LE(user.escapeAfter, 0);
            EXPECT_GT(user.escapeAfter, -2);    // it was not asked on and on
            if (escapeAt == 1) {
                EXPECT_TRUE(Find<TGraph>().empty()) << "axes without a curve";
            }
        }
        // A grid scan that was interrupted, even at its last question, leaves the earlier result
        // file as it was.
        if (scan.command == 29706) {
            EXPECT_EQ(ReadWholeFile(path), result);
        }
    }
}

TEST_F(ScanCommands, TheOptimumGoesIntoTheSetUpOnRequest)
{
    // The target is made much too thin and the line is tuned for it, so the optimum lies far away
    // and the gain is easy to recognise.
    Blocks().Target().material.SetThickness(10, ThicknessUnit::MgCm2);
    TuneForSettingFragment();
    const double thin_pps = FreshRate();
    CalcArea({16, 26}, {16, 26}, monitor);
    Run(29705, {Accept, Accept});
    Find<TGraph>().back()->Tools().Run(TGraph::PutOptimum);
    // The stored nuclei belong to the thin target and have to go when the new one is put in. The
    // rate only rises this much if the magnets are tuned again for the energy behind the thicker
    // target.
    EXPECT_TRUE(CalculatedNuclei().nuclei.empty());
    EXPECT_GT(FreshRate(), 20 * thin_pps) << "with magnets for the new target";
}

TEST_F(ScanCommands, AcceptedChargeStatesStayAndGetAThirdStep)
{
    // A heavy beam, Z = 54, and a fragment next to it in charge, so that several charge states
    // matter.
    Projectile() = Cproj(54, 82, 54, 30, 1, IntensityUnit::pnA);
    SettingFragment().SetBareZN(53, 79);
    while (Blocks().Last() != FindFirstTuned()) DeleteBlock(Blocks().Last());
    TuneNewLine();
    Options().NPforOptimalTargetPlot = 8;
    const Step search = [](Dialog& dialog) { Press(dialog, TCNoptimalDlg::ChargeSearch), Accept(dialog); };
    // The search needs charge states, which are off in this set-up. The program asks first, and
    // without this answer the scripted user would have none to give.
    user.answers = {Answer::Yes};    // switch them on
    // Three dialogs in a row: the options, the target with the search switched on, and the list of
    // results, where accepting also asks for a repetition.
    Run(29705, {Accept, search, [](Dialog& dialog) { Press(dialog, TOptChargeShowResultsDlg::AcceptAndRepeat); }});
    // The charge state found has been kept in the magnet. The repetition adds a third plot to the
    // two of the first search.
    EXPECT_GT(FindFirstTuned()->GetZmQ(), 0);
    EXPECT_EQ(Find<TGraph>().back()->GetPlot().title, "Optimal target plot -- Charge state optimization: 3rd step");
    EXPECT_EQ(Find<TGraph>().size(), 3);
}

TEST_F(ScanCommands, TheSearchForChargesOfTheGridSwitchesThemOnForGood)
{
    UseSmallGrids();
    int refreshed = 0;
    commands.On(RefreshSetup, [&] { ++refreshed; });
    user.answers = {Answer::No};
    Run(29706, {[](Dialog& dialog) { Press(dialog, TCNoptimalDlg::ChargeSearch), Accept(dialog); },
                [](Dialog& dialog) {
                    // The search changes the charge states of the line itself, so the choice to
                    // keep the old state is not offered.
                    EXPECT_FALSE(dialog.Control(T_TW_Dlg::Keep)->isEnabled());
                    Accept(dialog);
                }});
    // Unlike the plain scans, this one leaves a change in the options, and the windows showing the
    // set-up are told about it exactly once.
    EXPECT_EQ(Options().chargeStatesOn, 1);
    EXPECT_EQ(refreshed, 1);
    EXPECT_EQ(Find<TGraph>().size(), 5);
}

TEST_F(ScanCommands, TheGridDialogProposesAndRepairsRanges)
{
    FindWedge(0)->aim = ProfileAim::User;
    // A reference, so that the checks see what the dialog writes into the global settings when Ok
    // is pressed.
    const TWOptimizationSettings& settings = Settings().twOptimization;
    T_TW_Dlg dialog(host, SettingFragment(), false);
    EXPECT_EQ(dialog.Text(T_TW_Dlg::Reaction), "48Ca(140.0 MeV/u) + Be -> 42S");
    EXPECT_NEAR(settings.firstMax / settings.firstMin, 16, 0.02);
    // The line has one wedge, so choosing two makes both the same block, which Ok has to refuse.
    Press(dialog, T_TW_Dlg::WedgeAndWedge);
    Press(dialog, Dialog::Ok);
    EXPECT_TRUE(user.heard.back().starts_with("The First Wedge block\nis identical"));

    Press(dialog, T_TW_Dlg::TargetAndWedge);
    Type(dialog, T_TW_Dlg::FirstRow, "900");
    Type(dialog, T_TW_Dlg::FirstRow + 1, "-300");
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(user.heard.back(), "Check cells! | Error!");
    // With 300 in place of the negative value the row reads 900 to 300. It is accepted and stored
    // turned round, as 300 to 900.
    Type(dialog, T_TW_Dlg::FirstRow + 1, "300");
    // Zero steps become one. A single step has no width to cover, so the upper end of that row is
    // set equal to the lower one.
    Type(dialog, T_TW_Dlg::SecondRow + 2, "0");
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(std::tuple(settings.firstMin, settings.firstMax, settings.W_N), std::tuple(300, 900, 1));
    EXPECT_EQ(settings.widthMax, settings.widthMin);
}

TEST_F(ScanCommands, OptionsAreCheckedBeforeTheyAreStored)
{
    TOptTargetDlg target(host);
    Press(target, TOptTargetDlg::Parameter + 1);
    // 3 and 2001 lie outside the permitted number of points, and after each refusal the old 32
    // must still be there. 4 is accepted and stored.
    for (const auto& [typed, stored] : {std::pair{"3", 32}, {"2001", 32}, {"4", 4}}) {
        Type(target, TOptTargetDlg::Points, typed);
        Press(target, Dialog::Ok);
        EXPECT_EQ(Options().NPforOptimalTargetPlot, stored);
    }
    EXPECT_EQ(Options().optimalTargetMode, 1);

    // The list of nuclei is empty, so there is nothing to fit: the dialog names the error and Ok
    // stays off.
    AblationFitNuclei nuclei;
    // The last plot ran along constant mass, so the fit proposes the line through the setting
    // fragment, A = 42.
    LastPlotChoices().kind = Axis::SumA;
    const TDataFitDlg fit(host, nuclei);
    EXPECT_TRUE(fit.Text(TDataFitDlg::Error).ends_with("#2"));
    EXPECT_FALSE(fit.Control(Dialog::Ok)->isEnabled());
    EXPECT_EQ(fit.Text(TDataFitDlg::LocalLine), "A = 42");
    NextDialog<TPlotCS1Dlg>([](TPlotCS1Dlg& chain) {
        EXPECT_TRUE(chain.IsChecked(int(TPlotCS1Dlg::Kind) + Axis::A));
        Type(chain, TPlotCS1Dlg::ChainValue, "44");
        Press(chain, Dialog::Ok);
    });
    Press(fit, TDataFitDlg::Change);
    EXPECT_EQ(fit.Text(TDataFitDlg::LocalLine), "A = 44");
    EXPECT_EQ(std::pair(LastChains().first, LastChains().last), std::pair(44, 44)) << "plots begin with this chain";
}

TEST_F(ScanCommands, RangesOfModelRuns)
{
    AblationRange range{.lastZ = 30};
    const Celement residue(22, 30);
    Options().mechanism = Mechanism::FusionResidue;    // 48Ca and beryllium make chromium
    TLastZDlg fusion(host, residue, range);
    EXPECT_EQ(fusion.Text(TLastZDlg::LastZ), "22");
    // Beam and target have 20 + 4 = 24 protons. No residue can have 25 and none is made with 0, so
    // both are refused and the range stays untouched, while 24 is taken.
    for (const auto& [typed, stored] : {std::pair{"25", 0}, {"0", 0}, {"24", 24}}) {
        Type(fusion, TLastZDlg::LastZ, typed);
        Press(fusion, TLastZDlg::Calculate);
        EXPECT_EQ(range.minimumZ, stored);
        EXPECT_EQ(fusion.result(), stored > 0 ? QDialog::Accepted : QDialog::Rejected);
    }

    TLastZDlg typed(host, residue, range);
    Press(typed, TLastZDlg::InputValue);
    // Choosing to type a value is not yet an answer. Until the cross section has been entered and
    // confirmed with Return, the caller must still read Cancel.
    EXPECT_EQ(typed.GetAnswer(), AblationRange::Answer::Cancel);
    Type(typed, TLastZDlg::CrossSection, "2e-3");
    SendKey(typed.Control(TLastZDlg::CrossSection), Qt::Key_Return);
    EXPECT_EQ(typed.GetAnswer(), AblationRange::Answer::ValueTyped);
    EXPECT_EQ(UserCrossSections().GetCrossSection(residue, Mechanism::FusionResidue), 2e-3);

    Options().mechanism = Mechanism::Fragmentation;
    Celement lowest = residue;
    NextDialog<TLastZ_SR_Dlg>([](TLastZ_SR_Dlg& dialog) { Press(dialog, TLastZ_SR_Dlg::Calculate); });
    EXPECT_TRUE(ChooseSecondaryReactionRange(host, lowest));
    // The calculation begins at the beam, so the nucleus passed in by reference is replaced by it.
    EXPECT_TRUE(lowest.IsBeam());
    TLastZ_SR_Dlg leftAlone(host, lowest);
    // The dialog closes by itself after a time without input. Starting its timer at zero lets exec
    // return at once, and the range then goes down to mass 1, charge 1.
    leftAlone.Patience().start(0);
    EXPECT_TRUE(leftAlone.exec());
    EXPECT_TRUE(lowest.Is(1, 1));
}

TEST_F(ScanCommands, StatisticsLeaveTheMechanismAndFollowTheSetUp)
{
    commands.Run(18873);
    TShowRateDlg& dialog = *Find<TShowRateDlg>().front();
    const int last = CountEnabledBlocks() - 1;
    Pick(dialog, TShowRateDlg::Block, last);
    // After the last block the dialog must show the same rate as a new calculation, and by
    // definition 100 percent of it.
    EXPECT_NEAR(dialog.Number(TShowRateDlg::Rate) / FreshRate(), 1, 1e-3);
    EXPECT_EQ(dialog.Text(TShowRateDlg::Share), "100");
    Pick(dialog, TShowRateDlg::Reaction, Mechanism::TwoBody);
    // The reaction chosen here is only a view of the statistics. The mechanism of the experiment
    // stays as it was.
    EXPECT_EQ(Options().mechanism, Mechanism::Fragmentation);
    Pick(dialog, TShowRateDlg::Reaction, Mechanism::Fragmentation);

    while (Blocks().Last() != FindWedge(0)) DeleteBlock(Blocks().Last());
    // The usual order after a change of the line: drop the old rates, tune, then raise the
    // revision so that the open dialog reads a finished set-up.
    ClearCalculatedNuclei();
    TuneNewLine();
    ++SetupRevision();
    // The dialog checks for changes by a timer, so the event loop has to run for longer than one
    // of its periods. The block that was shown is gone, and the last remaining one takes its
    // place.
    QEventLoop wait;
    QTimer::singleShot(250, &wait, &QEventLoop::quit);
    wait.exec();
    EXPECT_EQ(dialog.Text(TShowRateDlg::Block), FindWedge(0)->GetName());
    Press(dialog, TShowRateDlg::PlotLoss);
    EXPECT_EQ(Find<TGraph>().front()->GetPlot().title, "Energy Loss in " + FindWedge(0)->GetName());

    DeleteBlock(Blocks().Last());
    ClearCalculatedNuclei();
    ++SetupRevision();
    // The timer has had no chance yet, so the pick itself must notice the change before it uses
    // the deleted block.
    Pick(dialog, TShowRateDlg::Quantity, 1);    // before a tenth of a second has passed
    EXPECT_EQ(dialog.Text(TShowRateDlg::Block), Blocks().Last()->GetName());
}

TEST_F(ScanCommands, StatisticsBeginAnewWithTheNextDocument)
{
    OpenExample("li7_two_body.kpp");
    commands.Run(18873);
    TShowRateDlg& dialog = *Find<TShowRateDlg>().front();
    EXPECT_EQ(dialog.Chosen(TShowRateDlg::Reaction), Mechanism::TwoBody);
    OpenExample();
    // A new document counts as a change of the set-up too. The dialog must drop the reaction and
    // the nucleus of the old one, or it would show two-body rates for an experiment on
    // fragmentation.
    ++SetupRevision();
    Pick(dialog, TShowRateDlg::Block, 1);
    EXPECT_EQ(dialog.Chosen(TShowRateDlg::Reaction), Mechanism::Fragmentation);
    EXPECT_TRUE(dialog.GetNucleus().Is(42, 16)) << dialog.GetNucleus().GetName();
    EXPECT_EQ(dialog.Text(TShowRateDlg::MassNumber), "42");
}

TEST_F(ScanCommands, TheOpticsFitWritesItsLogAndCanBeTakenBack)
{
    OpenExample("quadrupole_doublet.kpp");
    const std::string before = SavedText(), path = ResultPath("run7.fit");
    CalcArea({16, 26}, {16, 26}, monitor);
    TOpticsFitDlg dialog(host, "/far/away/run7.kpp");
    EXPECT_FALSE(dialog.Control(TOpticsFitDlg::Restore)->isEnabled());
    // A folder with the name of the log makes opening fail. The fit must stop before it touches
    // anything, so the calculated nuclei are still there.
    std::filesystem::create_directory(path);
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(user.heard.back(), "run7.fit | Couldn't open file!");
    EXPECT_FALSE(CalculatedNuclei().nuclei.empty());

    std::filesystem::remove(path);
    // The initial values go to a file of their own, so the log of the fit does not overwrite them.
    Press(dialog, TOpticsFitDlg::InitialConditions);
    EXPECT_TRUE(ReadWholeFile(path + "_init").value_or("").starts_with("chi2: Initial"));
    Press(dialog, Dialog::Ok);
    EXPECT_NE(ReadWholeFile(path).value_or("").find("==>  Results for run7.fit:"), std::string::npos);
    // A fit that has run changes the line, and the nuclei calculated for the old one are dropped.
    // Restore brings back the exact saved text and then has nothing more to take back.
    EXPECT_TRUE(CalculatedNuclei().nuclei.empty());
    EXPECT_NE(SavedText(), before);
    Press(dialog, TOpticsFitDlg::Restore);
    EXPECT_EQ(SavedText(), before);
    EXPECT_FALSE(dialog.Control(TOpticsFitDlg::Restore)->isEnabled());
}

TEST_F(ScanCommands, SamplesOfTheMinimiserRunWithTheCellsAndCancelTakesThemBack)
{
    TOpticFitSettingsDlg dialog(host);
    Type(dialog, TOpticFitSettingsDlg::Example, "20");
    Type(dialog, TOpticFitSettingsDlg::Iterations, "-5");
    Press(dialog, TOpticFitSettingsDlg::RunSamples);
    // Running the samples stores the cells at once, because the minimiser reads the global
    // settings. The -5 has become 1, the least number of iterations.
    EXPECT_EQ(Settings().levmar.iterations, 1);
    for (const char* kind : {"00", "01", "10", "11"})
        EXPECT_NE(ReadWholeFile(ResultPath(std::string("LevMar 15 ") + kind + ".log")).value_or(""), "");
    // Rejecting must undo what the samples stored, not only what is in the cells, so the
    // iterations return to 1000.
    dialog.reject();
    EXPECT_EQ(Settings().levmar.iterations, 1000);
}
