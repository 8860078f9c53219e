#include "plotdata/drawing/ticks.h"
#include "plotdata/plot.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

using testing::ElementsAre;

static std::vector<std::string> Numbers(ValueRange range, Scale scale, Direction direction, bool whole = false)
{
    PlotAxis axis("", {});
    axis.SetHome(range, scale);
    std::vector<std::string> texts;
    for (const Tick& tick : MakeTicks(axis, direction, whole))
        if (!tick.text.empty()) texts.push_back(tick.text);
    return texts;
}

TEST(PlotAxes, LimitsGetTheirRoom)
{
    const struct { const char* what; ValueRange given; Scale scale; Headroom room; double low, high; } cases[] = {
        {"wide", {50, 100}, Scale::Linear, Headroom::Wide, 1.15, 115},
        {"slight", {50, 100}, Scale::Linear, Headroom::Slight, 50, 105},
        {"up to zero", {-10, 0}, Scale::Linear, Headroom::Wide, -10, 0.1},
        {"the top of a negative curve stays in view", {-10, -5}, Scale::Linear, Headroom::Slight, -10, -4.95},
        {"logarithmic from zero", {0, 1000}, Scale::Log, Headroom::None, 1, std::pow(10, 3.3)},
        {"equal", {4, 4}, Scale::Linear, Headroom::None, 4, 5},
        {"nothing was included", {}, Scale::Linear, Headroom::Wide, 0, 1},
        {"infinite", {0, HUGE_VAL}, Scale::Linear, Headroom::Wide, 0, 1},
        {"no number", {NAN, 3}, Scale::Linear, Headroom::None, 0, 1}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        TMyPlot pane;
        pane.SetupAxes({"", {0, 1}}, {"", c.given, c.scale}, c.room);
        EXPECT_NEAR(pane.axes.y.GetLow(), c.low, 1e-9);
        EXPECT_NEAR(pane.axes.y.GetHigh(), c.high, 1e-9);
    }
}

TEST(PlotAxes, UnzoomGivesTheViewThatWasSetUp)
{
    std::mt19937 random(3);
    for (int trial = 0; trial < 200; ++trial) {
        TMyPlot pane;
        pane.SetupAxes(
            {"x", trial % 2 ? ValueRange{10, -2} : ValueRange{1, 50}, trial % 4 == 2 ? Scale::Log : Scale::Linear},
            {"y", {0, 700}, trial % 3 ? Scale::Linear : Scale::Log}, Headroom::Wide);
        const PlotAxes home = pane.axes;
        std::string steps = "zzzrrrssll";
        std::ranges::shuffle(steps, random);
        for (char step : steps) {
            if (step == 'z') { ASSERT_TRUE(pane.axes.Zoom(0.2, 0.9, 0.7, 0.3)); }
            if (step == 'r') pane.axes.ReverseX();
            if (step == 's') pane.SwapAxes();
            if (step == 'l') pane.ToggleLogScale(), pane.ToggleLogScale();
        }
        pane.axes.ResetZoom();
        EXPECT_EQ(pane.axes.x.title, "x");
        for (double fraction : {0., 0.3, 1.}) {
            EXPECT_EQ(pane.axes.x.FromFraction(fraction), home.x.FromFraction(fraction)) << steps;
            EXPECT_EQ(pane.axes.y.FromFraction(fraction), home.y.FromFraction(fraction)) << steps;
        }
    }
}

TEST(Ticks, StandAtRoundNumbers)
{
    EXPECT_THAT(Numbers({0, 100}, Scale::Linear, Direction::Across),
                ElementsAre("0", "10", "20", "30", "40", "50", "60", "70", "80", "90"));
    EXPECT_THAT(Numbers({0, 100}, Scale::Linear, Direction::Up), ElementsAre("0", "20", "40", "60", "80"));
    EXPECT_THAT(Numbers({0, 50000}, Scale::Linear, Direction::Across),
                ElementsAre("0", "10000", "20000", "30000", "40000"));
    EXPECT_THAT(Numbers({0, 1e-14}, Scale::Linear, Direction::Up),
                ElementsAre("0", "2e-15", "4e-15", "6e-15", "8e-15"));
    EXPECT_THAT(Numbers({1, 100}, Scale::Log, Direction::Up), ElementsAre("1e+0", "2", "5", "1e+1", "2", "5", "1e+2"));
    EXPECT_THAT(Numbers({19.5, 23.5}, Scale::Linear, Direction::Up, true), ElementsAre("20", "21", "22", "23"));
    EXPECT_THAT(Numbers({-1.5, 0.5}, Scale::Linear, Direction::Across, true), ElementsAre("-1", "0"));
    EXPECT_GE(Numbers({20.2, 20.4}, Scale::Linear, Direction::Up, true).size(), 2u);

    PlotAxis axis("", {0, 100});
    axis.calibration.emplace().calibration.SetInverse(2, 4);
    axis.showChannels = true;
    EXPECT_EQ(MakeTicks(axis, Direction::Up)[1].text, "44");
}

TEST(Ticks, EveryZoomKeepsTwoNumbersThatDiffer)
{
    for (ValueRange range : {ValueRange{3.1, 4.9}, {-7e5, 2e9}, {1e-300, 1e300}, {1e-280, 3e-280}, {-1e308, 1e308}})
        for (Scale scale : {Scale::Linear, Scale::Log}) {
            PlotAxes axes;
            axes.Set(range, scale, range, scale);
            for (int zooms = 0; zooms < 80; ++zooms, axes.Zoom(0.3, 0.3, 0.8, 0.8))
                for (Direction direction : {Direction::Across, Direction::Up}) {
                    std::multiset<std::string> texts;
                    for (const Tick& tick : MakeTicks(direction == Direction::Up ? axes.y : axes.x, direction))
                        if (!tick.text.empty()) texts.insert(tick.text);
                    ASSERT_GE(texts.size(), 2u) << range.low << " after " << zooms;
                    for (const std::string& text : texts)
                        ASSERT_TRUE(texts.count(text) == 1 || text == "2" || text == "5") << text;
                }
        }
}
