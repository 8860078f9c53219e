#pragma once

// Blocks with a radio-frequency field. They act on an ion by the phase at which it arrives, t in ns.

#include "beamline/blocks/block_optic.h"

// Frequency, field and gap, the same in both kinds. Of field and voltage one is given, the other follows.
class RFGap {
public:
    double phaseShift_deg = 0;
    int rfMode = 0;    // 0 frequency of the beam, 1 own frequency

    double GetFrequency() const;           // MHz
    double GetAngularFrequency() const;    // rad/s
    double GetRFManual() const { return ownFrequency_MHz; }
    void SetRFManual(double value_MHz) { ownFrequency_MHz = value_MHz; }
    int GetEUMode() const { return voltageGiven; }    // 0 the field is given, 1 the voltage
    void SetVoltageGiven(int on);
    double GetField() const;      // kV/m
    double GetVoltage() const;    // kV
    void SetField(double value_kVm);      // ignored when the voltage is given
    void SetVoltage(double value_kV);     // ignored when the field is given
    // As a document says, whatever is given.
    void StoreFields(double value_kVm, double value_kV);

protected:
    RFGap(double frequency_MHz, double voltage_kV) : ownFrequency_MHz(frequency_MHz), voltage_kV(voltage_kV) {}
    virtual ~RFGap() = default;
    virtual double GapLength_m() const = 0;

private:
    double ownFrequency_MHz;
    bool voltageGiven = true;
    double field_kVm = 0, voltage_kV;
};

// RF separator: deflects ions between two electrodes, so that slits behind it separate them by their time of flight.
class BLOCK_Kicker : public BLOCK_Optic, public RFGap {
public:
    BLOCK_Kicker();

    enum TuningMode { FindPosition = 0, FindPhase = 1 };

    int plane = 1;                    // of the deflection: 0 x, 1 y
    double La_m = 0;                  // before the electrodes
    double electrodeLength_m = 0.7;
    double Lb_m = 1.5;                // behind them
    bool autoSetSlits = true;         // centre the slits after tuning
    int tuningMode = FindPhase;
    int tuneOnPosition = 1;           // 0, 1 crossings of the axis, 2 lowest, 3 highest, 4, 5 centre of the slits

    double GetGap() const;            // mm
    void SetGap(double value_mm) { gap_mm = value_mm; }

    // Position (mm) behind the block of an ion that enters on the axis with the angle (mrad).
    double CalcKick(const Creglage& ion, double energy_MeVu, double time_ns, double angle_mrad = 0) const;
    // On the kick of the setting fragment, or on the axis.
    void CenterSlits(double energy_MeVu, double time_ns, bool useKick);

    void SetLength(double length_m = 0, bool noMatrixUpdate = false) override;    // the length follows from the parts
    double CalcEnergyAt(const Creglage& ion, double energy_MeVu = -1, bool searchDownstream = false) const override;
    void SetCalculatedMatrix(ElementMode) override {}
    void SetEnergy(double momentum) override;
    void SetBrho(double) override {}
    void SaveBrho() override;       // phase and slits
    void RestoreBrho() override;

protected:
    double OwnLength() const override { return La_m + electrodeLength_m + Lb_m; }

private:
    double gap_mm = 40;
    double savedPhase_deg = 0;
    SlitLimits savedSlits;

    double GapLength_m() const override { return GetGap() * 0.001; }
};

// RF buncher: changes the energy of ions in an accelerating gap.
class BLOCK_Buncher : public BLOCK_Optic, public RFGap {
public:
    BLOCK_Buncher();

    double La_m = 0, Lb_m = 0;        // before and behind the gap
    int transitFactorMode = 1;        // 0 calculated, 1 manual
    int tuningMode = 2;               // d3, d3m, d5, d5m

    double GetGap() const;            // m
    void SetGap(double value_m);
    double GetTTFManual() const { return manualTransitFactor; }
    void SetTTFManual(double value) { manualTransitFactor = value; }
    double GetTransitFactor(double energy_MeVu) const;

    // Along the gap: time (ns), energy (MeV/u), v/c, phase (rad) and its sine.
    struct GapProfile {
        distribution time, energy, beta, phase, sine;
    };

    // Energy behind the block (MeV/u); -776 for an ion at rest, NoValue for one that the field stops.
    double CalcEnergyKick(const Creglage& ion, double energy_MeVu, double time_ns, GapProfile* profile = nullptr) const;
    double GetArrivalTime() const { return exitTime_ns; }    // at the exit, of the last ion
    GapProfile CreateProfile() const;

    void SetLength(double length_m = 0, bool noMatrixUpdate = false) override;
    bool UpdateMatrix(bool onlyWhenPermitted = false) override;
    void SetCalculatedMatrix(ElementMode) override {}

protected:
    double OwnLength() const override { return La_m + GetGap() + Lb_m; }

private:
    double gap_m = 0.2;
    double manualTransitFactor = 1;
    mutable double exitTime_ns = 0;

    double GapLength_m() const override { return GetGap(); }
};
