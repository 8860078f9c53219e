#pragma once

#include "dialogs/optics/dob.h"

class BLOCK_ED;

// Electrostatic deflector: field, voltage and both rigidities, the shape of its plates, and its maps.
class TElecDipoleDlg : public TDOB {
public:
    enum {
        Cylindrical = 17460, Spherical, Toroidal, SphereRadius, SecondRadius, Automatic = 17478, Horizontal = 17488,
        Vertical, PlateGap = 17491, Scheme = 17494, Radius = 18570, Angle = 18571, Length = 18573,
        MatrixCalculations = 18583, SecondOrder = 18584
    };
    TElecDipoleDlg(Host host, BLOCK_ED& block);
    void accept() override;

private:
    QWidget* FieldBox();
    QWidget* ConstantsBox();
    QWidget* AdvancedBox();
    Live KeepingReference(double& size_m);
    void UpdateControls() override;
    const char* GetWarning() const override;
    bool MayAccept() override;
    void CmMatrixCalculations();

    BLOCK_ED& deflector;
    std::vector<Live> settings;    // of the rows
    bool reported = false;         // the calculated matrix, and the user has not yet decided on it
};
