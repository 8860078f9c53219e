#pragma once

#include <vector>

#include "numerics/distribution/distribution2.h"

class Celement;
class Compound;

// Angles of a beam behind a target: the Gaussian of many small deflections, with the tail of single Rutherford scattering
// on the nuclei of each element. Angles in degrees in the laboratory, energies in MeV per mass unit.
class RuthDistr {
public:
    enum Status { Usable = 1, WrongEnergy = -1, ZeroThickness = -2, TooThick = -3, NoStraggling = -4 };

    // Tables up to the largest angle; each step is so many percent of the angle.
    RuthDistr(const Celement& projectile, double energy_MeVu, const Compound& material, double thickness_mgcm2,
              double maxAngle_deg, double step_percent);
    int GetMethod() const { return status; }    // a Status

    struct Element {
        int ingredient;                // of the material
        distribution2 scattering;      // probability per degree
        distribution2 energy;          // of the beam after it, in the middle of the material
        double grazingAngle;           // beyond it the nuclei touch, and the beam is lost to reactions
        double maxAngle;               // that the kinematics allows
    };
    std::vector<Element> elements;
    distribution2 straggling, total;   // probability per degree
    double middleEnergy = 0;
    double rmsAngle = 0;               // of the straggling, in space
    double tailIntegral = 0, stragglingIntegral = 0;

    // A random angle, 0 when the tables are not usable, and the energy before the material that the recoil leaves.
    double SampleScatteringAngle(double& energy_MeVu) const;

private:
    int status = Usable;
    double startEnergy;
    std::vector<double> recoil;        // share of the energy that is left, by point of the total
    std::vector<double> sum;           // probability of all smaller angles, by point of the total
};
