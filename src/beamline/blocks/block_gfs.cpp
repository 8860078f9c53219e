#include "beamline/blocks/block_gfs.h"

#include "beamline/blocks/block_compound.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/range.h"
#include "nucdata/reglage.h"
#include "platform/options.h"

#include <algorithm>
#include <cmath>

BLOCK_GFS::BLOCK_GFS() : BLOCK_D(BlockKind::GasFS), gas(2)
{
    quadsBefore = quadsAfter = 0;
    gas.SetGas();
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
    gas.SetDensity(density_gcm3 * pressure_Torr / 760);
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
    return exchangeCoefficient * rigidityWidth_percent * std::abs(GetDispersion(plane));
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
    return MomentumFromBrho(brho_Tm, CalcMeanCharge(ion, CalcEnergyAfterGas(ion, energy_MeVu)));
}

void BLOCK_GFS::SetEnergy(double momentum)
{
    if (!gasFilled) tuneOnMeanCharge = false;
    else if (!Options().chargeStatesOn) tuneOnMeanCharge = true;
    const Creglage& fragment = SettingFragment();
    if (!gasFilled) BLOCK_D::SetEnergy(momentum);
    else if (tuneOnMeanCharge)
        SetBrho(BrhoFromMomentum(momentum, CalcMeanCharge(fragment, EnergyFromMomentum(fragment, momentum), true)));
    else SetBrho(BrhoFromMomentum(momentum, fragment.GetCharge(std::max(GetChargeSection(), 0))));
}

void BLOCK_GFS::RestoreBrho()
{
    BLOCK_D::RestoreBrho();
    UpdateMeanCharge(SettingFragment(), true);
}

const Compound* LayerOf(const BLOCK& block)
{
    const Compound* layer = block.IsGasFilledSeparator() ? static_cast<const BLOCK_GFS&>(block).GetGas()
                            : block.IsMaterialBlock()    ? &static_cast<const BLOCK_Compound&>(block).material
                                                         : nullptr;
    return layer && layer->GetEntry3() != 0 ? layer : nullptr;    // a reversed line has layers that give energy back
}
