#pragma once

#include <string>

#include "plotdata/plot.h"

class DifCcross;
class ReactionCinematique;

// What an angular distribution of a two-body reaction means in the laboratory: dSigma/dOmega and dSigma/dTheta in both
// frames, each beside the isotropic distribution of the same cross section. A fragment that is slower than the centre
// of mass reaches each laboratory angle twice, so these panes then have two more curves for the backward branch.
// The distribution must have data, and the reaction must be possible.
Plot MakeAngularDistributionPlot(DifCcross measured, const ReactionCinematique& reaction);

// "18O (10.0 MeV/u) + 2H --> 19O", without the residue.
std::string GetTwoBodyText(const ReactionCinematique& reaction, int nameFormat);
