/*
 * Builds the map of chosen isotopes from the known ones and adds unknown isotopes whose calculated
 * rate yields enough events in the given beam time.
 */
#include "nucdata/collision/csfile.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/paths.h"

int MarkReachableIsotopes(double days, double events)
{
    CSfile rates;
    rates.SetFileName(Paths().programBinDir + "/rates/VEDO_rate.cs");
    const int status = rates.Read();
    ChosenIsotopes() = KnownIsotopes();
    // Delayed particles count with their beta decay here: the first of their codes is needed for the new isotopes.
    constexpr int betaPlus = 2, betaMinus = 3;
    for (int Z = 1; Z <= MaxZ; ++Z)
        for (int N = 0; N <= MaxN; ++N)
            if (const int code = GetMapCodeZN(Z, N); code >= IsotopeCode::Reachable)
                ChosenIsotopes().Set(Z, N, code == IsotopeCode::Reachable ? betaMinus : betaPlus);
    // Without rates the map still shows the known isotopes.
    if (status < 1) return status;

    // Seconds available per event: 10 days and 5 events give 172800 s, so a rate must exceed about
    // 5.8e-6.
    const double time_s = days * 24 * 3600 / (events < 2 ? 1 : events);
    for (int i = 0; i < rates.CountEntries(); ++i) {
        const int Z = rates.GetEntryZ(i), N = rates.GetEntryN(i);
        if (GetIsotopeCodeZN(Z, N) == IsotopeCode::Unknown && rates.GetCrossSectionAt(i) * time_s > 1) {
            ChosenIsotopes().Set(Z, N, IsotopeCode::Reachable);
        }
    }
    return status;
}
