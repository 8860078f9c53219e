#include "nucdata/collision/csfile.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/paths.h"

int MarkReachableIsotopes(double days, double events)
{
    CSfile rates;
    rates.SetFileName(Paths().programBinDir + "/rates/VEDO_rate.cs");
    const int status = rates.Read();
    ChosenIsotopes() = KnownIsotopes();
    if (status < 1) return status;

    const double time_s = days * 24 * 3600 / (events < 2 ? 1 : events);
    for (int i = 0; i < rates.CountEntries(); ++i) {
        const int Z = rates.GetEntryZ(i), N = rates.GetEntryN(i);
        if (GetIsotopeCodeZN(Z, N) == IsotopeCode::Unknown && rates.GetCrossSectionAt(i) * time_s > 1) {
            ChosenIsotopes().Set(Z, N, IsotopeCode::Reachable);
        }
    }
    return status;
}
