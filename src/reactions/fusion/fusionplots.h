#pragma once

#include "plotdata/plot.h"

class ReactionNew;
struct DeexcitationChannels;
struct PartialWaves;

// The ingredients of the fusion model for the beam on a nucleus of the target.

// Against the angular momentum.
Plot MakePartialCrossSectionPlot(const ReactionNew& reaction, const PartialWaves& waves);
Plot MakeFusionBarrierPlot(const ReactionNew& reaction);
Plot MakeFusionProbabilityPlot(const ReactionNew& reaction, const DeexcitationChannels& channels);

// Against the distance between the centres.
Plot MakeFusionPotentialPlot(const ReactionNew& reaction);
Plot MakeFusionPotentialMap(const ReactionNew& reaction);    // the potential and its slope, for every wave
Plot MakeBassFusionPlot(const ReactionNew& reaction);
