#pragma once

#include "nucdata/compound.h"
#include "platform/novalue.h"

#include <array>
#include <vector>

class BLOCK;

// All that follows from the energy of one ion: its kinematics, its range in one material and its way through a layer of
// another. Energies in MeV/u; thicknesses are those along the beam.

constexpr double LowestIonEnergy_MeVu = 1e-5;

struct IonAndMatter {
    Celement ion;
    Compound layer{14, 0};
    Compound rangeMaterial;    // its unit says whether ranges are in mg/cm2 and micron, or in g/cm2 and mm
    double restEnergy_MeVu = 0;

    int GetMassUnit() const;      // a ThicknessUnit
    int GetLengthUnit() const;
    double InUnit(double thickness_mgcm2, int unit) const;    // of the range material; keeps NoValue
};

// The quantities of which any one tells the energy.
namespace IonInput {
enum : int {
    Energy, Brho, Erho, Momentum, MomentumPerCharge, AfterBlock, EnergyPerNucleon, TotalEnergy, Velocity, Beta, Gamma,
    RangeByMass, RangeByLength, EnergyBehind, Count
};
}
struct IonQuantity {
    const char *label, *unit, *format;
    const char* characters;                                // that its cell takes
    double (*toEnergy)(const IonAndMatter&, double);       // both null for AfterBlock
    double (*fromEnergy)(const IonAndMatter&, double);
};
extern const IonQuantity IonQuantities[IonInput::Count];

// All NoValue for an ion at rest.
struct IonFigures {
    IonFigures(const IonAndMatter& given, double energy_MeVu);

    std::array<double, IonInput::Count> inputs;
    double loss_MeV = NoValue, bareBrho_Tm = NoValue;    // in the layer, and behind it
    double energyStraggling_MeVu = NoValue, angularStraggling_mrad = NoValue, lateralSpread_um = NoValue;
    double rangeStraggling_mgcm2 = NoValue;
    double restThickness_mgcm2 = NoValue;                // of the range material, that leaves the rest energy
    double meanCharge = NoValue, chargeWidth = NoValue;  // in equilibrium with the layer, at its entrance
    double equilibriumThickness_mgcm2 = NoValue;
};

// ---- the line

std::vector<BLOCK*> ListBlocksOfKnownEnergy();    // from the stripper to the last optics
double CalcEnergyAfterBlock(const Celement& ion, const BLOCK& block);    // as the line is tuned

std::vector<BLOCK*> ListFinalMaterials();    // behind the last optics, up to a Faraday cup

struct LayerPassage {    // NoValue for a block without matter
    double energy_MeVu = NoValue, total_MeV = NoValue, loss_MeV = NoValue, meanCharge = NoValue;
};
std::vector<LayerPassage> PassLayers(const Celement& ion, double energy_MeVu, const std::vector<BLOCK*>& blocks);
