#pragma once

#include "nucdata/proj.h"
#include "utilities/tooldialog.h"

// Energy, field or position in the MSP-144 spectrometer, each from the other two. Modeless.
class TMSP144Dlg : public ToolDialog {
public:
    enum Quantity { Distance, Energy, Field };
    enum {
        Sought = 100, Given = 103,    // + Quantity
        Particle = 110, ParticleName, ParticleEnergy, Detector, DetectorName, DetectorLength, Coefficient, Pressure,
        Scale, Channel, EnergyPerMass, Warning, Quit
    };
    explicit TMSP144Dlg(Host host);

private:
    void ShowParticle();
    void Recalculate();
    void ChooseDetector();
    void OpenFocalScale();

    Cproj particle = Projectile();
    int sought = Field;
    double values[3];    // m, MeV of the whole ion, T
};

// The scale of the detector in the focal plane, and one position in metres and in channels.
class TMSP_det_Dlg : public ToolDialog {
public:
    enum { GivenInMetres = 100, GivenInChannels, Metres, Channels, A, B, X1, X2, Warning };
    TMSP_det_Dlg(Host host, double& position_m);

private:
    void Convert();

    int given = 0;
    double metres, channel = 0;
};
