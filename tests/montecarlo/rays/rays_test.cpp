#include "../raytest.h"

#include "nucdata/matter/lossshape.h"

TEST(RayRandom, GaussianHasItsTrueTails)
{
    constexpr int Draws = 20000000;
    RayRandom random(5);
    Moments all;
    int beyond[5] = {};
    for (int i = 0; i < Draws; ++i) {
        const double x = random.Gauss();
        all.Add(x);
        ++beyond[std::min(int(std::abs(x)), 4)];
    }
    EXPECT_NEAR(all.Mean(), 0, 0.001);
    EXPECT_NEAR(all.Width(), 1, 0.001);
    for (int sigmas = 4, sum = 0; sigmas > 0; --sigmas) {
        const double expected = Draws * std::erfc(sigmas / std::sqrt(2.0));
        EXPECT_NEAR(sum += beyond[sigmas], expected, 4 * std::sqrt(expected)) << sigmas;
    }
}

TEST(RayRandom, SkewedLossIsThatOfTheDistributions)
{
    RayRandom random(5);
    Moments own, table;
    for (int i = 0; i < 200000; ++i) own.Add(random.SkewedLoss()), table.Add(SampleMoyalLoss(0, 1));
    EXPECT_NEAR(own.Mean(), 0, 0.01);
    EXPECT_NEAR(own.Width(), table.Width(), 0.03 * table.Width());
}

TEST(Ray, IsTurnedByTheAngleGiven)
{
    for (const double theta : {0.003, 0.09, 0.5})
        for (const double azimuth : {0.0, 1.0, 4.0}) {
            Ray ray{0, 400, 0, -300};
            const Slopes a = ray.GetSlopes();
            ASSERT_TRUE(ray.DeflectBy(theta, azimuth));
            const Slopes b = ray.GetSlopes();
            EXPECT_NEAR(std::acos((1 + a.x * b.x + a.y * b.y) / a.Secant() / b.Secant()), theta, 1e-8);
        }
    EXPECT_FALSE(Ray().DeflectBy(1.6, 0));
}

TEST(RayBeam, FollowsItsCardWords)
{
    const struct { const char* what; int alone, pair; double width, widest; } cases[] = {
        {"Gaussian", 0, -1, 1, 6},           {"cut at one sigma", 1, -1, 0.5396, 1}, {"even", 2, -1, 0.5774, 1},
        {"in an ellipse", 0, 0, 0.5, 1},     {"in a rectangle", 0, 1, 0.5774, 1},    {"on an ellipse", 0, 2, 0.7071, 1},
        {"on a rectangle", 0, 3, 0.8165, 1}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        BEAM widths(2, 3, 0, 0, 0, 0);
        widths.cards[0].SetParam1(c.alone);
        if (c.pair >= 0) widths.cards[0].SetKind(2), widths.cards[0].SetLink(2), widths.cards[0].SetParam2(c.pair);
        const RayBeam beam(Cproj(), widths, BEAM(5, 0, 0, 0, 0, 0));
        RayRandom random(1);
        Moments x;
        for (int i = 0; i < 40000; ++i) {
            double ahead_m;
            const Ray ray = beam.Draw(random, ahead_m);
            x.Add((ray.x_mm - 5) / 2);
            ASSERT_LE(std::abs(ray.x_mm - 5), 2 * c.widest);
            if (c.pair == 2) {
                ASSERT_NEAR(std::hypot((ray.x_mm - 5) / 2, ray.a_mrad / 3), 1, 1e-12);
            }
        }
        EXPECT_NEAR(x.Mean(), 0, 0.02);
        EXPECT_NEAR(x.Width(), c.width, 0.015);
    }
}
