/*
 * Checks depth curves, charge plots and isomeric gamma lines against independent figures: a random
 * sample, the rates of the calculation itself, or half-life arithmetic. A typical test changes the
 * line, tunes it, lets Calculate fill the shared list of calculated nuclei, and compares the
 * curves of a plot with that list. The list, the options and the blocks are reached through global
 * accessors, so a test that calculates twice clears the list in between. New blocks need their
 * result columns rebuilt before the calculation.
 */
#include "beamline/blocks/block_delay.h"
#include "beamline/calcblock.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/momentumconversion.h"
#include "studies/chains/chainsetup.h"
#include "studies/distributions/blockplot.h"
#include "studies/stopping/chargeplots.h"
#include "studies/stopping/gammaspectrum.h"
#include "studies/stopping/rangeplot.h"
#include "transport/area.h"
#include "transport/gammalines.h"
#include "transport/implantation.h"
#include "transport/registry.h"

#include <gmock/gmock.h>

#include <numeric>
#include <random>

namespace {

// Integrates by the trapezoidal rule, so the points may be unevenly spaced, and applies the weight
// of the curve at the end. Points (0, 1) and (2, 3) with weight 5 give 4 x 5 = 20. A curve with
// fewer than two points has area 0.
double Area(const Curve& curve)
{
    double area = 0;
    for (int i = 1; i < curve.GetCount(); ++i) area += (curve.x[i] - curve.x[i - 1]) * (curve.y[i] + curve.y[i - 1]) / 2;
    return area * curve.weight;
}

struct Stopping : ChainPlots {
    // Returns a reference to the block in the line, so a test can still change its slits or
    // thickness. The cast relies on BlockKind::Material creating a BLOCK_Compound.
    static BLOCK_Compound& AddStopper(double thickness_mm)
    {
        auto& block = static_cast<BLOCK_Compound&>(*CreateBlock(BlockKind::Material));
        block.material = Compound(14, thickness_mm, ThicknessUnit::Mm);
        ResultColumns().Rebuild();
        return block;
    }
    // Both corners of the area are the same nucleus, so just this one is calculated, though it may
    // give several entries when charge states are on.
    void Calculate(int Z, int N) { CalcArea(Celement(Z, N), Celement(Z, N), monitor); }

    RunMonitorThatNeverStops monitor;
};

}  // namespace

TEST_F(Stopping, ABroadSpectrumStopsWhereItsRaysDo)
{
    const Celement ion(16, 26);
    const Compound silicon(14, 6, ThicknessUnit::Mm);
    distribution energies(50, 150, 64), momenta(0, 1, 64);
    energies.AddConstant(1);
    ConvertEnergyToMomentumDistribution(ion, energies, momenta);
    const ImplantationDepths depths(ion, momenta, silicon, StragglingMethod::SumOfGaussians);

    // The fixed seed keeps the sample the same from run to run. With 50000 rays the statistical
    // error of the stopped fraction is about 0.002, well inside the tolerance of 0.01 below.
    std::mt19937 random(1);
    constexpr int rays = 50000;
    double sum = 0, squares = 0, stopped = 0;
    for (int i = 0; i < rays; ++i) {
        const double energy = std::uniform_real_distribution(50.0, 150.0)(random);
        // Each ray draws its energy first and then a depth around the range for that energy. The
        // ranges are in mg/cm2, and 1 mm of a material of density 1 g/cm3 is 100 mg/cm2, hence the
        // divisor.
        const double depth_mm = std::normal_distribution(GetRange(ion, energy, silicon), GetRangeStraggling(ion, energy, silicon))(random) /
                                (100 * silicon.GetDensity());
        sum += depth_mm, squares += depth_mm * depth_mm, stopped += depth_mm < 6;
    }
    distribution shape(depths.GetLowest(), depths.GetHighest(), 512);
    // 512 steps have 513 points, so the last index is included.
    for (int i = 0; i <= 512; ++i) shape.SetValueAt(i, depths.GetDensity(shape.GetBinX(i)));
    const double mean = sum / rays, width = std::sqrt(squares / rays - mean * mean);
    EXPECT_NEAR(shape.Integral(), 1, 0.005);
    EXPECT_NEAR(shape.GetMean(), mean, 0.01 * mean);
    EXPECT_NEAR(shape.GetSigma(), width, 0.01 * width);
    EXPECT_NEAR(depths.GetFractionBelow(6), stopped / rays, 0.01);
    // This tests the sample, not the depths: if nearly all or none of the rays stopped within 6
    // mm, the comparison of fractions above would prove little.
    EXPECT_NEAR(stopped / rays, 0.5, 0.3) << "the layer ends within the spectrum";
}

TEST_F(Stopping, TheAreaOfARangeCurveIsTheRateOfWhatStops)
{
    BLOCK_Compound& stopper = AddStopper(20);
    Calculate(16, 26);
    const double rate = CalculatedNuclei()[0].Get(ColRate);
    const Curve all = CurvesOf(MakeRangeDistributionPlot(stopper, 1, monitor).value()).at(0);
    EXPECT_NEAR(Area(all), rate, 0.01 * rate);
    EXPECT_EQ(all.legend, "$42$S: 100.0%");

    // The detector covers one half of the beam.
    stopper.planes[0].slits.SetSlits(0, 50, true);
    // The edge at 0 cuts the centred beam in the middle, which is why half the rate is expected.
    // The list is cleared next so that entry 0 is the one calculated with these slits.
    stopper.planes[0].slits.SetUsed(true);
    ClearCalculatedNuclei();
    Calculate(16, 26);
    EXPECT_NEAR(Area(CurvesOf(MakeRangeDistributionPlot(stopper, 1, monitor).value()).at(0)), rate / 2, 0.05 * rate);
    // The arriving rate is compared with the full rate from before the slits were used, not with
    // the half that hits the detector.
    const Implantation fresh = CalcImplantationDepthDistribution(stopper, Ccalc(SettingFragment()), false);
    EXPECT_NEAR(fresh.arriving_pps, rate, 0.01 * rate);
    EXPECT_NEAR(fresh.fraction, 1, 1e-6);

    EXPECT_EQ(CalcImplantationDepthDistribution(stopper, Ccalc(Creglage(6, 4)), false).fraction, 0) << "10C never arrives";
    // No new calculation is needed: the plot takes the thickness from the block when it is made.
    // It still has a value, only without curves.
    stopper.material.SetThickness(0.3, ThicknessUnit::Mm);
    EXPECT_TRUE(CurvesOf(MakeRangeDistributionPlot(stopper, 1, monitor).value()).empty()) << "all fly through";
}

TEST_F(Stopping, RangeCurvesAreThoseOfTheNucleiThatStop)
{
    OpenExample("ca48_identification.kpp");
    CalcArea(Celement(20, 30), Celement(6, 6), monitor);
    auto& detector = static_cast<BLOCK_Compound&>(*FindBlockByLabel("M3"));
    std::vector<double> stopping_pps;
    // A transmission of 0 through the detector marks the entries that end in it. Their rate is
    // taken with the losses of the detector itself left out, otherwise nothing would remain to
    // compare.
    for (const Ccalc& entry : CalculatedNuclei().nuclei)
        if (entry.GetOfBlock(detector, BlockColTransmission) == 0)
            stopping_pps.push_back(CalcRateAfterBlock(entry, &detector));
    // There must be far more candidates than the 20 curves allowed below, so that the limit really
    // selects. The descending sort then puts the expected ones in front for the sum.
    ASSERT_GT(stopping_pps.size(), 60u);
    std::ranges::sort(stopping_pps, std::greater());
    const int count = 20;
    Options().nDistributions = count;

    const std::vector<Curve> curves = CurvesOf(MakeRangeDistributionPlot(detector, 100, monitor).value());
    EXPECT_EQ(curves.size(), size_t(count));
    double sum_pps = 0;
    for (const Curve& curve : curves) sum_pps += Area(curve);
    const double strongest_pps = std::accumulate(stopping_pps.begin(), stopping_pps.begin() + count, 0.0);
    EXPECT_NEAR(sum_pps / strongest_pps, 1, 0.05);

    // Reads the remark that the plot puts into the title of its first pane; for M3 there is
    // nothing to remark.
    const auto note = [&](const char* block) {
        auto& material = static_cast<BLOCK_Compound&>(*FindBlockByLabel(block));
        return MakeRangeDistributionPlot(material, 1, monitor)->panes[0].title;
    };
    EXPECT_EQ(note("M3"), "");
    EXPECT_THAT(note("M1"), testing::HasSubstr("missing")) << "two dipoles follow";

    // With this option off the plot is confined to the current nucleus, here 17 + 27 = 44Cl, out
    // of the list already calculated.
    Options().plotAllIsotopes = 0;
    CurrentNucleus().SetBareZN(17, 27);
    const std::vector<Curve> one = CurvesOf(MakeRangeDistributionPlot(detector, 1, monitor).value());
    ASSERT_EQ(one.size(), 1u);
    EXPECT_THAT(one[0].legend, testing::StartsWith("$44$Cl"));
}

TEST_F(Stopping, BehindASolenoidRangesAndRatesHaveTheSameOptics)
{
    Blocks().DeleteSpectrometer();
    CreateBlock(BlockKind::Solenoid);
    CreateBlock(BlockKind::Drift)->SetLength(1);
    BLOCK_Compound& stopper = AddStopper(40);
    stopper.planes[0].slits.SetSlits(-5, 5, true);
    stopper.planes[0].slits.SetUsed(true);
    RecalculateOptics();
    TuneForSettingFragment();
    Calculate(14, 14);
    ASSERT_EQ(CalculatedNuclei().nuclei.size(), 1u);
    const Ccalc& silicon = CalculatedNuclei()[0];
    // A solenoid couples the horizontal and vertical motion, so the share that passes the slits of
    // 5 on either side depends on the rotated beam. The transmission and the depth curve must
    // agree on that share.
    const double entering = CalcRateAfterBlock(silicon, &stopper) * silicon.GetOfBlock(stopper, BlockColXSpace);
    EXPECT_NEAR(Area(CurvesOf(MakeRangeDistributionPlot(stopper, 1, monitor).value()).at(0)) / entering, 1, 0.02);
}

TEST_F(Stopping, RangeCurvesHoldTheRatesOfOtherReactionsAndOfEachChargeState)
{
    for (const char* example : {"kr86_fusion.kpp", "li7_two_body.kpp", "pb208_charges.kpp"}) {
        SCOPED_TRACE(example);
        ClearCalculatedNuclei();
        OpenExample(example);
        EnsureMainMechanismEnabled();
        BLOCK_Compound& stopper = AddStopper(500);
        Calculate(SettingFragment().GetZ(), SettingFragment().GetN());
        const std::vector<Curve> curves = CurvesOf(MakeRangeDistributionPlot(stopper, 3, monitor).value());
        ASSERT_FALSE(curves.empty());
        std::vector<double> rates;
        for (const Ccalc& entry : CalculatedNuclei().nuclei) rates.push_back(entry.Get(ColRate));
        // Mirrors the order of the curves: the first entry keeps its place and the others follow
        // by falling rate. Rates 3, 5, 9 become 3, 9, 5.
        std::sort(rates.begin() + 1, rates.end(), std::greater());    // behind the setting fragment
        for (size_t i = 0; i < curves.size(); ++i) EXPECT_NEAR(Area(curves[i]) / rates[i], 1, 0.02) << curves[i].legend;
    }
}

// Between open slits 200Pt comes in hundreds of combinations of charges, and with it far more of the beam.
TEST_F(Stopping, TheStrongestIonsHaveCurvesBesideAllChargesOfTheSettingFragment)
{
    OpenExample("pb208_charges.kpp");
    // Ions can change charge in each added layer, which multiplies the combinations. The charge
    // sections are assigned after all material is in place, and before the columns, optics and
    // tuning that follow.
    for (BLOCK_Optic* behind : {FindFirstTuned(), FindSecondTuned()})
        static_cast<BLOCK_Compound&>(*CreateBlock(BlockKind::Material, "", behind)).material =
            Compound(13, 40, ThicknessUnit::MgCm2);
    for (BLOCK* block = Blocks().First(); block; block = block->GetNext())
        for (BLOCK_Component& plane : block->planes) plane.slits.SetUsed(false);
    BLOCK_Compound& stopper = AddStopper(60);
    AssignChargeSections();
    ResultColumns().Rebuild();
    RecalculateOptics();
    TuneForSettingFragment();
    Calculate(78, 122);
    // The beam nucleus joins the 200Pt entries in the same list, so the strongest ion is sought
    // among both.
    CurrentNucleus().SetBare(Projectile());
    CalcNucleusAllMechanisms(monitor);
    const auto ofSetting = [](const Ccalc& entry) { return entry.IsSameNucleus(SettingFragment()); };
    // The setting fragment alone must exceed the limit on curves; only then could its charges
    // crowd out a stronger ion.
    ASSERT_GT(std::ranges::count_if(CalculatedNuclei().nuclei, ofSetting), Options().nDistributions);
    double strongest_pps = 0;
    for (const Ccalc& entry : CalculatedNuclei().nuclei) strongest_pps = std::max(strongest_pps, entry.Get(ColRate));
    for (const Plot& plot : {MakeRangeDistributionPlot(stopper, 1000, monitor).value(),
                             MakeBlockPlot({BlockPlotKind::X, FindLastTuned()}, monitor)}) {
        const std::vector<Curve> curves = CurvesOf(plot);
        double drawn_pps = 0;
        for (const Curve& curve : curves) drawn_pps = std::max(drawn_pps, Area(curve));
        EXPECT_NEAR(drawn_pps / strongest_pps, 1, 0.02) << plot.title;
        EXPECT_THAT(curves.at(0).legend, testing::StartsWith("$200$Pt"));
    }
}

TEST_F(Stopping, FractionsOfAllChargesGiveTheMeanCharge)
{
    const Creglage fragment(16, 26);
    Options().NP = 256;    // the same energies in both plots
    SetDistributionPoints(256);
    for (int model : {0, 1, 5}) {
        Options().chargeModel = model;
        const std::vector<Curve> fractions = CurvesOf(MakeChargeDistributionPlot(Blocks().Target(), fragment));
        // The curve for model m stands at index m + 1, so model 5 is read from index 6. Making
        // this plot must leave the selected model as it was, which the next check confirms.
        const Curve mean = CurvesOf(MakeAverageChargePlot(Blocks().Target(), fragment)).at(1 + model);
        EXPECT_EQ(Options().chargeModel, model);
        ASSERT_EQ(fractions.at(0).legend, "E-Distr.");
        for (int i = 2; i < mean.GetCount(); ++i) {
            double sum = 0, charge = 0;
            // Curve 0 is the energy distribution, so charges start at k = 1 with bare sulphur, 17
            // - 1 = 16, and fall by one per curve. Percentages of 50 at k = 1 and k = 2 give a
            // mean charge of 15.5.
            for (size_t k = 1; k < fractions.size(); ++k) sum += fractions[k].y[i], charge += (17.0 - k) * fractions[k].y[i] / 100;
            EXPECT_NEAR(sum, 100, 0.2) << mean.x[i] << " MeV/u, model " << model;
            EXPECT_NEAR(charge, mean.y[i], 0.1) << mean.x[i] << " MeV/u, model " << model;
        }
    }
    // The energies of the nucleus before are not those of one that stays in the target.
    Blocks().Target().material.SetThickness(50000, ThicknessUnit::MgCm2);
    EXPECT_NE(CurvesOf(MakeChargeDistributionPlot(Blocks().Stripper(), fragment)).at(0).legend, "E-Distr.");
}

TEST_F(Stopping, TheEnergyBehindALayerIsThatOfTheIonHoweverRareItsCharge)
{
    OpenExample("pb208_charges.kpp");
    const auto describe = [](int charge) {
        Creglage platinum(78, 122);
        platinum.SetAllCharges(charge);
        // The title of the second pane states the energy behind the layer. Comparing whole titles
        // makes any difference between the two charges visible.
        return MakeChargeDistributionPlot(Blocks().Target(), platinum).panes.at(1).title;
    };
    EXPECT_EQ(describe(50), describe(76));
}

// 54Fe has an isomer of 0.36 us. Unreacted beam has not.
TEST_F(Stopping, TheBeamCarriesNoIsomers)
{
    Projectile() = Cproj(26, 28, 26, 140, 1, IntensityUnit::pnA);
    SettingFragment().SetBareZN(26, 28);
    TuneForSettingFragment();
    Calculate(26, 28);
    // 1 pnA is about 6.2e9 particles per second. Without this check an empty gamma list could just
    // mean that no beam arrived.
    ASSERT_GT(CalculatedNuclei().rateSum, 1e9);
    EXPECT_TRUE(ListGammaLines().empty());
}

// 43S from the target and from a second one in the middle of the line, half as old at the detector.
TEST_F(Stopping, IsomersLiveFromWhereTheyAreMade)
{
    SettingFragment().SetBareZN(16, 27);
    TuneForSettingFragment();
    BLOCK* wedge = Blocks().Stripper().GetNext();
    while (wedge->GetKind() != BlockKind::Wedge) wedge = wedge->GetNext();
    static_cast<BLOCK_Compound_CS*>(wedge)->SetProductionTarget(true);
    // Enters a handmade record for one mechanism and returns the level of the first gamma line. It
    // does not clear the list, so a later call sees the earlier records too.
    const auto arrive = [](int mechanism, double rate_pps) {
        Options().mechanism = mechanism;
        Ccalc record(SettingFragment());
        record.Put(ColRate, rate_pps);
        AddCalculatedNucleus(record);
        UpdateTotals(record);
        return ListGammaLines().at(0).level;
    };
    // The order matters: the second call adds rate 3 to the rate 1 already listed, giving the
    // mixture. After clearing, the same record alone gives the pure secondary value, and the
    // mixture must be their mean weighted 1 to 3.
    const IsomerLevel primary = arrive(Mechanism::Fragmentation, 1), mixed = arrive(MechanismSecondaryTarget, 3);
    ClearCalculatedNuclei();
    const IsomerLevel secondary = arrive(MechanismSecondaryTarget, 3);
    EXPECT_NEAR(secondary.flightTime_us / primary.flightTime_us, 0.5, 0.05);
    EXPECT_NEAR(mixed.decayFraction, (primary.decayFraction + 3 * secondary.decayFraction) / 4, 1e-9);
}

// 43S lives 415 ns in its isomer. The ground state of 260 ms hardly notices the wait.
TEST_F(Stopping, IsomersDecayWhileTheyWaitInADelayBlock)
{
    SettingFragment().SetBareZN(16, 27);
    auto& delay = static_cast<BLOCK_Delay&>(*CreateBlock(BlockKind::Delay));
    ResultColumns().Rebuild();
    TuneForSettingFragment();
    // A wait of 0 switches the delay off and serves as the reference. The regions hold seconds, so
    // 830 ns is stored as 8.3e-7.
    const auto countGammas = [&](double wait_ns) {
        delay.time.use = wait_ns > 0;
        for (EfficiensyRegion& region : delay.time.regions) region.value = 1e-9 * wait_ns;
        ClearCalculatedNuclei();
        Calculate(16, 27);
        return ListGammaLines().at(0).GetRate();
    };
    // 830 ns are two half-lives, leaving one quarter. The wait counts in full as the ion's own
    // time; shortened by a Lorentz factor of 1.118 it would leave 0.29.
    EXPECT_NEAR(countGammas(830) / countGammas(0), 0.25, 0.005);
}

TEST_F(Stopping, AGammaPeakHoldsTheRateOfItsTable)
{
    // 43S: 320 keV, 0.415 microseconds
    SettingFragment().SetBareZN(16, 27);
    TuneForSettingFragment();
    Calculate(16, 27);
    const std::vector<GammaLine> lines = ListGammaLines();
    ASSERT_FALSE(lines.empty());
    const std::vector<Curve> curves = CurvesOf(MakeIsomericGammaPlot());
    // The plot has one curve more than there are lines, and for 42S below only that extra one
    // remains.
    ASSERT_EQ(curves.size(), lines.size() + 1);
    EXPECT_NEAR(Area(curves[0]), lines[0].GetRate(), 0.001 * lines[0].GetRate());
    const Celement other(16, 26);
    EXPECT_EQ(CurvesOf(MakeIsomericGammaPlot(&other)).size(), 1u);

    // 35 m at about 4.2 Tm: beta gamma = 0.50, so 233 ns pass for the ion and 261 ns in the laboratory.
    const IsomerLevel& level = lines[0].level;
    // Inverts the decay law: the surviving fraction is 2^(-t/T), so a fraction of 0.678 with T =
    // 0.415 us gives t = 0.233 us. The ratio checked last is the Lorentz factor, sqrt(1 + 0.50^2)
    // = 1.118.
    const double proper_us = -std::log2(level.decayFraction) * level.halfLife_us;
    EXPECT_NEAR(proper_us, 0.233, 0.008);
    EXPECT_NEAR(level.flightTime_us / proper_us, 1.118, 0.01);
}
