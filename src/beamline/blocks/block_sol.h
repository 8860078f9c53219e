#pragma once

#include "beamline/blocks/block_optic.h"
#include "beamline/optics/solenoid.h"

// A solenoid in the beam line. Tuning looks for the field that makes a beam size or a matrix element smallest, here or at
// a block further down.
class BLOCK_Sol : public BLOCK_Optic, public ClassCalculateForBlock {
public:
    BLOCK_Sol();

    o_solenoid solenoid;
    int direction = 1;               // +1, -1: of the field
    bool softCorrections = true;
    bool useGlobalMatrix = true;     // matrix elements to tune start from the map of the line before
    int tuningParameter = 0;         // 0-5 beam size, 6-11 central ray, 12-27 matrix element
    int driftMode = 0;               // of the dialog

    BEAM incomingSigmas, incomingRay;    // of the setting fragment
    OPTICAL_MATRIX incomingCorrelation;  // of its coordinates: behind a drift an ion stands where its angle has led it
    BEAM outgoingSigmas, outgoingRay;    // behind the target block; l and d hold the radial size and angle
    OPTICAL_MATRIX tuningMatrix;         // up to the target block

    void UpdateSolenoidMatrix(const Cproj* ion = nullptr);    // without an ion for the setting fragment
    void CalcIonMatrix(const Creglage& ion, double energy_MeVu, bool updateGeometry, BLOCK* targetBlock);
    void SplitSelection(int& group, int& index) const;

    // Fills the incoming beam from the transmission of the setting fragment (true) or from test rays (false).
    struct Incoming {
        double energy_MeVu, energySpread_MeVu, momentum, momentumSpread_percent;
    };
    bool TakeIncomingBeam(Incoming& beam);

    void SetLength(double length_m = 0, bool noMatrixUpdate = false) override;    // that of the cell, whatever is given
    bool UpdateMatrix(bool onlyWhenPermitted = false) override;
    void SetCalculatedMatrix(ElementMode) override {}
    void SetEnergy(double momentum) override;

protected:
    double OwnLength() const override { return solenoid.GetCellLength(); }

private:
    void FindCorrelation(const BEAM& atStart);
};
