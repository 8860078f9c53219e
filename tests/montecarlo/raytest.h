#pragma once

#include "montecarlo/quantities.h"
#include "montecarlo/run/runsetup.h"
#include "nucdata/momentumconversion.h"
#include "testexperiment.h"
#include "transport/onedipole.h"

// Mean and width of values as they come.
struct Moments {
    void Add(double x) { ++count, sum += x, squares += x * x; }
    double Mean() const { return sum / count; }
    double Width() const { return std::sqrt(std::max(squares / count - Mean() * Mean(), 0.0)); }
    double count = 0, sum = 0, squares = 0;
};

inline TransPlot_component At(int quantity, BLOCK* block) { return {quantity, block, &Blocks().Stripper(), block}; }

// Two quantities of the rays that arrive.
struct RaySample {
    RaySample(const Creglage& nucleus, const TransPlot_component& first, const TransPlot_component& second, int rays,
              int mechanism = Options().mechanism)
        : record(Ccalc(nucleus), mechanism, first, second), tried(rays)
    {
        record.Prepare();
        ResetAllLossCounters();
        for (int i = 0; i < rays; ++i) {
            double u, v;
            const int code = record.TransportRay(u, v);
            ++codes[code];
            if (code > 0) x.Add(u), y.Add(v), points.push_back({u, v});
        }
    }
    double Transmission() const { return x.count / tried; }

    MC_TransPlot record;
    int tried;
    Moments x, y;
    std::vector<std::array<double, 2>> points;
    std::map<int, int> codes;
};

// Rays behind a block against the distributions that the record has just left there. The tolerances are relative.
inline void CompareWithEngine(const Ccalc& record, BLOCK& block, double ofTransmission, double ofWidths,
                              int rays = 60000, double ofEnergy = 0.01)
{
    SCOPED_TRACE(block.GetName());
    const double transmission = CalcRateAfterBlock(record, &block, true) /
                                CalcProduction(record, Projectile().GetIntensity(IntensityUnit::pps));
    distribution momenta = block.momentumOut, positions = block.planes[0].positionOut, angles = block.planes[1].angle;
    distribution energies = momenta;
    ConvertMomentumToEnergyDistribution(record, momenta, energies);
    const double energy = energies.GetMean();
    const RaySample first(record, At(RayQuantity::Energy, &block), At(RayQuantity::Momentum, &block), rays);
    const RaySample second(record, At(RayQuantity::X, &block), At(RayQuantity::AngleY, &block), rays);
    EXPECT_NEAR(first.Transmission() / transmission, 1, ofTransmission);
    EXPECT_NEAR(first.x.Mean() / energy, 1, ofEnergy);
    EXPECT_NEAR(first.y.Width() / momenta.GetSigma(), 1, ofWidths);
    EXPECT_NEAR(second.x.Width() / positions.GetSigma(), 1, ofWidths);
    EXPECT_NEAR(second.y.Width() / angles.GetSigma(), 1, ofWidths);
}

// The line of 48Ca, set on 42S, and always the same rays.
class RayTest : public TestExperiment {
protected:
    RayTest()
    {
        ConnectTransmission();
        ClearCalculatedNuclei();
        MonteCarloGates().fill(o_gate());
        SeedRays(1);
    }
    ~RayTest() override { MonteCarloGates().fill(o_gate()); }

    static BLOCK_M& AddDetector(double thickness_mm)
    {
        auto& detector = *static_cast<BLOCK_M*>(CreateBlock(BlockKind::Material));
        detector.material = Compound(14, thickness_mm, ThicknessUnit::Mm);
        detector.material.SetDefect(0, true);
        for (BLOCK_Component& plane : detector.planes) plane.slits.SetUsed(false);
        ResultColumns().InitTable();
        return detector;
    }
    static void SetGate(int i, const TransPlot_component& component, double lower, double upper,
                        int logic = o_gate::Inside)
    {
        MonteCarloGates()[i] = {lower, upper, component, true, logic};
    }

    Ca48Line line;
    BLOCK* const end = line.dipoles[3];
    const Creglage sulphur{16, 26};
    ScriptedUser user;
};
