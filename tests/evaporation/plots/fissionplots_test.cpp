#include "beamontarget.h"
#include "evaporation/emexcitation.h"
#include "evaporation/fissioncompare.h"
#include "evaporation/plots/emplots.h"
#include "evaporation/plots/fissionfragmentplots.h"
#include "nucdata/reglage.h"
#include "numerics/distribution/distribution.h"
#include "scripteduser.h"

#include <numeric>

namespace {

struct UraniumOnLead : BeamOnTarget {
    UraniumOnLead()
    {
        SetBeam(92, 146, 700);
        SetTarget(82, 208);
        SettingFragment().SetBareZN(50, 82);
    }
    ~UraniumOnLead() override { SettingFragment() = before; }

    static std::vector<Curve> Curves(const std::optional<Plot>& plot, int pane = 0)
    {
        return std::get<CurveSet>(plot.value().panes.at(pane).content).curves;
    }
    const Creglage before = SettingFragment();
    RunMonitorThatNeverStops monitor;
    static constexpr auto PerMillibarn = FissionNormalization::OneMillibarn;
};

TEST_F(UraniumOnLead, HalfTheStepChangesLittle)
{
    for (double energy_MeVu : {100, 700, 3000})
        for (bool fission : {false, true}) {
            const auto fill = [&](distribution curve) {
                if (fission) RunEMExcitationFission(curve, energy_MeVu, 60);
                else InitEMExcitationDistribution(curve, energy_MeVu, 60);
                return curve;
            };
            const distribution usual = fill(distribution(0, 1, 16));
            EXPECT_LE(usual.GetBinWidth(), 0.5);
            EXPECT_NEAR(fill(distribution(0, 1, 2 * usual.GetLastIndex())).Integral() / usual.Integral(), 1, 0.02)
                << energy_MeVu << " MeV/u, fission " << fission;
        }
}

TEST_F(UraniumOnLead, PlotsAndRatesHaveTheSameFissionCrossSection)
{
    SetTarget(82, 208, 1e-3);    // the beam keeps its energy
    CachedFission model;
    ASSERT_TRUE(BuildCoulombFissionCS(model));
    const double ofRates_mb = model.yields->GetCrossSection();
    const Curve byEnergy = Curves(PlotEMCrossSections(monitor)).at(1);
    EXPECT_EQ(byEnergy.x[4], 700);
    EXPECT_NEAR(byEnergy.y[4] / ofRates_mb, 1, 1e-6);

    const std::vector<Curve> channels = Curves(PlotEMExcitation(monitor), 2);
    EXPECT_NEAR(0.5 * std::reduce(channels[0].y.begin(), channels[0].y.end()) / ofRates_mb, 1, 0.03);
    for (int i = 0; i < channels[5].GetCount(); ++i) {
        double sum = 0;
        for (int k = 0; k < 5; ++k) sum += channels[k].y[i];
        EXPECT_LE(sum, channels[5].y[i] * (1 + 1e-6)) << channels[5].x[i] << " MeV";
        if (channels[5].x[i] > 8 && channels[5].x[i] < 25) {
            EXPECT_GT(sum, 0.9 * channels[5].y[i]) << "there is hardly another way";
        }
    }
}

TEST_F(UraniumOnLead, EverySummaryCurveHoldsTwoFragments)
{
    const std::optional<Plot> plot = PlotFissionFragmentCS(FragmentPlotMode::Summary, PerMillibarn, monitor);
    for (int pane = 0; pane < 4; ++pane) {
        EXPECT_EQ(Curves(plot, pane).size(), 6u);
        for (const Curve& curve : Curves(plot, pane)) EXPECT_NEAR(std::reduce(curve.y.begin(), curve.y.end()), 2, 1e-3);
    }
}

TEST_F(UraniumOnLead, FinalYieldsFollowTheSwitchesAtEveryEnergy)
{
    Options().OddEvenCorrections = Options().PostScissionEvaporation = 0;
    const auto partial = PlotFissionFragmentCS(FragmentPlotMode::Partial, FissionNormalization::Electromagnetic,
                                               monitor);
    ASSERT_EQ(Curves(partial, 0).size(), 6u);
    for (int step = 0; step < 6; ++step) EXPECT_EQ(Curves(partial, 0)[step].y, Curves(partial, 1)[step].y);

    const std::vector<Curve> stages = Curves(PlotFissionExcitationFunctions(1, 0, PerMillibarn, monitor));
    const std::vector<Curve> isotopes = Curves(PlotFissionExcitationFunctions(0, 2, PerMillibarn, monitor));
    ASSERT_EQ(isotopes.size(), 3u);
    EXPECT_EQ(isotopes[1].y, stages[1].y) << "the setting fragment, as it is at scission";
    EXPECT_GT(stages[2].y[0], 1.1 * stages[1].y[0]) << "tin has an even number of protons";
    EXPECT_LT(stages[3].y[8], 0.1 * stages[1].y[8]) << "hot fragments do not keep so many neutrons";
    EXPECT_LT(stages[1].y[11], stages[1].y[0]);
    EXPECT_GT(stages[1].y[11], 0) << "a curve that falls is drawn";
}

TEST_F(UraniumOnLead, ShellsOnlyLowerThePotential)
{
    const std::vector<Curve> curves = Curves(PlotFissionPotentialEnergy());
    const auto at = [&](int curve, int N) { return curves[curve].y.at(N - 2); };
    EXPECT_NEAR(at(0, 83), 0.8507, 1e-3);
    EXPECT_NEAR(at(1, 83) - at(0, 83), -2.65 - 3.8 + 0.075 * 49, 1e-9);
    EXPECT_EQ(at(1, 63), at(1, 83));
    EXPECT_EQ(at(1, 110), at(0, 110));
}

}    // namespace
