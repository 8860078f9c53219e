#pragma once

#include <functional>

class ReactionNew;
struct RunMonitor;

// Fusion of the beam with the main element of the production target, slice by slice. Near the barrier all of it may
// happen in the first tenth of the thickness, so front, middle and back alone do not tell the mean.

// For each isotope the reaction at the energy of each slice, and what that adds to the mean cross section of capture (mb).
void ForEachFusionSlice(const std::function<void(const ReactionNew& reaction, double capture_mb)>& take);

// Finds the shares of fission and break-up over the excitation energies that the target makes. False when stopped.
bool DecayCompoundOverTarget(RunMonitor* monitor);
void ForgetFusionDecays();    // those found for earlier targets

// Average over the target: 0 fusion, 1 fission after it, 2 break-up cross section (mb); 10, 11, 12: the excitation
// energy (MeV) weighted with it. 0 where nothing reacts. Fission and break-up need the decay first. With the neutron
// number of an isotope of the element: what this one adds to the cross section, and its own mean energy.
double GetTargetDepthAverage(int mode, int isotopeN = -1);
