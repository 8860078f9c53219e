#pragma once

#include "nucdata/reglage.h"

class BLOCK;
class Compound;

// An ion as the fields of a block act on it. In matter the charge changes all the time, and only its mean counts.
struct TravellingIon : Celement {
    TravellingIon() = default;
    TravellingIon(const Celement& ion, double charge) : Celement(ion), charge(charge) { SetQ(charge < 1 ? 1 : charge + 0.5); }
    double charge = 1;
};

// With which charge an ion travels in a block; it comes to a layer of matter with it, and has another one behind. Charge
// states give each section of the line its own. Without them ions are bare, or have that of an ISOL beam, until the gas of
// a separator gives them its mean charge: from there on it is the one of the last matter that they met.
enum class Side { Before, Behind };    // of a layer
// By its energy behind the stripper, as in BLOCK::CalcEnergyAt.
TravellingIon IonInBlock(const BLOCK& block, const Creglage& ion, double afterTarget_MeVu = -1, Side side = Side::Before);
// By its energy there.
TravellingIon IonInBlockAt(const BLOCK& block, const Creglage& ion, double energy_MeVu, Side side = Side::Before);

// The charge there is a mean one.
bool HasMeanCharge(const BLOCK& block, Side side = Side::Before);

// Behind the matter of the block, if it has any, ions have a new charge.
bool GivesNewCharge(const BLOCK& block);
