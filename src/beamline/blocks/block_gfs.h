#pragma once

#include "beamline/blocks/block_d.h"
#include "nucdata/compound.h"

// Gas-filled separator: a dipole in whose gas the ions fly with their mean charge. Without gas it is a dipole.
class BLOCK_GFS : public BLOCK_D {
public:
    BLOCK_GFS();

    Compound gas;
    double gasLength_m = 1;
    bool lengthFromArc = true;
    bool tuneOnMeanCharge = false;           // rigidity for the mean charge, not for that of the section
    double exchangeCoefficient = 1;          // scales the width by charge exchange
    double gasFactors[3] = {1, 1, 1};        // transmission: unreacted, charge, unstopped

    bool IsGasEnabled() const { return gasFilled; }
    void SetGasEnabled(int on);              // 0 or 1
    Compound* GetGas(bool evenIfOff = false) { return gasFilled || evenIfOff ? &gas : nullptr; }
    const Compound* GetGas(bool evenIfOff = false) const { return gasFilled || evenIfOff ? &gas : nullptr; }
    double GetPressure() const { return pressure_Torr; }
    void SetPressure(double value_Torr);     // above 0
    double GetDensity() const { return density_gcm3; }    // at 760 Torr
    void SetDensity(double value_gcm3);      // above 0
    double UpdateGas();                      // the layer; its thickness in mg/cm2, 0 without gas

    double CalcEnergyAfterGas(const Creglage& ion, double energy_MeVu = -1) const;    // MeV/u
    double CalcMeanCharge(const Creglage& ion, double energy_MeVu, bool storeForSetting = false) const;
    double UpdateMeanCharge(const Creglage& ion, bool storeForSetting = false) const;
    double GetMeanCharge() const { return settingMeanCharge; }        // of the setting fragment
    double GetLastMeanCharge() const { return meanCharge; }           // of the last ion, as the next one
    double GetLastChargeWidth() const { return chargeWidth; }
    double CalcChargeExchangeWidth(int plane) const;                  // of the image of the last ion, mm
    // The many small deflections in the gas, as a spread of the ions that arrive with this energy and then cross the magnet
    // undisturbed: one sigma of places and angles that go together, and of angles beside that.
    struct Scattering {
        double x_mm = 0, a_mrad = 0, angleAlone_mrad = 0;
    };
    Scattering CalcScattering(const Celement& ion, double energy_MeVu, int plane) const;
    // After A. S. Schlachter et al., Phys. Rev. A 27 (1983) 3372; cm2, NoValue out of range.
    static double ElectronCaptureCrossSection(double energy_MeVu, double charge, double targetZ);

    double GetTransmission(double* row = nullptr) const override;
    void ResetTransmission() override;
    double CalcEnergyAt(const Creglage& ion, double energy_MeVu = -1, bool searchDownstream = false) const override;
    void SetCalculatedMatrix(ElementMode) override {}
    void SetEnergy(double momentum) override;
    void RestoreBrho() override;

private:
    bool gasFilled = true;
    double density_gcm3, pressure_Torr = 760;
    mutable double meanCharge = 0, chargeWidth = 0, meanChargeEnergy_MeVu = 0;    // of the last ion
    mutable double settingMeanCharge = 0;
};
