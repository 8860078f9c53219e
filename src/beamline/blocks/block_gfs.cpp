/*
 * Models a dipole filled with gas, in which ions bend according to a mean charge instead of one
 * fixed charge state. Pressure, density and length pass through UpdateGas() into a single gas
 * layer, from which energy loss, mean charge and scattering are computed. CalcMeanCharge() is
 * const but leaves charge, width and energy in mutable members. CalcChargeExchangeWidth() reads
 * these, so it describes the ion for which a mean charge was calculated last.
 */
#include "beamline/blocks/block_gfs.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/optics/pathcubic.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "nucdata/reglage.h"
#include "platform/options.h"

#include <algorithm>
#include <cmath>

BLOCK_GFS::BLOCK_GFS() : BLOCK_D(BlockKind::GasFS), gas(2)
{
    quadsBefore = quadsAfter = 0;
    gas.SetGas();
    // density_gcm3 has no initial value in the class, so it must be filled before UpdateGas()
    // reads it. The pressure starts at 760 Torr, which leaves this density unscaled.
    density_gcm3 = gas.UpdateDensity();
    UpdateGas();
}

// ---- gas

void BLOCK_GFS::SetGasEnabled(int on)
{
    if ((on != 0 && on != 1) || gasFilled == bool(on)) return;
    gasFilled = on;
    UpdateGas();
}

void BLOCK_GFS::SetPressure(double value_Torr)
{
    // Written as a negation so that NaN is rejected along with zero and negative values.
    if (!(value_Torr > 0)) return;
    pressure_Torr = value_Torr;
    UpdateGas();
}

void BLOCK_GFS::SetDensity(double value_gcm3)
{
    if (!(value_gcm3 > 0)) return;
    density_gcm3 = value_gcm3;
    UpdateGas();
}

double BLOCK_GFS::UpdateGas()
{
    if (!gasFilled) return 0;
    // The stored density belongs to 760 Torr and scales linearly with pressure: 0.001 g/cm3 at 76
    // Torr gives 0.0001.
    gas.SetDensity(density_gcm3 * pressure_Torr / 760);
    // Overwrites a length entered by hand while lengthFromArc is set.
    if (lengthFromArc) gasLength_m = GetArcLength();
    gas.SetThickness(1e6 * gasLength_m, ThicknessUnit::MicronPath);
    return gas.GetEntry3();
}

// ---- ions in the gas

double BLOCK_GFS::CalcEnergyAfterGas(const Creglage& ion, double energy_MeVu) const
{
    const double energy = EnergyFromMomentum(ion, CalcMomentumFromUpstream(ion, energy_MeVu));
    return gasFilled ? GetEnergyAfterMaterial(ion, energy, gas) : energy;
}

double BLOCK_GFS::CalcMeanCharge(const Creglage& ion, double energy_MeVu, bool storeForSetting) const
{
    if (!gasFilled) return 0;
    meanCharge = CalcMeanChargeAndWidth(ion, energy_MeVu, gas, chargeWidth, true);
    meanChargeEnergy_MeVu = energy_MeVu;
    // The comparison is by address, so an equal copy of the setting fragment does not update
    // settingMeanCharge.
    if (storeForSetting && &ion == &SettingFragment()) settingMeanCharge = meanCharge;
    return meanCharge;
}

double BLOCK_GFS::UpdateMeanCharge(const Creglage& ion, bool storeForSetting) const
{
    return gasFilled ? CalcMeanCharge(ion, CalcEnergyAfterGas(ion), storeForSetting) : 0;
}

double BLOCK_GFS::ElectronCaptureCrossSection(double energy_MeVu, double charge, double targetZ)
{
    if (energy_MeVu < 1e-5 || targetZ < 1 || charge < 1) return NoValue;
    const double reduced = 1000 * energy_MeVu / (std::pow(targetZ, 1.25) * std::pow(charge, 0.7));    // keV/u
    // -expm1(-x) is 1 - exp(-x) without the loss of digits at small x.
    return 1.1e-8 * std::pow(reduced, -4.8) * -std::expm1(-0.037 * std::pow(reduced, 2.2)) *
           -std::expm1(-2.44e-5 * std::pow(reduced, 2.6)) * std::sqrt(charge) * std::pow(targetZ, -1.8);
}

double BLOCK_GFS::CalcChargeExchangeWidth(int plane) const
{
    if (!gasFilled || !(meanCharge > 0)) return 0;
    // The more often the charge changes on the way, the closer its mean along the path comes to the same for all ions.
    const double collisions = 1e27 * gas.GetAtomsPerMillibarn() *
                              ElectronCaptureCrossSection(meanChargeEnergy_MeVu, meanCharge, gas.GetIngredientZ(0));
    if (!(collisions > 1e-20)) return 0;
    // A fast beam meets less than one collision, and keeps the spread of charges with which it came.
    const double rigidityWidth_percent = 100 * chargeWidth / meanCharge / std::sqrt(std::max(collisions, 1.0));
    // mm/% times % gives mm. A width of 0.5 at mean charge 20 is 2.5 %; 100 collisions reduce it
    // to 0.25 %, which a dispersion of 10 mm/% and a coefficient of 1 turn into 2.5 mm.
    return exchangeCoefficient * rigidityWidth_percent * std::abs(GetDispersion(plane));
}

BLOCK_GFS::Scattering BLOCK_GFS::CalcScattering(const Celement& ion, double energy_MeVu, int plane) const
{
    const double total = gasFilled ? gas.GetEntry3() : 0;
    if (!(total > 0 && energy_MeVu > 0)) return {};

    // A deflection somewhere in the magnet leaves the ion on the same way as another place and angle at the entrance would.
    // At both ends of the gas these are known, and how they go on from there.
    const int i = 2 * plane;
    const double xx = matrix(i, i), xa = matrix(i, i + 1), ax = matrix(i + 1, i), aa = matrix(i + 1, i + 1);
    const double determinant = xx * aa - xa * ax, L = gasLength_m;
    const bool invertible = std::abs(determinant) > 0.01;    // else as in a drift
    // A unit kick at the exit equals the entrance ray (-xa, xx) / determinant, the inverse map
    // applied to (0, 1). The end slopes follow from moving the kick back by a short drift. In a
    // plain drift of 2 m, 1 mrad at the far end is a ray that started at -2 mm with 1 mrad.
    const PathCubic place = invertible ? PathCubic(L, 0, -1, -xa / determinant, -aa / determinant, false)
                                       : PathCubic(L, 0, -1, -L, -1, false);
    const PathCubic angle = invertible ? PathCubic(L, 1, 0, xx / determinant, ax / determinant, false)
                                       : PathCubic(L, 1, 0, 1, 0, false);

    // The angle grows faster than the root of the thickness, so that slices are weaker than their share of the layer.
    constexpr int Slices = 12;
    constexpr double Fast_MeVu = 20000;    // is not slowed down
    const double slice = total / Slices;
    const double ofSlice = GetAngularStraggling(ion, Fast_MeVu, gas, slice);
    // Makes the slices add up in quadrature to the whole layer. If one slice gives 1 mrad and the
    // layer 4 mrad, growth is 4 / sqrt(12) = 1.155, and twelve such kicks give 4 mrad again.
    const double growth = ofSlice > 0 ? GetAngularStraggling(ion, Fast_MeVu, gas, total) / ofSlice / std::sqrt(Slices) : 0;
    const IonRange range = SelectRangeTable(ion, gas);
    double place2 = 0, both = 0, angle2 = 0;
    for (int k = 0; k < Slices; ++k) {
        const double part = (k + 0.5) / Slices, E = range.GetEnergyAfterLayer(energy_MeVu, part * total);
        // An ion that stops in the gas gets no kicks from the remaining slices.
        if (!(E > 0)) break;
        const double kick = growth * GetAngularStraggling(ion, E, gas, slice);
        const double x = kick * place.Position(part * L), a = kick * angle.Position(part * L);
        place2 += x * x, both += x * a, angle2 += a * a;
    }
    // Splits the second moments into an angle that follows the place and an independent rest. Sums
    // of 4, 2 and 5 give x = 2, a = 1 and a separate angle of sqrt(5 - 1) = 2. The floor at 0
    // catches rounding.
    const double x_mm = std::sqrt(place2), a_mrad = x_mm > 0 ? both / x_mm : 0;
    return {x_mm, a_mrad, std::sqrt(std::max(angle2 - a_mrad * a_mrad, 0.0))};
}

// ---- transmission

double BLOCK_GFS::GetTransmission(double* row) const
{
    return MultiplyFactors(BLOCK_D::GetTransmission(row), {gasFactors[0], gasFactors[1], gasFactors[2]}, 5, row);
}

void BLOCK_GFS::ResetTransmission()
{
    BLOCK_D::ResetTransmission();
    for (double& factor : gasFactors) factor = 1;
}

// ---- setting

double BLOCK_GFS::CalcEnergyAt(const Creglage& ion, double energy_MeVu, bool searchDownstream) const
{
    if (!gasFilled) return BLOCK_D::CalcEnergyAt(ion, energy_MeVu, searchDownstream);
    // The result is a momentum, despite the method's name. The charge is the one the ion has
    // behind the gas, at least 1, and calculating it replaces the stored values of the last ion.
    return MomentumFromBrho(brho_Tm, std::max(CalcMeanCharge(ion, CalcEnergyAfterGas(ion, energy_MeVu)), 1.0));
}

void BLOCK_GFS::SetEnergy(double momentum)
{
    // Without charge states the mean charge is the only choice. Tuning once without gas clears the
    // flag, and it stays cleared when gas returns while charge states are on.
    if (!gasFilled) tuneOnMeanCharge = false;
    else if (!Options().chargeStatesOn) tuneOnMeanCharge = true;
    const Creglage& fragment = SettingFragment();
    // For mean-charge tuning the charge is taken at the energy of the requested momentum, not at
    // the one arriving from upstream. In the last case a section still at -1 is read as section 0.
    if (!gasFilled) BLOCK_D::SetEnergy(momentum);
    else if (tuneOnMeanCharge)
        SetBrho(BrhoFromMomentum(
            momentum, std::max(CalcMeanCharge(fragment, EnergyFromMomentum(fragment, momentum), true), 1.0)));
    else SetBrho(BrhoFromMomentum(momentum, fragment.GetCharge(std::max(GetChargeSection(), 0))));
}

void BLOCK_GFS::RestoreBrho()
{
    BLOCK_D::RestoreBrho();
    // The stored mean charge may stem from a trial momentum in SetEnergy(), so it is calculated
    // again from the upstream energy.
    UpdateMeanCharge(SettingFragment(), true);
}

const Compound* LayerOf(const BLOCK& block)
{
    // The casts are unchecked and rely on the two kind queries matching the class of the block.
    const Compound* layer = block.IsGasFilledSeparator() ? static_cast<const BLOCK_GFS&>(block).GetGas()
                            : block.IsMaterialBlock()    ? &static_cast<const BLOCK_Compound&>(block).material
                                                         : nullptr;
    return layer && layer->GetEntry3() != 0 ? layer : nullptr;    // a reversed line has layers that give energy back
}
