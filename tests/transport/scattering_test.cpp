// Layers away from an image, shifted axes and reversed wedges, against single rays traced by hand.

#include "raybyray.h"

#include "beamline/blocks/block_drift.h"

#include <gtest/gtest.h>

namespace {

// A beam of 48Ca without a target, through sections that are given by their maps.
struct BareLine {
    // Sets up the global line that the static members work on, so a BareLine has to exist before
    // blocks are added. These are created without a place and line up in the order of the calls.
    BareLine(const BEAM& emittance)
    {
        const Ca48Line settings(0);
        Blocks().DeleteSpectrometer();
        // Thin enough to hardly slow or scatter the beam, because TraceRays() starts its ions
        // behind target and stripper with the full energy of the beam.
        Blocks().Target().material.SetThickness(1e-4, ThicknessUnit::MgCm2);
        BeamEmittance() = emittance;
        // The beam itself is the setting fragment, so Transmit() follows 48Ca and tunes the
        // magnets for it.
        SettingFragment().SetBareZN(20, 28);
    }

    // The same map in both planes: (x|x), (x|a), (a|x), (a|a), in mm and mrad.
    static BLOCK_D& Section(double xx, double xa, double ax, double aa, double dispersion = 0)
    {
        auto& section = static_cast<BLOCK_D&>(*CreateBlock(BlockKind::Dipole));
        section.StoreSEMethod(ElementMode::Section);
        section.matrix.SetUnit();
        // Index 0 is x and 2 is y, each followed by its angle. Elements that this function does
        // not set stay those of the unit matrix.
        for (int x : {0, 2}) {
            section.matrix(x, x) = xx, section.matrix(x, x + 1) = xa;
            section.matrix(x + 1, x) = ax, section.matrix(x + 1, x + 1) = aa;
        }
        section.matrix(0, 5) = dispersion;
        section.acceptanceShape = 0;
        for (BLOCK_Component& plane : section.planes) plane.slits.SetUsed(false);
        return section;
    }
    // One mrad over one metre is one mm, so the length in metres is (x|a) as it stands: Drift(2)
    // takes 13 mrad to 26 mm.
    static BLOCK_D& Drift(double length_m) { return Section(1, length_m, 0, 1); }
    // An ion at x has its angle changed by -x / focus. Behind Drift(2) a ray from the axis has x =
    // 2a, and Lens(2) takes off just a, which makes rays from a point parallel.
    static BLOCK_D& Lens(double focus_m) { return Section(1, 0, -1 / focus_m, 1); }
    static BLOCK_Compound& Aluminium(double mgcm2, BlockKind kind = BlockKind::Material)
    {
        auto& layer = static_cast<BLOCK_Compound&>(*CreateBlock(kind));
        layer.material = Compound(13, std::abs(mgcm2), ThicknessUnit::MgCm2);
        layer.material.SetDefect(0, true);
        layer.material.SetThicknessValue(mgcm2);
        return layer;
    }
    static void Shift(double x_mm, double a_mrad)
    {
        BEAM& shift = static_cast<BLOCK_Shift*>(CreateBlock(BlockKind::Shift))->shift;
        shift[0] = x_mm, shift[1] = a_mrad;
    }
    static void Slit(BLOCK& block, double half_mm)
    {
        block.planes[0].slits.SetSymmetricBounds(1000);
        Ca48Line::SetSlit(block, half_mm);
    }
    static void Acceptance(double half_mrad)
    {
        BLOCK_Component& plane = Drift(0).planes[0];
        plane.useAngularAcceptance = true;
        plane.angularAcceptance_mrad = half_mrad;
    }

    // What slits and acceptances pass.
    static double Transmit()
    {
        // Has to run after the blocks are built and before TraceRays(): columns, charge sections
        // and optics must fit the new blocks, and the tuning sets the Brho that the rays are
        // compared with.
        ResultColumns().InitTable();
        AssignChargeSections();
        RecalculateOptics();
        TuneForSettingFragment();
        Ccalc record(SettingFragment());
        TransmitNucleus(record, {.store = true, .keepAllRates = true});
        double passed = 1;
        // Target and stripper are left out, as the rays start behind them. A block that was not
        // passed makes the product zero.
        for (BLOCK* b = Blocks().Stripper().GetNext(); b; b = b->GetNext())
            passed *= b->WasPassed() ? b->planes[0].spaceFactor * b->planes[0].angularFactor : 0;
        return passed;
    }

    // The seed is fixed, so the rays are the same in each run. At the smallest part that the test
    // accepts, 0.1, the statistical error is sqrt(0.9 / (0.1 x 20000)), about 2 %, which is below
    // the tolerance of 5 %.
    static double TraceRays()
    {
        constexpr int Rays = 20000;
        std::mt19937 random(1);
        int passed = 0;
        for (int i = 0; i < Rays; ++i) passed += Passes(random);
        return static_cast<double>(passed) / Rays;
    }

    // Follows one ion in x through the blocks. An acceptance is checked with the angle at the
    // entrance of a block, a slit with the position at its exit.
    static bool Passes(std::mt19937& random)
    {
        std::normal_distribution<double> gauss;
        const Cproj& ion = Projectile();
        double x = BeamEmittance()[0] * gauss(random), a = BeamEmittance()[1] * gauss(random);
        double p = MomentumFromEnergy(ion, ion.energy_MeVu) * (1 + 0.01 * BeamEmittance()[5] * gauss(random));
        for (BLOCK* b = Blocks().Stripper().GetNext(); b; b = b->GetNext()) {
            const BLOCK_Component& plane = b->planes[0];
            if (plane.useAngularAcceptance && std::abs(a) > plane.angularAcceptance_mrad) return false;
            if (const auto* axis = dynamic_cast<BLOCK_Shift*>(b)) {
                x -= axis->shift[0], a -= axis->shift[1];
            } else if (const auto* section = dynamic_cast<BLOCK_D*>(b)) {
                const MATRIX& m = section->matrix;
                // Deviation in percent from the momentum that the tuned magnet keeps on its axis,
                // for charge 20.
                const double d = 100 * (p / MomentumFromBrho(section->GetBrho(), 20) - 1);
                // The pair is complete before x and a are assigned, so the new a is still made
                // from the old x.
                std::tie(x, a) = std::pair(m(0, 0) * x + m(0, 1) * a + m(0, 5) * d, m(1, 0) * x + m(1, 1) * a);
            } else {
                const Compound& layer = static_cast<BLOCK_Compound*>(b)->material;
                const auto* wedge = dynamic_cast<BLOCK_Wedge*>(b);
                // The angle is in mrad: 0.001 mm of thickness per mm, and 1 mm at 1 g/cm3 is 100
                // mg/cm2, hence 0.1. For aluminium of 2.7 g/cm3, -2 mrad gives -0.54 mg/cm2 per
                // mm.
                const double slope = wedge ? 0.1 * wedge->GetAngle() * layer.GetDensity() : 0;    // mg/cm2 per mm
                const double t = layer.GetEntry3() + slope * x, E = EnergyFromMomentum(ion, p);
                if (t > 0) a += GetAngularStraggling(ion, E, layer, t) * gauss(random);
                p = MomentumFromEnergy(ion, GetEnergyAfterLayer(ion, E, layer, t));
            }
            if (plane.slits.IsUsed() && std::abs(x) > plane.slits.GetRight()) return false;
        }
        return true;
    }
};

using L = BareLine;

}  // namespace

TEST(Scattering, AgreesWithSingleRays)
{
    const BEAM wide(1, 13, 1, 13, 0, 0.01), narrow(1, 0.2, 1, 0.2, 0, 0.01), spread(1, 1, 1, 1, 0, 0.5);
    const struct {
        const char* what;
        BEAM beam;
        void (*build)();
    } cases[] = {
        {"a layer in a parallel beam", wide,
         [] { L::Drift(2), L::Lens(2), L::Aluminium(100), L::Slit(L::Drift(0.1), 50); }},
        {"a layer just before a slit", narrow, [] { L::Drift(10), L::Aluminium(500), L::Slit(L::Drift(0.01), 5); }},
        {"a layer far before a slit", narrow, [] { L::Drift(10), L::Aluminium(500), L::Slit(L::Drift(1), 3); }},
        {"two layers and a lens", BEAM(3, 1, 3, 1, 0, 0.01),
         [] { L::Drift(3), L::Aluminium(200), L::Drift(1), L::Aluminium(200), L::Lens(3), L::Slit(L::Drift(1), 4); }},
        {"a layer before an acceptance", BEAM(8, 5, 8, 5, 0, 0.01),
         [] { L::Drift(2), L::Lens(2), L::Aluminium(500), L::Acceptance(4); }},
        {"a shift before an acceptance", wide, [] { L::Shift(0, 30), L::Acceptance(20); }},
        {"a shift before a slit", wide, [] { L::Drift(1), L::Shift(5, 10), L::Slit(L::Drift(1), 15); }},
        {"a reversed wedge", spread,
         [] {
             // x becomes -x + 60 d here and x - 60 d + 60 d' behind the second section, so without
             // matter between them the momentum drops out. What the slit sees is how the wedge
             // changed it.
             L::Section(-1, 0, 0, -1, 60);
             auto& wedge = static_cast<BLOCK_Wedge&>(L::Aluminium(-450, BlockKind::Wedge));
             wedge.SetProfileMode(WedgeProfile::Wedge);
             wedge.SetAngle(-2);
             L::Slit(L::Section(-1, 0, 0, -1, 60), 5);
         }},
    };
    for (const auto& c : cases) {
        const BareLine line(c.beam);
        c.build();
        const double passed = line.Transmit(), byRays = line.TraceRays();
        EXPECT_GT(byRays, 0.1) << c.what;
        EXPECT_NEAR(passed, byRays, 0.05 * byRays) << c.what;
    }
}

// An axis that turns to the right is the same as a beam that comes in to the left, whatever the reaction adds.
TEST(Scattering, ShiftedAxisIsATiltedBeam)
{
    for (const int mechanism : {int(Mechanism::Fragmentation), int(Mechanism::CoulombFission)}) {
        const auto transmit = [&](double ofAxis_mrad, double ofBeam_mrad) {
            const BareLine line(BEAM(1, 10, 1, 10, 0, 0.01));
            Options().mechanism = mechanism;
            const bool fission = mechanism == Mechanism::CoulombFission;
            if (fission) Projectile() = Cproj(92, 146, 92, 345, 1, IntensityUnit::pnA);
            Blocks().Target().material = Compound(fission ? 82 : 4, 100, ThicknessUnit::MgCm2);
            fission ? SettingFragment().SetBareZN(50, 82) : SettingFragment().SetBareZN(16, 26);
            BeamAxisOffset()[1] = ofBeam_mrad;
            if (ofAxis_mrad != 0) L::Shift(0, ofAxis_mrad);
            L::Acceptance(20);
            L::Slit(L::Drift(1), 15);
            return line.Transmit();
        };
        // An axis turned by +30 mrad takes 30 off each angle, as Passes() does it, so its twin is
        // a beam at -30.
        const double tilted = transmit(0, -30);
        EXPECT_GT(tilted, 0.05);
        // Unless the tilt costs at least 5 %, the comparison below would also hold if both ways
        // ignored it.
        EXPECT_LT(tilted, 0.95 * transmit(0, 0));
        EXPECT_NEAR(transmit(30, 0), tilted, 0.05 * tilted) << "mechanism " << mechanism;
    }
}
