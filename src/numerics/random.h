#pragma once

// The one stream of random numbers of the program. Not for use from several threads.

// A new run of numbers, started from the clock.
void SeedRandom();

// A repeatable run of numbers, for tests. The run of a fresh program is the one of seed 13.
void SeedRandom(int seed);

double RandomUniform();    // in the open interval (0, 1)

// Gaussian, cut at 6 sigma; the mean when sigma is not above 0.
double RandomGauss(double mean, double sigma);

// Two half Gaussians that meet at the mean without a step.
double RandomAsymGauss(double mean, double leftSigma, double rightSigma);

// Gaussian that stays within mean +- bound. A bound of a tenth of sigma or less counts as sigma.
double RandomTruncGauss(double mean, double sigma, double bound);

// A direction uniform on the sphere.
double RandomPolarAngle();    // rad, 0 to pi
double RandomAzimuth();       // rad, 0 to 2 pi

enum DiskFill { DiskCircle = 0, DiskArea = 1, DiskGaussRing = 2 };

// A point on the circle, uniform over its area, or on a ring with a Gaussian radius. Returns the radius used.
double RandomPointInDisk(int type, double radius, double& x, double& y, double sigma = 0);

enum RectangleFill { RectangleBorder = 0, RectangleArea = 1, RectangleBlurredBorder = 2 };

void RandomPointOnRectangle(int type, double x1, double x2, double y1, double y2, double& x, double& y,
                            double sigmaX = 0, double sigmaY = 0);
