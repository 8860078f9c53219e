#pragma once

#include "plotdata/plot.h"

class Celement;

// The four models of the excitation energy for one prefragment and against the mass that the abrasion leaves, with the
// cross sections, impact parameters and angular momenta of these masses. Its text lines are left to the caller.
Plot MakePrefragmentExcitationPlot(const Celement& prefragment);
