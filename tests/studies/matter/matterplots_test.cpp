#include "studies/matter/matterplots.h"

#include "beamline/blocks/block_compound.h"
#include "examplesetup.h"
#include "nucdata/proj.h"
#include "plotdata/chains/plottype.h"
#include "savedtext.h"
#include "studies/curvemeasures.h"
#include "studies/matter/rutherfordplot.h"
#include "studies/matter/velocityplot.h"
#include "testexperiment.h"

#include <gmock/gmock.h>

#include <numbers>

namespace {

struct MatterPlots : TestExperiment {
    MatterPlots() { OpenExample(); }
    const Celement calcium{20, 28};
    const Compound byMass{13, 10, ThicknessUnit::MgCm2}, byLength{13, 10, ThicknessUnit::Micron};
};

TEST_F(MatterPlots, MicronsFollowFromTheDensityAndOptionsStay)
{
    Options().energyStragglingMethod = 0;
    const std::string before = SavedText();
    const double microns = 10 / 2.699;
    const struct { Plot (*make)(const Celement&, const Compound&); size_t curves; double ratio;
    } cases[] = {{MakeRangePlot, 9, microns},
                 {MakeStoppingPowerPlot, 6, 1 / microns},
                 {MakeEquilibriumThicknessPlot, 2, microns},
                 {MakeAngularStragglingPlot, 3, 1}};
    for (const auto& c : cases) {
        const Plot mass = c.make(calcium, byMass), length = c.make(calcium, byLength);
        SCOPED_TRACE(mass.title);
        ASSERT_EQ(CurvesOf(mass).size(), c.curves);
        EXPECT_EQ(mass.panes[0].axes.y.title == length.panes[0].axes.y.title, c.ratio == 1);
        for (size_t k = 0; k < c.curves; ++k) {
            EXPECT_NEAR(ValueAt(CurvesOf(length)[k], 100) / ValueAt(CurvesOf(mass)[k], 100) / c.ratio, 1, 0.001) << k;
            EXPECT_EQ(std::ranges::count(CurvesOf(mass)[k].y, 0), 0) << "a gap, not a 0";
        }
    }
    EXPECT_EQ(CurvesOf(MakeEquilibriumThicknessPlot(calcium, byMass))[0].y.front(), NoValue) << "GLOBAL at 1 MeV/u";
    EXPECT_EQ(SavedText(), before);
}

TEST_F(MatterPlots, RangeIsTheIntegralOfTheInverseStoppingPower)
{
    const Plot ranges = MakeRangePlot(calcium, byMass), losses = MakeStoppingPowerPlot(calcium, byMass);
    for (int method = 0; method < 4; ++method) {
        Curve inverse = CurvesOf(losses)[method];
        for (double& y : inverse.y) y = 1 / y;
        const Curve& range = CurvesOf(ranges)[method];
        EXPECT_NEAR((ValueAt(range, 1000) - ValueAt(range, 10)) / (47.95 * Moment(inverse, 0, 10, 1000)), 1, 0.01)
            << range.legend;
    }
}

TEST_F(MatterPlots, RutherfordTailAndKinematicLimit)
{
    Projectile().energy_MeVu = 5;
    Compound& target = Blocks().Target().material;
    target = Compound(79, 0.5, ThicknessUnit::MgCm2);
    const RutherfordPlot gold = MakeRutherfordPlot();
    ASSERT_TRUE(gold.plot);
    ASSERT_EQ(CurvesOf(*gold.plot).size(), 3u);
    const Curve& tail = CurvesOf(*gold.plot)[0];
    EXPECT_NEAR(ValueAt(tail, 5) / ValueAt(tail, 10), 8, 0.1);    // per degree it falls with the cube of the angle

    target = Compound(4, 0.5, ThicknessUnit::MgCm2);
    const std::string line = MakeRutherfordPlot().plot.value().lines[1];
    EXPECT_NEAR(std::stod(line.substr(line.rfind('&') + 1)), std::asin(9.012 / 47.95) * 180 / std::numbers::pi, 0.03);

    for (auto [thickness, problem] : {std::pair(0., "Zero thickness target!"), {1000., "The target is too thick!"}}) {
        target.SetThickness(thickness, ThicknessUnit::MgCm2);
        EXPECT_FALSE(MakeRutherfordPlot().plot);
        EXPECT_EQ(MakeRutherfordPlot().problem, problem);
    }
}

TEST_F(MatterPlots, VelocitiesAlongAChainAndAgainstTheEnergy)
{
    Options().velocityMethod = 1;
    Options().VelocityExceed = 0;
    const std::string before = SavedText();
    const Plot plot = MakeVelocityPlot({Axis::Z, Axis::A}, 16);
    const std::vector<Curve>&chain = CurvesOf(plot, 0), &energy = CurvesOf(plot, 1);
    ASSERT_EQ(chain.size(), 8u);
    // Borrel: 8 MeV for each of the six nucleons that are torn off.
    EXPECT_NEAR(ValueAt(chain[0], 42.02), std::sqrt(1 - 8. * 6 / (42 * 140)), 5e-4);
    EXPECT_NEAR(ValueAt(chain[7], 41.98) - ValueAt(chain[0], 42.02), 0.0003, 1e-9);
    EXPECT_NE(ValueAt(chain[1], 42.02), ValueAt(chain[2], 42.02)) << "with the prefragment";
    for (int model : {0, 1, 2, 4, 5, 6})
        EXPECT_NEAR(energy[model].y.back(), ValueAt(chain[model], 42.02), 1e-9) << model;
    EXPECT_NEAR(energy[7].y[0], 47.94 / (47.94 + 9.012), 1e-3);
    EXPECT_EQ(plot.panes[0].xMarker.centre, 48);

    const Plot none = MakeVelocityPlot({Axis::Z, Axis::A}, 300);
    EXPECT_TRUE(CurvesOf(none, 0).empty());
    EXPECT_EQ(CurvesOf(none, 1).size(), 8u);
    EXPECT_EQ(SavedText(), before);
}

TEST_F(MatterPlots, ANeutronIsAPartnerInATwoBodyReaction)
{
    // p(7Li,7Be)n at 0 degrees, by the conservation of energy and momentum; nuclear masses in MeV
    OpenExample("li7_two_body.kpp");
    const double lithium = 6533.83, proton = 938.27, beryllium = 6534.18, neutron = 939.57;
    const double E = lithium + 7.016 * Projectile().energy_MeVu, p = std::sqrt(E * E - lithium * lithium);
    const double whole = E + proton, cm = std::sqrt(whole * whole - p * p), heavy = beryllium + neutron;
    const double inCm = std::sqrt((cm * cm - heavy * heavy) * (cm * cm - std::pow(beryllium - neutron, 2))) / (2 * cm);
    const double energyInCm = std::hypot(inCm, beryllium);
    const double beta = (inCm + p / whole * energyInCm) / (energyInCm + p / whole * inCm);
    const Plot plot = MakeVelocityPlot({Axis::Z, Axis::A}, 4);
    EXPECT_NEAR(ValueAt(CurvesOf(plot, 0)[3], 7.02), beta / (p / E), 2e-4);
    EXPECT_LT(beta / (p / E), 0.99);
}

}  // namespace
