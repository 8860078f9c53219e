#pragma once

#include "nucdata/matter/meancharge.h"

#include <optional>

class BLOCK;
struct TravellingIon;

// By how much the fields of a block bend ions of one kind less than those on its axis, in %: the coordinate d of its map.
// Magnets tell ions apart by their momentum, plates by their energy, crossed fields by their velocity. In the gas of a
// separator fast ions carry more charge, so that there the momentum hardly counts.
class Deviation {
public:
    Deviation() = default;
    Deviation(const BLOCK& block, const TravellingIon& ion);

    // onAxis: the momentum (MeV/c) that the block selects for this ion.
    double At(double momentum_MeVc, double onAxis_MeVc)
    {
        return field == Field::Magnet ? 100 * (momentum_MeVc / onAxis_MeVc - 1) : InOtherField(momentum_MeVc, onAxis_MeVc);
    }

private:
    enum class Field { Magnet, Plates, Crossed, Gas };
    double InOtherField(double momentum_MeVc, double onAxis_MeVc);

    Field field = Field::Magnet;
    double mass_u = 1;
    double scale = 1;                      // what the map counts of it
    double brho_Tm = 1;                    // of a magnet with gas
    std::optional<MeanCharge> inGas;
};
