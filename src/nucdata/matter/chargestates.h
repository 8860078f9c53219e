#pragma once

#include <array>
#include <memory>

class Celement;
class Compound;

// Charge states of ions behind matter. Energies are kinetic, in MeV/u.

// Entry i is the fraction of ions with i electrons, charge Z - i, for i = 0 to Z - 1. The entries add up to 1.
using ChargeFractions = std::array<double, 201>;

// The distribution that was calculated last: copy what you need before the next call. With the GLOBAL model in
// non-equilibrium mode it is also the distribution that enters the next layer.
ChargeFractions& ChargeDistribution();

// Fills ChargeDistribution() for the ion behind the material by the model of the options and returns the mean charge.
// forceEquilibrium ignores the non-equilibrium mode of the options.
double CalcChargeStateDistribution(const Celement& ion, double E, const Compound& material,
                                   bool forceEquilibrium = false);
// The same; width gets the standard deviation of the charge.
double CalcMeanChargeAndWidth(const Celement& ion, double E, const Compound& material, double& width,
                              bool forceEquilibrium = false);
// One charge state drawn from the distribution of an ion that enters the material with the charge chargeBefore.
int SampleChargeState(const Celement& ion, double E, const Compound& material, int chargeBefore,
                      bool forceEquilibrium = false);
// Ions from an ion source: weights 1, 0.1, 0.01, ... for the charges 1, 2, 3, ..., none bare. Returns the mean charge.
double SetLowestChargeDistribution(const Celement& ion);

// The models for one element of the target. They fill the fractions and return the mean charge.
double ChargeStatesWinger(ChargeFractions& fractions, const Celement& ion, double E, int Zt);
double ChargeStatesLeon(ChargeFractions& fractions, const Celement& ion, double E, int Zt);
double ChargeStatesShima(ChargeFractions& fractions, const Celement& ion, double E, int Zt);
double ChargeStatesSchiwietz(ChargeFractions& fractions, const Celement& ion, double E, int Zt, bool solid);
// GLOBAL, mixed with a low-energy model (0 Winger, else Leon). In non-equilibrium mode the fractions on entry are
// those of the ions that enter the layer.
double ChargeStatesGlobal(ChargeFractions& fractions, const Celement& ion, double E, int Zt, double Mt, int lowModel,
                          double thickness_mgcm2);

// Sum of coefficients[i] x^i for i = 0 to order.
double EvalPolynomial(int order, double x, const double* coefficients);

// The distributions behind single elements that were calculated last. Up to 100 are kept, one for all energies within
// a thousandth.
class TabChargeBase
{
public:
    TabChargeBase();
    ~TabChargeBase();
    void Clear();

    struct TabCharge;
    // The entry for these values and the present options, or none.
    const TabCharge* Find(int Z, double E, int Zt, int model, bool solid) const;
    const TabCharge& Add(int Z, double E, int Zt, int model, bool solid, const ChargeFractions& fractions, double mean);

private:
    std::unique_ptr<TabCharge[]> entries;
    int count = 0, last = -1;
};
TabChargeBase& ChargeStateCache();
