/*
 * Calculates the maps of drifts, multipoles and beam rotations, and finds the elements that a fit
 * constraint refers to. For a drift the effective length comes first, since the matrix is built
 * from it, and neighbouring drifts affect each other through the overhang of their fields.
 * Depending on the update setting, a change of rigidity either renews the matrix or scales the
 * fields so that the matrix still holds. The fit block packs three indices into a decimal code and
 * unpacks them to reach the second-order map of the line.
 */
#include "beamline/blocks/block_drift.h"

#include "beamline/optics/transfermatrix.h"
#include "nucdata/kinematics.h"
#include "nucdata/reglage.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

BLOCK_Drift::BLOCK_Drift() : BLOCK_Optic(BlockKind::Drift)
{
    SetSlitsInUse(false, false);
    elementMode = ElementMode::Element;
    remotePermission = true;
}

void BLOCK_Drift::SetElementType(DriftMode value)
{
    mode = value;
    elementMode = mode == DriftMode::BeamLine ? ElementMode::Section : ElementMode::Element;
    if (mode == DriftMode::Standard) remotePermission = true;
    UpdateMatrix();
}

void BLOCK_Drift::SetShowLength(int value) { showLength = std::clamp(value, 0, 3); }

// The result is a sum of bits, 1 for the quadrupole and 2 for the sextupole, and callers test it
// as such. A field counts only with a positive radius and effective length.
int BLOCK_Drift::CheckMultipoleFields() const
{
    if (mode != DriftMode::Multipole) return -1;
    if (!(effectiveLength_m > 0)) return 0;
    const bool quadrupole = quadRadius_cm > 0 && quadField_kG != 0;
    const bool sextupole = sextRadius_cm > 0 && sextField_kG != 0;
    return quadrupole + 2 * sextupole;
}

double BLOCK_Drift::GetDominantAperture() const
{
    // Relies on the order of DriftMode, in which the two modes with a field come last.
    if (mode < DriftMode::Multipole) return 0;
    // The sextupole decides only when it is alone; with both fields the radius of the quadrupole
    // is taken.
    return CheckMultipoleFields() == 2 ? sextRadius_cm : quadRadius_cm;
}

// ---- length

bool BLOCK_Drift::UpdateLengthFromType()
{
    lengthFlag = 0;
    const double before = effectiveLength_m, length = GetLength(true);
    if (mode >= DriftMode::Multipole) {
        // The modes Manual and File pass both tests and leave the effective length as it is.
        if (effectiveLengthMode == EffectiveLength::Keep) effectiveLength_m = length;
        if (effectiveLengthMode == EffectiveLength::Calculated) {
            // The coefficient covers both ends together: 0.5 m of iron with 0.7 and a radius of 5
            // cm give 0.535 m, an overhang of 0.0175 m at either end.
            effectiveLength_m = length + effectiveLengthCoef * 0.01 * GetDominantAperture();
            lengthFlag = 1;
        }
        return effectiveLength_m != before;
    }
    effectiveLength_m = length;
    if (mode == DriftMode::Standard) {
        // the fields of the neighbours reach in
        const auto overhang = [](BLOCK* neighbour) {
            // A missing neighbour at the end of the line counts as 0, and the kind is tested
            // before the cast.
            if (!neighbour || neighbour->GetKind() != BlockKind::Drift) return 0.0;
            return static_cast<BLOCK_Drift*>(neighbour)->GetFringeOverhang();
        };
        const double left = overhang(GetPrevEnabled()), right = overhang(GetNextEnabled());
        // What a neighbour gains is taken off here, so the total length holds: 1 m between two
        // overhangs of 0.0175 m becomes 0.965 m.
        effectiveLength_m -= left + right;
        if (left != 0) lengthFlag = 2;
        if (right != 0) ++lengthFlag;
    }
    return false;
}

double BLOCK_Drift::GetFringeOverhang()
{
    if (mode < DriftMode::Multipole || effectiveLengthMode != EffectiveLength::Calculated) return 0;
    // Renews the length of this block first, so the answer does not depend on which block was
    // updated earlier. The recursion ends here, because the multipole branch does not ask its
    // neighbours.
    UpdateLengthFromType();
    return (effectiveLength_m - GetLength(true)) / 2;
}

void BLOCK_Drift::SetLength(double length_m, bool noMatrixUpdate)
{
    BLOCK_Optic::SetLength(length_m);
    if (!noMatrixUpdate) UpdateMatrix();
}

// ---- rigidity

double BLOCK_Drift::GetErho() const
{
    const TravellingIon ion = SettingIon();
    return ErhoFromMomentum(GetReferenceMomentum(), ion.GetIonMassAtOwnQ(), ion.charge);
}

// ---- map

bool BLOCK_Drift::UpdateMatrix(bool onlyWhenPermitted)
{
    // A map that comes from a COSY file is not overwritten.
    if (!GetCosyFileName().empty()) return false;
    if (mode == DriftMode::Standard) {
        ClearHigherOrders();
        UpdateLengthFromType();
        matrix = DriftMatrix(effectiveLength_m);
        return true;
    }
    if (mode == DriftMode::BeamLine) return false;

    const bool electric = mode == DriftMode::ElectricQuadrupole;
    if (automatic == AutoUpdate::KeepField || (onlyWhenPermitted && remotePermission)) {
        electric ? UpdateQuadMatrix() : UpdateMultipoleMatrix();
        return true;
    }
    if (automatic == AutoUpdate::KeepMatrix) {
        // the fields follow the rigidity, so that the matrix holds
        double& matching = electric ? matchingErho : matchingBrho_Tm;
        const double least = electric ? 0.01 : 0.001;
        // Keeps the ratio finite when a rigidity is close to 0.
        const auto floored = [&](double rigidity) { return std::abs(rigidity) > least ? rigidity : least; };
        const double present = floored(electric ? GetErho() : GetBrho());
        // The strength goes as field over rigidity, so both must change alike: from 2 to 3 Tm the
        // ratio is 1.5 and a field of 4 kG becomes 6 kG. The ratio has to be taken before the old
        // rigidity is replaced.
        const double ratio = present / floored(matching);
        matching = present;
        if (electric) voltage_kV *= ratio;
        else {
            quadField_kG *= ratio;
            sextField_kG *= ratio;
        }
    }
    // False tells that the matrix was not recalculated, even if the fields were scaled.
    return false;
}

void BLOCK_Drift::UpdateMultipoleMatrix()
{
    matchingBrho_Tm = GetBrho();
    ClearHigherOrders();
    SetSecondOrder(includeSecondOrder);
    SetMatrixUnits(OpticsUnits::Cm);

    FieldRegion region;
    region.length = effectiveLength_m;
    region.type = FieldRegion::FirstOrder;
    constexpr double least = 1e-4;    // cm, Tm
    // Below this rigidity the block counts as a plain drift, which also avoids a division by 0.
    const int fields = matchingBrho_Tm < least ? 0 : CheckMultipoleFields();
    const bool sextupole = fields >= 2 && includeSecondOrder && sextRadius_cm > least;
    if (sextupole) {
        region.type = FieldRegion::Sextupole;
        // In units of 100 per cubic metre: 1 kG at 5 cm and 2 Tm give 0.2, that is 20 1/m3. The
        // factor 100 in beta below makes up for it.
        region.ks = 10 * sextField_kG / (sextRadius_cm * sextRadius_cm * matchingBrho_Tm);
    }
    if ((fields & 1) && quadRadius_cm > least) {
        region.type = FieldRegion::Multipole;
        // Field index and beta are strengths divided by powers of h, so a straight magnet needs a
        // tiny curvature instead of 0.
        region.h = 1e-12;
        // In 1/m2: 2 kG at 5 cm and 2 Tm give 2.
        region.kx2 = 10 * quadField_kG / (quadRadius_cm * matchingBrho_Tm);
        region.ky2 = -region.kx2;
        region.n = -region.kx2 / (region.h * region.h);
        region.beta = 100 * region.ks / (region.h * region.h * region.h);
    }
    BuildMultipoleMatrix(region, includeSecondOrder, matrix, second);
}

void BLOCK_Drift::UpdateQuadMatrix()
{
    matchingErho = GetErho();
    ClearHigherOrders();
    SetMatrixUnits(OpticsUnits::Cm);
    double strength = 0;    // 1/m2
    // Otherwise the strength stays 0 and the map is that of a drift. With 10 kV, 5 cm and 1e7 J/C
    // it is 0.8 1/m2.
    if (quadRadius_cm >= 1e-4 && matchingErho >= 1e-4)
        strength = 2 * 1000 * voltage_kV / (1e-4 * quadRadius_cm * quadRadius_cm) / matchingErho;
    FillFieldMatrix(strength, -strength, 0, effectiveLength_m, matrix);
    ConvertFromSI(matrix, second);
}

// ---- rotation

BLOCK_Rotate::BLOCK_Rotate() : BLOCK_Optic(BlockKind::Rotate)
{
    SetSlitsInUse(false, false);
    elementMode = ElementMode::Element;
}

void BLOCK_Rotate::SetAngle(double value_deg)
{
    angle_deg = value_deg;
    UpdateMatrix();
}

bool BLOCK_Rotate::UpdateMatrix(bool onlyWhenPermitted)
{
    // The map depends on the angle alone, and SetAngle has already renewed it.
    if (onlyWhenPermitted) return false;
    double c = std::cos(DegToRad(angle_deg)), s = std::sin(DegToRad(angle_deg));
    // The cosine of 90 degrees comes out near 6e-17, which would leave a trace of coupling between
    // the planes.
    if (std::fmod(angle_deg, 90) == 0) {    // exact for the angles in use
        c = std::round(c);
        s = std::round(s);
    }
    matrix = OPTICAL_MATRIX();
    for (int i = 0; i < 2; ++i) {
        matrix(i, i) = matrix(i + 2, i + 2) = c;
        matrix(i, i + 2) = s;
        matrix(i + 2, i) = -s;
    }
    return true;
}

// ---- shift

BLOCK_Shift::BLOCK_Shift() : BLOCK_Optic(BlockKind::Shift) { SetSlitsInUse(false, false); }

// ---- constraint of the fit

BLOCK_Fit::BLOCK_Fit() : BLOCK_Optic(BlockKind::Fit) { SetSlitsInUse(false, false); }

std::string BLOCK_Fit::FormatConstraint() const
{
    std::string text = active ? "" : "//  ";
    // Elements are counted row by row: 1 is R12, 6 is R21 and 35 is R66.
    if (constraint < FirstSize) AppendFormat(text, "R%d%d", constraint / 6 + 1, constraint % 6 + 1);
    else if (constraint < FirstSecondOrder) AppendFormat(text, "s %c", "XTYPLDR"[constraint - FirstSize]);
    else AppendFormat(text, "T%d", secondOrderCode);
    AppendFormat(text, " %c %g", "=><"[std::clamp(operand, 0, 2)], value);
    return text;
}

int BLOCK_Fit::GetCodeDigit(int which, int code) const
{
    if (code == 0) code = secondOrderCode;
    switch (which) {
        // The digits count from 1, the result from 0: code 345 gives 2, 3 and 4.
        case 1: return code / 100 - 1;
        case 2: return code / 10 % 10 - 1;
        case 3: return code % 10 - 1;
        default: return 0;
    }
}

void BLOCK_Fit::SetConstraintCode(int i, int j, int k)
{
    // Adding 111 raises each digit by one. The smaller of j and k comes first, so both orders give
    // one code: 0, 3, 1 and 0, 1, 3 become 124.
    secondOrderCode = 100 * i + 10 * std::min(j, k) + std::max(j, k) + 111;
}

BLOCK_Fit::SecondOrderPlace BLOCK_Fit::FindPlace(int code) const
{
    // The clamp keeps a damaged code from reaching outside the 6 by 6 matrices.
    const auto index = [&](int which) { return std::clamp(GetCodeDigit(which, code), 0, 5); };
    // The larger index is the row, as the pole faces of the dipole also fill their terms: 124
    // leads to output 0, row 3, column 1.
    return {index(1), std::max(index(2), index(3)), std::min(index(2), index(3))};
}

double BLOCK_Fit::GetConstraintValue(OpticsUnits units, int code) const
{
    const auto [i, row, column] = FindPlace(code);
    // A copy, so the change of units leaves the map of the line alone.
    OPTICAL_MATRIX output = cumulativeSecond[i];
    output.SetUnits(units, 2, i);
    return output(row, column);
}

double* BLOCK_Fit::ConvertConstraint(int code)
{
    const auto [i, row, column] = FindPlace(code);
    // Converts the map itself, unlike GetConstraintValue. The pointer leads into this block, so
    // writing through it changes the map, and it must not outlive the block.
    cumulativeSecond[i].SetUnits(OpticsUnits::Mm, 2, i);
    return &cumulativeSecond[i](row, column);
}
