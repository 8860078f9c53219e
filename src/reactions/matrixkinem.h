#pragma once

#include "numerics/distribution/distribution.h"
#include "reactions/reactioncinematique.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

class AF_FissileRegion;
class DifCcross;
class FissionCS;

// Kinematics of fragments that fly apart with a fixed energy: from fission and from two-body reactions. In the frame of
// what breaks up they fill the surface of a sphere, so in the laboratory each energy belongs to a ring of directions.
// The rings are kept one by one, from the slowest to the fastest fragment; slits and acceptances of the line cut them
// in the angle of one plane or in energy. Energies are per mass unit (MeV/u), angles in mrad.
class MatrixKinem {
public:
    // The kinematics at several points of the target, for its widths.
    enum Kind {
        AfterTarget = 0,     // at the energy behind the target; these are the rings that are transported
        MidTarget = 1,       // in the middle of the target
        Transported = 2,     // the same, carried through the rest of the target
        LessExcited = 3,     // as 1 with fragments colder by one sigma: faster
        MoreExcited = 4      // and hotter
    };
    struct EnergyRecord {
        double lowest = -777, reference = -777, highest = -777;    // reference: at the mean direction
        double maxAngle = 0;
    };

    MatrixKinem();

    int GetCount() const { return static_cast<int>(rings.size()); }    // 0 when empty
    void Resize(int n);                                                // n + 1 rings; empties it
    void Clear();

    // The reaction that makes a fragment out of a nucleus of this energy: fission with the yields given, otherwise the
    // two-body reaction of the projectile with the target. The differential cross section is isotropic when there is
    // none. Returns the fraction of fragments that go forward; 0 when there is no partner or not enough energy.
    double ComputeReactionKinematics(const Celement& fragment, const FissionCS* yields, const DifCcross* differential,
                                     double energy_MeVu, Kind kind);
    EnergyRecord& GetRecord(Kind kind) { return records[kind]; }
    const EnergyRecord& GetRecord(Kind kind) const { return records[kind]; }

    // For the same reaction at another energy: the span of fragment energies, and the largest angle.
    double EvaluateAtEnergy(double energy_MeVu) const;
    double SetReferenceEnergy(double energy_MeVu) const;

    // The participants of the last calculation.
    const Celement* GetOwnNucleus() const { return ownNucleus ? &*ownNucleus : nullptr; }    // null: the projectile
    const Celement& GetNucleus() const;                                   // what breaks up or hits the target
    Celement fragment, partner, finalFragment;                            // when they separate; and cold
    double nucleusExcitation_MeV = 0, fragmentExcitation_MeV = 0, partnerExcitation_MeV = 0;
    double crossSection_mb = 0;                                           // for the caller to fill in

    // ---- cuts. Each returns the fraction that passes of what was left.
    double Evaluate(int plane, const distribution& acceptance);            // 0 horizontal, 1 vertical; acceptance 0 to 1
    double CutEnergy(double lowest_MeVu, double highest_MeVu);
    // An elliptical acceptance takes the corners off the rectangle that the cuts of both planes leave.
    struct EllipseAxis {
        double centre = 0, half = 0, blur = 0;    // blur: sigma of all other angles, which softens the edge
    };
    using Ellipse = std::array<EllipseAxis, 2>;
    double CutCorners(const Ellipse& ellipse);

    // ---- what is left: as a spectrum of energies, and of angles in a plane
    double ProjectMatrix();                          // refreshes the energy distribution; its integral, 0 when empty
    distribution& GetDistribution() { return energies; }
    // The density at these energies when each one spreads further.
    std::vector<double> GetSpectrum(const std::vector<double>& energies_MeVu, const distribution& spread) const;
    struct Band {
        double low, high;    // MeV/u
        double share;        // of the fragments
    };
    std::vector<Band> GetBands() const;              // the rings of which something is left
    const distribution& GetRowOrColumn(int plane);   // refreshes the angle distribution of a plane
    distribution& GetDistributionOf(int plane) { return angles[plane]; }
    // Other angles that add to those of the reaction: beam, scattering. Kept here for the transport.
    distribution& GetComponent(int plane) { return components[plane]; }
    double GetCentralValue() const;                  // mean energy

    // ---- energies change on the way
    void ShiftEnergy(double shift_MeVu);
    // Each energy finds its new one between the points of a table, ascending in the old energy.
    void MapEnergies(const std::vector<double>& before, const std::vector<double>& after);

    // Text files of the rings and the energy distribution, to look at.
    bool SaveMatrix(const std::string& path) const;
    bool SaveEnergyDistribution(const std::string& path) const;

private:
    struct Ring {
        double energy;       // MeV/u
        double low, high;    // of its slowest and fastest fragments
        double angle, slowAngle, fastAngle;    // to the beam, mrad; at both its edges
        double weight;       // share of the fragments that is left
        double passing;      // share of its directions within all cuts
    };
    std::optional<ReactionCinematique> FindReaction(const Celement& finalNucleus, const FissionCS* yields,
                                                    const DifCcross* differential, double energy_MeVu, Kind kind);
    template <class Visit>
    void VisitDirections(const Ring& ring, Visit visit) const;
    void FindPassing();
    double GetDensity(const Ring& ring) const;
    double GetAcceptance(int plane, double angle_mrad) const;
    double GetAcceptance(const std::array<double, 2>& direction_mrad) const;
    double CountFragments() const;
    bool HasCut(int plane) const { return !windows[plane].shares.empty(); }

    std::vector<Ring> rings;
    int last = 64;                              // index of the last ring
    double widest = 0;                          // angle, mrad
    struct Window {
        double low = 0, high = 0;               // mrad
        std::vector<double> shares;             // that pass, from one to the other; empty: everything passes
    } windows[2];
    class RoundWindow {
    public:
        explicit RoundWindow(const Ellipse& axes);
        double GetShare(const std::array<double, 2>& direction_mrad) const;

    private:
        static constexpr int Points = 32;
        Ellipse axes;
        double perMrad[2];
        std::vector<double> shares;             // by the distances from the centre in both planes
    };
    std::vector<RoundWindow> roundWindows;
    std::array<EnergyRecord, 5> records;
    std::optional<ReactionCinematique> reaction;
    std::optional<Celement> ownNucleus;
    distribution energies, angles[2], components[2];
};

// Energy (MeV/u) of the fissile nucleus of an abrasion-fission region (0 to 2) when the beam has this one.
double InterpolateWidthModel(const AF_FissileRegion& regions, int region, double energy_MeVu);

// A fragment and its partner right after fission, for a final fragment. False when there is no such split.
struct FissionPair {
    Celement fragment, partner;
    double fragmentExcitation_MeV = 0, partnerExcitation_MeV = 0;
    double fragmentEnergy_MeVu = 0, partnerEnergy_MeVu = 0;    // kinetic, in the frame of the nucleus that fissions
};
bool FissionFragmentKinematics(const Celement& finalFragment, const FissionCS& yields, FissionPair& result);
