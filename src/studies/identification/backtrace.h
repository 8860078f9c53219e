#pragma once

// What the detectors measure of the ions that arrive at the plot block: each momentum there is followed back up the
// line.

#include "beamline/optics/deviation.h"
#include "beamline/optics/matrix.h"
#include "beamline/travellingion.h"
#include "nucdata/matter/range.h"
#include "nucdata/reglage.h"
#include "studies/identification/detectortable.h"

#include <array>
#include <functional>
#include <utility>
#include <vector>

class Ccalc;

// How the transmission hands over the ions at a block: groups of one momentum each, at the entrance of a material and
// at the exit of an optical block.
struct ObmenStruct {
    using Ray = std::array<double, 4>;    // x (mm), a (mrad), y (mm), b (mrad)
    struct Group {
        double momentum_MeVc;
        Ray mean;
    };
    void CopyFromBlock();    // from WalkOptions::atBlock
    const Group& FindCentre() const;    // the group at which half of the ions are passed
    // The first and the last group without the tails that no run will reach: ions about to stop in them must not set
    // the limits of a plot.
    std::pair<int, int> FindSeenGroups() const;

    std::vector<Group> groups;
    std::vector<double> shares;    // of the ions between each group and the next; together 1, or all 0
};

// It reads the line as the walk of this nucleus has left it, so it lives inside that walk.
class BackTrace {
public:
    BackTrace(const DetectorTable& table, const Ccalc& nucleus, BLOCK& last);

    // The group in the middle: it calibrates Z and gives the widths.
    void SetCentre(const ObmenStruct::Group& group);
    struct Blur {
        double spread = 0;        // of the ions within a group
        double resolution = 0;    // of the detectors
    };
    Blur GetBlur(IdentQuantity quantity) const;    // of the group followed last

    void Follow(const ObmenStruct::Group& group);
    double GetValue(IdentQuantity quantity) const;    // times are not folded by the RF

private:
    // The ray at the entrance of a block. A second one is faster by the momentum width within its group.
    struct Stage {
        BLOCK* block;
        TravellingIon ion;
        double momentumStep = 0;
        bool timed = false;
        double reference[2] = {};            // optical: momentum on the axis in each plane
        Deviation deviation;
        double kickSlope = 0, kickOffset = 0;    // RF separator: mm against MeV/c
        std::optional<MATRIX> inverse = {};      // optical: of positions and angles, where the map has one
        IonRange range = {};                 // material, or the gas of a separator
        double gas_mgcm2 = 0;

        double E1 = 0, E2 = 0, position_mm[2] = {}, loss_MeV = 0, lossSpread_MeV = 0;
    };
    const Stage& At(const BLOCK* block) const;
    const Stage& BehindLastMagnet(const Stage& detector) const;    // upstream of it
    void PrepareOptics(Stage& stage, const Ccalc& nucleus);
    static void MoveBack(Stage& stage, double momentum, ObmenStruct::Ray& ray);
    void FlyBack(const Stage& stage, double& E1, double& E2);
    Blur GetLossBlur(const Stage& stage) const;
    double GetRangeShown(double energy_MeVu) const;

    const DetectorTable& table;
    std::vector<Stage> stages;    // from the last block upstream
    double mass_u;
    double rangeFactor = 1;    // from mg/cm2 to the unit of the range detector
    double zConstant = 0;
    double time_ns = 0, timeSpread_ns = 0;
};

// Sends the nucleus down the line and hands over what arrives at the plot block, with the trace set on its centre.
// Nothing is called when no ion arrives.
void TraceArrivingIons(const DetectorTable& table, const Ccalc& nucleus,
                       const std::function<void(const ObmenStruct&, BackTrace&)>& use);
