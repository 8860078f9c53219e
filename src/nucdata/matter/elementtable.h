#pragma once

// What the stopping of ions needs to know of an element.
struct ElementCoefficients {
    double excitation_eV;  // mean excitation energy I

    double slow[4];        // protons up to 0.7 MeV
    double fast[8];        // protons from 0.7 MeV on
    double fermiVelocity;  // of the target, Bohr velocities
    double screening;      // factor of the screening length of the ion
    double helium[5];      // helium up to 1.5 MeV/u

    bool tabulatedAsGas;  // density effect
    double C, X0, X1, a, m, d0;
};

// Z 1 to 100; others give the nearest of these. Stopping coefficients end at uranium and stay the same above.
const ElementCoefficients& ElementData(int Z);
