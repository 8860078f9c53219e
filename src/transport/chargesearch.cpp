#include "transport/chargesearch.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/blocksnapshot.h"
#include "beamline/optics/lineoptics.h"
#include "platform/options.h"
#include "platform/user.h"
#include "transport/area.h"
#include "transport/chargestates.h"
#include "transport/registry.h"
#include "transport/temporarily.h"

#include <deque>

namespace {

struct Gauge : RunMonitor {
    explicit Gauge(std::unique_ptr<RunMonitor> shown) : shown(std::move(shown)) {}
    void Report(double percent, const std::string&) override { if (shown) shown->Report(percent, ""); }
    bool StopRequested() override { return false; }

    std::unique_ptr<RunMonitor> shown;
};

// pps, of this combination of charges, whose fractions the record holds.
double CalcRateByAllMechanisms(const Ccalc& combination)
{
    double sum = 0;
    for (const int mechanism : ListReactionsOf(combination)) {
        Ccalc record = combination;
        record.SetMechanism(mechanism);
        if (TransmitNucleus(record, {.store = true, .init = false, .noProductionTargets = true}) > 0)
            sum += record.Get(ColRate);
    }
    return sum;
}

}  // namespace

double OptimizeChargeStates(User* user, Creglage& fragment)
{
    Gauge gauge(user ? user->Watch(fragment.GetName() + " charge state optimization") : nullptr);
    OptionRecord& options = Options();
    Creglage best = fragment;
    double bestRate = 0;
    {
        std::deque<BlockSnapshot> tuning;
        for (BLOCK* block = Blocks().First(); block; block = block->GetNext()) tuning.emplace_back(*block);
        const Temporarily<LineOptics> optics(Optics(), Optics());
        const Temporarily<Creglage> setting(SettingFragment(), fragment);
        const Temporarily<std::vector<int>> electrons(options.sectionElectrons, options.sectionElectrons);
        const Temporarily<int> chargeStates(options.chargeStatesOn, 1);
        ClearCalculatedNuclei();

        Ccalc record(best);
        record.SetResultsToOne();
        GetProductionCrossSection(record);
        ForEachChargeCombination(record, gauge, SectionEnergy::Carried, [&] {
            SettingFragment().Assign(record);
            AssignChargeStatesFromSetting();
            if (TuneForSettingFragment() != 1) return;
            PutChargeFractions(record);    // now at the energies that the magnets select
            const double rate = CalcRateByAllMechanisms(record);
            if (rate <= bestRate) return;
            bestRate = rate;
            // Nothing is chosen behind a Faraday cup.
            for (int section = 0; section < std::max(CountTunedBlocks(true), 1); ++section)
                best.SetCharge(section, record.GetCharge(section));
        });
    }
    fragment.Assign(best);
    return bestRate;
}

void AcceptChargeStates(const Creglage& fragment)
{
    {
        const Temporarily<Creglage> setting(SettingFragment(), fragment);
        AssignChargeStatesFromSetting();
    }
    for (BLOCK_Optic* b = FindTunedDownstream(&Blocks().Stripper()); b; b = FindTunedDownstream(b->GetNextEnabled()))
        b->SaveChargeState();
}
