#pragma once

#include "nucdata/compound.h"
#include "nucdata/element.h"

#include <cstdint>
#include <unordered_map>

// The mean charge of one kind of ion in one material, against its energy. It is smooth, and quick where many ions ask:
// between the energies for which the model was asked it follows a power of the energy.
class MeanCharge {
public:
    MeanCharge(const Celement& ion, const Compound& material) : ion(ion), material(material) {}

    double At(double energy_MeVu);

private:
    double GetLogAtKnot(int64_t knot);

    Celement ion;
    Compound material;
    std::unordered_map<int64_t, double> known;
};
