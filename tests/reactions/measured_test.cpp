/*
 * Holds cross-section models for fusion, abrasion-ablation and abrasion-fission against measured
 * values, and checks that different routes to one quantity agree. The models read the current
 * beam, target and options, which are shared, so a test sets these first and calls the model
 * afterwards. Measured values need to be met only within a factor. The internal comparisons are
 * tighter: a thick target against its slices, partial waves against the capture, a plotted curve
 * against single calculations, and fission yields against the nucleons they started from.
 */
#include "beamontarget.h"
#include "evaporation/abrasionfission.h"
#include "evaporation/fissioncompare.h"
#include "nucdata/matter/range.h"
#include "reactions/epax.h"
#include "reactions/fusion/compoundnuclei.h"
#include "reactions/fusion/excitationfunction.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/matrixkinem.h"
#include "reactions/modelcrosssections.h"
#include "reactions/reactionnew.h"

#include <algorithm>
#include <cmath>

// Starts from default ablation settings and clears the stored ablation runs at the end, so that no
// test depends on the one before it.
struct Measured : BeamOnTarget {
    Measured() { AblationRangeSettings() = {}; }
    ~Measured() override { ClearAblationRuns(); }

    // In mb for the current beam and target. It switches the shared mechanism to fusion and leaves
    // it there.
    static double Residue(int Z, int A)
    {
        Options().mechanism = Mechanism::FusionResidue;
        return CrossSections().CrossSection(Z, A);
    }
    // Computes the three fissile regions for the current beam and target. The results have to be
    // taken over after the run, or the regions keep their defaults.
    static void CalculateRegions()
    {
        AF_FissileRegion& regions = AbrasionFissionRegions();
        regions.SetDefaults();
        RunAbrasionFission(regions);
        for (int i = 0; i < 3; ++i) regions.TakeResultsFrom(i);
    }
};

// Default options throughout. The factor is how far the models are known to be off, with some room.
TEST_F(Measured, PublishedCrossSections)
{
    // The kind decides which model is asked. Capture has no product, so its Z and A are written as
    // 0.
    enum Kind { Capture, Residues, Ablation, Fission };
    struct Product { int Z, A; double mb, factor; };
    const struct {
        const char* paper;
        Kind kind;
        int Zp, Ap, Zt, At;
        double energy_MeVu;
        std::vector<Product> products;
    } cases[] = {
        {"Nucl. Phys. A802 (2008) 45", Capture, 20, 48, 82, 208, 4.400, {{0, 0, 8, 10}}},
        {"Phys. Lett. B679 (2009) 95", Capture, 20, 48, 20, 48, 2.100, {{0, 0, 9.35, 2}}},
        {"PRC 110 (2024) 064605", Residues, 8, 16, 70, 174, 6.209,
         {{78, 186, 20.2, 2}, {78, 185, 467, 2}, {78, 184, 365, 2}}},
        {"Z. Phys. A331 (1988) 53", Residues, 8, 16, 79, 197, 5.949, {{87, 208, 64, 2}}},
        {"PRC 90 (2014) 024602", Residues, 20, 48, 64, 154, 4.106, {{84, 198, 4, 7}}},
        {"PRC 90 (2014) 024602", Residues, 20, 48, 66, 162, 3.785, {{86, 207, 1.6, 4}}},
        {"Nucl. Phys. A239 (1975) 353, at the maximum", Residues, 18, 40, 82, 208, 4.8, {{100, 245, 1e-5, 5}}},
        {"PRC 106 (2022) 014602", Residues, 20, 48, 82, 208, 4.555, {{102, 255, 1.17e-4, 6}, {102, 254, 1.78e-3, 3}}},
        {"PRC 78 (2008) 024605", Residues, 22, 50, 82, 208, 4.785, {{104, 257, 1e-6, 10}, {104, 256, 1.57e-5, 10}}},
        {"Prog. Theor. Exp. Phys. 2025, 053D02", Ablation, 54, 124, 4, 9, 345,
         {{48, 95, 1.19e-9, 15}, {49, 98, 1.35e-8, 15}}},
        {"PRC 109 (2024) 044313, J. Phys. Soc. Jpn. 87 (2018) 014202", Fission, 92, 238, 4, 9, 345,
         {{30, 85, 8.2e-9, 10}, {40, 109, 7.8e-6, 10}, {64, 171, 4.9e-8, 10}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.paper);
        SetBeam(c.Zp, c.Ap - c.Zp, c.energy_MeVu);
        SetTarget(c.Zt, c.At, 0.4);
        // The beam energy has to be that at the front, so the ion is followed backwards through
        // half of the 0.4 mg/cm2, as a negative layer. This needs the target to be set already.
        if (c.kind == Residues)    // the energy is that in the middle of the target
            SetBeam(c.Zp, c.Ap - c.Zp, GetEnergyAfterLayer(Projectile(), c.energy_MeVu, target, -0.2));
        if (c.kind == Fission) CalculateRegions();
        for (const Product& p : c.products) {
            double mb = 0;
            if (c.kind == Capture) mb = ReactionNew(0).fusion.crossSection_mb;
            if (c.kind == Residues) mb = Residue(p.Z, p.A);
            if (c.kind == Ablation) mb = AbrasionAblationCrossSection(nullptr, p.Z, p.A);
            // A fragment can come from any of the three regions, so their contributions are added.
            for (int region = 0; c.kind == Fission && region < 3; ++region)
                mb += FissionCrossSectionAbrasion(p.A, p.Z, region);
            // The factor works both ways: 8 mb with a factor of 10 accepts values between 0.8 and
            // 80 mb.
            EXPECT_GT(mb, p.mb / p.factor) << "Z " << p.Z << ", A " << p.A;
            EXPECT_LT(mb, p.mb * p.factor) << "Z " << p.Z << ", A " << p.A;
        }
    }
}

// Nickel and lead nearly always part again. The survival of the compound nucleus must not make up for that, or it would
// count twice with P_CN. 271Ds: 8.3 (+11) pb, PRC 67 (2003) 064609.
TEST_F(Measured, ColdFusionOfTheHeaviestNeedsQuasiFission)
{
    // The target comes first because the beam energy in the next line is worked out from its
    // material.
    SetTarget(82, 208, 0.4);
    SetBeam(28, 36, GetEnergyAfterLayer(Celement(28, 36), 4.837, target, -0.2));
    Options().Probabilty_CN = 1;
    // 8.3 pb are 8.3e-9 mb. A difference of 1.3 in the logarithm allows a factor of 20 up or down.
    EXPECT_NEAR(std::log10(Residue(110, 271) / 8.3e-9), 0, 1.3);
}

TEST_F(Measured, ChannelsOfColdFusionHaveOneMaximum)
{
    SetTarget(82, 208, 0.4);
    for (const auto& [Z, N] : {std::pair{20, 28}, {22, 28}})
        for (int neutrons : {1, 2}) {
            std::vector<double> curve;
            for (double energy = 4.4; energy < 5.1; energy += 0.02) {
                // The scan for titanium lies 0.1 * (22 - 20) = 0.2 MeV/u higher than that for
                // calcium.
                SetBeam(Z, N, energy + 0.1 * (Z - 20));
                // 48Ca with one neutron lost gives Z = 102 and A = 208 + 48 - 1 = 255.
                curve.push_back(Residue(82 + Z, 208 + Z + N - neutrons));
            }
            SCOPED_TRACE(testing::Message() << "Z " << Z << ", " << neutrons << "n");
            const auto top = std::ranges::max_element(curve);
            // The maximum must lie inside the scan, otherwise one of the two checks on the slopes
            // below would have nothing to test.
            EXPECT_TRUE(top > curve.begin() && top + 1 < curve.end());
            EXPECT_TRUE(std::is_sorted(curve.begin(), top));
            EXPECT_TRUE(std::is_sorted(top, curve.end(), std::greater()));
            EXPECT_GT(curve.back(), 0);
        }
}

TEST_F(Measured, ThickTargetIsTheSumOfItsSlices)
{
    constexpr double front_MeVu = 4.65, slice_mgcm2 = 0.05;
    double sum = 0, depth = 0;
    for (double thickness : {1., 4., 10., 100.}) {    // the last one stops the beam
        // The depth and the sum carry on from one thickness to the next, so 1 mg/cm2 takes 20
        // slices and 4 take 80. Nothing is added beyond 4, as the beam is then too slow to
        // contribute. The 1e-9 keeps rounding from adding one slice too many.
        for (; depth < std::min(thickness, 4.) - 1e-9; depth += slice_mgcm2) {
            SetTarget(82, 208, slice_mgcm2);
            // Each slice sees the beam as slowed down by the material before it.
            SetBeam(20, 28, GetEnergyAfterLayer(Celement(20, 28), front_MeVu, target, depth));
            sum += Residue(102, 254) * slice_mgcm2;
        }
        // The slices have changed both beam and target, so the full target needs the front energy
        // again.
        SetBeam(20, 28, front_MeVu);
        SetTarget(82, 208, thickness);
        // The cross section is a mean over the whole target. Times the thickness it is the yield,
        // which stays the same from 4 to 100 mg/cm2 while the mean falls.
        EXPECT_NEAR(Residue(102, 254) * thickness / sum, 1, 0.05) << thickness;
    }
}

// The waves pass the same barriers as the capture, and tell the rates how much of it becomes a compound nucleus.
TEST_F(Measured, PartialWavesShareOutTheCapture)
{
    // A target of zero thickness leaves the beam energy unchanged, so both routes work at the same
    // energy.
    SetTarget(70, 174, 0);
    Options().Probabilty_CN = 1;
    for (double energy : {4.3, 4.6, 6.}) {
        SetBeam(8, 8, energy);
        const ReactionNew reaction(0);
        const PartialWaves waves = ComputePartialWaves(reaction);
        EXPECT_NEAR(waves.sum[FusionPart::Capture] / reaction.fusion.crossSection_mb, 1, 0.25) << energy;
        double wavesL = 0;
        for (int L = 0; L <= waves.GetLastL(); ++L) wavesL += L * waves.byL[L][FusionPart::Compound];

        // Adds up the weights of the spin groups that are handed to the evaporation, and their
        // angular momenta.
        double all = 0, groupsL = 0;
        for (const SpinGroup& group : MakeFusionInTarget().spinGroups)
            for (const SampledEnergy& part : group.energies)
                all += part.weight, groupsL += part.weight * group.angularMomentum;
        // Capture ends either in a compound nucleus or in quasi-fission. The groups should hold
        // just the compound share of it, with the same mean angular momentum as the waves.
        const double held = waves.sum[FusionPart::Compound] + waves.sum[FusionPart::QuasiFission];
        EXPECT_NEAR(all / reaction.fusion.crossSection_mb, waves.sum[FusionPart::Compound] / held, 0.005) << energy;
        EXPECT_NEAR(groupsL / all, wavesL / waves.sum[FusionPart::Compound], 0.01) << energy;
    }
    Options().BarrierShape = 0;
    SetBeam(8, 8, 4.3);
    // With a single sharp barrier there is no tunnelling, so the result is exactly zero and not
    // merely small.
    EXPECT_EQ(Residue(78, 187), 0) << "below the one classical barrier";
}

TEST_F(Measured, ExcitationFunctionIsTheRateOfAThinTarget)
{
    SetTarget(70, 174, 0);
    SetBeam(8, 8, 5);
    FusionPlotChoice choice;
    choice.energyAxis = FusionEnergyAxis::BeamPerNucleon;
    choice.low = 4.6;
    choice.high = 6.2;
    choice.residue = true;
    choice.oneBarn = false;
    const C_fusion_compound compound(Projectile(), target);
    // Celement takes 108 neutrons and Residue the mass number 186, which is the same platinum
    // nucleus.
    for (const ExcitationPoint& point : CalcExcitationFunction(compound, Celement(78, 108), false, choice, 3).points) {
        SetBeam(8, 8, point.beam_MeVu);
        EXPECT_NEAR(point.product / Residue(78, 186), 1, 0.01) << point.beam_MeVu;
    }
}

// The yields of a region cover many nuclei, its kinematics only one, which must be able to make them all.
TEST_F(Measured, RegionSpreadsItsYieldsAndKeepsItsNucleus)
{
    SetBeam(92, 146, 345);
    AF_FissileRegion& regions = AbrasionFissionRegions();
    regions.SetDefaults();
    const Celement thorium(90, 141);
    // 231Th with 600 mb, an excitation energy of 90 MeV and no spread at first.
    regions.nuclei[1].SetParameters(thorium, 600, 90, 0);
    // The mass number comes first in this call, so this is 132Sn. The 1 selects the middle region.
    const double narrow = FissionCrossSectionAbrasion(132, 50, 1);
    regions.nuclei[1].width_MeV = 40;
    EXPECT_GT(FissionCrossSectionAbrasion(132, 50, 1), 3 * narrow);

    // Refers to the yields that the call above has just computed. They are spread over excitation
    // energies, but the nucleus and the 90 MeV used for the kinematics must stay as set.
    FissionCS& yields = *FissionYieldModels(Mechanism::AbrasionFissionMiddle).yields;
    EXPECT_TRUE(yields.GetFissileNucleus().IsSameNucleus(thorium));
    EXPECT_EQ(yields.GetExcitationEnergy(), 90);
    double sum = 0, nucleons = 0, in = 0, out = 0;
    for (int z = 1; z < 90; ++z)
        for (int n = 1; n < 141; ++n) {
            const double mb = yields.GetYield(z, n);
            sum += mb;
            nucleons += mb * (z + n);
            in += mb * yields.GetNucleonsIn().GetValue(z, n);
            // Counts the evaporated nucleons from the other side, by the fragments before
            // evaporation. Both ways of counting must agree.
            out += yields.GetExcitedYield(z, n) * yields.GetNucleonsOut().GetValue(z, n);
            // Kinematics are tested where there is a noticeable yield; the sums above still
            // include the rest.
            if (mb < 1e-10 || z < 20 || z > 70) continue;
            FissionPair pair;
            ASSERT_TRUE(FissionFragmentKinematics(Celement(z, n), yields, pair)) << z << ", " << n;
            const double kinetic =
                pair.fragment.GetA() * pair.fragmentEnergy_MeVu + pair.partner.GetA() * pair.partnerEnergy_MeVu;
            // The fragments are driven apart by their charges, so their kinetic energy should not
            // fall below half the Coulomb barrier between them.
            EXPECT_GT(kinetic / CoulombBarrierFromRadii(pair.fragment, pair.partner), 0.5) << z << ", " << n;
        }
    // Each fission makes two fragments, so 600 mb give a sum of 1200.
    EXPECT_NEAR(sum, 1200, 0.1);
    // Final fragments and evaporated nucleons together must give back the 231 nucleons of one
    // fission.
    EXPECT_NEAR((nucleons + in) / 600, 231, 0.5);
    EXPECT_NEAR(out / in, 1, 0.03);
    // The regions are shared, so the defaults are put back for later tests.
    regions.SetDefaults();
}
