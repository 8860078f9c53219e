#pragma once

#include "beamline/optics/matrix.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "numerics/distribution/distribution2.h"

#include <array>
#include <optional>
#include <string>

// The set-up of the catcher utility. Along the beam: a source, a free flight, up to three layers, the target, up to
// three more layers, a free flight and a conical catcher. A plain value.
struct o_isol_catcher {
    enum Place { ReactionPlace = 0, FragmentStop = 1, ProjectileStop = 2 };
    enum View { ZAndRadius = 0, ZAndDistance, ZAndX, ZAndY, XAndY };
    enum Reaction { Fragmentation = 0, Fusion = 1 };
    enum CrossSectionSource { Models = 0, ExcitationFile = 1 };
    static constexpr int MaterialCount = 6, MaterialsBeforeTarget = 3;

    double sourceToTarget_mm = 20, targetToCatcher_mm = 30;
    double targetRadius_mm = 20;                                // also that of the layers
    double catcherRadius1_mm = 25, catcherRadius2_mm = 30;      // at its front and its back
    Cproj projectile{3, 4, 3, 35, 1, IntensityUnit::pnA};
    Celement fragment{2, 4};
    Compound target{4, 2, ThicknessUnit::Mm};
    Compound catcher{6, 10, ThicknessUnit::Mm};
    BEAM emittance{1, 5, 1, 5, 0, 0.1};                         // one sigma
    int place = FragmentStop;                                   // what is plotted
    int view = ZAndRadius;
    double minimumSize_mm = 1;                                  // with which a layer is drawn
    std::array<Compound, MaterialCount> materials = NoMaterials();
    std::array<int, MaterialCount> useMaterial = {};
    int reaction = Fragmentation;
    int crossSectionSource = Models;
    std::string excitationFile;                                 // in the user's folder "CrossSections"; "" for none
    int excitationPoints = 0;
    std::optional<distribution2> excitationFunction;            // mb against MeV/u

    void Assign(const o_isol_catcher& other) { *this = other; }
    // Forgets the function and does not read the file. 1, or 0 without a name.
    int SetExcitationFile(const std::string& name)
    {
        excitationFile = name;
        excitationPoints = 0;
        excitationFunction.reset();
        return !name.empty();
    }

private:
    static std::array<Compound, MaterialCount> NoMaterials()
    {
        std::array<Compound, MaterialCount> layers;
        layers.fill(Compound(6, 0, ThicknessUnit::MgCm2Path));
        return layers;
    }
};
