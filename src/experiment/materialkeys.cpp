#include "experiment/materialkeys.h"

#include "nucdata/compound.h"
#include "platform/novalue.h"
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
    texts.layer = Format("%1d,%1d,%.7g,%.7g,%.3f,%1d", int(texts.ingredients.size()), material.GetUnit(),
                         material.GetThickness(), material.GetDensity(), material.GetAngle(), material.IsGas() ? 1 : 0);
    return texts;
}

void SetMaterial(Compound& material, const std::string& layer, const std::array<std::optional<std::string>, 5>& ingredients,
                 bool mayBeReversed)
{
    int count = 1, unit = material.GetUnit(), isGas = material.IsGas();
    double thickness = material.GetThickness(), density = material.GetDensity(), angle = material.GetAngle();
    const char* next = ScanInt(unit, ScanInt(count, layer.c_str()));
    ScanInt(isGas, ScanDouble(angle, ScanDouble(density, ScanDouble(thickness, next))));

    // The elements first, since they would change the density.
    count = std::clamp(count, 1, int(Compound::MaxIngredients));
    for (int i = 1; i < Compound::MaxIngredients; ++i) material.SetIngredientUsed(i, i < count);
    for (int i = 0; i < count; ++i) {
        if (!ingredients[i]) continue;
        int Z = material.GetIngredientZ(i), atoms = 1;
        double mass_u = NoValue;
        ScanDouble(mass_u, ScanInt(atoms, ScanInt(Z, ingredients[i]->c_str())));
        material.SetIngredientZ(i, std::clamp(Z, 1, 100));
        material.SetIngredientAtoms(i, std::max(atoms, 1));
        if (mass_u > 0) material.SetIngredientMass(i, mass_u);
    }
    isGas == 1 ? material.SetGas() : material.SetSolid();
    if (density > 0) material.SetDensity(density);
    if (std::abs(angle) < 90) material.SetAngle(angle);
    if (thickness >= 0 || (mayBeReversed && HasValue(thickness))) material.SetThickness(thickness, std::clamp(unit, 0, 7));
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
