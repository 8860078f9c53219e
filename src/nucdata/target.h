#pragma once

#include <string>

// Units of a thickness. Bit 1: mass per area instead of length; bit 2: along the beam instead of normal to the layer;
// bit 4: the thousandfold unit.
struct ThicknessUnit {
    enum : int { Micron, MgCm2, MicronPath, MgCm2Path, Mm, GCm2, MmPath, GCm2Path };
};

// One layer of matter: its thickness, density and tilt, its unevenness (the defect), and its resolution as a detector.
// The thickness keeps the value and unit given; all other units follow density and tilt.
class Ctarget {
public:
    enum Flag : unsigned { UnitBits = 7, Gas = 8, DefectInMicron = 16 };

    explicit Ctarget(double thickness = 1, int unit = ThicknessUnit::Micron) { Init(thickness, unit); }
    void Init(double thickness, int unit);
    void Assign(const Ctarget& other) { *this = other; }

    void SetThickness(double value, int unit);
    void SetThicknessValue(double value) { SetThickness(value, GetUnit()); }
    void RefreshThickness() { SetThickness(GetThickness(), GetUnit()); }
    double GetThickness() const { return thickness[GetUnit()]; }
    double GetThicknessInUnit(int unit) const { return thickness[unit & 7]; }
    double GetEntry3() const { return thickness[ThicknessUnit::MgCm2Path]; }       // mg/cm2 along the beam
    double GetEntryForMode() const { return thickness[GetUnit() | 2]; }            // own unit, along the beam

    int GetUnit() const { return static_cast<int>(flags & UnitBits); }
    void SetUnit(int unit) { flags = (flags & ~UnitBits) | (static_cast<unsigned>(unit) & UnitBits); }
    // Unit -1 is the own one; style 1 is for plots.
    std::string GetUnitName(int style = 0, int unit = -1) const;
    std::string GetThicknessText(int style = 0, int unit = -1) const;

    double GetDensity() const { return density_gcm3; }
    void SetDensity(double density_gcm3);          // 1 for a value that is not positive
    double GetAngle() const { return angle_deg; }
    void SetAngle(double angle_deg);

    unsigned GetFlags() const { return flags; }
    void SetFlags(unsigned bits) { flags |= bits; }
    void ClearFlags(unsigned bits) { flags &= ~bits; }
    bool TestFlags(unsigned bits) const { return (flags & bits) != 0; }
    void SetGas() { SetFlags(Gas); }
    void SetSolid() { ClearFlags(Gas); }
    bool IsGas() const { return TestFlags(Gas); }
    bool IsSolid() const { return !IsGas(); }

    // Unevenness of the thickness, in percent or in micron. What is given stands, whatever the thickness becomes. Until
    // then it is that of the options, and micron are at most 5 percent of the present thickness.
    void SetDefect(double value, bool inMicron);
    void SetDefectInMicrons(bool on);    // the same unevenness in the other unit
    // As a document holds it: one that is just the usual one counts as not given.
    void SetStoredDefect(double percent, double micron, bool inMicron);
    double GetDefect() const { return isDefectGiven ? givenDefect : GetLimit(IsDefectInMicrons()); }
    bool IsDefectPossible() const;    // no layer is more uneven than thick
    double GetLimit(int i) const { return i == 0 ? defect_percent : defect_um; }    // 0 percent, 1 micron
    double GetDefectValue(int i) const { return GetLimit(i); }
    double GetDefectInUnit(int unit) const { return defect[unit & 7]; }
    double GetThicknessError3() const { return defect[ThicknessUnit::MgCm2Path]; }  // mg/cm2 along the beam
    bool IsDefectInMicrons() const { return TestFlags(DefectInMicron); }
    void UpdateDefect();    // after every change of the thickness

    // Resolutions as a detector: energy in percent (mode 0) or MeV (1), time in ns, positions in mm.
    int GetResolutionMode() const { return resolutionMode; }
    void SetResolutionMode(int mode) { resolutionMode = mode == 0 ? 0 : 1; }
    double GetEntry(int i) const { return resolution[i == 0 ? 0 : 1]; }
    void SetEntry(int i, double value);
    double GetResolutionE() const { return resolution[resolutionMode]; }
    double GetResolutionCoef0() const { return resolution[2]; }    // time, ns
    double GetResolutionCoef1() const { return resolution[3]; }    // X, mm
    double GetResolutionCoef2() const { return resolution[4]; }    // Y, mm
    void SetResolutionCoef0(double value) { if (value >= 0) resolution[2] = value; }
    void SetResolutionCoef1(double value) { if (value >= 0) resolution[3] = value; }
    void SetResolutionCoef2(double value) { if (value >= 0) resolution[4] = value; }

private:
    unsigned flags = 0;
    int resolutionMode = 0;
    double thickness[8] = {};
    double density_gcm3 = 0.5;
    double angle_deg = 0;
    double resolution[5] = {};
    bool isDefectGiven = false;
    double givenDefect = 0;    // in its own unit; before one is given, that of the options
    double defect[8] = {};
    double defect_percent = 0;
    double defect_um = 0;
};
