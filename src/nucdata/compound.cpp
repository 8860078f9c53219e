/*
 * Keeps a material's composition in step with its derived values. Edits of an ingredient end in
 * UpdateFractions, which renews fractions, mean mass and mean Z; the density follows only on
 * request, because it may have been set by hand. UpdateDensity needs fresh fractions and therefore
 * renews them first. TargetMaterial is separate: it asks a replaceable function for the current
 * target and falls back on a beryllium foil.
 */
#include "nucdata/compound.h"

#include "nucdata/gasmolecules.h"
#include "nucdata/targetmaterial.h"

#include <algorithm>
#include <utility>

namespace {

// For divisors: an empty sum becomes 1, so that fractions come out as 0 and not as NaN.
double OrOne(double sum) { return sum == 0 ? 1 : sum; }

// Numbers that differ by less than a percent count as equal.
bool Alike(double a, double b)
{
    // Meant for values of zero or more: 100 is alike to 99 through 101, and two zeros are alike.
    return a * 1.01 >= b && a * 0.99 <= b;
}

const Compound& BerylliumFoil()
{
    static const Compound beryllium(4, 100, ThicknessUnit::MgCm2);
    return beryllium;
}

const Compound& (*&TargetFinder())()
{
    // A local static is set at its first use, so the finder works even during the start of other
    // globals.
    static const Compound& (*find)() = BerylliumFoil;
    return find;
}

}  // namespace

const Compound& TargetMaterial()
{
    return TargetFinder()();
}

// The function must not be null, since TargetMaterial calls it unchecked.
void ConnectTargetMaterial(const Compound& (*find)())
{
    TargetFinder() = find;
}

Compound::Compound(int Z, double thickness, int unit) : Ctarget(thickness, unit)
{
    ingredients[0] = CIngradient(true, Z);
    UpdateDensity();
}

void Compound::SetIngredientUsed(int i, bool used, bool updateDensity)
{
    if (i < 0 || i >= MaxIngredients || ingredients[i].used == used) return;
    // The first ingredient cannot be switched off, and others can be switched on only in a
    // mixture. Switching off works regardless, which KeepFirstIngredient relies on.
    if ((i == 0 && !used) || (i > 0 && used && !mixture)) return;
    ingredients[i].used = used;
    Recompose(updateDensity);
}

void Compound::SetIngredientAtoms(int i, int atoms, bool updateDensity)
{
    if (!IsIngredientUsed(i)) return;
    ingredients[i].atoms = atoms;
    Recompose(updateDensity);
}

void Compound::SetIngredientZ(int i, int Z, bool updateDensity)
{
    if (!IsIngredientUsed(i)) return;
    ingredients[i].Set(std::clamp(Z, 1, 100), -1);
    Recompose(updateDensity);
}

void Compound::SetIngredientByName(int i, std::string_view text, bool updateDensity)
{
    if (!IsIngredientUsed(i)) return;
    ingredients[i].Parse(text);
    if (ingredients[i].GetZ() > 100) ingredients[i].Set(100, -1);
    Recompose(updateDensity);
}

// The density stays as it was until UpdateDensity is called.
void Compound::SetIngredientMass(int i, double mass_u)
{
    if (!IsIngredientUsed(i)) return;
    ingredients[i].SetElementMass(mass_u);
    UpdateFractions();
}

void Compound::KeepFirstIngredient()
{
    mixture = false;
    for (int i = 1; i < MaxIngredients; ++i) SetIngredientUsed(i, false, true);
}

int Compound::CountIngredients() const
{
    return static_cast<int>(std::count_if(ingredients.begin(), ingredients.end(), [](auto& one) { return one.used; }));
}

double Compound::GetMolarMass() const
{
    double sum = 0;
    for (const CIngradient& one : ingredients) {
        if (one.used) sum += one.atoms * one.GetElementMass();
    }
    return sum;
}

int Compound::GetMainIngredient() const
{
    // The index starts at 0 and the first ingredient is always used, so the search by mass runs
    // only after an unused or invalid choice. On a tie the earlier ingredient wins.
    if (IsIngredientUsed(mainIngredient)) return mainIngredient;
    int main = 0;
    for (int i = 1; i < MaxIngredients; ++i) {
        if (ingredients[i].used && ingredients[i].massFraction > ingredients[main].massFraction) main = i;
    }
    return main;
}

void Compound::MoveMainIngredientFirst()
{
    // Whole ingredients change places with their fractions, so nothing needs recomputing.
    std::swap(ingredients[0], ingredients[GetMainIngredient()]);
    mainIngredient = 0;
}

bool Compound::IsSame(const Compound& other) const
{
    // Compared place by place: the same elements in another order count as different.
    for (int i = 0; i < MaxIngredients; ++i) {
        const CIngradient& a = ingredients[i];
        const CIngradient& b = other.ingredients[i];
        if (a.used != b.used) return false;
        if (a.used && (!a.IsSameNucleus(b) || a.atoms != b.atoms || !Alike(a.GetElementMass(), b.GetElementMass()))) {
            return false;
        }
    }
    return Alike(other.GetDensity(), GetDensity()) && IsGas() == other.IsGas() &&
           GetMainIngredient() == other.GetMainIngredient();
}

double Compound::GetAtomsPerMillibarn() const
{
    // Times a cross section in mb this gives reactions per ion. A GetEntry3() of 1 at a mean mass
    // of 12 u yields about 5.0e-8.
    return GetEntry3() * 1e-27 / (1.660538921e-21 * meanMass_u);
}

std::string Compound::BuildFormula() const
{
    const bool countOnes = IsMixture() || IsGas();
    std::string formula;
    for (const CIngradient& one : ingredients) {
        if (!one.used) continue;
        formula += one.GetSymbol();
        if (one.atoms != 1 && countOnes) formula += std::to_string(one.atoms);
    }
    return formula;
}

std::string Compound::GetTitle(int mode) const
{
    if (mode != -1 && GetEntry3() == 0) return " ";
    std::string title = BuildFormula();
    if (mode >= 1) {
        const std::string thickness = GetThicknessText(mode - 2);
        title += mode >= 2 ? " (" + thickness + ")" : " " + thickness;
    }
    return title;
}

void Compound::UpdateFractions()
{
    // CH2 with masses 12 and 1 has 3 atoms, mass 14 and charge 8: carbon gets atom fraction 1/3
    // and mass fraction 0.857, the mean mass is 4.67 and the mean Z 2.67.
    double atoms = 0, mass = 0, charge = 0;
    for (const CIngradient& one : ingredients) {
        if (!one.used) continue;
        atoms += one.atoms;
        mass += one.atoms * one.GetElementMass();
        charge += one.atoms * one.GetZReal();
    }
    atoms = OrOne(atoms);
    mass = OrOne(mass);
    // Unused ingredients get 0, so UpdateDensity can sum over all of them unchecked.
    for (CIngradient& one : ingredients) {
        one.atomFraction = one.used ? one.atoms / atoms : 0;
        one.massFraction = one.used ? one.atoms * one.GetElementMass() / mass : 0;
    }
    meanMass_u = mass / atoms;
    meanZ = OrOne(charge) / atoms;
}

double Compound::UpdateDensity()
{
    UpdateFractions();
    if (IsGas()) {
        SetDensity(CalcGasDensity(293.15, 760));
    } else {
        double density = 0;
        for (const CIngradient& one : ingredients) density += one.atomFraction * ElementDensitySolid[one.GetZ()];
        SetDensity(density);
    }
    return GetDensity();
}

// The gas constant is 62.36 l Torr / (mol K).
double Compound::CalcGasDensity(double temperature_K, double pressure_Torr) const
{
    // Entries of the same element are merged before the molecules are counted.
    std::map<int, int> atoms;
    for (const CIngradient& one : ingredients)
        if (one.used) atoms[one.GetZ()] += one.atoms;
    // Mass per molecule times pressure over RT; 0.001 turns litres into cm3. One molecule of 28 u
    // at 293.15 K and 760 Torr gives 0.00116 g/cm3.
    return GetMolarMass() / CountGasMolecules(atoms) / 62.36 / temperature_K * pressure_Torr * 0.001;
}

void Compound::Recompose(bool updateDensity)
{
    UpdateFractions();
    if (updateDensity) UpdateDensity();
}
