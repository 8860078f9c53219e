#include "nucdata/matter/stoppinglibrary.h"

#include <algorithm>
#include <cmath>

#include "nucdata/element.h"
#include "nucdata/matter/ionstopping.h"
#include "nucdata/matter/lossvariance.h"

double HubertStopping(int Zp, double, int Zt, double Mt, double E, int gas)
{
    const IonSpeed v(E);
    return PerAtom / Mt * GetIonStopping(Zp, Zt, gas).Hubert(v, GetElementStopping(Zt, gas).At(v));
}

double ZieglerStopping(int Zp, double E, int Zt, int gas)
{
    const IonSpeed v(E);
    return GetIonStopping(Zp, Zt, gas).Ziegler(v, GetElementStopping(Zt, gas).At(v));
}

double NuclearStopping(int Zp, double Mp, int Zt, double Mt, double E)
{
    return PerAtom / Mt * NuclearFormula(Zp, Mp, Zt, Mt)(IonSpeed(E));
}

double dedx(int Zp, int Zt, double Mp, double Mt, double* aux, double, double, double E, int gas, int ls)
{
    const IonSpeed v(E);
    const LightIons light = GetElementStopping(Zt, gas).At(v);
    const IonStopping& ion = GetIonStopping(Zp, Zt, gas);
    const double electronic =
        PerAtom / Mt * (ls ? ion.HighEnergy(v, light, GetCloseCollisions(Zp, v.lnE)) : ion.HighEnergyBloch(v, light));
    if (aux) *aux = electronic;
    return electronic + PerAtom / Mt * NuclearFormula(Zp, Mp, Zt, Mt)(v);
}

double enlost(int Zp, double, int Zt, double Mt, double E)
{
    const IonSpeed v(E);
    const CloseCollisions close = GetCloseCollisions(Zp, v.lnE);
    const LightIons light = GetElementStopping(Zt, false).At(v);
    const double stopping = GetIonStopping(Zp, Zt, false).HighEnergy(v, light, close);
    return GetLossVariance(Zp, Zt)(v, close, stopping / light.proton) / Mt;
}

// G.R. Lynch, O.I. Dahl, Nucl. Instrum. Methods B58 (1991) 6, for a layer of 100 mg/cm2. The angle really grows a
// little faster than the root of the thickness.
double omth(int Zp, double Mp, int Zt, double Mt, double E)
{
    const IonSpeed v(E);
    const double pb = Mp * MassUnit_MeV * v.beta2 * v.gamma;  // MeV
    const double c2 = 1.57e-2 * Zt * (Zt + 1) / Mt * (Zp / pb) * (Zp / pb);
    const double h = Zp * Zt * FineStructure / v.beta, b = v.beta / pb;
    const double a2 = 2.007e-5 * std::pow(Zt, 2 / 3.) * (1 + 3.34 * h * h) * b * b;
    const double w = 25 * c2 / a2;
    return 0.02 * c2 / 1.9604 * ((1 + w) / w * std::log1p(w) - 1);
}

int GetRangeBinMass(int Z)
{
    Z = std::clamp(Z, 1, 200);
    if (Z <= 100) return std::lround(ElementWeights[Z]);
    // the mass of the most stable nuclide: A = Z (1.98 + 0.0155 A^(2/3))
    double A = 2.5 * Z;
    for (int i = 0; i < 20; ++i) A = Z * (1.98 + 0.0155 * std::pow(A, 2 / 3.));
    return std::lround(A);
}
