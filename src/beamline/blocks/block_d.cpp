/*
 * Builds the map of a bending magnet from its body and two pole faces, and links its rigidity to
 * the momentum or velocity of an ion. SetEnergy turns a momentum into a rigidity with the charge
 * of the setting ion and stores it through SetBrho; CalcEnergyAt and GetSelectedBeta go the other
 * way for a given ion. CalcMatrix works in SI units and converts at the very end. In BLOCK_D6
 * radius, angle and length are derived values, so UpdateGeometry has to run after a change of the
 * legs, the inclination or the face shape.
 */
#include "beamline/blocks/block_d.h"

#include "beamline/optics/idealmagnet.h"
#include "beamline/optics/transfermatrix.h"
#include "nucdata/kinematics.h"
#include "nucdata/reglage.h"

#include <algorithm>
#include <cmath>

BLOCK_D::BLOCK_D(BlockKind kind) : BLOCK_Optic(kind)
{
    length_m = 12;
    quadsBefore = quadsAfter = 2;
}

// The absolute value keeps the length positive for a bend to either side: 45 degrees at 3 m give
// 2.356 m.
double BLOCK_D::GetArcLength() const { return std::abs(DegToRad(angle_deg) * radius_m); }

double BLOCK_D::OwnLength() const { return elementMode == ElementMode::Section ? length_m : GetArcLength(); }

void BLOCK_D::SetCalculatedMatrix(ElementMode mode)
{
    // On entering or leaving element mode the length takes the arc length, so a section starts
    // with the length the magnet had. The present mode is read before the base class gets the new
    // one.
    if (elementMode == ElementMode::Element || mode == ElementMode::Element) length_m = GetArcLength();
    BLOCK_Optic::SetCalculatedMatrix(mode);
}

// ---- setting

double BLOCK_D::CalcEnergyAt(const Creglage& ion, double energy_MeVu, bool) const
{
    return MomentumFromBrho(brho_Tm, IonInBlock(*this, ion, energy_MeVu).charge);
}

double BLOCK_D::GetSelectedBeta(const Creglage& ion) const
{
    const TravellingIon charged = IonInBlock(*this, ion);
    return BetaFromBrho(brho_Tm, charged.GetIonMassAtOwnQ(), charged.charge);
}

void BLOCK_D::SetEnergy(double momentum)
{
    SetBrho(BrhoFromMomentum(momentum, SettingIon().charge));
}

void BLOCK_D::SetBrho(double value_Tm)
{
    brho_Tm = value_Tm;
    // The negated comparison also catches a radius that is not a number.
    if (!(radius_m > 0)) radius_m = 2;
}

// ---- map

bool BLOCK_D::UpdateMatrix(bool onlyWhenPermitted)
{
    if (onlyWhenPermitted && !CanRecalculate()) return false;
    CalcMatrix(calculateSecondOrder);
    return true;
}

namespace
{
struct FaceMap {
    OPTICAL_MATRIX first{OpticsUnits::Cm};
    SecondOrderMap second;
};

// Pole face in the matrix theory of K. L. Brown (SLAC-75). h in 1/m, the full gap in m.
FaceMap MakeFaceMap(const BLOCK_D& dipole, const DipoleFace& face, bool isExit, double h)
{
    const double beta = DegToRad(face.angle_deg);
    const double t = std::tan(beta), s = std::sin(beta);
    double cosine = std::cos(beta);
    // Near 90 degrees this keeps the secant finite, at most 1e5.
    if (std::abs(cosine) < 1e-5) cosine = 1e-5;
    const double sec = 1 / cosine, sec2 = sec * sec, t2 = t * t, n = dipole.n;
    // Half gap in cm to full gap in m: 2.5 cm give 0.05 m.
    const double gap = 0.02 * dipole.halfGap_cm;
    // The fringe field is not sharp, so the face focuses less in the vertical plane.
    const double psi = dipole.K1 * gap * h * (1 + s * s) * sec * (1 - dipole.K1 * dipole.K2 * gap * h * t);
    const double curved = h * face.curvature * 0.5 * sec2 * sec;

    FaceMap map;
    map.first(1, 0) = h * t;
    // With no gap psi is 0 and the two planes get opposite terms: a radius of 3 m and a face of
    // 22.5 degrees give 0.138 and -0.138 per metre.
    map.first(3, 2) = -h * std::tan(beta - psi);
    const double side = isExit ? -1 : 1;    // many terms only change their sign
    SecondOrderMap& T = map.second;
    T[0](0, 0) = -side * h / 2 * t2;
    T[0](2, 2) = side * h / 2 * sec2;
    T[1](1, 0) = side * h * t2;
    T[1](5, 0) = -h * t;
    T[1](3, 2) = -side * h * t2;
    T[2](2, 0) = side * h * t2;
    T[3](3, 0) = -side * h * t2;
    T[3](2, 1) = -side * h * sec2;
    T[3](5, 2) = h * t;
    // These three terms differ between the faces by more than their sign.
    if (isExit) {
        T[1](0, 0) = curved - (t2 / 2 + n) * h * h * t;
        T[1](2, 2) = (n - t2 / 2) * h * h * t - curved;
        T[3](2, 0) = h * h * (2 * n + sec2) * t - 2 * curved;
    } else {
        T[1](0, 0) = curved - n * h * h * t;
        T[1](2, 2) = h * h * (n + 0.5 + t2) * t - curved;
        T[3](2, 0) = -2 * curved + 2 * h * h * n * t;
    }
    return map;
}
}    // namespace

void BLOCK_D::CalcMatrix(bool withSecondOrder)
{
    // The argument is kept, so a later UpdateMatrix repeats the calculation in the same order.
    calculateSecondOrder = withSecondOrder;
    SetSecondOrder(withSecondOrder);
    SetHighOrder(false);

    IdealMagnetParams body;
    body.n = n;
    body.beta = beta;
    body.length = GetArcLength();
    // The body is calculated for a positive angle; the mirroring after both faces brings in the
    // sign.
    body.angle = std::abs(angle_deg);
    body.SetType(IdealMagnetParams::Dipole);
    const FieldRegion region{FieldRegion::Bend, n, beta, body.kx2, body.ky2, 0, body.length, body.h};
    BuildMultipoleMatrix(region, withSecondOrder, matrix, second, false);
    if (!withSecondOrder) second.Clear(OpticsUnits::Cm);

    const double h = 1 / std::max(radius_m, 0.001);
    if (useEntranceFace) {
        const FaceMap face = MakeFaceMap(*this, entrance, false, h);
        // The later element stands first in the arguments, as in a matrix product: body after
        // entrance here, exit after body below.
        ComposeSecondOrder(matrix, second, face.first, withSecondOrder ? face.second : SecondOrderMap(), matrix, second);
    }
    if (useExitFace) {
        const FaceMap face = MakeFaceMap(*this, exit, true, h);
        ComposeSecondOrder(face.first, withSecondOrder ? face.second : SecondOrderMap(), matrix, second, matrix, second);
    }
    if (angle_deg < 0) MirrorX(matrix, second);
    ConvertFromSI(matrix, second);
}

// ---- compensating dipole

BLOCK_D6::BLOCK_D6() : BLOCK_D(BlockKind::CompDip), ClassCalculateForBlock(this)
{
    elementMode = ElementMode::Element;
    quadsBefore = quadsAfter = 0;
    UpdateGeometry();
}

void BLOCK_D6::UpdateGeometry()
{
    angle_deg = inclination_deg;
    // The radius is found by dividing by the sine of half the angle, so the angle must not be 0;
    // its sign is kept.
    if (std::abs(angle_deg) < 0.001) angle_deg = angle_deg < 0 ? -0.001 : 0.001;
    // Entrance and exit points of the bend are the ends of the two legs; a round pole face shortens the second one.
    const double theta = DegToRad(angle_deg);
    const double second_m = faceShape == 1 ? L2_m * std::cos(theta) : L2_m;
    const double chord_m = std::hypot(L1_m + second_m, second_m * std::tan(theta));
    // A chord is 2 R sin(theta / 2). With both legs 0.4 m, 5 degrees and a round face the chord is
    // 0.7992 m, the radius 9.16 m and the arc 0.7995 m.
    radius_m = chord_m / 2 / std::abs(std::sin(theta / 2));
    length_m = GetArcLength();
}
