#pragma once

// Passive optics: drifts with multipoles, beam rotations, shifts of the optical axis, constraints of the optics fit.

#include "beamline/blocks/block_optic.h"

enum class DriftMode { BeamLine = 0, Standard = 1, Multipole = 2, ElectricQuadrupole = 3 };
enum class EffectiveLength { Keep = 0, Manual = 1, Calculated = 2, File = 3 };

class BLOCK_Drift : public BLOCK_Optic {
public:
    BLOCK_Drift();

    double effectiveLength_m = 0;         // used for the matrix
    double effectiveLengthCoef = 0.7;     // half-apertures that the field reaches beyond the iron
    EffectiveLength effectiveLengthMode = EffectiveLength::Keep;
    int lengthFlag = 0;                   // 1 the effective length was calculated; 2, 3: shortened by neighbours
    double quadRadius_cm = 5;             // half-aperture, also of the electrostatic quadrupole
    double quadField_kG = 0;              // at the pole tip; positive focuses in x
    double sextRadius_cm = 5;
    double sextField_kG = 0;
    double voltage_kV = 0;
    double matchingBrho_Tm = 0.001;       // for which the fields hold
    double matchingErho = 0.01;           // J/C, for which the voltage holds
    bool includeSecondOrder = false;

    DriftMode GetMode() const { return mode; }
    void StoreMode(DriftMode value) { mode = value; }    // as a document says, nothing else changes
    void SetElementType(DriftMode value);                // and recalculates
    bool IsStandardDrift() const { return mode == DriftMode::Standard; }
    int GetShowLength() const { return showLength; }     // the scheme shows 0 the length, 1 Brho, 2 B, 3 the current
    void SetShowLength(int value);

    // -1 no multipole, 0 no field, 1 quadrupole, 2 sextupole, 3 both
    int CheckMultipoleFields() const;
    double GetDominantAperture() const;    // cm

    bool UpdateLengthFromType();           // true when the effective length of a multipole changed
    double GetFringeOverhang();            // of the field beyond either end of the block, m

    double GetErho() const;                // electric rigidity of the setting fragment, J/C
    void UpdateMultipoleMatrix();
    void UpdateQuadMatrix();

    void SetLength(double length_m, bool noMatrixUpdate = false) override;
    bool UpdateMatrix(bool onlyWhenPermitted = false) override;
    void SetCalculatedMatrix(ElementMode) override {}
    void SetEnergy(double) override { UpdateMatrix(); }

private:
    DriftMode mode = DriftMode::Standard;
    int showLength = 0;
};

class BLOCK_Rotate : public BLOCK_Optic {
public:
    BLOCK_Rotate();

    double GetAngle() const { return angle_deg; }
    void SetAngle(double value_deg);    // and recalculates

    void SetMainValue(double value_deg) override { SetAngle(value_deg); }
    bool UpdateMatrix(bool onlyWhenPermitted = false) override;
    void SetCalculatedMatrix(ElementMode) override {}

private:
    double angle_deg = 0;
};

// The matrix stays the unit matrix; rays and distributions are shifted by what carries them.
class BLOCK_Shift : public BLOCK_Optic {
public:
    BLOCK_Shift();

    BEAM shift;    // x (mm), a (mrad), y (mm), b (mrad)

    void SetCalculatedMatrix(ElementMode) override {}
};

// One constraint of the optics fit, on what stands in the map of the line at this place.
class BLOCK_Fit : public BLOCK_Optic {
public:
    enum { FirstSize = 36, FirstSecondOrder = 43 };

    BLOCK_Fit();

    int constraint = 1;         // 0-35 matrix element, 36-42 beam size in x, a, y, b, l, d and radius, 43 second order
    int operand = 0;            // 0 =, 1 >, 2 <
    bool active = true;
    int secondOrderCode = 111;  // ijk, from 1
    double value = 0;
    double precision = 0.001;

    std::string FormatConstraint() const;            // "R12 = 0"
    int GetCodeDigit(int which, int code = 0) const;    // index i, j or k (which 1, 2, 3) from 0; code 0: the own one
    void SetConstraintCode(int i, int j, int k);        // from 0
    double GetConstraintValue(OpticsUnits units, int code = 0) const;
    double* ConvertConstraint(int code = 0);            // the element in the map of the line, in mm
    struct SecondOrderPlace {
        int output, row, column;
    };
    SecondOrderPlace FindPlace(int code = 0) const;     // of that element

    void SetCalculatedMatrix(ElementMode) override {}
};
