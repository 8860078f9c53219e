#pragma once

#include "nucdata/element.h"
#include "nucdata/target.h"

#include <array>

// One element of a material. Its atomic mass is the element mass of the nucleus.
class CIngradient : public Celement {
public:
    explicit CIngradient(bool used = false, int Z = 14) : Celement(Z, -1), used(used) {}

    int atoms = 1;
    bool used = false;
    double atomFraction = 0;
    double massFraction = 0;
};

// A material: a layer made of up to five elements. A plain value, copied without allocation.
class Compound : public Ctarget {
public:
    static constexpr int MaxIngredients = 5;

    explicit Compound(int Z = 14, double thickness = 1, int unit = ThicknessUnit::Micron);
    void Assign(const Compound& other) { *this = other; }

    // Edits of ingredient i = 0 to 4; those of an unused one are ignored, and the first is always used.
    // The density follows the elements only when asked to.
    void SetIngredientUsed(int i, bool used, bool updateDensity = false);
    void SetIngredientAtoms(int i, int atoms, bool updateDensity = false);
    void SetIngredientZ(int i, int Z, bool updateDensity = false);    // Z within 1 and 100
    void SetIngredientByName(int i, std::string_view text, bool updateDensity = false);
    void SetIngredientMass(int i, double mass_u);
    void KeepFirstIngredient();
    Compound& SetMixture() { mixture = true; return *this; }          // allows more than one ingredient

    const CIngradient& GetIngredient(int i) const { return ingredients[i]; }
    bool IsIngredientUsed(int i) const { return i >= 0 && i < MaxIngredients && ingredients[i].used; }
    bool IsMixture() const { return CountIngredients() > 1; }
    bool MayBeMixture() const { return mixture; }
    int CountIngredients() const;
    int GetIngredientZ(int i) const { return ingredients[i].GetZ(); }
    int GetIngredientN(int i) const { return ingredients[i].GetN(); }
    int GetIngredientA(int i) const { return ingredients[i].GetA(); }
    int GetIngredientAtoms(int i) const { return ingredients[i].atoms; }
    double GetIngredientMass(int i) const { return ingredients[i].GetElementMass(); }
    double GetComponentFraction(int i) const { return ingredients[i].atomFraction; }
    double GetComponentMassFraction(int i) const { return ingredients[i].massFraction; }
    // Sum of part(Z, mass in u) over the elements, weighted by their shares of the mass.
    template <class Part>
    double SumByMass(Part part) const
    {
        double sum = 0;
        for (const CIngradient& one : ingredients)
            if (one.used) sum += one.massFraction * part(one.GetZ(), one.GetElementMass());
        return sum;
    }
    double GetMolarMass() const;                                      // u
    double GetMeanAtomicMass() const { return meanMass_u; }
    double GetMeanZ() const { return meanZ; }

    // The main ingredient: the one chosen, otherwise the heaviest part of the mass.
    int GetMainIngredient() const;
    void SetMainIngredient(int i) { mainIngredient = i; }
    int GetMainZ() const { return ingredients[GetMainIngredient()].GetZ(); }
    std::string GetMainSymbol() const { return ingredients[GetMainIngredient()].GetSymbol(); }
    void MoveMainIngredientFirst();
    const CIngradient& GetCurrentIngredient() const { return ingredients[GetMainIngredient()]; }

    bool IsSame(const Compound& other) const;      // composition, state and density, not thickness
    double GetAtomsPerMillibarn() const;           // atoms per cm2 along the beam, times 1e-27

    std::string BuildFormula() const;              // "CH2"
    // Mode 0 the formula, 1 with the thickness, 2 with the thickness in brackets, 3 the same for plots;
    // " " for a layer without thickness, whose formula mode -1 gives.
    std::string GetTitle(int mode) const;

    void UpdateFractions();
    double UpdateDensity();                        // from the elements; a gas as an ideal gas at 20 C and 1 atm
    double CalcGasDensity(double temperature_K, double pressure_Torr) const;    // g/cm3, of an ideal gas

private:
    void Recompose(bool updateDensity);

    std::array<CIngradient, MaxIngredients> ingredients;
    double meanMass_u = 1;
    double meanZ = 1;
    bool mixture = true;
    int mainIngredient = 0;
};
