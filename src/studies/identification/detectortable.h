#pragma once

// What an identification plot shows, and with which blocks of the line it is measured.

#include "beamline/optics/rffolding.h"
#include "plotdata/axes.h"

class BLOCK;
class Compound;

enum class IdentQuantity { TKE = 0, dE, dE2, TOF, X, X2, Y, Z, AoverQ, Aminus2Q, Aminus3Q, Range };

struct IdentPlotKind {
    const char* title;
    IdentQuantity x, y;
};
constexpr int IdentPlotCount = 16;
extern const IdentPlotKind IdentPlotKinds[IdentPlotCount];    // in the order of the menu

ValueRange FoldRange(const RfFolding& folding, ValueRange times);    // over all periods

struct DetectorTable {
    // The blocks that the plot options name, up to the first Faraday cup; the cup stands for those that are not there.
    static DetectorTable FromOptions(int plotKind);

    const char* FindFault() const;    // what the user has to set in the plot options first; null for nothing
    // 100 micron to an energy-loss detector in use that has none. Returns its name, "" when none needed it.
    std::string GiveThickness() const;

    bool UsesQuantity(IdentQuantity quantity) const { return xQuantity == quantity || yQuantity == quantity; }
    bool UsesEnergyLoss() const;
    bool UsesTimeOfFlight() const;
    RfFolding GetFolding() const;    // of the x axis

    BLOCK* GetAxisBlock(IdentQuantity quantity) const;    // where the last of its parts is measured
    BLOCK* GetYieldGate() const;                          // null without one behind both axes
    BLOCK* GetPlotBlock() const;                          // the rates are those on arrival here

    const char* title = "";
    IdentQuantity xQuantity = {}, yQuantity = {};
    BLOCK *dE = nullptr, *dE2 = nullptr, *tke = nullptr, *x = nullptr, *x2 = nullptr, *y = nullptr;
    BLOCK *tofStart = nullptr, *tofStop = nullptr;
};

const Compound& MaterialOf(const BLOCK* detector);

// A line of the table of quantities.
struct IdentQuantityRule {
    const char* title;    // "%s" is the detector
    const char* information;
    BLOCK* DetectorTable::*detector;
    BLOCK* DetectorTable::*secondDetector;    // null for none
    std::optional<AxisCalibration::Of> calibration;
    bool neverNegative;
};
const IdentQuantityRule& RuleOf(IdentQuantity quantity);
std::string GetAxisTitle(const DetectorTable& table, IdentQuantity quantity);
std::string GetInformationText(const DetectorTable& table);    // on the detectors of both axes
