#pragma once

#include "evaporation/abrasionablation.h"

#include <vector>

class ReactionNew;

// The compound nuclei of one reaction by excitation energy and angular momentum. Their number is the caller's; the
// partial waves only share it out, among groups that are close enough in angular momentum to decay alike.
class CompoundNuclei {
public:
    explicit CompoundNuclei(const ReactionNew& reaction) : reaction(reaction) {}

    // So many (mb) at the energy that the reaction has now.
    void Add(double crossSection_mb);

    // Their evaporation.
    AblationTask MakeTask() const;

private:
    const ReactionNew& reaction;
    std::vector<SpinGroup> groups;
};

// All that the beam makes on its way through the production target, each depth with its own energy and cross section.
// The cross sections of the task are means over the whole thickness.
AblationTask MakeFusionInTarget();
