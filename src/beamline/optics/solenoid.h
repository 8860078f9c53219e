#pragma once

// Optics of magnetic solenoids. Lengths in m, fields in T, potentials in V, energies in MeV/u. Positions along the line
// count from the start of a solenoid's cell; its offset places the cell in the line.

#include "beamline/optics/matrix.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"

#include <array>

class distribution;

// A coaxial pair of electrodes inside the bore.
struct SolElectrode {
    bool enabled = false;
    double innerRadius = 0.026, outerRadius = 0.098;
    double innerPotential = -30000, outerPotential = 0;
    double length = 0.288;
    double center = 0;            // relative to the centre of the coil
    double start = 0, end = 0;    // along the line; derived

    void Init() { *this = {}; }
    void CopyFrom(const SolElectrode& other) { *this = other; }
};

class o_solenoid {
public:
    enum FieldMode { FieldGiven = 0, CurrentGiven = 1 };

    o_solenoid() { UpdateGeometry(); }

    bool enabled = true;
    int direction = 1;                // +1 or -1
    SolElectrode electrode;
    double current = 59;              // A
    double maxField = 2;              // at the centre of the coil, on the axis
    int fieldMode = FieldGiven;       // the other one of field and current follows
    double bore = 0.2;                // radius, for drawings
    double coilLength = 0.5944;
    double effectiveRadius = 0.21;    // of the current sheet
    double firstHalf = 0.2972;        // from the start of the cell to the centre of the coil
    double secondHalf = 0.2972;
    double offset = 0;
    double drawnLength = 0.6;
    double MAconstant = 0.03618;      // T/A
    bool gasFilled = false;
    OPTICAL_MATRIX matrix;            // the last one calculated

    void Assign(const o_solenoid& other);
    void UpdateGeometry();            // after a change of any value above

    double GetFieldScale() const { return fieldScale; }    // of the current sheet, T
    double GetCellLength() const { return firstHalf + secondHalf; }
    bool DoesCoilFit() const;    // into its cell
    double GetOffset(bool withOffset = true) const { return withOffset ? offset : 0; }
    double GetCoilStart(bool withOffset = false) const;
    double GetCoilEnd(bool withOffset = false) const;
    double GetCoilStartInside(bool withOffset = false) const;    // 1 mm inwards
    double GetCoilEndInside(bool withOffset = false) const;

    // Adds the field of the coil at line position z and radius r.
    void GetFieldAt(double z, double r, double& Bz, double& Br, int sign) const;
    // Radial field of the electrodes, V/m; -778 beyond their ends, NoValue inside an electrode.
    double GetElectrodeField(double r, double z) const;

    // Map for a rigidity from the start of the cell to z (negative: the whole cell), behind the map given, in m and rad.
    // soft: with the correction for the soft edges. Returns the position that was used.
    double CalcMatrixAt(double brho_Tm, int sign, bool soft, const MATRIX* upstream = nullptr, double z = -1,
                        bool updateGeometry = true);
    double CalcMatrix(const Cproj& ion, int sign, bool soft, const MATRIX* upstream = nullptr, double z = -1,
                      bool updateGeometry = true);

private:
    double fieldScale = 0;
    double coilStart = 0;    // along the line
};

// A line of up to three solenoids with a thin absorber.
class o_twinsol {
public:
    o_twinsol();

    std::array<o_solenoid, 3> solenoids;
    bool useAbsorber = false;
    bool softCorrections = true;
    double maxDistance = 7.4;      // to trace rays
    double step = 0.002;
    Compound absorber;
    double absorberPosition;

    double GetTotalLength() const;
    void UpdateOffsets();          // after a change of a cell or of what is enabled
    void Assign(const o_twinsol& other);
};

// The same with an ion, its beam and a test ray.
class G_twinsol : public o_twinsol {
public:
    G_twinsol() : ion(18, 22, 18, 10, 1, IntensityUnit::pps) {}

    Cproj ion;
    OPTICAL_MATRIX matrix;         // of the system
    BEAM sigmas;
    BEAM ray;                      // x, y in mm, a, b in mrad
    int ZmQ = 0;                   // Z - Q behind the absorber

    void Assign(const G_twinsol& other);
    const OPTICAL_MATRIX& CalcSolenoidMatrix(int i);
    const OPTICAL_MATRIX& CalcMatrixAt(double x);    // from the start; negative: the whole system

    // Follows the test ray through all fields. Every 20th step goes into the distributions: x (mm), a (mrad), y, b,
    // v/c, time (ns), Br and Bz (T). 1; -777 times the number of the solenoid whose electrode it hits, -779 when it
    // stops in the absorber.
    int TraceRay(distribution& x, distribution& a, distribution& y, distribution& b, distribution& beta,
                 distribution& time, distribution& Br, distribution& Bz) const;
};
