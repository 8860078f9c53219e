#pragma once

#include <string>
#include <vector>

// The experiment in a few words, as the head and the foot of the set-up pane show it.
struct SetupSummary {
    SetupSummary();    // of the present one

    std::string projectile;           // "48Ca20+"
    std::string beam;                 // "140 MeV/u   1 pnA"; of an ion source its voltage
    std::string compound;             // of fusion, "" for other mechanisms

    // Fissile nuclei of abrasion-fission, with their excitation energies.
    struct Region {
        const char* label;
        std::string nucleus, energy;
        bool preliminary;             // not calculated yet
    };
    bool isAbrasionFission = false;
    std::vector<Region> regions;

    bool hasFragment = true;          // an ion source has none
    bool isResidue = false;           // "Residual" in place of "Fragment"
    std::string fragment;
    std::string fragmentTag;          // when it is the nucleus of the beam

    // Model runs whose cross sections are at hand, with the number of nuclei in each.
    struct Run {
        const char* label;
        int count;
    };
    std::vector<Run> runs;

    std::string configuration, options, crossSections;    // names of files; the last one "" when it is not in use
    std::string acceptance;                               // of the whole line in momentum, "1.25%"
    std::string mechanism;
};
