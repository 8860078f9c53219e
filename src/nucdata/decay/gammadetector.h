#pragma once

struct GammaDetector;    // platform/options.h

// Probability to see a gamma ray of an implanted ion. Efficiencies in percent, energies in keV.

// Computes the one of area, distance and geometrical efficiency that the record selects from the other two, stores and
// returns it. The detector face is a disk in front of the source.
double SolidAngle(GammaDetector& detector);
double GetSolidAngleFraction(const GammaDetector& detector);    // geometrical efficiency

double EnergyEfficiency(const GammaDetector& detector, double energy_keV);    // 0 below the threshold

// Both together, as far as they are used; 100 when neither is.
double GammaDetectorEfficiency(const GammaDetector& detector, double energy_keV);
