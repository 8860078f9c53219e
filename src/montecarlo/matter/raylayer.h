#pragma once

#include "montecarlo/rays/ray.h"
#include "numerics/rayrandom.h"
#include "montecarlo/rays/raytables.h"
#include "nucdata/matter/range.h"

// What matter does to a ray besides slowing it down.
struct MatterEffects {
    static MatterEffects FromOptions();

    bool straggling, skewed;    // of the energy; with the tail of rare large losses
    bool scattering, lateral;
    bool reactions;             // also of ions that would stop in the layer
    bool inField = false;       // a magnet bends the ions between their deflections, and has to tell what becomes of them
};

// One kind of ion in one material, laid out for many rays.
//
// The layer is crossed in terms of the range that the ion has left. Straggling adds to that what a thicker or thinner
// layer would, and is drawn once for the whole layer, so that no result depends on the number of steps.
class RayLayer {
public:
    // The tables reach up to the energy (MeV/u), and around the thickness of the material.
    RayLayer(const Celement& ion, const Compound& material, MatterEffects effects, double highestEnergy_MeVu);

    enum class Fate { Leaves, Stops, Reacts, TurnsBack };
    struct Passage {
        Fate fate = Fate::Leaves;
        double depth_mm = 0;      // along the axis, at which it ended
        double path_mgcm2 = 0;    // that it crossed
    };
    struct TrackPoint {
        Ray ray;
        double depth_mm;
    };

    // Through a thickness measured along the axis. The ray ends where it leaves, stops or reacts, and its loss_MeV
    // grows. A track gets the entrance and the ends of so many slices of the way.
    Passage Cross(Ray& ray, double thickness_mgcm2, RayRandom& random, std::vector<TrackPoint>* track = nullptr,
                  int slices = 0) const;

    double DrawRange(double energy_MeVu, RayRandom& random) const;    // mm, with its straggling
    double GetScattering(double energy_MeVu) const;                  // rad, one sigma of the angles behind the whole layer
    double GetLength(double thickness_mgcm2) const { return thickness_mgcm2 * mmPerMgcm2; }    // mm
    const IonRange& GetRanges() const { return ranges; }

private:
    struct Way {
        double length, usedRange;    // mg/cm2: how far an ion gets, and what that takes of its range with straggling
        bool stops;
    };
    double GetWidth(double range_mgcm2, double way_mgcm2, double thickness_mgcm2) const;
    Way DrawWay(double range_mgcm2, double way_mgcm2, RayRandom& random) const;
    void Move(Ray& ray, Slopes slopes, double path_mm, double depth_mm, double restRange_mgcm2) const;

    IonRange ranges;
    MatterEffects effects;
    double mass_u, mmPerMgcm2, total_mgcm2;
    bool isGas;
    // Against the range that is left, per mg/cm2: variance of the range, and reactions.
    LogTable rangeVariance, attenuation;
    // The scattering angle (rad) is the product of a factor of the range and one of the thickness.
    LogTable angleByRange, angleByThickness;
};
