#pragma once

#include "evaporation/leveldensity.h"

#include <vector>

// The spectrum of one kind of evaporated particle: the states of the daughter times the chance that the particle would
// get back into it. Weisskopf, Phys. Rev. 52 (1937) 295. Energies in MeV.

// A small range of the spectrum.
struct EmissionStep {
    double particle_MeV;    // kinetic energy
    double heat_MeV;        // what the daughter keeps, besides its rotation
    double weight;
    double width_MeV = 0;   // of the range
};

// What keeps a charged particle in the nucleus.
struct EmissionBarrier {
    double height_MeV = 0;
    double sommerfeld = 0;    // Coulomb parameter of a particle with this energy; 0: nothing tunnels
};

// Where the spectra end, as a part of their sum. Their far tails only matter where they alone make a nucleus.
constexpr double UsualSpectrumTail = 1e-4;

class ParticleEmission {
public:
    ParticleEmission() = default;
    ParticleEmission(const LevelModel& daughter, const EmissionBarrier& barrier) : levels(daughter), barrier(barrier) {}

    // The integral of (energy x inverse cross section / geometrical one) x (level density of the daughter / that of the
    // parent) in MeV2, when particle and daughter share the available energy. The steps receive its parts.
    double Integrate(double available_MeV, double logParentDensity, std::vector<EmissionStep>* steps,
                     double tail) const;

private:
    // A range of the daughter's energies, a fraction of its temperature wide.
    struct Cell {
        double low_MeV, centre_MeV;
        double logStates;
        double overNext;    // its states over those of the cell above
    };
    int FindCell(double heat_MeV) const;
    void TabulatePenetration() const;
    double GetFlux(double particle_MeV) const;

    LevelModel levels;
    EmissionBarrier barrier;

    // Worked out as far as they are asked for.
    mutable std::vector<Cell> cells;
    mutable double cellsEnd_MeV = 0;
    mutable int lastFound = 0;
    mutable std::vector<double> flux;
    mutable double fluxPointsPerMeV = 0;
};
