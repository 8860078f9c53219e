#pragma once

#include "nucdata/element.h"

enum class IntensityUnit { enA = 0, pnA = 1, pps = 2, kW = 3 };

// The projectile: the primary beam as it hits the target.
class Cproj : public Celement {
public:
    double energy_MeVu = 140;
    double rfFrequency_MHz = 20;
    double bunchWidth_ns = 1;    // FWHM

    Cproj() : Cproj(20, 28, 20, 140, 1, IntensityUnit::pnA) {}
    Cproj(int Z, int N, int Q, double energy_MeVu, double intensity, IntensityUnit unit);
    void Assign(const Cproj& other) { *this = other; }

    void SetNucleus(const Celement& nucleus) { Celement::Assign(nucleus); }

    // The intensity is kept as it was given; the other units follow charge, mass and energy.
    void SetIntensity(double value, IntensityUnit unit);
    double GetIntensity(IntensityUnit unit) const;
    double GetIntensity() const { return intensity; }
    IntensityUnit GetIntensityUnit() const { return intensityUnit; }
    std::string GetIntensityText() const;      // "1 pnA"

    std::string GetTitle(int style = 0) const;    // "48Ca (140 MeV/u)"; style 1 plain, otherwise for plots
    double GetSourceVoltage() const;              // kV, of an ion source that gives this energy

private:
    double intensity = 1;
    IntensityUnit intensityUnit = IntensityUnit::pnA;
};

Cproj& Projectile();    // of the program
