#pragma once

#include <string>
#include <vector>

#include "plotdata/chains/plottype.h"
#include "plotdata/plot.h"

class User;

// A reduced cross section, used as a primary one, gives the yield that primary and secondary reactions give together in
// the present target. All of this reads the memory of secondary reactions.

// Fills that memory for every nucleus down to hydrogen. False when the user stopped it, or without a target.
bool CalcSecondaryReactionsDownToHydrogen(User* user);

// One value for each nucleus of the memory, NoValue where it has none. Reduced cross sections (mb) start from the
// models, never from the user's list; of abrasion-fission they include the other regions that take part.
// Empty when the user stopped a model run.
enum class ReducedMode { CrossSections = 0, Coefficients = 1 };
std::vector<double> ComputeReducedCrossSections(ReducedMode mode);

// Whether they are such a sum of several regions, which a list of user cross sections would count for one of them.
bool AreRegionsSummed();

// From those values: the text of a ".cs2" file, and the plots.
std::string MakeReducedCrossSectionText(const std::vector<double>& reduced);
Plot MakeSecondaryCoefficientPlot(const std::vector<double>& coefficients);
Plot MakeReducedCrossSectionPlot(const std::vector<double>& reduced, const PlotTypeChoice& choice,
                                 const PlotTypeRange& range);
