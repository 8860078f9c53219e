#pragma once

class Celement;
class DifCcross;
class FissionCS;

// What fission and two-body reactions start from, for distributions and rays alike.

// Energy (MeV/u) of the nucleus that breaks up, where the beam has this one.
double GetBreakupEnergy(int mechanism, double energy_MeVu);

// The yields of the fission mechanism of the options, calculated anew where the settings have changed.
struct FoundYields {
    enum Fault { None = 0, NoModel = -778, OutOfDate = -779 };
    const FissionCS* yields = nullptr;    // null also for a two-body reaction
    Fault fault = None;
};
FoundYields FindFissionYields(const Celement& fragment);

// The angular distribution of a fragment in the user's list; null when there is none or the list is not in use.
const DifCcross* FindUserAngles(const Celement& fragment);
