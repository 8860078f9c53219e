#pragma once

#include "ui/dialog.h"

#include <array>
#include <optional>

class Compound;

// A line of the list of common materials.
struct CommonMaterial {
    std::string name, formula;
    double density_gcm3;
};
constexpr int MaterialGroupCount = 4;    // solids of nuclear physics, plastics, liquids, gases
using MaterialGroups = std::array<std::vector<CommonMaterial>, MaterialGroupCount>;

std::optional<MaterialGroups> ReadCommonMaterials(const std::string& path);    // nothing: it cannot be read
// Elements, density and state; the thickness stays. Five elements at most, what follows is left out. False: the formula
// holds an unknown element or none, or several for a material of one element, and the material stays as it was.
bool SetCommonMaterial(Compound& material, const CommonMaterial& common, bool isGas);

// "Compounds": takes a ready-made material from the list that comes with the program.
class TCompoundDlg : public Dialog {
public:
    enum { FirstList = 17400, FirstInput = 17404 };    // of the four groups
    TCompoundDlg(Host host, Compound& material);
    int exec() override;    // without the list only a message is shown

private:
    std::optional<MaterialGroups> groups;
    std::string path;
};
