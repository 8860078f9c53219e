#pragma once

#include "beamline/blocks/block_compound.h"
#include "examplesetup.h"
#include "nucdata/proj.h"
#include "platform/mechanismset.h"
#include "plotdata/plot.h"
#include "testexperiment.h"

// The example, with other beams on other targets where a test asks for them.
struct ChainPlots : TestExperiment {
    ChainPlots() { OpenExample(); }

    static void Collide(int mechanism, int Z, int A, double energy_MeVu, int targetZ, int targetA)
    {
        Projectile() = Cproj(Z, A - Z, Z, energy_MeVu, 1, IntensityUnit::pnA);
        Compound& target = Blocks().Target().material = Compound(targetZ, 0.1, ThicknessUnit::MgCm2);
        target.SetIngredientMass(0, targetA);
        Options().mechanism = mechanism;
        ResetMechanismMask();
    }

    static std::vector<Curve> CurvesOf(const Plot& plot, int pane = 0)
    {
        return std::get<CurveSet>(plot.panes.at(pane).content).curves;
    }
    static CellMap MapOf(const Plot& plot) { return std::get<CellMap>(plot.panes.at(0).content); }

    static double ValueAt(const Curve& curve, double x)
    {
        const auto found = std::ranges::find(curve.x, x);
        return found == curve.x.end() ? NoValue : curve.y[found - curve.x.begin()] * curve.weight;
    }
    static double ValueAt(const CellMap& map, double x, double y)
    {
        for (const MapCell& cell : map.cells)
            if (cell.x == x && cell.y == y) return cell.value;
        return NoValue;
    }
    static double Sum(const Curve& curve)
    {
        double sum = 0;
        for (double y : curve.y) sum += HasValue(y) ? y : 0;
        return sum;
    }

    ScriptedUser user;
};
