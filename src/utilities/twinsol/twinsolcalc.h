#pragma once

#include "beamline/optics/solenoid.h"

#include <array>
#include <string>
#include <vector>

// A beam and a ray along a line of solenoids. Positions along the axis in m, across it in mm, angles in mrad. The
// matrices know neither absorber nor electrodes; the trace does.

constexpr double SamePlace_m = 1e-9;    // sums of lengths differ by their rounding

struct TwinsolResults {
    enum Set { BeamSigmas, RayValues, RayTrace };
    enum Coordinate { X, T, Y, P, R, A };
    using Function = std::vector<double>;    // at the points z; NoValue where the traced ray did not get

    double ValueAt(const Function& function, double z_m) const;    // NoValue beyond the grid

    std::vector<double> z;
    std::array<Function, 6> sets[3];
    Function beta, time_ns, Br, Bz;    // of the trace

    enum class Ending { Completed, InAbsorber, AtElectrode, TurnedBack } ending = Ending::Completed;
    int electrode = 0;    // number of its solenoid, from 1
};

std::string FindTwinsolObstacle(const G_twinsol& system);    // why it cannot be calculated; "" when it can
TwinsolResults CalculateSystem(G_twinsol system);

// X, T, Y, P, R and A of the beam sigmas or the ray values at a position. They are not read between the points of the
// grid: the angles jump at the ends of a coil, and a waist may be shorter than an interval.
std::array<double, 6> TransportByMatrix(G_twinsol& system, TwinsolResults::Set set, double z_m);

// The places at which results are read: seven for each solenoid in use, then the end of the trace.
struct TwinsolPosition {
    std::string name;
    double z_m;
    bool ofCoil;    // it moves with the coil
};
std::vector<TwinsolPosition> ListPositions(const G_twinsol& system);

std::string GetSolenoidItem(int index, const char* what);    // "2-nd solenoid: xC "
