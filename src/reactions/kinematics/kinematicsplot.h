#pragma once

#include "nucdata/compound.h"
#include "plotdata/plot.h"
#include "reactions/kinematics/reactionplace.h"

class ReactionCinematique;

// What the plot of a reaction shows besides the reaction itself.
struct KinematicsPlotView {
    ReactionPlace place = ReactionPlace::Entrance;
    std::optional<Compound> target = {};    // given: energies at the entrance of the detectors, behind it
    std::optional<double> q_MeV = {};       // for the text, in place of that of the bare nuclei
    // The windows of a detector: centre-of-mass angle of C, laboratory angle, energy; the angles of both detectors.
    MarkerBand cm = {}, lab = {}, energy = {}, labC = {}, labD = {};
};

// Laboratory angles and energies of both products, against the centre-of-mass angle and against each other.
Plot MakeKinematicsPlot(const ReactionCinematique& reaction, const KinematicsPlotView& view = {});

// "48Ca + 9Be => 47K + 10B", without the target for a break-up; for plots.
std::string GetReactionEquation(const ReactionCinematique& reaction);
std::string GetExcitationsText(const ReactionCinematique& reaction);    // "(Excitations 0.0+0.0=>1.5+0.0)"

// A grazing angle in the laboratory up to this one is not worth telling, degrees.
constexpr double SmallestGrazingAngle = 0.0099;
