#include "studies/distributions/blockplot.h"

#include "beamline/blocks/block_sol.h"
#include "examplesetup.h"
#include "reactions/secondaryreactions.h"
#include "savedtext.h"
#include "studies/curvemeasures.h"
#include "studies/distributions/targetdepthplot.h"
#include "testexperiment.h"
#include "transport/area.h"
#include "transport/heavyline.h"

#include <gmock/gmock.h>

namespace {

using enum BlockPlotKind;
using testing::HasSubstr;

struct BlockPlots : TestExperiment {
    BlockPlots() { OpenExample(); }

    void Calculate(Celement highest = {17, 27}, Celement lowest = {15, 25})
    {
        ClearCalculatedNuclei();
        CalcArea(highest, lowest, monitor);
    }
    void LineChanged()
    {
        AssignChargeSections();
        ResultColumns().Rebuild();
        RecalculateOptics();
    }
    Plot Make(BlockPlotKind kind, const char* label) { return MakeBlockPlot({kind, FindBlockByLabel(label)}, monitor); }
    static std::string SortedText()
    {
        SortCalculatedNuclei();
        return SavedText();
    }

    RunMonitorThatNeverStops monitor;
};

// Without charge states the residue counts as bare, but the gas gives it a tenth of that charge.
TEST_F(BlockPlots, RigidityInAGasIsThatWhichTheSeparatorIsSetTo)
{
    OpenExample("ar40_gasfilled.kpp");
    EnsureMainMechanismEnabled();
    Calculate(SettingFragment(), SettingFragment());
    const Plot plot = MakeBlockPlot({Selection, FindFirstTuned()}, monitor);
    const Curve& rigidity = std::get<CurveSet>(plot.panes[4].content).curves.at(0);
    const double peak_Tm = rigidity.x[std::ranges::max_element(rigidity.y) - rigidity.y.begin()];
    EXPECT_NEAR(peak_Tm / GetFirstTunedSetting(), 1, 0.02);
}

TEST_F(BlockPlots, AreasAreTheRatesBeforeAndBehindEveryBlock)
{
    Calculate();
    const std::string before = SortedText();
    ASSERT_GT(CalculatedNuclei().nuclei.size(), 2u);
    for (BLOCK* block = &Blocks().Stripper(); block; block = block->GetNext())
        for (BlockPlotKind kind : {Momentum, Energy, TKE}) {
            const Plot plot = MakeBlockPlot({kind, block}, monitor);
            SCOPED_TRACE(plot.title);
            const int last = int(plot.panes.size()) - 1;
            EXPECT_EQ(last, block->GetKind() == BlockKind::Wedge ? 2 : 1);
            ASSERT_EQ(CurvesOf(plot, last).size(), CalculatedNuclei().nuclei.size());
            ASSERT_EQ(CurvesOf(plot, 0).size(), CalculatedNuclei().nuclei.size());
            for (int i = 0; const Ccalc& entry : CalculatedNuclei().nuclei) {
                double behind = entry.Get(ColRate);    // back from the end of the line
                for (BLOCK* b = block->GetNext(); b; b = b->GetNext())
                    behind /= entry.GetOfBlock(*b, BlockColTransmission);
                EXPECT_THAT(CurvesOf(plot, last)[i].legend, HasSubstr(entry.GetName(10)));
                EXPECT_NEAR(Area(CurvesOf(plot, last)[i]) / behind, 1, 0.01);
                EXPECT_NEAR(Area(CurvesOf(plot, 0)[i++]) * entry.GetOfBlock(*block, BlockColTransmission) / behind, 1,
                            0.01);
            }
        }
    EXPECT_EQ(SortedText(), before);
}

TEST_F(BlockPlots, SlitsCutAndAreMarked)
{
    Calculate();
    const Plot plot = Make(X, "D4");
    const SlitLimits& slits = FindBlockByLabel("D4")->planes[0].slits;
    const Curve& cut = CurvesOf(plot, 2).at(0);
    EXPECT_TRUE(cut.settingFragment);
    EXPECT_GT(Moment(cut, 0, slits.GetLeft(), slits.GetRight()), 0.99 * Area(cut));
    EXPECT_EQ(plot.panes[1].xMarker.halfWidth, slits.GetHalfWidth());
    EXPECT_THAT(CurvesOf(plot, 1)[0].legend, testing::EndsWith("%"));

    const double brho = static_cast<BLOCK_Optic*>(FindBlockByLabel("D2"))->GetBrho();
    const MarkerBand window = Make(Brho, "D2").panes[0].xMarker;
    EXPECT_NEAR(window.centre, brho, 1e-6);
    EXPECT_NEAR(window.halfWidth / brho, 0.005, 1e-5);

    // Slits off the axis mark the rigidities that they let through.
    FindBlockByLabel("D2")->planes[0].slits.SetSlits(10, 40, false);
    FindBlockByLabel("D4")->planes[0].slits.SetUsed(false);
    Calculate();
    const Plot six = Make(Selection, "D2");
    EXPECT_NEAR(six.panes[4].xMarker.centre / Mean(CurvesOf(six, 4).at(0)), 1, 3e-4);

    for (BLOCK_Component& plane : FindBlockByLabel("D3")->planes) plane.slits.SetUsed(false);
    EXPECT_FALSE(Make(Y, "D3").panes[1].visible);
}

TEST_F(BlockPlots, MeansAgreeByRelativisticKinematics)
{
    Calculate();
    const auto mean = [&](BlockPlotKind kind, int pane) { return Mean(CurvesOf(Make(kind, "D3"), pane).at(0)); };
    const double mass_u = 41.981 - 16 * 0.000549, mass = mass_u * 931.494, p = mean(Momentum, 0);
    const double total = std::hypot(p, mass);
    EXPECT_NEAR(mean(TKE, 0) / (total - mass), 1, 0.002);
    EXPECT_NEAR(mean(Energy, 0) * mass_u / (total - mass), 1, 0.002);
    EXPECT_NEAR(mean(Brho, 0) * 299.792 * 16 / p, 1, 0.002);
    EXPECT_NEAR(mean(Erho, 0) * 16 / (p * p / total), 1, 0.002);
}

TEST_F(BlockPlots, TargetShowsTheBeamOrHandsOverToTheStripper)
{
    BeamAxisOffset()[0] = 0.7;
    Calculate();
    EXPECT_NEAR(Mean(CurvesOf(Make(X, "T1")).at(0)), 0.7, 0.01);
    EXPECT_EQ(Make(Angle, "T1").title, Blocks().Stripper().GetName() + " => Angle");
    for (const TMyPlot& pane : Make(Selection, "T1").panes)
        EXPECT_FALSE(std::get<CurveSet>(pane.content).curves.empty()) << pane.title;
}

TEST_F(BlockPlots, GateAndChosenIsotope)
{
    Calculate();
    Settings().plots.useYieldGate = 1;
    Settings().plots.yieldGate = "A4";
    Options().plotAllIsotopes = 0;
    const Ccalc other = CalculatedNuclei().nuclei.front();
    ASSERT_FALSE(other.IsSameNucleus(SettingFragment()));
    CurrentNucleus().Assign(other);
    const Plot plot = Make(Momentum, "D1");
    BLOCK& gate = *FindBlockByLabel("D4");
    EXPECT_EQ(plot.blockLabel, gate.GetName());
    ASSERT_EQ(CurvesOf(plot).size(), 1u);
    EXPECT_NEAR(Area(CurvesOf(plot)[0]) * other.GetOfBlock(gate, BlockColTransmission) / other.Get(ColRate), 1, 0.01);
}

TEST_F(BlockPlots, DebugLeavesOutWhatStopsBeforeTheBlock)
{
    // 42S ends in the first detector; nuclei of the same rigidity that are faster get through.
    for (BLOCK_Component& plane : FindBlockByLabel("D4")->planes) plane.slits.SetUsed(false);
    const double energy = EnergyFromBrho(static_cast<BLOCK_Optic*>(FindBlockByLabel("D4"))->GetBrho(), 41.97, 16);
    auto& first = *static_cast<BLOCK_Compound*>(CreateBlock(BlockKind::Material));
    first.material = Compound(14, 1.05 * GetRange(SettingFragment(), energy, Compound(14)), ThicknessUnit::MgCm2);
    CreateBlock(BlockKind::Material);
    LineChanged();
    Calculate({17, 27}, {14, 22});
    const Plot plot = MakeBlockPlot({Debug, Blocks().Last(), 1, true}, monitor);
    std::vector<Ccalc> arriving = CalculatedNuclei().nuclei;
    ASSERT_GT(
        std::erase_if(arriving, [&](const Ccalc& entry) { return entry.GetOfBlock(first, BlockColTransmission) == 0; }),
        0u);
    ASSERT_EQ(CurvesOf(plot).size(), arriving.size());
    EXPECT_EQ(plot.panes[1].title, "intensity");
    const Curve& momenta = CurvesOf(plot).at(0);
    const int middle = momenta.GetCount() / 2;
    EXPECT_NEAR(momenta.y[middle] / MomentumFromEnergy(arriving[0], momenta.x[middle]), 1, 0.005);
}

TEST_F(BlockPlots, FissionDebugSplitsTheEnergies)
{
    Blocks().DeleteSpectrometer();
    CreateBlock(BlockKind::Drift);
    Projectile() = Cproj(92, 146, 92, 500, 1, IntensityUnit::pnA);
    Blocks().Target().material = Compound(82, 300, ThicknessUnit::MgCm2);
    Options().mechanism = Mechanism::CoulombFission;
    Options().MechanismMask = 1 << Mechanism::CoulombFission;
    SettingFragment().SetBareZN(52, 82);
    LineChanged();
    Calculate({52, 82}, {52, 82});
    const Plot plot = MakeBlockPlot({DebugFission, &Blocks().Stripper()}, monitor);
    for (int pane = 0; pane < 6; ++pane) ASSERT_EQ(CurvesOf(plot, pane).size(), 1u) << pane;
    for (int pane : {1, 2}) EXPECT_NEAR(Mean(CurvesOf(plot, pane)[0]) / Mean(CurvesOf(plot, 0)[0]), 1, 0.01);
    EXPECT_NEAR(Mean(CurvesOf(plot, 3)[0]), 0, 0.5);
}

// What the shapes lose at the slits is what the rates lose there.
TEST_F(BlockPlots, BehindASolenoidShapesAndRatesHaveTheSameOptics)
{
    Blocks().DeleteSpectrometer();
    auto& solenoid = *static_cast<BLOCK_Optic*>(CreateBlock(BlockKind::Solenoid));
    BLOCK& drift = *CreateBlock(BlockKind::Drift);
    drift.SetLength(1);
    Ca48Line::SetSlit(drift, 5);
    LineChanged();
    TuneForSettingFragment();
    ASSERT_TRUE(solenoid.IsTuned());
    Calculate({14, 14}, {14, 14});
    ASSERT_EQ(CalculatedNuclei().nuclei.size(), 1u);
    const double stored = CalculatedNuclei()[0].GetOfBlock(drift, BlockColXSpace);
    const Curve uncut = CurvesOf(MakeBlockPlot({X, &drift}, monitor), 1).at(0);
    EXPECT_NEAR(Moment(uncut, 0, -5, 5) / Area(uncut) / stored, 1, 0.03);

    Ccalc record = CalculatedNuclei()[0];
    TransmitNucleus(record, {.init = false});
    EXPECT_GT(std::abs(drift.planes[0].spaceFactor / stored - 1), 0.06)
        << "the optics of the setting fragment would do as well";
}

TEST_F(BlockPlots, ProductsOfASecondTargetBeginThere)
{
    auto& second = *static_cast<BLOCK_Compound_CS*>(FindBlockByLabel("W1"));
    second.SetProductionTarget(true);
    FindBlockByLabel("D4")->planes[0].slits.SetUsed(false);
    ResetSecondaryProductRange();
    LineChanged();
    Calculate({16, 26}, {15, 26});
    const auto& nuclei = CalculatedNuclei().nuclei;
    const size_t primary = std::ranges::count(nuclei, 0, &Ccalc::GetMechanism);
    ASSERT_LT(primary, nuclei.size());
    EXPECT_EQ(CurvesOf(Make(Energy, "D2"), 1).size(), primary);
    const Plot there = Make(Energy, "W1");
    for (int input : {0, 1}) EXPECT_EQ(CurvesOf(there, input).size(), primary);
    EXPECT_EQ(CurvesOf(there, 2).size(), nuclei.size());
    EXPECT_EQ(CurvesOf(Make(Energy, "D3"), 0).size(), nuclei.size());
}

TEST_F(BlockPlots, LimitCountsCurvesAndSumsAreWhole)
{
    HeavyLine line;
    for (BLOCK_D* dipole : line.dipoles) dipole->planes[0].slits.SetUsed(false);
    Calculate({80, 124}, {80, 122});
    Options().plotChargeMode = 2;
    Options().nDistributions = 2;
    const Plot plot = MakeBlockPlot({Energy, line.dipoles[3]}, monitor);
    ASSERT_EQ(CurvesOf(plot, 1).size(), 2u);
    for (const Curve& curve : CurvesOf(plot, 1)) {
        double sum = 0;
        int members = 0;
        for (const Ccalc& entry : CalculatedNuclei().nuclei)
            if (curve.legend.starts_with(entry.GetName(10))) sum += entry.Get(ColRate), ++members;
        EXPECT_GT(members, 2);
        EXPECT_NEAR(Area(curve) / sum, 1, 0.01) << curve.legend;
    }
}

// Each charge before the degrader has an entry for every charge behind it.
TEST_F(BlockPlots, ASumOfChargeStatesHoldsNoMoreIonsThanWereMade)
{
    HeavyLine line;
    for (BLOCK_D* dipole : line.dipoles) dipole->planes[0].slits.SetUsed(false);
    Calculate({80, 123}, {80, 123});
    Options().plotChargeMode = 2;
    const double made_pps = CalcRateAfterBlock(CalculatedNuclei()[0], Blocks().First());
    EXPECT_NEAR(Area(CurvesOf(MakeBlockPlot({Energy, line.dipoles[0]}, monitor), 0).at(0)) / made_pps, 1, 0.03);
    EXPECT_NEAR(Area(CurvesOf(MakeBlockPlot({X, Blocks().First()}, monitor), 0).at(0)) / made_pps, 1, 0.001);
}

TEST_F(BlockPlots, ChargeStatesInAGasShareTheIonsThatEnterIt)
{
    OpenExample("ar40_gasfilled.kpp");
    EnsureMainMechanismEnabled();
    Calculate(SettingFragment(), SettingFragment());
    const double entering_pps = CalcRateAfterBlock(CalculatedNuclei()[0], FindFirstTuned());
    const Plot plot = MakeChargeStatePlot(*FindFirstTuned(), monitor).value();
    double sum_pps = 0;
    for (const Curve& curve : CurvesOf(plot, 0)) sum_pps += curve.settingFragment ? Area(curve) : 0;
    EXPECT_NEAR(sum_pps / entering_pps, 1, 0.02);
}

TEST_F(BlockPlots, ChargeStatesStandApartAndLeaveNoTrace)
{
    HeavyLine line;
    Options().chargeStatesOn = 0;
    Calculate({80, 123}, {80, 123});
    Experiment().isModified = false;
    const std::string before = SortedText();
    const std::optional<Plot> plot = MakeChargeStatePlot(*line.dipoles[0], monitor);
    ASSERT_TRUE(plot);
    EXPECT_TRUE(plot->panes[0].axes.y.IsLog());
    std::vector<double> places;
    for (const Curve& curve : CurvesOf(*plot))
        if (curve.settingFragment) places.push_back(Mean(curve));
    std::ranges::sort(places);
    ASSERT_GT(places.size(), 2u);
    EXPECT_NEAR(places[1] - places[0], 30 * 100. / 79, 2) << "30 mm for each percent of the charge";
    EXPECT_GT(CurvesOf(*plot).size(), places.size()) << "the beam";

    ScriptedUser user;
    user.escapeAfter = 1;
    EXPECT_FALSE(MakeChargeStatePlot(*line.dipoles[1], *user.Watch("")));
    EXPECT_EQ(SortedText(), before);
    EXPECT_FALSE(Experiment().isModified);
}

// They all arrive, and none leaves.
TEST_F(BlockPlots, IonsThatStopShowWhereTheyArrive)
{
    auto& stopper = *static_cast<BLOCK_Compound*>(CreateBlock(BlockKind::Material));
    stopper.material = Compound(14, 100, ThicknessUnit::Mm);
    LineChanged();
    Calculate(SettingFragment(), SettingFragment());
    BLOCK* const before = stopper.GetPrevEnabled();
    const double arriving_pps = CalcRateAfterBlock(CalculatedNuclei()[0], &stopper);
    ASSERT_GT(arriving_pps, 1000);
    const Plot plot = MakeBlockPlot({Selection, &stopper}, monitor);
    for (int pane = 0; pane < 4; ++pane) {
        ASSERT_EQ(CurvesOf(plot, pane).size(), 1u) << pane;
        EXPECT_NEAR(Area(CurvesOf(plot, pane)[0]) / arriving_pps, 1, 0.01) << pane;
    }
    const Curve behind = CurvesOf(MakeBlockPlot({X, before}, monitor), 2).at(0);
    EXPECT_NEAR(Mean(CurvesOf(plot, 2)[0]), Mean(behind), 0.01);
    EXPECT_TRUE(CurvesOf(plot, 4).empty());

    const std::optional<Plot> charges = MakeChargeStatePlot(stopper, monitor);
    ASSERT_TRUE(charges);
    double sum_pps = 0;
    for (const Curve& curve : CurvesOf(*charges)) sum_pps += curve.settingFragment ? Area(curve) : 0;
    EXPECT_NEAR(sum_pps / arriving_pps, 1, 0.02);
}

TEST_F(BlockPlots, AWedgeThatEvensOutTheMomentaLeavesIonsWhereTheyAre)
{
    OpenExample("gas_cell.kpp");
    Calculate(SettingFragment(), SettingFragment());
    BLOCK* const wedge = Blocks().Last()->GetPrevEnabled();
    ASSERT_EQ(wedge->GetKind(), BlockKind::Wedge);
    const Plot plot = MakeBlockPlot({X, wedge}, monitor);
    const Curve before = CurvesOf(plot, 0).at(0), behind = CurvesOf(plot, 1).at(0);
    EXPECT_NEAR(Mean(behind), Mean(before), 0.5);
}

TEST_F(BlockPlots, ThinTargetGivesCrossSectionTimesAtoms)
{
    Blocks().Target().material.SetThickness(5, ThicknessUnit::MgCm2);
    const double sigma_mb = CalcProductionCrossSection(Ccalc(SettingFragment())).target;
    const std::optional<TargetDepthPlots> plots = MakeTargetDepthPlots(SettingFragment(), nullptr);
    ASSERT_TRUE(plots);
    EXPECT_EQ(SecondaryReactionMemory().GetSize(), 0) << "the memory of the rates";
    const Curve& primary = CurvesOf(plots->depth)[1];
    for (int i = 1; i < primary.GetCount(); ++i)
        EXPECT_NEAR(primary.y[i] / (sigma_mb * 1e-27 * primary.x[i] * 1e-3 / 9.012 * 6.022e23), 1, 0.005);

    ASSERT_TRUE(plots->parents);
    double secondary = 0;
    for (const MapCell& cell : std::get<CellMap>(plots->parents->panes[0].content).cells) secondary += cell.value;
    EXPECT_NEAR(secondary / CurvesOf(plots->depth)[2].y.back(), 1, 0.02);
    EXPECT_THAT(plots->contributions, testing::ContainsRegex("particle\n +48Ca[^\n]*beam\n")) << "the largest first";
}

// One region of abrasion-fission makes only a part of a fragment, so plots and file name it.
TEST_F(BlockPlots, OutputOfATargetNamesTheRegionOfFission)
{
    OpenExample("u238_fission.kpp");
    Options().mechanism = Mechanism::AbrasionFissionMiddle;
    const std::optional<TargetDepthPlots> plots = MakeTargetDepthPlots(Celement(50, 70), nullptr);
    ASSERT_TRUE(plots && plots->parents);
    for (const std::string& text : {plots->depth.lines[0], plots->parents->lines[0], plots->contributions})
        EXPECT_THAT(text, HasSubstr("Abrasion-Fission (Mid Ex)"));
}

}  // namespace
