#pragma once

#include "beamline/block.h"
#include "beamline/optics/matrix.h"
#include "beamline/travellingion.h"

#include <vector>

// How the matrix of a block comes about.
enum class ElementMode {
    Section = 0,    // S: given, and it stays
    Element = 1     // E: calculated from the fields
};

// What follows when the rigidity changes.
enum class AutoUpdate { Nothing = 0, KeepMatrix = 1, KeepField = 2 };

// A field that the optics fit may vary.
struct FieldFitSettings {
    double lower = -100, upper = 100;
    double saved = 0;
    int use = 0;
    int gate = 0;    // the bounds apply
};

// A block with ion optics: its own map, and the map of the line up to its exit. The working units are mm, mrad and %.
class BLOCK_Optic : public BLOCK {
public:
    // ---- maps. After a change of a map the ones of the line follow with RecalculateOptics().
    OPTICAL_MATRIX matrix;
    OPTICAL_MATRIX cumulative;
    SecondOrderMap second;
    SecondOrderMap cumulativeSecond;
    std::vector<HighOrderElement> higherOrders;    // of the block alone
    BEAM beamAtBlock;                              // half-widths, by TransportBeam
    double beamRadius_mm = 0;

    bool HasSecondOrder() const { return secondOrder; }
    void SetSecondOrder(bool on) { secondOrder = on; }
    bool HasHighOrder() const { return highOrder; }
    void SetHighOrder(bool on) { highOrder = on; }
    int GetOpticsOrder() const;
    void ClearHigherOrders();    // second order too
    virtual void SetMatrixUnits(OpticsUnits units);

    // Recalculates the map from the fields; false when it was left alone. onlyWhenPermitted: for the optics fit, which
    // has to respect the user's permission.
    virtual bool UpdateMatrix(bool onlyWhenPermitted = false);
    void UpdateCumulative();                // from the optical block before, which must be up to date
    void UpdateSecondOrderCumulative();
    void DeriveOwnSecondOrder();            // from the second order of the line
    const MATRIX& TransportBeam(const BEAM& beam);    // half-widths of a beam behind the block

    // ---- where the map comes from
    ElementMode GetSEMethod() const { return elementMode; }
    void StoreSEMethod(ElementMode mode) { elementMode = mode; }    // as a document says, nothing else changes
    virtual void SetCalculatedMatrix(ElementMode mode);
    bool HasOwnOptics() const;        // the matrix is the user's to give
    bool CanRecalculate() const;      // calculated from the fields, permitted, and not linked to a COSY file
    int GetFieldParam(int index) const;    // fields to fit: 0 the first, 1 the second, 2 how many
    char GetFieldTypeLetter() const;  // of lists: element or section, large where the user may choose
    virtual void SetMainValue(double) {}    // the first parameter: the angle of a rotation

    int quadsBefore = 0, quadsAfter = 0;              // drawn in the scheme
    bool hideQuadsBefore = false, hideQuadsAfter = false;
    double fieldLengthCoefficient = 1;                // share of the length filled by the fields
    AutoUpdate automatic = AutoUpdate::KeepMatrix;
    bool remotePermission = false;
    int referenceRow = 1;                             // chosen in the dialog
    int acceptanceShape = 1;                          // 0 rectangle, 1 ellipse
    FieldFitSettings bFit, sFit;

    const std::string& GetCalibrationFileName() const { return calibrationFile; }    // "" for none
    void SetCalibrationFileName(const std::string& name);
    void FreeCalibrationFileName() { calibrationFile.clear(); }
    const std::string& GetCosyFileName() const { return cosyFile; }
    void SetCosyFileName(const std::string& name);
    void FreeLinkName() { cosyFile.clear(); }

    // ---- charge state for which the block is set
    int GetChargeSection() const { return chargeSection; }    // -1 before AssignChargeSections
    void SetChargeSection(int section) { chargeSection = section; }
    int GetZmQ() const { return ZmQ; }                        // Z - Q; 0 fully stripped
    void SetZmQ(int value) { ZmQ = value; }
    void SaveChargeState() { savedZmQ = ZmQ; }
    void RestoreChargeState() { ZmQ = savedZmQ; }
    TravellingIon SettingIon() const;                         // the setting fragment as it travels here

    // ---- setting. Momentum in MeV/c, rigidity in Tm, both of the setting fragment at the block.
    virtual void SetEnergy(double momentum);    // tunes the block
    virtual void SetBrho(double brho_Tm);
    virtual double GetBrho() const;
    virtual void SaveBrho() { savedBrho = GetBrho(); }
    virtual void RestoreBrho() { SetBrho(savedBrho); }
    double GetReferenceMomentum() const;

    // ---- dispersion and magnification, plane 0 x, 1 y; of the block or (cumulative) of the line up to its exit
    double GetDispersion(int plane, bool cumulativeOne = false) const;    // (x|d), (y|d), mm/%
    void SetDispersion(double value, int plane, bool cumulativeOne = false);
    void FloorDispersion(int plane, bool cumulativeOne = false);          // keeps it away from 0
    double GetMagnification(int plane) const;                             // own (x|x), (y|y)
    double GetCumulativeMagnification(int plane) const;    // the larger of the direct and the crossed element

    // momentum 0: the one that the block selects for the ion.
    double GetBrhoPerMm(int plane, bool cumulativeOne = false) const;
    double GetMomentumPerMm(int plane, bool cumulativeOne, const Creglage& ion, double momentum = 0) const;
    double CalcImageShift(int plane, bool cumulativeOne, const Creglage& ion, double momentum = 0) const;

    // Position (mm) before the block of an ion with the deviation d (%) that stands at x behind it.
    double SolvePosition(double x_mm, double d_percent, int plane) const;

protected:
    explicit BLOCK_Optic(BlockKind kind);

    ElementMode elementMode = ElementMode::Section;
    double MomentumFor(const Creglage& ion, double momentum) const;

private:
    bool secondOrder = false, highOrder = false;
    int chargeSection = -1;
    int ZmQ = 0, savedZmQ = 0;
    double savedBrho = 0;
    std::string calibrationFile, cosyFile;
};
