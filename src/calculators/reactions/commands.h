#pragma once

#include "ui/commands.h"

// The fusion-residue calculator, the fusion information window and the characteristics of the reaction.
void BindReactionCalculators(Host host);
