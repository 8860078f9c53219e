#pragma once

#include "nucdata/matter/elementtable.h"
#include "nucdata/matter/ionspeed.h"
#include "nucdata/matter/relativisticion.h"

// Stopping of ions in elements, per atom, in 1e-15 eV cm2. Times PerAtom / Mt it is in MeV per mg/cm2. All of it is
// electronic stopping but for NuclearFormula.
constexpr double PerAtom = 0.6022;

// A smooth way from one formula to the next: between two energies a shape is multiplied by a ratio that goes from one
// value to another, linear in the logarithms.
struct Join {
    double lnE1 = 0, lnRatio1 = 0, slope = 0;
    constexpr Join() = default;
    Join(double E1, double ratio1, double E2, double ratio2)
        : lnE1(std::log(E1)), lnRatio1(std::log(ratio1)), slope(std::log(ratio2 / ratio1) / std::log(E2 / E1))
    {
    }
    double operator()(double lnE) const { return std::exp(lnRatio1 + slope * (lnE - lnE1)); }
};

// Protons and helium ions of one speed in one element. The stopping of all other ions refers to them.
struct LightIons {
    double proton, helium;
    // Bethe's stopping number of any ion is L0 + Zp L1 + a correction for close collisions. From 10 MeV/u on.
    double L0, L1;
    double protonNumber;  // with its correction
};

class ElementStopping
{
public:
    ElementStopping(int Zt, bool gas);
    LightIons At(const IonSpeed& v) const;

    int Zt;
    const ElementCoefficients& data;

private:
    void SetBetheNumber(const IonSpeed& v, LightIons& light) const;
    double BetheProton(const IonSpeed& v, const LightIons& light) const;
    double SlowProton(double E) const;
    double FastProton(const IonSpeed& v) const;
    double SlowHelium(double E) const;

    double lnBethe, shell2, shell3, barkas, lnBarkas, densityShift;
    double betheFrom_MeVu;
    Join protonJoin, heliumJoin;
};
// Zt 1 to 100.
const ElementStopping& GetElementStopping(int Zt, bool gas);

// One ion in one element. The speed and the light ions belong together.
class IonStopping
{
public:
    double Hubert(const IonSpeed& v, const LightIons& light) const;
    double Ziegler(const IonSpeed& v, const LightIons& light) const;
    // For high energies, with the correction by Lindhard and Soerensen or with that by Bloch.
    double HighEnergy(const IonSpeed& v, const LightIons& light, const CloseCollisions& close) const;
    double HighEnergyBloch(const IonSpeed& v, const LightIons& light) const;
    // The same for an ion without electrons, from 30 MeV/u on.
    double Bare(const LightIons& light, double closeCollisions) const;

private:
    friend const IonStopping& GetIonStopping(int, int, bool);
    constexpr IonStopping() = default;
    IonStopping(int Zp, const ElementStopping& element);

    double HubertFormula(const IonSpeed& v, const LightIons& light) const;
    double ZieglerFormula(const IonSpeed& v, const LightIons& light) const;
    double ChargeFactor(const IonSpeed& v) const;

    const ElementStopping* element = nullptr;
    int Zp = 0;
    double cubeRootZ = 0;
    double hubertDepth = 0, hubertRate = 0, hubertPower = 0;
    double slowBelow_MeVu = 0, slowStopping = 0, slowPower = 0;
    double chargeRate = 0;
    Join hubertJoin, lsJoin, blochJoin;
};
// The object stays valid. Heavier ones than Zp = 200 and Zt = 100 count as these.
const IonStopping& GetIonStopping(int Zp, int Zt, bool gas);

// Collisions with whole atoms.
class NuclearFormula
{
public:
    NuclearFormula(int Zp, double Mp, int Zt, double Mt);
    double operator()(const IonSpeed& v) const;

private:
    double reducedEnergy, lnReducedEnergy, constant;
};
