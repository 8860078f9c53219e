#pragma once

// What becomes of heavy ions at relativistic energies in close collisions with electrons, where the Bethe formula and
// Bohr's straggling hold no more: exact phases of the Dirac equation for a bare, heavy nucleus.
// J. Lindhard, A.H. Soerensen, Phys. Rev. A 53 (1996) 2443.
struct CloseCollisions {
    double stopping;    // correction of the stopping number
    double straggling;  // variance of the energy loss / (gamma^2 x Bohr's)
};
// Z 1 to 200, lnE the logarithm of the energy in MeV/u. Below 1 MeV/u the values at 1.
CloseCollisions GetCloseCollisions(int Z, double lnE);
