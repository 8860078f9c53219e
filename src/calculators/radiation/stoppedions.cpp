/*
 * Finds the materials the beam line reaches after the stripper and sums, for one of them, the
 * implantation rates of the calculated nuclei by Z and N.
 */
#include "calculators/radiation/stoppedions.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/reachedblocks.h"
#include "transport/differentions.h"
#include "transport/registry.h"

#include <map>

std::vector<const BLOCK*> ListStoppers()
{
    const std::vector<BLOCK*> blocks = ListReachedMaterials(Blocks().Stripper().GetNextActive());
    return {blocks.begin(), blocks.end()};
}

ImplantList ListStoppedIons(const BLOCK& block)
{
    std::map<std::pair<int, int>, double> rates;
    DifferentIons arriving(block, false);
    // The rate is tested first, so a nucleus that does not stop here is never handed to arriving.
    for (const Ccalc& nucleus : CalculatedNuclei().nuclei)
        if (const double rate = CalcImplantationRateInBlock(nucleus, &block); rate > 0 && arriving.Add(nucleus))
            rates[{nucleus.GetZ(), nucleus.GetN()}] += rate;
    ImplantList list;
    for (const auto& [nucleus, rate] : rates) list.push_back({nucleus.first, nucleus.second, rate});
    return list;
}
