/*
 * Checks that the laboratory curves of an angular distribution plot keep the cross section they
 * were made from. A straight-line distribution in the centre of mass goes through
 * MakeAngularDistributionPlot, and the areas under the resulting curves are compared with 4 pi or
 * with randomly drawn events.
 */
#include "nucdata/collision/csfile.h"
#include "nucdata/kinematics.h"
#include "numerics/distribution/distribution2.h"
#include "reactions/reactioncinematique.h"
#include "reactions/usercs/angularplots.h"
#include "testexperiment.h"

#include <random>

namespace {

using AngularPlots = TestExperiment;

// Relies on the order of the panes: the fourth one must hold curves, or std::get throws.
const std::vector<Curve>& LabCurvesByTheta(const Plot& plot)
{
    return std::get<CurveSet>(plot.panes[3].content).curves;
}

// mb between two of its points.
double Integrate(const Curve& curve, int first, int last)
{
    // Trapezoids over the angle alone: the curves already contain the ring 2 pi sin(theta), so no
    // sine appears here.
    double sum = 0;
    for (int i = first; i < last; ++i) sum += DegToRad(curve.x[i + 1] - curve.x[i]) * (curve.y[i] + curve.y[i + 1]) / 2;
    return sum;
}

DifCcross MakeStraight(double forward_mbsr, double backward_mbsr)
{
    distribution2 points(0, 180, 1);
    points.SetPoint(0, 0, forward_mbsr);
    points.SetPoint(1, 180, backward_mbsr);
    DifCcross data;
    data.SetOmegaDistribution(points, "straight.txt", "");
    return data;
}

TEST_F(AngularPlots, OneBranchKeepsTheCrossSection)
{
    const Celement proton(1, 0), deuteron(1, 1), carbon(6, 6);
    const ReactionCinematique reactions[] = {
        {10, deuteron, 0, Celement(8, 10), 0, proton, 0, Celement(8, 11), 0, false},
        {50, carbon, 0, carbon, 0, carbon, 0, carbon, 0, false}};    // up to 90 degrees
    for (const ReactionCinematique& reaction : reactions) {
        const Plot plot = MakeAngularDistributionPlot(MakeStraight(1, 1), reaction);
        ASSERT_EQ(LabCurvesByTheta(plot).size(), 2u);
        // 1 mb/sr in all directions is 4 pi = 12.57 mb, however the angles are transformed.
        for (const Curve& curve : LabCurvesByTheta(plot)) EXPECT_NEAR(Integrate(curve, 0, 900), 4 * M_PI, 2e-3);
    }
}

TEST_F(AngularPlots, TwoBranchesAgreeWithDrawnEvents)
{
    const ReactionCinematique reaction(10, Celement(8, 10), 0, Celement(1, 1), 0, Celement(8, 11), 0, Celement(1, 0), 0,
                                       false);
    const Plot plot = MakeAngularDistributionPlot(MakeStraight(3, 1), reaction);
    const std::vector<Curve>& curves = LabCurvesByTheta(plot);
    ASSERT_EQ(curves.size(), 4u);

    constexpr int Events = 1000000, Bins = 6;
    // One slot more than there are bins, for an event exactly at the largest angle, whose index is
    // 6.
    double drawn_mb[2][Bins + 1] = {};
    std::mt19937 random(1);
    for (int i = 0; i < Events; ++i) {
        // A uniform cosine spreads the directions evenly over the sphere.
        const double cm = RadToDeg(std::acos(std::uniform_real_distribution(-1., 1.)(random)));
        const int bin = static_cast<int>(Bins * reaction.LabAngle(cm, 0) / curves[0].x.back());
        // Events beyond the centre-of-mass angle of the maximum belong to the second branch. Each
        // weighs its cross section, 3 mb/sr falling to 1: at 90 degrees 2 * 4 pi / 1000000 mb.
        drawn_mb[cm > reaction.cmAngleOfMax[0]][bin] += (3 - cm / 90) * 4 * M_PI / Events;
    }
    // Each branch takes two places in the list, and 150 intervals of a curve make one bin.
    for (int branch : {0, 1})
        for (int bin = 0; bin < Bins; ++bin)
            EXPECT_NEAR(Integrate(curves[2 * branch], 150 * bin, 150 * (bin + 1)) / drawn_mb[branch][bin], 1, 0.04)
                << "branch " << branch << ", bin " << bin;
}

}    // namespace
