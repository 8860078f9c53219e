#pragma once

// How an experimenter gets Z and A - kQ from his detectors, and how well.

class Celement;

// The loss in a thin detector goes with Z^2 L(beta), L = ln(5930 beta^2 gamma^2) / beta^2 - 1 (Bethe, for silicon).
// The constant makes ZFromEnergyLoss right for this nucleus; 0 where the formula does not hold.
double ZCalibrationConstant(const Celement& nucleus, double beta, double loss_MeV);
double ZFromEnergyLoss(double beta, double loss_MeV, double constant);

// How far Z moves, on the mean of both ways, when beta falls by one step while the loss rises by the other.
double CalcZWidth(const Celement& nucleus, double beta, double betaStep, double loss_MeV, double lossStep_MeV);

// One sigma of A - kQ, where A comes from the total energy and the velocity, and Q from A and the rigidity. The errors
// of energy and velocity are relative.
double CalcMassChargeWidth(double mass_u, double Q, int k, double beta, double energyError, double betaError);
