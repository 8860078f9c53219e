#pragma once

#include "montecarlo/rays/raytables.h"
#include "montecarlo/reaction/rayreaction.h"

#include <array>

class Celement;

// Fragmentation, and fusion to a residue: velocity, momentum width and angle by the models of the options. It takes
// mechanism, projectile and target of the program as they are when it is made, and never looks at them again.
class FragmentReaction : public RayReaction {
public:
    FragmentReaction(const Celement& fragment, BeamEnergies energies);
    bool React(Ray& ray, RayRandom& random) override;

private:
    void BuildAngleTable(const Celement& fragment, double parallel_MeVc, double across_MeVc);
    double DrawBetaGamma(const Ray& beam, RayRandom& random) const;
    double FindAngle(double energy_MeVu, double radius) const;

    BeamEnergies energies;
    Ray atMiddle;                      // the beam there
    bool anglesAtMiddle, momentaAtMiddle;
    double middleEnergy_MeVu;          // of the fragment

    // momenta, in units of beta gamma
    EvenTable peakOverBeam;            // against the energy of the beam
    double width = 0, asymmetry = 0;
    struct Shape {
        SampledDensity momenta;
        double ofBeamVelocity;         // the momentum at the velocity of the beam
    };
    std::vector<Shape> shapes;         // of the convolution model, from the lowest energy of the beam to the highest

    // The angle times the root of the energy, against the energy and against the radius of a round Gaussian that holds
    // the same share of the fragments. It is all but constant in the first and linear in the second.
    using AngleKnots = LogKnots<0>;
    std::vector<EvenTable> angles;
    int64_t firstKnot = 0;
};
