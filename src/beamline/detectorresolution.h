#pragma once

// What the detectors add to the widths of measured quantities, one sigma.

class BLOCK;
class Compound;

// MeV. The detector has it in MeV or as a percentage of what it measures.
double EnergyResolution(const Compound& detector, double energy_MeV);
// Of a time of flight, ns. Where the RF starts it, the length of the bunch stands for the first detector.
double TimeResolution(const BLOCK& start, const BLOCK& stop);
