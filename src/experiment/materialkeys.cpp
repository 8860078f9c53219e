#include "experiment/materialkeys.h"

#include "experiment/keyvalues.h"
#include "experiment/savable.h"
#include "nucdata/compound.h"
#include "platform/profile.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

static std::string IngredientKey(int i) { return "ingradient" + std::to_string(i + 1); }

MaterialTexts PrintMaterial(const Compound& material)
{
    MaterialTexts texts;
    for (int i = 0; i < Compound::MaxIngredients; ++i) {
        if (material.IsIngredientUsed(i)) {
            texts.ingredients.push_back(Format("%d,%d,%.3f", material.GetIngredientZ(i), material.GetIngredientAtoms(i),
                                               material.GetIngredientMass(i)));
        }
    }
    texts.layer = Format("%1d,%1d,%.7g,%.7g,%s,%1d", int(texts.ingredients.size()), material.GetUnit(),
                         material.GetThickness(), material.GetDensity(),
                         PrintFaithfully("%.3f", material.GetAngle()).c_str(), material.IsGas() ? 1 : 0);
    return texts;
}

void SetMaterial(Compound& material, const std::string& layer, const std::array<std::optional<std::string>, 5>& ingredients,
                 bool mayBeReversed, const KeyComplaint& complain)
{
    constexpr double Heaviest_u = 350, Densest_gcm3 = 1000, Steepest_deg = 89.999;
    int count = 1, unit = material.GetUnit(), isGas = material.IsGas();
    double thickness = std::nan(""), density = material.GetDensity(), angle = material.GetAngle();
    complain("detector", TakeValues(layer, {{count, {1, Compound::MaxIngredients}}, {unit, {0, 7}},
                                            {thickness, mayBeReversed ? Limits() : NotNegative},
                                            {density, {0, Densest_gcm3, true}}, {angle, {-Steepest_deg, Steepest_deg}},
                                            {isGas, {0, 1}}}));

    // The elements first, since they would change the density.
    for (int i = 1; i < Compound::MaxIngredients; ++i) material.SetIngredientUsed(i, i < count);
    for (int i = 0; i < count; ++i) {
        if (!ingredients[i]) continue;
        int Z = material.GetIngredientZ(i), atoms = 1;
        double mass_u = 0;    // that of the element as it is found
        complain(IngredientKey(i),
                 TakeValues(*ingredients[i], {{Z, {1, 100}}, {atoms, {1, 1e6}}, {mass_u, {0, Heaviest_u}}}));
        material.SetIngredientZ(i, Z);
        material.SetIngredientAtoms(i, atoms);
        if (mass_u >= Z) material.SetIngredientMass(i, mass_u);
        else if (mass_u > 0) complain(IngredientKey(i), Format("a mass of %g is less than Z", mass_u));
    }
    isGas == 1 ? material.SetGas() : material.SetSolid();
    if (density > 0) material.SetDensity(density);
    material.SetAngle(angle);
    if (!std::isnan(thickness)) material.SetThickness(thickness, unit);
}

std::string FindUnsavable(const Compound& material, bool mayBeReversed)
{
    const MaterialTexts texts = PrintMaterial(material);
    std::array<std::optional<std::string>, 5> ingredients;
    std::ranges::copy(texts.ingredients, ingredients.begin());
    Compound read = material;
    std::string faults;
    SetMaterial(read, texts.layer, ingredients, mayBeReversed, [&](const std::string& key, const std::string& fault) {
        if (!fault.empty()) faults += key + ": " + fault + "\n";
    });
    return faults;
}

void WriteCompoundToProfile(ProfileFile& file, const std::string& section, const Compound& material)
{
    const MaterialTexts texts = PrintMaterial(material);
    file.Set(section, "detector", texts.layer + "  ; " + LayerComment);
    for (int i = 0; i < Compound::MaxIngredients; ++i) {
        if (i < int(texts.ingredients.size())) {
            file.Set(section, IngredientKey(i), texts.ingredients[i] + "   ; " + IngredientComment);
        } else {
            file.Remove(section, IngredientKey(i));
        }
    }
}

bool ReadCompoundFromProfile(const ProfileFile& file, const std::string& section, Compound& material)
{
    const std::optional<std::string> layer = file.Get(section, "detector");
    if (!layer) return false;
    std::array<std::optional<std::string>, 5> ingredients;
    for (int i = 0; i < Compound::MaxIngredients; ++i) ingredients[i] = file.Get(section, IngredientKey(i));
    SetMaterial(material, *layer, ingredients);
    return true;
}
