#pragma once

#include "reactions/kinematics/fragmentplot.h"
#include "reactions/kinematics/kinematicsplot.h"
#include "ui/commands.h"

// The plots of a two-body reaction or a break-up. Both work on a copy of the reaction.

// Angles and energies of both products. A reaction with an unknown mass is drawn with Q = 0, after a warning.
void PlotReactionKinematics(Host host, ReactionCinematique reaction, KinematicsPlotView view = {});

// Asks for the settings of the Monte Carlo plot of the fragment, opens it and starts its run.
void RunFragmentPlot(Host host, ReactionCinematique reaction, const FragmentPlotRequest& request = {});
