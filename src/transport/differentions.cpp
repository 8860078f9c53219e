#include "transport/differentions.h"

#include "beamline/chargesections.h"
#include "transport/calculatednucleus.h"

#include <algorithm>

DifferentIons::DifferentIons(const BLOCK& block, bool behind) : charges(CountChargesAt(block, behind)) {}

bool DifferentIons::Add(const Ccalc& entry)
{
    std::vector<int> ions{entry.GetCode(), entry.GetMechanism()};
    for (int section = 0; section < std::min(charges, entry.GetNumChargeStates()); ++section)
        ions.push_back(entry.GetCharge(section));
    return known.insert(std::move(ions)).second;
}
