#pragma once

class Celement;
class Compound;
struct MspFocalScale;

// The magnetic spectrometer MSP-144: an ion of the energy E (MeV/u) lands at X (m) along the focal plane when
// E = k(B) (B X Q / m)^2, with the field B in T and the mass m in u.

double MspCoefficient(double B);
double MspEnergy(double B, double X, double Q, double m);
double MspDistance(double E, double B, double Q, double m);
double MspField(double E, double X, double Q, double m);    // NoValue beyond the reach of the magnet

// The pressure (torr) at which the ion stops at the end of the detector, whose density is that of 760 torr.
double MspGasPressure(const Celement& ion, double E, const Compound& detector);

double MspMetresToChannel(MspFocalScale& scale, double X);    // a scale without length gets one of 0.01 m
double MspChannelToMetres(const MspFocalScale& scale, double channel);
bool IsOnDetector(const MspFocalScale& scale, double X);
