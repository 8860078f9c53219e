#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

class Compound;
class ProfileFile;

// A material in a settings file: the key "detector" with number of elements, unit of the thickness, thickness, density,
// tilt and state, and one key "ingradient" for each element.
void WriteCompoundToProfile(ProfileFile& file, const std::string& section, const Compound& material);
// False: no such material in this section, and it stays as it was. An element without its key stays too.
bool ReadCompoundFromProfile(const ProfileFile& file, const std::string& section, Compound& material);

// The same values for files of another form.
struct MaterialTexts {
    std::string layer;
    std::vector<std::string> ingredients;
};
constexpr const char* LayerComment = "Number,State,Thickness,density,angle,SolidGas";
constexpr const char* IngredientComment = "Z,Atoms,Mass";
MaterialTexts PrintMaterial(const Compound& material);
// Layers of a reversed line have a negative thickness. A value with a fault changes nothing, and its key is told.
using KeyComplaint = std::function<void(const std::string& key, const std::string& fault)>;
void SetMaterial(Compound& material, const std::string& layer, const std::array<std::optional<std::string>, 5>& ingredients,
                 bool mayBeReversed = false, const KeyComplaint& complain = [](auto&, auto&) {});
