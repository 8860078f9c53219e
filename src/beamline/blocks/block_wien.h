#pragma once

#include "beamline/blocks/block_optic.h"

// Wien filter: crossed fields that let one velocity pass. Its dispersion for any ion follows from one coefficient.
class BLOCK_Wien : public BLOCK_Optic {
public:
    BLOCK_Wien();

    enum FieldMode { ChangeB = 0, ChangeE = 1, KeepDispersion = 2 };

    int plane = 1;                 // that separates: 0 x, 1 y
    int fieldMode = ChangeB;       // what a new velocity changes
    int bending = 0;               // 0 clockwise, 1 counter-clockwise
    double field_kVm = 0.01;
    double field_G = 0.01;
    double dispersionCoef = 0.00048139;    // mm/%
    double lengthRelation = 1;     // effective length of the electric field over that of the magnetic one

    double GetVelocity() const;    // v/c that passes
    void SetVelocity(double beta);
    double CalcFieldB(double beta);
    double CalcFieldE(double beta);
    double CalcFieldsFromDispersion(double beta);    // returns B

    double UpdateVelocityDispersion();    // of the setting fragment, mm/%; into the maps
    // Of an ion with this mass (u) and charge. write: into the matrix of the block, until ApplyDispersion.
    double CalcIonDispersion(double mass_u, double charge, bool write);
    double CalcIonDispersion(double mass_u, double charge) const;
    void ApplyDispersion();    // puts that of the setting fragment back
    double CalcDispersionCoefficient() const;    // from fields and geometry
    bool DispersionCoefficientFromMatrix();      // false without a velocity
    // The first order that the fields give, in cm, and its dispersion coefficient; false without a velocity.
    bool CalcMatrix(OPTICAL_MATRIX& first, double& coefficient) const;

    double CalcEnergyAt(const Creglage& ion, double energy_MeVu = -1, bool searchDownstream = false) const override;
    bool UpdateMatrix(bool calculate = false) override;    // only with true
    void SetCalculatedMatrix(ElementMode mode) override;
    void SetEnergy(double momentum) override;
    double GetBrho() const override;
    bool IsOff() const;    // without either field it is a drift

private:
    double settingDispersion = NoValue;

    double CoefficientOf(double dispersion) const;    // mm/%, of the setting fragment
    void Write(double dispersion);
};
