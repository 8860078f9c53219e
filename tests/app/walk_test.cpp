/*
 * Walks through the menus and block dialogs of the program with the examples and checks after each
 * step whether the set-up has survived. ListWalks pairs examples with menus; for each pair the
 * first test takes every step in up to three manners and compares set-up text, rates and files
 * before and after. Small tables of command numbers hold the exceptions. A step that changed
 * something is followed by Reopen, so that the next starts from the same state. The second test
 * opens each example and compares its rate before and after tuning.
 */
#include "app/walk.h"

#include "app/layoutfaults.h"
#include "beamline/block.h"
#include "experiment/experimentstate.h"
#include "experiment/savable.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "plotdata/plot.h"
#include "programfiles.h"
#include "savedtext.h"
#include "scripteduser.h"
#include "transport/area.h"
#include "transport/registry.h"
#include "ui/dialog.h"
#include "ui/manual.h"

#include <gtest/gtest.h>

#include <QtWidgets>

namespace {

// BlockDialogs is one past the last menu of the bar and stands for the steps from ListBlocks.
enum { Models = 3, Plots1D = 6, Plots2D = 7, BlockDialogs = 10 };    // the menus by place, and what follows them

// Results come and go as plots need them; the set-up is what stands before them.
std::string SetupText()
{
    // Both markers have to be in the text, since erase throws at npos. Results are cut to the end,
    // the corners only up to the next section.
    std::string text = SavedText();
    text.erase(text.find("[calculations]"));
    const size_t corners = text.find("Highest ");    // of the area that was calculated last
    return text.erase(corners, text.find("[", corners) - corners);
}

std::map<std::string, double> ListRates()
{
    std::map<std::string, double> rates;
    for (const Ccalc& nucleus : CalculatedNuclei().nuclei)
        rates[nucleus.GetName(4) + " by " + std::to_string(nucleus.GetMechanism())] = nucleus.Get(ColRate);
    return rates;
}

// Plots may add others.
void ExpectStillThere(const std::map<std::string, double>& rates)
{
    const std::map<std::string, double> now = ListRates();
    for (const auto& [nucleus, rate_pps] : rates) {
        const auto found = now.find(nucleus);
        // Compared exactly, as a rate that was left alone has not moved by a digit. A lost nucleus
        // shows up as NoValue.
        EXPECT_EQ(found == now.end() ? NoValue : found->second, rate_pps) << nucleus;
    }
}

// What changes the set-up without asking: reversing, tuning and making matrices anew; and its design, which has no Cancel.
bool ChangesAtOnce(int command) { return std::set{30482, 30483, 28847, 19901, 19902, 19903, 19904, 19706}.contains(command); }

bool ClearsRates(int command) { return command == 18875 || command == 28877; }

// Whose OK is meant to change it.
bool ChangesOnOk(int command) { return std::set{18883, 18884, 19905, 29705, 29708}.contains(command); }

// Answers for the state at the time of the call, so it has to be asked before the step runs and
// may change options or blocks.
bool MayBeGrey(int command)
{
    // Drawings of real spectrometers do not come with the program.
    if (std::set{14235, 16449, 16499, 16231, 16233, 16234, 16232}.contains(command)) return true;
    if (command == 18886 || command == 18887) return CalculatedNuclei().isomers.GetIsomers().empty();
    if (command == 18858) return Options().CrossSection_FitFile != 1;
    if (command == 19976) return Options().mechanism != Mechanism::Fragmentation && !Mechanism::IsAbrasionFission(Options().mechanism);
    if (command == 18874) return !FindChargeChangingBlock(0);
    if (command == 18883 || command == 18884) return !FindFirstTuned();
    if (command == 21482) return !FindBlockOfKind(BlockKind::GasFS, 1);
    return command == 18901 && Options().mechanism >= Mechanism::TwoBody;
}

bool HasNoSlits(const std::string& step) { return std::set<std::string>{"Stripper slits", "Wedge slits", "Rotate slits"}.contains(step); }

// What may be all that comes of a command.
bool MayBeAllItSays(const std::string& message)
{
    // Outside programs do not come with this one, and addresses are the user's to set.
    return message.ends_with("| Program is absent!") || message.starts_with("No address is set for this page.")
           || message.ends_with("| Overwrite KOVA++ package files?");
}

// Names, sizes and times.
size_t HashFiles(const std::string& folder)
{
    // A sum does not depend on the order in which the files turn up, and an overflow of size_t
    // merely wraps. A file rewritten with the same size still counts by its time.
    size_t sum = 0;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder))
        if (file.is_regular_file())
            sum += std::hash<std::string>()(file.path().string() + std::to_string(file.file_size()) + " "
                                            + std::to_string(file.last_write_time().time_since_epoch().count()));
    return sum;
}

void CheckAxes(const Plot& plot)
{
    for (const TMyPlot& pane : plot.panes) {
        // The difference is not finite if either end is infinite or not a number, so one test
        // covers both. An empty axis, with equal ends, fails as well.
        for (const PlotAxis* axis : {&pane.axes.x, &pane.axes.y})
            EXPECT_TRUE(std::isfinite(axis->GetHigh() - axis->GetLow()) && axis->GetLow() < axis->GetHigh())
                << plot.title << ": " << axis->title;
        if (const auto* set = std::get_if<CurveSet>(&pane.content)) {
            for (const Curve& curve : set->curves)
                EXPECT_TRUE(std::ranges::all_of(curve.y, [&](double y) { return std::isfinite(y * curve.weight); }))
                    << plot.title << ": " << curve.legend;
        }
    }
}

void CheckLayout(QWidget& window)
{
    EXPECT_EQ(FindLayoutFaults(window), std::vector<std::string>());
    // boundedTo takes the smaller of each side, so equality means that the window fits into 1912 x
    // 1000: a dialog of 900 x 1100 becomes 900 x 1000 and fails. Windows other than dialogs are
    // let off this one.
    const QSize wanted = window.sizeHint(), room(1920 - 8, 1080 - 80);    // less the window's frame and a task bar
    EXPECT_TRUE(!dynamic_cast<Dialog*>(&window) || wanted.boundedTo(room) == wanted)
        << window.windowTitle().toStdString() << " has to scroll on a usual screen";
}

// Fragmentation, fission and a two-body reaction: there Cancel has to give back what any button has done.
bool IsRegretted(const std::string& example)
{
    return std::set<std::string>{"ca48_wedge", "u238_fission", "li7_two_body"}.contains(ExtractFileName(example));
}

// All menus for one example of each way to make and select ions. The others bring models, plots and blocks of their own.
std::vector<std::tuple<std::string, int>> ListWalks()
{
    std::vector<std::tuple<std::string, int>> walks;
    for (const std::string& example : ListExamples()) {
        const bool whole = IsRegretted(example) || std::set<std::string>{"ar40_gasfilled", "ca48_identification"}.contains(
                                                       ExtractFileName(example));
        // Whole examples get places 0 to 10, eleven walks; the others get four.
        for (int menu = 0; menu <= BlockDialogs; ++menu)
            if (whole || std::set<int>{Models, Plots1D, Plots2D, BlockDialogs}.contains(menu)) walks.emplace_back(example, menu);
    }
    return walks;
}

struct WholeProgram : testing::TestWithParam<std::tuple<std::string, int>> {};

std::string NameOf(const testing::TestParamInfo<WholeProgram::ParamType>& info)
{
    // In the order of the menu bar, with the blocks last, as the index is the place of the menu.
    // googletest takes only letters, digits and underscores in such names, so the names of
    // examples must keep to them too.
    static const char* const menus[] = {"File", "Options", "Settings", "Models", "Calculations", "Utilities", "Plots1D",
                                        "Plots2D", "Databases", "Help", "Blocks"};
    return ExtractFileName(std::get<0>(info.param)) + "_" + menus[std::get<1>(info.param)];
}

}  // namespace

TEST_P(WholeProgram, WorksAndLeavesTheSetupAlone)
{
    using Manner = ProgramWalk::Manner;
    const auto& [example, menu] = GetParam();
    ProgramWalk walk(example);
    walk.thorough = ExtractFileName(example) == "ca48_wedge";
    bool plotted = false;
    walk.onPlot = [&](const Plot& plot) {
        plotted = true;
        CheckAxes(plot);
    };
    walk.onWindow = [](QWidget& window) {
        window.grab();    // it must paint as well
        CheckLayout(window);
    };
    walk.onPressed = CheckLayout;

    walk.Run([&] {
        walk.Reopen();
        const std::vector<ProgramWalk::Step> steps = menu == BlockDialogs ? walk.ListBlocks() : walk.ListMenu(menu);
        // In a lambda ASSERT leaves only the lambda, so Run still closes the program.
        ASSERT_FALSE(steps.empty());
        // Read after the steps are listed, because ListBlocks may add blocks. It serves all steps,
        // which is why Reopen follows a change.
        const std::string setup = SetupText();
        for (const ProgramWalk::Step& step : steps) {
            SCOPED_TRACE(std::to_string(step.command) + " " + step.name);
            if (getenv("KOVA_TRACE_WALK")) qInfo() << QTime::currentTime().toString() << step.command << step.name.c_str();
            const bool allowed = !step.command || walk.GetCommands().IsAllowed(step.command);
            if (step.command) {
                EXPECT_TRUE(allowed || MayBeGrey(step.command)) << "grey";
                EXPECT_NE(FindManualPlace("help/" + std::to_string(step.command) + ".html"), "") << "without help";
            }
            bool worked = false;
            std::set<std::string> heard;
            for (Manner manner : {IsRegretted(example) ? Manner::Regret : Manner::Cancel, Manner::Confirm, Manner::Explore}) {
                plotted = false;
                const std::map<std::string, double> rates = ListRates();
                const bool hadResults = !CalculatedNuclei().nuclei.empty();
                const size_t files = HashFiles(walk.GetFolder());
                Experiment().isModified = false;
                walk.Take(step, manner);
                const std::string now = SetupText();
                const bool cancelled = manner == Manner::Cancel || manner == Manner::Regret;
                // Confirm counts as looking only if a plot came up; for the commands of
                // ChangesOnOk it may change the set-up.
                const bool onlyLooked = cancelled || (manner == Manner::Confirm && plotted && !ChangesOnOk(step.command));
                if (onlyLooked && !ChangesAtOnce(step.command)) {
                    EXPECT_EQ(now, setup) << (cancelled ? "after Cancel" : "after a plot");
                    if (!ClearsRates(step.command)) ExpectStillThere(rates);
                    // The mark is accepted after Cancel if the rates have changed, since results
                    // are saved with the document.
                    EXPECT_TRUE(!cancelled || !Experiment().isModified || ListRates() != rates) << "marked as changed";
                }
                // The second half is true if results came or went: with some before and none now
                // it compares true with true, with none before and some now false with false.
                const bool changed = now != setup || hadResults == CalculatedNuclei().nuclei.empty();
                worked |= changed || Experiment().isModified || walk.windows || walk.stopped || files != HashFiles(walk.GetFolder());
                heard.insert(walk.heard.begin(), walk.heard.end());
                if (changed) walk.Reopen();
                // A plot that comes without a question is the same each time.
                if (!walk.thorough && plotted && walk.windows == 1 && walk.heard.empty()) break;
            }
            // Many plots are for the fragments of a projectile only, and say so elsewhere.
            const bool knowsAll = step.command == CalculateAreaAgain;    // nothing has changed since
            // Silence is a failure only in the thorough walk: there a step has to leave some
            // trace, or at least a message from the short list.
            if (walk.thorough && allowed && !worked && !HasNoSlits(step.name) && !knowsAll) {
                EXPECT_FALSE(heard.empty()) << "does nothing";
                for (const std::string& message : heard) EXPECT_TRUE(MayBeAllItSays(message)) << "only says: " << message;
            }
        }
    });
}

// ListWalks runs when googletest registers the tests, before any of them, so it may use only what
// needs no started program.
INSTANTIATE_TEST_SUITE_P(Walk, WholeProgram, testing::ValuesIn(ListWalks()), NameOf);

TEST(Examples, OpenTunedAndGiveARate)
{
    for (const std::string& example : ListExamples()) {
        SCOPED_TRACE(example);
        ProgramWalk walk(example);
        walk.Run([&] {
            // Take has not run yet, so heard still holds whatever came up during the start.
            EXPECT_EQ(walk.heard, std::vector<std::string>());
            EXPECT_GT(Paths().commentText.size(), 40u);
            RunMonitorThatNeverStops patient;
            // Clears the rates first, so each call measures from nothing and the two values can be
            // compared.
            const auto rate = [&] {
                walk.GetCommands().Run(ClearRates);
                CurrentNucleus().Assign(SettingFragment());
                CalcNucleusAllMechanisms(patient);
                return CalculatedNuclei().rateSum;
            };
            double asOpened = 0, tuned = 0;
            // A minute for each round, so that Esc does not readily cut a calculation short and
            // with it the rate.
            walk.patience_ms = 60000;
            walk.Take({0, "rates", [&] {    // fusion asks how far down its model shall run
                asOpened = rate();
                walk.GetCommands().Run(19901);
                tuned = rate();
            }}, ProgramWalk::Manner::Confirm);
            EXPECT_GT(asOpened, 0);
            // Tuning again may move the rate by 5 % at most: 200 as opened allows 190 to 210.
            EXPECT_NEAR(tuned, asOpened, 0.05 * asOpened);
            for (BLOCK* block = Blocks().First(); block; block = block->GetNext()) EXPECT_EQ(FindUnsavable(*block), "");
        });
    }
}
