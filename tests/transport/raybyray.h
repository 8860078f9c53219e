#pragma once

// The line of "ca48line.h" once more, without distributions: single fragments, each with its own depth of reaction,
// momentum and angles, are followed through the magnets by hand.

#include "ca48line.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "reactions/fragmentwidth.h"

#include <random>

struct RayByRay {
    struct Plane {
        double sum = 0, squares = 0;
        int count = 0;
        void Add(double x) { sum += x, squares += x * x, ++count; }
        double Mean() const { return sum / count; }
        double Width() const { return std::sqrt(std::max(squares / count - Mean() * Mean(), 0.0)); }
    };
    int rays = 0, passed[4] = {};    // behind each dipole
    Plane position[4], momentum[4];  // of the rays that arrive there, before the slit

    RayByRay(const Ca48Line& line, const Celement& fragment, int count)
    {
        std::mt19937 random(1);
        std::normal_distribution<double> gauss;
        std::uniform_real_distribution<double> even(0, 1);
        const Compound& target = Blocks().Target().material;
        const Compound& degrader = line.wedge->material;
        const Cproj& beam = Projectile();
        const double T = target.GetEntry3(), W = degrader.GetEntry3();
        const int Z = fragment.GetZ();
        const double p0[4] = {MomentumFromBrho(line.dipoles[0]->GetBrho(), Z), MomentumFromBrho(line.dipoles[1]->GetBrho(), Z),
                              MomentumFromBrho(line.dipoles[2]->GetBrho(), Z), MomentumFromBrho(line.dipoles[3]->GetBrho(), Z)};
        double parallel = 0;
        FragmentMomentumWidthTotal(fragment, false, &parallel);
        const double slit_mm[4] = {1e9, 30, 1e9, 5};

        for (rays = 0; rays < count; ++rays) {
            const double depth = even(random) * T;
            const double atReaction = GetEnergyAfterLayer(beam, beam.energy_MeVu, target, depth);
            const double beamPart = 1 + 0.01 * BeamEmittance()[5] * gauss(random);
            double p = MomentumFromEnergy(fragment, atReaction) * beamPart +
                       GammaFromEnergy(atReaction) * parallel * gauss(random);
            double E = EnergyFromMomentum(fragment, p);
            const double ofBeam = GetEnergyStraggling(beam, beam.energy_MeVu, target, depth);
            const double ofFragment = GetEnergyStraggling(fragment, E, target, T - depth);
            E = GetEnergyAfterLayer(fragment, E, target, T - depth) + std::hypot(ofBeam, ofFragment) * gauss(random);
            double x = BeamEmittance()[0] * gauss(random);
            for (int i = 0; i < 4; ++i) {
                if (i == 2) {
                    const double thickness = W + WedgeSlope(line) * x;
                    const double width = GetEnergyStraggling(fragment, E, degrader, W);
                    E = GetEnergyAfterLayer(fragment, E, degrader, thickness) + width * gauss(random);
                    if (!(E > 0)) break;
                }
                const double momentumNow = MomentumFromEnergy(fragment, E);
                x = -x + Ca48Line::Dispersion_mm[i] * 100 * (momentumNow / p0[i] - 1);
                position[i].Add(x);
                momentum[i].Add(momentumNow);
                if (std::abs(x) > slit_mm[i]) break;
                ++passed[i];
            }
        }
    }

    // mg/cm2 per mm
    static double WedgeSlope(const Ca48Line& line)
    {
        return line.wedge->GetThicknessAt(1, 0) - line.wedge->GetThicknessAt(0, 0);
    }
};
