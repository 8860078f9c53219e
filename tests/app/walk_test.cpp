#include "app/walk.h"

#include "app/layoutfaults.h"
#include "beamline/block.h"
#include "experiment/savable.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "plotdata/plot.h"
#include "savedtext.h"
#include "transport/area.h"
#include "transport/registry.h"
#include "ui/dialog.h"
#include "ui/manual.h"

#include <gtest/gtest.h>

#include <QtWidgets>

namespace {

constexpr int MenuCount = 10, BlockDialogs = MenuCount;

// Results come and go as plots need them; the set-up is what stands before them.
std::string SetupText()
{
    std::string text = SavedText();
    text.erase(text.find("[calculations]"));
    const size_t corners = text.find("Highest ");    // of the area that was calculated last
    return text.erase(corners, text.find("[", corners) - corners);
}

// What changes the set-up without asking: reversing, tuning and making matrices anew.
bool ChangesAtOnce(int command) { return std::set{30482, 30483, 28847, 19901, 19902, 19903, 19904}.contains(command); }

// Whose OK is meant to change it.
bool ChangesOnOk(int command) { return std::set{19905, 29708}.contains(command); }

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

void CheckAxes(const Plot& plot)
{
    for (const TMyPlot& pane : plot.panes) {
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
    const QSize wanted = window.sizeHint(), room(1920 - 8, 1080 - 80);    // less the window's frame and a task bar
    EXPECT_TRUE(!dynamic_cast<Dialog*>(&window) || wanted.boundedTo(room) == wanted)
        << window.windowTitle().toStdString() << " has to scroll on a usual screen";
}

struct WholeProgram : testing::TestWithParam<std::tuple<std::string, int>> {};

std::string NameOf(const testing::TestParamInfo<WholeProgram::ParamType>& info)
{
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

    const std::vector<ProgramWalk::Step> steps = menu == BlockDialogs ? walk.ListBlocks() : walk.ListMenu(menu);
    ASSERT_FALSE(steps.empty());
    const std::string setup = SetupText();
    for (const ProgramWalk::Step& step : steps) {
        SCOPED_TRACE(std::to_string(step.command) + " " + step.name);
        if (getenv("KOVA_TRACE_WALK")) qInfo() << QTime::currentTime().toString() << step.command << step.name.c_str();
        if (step.command) {
            EXPECT_TRUE(walk.commands.IsAllowed(step.command) || MayBeGrey(step.command)) << "grey";
            EXPECT_NE(FindManualPlace("help/" + std::to_string(step.command) + ".html"), "") << "without help";
        }
        for (Manner manner : {Manner::Cancel, Manner::Confirm, Manner::Explore}) {
            plotted = false;
            const bool hadResults = !CalculatedNuclei().nuclei.empty();
            walk.Take(step, manner);
            const bool onlyLooked = manner == Manner::Cancel || (manner == Manner::Confirm && plotted && !ChangesOnOk(step.command));
            if (onlyLooked && !ChangesAtOnce(step.command)) {
                EXPECT_EQ(SetupText(), setup) << (manner == Manner::Cancel ? "after Cancel" : "after a plot");
            }
            if (SetupText() != setup || hadResults == CalculatedNuclei().nuclei.empty()) walk.Reopen();
        }
        for (const std::string& address : std::exchange(walk.user.pages, {}))
            EXPECT_FALSE(address.starts_with("manual:index.md?")) << "no page for " << address;
    }
}

INSTANTIATE_TEST_SUITE_P(Walk, WholeProgram,
                         testing::Combine(testing::ValuesIn(ListExamples()), testing::Range(0, BlockDialogs + 1)), NameOf);

TEST(Examples, OpenTunedAndGiveARate)
{
    for (const std::string& example : ListExamples()) {
        SCOPED_TRACE(example);
        ProgramWalk walk(example);
        EXPECT_EQ(walk.user.heard, std::vector<std::string>());
        EXPECT_GT(Paths().commentText.size(), 40u);
        const auto rate = [&] {
            walk.commands.Run(ClearRates);
            CurrentNucleus().Assign(SettingFragment());
            CalcNucleusAllMechanisms(*walk.user.Watch(""));
            return CalculatedNuclei().rateSum;
        };
        const double asOpened = rate();
        EXPECT_GT(asOpened, 0);
        walk.commands.Run(19901);
        EXPECT_NEAR(rate(), asOpened, 0.05 * asOpened);
        for (BLOCK* block = Blocks().First(); block; block = block->GetNext()) EXPECT_EQ(FindUnsavable(*block), "");
    }
}
