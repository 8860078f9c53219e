#pragma once

#include "beamline/blocks/block_d.h"

struct IdealMagnetParams;

// Electrostatic dipole. It selects ions by momentum times velocity over charge. Its magnetic rigidity is the one that
// the setting fragment has at this electric rigidity, so it is tuned as a dipole.
class BLOCK_ED : public BLOCK_D {
public:
    BLOCK_ED();

    double field_kVm = 0;
    double gap_m = 0.1;
    int bendType = 0;                // plates: 0 cylindrical, 1 spherical, 2 toroidal
    double toroidalRadius_m = 10;    // second radius of toroidal plates
    int direction = 0;               // bends in 0 x, 1 y
    double matrixErho = 0;           // J/C, for which the matrices were calculated
    OPTICAL_MATRIX energyMatrix;     // deviation of the electric rigidity in place of the momentum

    double CalcErho() const;         // electric rigidity, J/C
    double UpdateVoltage() const;    // kV
    // Momentum (MeV/c) that the block selects in the plane; in the other plane that of the block before.
    double CalcSelectedMomentum(const Creglage& ion, double energy_MeVu, int plane) const;
    // In cm, mrad and %; fills the record too.
    void CalcMatrix(IdealMagnetParams& params, OPTICAL_MATRIX& own, OPTICAL_MATRIX& energy, SecondOrderMap& order2) const;
    void UpdateEnergyMatrix();

    double GetSelectedBeta(const Creglage& ion) const override;
    double CalcEnergyAt(const Creglage& ion, double energy_MeVu = -1, bool searchDownstream = false) const override;
    void SetMatrixUnits(OpticsUnits units) override;
    bool UpdateMatrix(bool onlyWhenPermitted = false) override;
    void SetBrho(double brho_Tm) override;
    double GetBrho() const override;
};
