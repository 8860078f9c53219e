// The Monte Carlo transmission as the user meets it, with the example "ca48_wedge".

#include "../../montecarlo/raytest.h"
#include "analysis/montecarlo/commands.h"
#include "analysis/montecarlo/fisinfdlg.h"
#include "analysis/montecarlo/gatedlg.h"
#include "analysis/montecarlo/mcoptiondlg.h"
#include "analysis/montecarlo/montecarlodlg.h"
#include "analysis/montecarlo/rayfiledlg.h"
#include "analysis/montecarlo/sourcefiledlg.h"
#include "beamline/blocks/block_compound.h"
#include "beamline/calcblock.h"
#include "beamline/setuprevision.h"
#include "drive.h"
#include "examplesetup.h"
#include "montecarlo/quantities.h"
#include "nucdata/proj.h"
#include "platform/files.h"
#include "plots/window/canvas.h"
#include "plots/window/graph.h"
#include "plots/window/runcontrol.h"
#include "savedtext.h"
#include "testexperiment.h"
#include "transport/area.h"
#include "transport/registry.h"
#include "windows/lists/showmctrans.h"

namespace {

using D = TCN_MC_Dlg;
// Control numbers of the quantity buttons. A RayQuantity is added to OnX for the horizontal axis
// or to OnY for the vertical one, since the controls of the second axis are those of the first
// shifted by Second. The block lists below follow the same rule.
constexpr int OnX = QuantityChooser::FirstQuantity, OnY = OnX + QuantityChooser::Second;
constexpr int XBlock = QuantityChooser::Block, YBlock = XBlock + QuantityChooser::Second;

// Opens the dialog through its command and reaches the run and the counts through the plot window.
// Host takes the owner, the scripted user and the commands, so it has to stay declared after them.
class MonteCarloDialog : public TestExperiment {
protected:
    MonteCarloDialog()
    {
        // Options, blocks and nuclei are global, so each test starts by loading the example and
        // dropping earlier results. The seed makes the rays repeatable. reactionChoice is static
        // and would otherwise carry the choice of the previous test into this one.
        OpenExample();
        ClearCalculatedNuclei();
        SeedRays(1);
        TCN2reactDlg::reactionChoice = -1;
        BindMonteCarloCommands(host);
    }

    // A dialog opened by the command becomes the newest direct child of the owner and so the last
    // in the list. The cast result is dereferenced unchecked: the command must be one that opens
    // this dialog.
    D& Open(int command = 41307)    // at the last dipole
    {
        commands.Run(command);
        return *dynamic_cast<D*>(owner.findChildren<QDialog*>(Qt::FindDirectChildrenOnly).back());
    }
    // The cast is unchecked, so the graph must have been started from this dialog. GridOf, in
    // contrast, throws if the first pane holds anything but a grid of counts.
    static TransmissionRun& RunOf(TGraph& graph) { return static_cast<TransmissionRun&>(*graph.GetRun().GetSource()); }
    static CountGrid& GridOf(TGraph& graph) { return std::get<CountGrid>(graph.GetPlot().panes[0].content); }
    static double Counts(TGraph& graph)
    {
        double sum = 0;
        GridOf(graph).ForEachBin([&](double, double, double content) { sum += content; });
        return sum;
    }
    // Lets the window run, then presses "STOP".
    static void RunOn(TGraph& graph, int64_t rays)
    {
        const auto& source = static_cast<const CountingSource&>(*graph.GetRun().GetSource());
        // The goal is counted from the rays already tried, so a second call on the same window
        // adds to the first. The run may pass the goal a little, because it advances in whole
        // turns of the event loop.
        const int64_t last = source.GetTried() + rays;
        while (graph.IsRunning() && source.GetTried() < last) QCoreApplication::processEvents();
        // The same button reads "Continue" once the run has stopped, so clicking it after a run
        // that ended by itself would start it again.
        if (graph.IsRunning()) graph.GetRun().GetButton().click();
    }
    // Saves a picture only if the environment variable names a folder. A picture that cannot be
    // written does not fail the test, as the result of save is dropped.
    static void Look(QWidget& window, const char* name)
    {
        if (const char* folder = std::getenv("KOVA_PICTURES"))
            window.grab().save(QString("%1/%2.png").arg(folder, name));
    }

    ScriptedUser user;
    Commands commands;
    QWidget owner;
    Host host{&owner, user, commands};
};

}    // namespace

TEST_F(MonteCarloDialog, RaysOfTheExampleAgreeWithItsDistributions)
{
    // The reference transmission of Z = 16, N = 26, which is 42S, is computed afresh for each
    // block that rays can be plotted at, and compared there with the rays.
    for (BLOCK* block : ListRayBlocks()) CompareWithEngine(Ca48Line::Transmit(16, 26), *block, 0.05, 0.1);
}

// The dialog is open while the mechanism is changed: an ion source has one reaction, all others have several.
TEST_F(MonteCarloDialog, ItsReactionsFollowTheMechanism)
{
    Options().mechanism = Mechanism::Isol;
    SettingFragment().SetBare(Projectile());
    D& dialog = Open();
    EXPECT_EQ(D::reactionChoice, Mechanism::Isol);
    Options().mechanism = Mechanism::FusionResidue;
    // Raising the revision is what tells open windows that the set-up is no longer the one they
    // have read. The dialog is not notified at once: typing in a cell gives it the occasion to
    // look.
    ++SetupRevision();
    Type(dialog, D::ProtonNumber, "22");
    EXPECT_EQ(D::reactionChoice, Mechanism::FusionResidue);

    Options().mechanism = Mechanism::Fragmentation;
    ++SetupRevision();
    // Here nothing is typed. Returning to the window has to be enough, and sendEvent delivers the
    // event before it returns, so the choice can be checked on the next line.
    QEvent activation(QEvent::WindowActivate);
    QCoreApplication::sendEvent(&dialog, &activation);
    EXPECT_EQ(D::reactionChoice, Mechanism::Fragmentation);
    EXPECT_EQ(dialog.Text(D::Reaction), "Projectile Fragmentation");
}

TEST_F(MonteCarloDialog, RunsStopsAndGoesOnWithoutLosingACount)
{
    // The analytic rate and the saved text are taken before the dialog opens. The rate from the
    // rays must come within 5% of the first, and the run must leave the second unchanged.
    const double rate_pps = FreshRate();
    const std::string before = SavedText();
    D& dialog = Open();
    // While the dialog is open another command of the group is blocked. The last check of this
    // test shows that Cancel releases it.
    EXPECT_FALSE(commands.IsAllowed(41302));
    Look(dialog, "dialog");
    EXPECT_LT(dialog.sizeHint().width(), 1272);    // it fits a small screen
    Press(dialog, D::RunPlot);
    TGraph& graph = *dialog.GetPreviousPlot();
    QPushButton& button = graph.GetRun().GetButton();
    EXPECT_EQ(button.text(), "STOP");
    RunOn(graph, 100000);
    EXPECT_EQ(button.text(), "Continue");
    EXPECT_NEAR(RunOf(graph).GetRate() / rate_pps, 1, 0.05);
    EXPECT_EQ(SavedText(), before);

    const double counted = Counts(graph);
    const int64_t tried = RunOf(graph).GetTried();
    // Up to 1% of the accepted rays may be missing from the grid, which leaves room for rays that
    // fall outside the axes of the plot.
    EXPECT_GT(counted, 0.99 * RunOf(graph).GetAccepted());
    graph.showNormal();
    graph.resize(1200, 800);
    Look(graph, "points");
    QPdfWriter paper(QString::fromStdString(folder + "/plot.pdf"));
    graph.Canvas().Print(paper);
    // Enlarging the window and printing it draw the same grid again. Neither may clear or refill
    // it, so the counts must be equal to the last one.
    EXPECT_EQ(Counts(graph), counted);
    // "Continue" resumes the old run. The loop waits for at least one new ray before Escape stops
    // it, so the larger count below proves that the earlier counts were kept.
    button.click();
    while (RunOf(graph).GetTried() == tried) QCoreApplication::processEvents();
    SendKey(&graph, Qt::Key_Escape);
    EXPECT_FALSE(graph.IsRunning());
    EXPECT_GT(Counts(graph), counted);
    // Every ray tried is booked as arriving at the target, so the loss counter of the first block
    // and the counter of the run must stay in step, also across a stop.
    EXPECT_EQ(Blocks().Target().losses.GetArrived(0), RunOf(graph).GetTried());
    graph.Tools().Run(TGraph::MonteCarloStatistics);
    Look(*graph.findChildren<QWidget*>(Qt::FindDirectChildrenOnly).back(), "statistics");

    // The stored counts cannot serve for exchanged axes, so grid, run and loss counters all go
    // back to zero together. If one of them were left, rates after the next start would mix two
    // runs.
    graph.Tools().Run(TGraph::SwapAxes);
    EXPECT_EQ(Counts(graph), 0);
    EXPECT_EQ(RunOf(graph).GetTried(), 0);
    EXPECT_EQ(Blocks().Target().losses.GetArrived(0), 0);
    button.click();
    RunOn(graph, 1000);

    const double last = Counts(graph);
    ++SetupRevision();
    // The run refers to the blocks of the line. After one is deleted it must refuse to continue
    // and say why, instead of tracing rays through a set-up that no longer exists.
    DeleteBlock(Blocks().Last());
    button.click();
    EXPECT_FALSE(graph.IsRunning());
    EXPECT_THAT(user.heard.back(), testing::StartsWith("The set-up has changed"));
    // Unzoom would normally begin a new count. With the changed set-up nothing could fill the grid
    // again, so the old picture has to stay.
    graph.Tools().Run(TGraph::Unzoom);
    EXPECT_EQ(Counts(graph), last);

    // The choice of listed isotopes is discarded by Cancel, so the option keeps its 0. The next
    // test closes the dialog in another way and finds its choice stored.
    Press(dialog, D::Listed);
    Press(dialog, D::Cancel);
    EXPECT_EQ(Options().dIso_mode, 0);
    EXPECT_TRUE(commands.IsAllowed(41302));
}

TEST_F(MonteCarloDialog, AddsAListOfIsotopesToThePreviousPlot)
{
    D& dialog = Open(41304);
    Press(dialog, OnY + RayQuantity::Energy);
    Press(dialog, D::Listed);
    EXPECT_FALSE(dialog.Control(D::MassNumber)->isEnabled());
    // The step has to be registered before the button is pressed, because the press returns only
    // after the dialog has closed.
    NextDialog<TMC_ListFileDlg>([&](TMC_ListFileDlg& list) {
        // The first name is read, the second does not exist. The failed opening reports an error
        // but must leave the first list in place, as the six nuclei shown below confirm.
        user.names = {SourceFolder() + "examples/ca48_wedge.listiso", folder + "/none.listiso"};
        for (int i = 0; i < 2; ++i) Press(list, TMC_ListFileDlg::OpenFile);
        EXPECT_THAT(user.heard.back(), testing::EndsWith("File open error!"));
        Look(list, "list");
        Press(list, Dialog::Ok);
    });
    Press(dialog, D::ListFile);
    // Clearing the list and then cancelling must not reach the main dialog, which still shows six
    // nuclei.
    NextDialog<TMC_ListFileDlg>(
        [&](TMC_ListFileDlg& list) { Press(list, TMC_ListFileDlg::Clear), Press(list, Dialog::Cancel); });
    Press(dialog, D::ListFile);
    EXPECT_EQ(dialog.Text(D::ListFile), "ca48_wedge: 6");
    Press(dialog, D::RunPlot);
    TGraph& graph = *dialog.GetPreviousPlot();
    RunOn(graph, 100000);
    graph.showNormal(), graph.resize(1200, 800);
    Look(graph, "group");
    const double counted = Counts(graph);

    Press(dialog, D::FromRays);
    NextDialog<TMC_OutsideFileDlg>([&](TMC_OutsideFileDlg& rays) {
        user.names = {SourceFolder() + "examples/ca48_wedge.inrays"};
        Press(rays, TMC_OutsideFileDlg::OpenFile);
        EXPECT_EQ(rays.Text(TMC_OutsideFileDlg::Comments), "3");
        Look(rays, "inrays");
        Press(rays, Dialog::Ok);
    });
    Press(dialog, D::RaysFile);
    Options().outside_cikl = Options().outside_sigma = 0;
    Press(dialog, D::AddToPrevious);
    Press(dialog, D::RunPlot);
    // The later checks use the old graph, so the test stops here if the run went to a new window.
    ASSERT_EQ(dialog.GetPreviousPlot(), &graph);
    RunOn(graph, 100);
    // The rays of the file go into the existing grid: exactly four counts more than the group left
    // there.
    EXPECT_EQ(Counts(graph), counted + 4);

    // The dialog remembers the window it last plotted in. Once that window is deleted it must
    // forget it, and with nothing to add to, the button is switched off.
    delete &graph;
    EXPECT_FALSE(dialog.Control(D::AddToPrevious)->isEnabled());
    // Closing keeps what was chosen, unlike Cancel. The mode is 3 because FromRays was pressed
    // after Listed.
    dialog.close();
    EXPECT_EQ(Options().dIso_mode, 3);
}

TEST_F(MonteCarloDialog, WhatIsAddedToThePlotOfOneNucleusBringsAllNames)
{
    D& dialog = Open(41304);
    Press(dialog, OnY + RayQuantity::Energy);
    Press(dialog, D::RunPlot);
    TGraph& graph = *dialog.GetPreviousPlot();
    RunOn(graph, 1000);
    // A reference into the plot of the window. It stays good because the second run adds to the
    // same graph, so the checks below see the labels appear in this very grid.
    const CountGrid& grid = GridOf(graph);
    EXPECT_FALSE(grid.identification || std::ranges::count(graph.GetButtons(), int(TGraph::Identification)));

    // The list is set by its path, without the file dialog. One nucleus needs no names, but as
    // soon as others join it, all need them, including the one plotted first.
    Paths().monteCarloIsotopeListFile = SourceFolder() + "examples/ca48_wedge.listiso";
    Press(dialog, D::Listed);
    Press(dialog, D::AddToPrevious);
    Press(dialog, D::RunPlot);
    ASSERT_EQ(dialog.GetPreviousPlot(), &graph);
    RunOn(graph, 100000);
    EXPECT_TRUE(grid.identification && std::ranges::count(graph.GetButtons(), int(TGraph::Identification)));
    EXPECT_GT(grid.labels.size(), 2u);
    EXPECT_NE(grid.labels[0].text.find("S"), std::string::npos) << "the first nucleus";
}

TEST_F(MonteCarloDialog, PlotsEnvelopesAndDeposition)
{
    // The new block stands at the end of the line and gives the deposition plot its block 6. The
    // result columns are rebuilt before the dialog opens, as the line now has one block more.
    auto& detector = *static_cast<BLOCK_M*>(CreateBlock(BlockKind::Material));
    detector.material = Compound(14, 8, ThicknessUnit::Mm);
    ResultColumns().Rebuild();
    D& dialog = Open(41302);
    const struct { int quantity, block; PlotKind kind; const char* name; } cases[] = {
        {RayQuantity::Envelope, 5, PlotKind::MonteCarloEnvelope, "envelope"},
        {RayQuantity::Deposition, 6, PlotKind::MonteCarloDeposition, "deposition"}};
    Press(dialog, OnY + RayQuantity::X);
    for (const auto& c : cases) {
        Press(dialog, OnX + c.quantity);
        Pick(dialog, XBlock, c.block);
        // Both axes have to refer to the same block in these plots. Picking block 5 for X
        // therefore moves Y to 5 as well and locks its list.
        EXPECT_EQ(dialog.Chosen(YBlock), c.block);
        EXPECT_FALSE(dialog.Control(YBlock)->isEnabled());
        EXPECT_FALSE(dialog.Control(D::RunToFile)->isVisible());
        Press(dialog, D::RunPlot);
        TGraph& graph = *dialog.GetPreviousPlot();
        RunOn(graph, 5000);
        EXPECT_EQ(graph.GetPlot().kind, c.kind);
        EXPECT_GT(Counts(graph), 0);
        graph.showNormal(), graph.resize(1200, 800);
        Look(graph, c.name);
    }
}

TEST_F(MonteCarloDialog, EditsGatesAndOptions)
{
    D& dialog = Open();
    // Controls of the gates repeat at a distance of PerGate, so this sum addresses the second
    // gate, and the same offset is used for its other cells below.
    Press(dialog, D::GateSwitch + D::PerGate);
    NextDialog<TGateDlg>([&](TGateDlg& gate) {
        EXPECT_FALSE(gate.Control(OnX)->isEnabled());
        Press(gate, TGateDlg::Not);
        // A time of flight needs two different blocks. With identical ones Ok is refused and the
        // dialog stays open, so the step can go on and choose a velocity instead.
        Press(gate, OnX + RayQuantity::TimeOfFlight);
        Press(gate, Dialog::Ok);
        EXPECT_EQ(user.heard.back(), "START and STOP\nare identical blocks! | Check settings!");
        Press(gate, OnX + QuantityChooser::VelocityButton);
        Pick(gate, QuantityChooser::Velocity, 3);
        Pick(gate, XBlock, 2);
        // The limits are typed in the wrong order, 5 before -3. They are put in order when stored,
        // which shows as [-3, 5] in the main dialog.
        Type(gate, TGateDlg::First, "5");
        Type(gate, TGateDlg::Second, "-3");
        Look(gate, "gate");
        Press(gate, Dialog::Ok);
    });
    Press(dialog, D::GateSettings + D::PerGate);
    EXPECT_EQ(dialog.Text(D::GateWindow + D::PerGate), "\"NOT\"      [-3, 5]");
    EXPECT_EQ(dialog.Text(D::GateQuantity + D::PerGate),
              "< Velocity_Y [cm/ns] >  after  " + ListRayBlocks()[2]->GetName());

    Pick(dialog, D::Reaction, Mechanism::TwoBody);
    NextDialog<TMCoptionDlg>([&](TMCoptionDlg& options) {
        EXPECT_FALSE(options.Control(TMCoptionDlg::FirstOrder + 2)->isEnabled());
        Press(options, TMCoptionDlg::AnglesAtMiddle);
        Press(options, TMCoptionDlg::Defect);
        Type(options, TMCoptionDlg::XSigma, "0.7");
        Look(options, "options");
        Press(options, Dialog::Ok);
    });
    Press(dialog, D::MCOptions);
    // The two buttons pressed are stored as 1 and 0, while the option for the X sigma reads 0.5
    // although 0.7 was typed.
    EXPECT_EQ(std::tuple(Options().reaction_mom, Options().defect, Options().AZQ_Xsigma), std::tuple(1, 0, 0.5));

    Press(dialog, D::ShowPrefragments);
    auto& reaction = *dynamic_cast<TMCFisInfDlg*>(dialog.findChildren<QDialog*>().back());
    // Mass and charge are both balanced: 48 + 9 - 42 = 15 and 20 + 4 - 16 = 8, which is oxygen.
    EXPECT_EQ(reaction.Text(TMCFisInfDlg::Partner), "15O");    // 48Ca + 9Be - 42S
    EXPECT_EQ(reaction.Text(TMCFisInfDlg::NucleusEnergy), "140.0");
    Look(reaction, "prefragments");
    Look(dialog, "dialog2");
}

TEST_F(MonteCarloDialog, WritesARayFileAndStops)
{
    using F = TCN_MC_file_Dlg;
    D& dialog = Open();
    Press(dialog, D::RunPlot);
    Press(dialog, D::AddToPrevious);    // a file has a run and a window of its own all the same
    NextDialog<F>([&](F& file) {
        Press(file, F::Centimetres);
        EXPECT_EQ(file.Text(F::Field), "X [cm]");
        // One more than the limit of 15 fields. The refused dialog stays open, and the user mode
        // chosen next replaces the layout, so the final Ok goes through.
        Type(file, F::FieldCount, "16");
        Press(file, Dialog::Ok);
        EXPECT_EQ(user.heard.back(), "Range is 1 .. 15 | Check \"Number of fields\" cell!");
        Press(file, F::UserMode + 2);
        EXPECT_EQ(file.Text(F::Field + 3), "X [mm]");
        EXPECT_EQ(file.Chosen(F::AfterBlock), 0);
        // The block after which rays are written follows the location: it stood at 0 and moves to
        // 4 without being picked itself.
        Pick(file, F::Location, 4);
        EXPECT_EQ(file.Chosen(F::AfterBlock), 4);
        Type(file, F::RayCount, "250");
        user.names = {Paths().filesDir + "/own.ray"};
        Press(file, F::File);
        Look(file, "rayfile");
        Press(file, Dialog::Ok);
    });
    Press(dialog, D::RunToFile);
    // The million is only an upper bound. The run ends by itself when 250 rays are accepted, and
    // the option and the file must both agree with that number.
    RunOn(*dialog.GetPreviousPlot(), 1000000);
    EXPECT_EQ(RunOf(*dialog.GetPreviousPlot()).GetAccepted(), 250);
    // The file lies in the program's own folder, so only its name is stored and not the full path.
    EXPECT_EQ(Paths().monteCarloRayFile, "own.ray");
    EXPECT_EQ(CountInputRays(Paths().filesDir + "/own.ray"), 250);
}

// The rates of the chart, and the method by which they were made, are those of before.
TEST_F(MonteCarloDialog, BorrowsWhatProductsOfASecondTargetNeed)
{
    // Block 3 becomes a second place of production. Nuclei made there depend on the yields of what
    // reaches it, so a run needs calculated rates first.
    static_cast<BLOCK_Compound_CS*>(ListRayBlocks()[3])->SetProductionTarget(true);
    const auto calculate = [] {
        RunMonitorThatNeverStops monitor;
        CalcArea(Celement(17, 27), Celement(16, 25), monitor);
    };
    calculate();
    D& dialog = Open(41303);
    Type(dialog, D::MassNumber, "41");
    Pick(dialog, D::Reaction, 8);
    user.answers = {Answer::Yes};
    // The first attempt fails on the choice of blocks, after one question has been answered. Block
    // 5 on both axes makes it valid, and the same button then gets as far as asking for a
    // calculation.
    Press(dialog, D::RunPlot);
    EXPECT_THAT(user.heard.back(), testing::EndsWith("Wrong settings!"));
    Pick(dialog, XBlock, 5);
    Press(dialog, D::YAsX);
    const std::string before = SavedText();
    user.answers = {Answer::Yes, Answer::Yes};
    Press(dialog, D::RunPlot);
    EXPECT_EQ(user.heard.back(), "Check settings! | No yield for setting fragment!");    // nobody calculates
    EXPECT_EQ(dialog.GetPreviousPlot(), nullptr);

    // With a handler for the command, the same two answers now lead to a run. The saved text must
    // still equal the earlier one: whatever was changed for the calculation has been put back.
    commands.On(CalculateAreaAgain, calculate);
    user.answers = {Answer::Yes, Answer::Yes};
    Press(dialog, D::RunPlot);
    ASSERT_NE(dialog.GetPreviousPlot(), nullptr);
    RunOn(*dialog.GetPreviousPlot(), 20000);
    EXPECT_GT(RunOf(*dialog.GetPreviousPlot()).GetAccepted(), 100);
    EXPECT_EQ(SavedText(), before);
}
