#include "../raytest.h"

#include "beamline/setuprevision.h"
#include "nucdata/collision/csfile.h"
#include "platform/files.h"
#include "plotdata/measure/projection.h"

#include <numeric>

namespace Q = RayQuantity;

namespace {

class Runs : public RayTest {
protected:
    void Run(const TransPlot_component& x, const TransPlot_component& y, int rays, IsotopeSource source = {})
    {
        const MonteCarloRequest request{x, y, source, sulphur};
        run = MakeTransmissionRun(user, request);
        plot = MakeTransmissionPlot(request, *run);
        EXPECT_TRUE(run->Run(rays, Grid()));
        plot.panes[0].ComputeContourStats();
    }
    CountGrid& Grid() { return std::get<CountGrid>(plot.panes[0].content); }

    std::unique_ptr<TransmissionRun> run;
    Plot plot;
};

struct GaussianPoints : PointSource {
    bool DrawPoint(double& x, double& y) override
    {
        x = RayStream().Gauss(3, 0.5), y = RayStream().Gauss(-1, 2);
        return true;
    }
};

}    // namespace

TEST_F(Runs, CountWithoutACap)
{
    TMyPlot pane;
    CountGrid& grid =
        pane.content.emplace<CountGrid>(CountGrid::Holds::Events, 60, ValueRange{-1, 7}, 60, ValueRange{-17, 15});
    GaussianPoints().Run(10000000, grid);
    pane.gate = Contour::Rectangle(-1, -17, 7, 15);
    pane.ComputeContourStats();
    const ContourStatistics& inside = pane.gate->statistics;
    EXPECT_GT(inside.maximum, 100000);
    EXPECT_EQ(inside.sum, 1e7);
    EXPECT_NEAR(inside.meanX, 3, 0.0006);
    EXPECT_NEAR(inside.meanY, -1, 0.0025);
    EXPECT_NEAR(inside.widthX, std::hypot(0.5, grid.GetBinWidth() / std::sqrt(12)), 0.0005);
    EXPECT_NEAR(inside.widthY, std::hypot(2, grid.GetBinHeight() / std::sqrt(12)), 0.002);
}

TEST_F(Runs, SayWhenTheirRateLacksTheShareOfTheCharge)
{
    Options().chargeStatesOn = 1;
    for (const int drawn : {0, 1}) {
        Options().charge = drawn;
        Run(At(Q::X, end), At(Q::Y, end), 100);
        EXPECT_TRUE(run->GetRates().back().text.starts_with(drawn ? "Beam:" : "if all had this q"));
    }
}

TEST_F(Runs, TellTheRateAndTheirSettings)
{
    const double rate = line.Transmit(16, 26).Get(ColRate);
    SetGate(1, At(Q::Energy, end), 0, 1000);
    Run(At(Q::X, end), At(Q::TimeOfFlight, line.wedge), 100000);
    EXPECT_NEAR(run->GetRate() / rate, 1, 0.05);
    EXPECT_EQ(run->GetRates()[5].text, "Rate (pps)");
    EXPECT_EQ(plot.title, sulphur.GetName(10) + " : Monte Carlo Transmission Plot");
    EXPECT_EQ(plot.lines[2], "AngAccept: ON;   Bounds: Off;   \"" + end->GetName() +
                                 "\" - last block for MC calc;  Gate 2: \"Energy [MeV/u]\" (AND);  Config: DDWDD");
    EXPECT_EQ(plot.panes[0].axes.x.title, "after \"" + end->GetName() + "\": X [mm]");
    EXPECT_GT(plot.panes[0].gate->statistics.sum, 0.99 * run->GetAccepted());
    EXPECT_EQ(Blocks().Target().losses.GetArrived(0), 100000);

    ++SetupRevision();
    EXPECT_FALSE(run->Run(10, Grid()));
    EXPECT_EQ(run->GetTried(), 100000);
}

TEST_F(Runs, SayWhenNothingMakesTheNucleus)
{
    Options().CrossSection_FitFile = 1;
    UserCrossSections().SetEntry(sulphur, 0, 0, 0);
    Run(At(Q::X, end), At(Q::Y, end), 100);
    EXPECT_EQ(run->GetRates().back().text, "no cross section");
    UserCrossSections().Clear();
}

// Nothing has to be there yet to stop them, and what ends the line is thicker than any range.
TEST_F(Runs, TellRangesInAnEmptyLayerAndInACup)
{
    BLOCK_M& layer = AddDetector(0);
    const RaySample sample(sulphur, At(Q::Range, &layer), At(Q::Energy, end), 20000);
    const double expected = GetRange(sulphur, sample.y.Mean(), layer.material) / layer.material.GetDensity() / 100;
    EXPECT_NEAR(sample.x.Mean() / expected, 1, 0.005);

    BLOCK* const cup = CreateBlock(BlockKind::FaradayCup);
    ResultColumns().InitTable();
    const double inTungsten = expected * 0.2;
    for (const int quantity : {Q::Range, Q::Deposition}) {
        Run(At(quantity, cup), At(Q::X, cup), 1000);
        const ValueRange depths = Grid().GetXRange();
        EXPECT_LT(depths.high, 3 * inTungsten);
        EXPECT_GT(depths.high, inTungsten);
        EXPECT_GT(run->GetAccepted(), 0);
    }
}

TEST_F(Runs, PickNucleiAsTheyAreMade)
{
    Options().CrossSection_FitFile = 1;
    UserCrossSections().SetEntry(sulphur, 1, 0, 0);
    UserCrossSections().SetEntry(Celement(12, 12), 0.001, 0, 0);    // which does not pass the line
    for (Ccalc nucleus : {Ccalc(16, 26), Ccalc(12, 12)}) nucleus.SetMechanism(0), AddPreviousAreaNucleus(nucleus);
    Run(At(Q::X, end), At(Q::Y, end), 400000, IsotopeSource::List);
    EXPECT_NEAR(run->GetNuclei()[1].tried, 400, 70);
    EXPECT_EQ(Grid().labels.size(), 1u);
    Options().CS_use = 0;
    Run(At(Q::X, end), At(Q::Y, end), 1000, IsotopeSource::List);
    EXPECT_EQ(run->GetNuclei()[1].tried, 500);
    EXPECT_EQ(run->GetRates().size(), 5u);
    UserCrossSections().Clear();
    ClearPreviousArea();
}

// One ray of 40P in ten thousand passes, yet it is made so often that it is the greater part of the beam.
TEST_F(Runs, HaveAxesForANucleusOfWhichLittleArrives)
{
    Options().CrossSection_FitFile = 1;
    UserCrossSections().SetEntry(sulphur, 1e-4, 0, 0);
    UserCrossSections().SetEntry(Celement(15, 25), 1, 0, 0);
    for (Ccalc nucleus : {Ccalc(16, 26), Ccalc(15, 25)}) nucleus.SetMechanism(0), AddPreviousAreaNucleus(nucleus);
    for (const int seed : {1, 2, 3}) {
        SeedRays(seed);
        Run(At(Q::Z, end), At(Q::Energy, end), 300000, IsotopeSource::List);
        EXPECT_GT(run->GetNuclei()[1].accepted, run->GetNuclei()[0].accepted);
        EXPECT_GT(plot.panes[0].gate->statistics.sum, 0.9 * run->GetAccepted());
    }
    UserCrossSections().Clear();
    ClearPreviousArea();
}

TEST_F(Runs, HaveAxesForAllOfASortedFile)
{
    std::string text;
    for (int x = 0; x < 500; ++x) text += "16 26 16 " + std::to_string(x) + " 0 0 0 0 1 0 0 100 0\n";
    Paths().monteCarloInputRaysFile = "sorted.inrays";
    WriteWholeFile(GetInputRaysPath(), text);
    Run(At(Q::X, &Blocks().Stripper()), At(Q::Y, &Blocks().Stripper()), 500, IsotopeSource::InputRays);
    EXPECT_EQ(plot.panes[0].gate->statistics.sum, 500);
}

TEST_F(Runs, OfEnvelopesCountOnlyWhatArrives)
{
    int64_t accepted[2];
    double atStart[2] = {}, atEnd[2] = {};
    for (const int all : {0, 1}) {
        Options().Envelope_show = all;
        Run(At(Q::Envelope, end), At(Q::Y, end), 0);
        Grid().Reset(100, {0, 35}, 100, {-500, 500});
        SeedRays(3);
        run->Run(3000, Grid());
        accepted[all] = run->GetAccepted();
        for (int row = 0; row < 100; ++row) atStart[all] += Grid().At(0, row), atEnd[all] += Grid().At(99, row);
    }
    EXPECT_EQ(accepted[0], accepted[1]);
    EXPECT_EQ(atStart[0], accepted[0]);
    EXPECT_EQ(atEnd[0], accepted[0]);
    EXPECT_EQ(atStart[1], Blocks().Stripper().losses.GetArrived(LossCounters::Block));
    EXPECT_EQ(atEnd[1], end->losses.GetArrived(0));
    EXPECT_EQ(plot.panes[0].blocks.size(), 6u);
}

TEST_F(Runs, DepositTheEnergyOfTheStoppedIon)
{
    BLOCK_M& detector = AddDetector(10);
    const double energy_MeV = RaySample(sulphur, At(Q::TKE, end), At(Q::X, end), 5000).x.Mean();
    const TransPlot_component depth = At(Q::Deposition, &detector), across = At(Q::Y, &detector);
    for (const bool depthOnX : {true, false}) {
        Run(depthOnX ? depth : across, depthOnX ? across : depth, 1000);
        EXPECT_NEAR(plot.panes[0].gate->statistics.area / energy_MeV, 1, 0.02);
        const Curve bragg = *Project(plot.panes[0], depthOnX ? Projection::WindowX : Projection::WindowY);
        const double sum = std::accumulate(bragg.y.begin(), bragg.y.end(), 0.0);
        EXPECT_NEAR(sum * (bragg.x[1] - bragg.x[0]) / energy_MeV, 1, 0.005);
    }
}

TEST_F(Runs, AreRefusedWithTheReason)
{
    BLOCK* const cup = CreateBlock(BlockKind::FaradayCup);
    BLOCK* const stripper = &Blocks().Stripper();
    ClearPreviousArea();
    const struct { MonteCarloRequest request; const char* told; } cases[] = {
        {{At(Q::TimeOfFlight, stripper), At(Q::X, cup)}, "START and STOP"},
        {{At(Q::X, end), At(Q::X, cup)}, "It is impossible"},
        {{At(Q::EnergyLoss, end), At(Q::X, end)}, "Energy loss, Range"},
        {{At(Q::X, end), At(Q::Range, stripper)}, "Sorry!\nNo range"},
        {{At(Q::Deposition, line.wedge), At(Q::Envelope, line.wedge)}, "Energy deposition and envelope"},
        {{At(Q::Velocity, end), At(Q::Envelope, end)}, "The envelope mode"},
        {{At(0, end), At(0, end), IsotopeSource::Calculated}, "There are not fragments with"},
        {{At(0, end), At(0, end), IsotopeSource::List}, "There are not fragments the List"},
        {{At(0, end), At(0, end), IsotopeSource::InputRays}, "There are not rays"},
        {{At(0, end), At(0, end), {}, Creglage(30, 40), Mechanism::TwoBody}, "There is not a conjugate"}};
    for (const auto& c : cases) {
        user.heard = {""};
        EXPECT_FALSE(CheckSettings(user, c.request));
        EXPECT_THAT(user.heard.back(), testing::StartsWith(c.told));
    }
    EXPECT_TRUE(CheckSettings(user, {At(Q::Deposition, cup), At(Q::X, cup)}));
    EXPECT_FALSE(MakeTransmissionRun(user, {At(0, end), At(0, end), {}, sulphur, MechanismSecondaryTarget}));
    EXPECT_THAT(user.heard.back(), testing::StartsWith("None of the chosen nuclei"));
}
