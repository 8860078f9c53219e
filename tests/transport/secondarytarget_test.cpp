// Fragments that react again in a material down the line.

#include "ca48line.h"
#include "reactions/epax.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

// 42S behind the second dipole hits a second target of beryllium instead of the degrader; the rest of the line is set for
// what it makes there.
struct TwoTargets {
    Ca48Line line{450};
    BLOCK_Compound_CS& second;

    explicit TwoTargets(int method) : second(*line.wedge)
    {
        second.material = Compound(4, 200, ThicknessUnit::MgCm2);
        second.material.SetDefect(0, true);
        line.wedge->SetProfileMode(WedgeProfile::Homogeneous);
        second.SetProductionTarget(true);
        SecTargetOptions& settings = Settings().secTarget;
        settings.method = method;
        settings.NP2 = 32;
        settings.threshold = 1e-6;
        ResetSecondaryProductRange();
        AssignChargeSections();
        ResultColumns().InitTable();
        RecalculateOptics();
        TuneForSettingFragment();
        line.SetSlit(*line.dipoles[3], 45);
        ClearCalculatedNuclei();
        Calculate(16, 26, 0);
    }

    static void Calculate(int Z, int N, int mechanism)
    {
        RunMonitorThatNeverStops monitor;
        Options().mechanism = mechanism;
        CurrentNucleus().SetBareZN(Z, N);
        CalcNucleusTransmission(monitor);
        Options().mechanism = 0;
    }
};

// Their number by hand, and their energy: made at the entrance or at the exit, they have lost what each of them loses.
TEST(SecondaryTarget, MakesLighterNuclei)
{
    for (const int method : {0, 1, 2}) {
        SCOPED_TRACE("method " + std::to_string(method));
        TwoTargets set(method);
        const Ccalc& sulphur = CalculatedNuclei()[0];
        ProductionTarget& there = CalculatedNuclei().productionTargets[0];
        ASSERT_EQ(there.parents.size(), 1u);
        const P2calc& parent = there.parents[0];
        const double arriving = CalcRateAfterBlock(sulphur, &set.second, true);
        EXPECT_NEAR(parent.rate_pps, arriving, 1e-6 * arriving);
        EXPECT_EQ(parent.productCount, static_cast<int>(there.products.size()));

        const Celement silicon(14, 24);
        D2calc* const product = FindD2calcForNucleus(there.products, silicon);
        ASSERT_NE(product, nullptr);
        product->ComputeTotal(false);
        const double sigma = EpaxTable(EPAX_215, 16, 42, 9.0122).Get(14, 38);
        const double atoms = 0.2 / 9.0122 * 6.02214e-4;    // per mb
        EXPECT_NEAR(product->crossSection_mb, sigma, 1e-3 * sigma);
        EXPECT_NEAR(product->rate_pps, parent.rate_pps * sigma * atoms, 2e-3 * product->rate_pps);

        const double E = parent.energyIn_MeVu;
        const double early = GetEnergyAfterLayer(silicon, E, set.second.material, 200);
        const double late = GetEnergyAfterLayer(Celement(16, 26), E, set.second.material, 200);
        EXPECT_NEAR(product->energy_MeVu, (early + late) / 2, 0.1);
        EXPECT_EQ(FindD2calcForNucleus(there.products, Celement(16, 26)), nullptr);    // the parent is no product

        // The reaction adds the width by Goldhaber for the four nucleons that are removed, the depth that of a rectangle.
        const double p = MomentumFromEnergy(silicon, early), width = GammaFromEnergy(early) * 90 * std::sqrt(38 * 4 / 41.0);
        const double ofReaction = EnergyFromMomentum(silicon, p + width) - early;
        const double expected = std::hypot(std::hypot(ofReaction, parent.energyInSpread_MeVu), (late - early) / std::sqrt(12));
        if (method == 0) {
            EXPECT_NEAR(product->energyWidth_MeVu, expected, 0.05 * expected);
        }
    }
}

// From the second target to the end: all of them through an open line, and a Gaussian through a slit.
TEST(SecondaryTarget, ProductsFlyOn)
{
    for (const int method : {0, 1, 2}) {
        SCOPED_TRACE("method " + std::to_string(method));
        TwoTargets set(method);
        const Celement silicon(14, 24);
        D2calc& product = *FindD2calcForNucleus(CalculatedNuclei().productionTargets[0].products, silicon);
        product.ComputeTotal(false);
        const double p = MomentumFromEnergy(silicon, product.energy_MeVu);
        BLOCK_D* const* const behind = set.line.dipoles + 2;
        for (int i = 0; i < 2; ++i) behind[i]->SetBrho(BrhoFromMomentum(p, 14));
        RecalculateOptics();

        behind[1]->planes[0].slits.SetUsed(false);
        set.Calculate(14, 24, MechanismSecondaryTarget);
        ASSERT_EQ(CalculatedNuclei().nuclei.size(), 2u);
        EXPECT_NEAR(CalculatedNuclei()[1].Get(ColRate), product.rate_pps, 1e-3 * product.rate_pps);
        const double spread = (MomentumFromEnergy(silicon, product.energy_MeVu + product.energyWidth_MeVu) - p) / p;
        EXPECT_NEAR(behind[0]->momentumIn.GetSigma() / p, spread, 0.08 * spread);

        RemoveCalculatedNucleus(silicon);
        behind[1]->planes[0].slits.SetUsed(true);
        set.Calculate(14, 24, MechanismSecondaryTarget);
        const double width_mm = 60 * 100 * spread;    // both dipoles add up to 60 mm/%
        EXPECT_NEAR(CalculatedNuclei()[1].Get(ColRate) / product.rate_pps, std::erf(45 / width_mm * M_SQRT1_2), 0.05);
    }
}

// At the end of an achromatic line the parents stand in lines a tenth of a millimetre wide, centimetres apart. 41S has the
// energy that its parents leave it, weighted with their rates, and a dipole set for it passes it.
TEST(SecondaryTarget, ParentsSideBySideMakeOneProduct)
{
    for (const int method : {0, 1, 2}) {
        SCOPED_TRACE("method " + std::to_string(method));
        Ca48Line line;
        line.SetSlit(*line.dipoles[3], 40);
        auto& second = static_cast<BLOCK_Compound_CS&>(*CreateBlock(BlockKind::Material));
        second.material = Compound(4, 500, ThicknessUnit::MgCm2);
        second.SetProductionTarget(true);
        auto& behind = static_cast<BLOCK_D&>(*CreateBlock(BlockKind::Dipole));
        behind.matrix.SetUnit();
        behind.matrix(0, 5) = 10;
        for (BLOCK* block : {static_cast<BLOCK*>(&second), static_cast<BLOCK*>(&behind)})
            for (BLOCK_Component& plane : block->planes) plane.slits.SetUsed(false);
        Settings().secTarget.method = method;
        Settings().secTarget.threshold = 1e-9;
        ResetSecondaryProductRange();
        AssignChargeSections();
        ResultColumns().InitTable();
        RecalculateOptics();
        ClearCalculatedNuclei();
        for (const Celement& parent : {Celement(17, 27), Celement(17, 26), Celement(16, 26)})
            TwoTargets::Calculate(parent.GetZ(), parent.GetN(), Mechanism::Fragmentation);

        const Celement sulphur(16, 25);
        const ProductionTarget& there = CalculatedNuclei().productionTargets[0];
        ASSERT_EQ(there.parents.size(), 3u);
        const D2calc* const product = FindD2calcForNucleus(CalculatedNuclei().productionTargets[0].products, sulphur);
        ASSERT_TRUE(product);
        double energy_MeVu = 0, rate_pps = 0;
        for (const P2D& link : product->links) {
            const Celement& parent = *link.parent;
            const double early = GetEnergyAfterLayer(sulphur, link.parent->energyIn_MeVu, second.material, 500);
            const double late = GetEnergyAfterLayer(parent, link.parent->energyIn_MeVu, second.material, 500);
            energy_MeVu += link.rate_pps * (early + late) / 2;
            rate_pps += link.rate_pps;
        }
        energy_MeVu /= rate_pps;
        behind.SetBrho(BrhoFromEnergy(energy_MeVu, sulphur.GetIonMass(16), 16));
        line.SetSlit(behind, 45);
        // Where positions and energies are known together, some ions stand so far aside that the slit takes them.
        double passing_pps = method == DispersionMethod ? 0 : rate_pps;
        for (const P2D& link : product->links) {
            if (method != DispersionMethod) break;
            const distrFour& set = *link.transfer.set;
            const std::vector<double> ions = CountIons(set);
            const double all = std::accumulate(ions.begin(), ions.end(), 0.0), p0 = MomentumFromEnergy(sulphur, energy_MeVu);
            for (int i = 0; i < int(ions.size()); ++i) {
                const double E = set[e4E].GetValueAt(i), p = MomentumFromEnergy(sulphur, E);
                const double x = set[e4X].GetValueAt(i) + 1000 * (p / p0 - 1);
                const double width = 1000 * (MomentumFromEnergy(sulphur, E + set[e4Eu].GetValueAt(i)) - p) / p0 * M_SQRT2;
                passing_pps += link.rate_pps * ions[i] / all * (std::erf((45 - x) / width) + std::erf((45 + x) / width)) / 2;
            }
        }
        RecalculateOptics();
        TwoTargets::Calculate(16, 25, MechanismSecondaryTarget);
        EXPECT_NEAR(EnergyFromMomentum(sulphur, second.momentumOut.GetMean()) / energy_MeVu, 1, 0.005);
        EXPECT_NEAR(CalculatedNuclei()[3].Get(ColRate) / passing_pps, 1, 0.02);
    }
}

// The spot of the parents is that of their products, also where only its statistics are kept.
TEST(SecondaryTarget, ProductsStartWithTheSpotOfTheirParents)
{
    for (const int method : {0, 1}) {
        TwoTargets set(method);
        const auto width = [&](int plane) { return set.second.planes[plane].positionOut.GetSigma(); };
        const double x = width(0), y = width(1);
        set.Calculate(16, 25, MechanismSecondaryTarget);
        EXPECT_NEAR(width(0), x, 0.05 * x) << method;
        EXPECT_NEAR(width(1), y, 0.05 * y) << method;
    }
}

// Calculated one by one, the charges of parents and products add up to the same rate. What a parent becomes behind the
// second target makes no other parent of it.
TEST(SecondaryTarget, ChargeStatesAddUp)
{
    double made[2], arriving[2];
    for (const bool charges : {false, true}) {
        Ca48Line line(50);
        line.wedge->SetProfileMode(WedgeProfile::Homogeneous);
        line.wedge->SetProductionTarget(true);
        Projectile() = Cproj(92, 146, 86, 150, 1, IntensityUnit::pnA);
        Blocks().Target().material = Compound(4, 50, ThicknessUnit::MgCm2);
        Settings().secTarget.threshold = 1e-9;
        Options().rateThreshold = 1e-12;
        ResetSecondaryProductRange();
        for (BLOCK_D* dipole : line.dipoles) {
            dipole->planes[0].slits.SetSymmetricBounds(1e5);
            line.SetSlit(*dipole, 1e5);
        }
        Options().chargeStatesOn = charges;
        AssignChargeSections();
        SettingFragment().SetBareZN(90, 140);
        SettingFragment().SetAllCharges(charges ? 89 : 90);
        ResultColumns().InitTable();
        TuneForSettingFragment();
        ClearCalculatedNuclei();
        TwoTargets::Calculate(90, 140, Mechanism::Fragmentation);
        const double parents = CalculatedNuclei().rateSum;
        TwoTargets::Calculate(86, 134, MechanismSecondaryTarget);
        arriving[charges] = CalculatedNuclei().rateSum - parents;
        D2calc* const product = FindD2calcForNucleus(CalculatedNuclei().productionTargets[0].products, Celement(86, 134));
        ASSERT_NE(product, nullptr);
        made[charges] = product->SumRate();
    }
    EXPECT_GT(CalculatedNuclei().nuclei.size(), 20u);
    EXPECT_NEAR(made[1], made[0], 0.01 * made[0]);
    EXPECT_NEAR(arriving[1], arriving[0], 0.01 * arriving[0]);
}

TEST(SecondaryTarget, WhatIsRecorded)
{
    TwoTargets set(0);
    ProductionTarget& there = CalculatedNuclei().productionTargets[0];
    const size_t links = CountD2calcList(there.products);
    Ccalc again(Creglage(16, 26));
    again.SetResultsToOne();
    TransmitNucleus(again, {.store = true});    // is there already
    EXPECT_EQ(there.parents.size(), 1u);
    EXPECT_EQ(CountD2calcList(there.products), links);
    Ccalc other(Creglage(16, 25));
    other.SetResultsToOne();
    TransmitNucleus(other, {.store = true, .noProductionTargets = true});
    TransmitNucleus(other, {.store = false});
    EXPECT_EQ(there.parents.size(), 1u);

    // What no parent makes does not start, and without a second target nothing does.
    Ccalc calcium(Creglage(20, 20), MechanismSecondaryTarget);
    EXPECT_EQ(TransmitNucleus(calcium, {.store = true}), NoValue);
    calcium.SetMechanism(MechanismSecondaryTarget + 1);
    EXPECT_EQ(TransmitNucleus(calcium, {.store = true}), 0);
}
