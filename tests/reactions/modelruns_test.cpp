/*
 * Drives the physical cross-section models from beam and target settings to cross sections in mb,
 * and checks them by their size, by sum rules and against one another. A test sets beam, target
 * and mechanism in shared settings and then asks CrossSections() for a nucleus. That request
 * brings the stored run or fission yields up to date, and their totals are read after it. Where
 * the returned cross section is discarded, the call is there for this effect, so settings, request
 * and reading must keep their order. SetBeam and Celement take Z and N, but SetTarget and
 * CrossSection take Z and A.
 */
#include "reactions/modelcrosssections.h"

#include "beamline/blocks/block_compound.h"
#include "beamontarget.h"
#include "evaporation/abrasionablation.h"
#include "evaporation/fissioncompare.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/reglage.h"
#include "reactions/epax.h"
#include "nucdata/matter/range.h"
#include "reactions/fusion/compoundnuclei.h"
#include "reactions/fusion/targetslices.h"
#include "reactions/fusiondepths.h"
#include "reactions/reactionnew.h"
#include "scripteduser.h"

// The ablation settings are reset before and after each test, and the stored runs and typed cross
// sections are cleared after it, since they outlive a test. The reset in the destructor also drops
// the callback set by RangeQuestion, which refers to local variables of that test and must not be
// called once it has ended.
struct ModelRuns : BeamOnTarget {
    ModelRuns() { AblationRangeSettings() = {}; }
    ~ModelRuns() override
    {
        AblationRangeSettings() = {};
        ClearAblationRuns();
        UserCrossSections().Clear();
    }
};

// One run serves all nuclei until something changes.
TEST_F(ModelRuns, AbrasionAblation)
{
    SetBeam(20, 28, 140);
    const double sulfur = CrossSections().CrossSection(16, 40, AbrasionAblationMethod);
    EXPECT_GT(sulfur, 0.05);
    EXPECT_LT(sulfur, 20) << "measured cross sections are of the order of 0.5 mb";
    // The address serves to compare identity: the request for a second nucleus must find the same
    // run object, not a new one with equal contents.
    const auto* run = FragmentationRun().run.get();
    CrossSections().CrossSection(5, 12, AbrasionAblationMethod);
    EXPECT_EQ(FragmentationRun().run.get(), run);
    SetBeam(18, 22, 140);
    // The beam is now 40Ar with 18 protons, so 44Ca with 20 cannot be its fragment. The run for
    // 48Ca, which could give it, must no longer be in use.
    EXPECT_EQ(CrossSections().CrossSection(20, 44, AbrasionAblationMethod), 0) << "heavier than the new beam";
}

// The user is asked once in a loop over many nuclei, and may refuse or type a value.
TEST_F(ModelRuns, RangeQuestion)
{
    SetBeam(20, 28, 140);
    ScriptedUser user;
    EPAX epax(&user);
    AblationRange& range = AblationRangeSettings();
    int asked = 0;
    AblationRange::Answer answer = AblationRange::Answer::Cancel;
    // Reads the answer by reference, so the test can change it between calls. A typed value must
    // be stored before returning, because the return value tells that something was typed but not
    // what.
    range.question = [&](User&, const Celement& nucleus, AblationRange&) {
        ++asked;
        if (answer == AblationRange::Answer::ValueTyped) UserCrossSections().SetEntry(nucleus, 0.7, 0, 0);
        return answer;
    };
    range.promptMode = AblationRange::AskOnce;
    EXPECT_EQ(epax.CrossSection(16, 40, AbrasionAblationMethod), 0);
    EXPECT_EQ(epax.CrossSection(16, 41, AbrasionAblationMethod), 0);
    // The refusal given for 40S also has to cover 41S, so two nuclei lead to one question.
    EXPECT_EQ(asked, 1);
    EXPECT_TRUE(range.escapeRequested);

    range.promptMode = AblationRange::Ask;
    answer = AblationRange::Answer::ValueTyped;
    EXPECT_EQ(epax.CrossSection(16, 40, AbrasionAblationMethod), 0.7);

    // A run down to calcium is not enough for sulfur.
    answer = AblationRange::Answer::Calculate;
    range.promptMode = AblationRange::Calculate;
    // The limit of 19 still includes 46K but leaves out sulfur with Z = 16; lowering it to 1
    // brings sulfur into the range.
    range.minimumZ = 19;
    EXPECT_GT(epax.CrossSection(19, 46, AbrasionAblationMethod), 0);
    range.minimumZ = 1;
    EXPECT_GT(epax.CrossSection(16, 40, AbrasionAblationMethod), 0);
}

// All residues of the compound nucleus together are what fuses, less what fissions or breaks up.
TEST_F(ModelRuns, FusionResidues)
{
    SetBeam(18, 22, 5);
    SetTarget(20, 40, 0.5);
    Options().mechanism = Mechanism::FusionResidue;
    SettingFragment().SetBare(Celement(36, 40));
    double sum = 0;
    // The upper limits are the compound nucleus itself, with 18 + 20 = 38 protons and 22 + 20 = 42
    // neutrons, so no heavier residue can be missed.
    for (int z = 20; z <= 38; ++z)
        for (int n = 20; n <= 42; ++n) sum += CrossSections().CrossSection(z, z + n);
    ASSERT_TRUE(FusionEvaporationRun().run);
    // Must come before GetTargetDepthAverage, which reads what is filled in here. Column 0 is the
    // fusion cross section.
    CalcFusionAtTargetDepths();
    const double fusion = GetTargetDepthAverage(0);
    EXPECT_GT(fusion, 300);
    EXPECT_LT(fusion, 1700);
    const auto& run = *FusionEvaporationRun().run;
    EXPECT_NEAR((sum + run.GetTotalFission() + run.GetTotalBreakup()) / fusion, 1, 0.05);

    // Slower nuclei at the back of a thicker target evaporate less.
    const double before = CrossSections().CrossSection(36, 74);
    SetTarget(20, 40, 5);
    EXPECT_NE(CrossSections().CrossSection(36, 74), before);
}

TEST_F(ModelRuns, FusionFission)
{
    SetBeam(18, 22, 5.2);
    SetTarget(82, 208, 0.5);
    Options().mechanism = Mechanism::FusionFission;
    double sum = 0;
    // The compound nucleus has 18 + 82 = 100 protons and 22 + 126 = 148 neutrons. The limits
    // therefore take in both partners of each split in which neither has fewer than two protons or
    // two neutrons.
    for (int z = 2; z < 100; ++z)
        for (int n = 2; n < 150; ++n) sum += CrossSections().CrossSection(z, z + n);
    const double fission = FissionYieldModels(Mechanism::FusionFission).yields->GetCrossSection();
    EXPECT_GT(fission, 50);
    EXPECT_NEAR(sum / fission, 2, 0.1) << "two fragments of each fission";
    EXPECT_EQ(CrossSections().CrossSection(1, 2), 0);

    // Protons of 24 MeV split 238U with about 1300 mb, most of it after some neutrons have left.
    SetBeam(92, 146, 24);
    SetTarget(1, 1, 1);
    // Renews the yields for the proton target; without this request the total read next could
    // still belong to the lead target.
    CrossSections().CrossSection(50, 132);
    EXPECT_NEAR(FissionYieldModels(Mechanism::FusionFission).yields->GetCrossSection() / 1300, 1, 0.15);
}

// Whatever fuses ends as a residue or fissions, also where only rotation causes the fission. The formation probability
// can but lower both.
TEST_F(ModelRuns, ResiduesAndFissionAddUpToTheFusion)
{
    const struct {
        int beamZ, beamA, targetZ, targetA;
        double energy_MeVu;
        bool natural = false;
    } cases[] = {{18, 40, 50, 124, 5}, {18, 40, 62, 154, 5}, {10, 22, 73, 181, 6}, {8, 16, 79, 197, 6},
                 {20, 48, 82, 208, 5}, {18, 40, 47, 107, 5, true}, {6, 12, 29, 63, 5, true}};
    for (const auto& c : cases) {
        SetBeam(c.beamZ, c.beamA - c.beamZ, c.energy_MeVu);
        SetTarget(c.targetZ, c.targetA, 0.4);
        // Replaces the single isotope by the natural element of the same Z. The mass number of the
        // case then serves just to pick the nucleus requested below.
        if (c.natural) target = Compound(c.targetZ, 0.4, ThicknessUnit::MgCm2);
        double residues[2], fission[2];
        for (int formation : {0, 1}) {
            Options().Probabilty_CN = formation;
            Options().mechanism = Mechanism::FusionResidue;
            // The requested nucleus is the compound nucleus less four neutrons, for 40Ar on 124Sn
            // Z = 68 and A = 160. Its own cross section does not matter, as the total over all
            // residues is read from the run.
            CrossSections().CrossSection(c.beamZ + c.targetZ, c.beamA + c.targetA - 4);
            residues[formation] = FusionEvaporationRun().run->GetTotalResidue();
            Options().mechanism = Mechanism::FusionFission;
            CrossSections().CrossSection(45, 110);
            fission[formation] = FissionYieldModels(Mechanism::FusionFission).yields->GetCrossSection();
            // Both parts are divided by the fusion at the same setting of the formation
            // probability, so the sum has to be 1 in either round, although each part may shrink
            // in the second.
            EXPECT_NEAR((residues[formation] + fission[formation]) / GetTargetDepthAverage(0), 1, 0.02)
                << c.targetZ << ", " << formation;
        }
        // The factor 1.001 allows for numerical noise where the formation probability changes next
        // to nothing.
        EXPECT_LT(residues[1], 1.001 * residues[0]) << c.targetZ;
        EXPECT_LT(fission[1], 1.001 * fission[0]) << c.targetZ;
    }
}

// At 20 MeV/u most of what passes the barrier of 12C and 63Cu parts again. That is no fission.
TEST_F(ModelRuns, NucleiThatPartAgainDoNotCountAsFission)
{
    SetBeam(6, 6, 20);
    SetTarget(29, 63, 0.1);
    // Celement(29, 34) is the same 63Cu that SetTarget got as 29 and 63. The decay is calculated
    // directly for one energy, without a run over the target depth.
    EXPECT_LT(CalcFusionDecay(ReactionNew(Projectile(), Celement(29, 34), 20), nullptr)->fission, 0.01);
}

// Beyond 73 hbar nothing holds the compound nucleus 182Pt together: 10 pi 73.5^2 / k^2 with k = 31.3/fm are 174 mb.
TEST_F(ModelRuns, ResiduesWellAboveTheBarrierAreThoseOfSlowRotation)
{
    SetBeam(36, 48, 10);
    SetTarget(42, 98, 0.1);
    Options().mechanism = Mechanism::FusionResidue;
    // 84Kr on 98Mo gives 78 protons and 182 nucleons, the 182Pt named above. The request makes the
    // run whose total must stay close to or below the 174 mb.
    CrossSections().CrossSection(70, 160);
    EXPECT_LT(FusionEvaporationRun().run->GetTotalResidue(), 180);
    EXPECT_GT(FusionEvaporationRun().run->GetTotalResidue(), 80);
}

// The cross section on a natural element has to equal the sum over its isotopes, each calculated
// alone and weighted with its abundance.
TEST_F(ModelRuns, ANaturalElementFusesIsotopeByIsotope)
{
    struct Isotope {
        int A;
        double percent;
    };
    const struct {
        int mechanism, beamZ, beamN, Z, meanA;
        std::vector<Isotope> isotopes;
        int productZ, productA;
    } cases[] = {
        {Mechanism::FusionResidue, 16, 16, 28, 59, {{58, 68.08}, {60, 26.22}, {61, 1.14}, {62, 3.63}, {64, 0.93}}, 41, 87},
        {Mechanism::FusionResidue, 6, 6, 29, 64, {{63, 69.15}, {65, 30.85}}, 33, 72},
        {Mechanism::FusionFission, 18, 22, 47, 108, {{107, 51.84}, {109, 48.16}}, 32, 72}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Z);
        SetBeam(c.beamZ, c.beamN, 5);
        Options().mechanism = c.mechanism;
        const auto product = [&] { return CrossSections().CrossSection(c.productZ, c.productA); };
        double sum_mb = 0;
        for (const Isotope& isotope : c.isotopes) {
            SetTarget(c.Z, isotope.A, 0.4);
            // The percentages of each case add up to 100, so 58Ni enters with the weight 0.6808
            // and the sum needs no normalization.
            sum_mb += 0.01 * isotope.percent * product();
        }
        // A single isotope of the mean mass must miss the sum by more than 2 percent. Otherwise
        // the comparison below could not tell a true sum over isotopes from a calculation with the
        // mean mass.
        SetTarget(c.Z, c.meanA, 0.4);
        EXPECT_GT(std::abs(product() / sum_mb - 1), 0.02);
        target = Compound(c.Z, 0.4, ThicknessUnit::MgCm2);
        EXPECT_NEAR(product() / sum_mb, 1, 0.01);
    }
    // The target is still the natural silver of the last case. With 40Ar the heavier isotope gives
    // 40 + 109 = 149 nucleons and the more frequent one 40 + 107 = 147, both with 18 + 47 = 65
    // protons.
    EXPECT_EQ(FindHeaviestCompound().GetName(), "149Tb");
    EXPECT_EQ(C_fusion_compound(Projectile(), target).GetName(), "147Tb") << "of the most frequent isotope";
}

// The fissions in a target are those of its thin layers together, also where the beam is too slow in most of them.
TEST_F(ModelRuns, FusionFissionOfAThickTargetIsThatOfItsLayers)
{
    const struct { int Z, N; double energy_MeVu; int targetZ, targetA; double thickness_mgcm2; } cases[] = {
        {92, 146, 7, 6, 12, 13}, {8, 8, 6, 82, 208, 40}, {8, 8, 8, 74, 184, 30}};
    Options().mechanism = Mechanism::FusionFission;
    for (const auto& c : cases) {
        // Sets beam and target itself and leaves them changed, so one function serves the whole
        // target and a single layer. Column 1 of the depth averages is the fission cross section.
        const auto getFission = [&](double energy_MeVu, double thickness_mgcm2) {
            SetBeam(c.Z, c.N, energy_MeVu);
            SetTarget(c.targetZ, c.targetA, thickness_mgcm2);
            DecayCompoundOverTarget(nullptr);
            return GetTargetDepthAverage(1);
        };
        constexpr int Layers = 60;
        const double whole_mb = getFission(c.energy_MeVu, c.thickness_mgcm2);
        CrossSections().CrossSection(42, 100);
        // Exact equality is meant: the yields have to carry the depth average itself, not a second
        // calculation of it.
        EXPECT_EQ(FissionYieldModels(Mechanism::FusionFission).yields->GetCrossSection(), whole_mb);
        double mean_mb = 0;
        for (int i = 0; i < Layers; ++i) {
            const double depth = (i + 0.5) * c.thickness_mgcm2 / Layers;
            // The starting energy comes from the case, because the previous call of getFission has
            // left the beam at the energy of a layer.
            const double energy_MeVu = GetEnergyAfterLayer(Projectile(), c.energy_MeVu, target, depth);
            // A layer of 1e-6 mg/cm2 takes practically no energy from the beam. Layers reached
            // with 4 MeV/u or less add nothing but still count in the division by 60, as the mean
            // is over the full thickness.
            if (energy_MeVu > 4) mean_mb += getFission(energy_MeVu, 1e-6) / Layers;
        }
        EXPECT_NEAR(whole_mb / mean_mb, 1, 0.03) << c.Z << " on " << c.targetZ;
    }
}

// Rates count all atoms of the target. Sulfur makes no nobelium, and its field has (16/82)^2 of the photons of lead.
TEST_F(ModelRuns, OnlyTheHeavyAtomsOfACompoundCount)
{
    // In lead sulfide one atom of two is lead, hence 0.5 for fusion. For Coulomb fission sulfur
    // adds (16/82)^2 = 0.038 of lead, and (1 + 0.038) / 2 = 0.519 lies within 0.525 +- 0.015.
    const struct { int mechanism, beamZ, beamN; double energy_MeVu; int Z, A; double ratio, tolerance; } cases[] = {
        {Mechanism::FusionResidue, 20, 28, 4.55, 102, 254, 0.5, 0.005},
        {Mechanism::FusionFission, 20, 28, 5, 50, 124, 0.5, 0.005},
        {Mechanism::CoulombFission, 92, 146, 750, 54, 136, 0.525, 0.015}};
    for (const auto& c : cases) {
        Options().mechanism = c.mechanism;
        SetBeam(c.beamZ, c.beamN, c.energy_MeVu);
        SetTarget(82, 208, 0.001);
        // Has to be read before the next lines turn the metal into a mixture with sulfur.
        const double metal = CrossSections().CrossSection(c.Z, c.A);
        target.SetMixture().SetIngredientUsed(1, true);
        target.SetIngredientZ(1, 16);
        EXPECT_NEAR(CrossSections().CrossSection(c.Z, c.A) / metal, c.ratio, c.tolerance) << c.mechanism;
    }
}

// The beam loses energy in the target, so it fuses less at the back, and residues from the front lose more.
TEST_F(ModelRuns, FusionAtTargetDepths)
{
    SetBeam(18, 22, 5);
    SetTarget(20, 40, 1);
    SettingFragment().SetBare(Celement(36, 40));
    CalcFusionAtTargetDepths();
    // Held by reference, so that the rows show the second calculation for the thick target too; a
    // copy would keep those of 1 mg/cm2.
    const auto& rows = FusionDepthTable();
    EXPECT_NEAR(rows[0].energy_MeVu, 5, 1e-9);
    EXPECT_GT(rows[0].excitation_MeV, rows[1].excitation_MeV);
    EXPECT_GT(rows[1].excitation_MeV, rows[2].excitation_MeV);
    const double average = GetTargetDepthAverage(0), energy = GetTargetDepthAverage(10);
    // Fusion falls from the front row to the back row, so a true average lies strictly between the
    // two.
    EXPECT_TRUE(average > rows[2].fusion_mb && average < rows[0].fusion_mb);
    EXPECT_TRUE(energy > rows[2].excitation_MeV && energy < rows[0].excitation_MeV);

    SetTarget(20, 40, 100);    // the beam stops
    CalcFusionAtTargetDepths();
    EXPECT_EQ(rows[2].fusion_mb, 0);
}
