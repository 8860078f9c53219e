#pragma once

#include "evaporation/fissilenucleus.h"
#include "numerics/distribution/distribution2.h"

#include <array>
#include <optional>

struct EvaporationSettings;
struct OptionRecord;
struct RunMonitor;

// Beam and target for which the regions were set.
struct BeamState {
    Celement beam;
    double energy_MeVu = 0;
    int targetZ = 0;

    void SetFromBeam();                      // the present ones
    bool MatchesBeam() const;                // energies may differ by 10 percent
};

// Abrasion-fission: prefragments of very different excitation fission differently, so three regions of excitation
// energies, low, middle and high, are reactions of their own. Each has one fissile nucleus that stands for all.
class AF_FissileRegion {
public:
    enum Region { Low = 0, Middle = 1, High = 2, Electromagnetic = 3 };

    std::array<AF_FissileNucleus, 3> nuclei;
    std::array<std::optional<AF_FissileNucleus>, 4> hints;          // what a calculation proposes
    std::array<std::optional<distribution2>, 4> functions;          // its fission cross section by excitation, mb/MeV
    BeamState beam;

    // What was in force before the last change.
    struct Previous {
        std::array<AF_FissileNucleus, 3> nuclei;
        BeamState beam;
        int regionBits = 7;                  // regions that took part
        int mainRegion = 0;
    };
    std::optional<Previous> previous;

    void SetDefaults();                      // from the present beam and target
    void CopyFrom(const AF_FissileRegion& source) { *this = source; }

    // False when beam or target changed. Unless only asked, the regions then start again from their defaults and the
    // old ones become the previous ones.
    bool CheckBeamState(bool reset);
    void SaveAsPrevious(const OptionRecord* options = nullptr);
    void RestorePrevious(OptionRecord& options);
    void ClearDefaultMarks();
    bool AnyNucleusFlagged() const;          // a nucleus still stands at its default

    // Makes a hint the nucleus of its region; the low one takes up electromagnetic fission.
    void TakeResultsFrom(int region);
    void DeleteHints();
};
AF_FissileRegion& AbrasionFissionRegions();

// Calculates hints and excitation functions. False when stopped: then there are none.
bool RunAbrasionFission(AF_FissileRegion& regions, RunMonitor* monitor = nullptr);
// With which it does so: the same model whatever the user is trying out for residues.
EvaporationSettings GetAbrasionFissionEvaporation();
