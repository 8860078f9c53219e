#pragma once

#include "nucdata/distrfour.h"
#include "studies/distributions/panetable.h"
#include "transport/calculatednucleus.h"

// One calculated nucleus, carried to the block of a plot once more. Read its shapes before the next one walks.
class BlockShapes {
public:
    explicit BlockShapes(const BlockPlotRequest& request) : request(request), block(*request.block) {}

    void Carry(const Ccalc& nucleus);
    bool HasSet() const { return hasSet; }
    // Of any height. Nothing where the nucleus does not come, or is only made behind that place.
    std::optional<Curve> GetShape(const PaneRule& pane, int plane);

private:
    std::optional<distribution> FindDistribution(PaneSource source, int plane) const;
    std::optional<distribution> FindKinematics(PaneSource source, int plane) const;
    distribution ConvertMomenta(const distribution& momenta, const PaneRule& pane) const;

    const BlockPlotRequest request;
    BLOCK& block;
    Ccalc record;
    distrFour set;
    bool hasSet = false, hasKinematics = false, madeHere = false;
};
