#pragma once

class distribution;

// Shape of the energy loss in thin layers, where rare large losses make a tail (Moyal), and a rounded profile between
// two bounds. Width and value have the same unit, any.

double MoyalDensity(double x);
double MoyalLossDensity(double x, double x0, double width);

// Fills the distribution with the shape around 0, from -44 to 4 widths. 0 when the width was too small and 1e-10 was
// taken.
int FillLossShape(distribution& shape, double width);

// A random value of that shape around a mean value; the mean itself for no width.
double SampleMoyalLoss(double mean, double width);
// The same around the most probable value.
double ScaleMoyalSample(double peak, double width);

// A random value between a and b, more often in the middle (b = a counts as a + 0.1).
double SampleInInterval(double a, double b);
