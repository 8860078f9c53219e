#pragma once

#include "beamline/optics/solenoid.h"
#include "ui/dialog.h"

// "Solenoid": field, geometry, electrode and gas of one solenoid. It edits a copy and writes it back on OK.
class TSolenoidDlg : public Dialog {
public:
    enum {
        Ion = 14852, UseElectrode = 14853, UseGas = 14854, Electrode = 14855, Gas = 14856, CellLength = 14857,
        MatrixForIon = 14860, MaxField = 14861, Current = 14862, ByField = 14863, ByCurrent = 14864,
        FirstGeometry = 14865, GeometryCount = 7, FieldScale = 14876, Scheme = 14877
    };
    TSolenoidDlg(Host host, o_solenoid& solenoid, const Cproj& ion, bool softCorrections);

private:
    void ChooseMode();
    void ReadField();
    void Update();
    void ShowLabels();

    o_solenoid& edited;
    o_solenoid work;
    const Cproj& ion;
    bool softCorrections;
};

// "Solenoid electrode"
class TElectrodeDlg : public Dialog {
public:
    enum { First = 28801 };    // length, radii, distance, potentials
    TElectrodeDlg(Host host, SolElectrode& electrode);
};
