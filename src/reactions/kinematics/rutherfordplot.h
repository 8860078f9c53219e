#pragma once

#include "plotdata/plot.h"

class ReactionCinematiqueDistribution;

// Coulomb orbits: angles in degrees in the centre-of-mass frame, lengths in fm. a is half the closest approach of a
// head-on collision.
double ImpactParameterAt(double theta_deg, double a_fm);
double ClosestApproachAt(double theta_deg, double impactParameter_fm);

// Cross section and impact parameter of elastic scattering in both frames, and the closest approach.
Plot MakeRutherfordPlot(const ReactionCinematiqueDistribution& reaction);
