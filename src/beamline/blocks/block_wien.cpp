/*
 * Sets the crossed fields of a velocity filter and derives its dispersion and map from them. The
 * selected velocity is not stored: GetVelocity works it out from both fields, and SetVelocity
 * changes one or both of them, as fieldMode says. dispersionCoef links the electric field to the
 * dispersion, which UpdateVelocityDispersion writes into the matrix after a change of the fields.
 * The coefficient itself can come from a path estimate, from the present matrix or from the
 * calculated map.
 */
#include "beamline/blocks/block_wien.h"

#include "beamline/optics/lineoptics.h"
#include "nucdata/constants.h"
#include "nucdata/kinematics.h"
#include "nucdata/reglage.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr double LightSpeed = 29.9792458;    // v/c times the field in G gives the electric field in kV/m
}

BLOCK_Wien::BLOCK_Wien() : BLOCK_Optic(BlockKind::Wien)
{
    length_m = 10;
    fieldLengthCoefficient = 0.6;
    quadsBefore = quadsAfter = 2;
}

void BLOCK_Wien::SetCalculatedMatrix(ElementMode mode)
{
    BLOCK_Optic::SetCalculatedMatrix(mode);
    if (mode == ElementMode::Element) fieldLengthCoefficient = 1;
}

// ---- velocity and fields

double BLOCK_Wien::GetVelocity() const
{
    // Almost no magnetic field means no selected velocity, given as 0. With a length relation of
    // 1, 600 kV/m and 200 G select v/c = 0.1; results above the speed of light are cut to 1.
    if (std::abs(field_G) < 1e-5) return 0;
    return std::min(field_kVm * lengthRelation / field_G / LightSpeed, 1.0);
}

// For an ion that has stopped before it there is no field: a very weak one would select the speed of light.
double BLOCK_Wien::CalcFieldB(double beta)
{
    // Raises the stored electric field too if it is weaker, since without one no magnetic field
    // could select a velocity.
    field_kVm = std::max(field_kVm, 0.01);
    return beta > 0 ? field_kVm * lengthRelation / (beta * LightSpeed) : 0;
}

double BLOCK_Wien::CalcFieldE(double beta)
{
    field_G = std::max(field_G, 0.01);
    return beta * lengthRelation > 0 ? beta * LightSpeed * field_G / lengthRelation : 1e-4;
}

double BLOCK_Wien::CalcFieldsFromDispersion(double beta)
{
    if (std::abs(dispersionCoef) < 1e-20) return field_kVm = field_G = 0;
    const TravellingIon ion = SettingIon();
    const double brho = BrhoFromBeta(beta, ion.GetIonMassAtOwnQ(), ion.charge);
    // Inverts CalcIonDispersion to find the field that keeps the dispersion at the new velocity.
    // UpdateVelocityDispersion still needs the old fields, so it has to run before either is
    // assigned.
    field_kVm = std::max(UpdateVelocityDispersion() / dispersionCoef * brho * beta, 0.001);
    return field_G = beta > 0 ? field_kVm * lengthRelation / (beta * LightSpeed) : 0;
}

void BLOCK_Wien::SetVelocity(double beta)
{
    if (fieldMode == ChangeB) field_G = CalcFieldB(beta);
    if (fieldMode == ChangeE) field_kVm = CalcFieldE(beta);
    if (fieldMode == KeepDispersion) CalcFieldsFromDispersion(beta);
}

// ---- setting

double BLOCK_Wien::CalcEnergyAt(const Creglage& ion, double energy_MeVu, bool) const
{
    // The result is a momentum, that of the ion at the selected velocity. Only a filter without
    // such a velocity falls back on what arrives from upstream.
    const double beta = GetVelocity();
    if (beta > 0) return MomentumFromBeta(ion, beta);
    return CalcMomentumFromUpstream(ion, energy_MeVu);
}

void BLOCK_Wien::SetEnergy(double momentum)
{
    SetVelocity(BetaFromMomentum(SettingFragment(), momentum));
    UpdateVelocityDispersion();    // the maps of the line follow the new fields
}

double BLOCK_Wien::GetBrho() const
{
    const double beta = GetVelocity();
    // Exactly 1 is the cut-off value of GetVelocity, for which there is no finite rigidity.
    if (beta == 1) return NoValue;
    if (!(beta > 0)) return 0;
    const TravellingIon ion = SettingIon();
    return BrhoFromBeta(beta, ion.GetIonMassAtOwnQ(), ion.charge);
}

bool BLOCK_Wien::IsOff() const
{
    constexpr double Weakest = 0.01;    // kV/m and G: a new filter has no more, nor does one that was set for an ion at rest
    return std::abs(field_kVm) <= Weakest && std::abs(field_G) <= Weakest;
}

// ---- dispersion

void BLOCK_Wien::Write(double dispersion)
{
    matrix.SetUnits(OpticsUnits::Mm);
    SetDispersion(dispersion, plane);
    SetDispersion(0, 1 - plane);
}

// The filter fixes the velocity, so ions differ here by their rigidity: twice the mass at the same
// charge halves the dispersion. Without a velocity or rigidity the result is 0.
double BLOCK_Wien::CalcIonDispersion(double mass_u, double charge) const
{
    const double beta = GetVelocity(), scale = beta * BrhoFromBeta(beta, mass_u, charge);
    return scale < 1e-10 ? 0 : dispersionCoef * field_kVm / scale;
}

double BLOCK_Wien::CalcIonDispersion(double mass_u, double charge, bool write)
{
    const double dispersion = CalcIonDispersion(mass_u, charge);
    if (write) Write(dispersion);
    return dispersion;
}

double BLOCK_Wien::UpdateVelocityDispersion()
{
    const TravellingIon ion = SettingIon();
    settingDispersion = CalcIonDispersion(ion.GetIonMassAtOwnQ(), ion.charge);
    matrix.SetUnits(OpticsUnits::Mm);
    // The maps behind the filter are renewed only if the matrix really changes. The units must be
    // mm before the comparison, as settingDispersion is in mm.
    if (GetDispersion(plane) != settingDispersion || GetDispersion(1 - plane) != 0) {
        Write(settingDispersion);
        UpdateTunedCumulatives(this);
    }
    return settingDispersion;
}

void BLOCK_Wien::ApplyDispersion()
{
    if (HasValue(settingDispersion)) Write(settingDispersion);
}

double BLOCK_Wien::CalcDispersionCoefficient() const
{
    const double beta = GetVelocity();
    if (beta < 1e-5) return 0;
    const TravellingIon ion = SettingIon();
    // sideways path of an ion that is 1 % faster, through the length of the fields
    const double time_ns = GetLength(true) * fieldLengthCoefficient / beta * NsPerMetre;
    // At the selected velocity both forces cancel, which leaves 1 % of the electric one: for 600
    // kV/m and a length relation of 1 that is 606 - 600 = 6 kV/m.
    const double force_N = -(beta * LightSpeed * 1.01 * field_G - field_kVm * lengthRelation) * 1000 *
                           ion.charge * 1.60217733e-19;
    const double acceleration_mmns2 = force_N / ion.GetIonMassAtOwnQ() * 6.02214129011674e11;
    const double path_mm = acceleration_mmns2 * time_ns * time_ns / 2;
    const double scale = field_kVm / (beta * BrhoFromBeta(beta, ion.GetIonMassAtOwnQ(), ion.charge));
    // Divided by the same scale that CalcIonDispersion multiplies with, so that it returns this
    // path for the setting fragment.
    const double coefficient = path_mm / std::max(scale, 1e-10);
    return bending == 1 ? -coefficient : coefficient;
}

double BLOCK_Wien::CoefficientOf(double dispersion) const
{
    // The inverse of CalcIonDispersion for the setting fragment. Callers first rule out velocities
    // near 0 and at 1, where the field would vanish or GetBrho has no value.
    const double beta = GetVelocity(), effectiveField_kVm = beta * LightSpeed * field_G / lengthRelation;
    return dispersion / effectiveField_kVm * GetBrho() * beta;
}

bool BLOCK_Wien::DispersionCoefficientFromMatrix()
{
    if (GetVelocity() < 1e-5 || GetVelocity() >= 1) return false;
    matrix.SetUnits(OpticsUnits::Cm);
    settingDispersion = 10 * GetDispersion(plane);
    dispersionCoef = CoefficientOf(settingDispersion);
    return true;
}

// ---- map

bool BLOCK_Wien::CalcMatrix(OPTICAL_MATRIX& first, double& coefficient) const
{
    const double beta = GetVelocity();
    if (beta < 1e-5 || beta >= 1) return false;
    // An ion that leaves the axis changes its speed in the electric field; that weakens the focusing by gamma.
    const double rho_m = GetBrho() / (1e-4 * std::abs(field_G)), gamma = GammaFromBeta(beta);
    const double k = 1 / std::max(gamma * rho_m, 1e-5);
    const double length = GetLength(true) * fieldLengthCoefficient;
    const double C = std::cos(k * length), S = std::sin(k * length);
    const double side = bending == 1 ? 1 : -1;    // to which faster ions go
    const int p = 2 * plane, q = 2 - p;
    first = OPTICAL_MATRIX(OpticsUnits::Cm);
    // The factors turn m and rad into cm, mrad and percent: 1 m/rad is 0.1 cm/mrad, 1 rad/m is 10
    // mrad/cm, and an angle of 1 rad for a full change of momentum is 10 mrad per percent. The
    // other plane only gets the drift through the fields.
    first(p, p) = first(p + 1, p + 1) = C;
    first(p, p + 1) = 0.1 * S / k;
    first(p, 5) = side * 2 * std::pow(std::sin(k * length / 2), 2) / (gamma * k);    // 1 - C, also for weak fields
    first(p + 1, p) = -10 * k * S;
    first(p + 1, 5) = side * 10 * S / gamma;
    first(q, q + 1) = 0.1 * length;
    coefficient = CoefficientOf(10 * first(p, 5));
    return true;
}

bool BLOCK_Wien::UpdateMatrix(bool calculate)
{
    // CalcMatrix checks the velocity before it writes, so a refusal leaves the matrix and the
    // coefficient as they were.
    if (!calculate || !CalcMatrix(matrix, dispersionCoef)) return false;
    settingDispersion = 10 * GetDispersion(plane);
    return true;
}
