#pragma once

class Compound;

// Radiation length of a material, mg/cm2; 0 when it has none. mode 1: compact fit, else the formula by Tsai.
double RadiationLength(const Compound& material, int mode);
