/*
 * Fills in the starting colours, calculator materials and detector gas of the windows, and hands
 * out the one settings object that they share.
 */
#include "experiment/windowsettings.h"

#include <algorithm>

WindowSettings::WindowSettings()
    : decayBackground{{255, 255, 255}, {0, 0, 0},       {255, 160, 180}, {120, 180, 255}, {190, 160, 230},
                      {255, 255, 120}, {255, 215, 150}, {190, 225, 180}, {255, 140, 60},  {255, 170, 120},
                      {255, 200, 80},  {120, 210, 120}, {170, 215, 170}, {120, 210, 190}, {190, 230, 110},
                      {225, 225, 225}, {200, 200, 200}, {90, 150, 235},  {255, 120, 130}},
      calculatorRange(14, 100), goodiesLoss(14, 100), goodiesRange(14, 100)
{
    // Goes first, because it would overwrite the label set for class 1 below.
    std::fill_n(decayLabel, DecayClassCount, Colour{0, 0, 128});
    decayFont[1] = {255, 255, 255};    // on black
    decayLabel[1] = {255, 255, 0};

    // 500 mm of isobutane at 760 torr.
    Compound& gas = mspDetectorMaterial;
    // Four atoms of carbon and ten of hydrogen: C4H10.
    gas.SetIngredientZ(0, 6);
    gas.SetIngredientAtoms(0, 4);
    gas.SetIngredientUsed(1, true);
    gas.SetIngredientZ(1, 1);
    gas.SetIngredientAtoms(1, 10);
    gas.SetGas();
    gas.SetDensity(0.00242);
    gas.SetThickness(500000, ThicknessUnit::Micron);
}

WindowSettings& WindowOptions()
{
    // Made on the first call; each caller gets the same object and may change it.
    static WindowSettings settings;
    return settings;
}
