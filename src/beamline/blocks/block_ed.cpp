/*
 * Treats an electrostatic deflector as a dipole whose setting is a field instead of a magnetic
 * rigidity. Field times radius gives the electric rigidity, and from it follow momentum, velocity
 * and the equivalent magnetic rigidity of an ion; SetBrho goes back from there to the field. Two
 * first-order maps are kept, one for the deviation of the momentum and one for that of the
 * electric rigidity. The second is derived from the first and has to be renewed with it.
 */
#include "beamline/blocks/block_ed.h"

#include "beamline/optics/idealmagnet.h"
#include "beamline/optics/transfermatrix.h"
#include "nucdata/kinematics.h"
#include "nucdata/reglage.h"

#include <algorithm>
#include <cmath>

BLOCK_ED::BLOCK_ED() : BLOCK_D(BlockKind::ElecDip)
{
    quadsBefore = quadsAfter = 0;
    calculateSecondOrder = false;
    automatic = AutoUpdate::Nothing;
}

// ---- setting

double BLOCK_ED::CalcErho() const { return 1000 * field_kVm * radius_m; }

// In kV, without storing anything: 3000 kV/m over 0.05 m give 150 kV. A gap below 0.1 mm counts as
// 0.1 mm.
double BLOCK_ED::UpdateVoltage() const { return field_kVm * std::max(gap_m, 0.0001); }

double BLOCK_ED::CalcSelectedMomentum(const Creglage& ion, double energy_MeVu, int plane) const
{
    // The field selects only in the plane of the bend; in the other one the ion keeps the momentum
    // it brings from upstream.
    if (plane != direction) return CalcMomentumFromUpstream(ion, energy_MeVu);
    const TravellingIon charged = IonInBlock(*this, ion, energy_MeVu);
    return MomentumFromErho(CalcErho(), charged.GetIonMassAtOwnQ(), charged.charge);
}

double BLOCK_ED::CalcEnergyAt(const Creglage& ion, double energy_MeVu, bool) const
{
    return CalcSelectedMomentum(ion, energy_MeVu, direction);
}

double BLOCK_ED::GetSelectedBeta(const Creglage& ion) const
{
    const TravellingIon charged = IonInBlock(*this, ion);
    return BetaFromErho(CalcErho(), charged.GetIonMassAtOwnQ(), charged.charge);
}

// The value belongs to the setting fragment, so it changes with that ion even when the field
// stays.
double BLOCK_ED::GetBrho() const
{
    const TravellingIon ion = SettingIon();
    return BrhoFromErho(CalcErho(), ion.GetIonMassAtOwnQ(), ion.charge);
}

void BLOCK_ED::SetBrho(double value_Tm)
{
    // Comes first, because it replaces a radius that is not positive before the field is derived
    // from it.
    BLOCK_D::SetBrho(value_Tm);
    const TravellingIon ion = SettingIon();
    const double erho = ErhoFromBrho(value_Tm, ion.GetIonMassAtOwnQ(), ion.charge);
    // The inverse of CalcErho: 6e6 J/C at 2 m give 3000 kV/m.
    field_kVm = 0.001 * erho / std::max(radius_m, 0.0001);

    // The map depends on the velocity, so it is renewed when the setting has moved; but not one that was given.
    constexpr double least = 1e-5;
    // Relative change since the map was last calculated: from 6e6 to 6.0006e6 J/C it is about
    // 1e-4, enough for a new map.
    const double change = std::abs(matrixErho / (std::abs(erho) > least ? erho : least) - 1);
    const bool calculated = elementMode == ElementMode::Element && GetCosyFileName().empty();
    if (calculated && automatic == AutoUpdate::KeepMatrix && change >= least) UpdateMatrix();
    else UpdateEnergyMatrix();
}

// ---- map

void BLOCK_ED::SetMatrixUnits(OpticsUnits units)
{
    BLOCK_D::SetMatrixUnits(units);
    energyMatrix.SetUnits(units);
}

bool BLOCK_ED::UpdateMatrix(bool onlyWhenPermitted)
{
    if (onlyWhenPermitted && !CanRecalculate()) return false;
    IdealMagnetParams params;
    CalcMatrix(params, matrix, energyMatrix, second);
    SetSecondOrder(calculateSecondOrder);
    // Remembered for SetBrho, which compares the next setting with it.
    matrixErho = CalcErho();
    SetMatrixUnits(OpticsUnits::Mm);
    return true;
}

namespace
{
// From the deviation of the momentum to that of the electric rigidity, which grows by 2 - beta^2 as fast.
void ToElectricRigidity(OPTICAL_MATRIX& matrix, double beta)
{
    // Electric rigidity goes as momentum times velocity, hence nearly 2 for slow ions and 1.64 at
    // beta = 0.6.
    const double growth = 2 - beta * beta;
    matrix(0, 5) /= growth;
    matrix(1, 5) /= growth;
    matrix(2, 5) /= growth;
    matrix(3, 5) /= growth;
    for (int j = 0; j < 4; ++j) matrix(4, j) /= growth;
    // This element stands in both the scaled row and the scaled column, so it is divided twice.
    matrix(4, 5) /= growth * growth;
}
}    // namespace

void BLOCK_ED::CalcMatrix(IdealMagnetParams& params, OPTICAL_MATRIX& own, OPTICAL_MATRIX& energy,
                          SecondOrderMap& order2) const
{
    params.secondOrder = calculateSecondOrder;
    params.electrodeRadius = radius_m;
    // Brings the angle into -180 to 180 degrees: 270 becomes -90.
    params.angle = std::remainder(angle_deg, 360);
    params.verticalRadius = toroidalRadius_m;
    params.electrodeKind = bendType;
    params.verticalPlane = direction;
    // The same velocity serves for the map and for the conversion below, so the two maps agree.
    params.p = GetSelectedBeta(SettingFragment());
    params.SetType(IdealMagnetParams::Electrostatic);

    BuildElectrostaticMatrix(params, own, order2);
    energy = own;
    ToElectricRigidity(energy, params.p);
}

void BLOCK_ED::UpdateEnergyMatrix()
{
    // Starts from the momentum map each time, since the conversion works in place and a second
    // pass would divide again.
    energyMatrix = matrix;
    ToElectricRigidity(energyMatrix, GetSelectedBeta(SettingFragment()));
}
