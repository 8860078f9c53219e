#pragma once

#include "montecarlo/catcher/isolcatcher.h"
#include "montecarlo/matter/raylayer.h"
#include "montecarlo/rays/raybeam.h"
#include "montecarlo/reaction/fragmentreaction.h"

// Rays through the set-up of the catcher utility: where products are made, and where they or the beam come to rest.
// It keeps all that it needs, so the experiment and the options may change while it runs.
class MonteCarloIsolPlot {
public:
    // Without an excitation function the cross section is that of the models.
    explicit MonteCarloIsolPlot(const o_isol_catcher& setup);

    enum Code {
        Point = 1,
        Missed = -1,
        LostBeforeTarget = -10,
        LostBeforeReaction = -12,
        NoReaction = -30,
        NoProduct = -31
    };
    // Point with the two coordinates (mm) of the view. A ray that is counted as lost may give a point too: where it
    // reacted, stopped in a layer, or left the catcher.
    int TransportRay(double& x, double& y);
    void UpdateRates();
    void Restart();    // all counters

    const o_isol_catcher setup;
    double entryEnergy_MeVu = 0;          // at the target
    double crossSection_mb = 0;
    bool modelWasStopped = false;         // by the user, before it had the cross section
    double catcherFront_mm = 0;
    double xLow = 0, xHigh = 0, yLow = 0, yHigh = 0;    // where the points lie
    std::optional<distribution2> zMap;    // drawn z against the true one, for a plot that draws thin layers thicker

    int64_t rays = 0, reactionLosses = 0, geometricLosses = 0, stopped = 0;
    // by UpdateRates
    double efficiency_percent = 0;        // caught; for the place of the reaction: made
    double survived_percent = 0;          // the same without the geometric losses
    double rate_pps = 0;

private:
    struct Slab {
        RayLayer layer;
        double thickness_mgcm2, length_mm;
    };
    Slab MakeSlab(const Celement& ion, const Compound& material) const;
    void PrepareReaction();
    void BuildRateSpectrum();
    void FindLimits();

    int Follow();
    void Drift(double length_mm);
    bool PassLayer(const Slab& slab, double thickness_mgcm2);    // false: it ended there, and is counted
    bool PassLayers(const std::vector<Slab>& slabs);
    bool IsOutside(double radius_mm);                            // counts it
    double SampleReactionEnergy();
    int EnterCatcher();

    RayRandom& random = RayStream();
    RayBeam beam;
    std::vector<Slab> before, behind;
    std::optional<Slab> targetOfBeam, targetOfProduct, catcher;
    std::optional<FragmentReaction> reaction;
    SampledDensity rateSpectrum;          // reactions per second and MeV/u of the beam
    SampledDensity reactionEnergies;      // the same times the survival of the beam in each slice
    double weightSum = 0;                 // of the rays that the efficiency counts

    // the present ray
    Ray ray;
    double z_mm = 0, weight_pps = 0;
};
