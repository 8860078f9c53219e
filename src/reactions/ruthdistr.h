#pragma once

#include <vector>

#include "numerics/distribution2.h"

class Celement;
class Compound;

// Angles of a beam behind a target: the Gaussian of multiple scattering with the tail of single Rutherford scattering on
// each element. Angles in degrees in the laboratory, energies in MeV per mass unit.
class RuthDistr {
public:
    enum Status { Usable = 1, WrongEnergy = -1, ZeroThickness = -2, TooThick = -3, NoStraggling = -4 };

    // Tables up to the largest angle. The step grows with the angle: step is the number of points per decade of ten.
    RuthDistr(const Celement& projectile, double energy_MeVu, const Compound& material, double thickness_mgcm2,
              double maxAngle_deg, double step);
    int GetMethod() const { return status; }

    struct Element {
        int ingredient;
        distribution2 probability;          // 1/degree
        distribution2 energyAfter;          // MeV/u in the middle of the material
        double grazingAngle, maxAngle;
    };
    std::vector<Element> elements;
    distribution2 straggling, total;        // 1/degree
    double middleEnergy = 0;
    double rmsAngle = 0;                    // in space
    double tailIntegral = 0, stragglingIntegral = 0;

    // Random scattering: the table first, then a scattering angle in space and the energy behind it.
    void ResetSampling(int points);
    double SampleScatteringAngle(double& energy_MeVu) const;

private:
    int status;
    std::vector<double> cumulative, angles;
};
