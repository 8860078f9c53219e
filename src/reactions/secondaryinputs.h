#pragma once

#include "evaporation/modelinputs.h"

// All that the coefficients of secondary reactions depend on, but for the thickness of the target: the filters, the
// model of the secondary reactions, and whatever makes the primary cross sections of the present mechanism.
ModelInputs GetSecondaryInputs(const Compound& target);
