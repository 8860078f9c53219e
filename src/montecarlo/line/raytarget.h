#pragma once

#include "montecarlo/line/opening.h"
#include "montecarlo/line/raycodes.h"
#include "montecarlo/matter/raycharges.h"
#include "montecarlo/rays/raybeam.h"
#include "montecarlo/reaction/rayreaction.h"
#include "reactions/ruthdistr.h"

#include <memory>

class BLOCK_Compound_CS;
class Ccalc;

// Target and stripper: a ray of the beam enters, reacts at some depth, and leaves as the nucleus. The primary beam
// only passes. It works with the mechanism of the options, and counts in the two blocks.
class RayTarget {
public:
    // The cross sections of the nucleus tell how often it is made in each of the two.
    explicit RayTarget(const Ccalc& nucleus);

    // RayCode::Arrived with the ray behind the stripper, or a loss. ahead_m gets its place within the bunch.
    int MakeRay(Ray& ray, double& ahead_m, RayRandom& random);

    double GetHighestEnergy() const { return highestEnergy_MeVu; }    // above that of every ray

private:
    struct Foil {
        Foil(BLOCK_Compound_CS& block, const Ccalc& nucleus, double beamEnergy_MeVu, double highestEnergy_MeVu);
        double thickness_mgcm2, defect_mgcm2;
        std::optional<RayLayer> ofBeam, ofProduct;    // none without thickness
        std::optional<RuthDistr> rutherford;
        double beamEnergy_MeVu;                       // at its entrance
        RayCharges charges;
    };
    struct Loss {
        int foil = -1, reason = 0, code = RayCode::Arrived;
    };
    // These return the reason of a loss, 0 for none.
    int Pass(const std::optional<RayLayer>& layer, Ray& ray, double thickness_mgcm2, RayRandom& random);
    int PassPrimary(Foil& foil, Ray& ray, double thickness_mgcm2, RayRandom& random);
    int SelectCharge(Foil& foil, Ray& ray, RayRandom& random);

    Loss CarryPrimary(Ray& ray, const double thickness_mgcm2[2], RayRandom& random);
    Loss MakeProduct(Ray& ray, const double thickness_mgcm2[2], RayRandom& random);

    RayBeam beam;
    double highestEnergy_MeVu;
    std::vector<Foil> foils;
    std::unique_ptr<RayReaction> reaction;    // none for what only passes
    double stripperShare = 0;                 // of the reactions
    Opening slits;
    int chargeOfProduct, firstCharge;
    LossCounters* counters[2];

    // of the present ray
    double path_mgcm2 = 0;                    // in the present foil
    bool chargeDrawn = false;
};
