#include "beamontarget.h"
#include "evaporation/abrasionfission.h"
#include "evaporation/fissioncompare.h"
#include "evaporation/fissioncs.h"
#include "nucdata/decay/fissionbarrier.h"
#include "platform/novalue.h"
#include "platform/user.h"

#include <cmath>

namespace {

FissionCS MakeYields(int Z, int A, double excitation_MeV, double crossSection_mb = 1)
{
    FissionCS yields(Celement(Z, A - Z), Mechanism::CoulombFission);
    yields.SetExcitationEnergy(excitation_MeV);
    yields.SetCrossSection(crossSection_mb);
    yields.ComputeZNYields();
    return yields;
}

// Mean over all fragments before they evaporate.
template <class Value>
double GetMean(const FissionCS& yields, Value value)
{
    const FissionCSmatrix& excited = yields.GetExcitedYields();
    double sum = 0, weights = 0;
    for (int Z = 0; Z <= excited.GetMaxZ(); Z++)
        for (int N = 0; N <= excited.GetMaxN(); N++) {
            const double weight = excited.GetValue(Z, N);
            if (weight <= 0) continue;
            sum += weight * value(Z, N);
            weights += weight;
        }
    return sum / weights;
}

}

// Two fragments for every fission, and together they are the nucleus again.
TEST_F(BeamOnTarget, FissionKeepsChargeAndMass)
{
    for (int oddEven : {0, 1})
        for (const auto& [Z, A] : {std::pair{92, 238}, {93, 237}, {82, 200}, {104, 256}})
            for (double E : {6., 15., 60., 200.}) {
                SCOPED_TRACE("Z " + std::to_string(Z) + ", E " + std::to_string(E));
                Options().OddEvenCorrections = oddEven;
                FissionCS yields = MakeYields(Z, A, E, 250);
                EXPECT_NEAR(yields.GetExcitedYields().GetSum(), 500, 0.01);    // without negligible ones
                EXPECT_NEAR(2 * GetMean(yields, [](int z, int) { return z; }), Z, 0.002);
                EXPECT_NEAR(2 * GetMean(yields, [](int, int n) { return n; }), A - Z, 0.002);

                // what evaporates is missing in the final fragments
                double final = 0, nucleons = 0, emitted = 0;
                for (int z = 1; z < Z; z++)
                    for (int n = 0; n < A - Z; n++) {
                        final += yields.GetYield(z, n);
                        nucleons += yields.GetYield(z, n) * (z + n);
                        emitted += yields.GetYield(z, n) * yields.GetNucleonsIn().GetValue(z, n);
                    }
                EXPECT_NEAR(final, 500, 0.01);
                EXPECT_NEAR((nucleons + emitted) / 250, A, 0.01);
                const double out = 2 * GetMean(yields, [&](int z, int n) { return yields.GetNucleonsOut().GetValue(z, n); });
                EXPECT_NEAR(out, emitted / 250, 0.02 * out + 0.05);
            }
}

// Neutrons of both fragments and the mean mass of the heavy one: Wagemans, The Nuclear Fission Process (1991). Too many
// neutrons would take the most exotic isotopes away.
TEST_F(BeamOnTarget, WellKnownFissions)
{
    struct Case { const char* what; int Z, A; double excitation_MeV, neutrons, heavyMass; };
    const Case cases[] = {{"235U + thermal neutron", 92, 236, 6.54, 2.42, 138.9},
                          {"239Pu + thermal neutron", 94, 240, 6.53, 2.88, 139.5},
                          {"252Cf, spontaneous", 98, 252, 0, 3.76, 143.5}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const FissionCS yields = MakeYields(c.Z, c.A, c.excitation_MeV);
        EXPECT_NEAR(2 * GetMean(yields, [&](int z, int n) { return yields.GetNeutronsOut().GetValue(z, n); }),
                    c.neutrons, 0.2);
        double mass = 0, weight = 0;
        for (int z = 1; z < c.Z; z++)
            for (int n = 1; n < c.A - c.Z; n++)
                if (2 * (z + n) > c.A) {
                    mass += yields.GetExcitedYields().GetValue(z, n) * (z + n);
                    weight += yields.GetExcitedYields().GetValue(z, n);
                }
        EXPECT_NEAR(mass / weight, c.heavyMass, 2.6);
    }
}

// TXE = (a1 + a2) (f Q)^2 + E*, with nothing on top and no more than the split sets free.
TEST_F(BeamOnTarget, ExcitationByTheQValue)
{
    Options().FisTXEmethod = 1;
    double neutrons = 0;
    for (double f : {0.002, 0.003, 0.004, 0.005, 0.006}) {
        Options().Fis_f = f;
        const FissionCS yields = MakeYields(92, 236, 6.54);
        const double more = 2 * GetMean(yields, [&](int z, int n) { return yields.GetNeutronsOut().GetValue(z, n); });
        EXPECT_GT(more, neutrons + 0.2) << f;
        neutrons = more;
    }
    // 236U -> 96Sr + 140Xe: Q = 42.45 + 72.93 + 72.99 MeV, a = 9.00 + 12.78 per MeV
    for (const auto& [f, total_MeV] : {std::pair{0.002, 9.63}, {0.2, 194.9}}) {
        Options().Fis_f = f;
        const FissionCS::Shares shares = MakeYields(92, 236, 6.54).ShareFragmentExcitation(Celement(38, 58));
        EXPECT_NEAR(shares.fragment_MeV + shares.partner_MeV, total_MeV, 0.05) << f;
    }
}

// Single isotopes of the fission of 235U by thermal neutrons, in percent of all fissions: England and Rider, LA-UR-94-3106
// (1994). They tell whether the rare neutron-rich ones come out, for which people build fission beams.
TEST_F(BeamOnTarget, IsotopesOfThermalFission)
{
    struct Case { const char* what; int Z, A; double percent, factor; };
    const Case cases[] = {{"90Kr", 36, 90, 4.4, 3}, {"94Sr", 38, 94, 4.5, 3}, {"100Zr", 40, 100, 5.0, 3},
                          {"130Sn", 50, 130, 1.1, 3}, {"132Sn", 50, 132, 0.6, 3}, {"134Te", 52, 134, 6.2, 3},
                          {"138Xe", 54, 138, 4.8, 3}, {"140Xe", 54, 140, 3.5, 4}, {"144Ba", 56, 144, 4.0, 4}};
    FissionCS yields = MakeYields(92, 236, 6.54, 100);
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_GT(yields.GetYield(c.Z, c.A - c.Z), c.percent / c.factor);
        EXPECT_LT(yields.GetYield(c.Z, c.A - c.Z), c.percent * c.factor);
    }
}

// The field of lead excites 238U as gamma rays do. Chains of photofission, in percent: Jacobs et al., PRC 19 (1979) 422.
TEST_F(BeamOnTarget, UraniumOnLeadFissionsAsWithGammaRays)
{
    SetBeam(92, 146, 750);
    SetTarget(82, 208);
    CachedFission model;
    ASSERT_TRUE(BuildCoulombFissionCS(model));
    const std::vector<double>& chains = model.yields->GetMassYields();
    const struct { int A; double percent; } cases[] = {{91, 4.0}, {95, 5.2}, {99, 6.0}, {133, 6.7}, {140, 5.7}, {143, 4.4}, {147, 2.3}};
    for (const auto& c : cases) {
        const double percent = 100 * chains[c.A] / model.yields->GetCrossSection();
        EXPECT_GT(percent, c.percent / 2.5) << c.A;
        EXPECT_LT(percent, c.percent * 2.5) << c.A;
    }
}

// 78Ni from 238U on beryllium at 750 MeV/u: 0.3 nb, the rarest fragment that was measured (Engelmann et al., Z. Phys. A352
// (1995) 351).
TEST_F(BeamOnTarget, RarestFragmentOfUraniumOnBeryllium)
{
    SetBeam(92, 146, 750);
    SetTarget(4, 9);
    AF_FissileRegion& regions = AbrasionFissionRegions();
    ASSERT_TRUE(RunAbrasionFission(regions));
    double sum_mb = 0;
    for (int region = 0; region < 3; region++) {
        regions.TakeResultsFrom(region);
        sum_mb += FissionCrossSectionAbrasion(78, 28, region);
    }
    EXPECT_GT(sum_mb, 0.3e-6 / 5);
    EXPECT_LT(sum_mb, 0.3e-6 * 5);
}

// The light fragment has half a charge more than its share: Wahl, At. Data Nucl. Data Tables 39 (1988) 1. Without that the
// rarest neutron-rich fragments come out ten times too often.
TEST_F(BeamOnTarget, LightFragmentsHaveMoreThanTheirShareOfTheCharge)
{
    for (double E : {6.54, 90.}) {
        const FissionCS yields = MakeYields(92, 236, E);
        double excess = 0, weights = 0;
        for (int z = 28; z < 46; z++)
            for (int n = 40; z + n < 100; n++) {
                const double weight = yields.GetExcitedYields().GetValue(z, n);
                excess += weight * (z - (z + n) * 92 / 236.);
                weights += weight;
            }
        EXPECT_NEAR(excess / weights, 0.5, 0.2) << E;
    }
}

// Fragments below the limit are left out, not reported with what little reaches them from others.
TEST_F(BeamOnTarget, NegligibleFragmentsAreLeftOut)
{
    FissionCS rough = MakeYields(92, 238, 14);
    Options().FisCS_Global = 1e-14;
    FissionCS fine = MakeYields(92, 238, 14);
    for (int z = 26; z < 66; z++)
        for (int n = z; n < 100; n++) {
            if (rough.GetYield(z, n) <= 0) continue;
            EXPECT_GT(rough.GetYield(z, n), fine.GetYield(z, n) / 3) << "Z " << z << ", N " << n;
        }
}

TEST_F(BeamOnTarget, HotNucleiSplitInTheMiddle)
{
    const auto getValley = [](double aboveBarrier_MeV) {
        const FissionCS yields = MakeYields(92, 238, FissionBarrier(238, 92) + aboveBarrier_MeV);
        double middle = 0, heavy = 0;
        for (int z = 1; z < 92; z++) {
            middle += yields.GetExcitedYields().GetValue(z, 119 - z);
            heavy += yields.GetExcitedYields().GetValue(z, 138 - z);
        }
        return middle / heavy;
    };
    EXPECT_LT(getValley(2), 0.1);
    EXPECT_GT(getValley(60), 1.5);
}

TEST_F(BeamOnTarget, EvenChargesAreMoreFrequentInColdFission)
{
    const auto getEvenShare = [](double excitation_MeV) {
        FissionCS yields = MakeYields(92, 236, excitation_MeV);
        return GetMean(yields, [](int z, int) { return z % 2 == 0 ? 1 : -1; });
    };
    EXPECT_NEAR(getEvenShare(6.54), 0.237, 0.09);    // Wagemans, The Nuclear Fission Process (1991)
    EXPECT_LT(getEvenShare(30), 0.03);
    Options().OddEvenCorrections = 0;
    EXPECT_NEAR(getEvenShare(6.54), 0, 0.05);
}

TEST_F(BeamOnTarget, EscLeavesNoYields)
{
    struct Impatient : RunMonitor {
        void Report(double, const std::string&) override {}
        bool StopRequested() override { return true; }
    } monitor;
    SetBeam(92, 146, 1000);
    FissionCS yields(Projectile(), Mechanism::CoulombFission);
    EXPECT_FALSE(yields.ComputeZNYields(2, 200, &monitor));
    CachedFission& model = FissionYieldModels(Mechanism::CoulombFission);
    EXPECT_FALSE(BuildCoulombFissionCS(model, 0, 0, &monitor));
    EXPECT_EQ(model.yields, nullptr);
    EXPECT_EQ(FissionCrossSectionCoulomb(132, 50, false, &monitor), NoValue);
    AF_FissileRegion& regions = AbrasionFissionRegions();
    EXPECT_FALSE(RunAbrasionFission(regions, &monitor));
    for (const auto& hint : regions.hints) EXPECT_FALSE(hint.has_value());
}

TEST_F(BeamOnTarget, KeptYieldsFollowTheSettings)
{
    SetBeam(92, 146, 1000);
    SetTarget(82, 208, 500);
    Options().mechanism = Mechanism::CoulombFission;
    FissionCompare compare;
    compare.Store();
    const struct { const char* what; bool same; std::function<void()> change; } cases[] = {
        {"the same", true, [] {}},
        {"1 percent more energy", false, [] { SetBeam(92, 146, 1010); }},    // or rates would tell what was done before
        {"1 percent more target", false, [] { SetTarget(82, 208, 505); }},
        {"other target", false, [] { SetTarget(4, 9, 500); }},
        {"manual energy that is not used", true, [] { Options().FisEXmanually = 40; }},
        {"shell", false, [] { Options().shellSet[0].N = 82; }},
        {"evaporation off", false, [] { Options().PostScissionEvaporation = 0; }},
        {"barrier", false, [] { Options().FissionBarrierFactor = 1.1; }},
    };
    for (const auto& c : cases) {
        Settings() = {};
        Options().mechanism = Mechanism::CoulombFission;
        SetBeam(92, 146, 1000);
        SetTarget(82, 208, 500);
        c.change();
        EXPECT_EQ(compare.IsUpToDate(), c.same) << c.what;
    }
    compare.SetRecalcFlag(false);
    EXPECT_TRUE(compare.IsUpToDate());
}

TEST_F(BeamOnTarget, AbrasionFissionRegions)
{
    SetBeam(92, 146, 1000);
    SetTarget(82, 208);
    AF_FissileRegion regions;
    regions.SetDefaults();
    EXPECT_TRUE(regions.nuclei[AF_FissileRegion::Middle].Is(232, 88));
    EXPECT_TRUE(regions.AnyNucleusFlagged());
    ASSERT_TRUE(RunAbrasionFission(regions));

    // What the regions stand for: prefragments after a glancing, a middling and a deep collision, which keep the neutrons
    // that the excitation will cost them.
    const double neutronsPerProton = 146. / 92;
    for (int i = 0; i < 3; i++) {
        EXPECT_NEAR(double(regions.hints[i]->GetN()) / regions.hints[i]->GetZ(), neutronsPerProton, 0.06) << i;
    }

    // hotter regions have lost more nucleons
    for (int i = 0; i < 2; i++) {
        EXPECT_GT(regions.hints[i]->GetA(), regions.hints[i + 1]->GetA());
        EXPECT_LT(regions.hints[i]->excitation_MeV, regions.hints[i + 1]->excitation_MeV);
    }
    EXPECT_LT(regions.hints[AF_FissileRegion::Low]->excitation_MeV, Options().BoundaryLow);
    EXPECT_GT(regions.hints[AF_FissileRegion::High]->excitation_MeV, Options().BoundaryHigh);

    const AF_FissileNucleus low = *regions.hints[AF_FissileRegion::Low], field = *regions.hints[AF_FissileRegion::Electromagnetic];
    for (int i = 0; i < 3; i++) regions.TakeResultsFrom(i);
    EXPECT_FALSE(regions.AnyNucleusFlagged());
    EXPECT_NEAR(regions.nuclei[0].crossSection_mb, low.crossSection_mb + field.crossSection_mb, 1e-9);
    EXPECT_GT(regions.nuclei[0].excitation_MeV, std::min(low.excitation_MeV, field.excitation_MeV));
    EXPECT_LT(regions.nuclei[0].excitation_MeV, std::max(low.excitation_MeV, field.excitation_MeV));

    // 300 mb at 20 MeV and 100 mb at 12 MeV make 400 mb at 18 MeV
    regions.hints[0]->SetParameters(low, 300, 20, 5);
    regions.hints[3]->SetParameters(field, 100, 12, 5);
    regions.TakeResultsFrom(0);
    EXPECT_NEAR(regions.nuclei[0].excitation_MeV, 18, 1e-9);
    EXPECT_TRUE(regions.nuclei[0].IsSameNucleus(low));
}

// Krypton does not fission: the calculation takes the place of the start value, too.
TEST_F(BeamOnTarget, RegionsOfANucleusThatHardlyFissions)
{
    SetBeam(36, 50, 345);
    AF_FissileRegion regions;
    regions.SetDefaults();
    ASSERT_EQ(regions.nuclei[0].crossSection_mb, 300);
    ASSERT_TRUE(RunAbrasionFission(regions));
    for (int i = 0; i < 3; i++) regions.TakeResultsFrom(i);
    EXPECT_LT(regions.nuclei[0].crossSection_mb, 1);
    EXPECT_FALSE(regions.AnyNucleusFlagged());
}

TEST_F(BeamOnTarget, RegionsStartAgainWithAnotherBeam)
{
    SetBeam(92, 146, 1000);
    AF_FissileRegion regions;
    regions.SetDefaults();
    regions.nuclei[1].SetParameters(Celement(89, 137), 900, 80, 6);
    SetBeam(92, 146, 950);
    EXPECT_TRUE(regions.CheckBeamState(true)) << "10 percent do not matter";
    SetBeam(82, 126, 1000);
    EXPECT_FALSE(regions.CheckBeamState(true));
    EXPECT_TRUE(regions.nuclei[1].Is(202, 78));
    EXPECT_TRUE(regions.CheckBeamState(true));

    Options().mechanism = Mechanism::Fragmentation;
    regions.RestorePrevious(Options());
    EXPECT_TRUE(regions.nuclei[1].Is(226, 89));
    EXPECT_EQ(Options().mechanism, Mechanism::AbrasionFissionLow);
    EXPECT_FALSE(regions.AnyNucleusFlagged());
    EXPECT_EQ(regions.beam.beam.GetZ(), 92);
}
