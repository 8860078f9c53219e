/*
 * Evaporates a compound nucleus at up to three depths of the target, with one ablation run per
 * depth and with fission and break-up switched on. The results go into a copy of the rows, which
 * replaces the caller's only when the last run has finished. The fission cross sections then also
 * fill the curve, if one is given.
 */
#include "evaporation/compoundevaporation.h"

#include "evaporation/abrasionablation.h"
#include "numerics/distribution/distribution2.h"

#include <algorithm>

EvaporationSettings GetCompoundDecaySettings()
{
    EvaporationSettings settings = Settings().evaporation;
    settings.channel[DecayChannel::Fission] = settings.channel[DecayChannel::Breakup] = 1;
    return settings;
}

bool RunCompoundEvaporationAtDepths(const Celement& compound, std::array<CompoundDecay, 3>& rows, int lastRow,
                                    double angularMomentum, distribution2* curve, RunMonitor* monitor)
{
    const EvaporationSettings settings = GetCompoundDecaySettings();
    std::array<CompoundDecay, 3> results = rows;
    const int last = std::clamp(lastRow, 0, 2);
    for (int i = 0; i <= last; i++) {
        CompoundDecay& row = results[i];
        // Keeps the two given values and zeroes the rest, so a row that is skipped below shows no
        // results of an earlier run.
        row = {row.excitation_MeV, row.crossSection_mb};
        if (row.excitation_MeV <= 0 || row.crossSection_mb <= 0) continue;
        AblationTask task;
        task.initial = compound;
        task.crossSection_mb = row.crossSection_mb;
        // A window of 0.5 MeV around the given energy: 40 MeV becomes 39.75 to 40.25.
        task.lower_MeV = row.excitation_MeV - 0.25;
        task.upper_MeV = row.excitation_MeV + 0.25;
        task.angularMomentum = angularMomentum;
        const ManagementAbrationAblation run(task, monitor, settings);
        if (run.WasStopped()) return false;
        row.breakup_mb = run.GetTotalBreakup();
        row.firstChanceFission_mb = run.GetFirstChanceFission();
        if (const AbraAbla* first = run.FindResult(compound.GetZ(), compound.GetN()))
            row.firstChanceBreakup_mb = first->decay[DecayChannel::Breakup];
        row.residue_mb = run.GetTotalResidue();
        row.fission_mb = run.GetTotalFission();
        row.sum_mb = row.residue_mb + row.fission_mb + row.breakup_mb;
    }
    rows = results;
    if (!curve) return true;

    // the beam loses energy on its way, so the last depth has the lowest excitation
    distribution2 points(0, 1, last, "Excit", "MeV");
    // Filled backwards so that the energies rise: with last = 2, row 0 becomes point 2.
    for (int i = 0; i <= last; i++) points.SetPoint(last - i, rows[i].excitation_MeV, rows[i].fission_mb);
    points.UpdateLimits();
    *curve = points;
    return true;
}
