#include "../raytest.h"

#include "nucdata/collision/losscrosssection.h"
#include "nucdata/matter/straggling.h"

namespace {

using Layers = RayTest;

struct Crossing {
    Crossing(const Compound& material, double energy_MeVu, int pieces = 1, int slices = 0, double angle_mrad = 0)
    {
        Compound piece = material;
        piece.SetThickness(material.GetEntry3() / pieces, ThicknessUnit::MgCm2);
        const RayLayer layer(Celement(16, 26), piece, MatterEffects::FromOptions(), 500);
        for (int i = 0; i < Rays; ++i) {
            Ray ray{0, angle_mrad};
            ray.SetEnergy(energy_MeVu);
            ray.freePaths = RayStream().Exponential();
            RayLayer::Passage last;
            for (int k = 0; k < pieces && last.fate == RayLayer::Fate::Leaves; ++k)
                last = layer.Cross(ray, piece.GetEntry3(), RayStream(), nullptr, slices);
            if (last.fate == RayLayer::Fate::Stops) depth.Add(last.depth_mm);
            if (last.fate != RayLayer::Fate::Leaves) continue;
            energy.Add(ray.energy_MeVu), a.Add(ray.a_mrad), b.Add(ray.b_mrad), y.Add(ray.y_mm);
        }
    }
    static constexpr int Rays = 30000;
    Moments energy, a, b, y, depth;
};

const Celement ion(16, 26);
Compound Aluminium(double mgcm2) { return Compound(13, mgcm2, ThicknessUnit::MgCm2); }

}    // namespace

TEST_F(Layers, AgreeWithTheModelsOfMatter)
{
    for (const double thickness : {0.5, 450.0, 1400.0}) {
        SCOPED_TRACE(thickness);
        const Compound layer = Aluminium(thickness);
        const Crossing rays(layer, 110);
        const double middle = GetEnergyAfterLayer(ion, 110, layer, thickness / 2);
        EXPECT_NEAR(rays.energy.Mean(), GetEnergyAfterMaterial(ion, 110, layer), 0.01);
        const double straggling = GetEnergyStragglingIntegrated(ion, 110, layer, thickness);
        EXPECT_NEAR(rays.energy.Width(), straggling, 0.03 * straggling);
        const double scattering = GetAngularStraggling(ion, middle, layer, std::min(thickness, 450.0)) *
                                  std::pow(std::max(thickness / 450, 1.0), 0.55);
        EXPECT_NEAR(rays.a.Width(), scattering, 0.02 * scattering);
        EXPECT_NEAR(rays.b.Width(), scattering, 0.02 * scattering);
        const double surviving =
            std::exp(-layer.GetAtomsPerMillibarn() * FusionCrossSectionOnMaterial(ion, layer, middle));
        EXPECT_NEAR(rays.energy.count / Crossing::Rays, surviving, 0.006);
    }
}

TEST_F(Layers, GiveTheSameInPiecesAndInSteps)
{
    for (const int shape : {0, 1}) {
        Options().EnergyStragShape = shape;
        const Crossing whole(Aluminium(900), 110), cut(Aluminium(900), 110, 10), stepped(Aluminium(900), 110, 1, 30);
        for (const Crossing* other : {&cut, &stepped}) {
            EXPECT_NEAR(other->energy.Mean(), whole.energy.Mean(), 0.01);
            EXPECT_NEAR(other->energy.Width(), whole.energy.Width(), 0.03 * whole.energy.Width());
        }
        EXPECT_NEAR(stepped.a.Width(), whole.a.Width(), 0.02 * whole.a.Width());
    }
}

// Even scattering along a way L moves the ions sideways by their angle times L over the root of 3.
TEST_F(Layers, SpreadTheIonsSideways)
{
    const Compound layer = Aluminium(450);
    const double angle_mrad = GetAngularStraggling(ion, GetEnergyAfterLayer(ion, 110, layer, 225), layer, 450);
    const double expected_mm = 0.001 * angle_mrad * layer.GetThicknessInUnit(ThicknessUnit::Mm) / std::sqrt(3);
    Options().strag_lat = 1;
    for (const int scatters : {0, 1})
        for (const int slices : {0, 4}) {
            Options().strag_ang = scatters;
            EXPECT_NEAR(Crossing(layer, 110, 1, slices).y.Width() / expected_mm, 1, 0.02) << scatters << " " << slices;
        }
}

TEST_F(Layers, AreThickerForAnInclinedRay)
{
    EXPECT_NEAR(Crossing(Aluminium(200), 110, 1, 0, DegToMrad(60)).energy.Mean(),
                GetEnergyAfterLayer(ion, 110, Aluminium(1), 400), 0.01);
}

TEST_F(Layers, StopIonsAtTheirRange)
{
    Options().loss_reaction = 0;
    const Compound layer = Aluminium(5000);
    const Crossing rays(layer, 110);
    const double mmPerMgcm2 = 0.01 / layer.GetDensity();
    EXPECT_EQ(rays.depth.count, Crossing::Rays);
    EXPECT_NEAR(rays.depth.Mean(), GetRange(ion, 110, layer) * mmPerMgcm2, 0.003);
    EXPECT_NEAR(rays.depth.Width() / (GetRangeStraggling(ion, 110, layer) * mmPerMgcm2), 1, 0.05);
}
