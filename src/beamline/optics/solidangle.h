#pragma once

// Solid angles in msr.

double SolidAngleEllipse(double a_mrad, double b_mrad);    // half-widths
// The window theta0 +- dTheta in polar and +- dPhi in azimuthal angle, in rad.
double SolidAngleRect(double theta0, double dTheta, double dPhi);
double SolidAngleCone(double theta);                       // half opening angle, rad
double ConeAngleFromSolidAngle(double omega_msr);          // rad
