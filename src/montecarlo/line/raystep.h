#pragma once

#include "beamline/blocks/block_gfs.h"
#include "beamline/optics/deviation.h"
#include "beamline/optics/pathcubic.h"
#include "beamline/optics/raymap.h"
#include "beamline/optics/solenoid.h"
#include "montecarlo/line/opening.h"
#include "montecarlo/line/raycodes.h"
#include "montecarlo/matter/raycharges.h"
#include "transport/temporarily.h"

#include <map>

// One nucleus with its charge in every section, as the steps of a line need it.
struct RayIon {
    explicit RayIon(const Creglage& ion);

    Creglage nucleus;
    std::vector<double> mass_u;         // by charge
    double highestEnergy_MeVu = 0;      // for tables
    double referenceEnergy_MeVu = 0;    // behind the stripper: the axis of the optics before the first magnet
    bool ownReference = false;          // each ray brings its own
    bool ownCharge = false;             // magnets bend it by its charge even where the options know bare ions only
    double startTime_ns = 0;            // of the present ray, within the bunch
    double decaysPerNs;                 // of its own clock

    double DrawLife(RayRandom& random) const { return decaysPerNs > 0 ? random.Exponential() / decaysPerNs : 1e300; }

    double GetMomentum(const Ray& ray) const { return mass_u[ray.charge] * MassUnit_MeV * ray.betaGamma; }    // MeV/c
};

// One block, laid out for the rays of one ion. It counts in the block and changes nothing else there.
class RayStep {
public:
    struct Role {
        bool mayStop = false;      // a ray that stops in it is not lost
        bool needsRange = false;
        bool needsLoss = false;    // of a Faraday cup
        int trackSlices = 0;       // above 0: the way through its matter is kept
    };
    RayStep(BLOCK& block, const RayIon& ion, Role role);

    // RayCode::Arrived or a loss. A ray lost at the slits behind optics has come to the exit, and AtExit says so.
    int Pass(Ray& ray, const RayIon& ion, RayRandom& random);
    static bool AtExit(int code) { return code == RayCode::OpticSlits || code == RayCode::GasSlits; }

    // The momentum (MeV/c) from which the deviation of a ray counts.
    double GetReferenceMomentum(const Ray& ray, const RayIon& ion) const
    {
        return followsRay ? FindReference(ion) : SelectionFor(ray, ion).momentum_MeVc;
    }

    // Between the rays at the entrance and at the exit of optics with a length.
    PathCubic GetPath(const Ray& in, const Ray& out, int plane) const;
    bool CheckSlitsAlongBlock(const Ray& in, const Ray& out) const;
    bool CheckApertureAt(double x_mm, double y_mm) const { return aperture.Passes(x_mm, y_mm); }
    bool HasAperture() const { return aperture.Cuts(); }

    BLOCK& GetBlock() const { return *block; }
    double GetLength() const { return length_m; }
    // Of a ray behind the block: its own, or the mean one that matter gives to all of them.
    double GetCharge(const Ray& ray) const { return meanCharge > 0 ? meanCharge : ray.charge; }
    const std::vector<RayLayer::TrackPoint>& GetTrack() const { return track; }    // of the last ray

private:
    void PrepareMatter(const RayIon& ion);
    void PrepareScattering(const RayIon& ion);
    void PrepareOptics(const RayIon& ion);
    double FindReference(const RayIon& ion) const;
    // What leads ions of one charge along the axis, and how the fields tell others from them.
    struct Selection {
        double momentum_MeVc = 0;
        Deviation deviation;
    };
    Selection& SelectionFor(const Ray& ray, const RayIon& ion) const
    {
        return !followsCharge || ray.charge == selectedCharge ? selection : SelectionForOther(ray.charge, ion);
    }
    Selection& SelectionForOther(int charge, const RayIon& ion) const;
    void FindMeanCharge(const RayIon& ion);
    Temporarily<int> UseChargeOf(const RayIon& ion) const;

    int PassMaterial(Ray& ray, const RayIon& ion, RayRandom& random);
    void ScatterInGas(Ray& ray, double arriving_MeVu, RayRandom& random) const;
    int PassGasFilled(Ray& ray, const RayIon& ion, RayRandom& random);
    int PassOptics(Ray& ray, const RayIon& ion);
    int CrossLayer(Ray& ray, const RayIon& ion, double thickness_mgcm2, RayRandom& random, int lossCode);
    void Transport(Ray& ray, const RayIon& ion, double beta);
    void FocusInSolenoid(const Ray& ray, const RayIon& ion, const double in[6], double out[6]);
    void KickByRF(Ray& ray, const RayIon& ion, double entranceTime_ns) const;
    int Lose(int reason, int code) const { return LoseRay(block->losses, reason, code); }

    BLOCK* block;
    BlockKind kind;
    Role role;
    Opening acceptance, slits, aperture;
    const BLOCK* referenceBlock;
    mutable Selection selection;                // of ions with the charge below
    int selectedCharge = 0;
    mutable std::map<int, Selection> others;    // by charge
    bool followsRay = false, followsCharge = false;

    // optics
    std::optional<RayMap> map;
    bool turnsAway = false;              // a velocity filter with one field only
    double length_m = 0;
    int sectionCharge = 0;               // of a tuned block
    bool takesSectionCharge = false;
    double meanCharge = 0;               // behind the block, where the rays have no charge of their own
    bool overturned[2] = {};
    double shift[4] = {};                // of the axis
    double exchangeWidth_mm[2] = {};     // of a gas-filled separator
    BLOCK_GFS::Scattering scattering[2]; // in its gas, for each mrad of the angle there
    double timeShift_ns = 0;             // against the RF
    std::unique_ptr<o_solenoid> solenoid;
    std::unordered_map<int64_t, std::array<double, 16>> solenoidMaps;    // by energy and charge, as rays need them

    // matter
    std::optional<RayLayer> layer;
    RayCharges charges;
    double thickness_mgcm2 = 0, defect_mgcm2 = 0;
    double thicknessPerMm[2] = {};       // of a straight wedge
    bool curved = false;                 // or reversed: the block tells its thickness to each ray
    std::vector<RayLayer::TrackPoint> track;
};
