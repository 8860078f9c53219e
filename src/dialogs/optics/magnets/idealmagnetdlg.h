#pragma once

#include "beamline/optics/idealmagnet.h"
#include "ui/dialog.h"

// The maps of an ideal bending magnet, quadrupole or sextupole. It has nothing to do with the experiment.
class TIdealMagnetDlg : public Dialog {
public:
    enum {
        FirstSketch = 3477, Length = 3482, Bending = 3483, Quadrupole, Sextupole, FieldIndex, SecondIndex, Angle,
        Radius, Aperture, PoleField, Brho, Strength, VerticalStrength, Curvature, Calculate, SecondOrder,
        StrengthName = 3510, StrengthUnit = 3516
    };
    explicit TIdealMagnetDlg(Host host);

private:
    Row ValueRow(int id, const char* label, const char* characters, const char* format, double& value,
                 const char* unit);
    void Update();
    void ShowStrengths();
    void CmCalculate();

    IdealMagnetParams magnet;
};
