#pragma once

#include <array>
#include <limits>
#include <memory>
#include <optional>

class Celement;
class Compound;

// Charge states of ions behind matter. Energies are kinetic, in MeV/u.

// The codes of the models, as options and documents store them.
enum ChargeModel {
    WingerCharges = 0, LeonCharges = 1, ShimaCharges = 2, GlobalWithWinger = 3, GlobalWithLeon = 4, SchiwietzCharges = 5,
    ChargeModelCount
};

// Entry i is the fraction of ions with i electrons, charge Z - i, for i = 0 to Z - 1. The entries add up to 1.
using ChargeFractions = std::array<double, 201>;

// All that dialogs, plots, warnings and files know of a model. A new one needs a code, its formula and a row.
struct ChargeModelRow {
    const char* shortName;    // in plots
    const char* title;        // in the dialog that chooses it
    double lowest_MeVu = 0, highest_MeVu = std::numeric_limits<double>::infinity();    // where it holds
    // Behind one element of the target, of mass Mt (u): fills the fractions and returns the mean charge.
    double (*calculate)(ChargeFractions& fractions, const Celement& ion, double E, int Zt, double Mt, bool solid);
    int slowIons = -1;        // GLOBAL is mixed with this model at low energies; -1: the row is not GLOBAL
};
extern const std::array<ChargeModelRow, ChargeModelCount> ChargeModels;

constexpr bool IsChargeModel(int code) { return code >= 0 && code < ChargeModelCount; }
inline bool UsesGlobal(int code) { return IsChargeModel(code) && ChargeModels[code].slowIons >= 0; }

// The distribution that was calculated last: copy what you need before the next call.
const ChargeFractions& ChargeDistribution();
ChargeFractions OneCharge(const Celement& ion, int charge);

// Fills ChargeDistribution() for the ion behind the material by the model of the options and returns the mean charge. With
// the GLOBAL model in non-equilibrium mode fast ions behind a thin layer still remember how they came: bare.
// forceEquilibrium ignores that mode.
double CalcChargeStateDistribution(const Celement& ion, double E, const Compound& material,
                                   bool forceEquilibrium = false);
// The same; width gets the standard deviation of the charge.
double CalcMeanChargeAndWidth(const Celement& ion, double E, const Compound& material, double& width,
                              bool forceEquilibrium = false);

// The same for ions with these fractions before the layer, or where a reaction has made them: at all depths of it alike.
enum class StartInLayer { Entrance, AnyDepth };
double CalcChargeStateDistribution(const Celement& ion, double E, const Compound& material, const ChargeFractions& before,
                                   StartInLayer start = StartInLayer::Entrance);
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
// GLOBAL, mixed with a model for slow ions (Winger or Leon). With a thickness the fractions are those of the ions before
// the layer, else the result is in equilibrium.
double ChargeStatesGlobal(ChargeFractions& fractions, const Celement& ion, double E, int Zt, double Mt, int slowIons,
                          std::optional<double> thickness_mgcm2 = {}, StartInLayer start = StartInLayer::Entrance);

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
