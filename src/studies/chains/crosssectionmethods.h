#pragma once

#include "plotdata/chains/chainplot.h"

#include <optional>

class FissionSources;

// The cross sections (mb) that a plot compares: the models of the present mechanism and the user's list, as far as the
// user chose them. While it lives, a long model run asks for its range once only.
class CrossSectionMethods {
public:
    // fission: for the fission mechanisms, whose one model is called by the name given.
    CrossSectionMethods(const PlotTypeRange& range, const FissionSources* fission = nullptr, bool initial = false,
                        const std::string& fissionName = {});
    ~CrossSectionMethods();
    CrossSectionMethods(const CrossSectionMethods&) = delete;

    const std::vector<ChainQuantity>& Get() const { return quantities; }
    bool HasUserFile() const { return userFile; }    // as the last one
    bool IsOnlyUserFile() const { return userFile && quantities.size() == 1; }
    bool HasFirstModel() const { return firstModel; }    // abrasion-ablation, evaporation after fusion, or fission

    std::string GetMethodText() const;    // "Method: " and the first one, the user's list with its file

private:
    NucleusValue AskModel(const Celement& nucleus, int method);

    std::vector<ChainQuantity> quantities;
    bool userFile = false, firstModel = false;
    bool runRefused = false;
};

std::string GetFastModeText();    // " (AA fast)" where that is on
