#pragma once

#include "nucdata/matter/ionspeed.h"
#include "nucdata/matter/relativisticion.h"

// Variance of the energy loss of one ion in one solid element, per atom: divided by the mass of the element (u) it is
// in MeV2 per mg/cm2.
class LossVariance
{
public:
    // overProton: stopping of the ion, with the correction by Lindhard and Soerensen, over that of a proton.
    double operator()(const IonSpeed& v, const CloseCollisions& close, double overProton) const;

private:
    friend const LossVariance& GetLossVariance(int, int);
    constexpr LossVariance() = default;
    LossVariance(int Zp, int Zt);

    // ln of what the exchange of electrons adds, at energies from 70 to 50000 MeV/u, equidistant in E^(-1/4).
    static constexpr int intervals = 18;
    double LnExchange(const IonSpeed& v) const;

    double SlowExchange(double E) const;

    int Zp = 0;
    double bohr = 0, velocity2 = 0;  // velocity2: of the outer electrons of the target, like beta2
    double slowEnergy = 0, slowHeight = 0;
    double lnExchange[intervals + 1] = {};
    double lnSlowEnd = 0;  // the same at 30 MeV/u
};
// The object stays valid. Heavier ones than Zp = 200 and Zt = 100 count as these.
const LossVariance& GetLossVariance(int Zp, int Zt);
