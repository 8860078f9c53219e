#pragma once

#include "plotdata/plot.h"

class Celement;
class User;

// How a fragment builds up over the depth of the target, directly and by way of other fragments.
struct TargetDepthPlots {
    Plot depth;
    std::optional<Plot> parents;    // chart of the nuclei from which it is made in a second step, if there are any
    std::string contributions;      // the same as a list, the largest first
};

// Empty when there is nothing to calculate or the user stopped it. The rates keep their own secondary reactions.
std::optional<TargetDepthPlots> MakeTargetDepthPlots(const Celement& fragment, User* user);
