#include "nucdata/matter/stopping.h"

#include <algorithm>

#include "nucdata/compound.h"
#include "nucdata/matter/ionmass.h"
#include "nucdata/matter/ionstopping.h"
#include "nucdata/matter/stoppinglibrary.h"
#include "platform/options.h"

const MatterMethodNames EnergyLossMethodNames = {
    {"0 - [He-base] F.Hubert et al., At.Data Nucl.Data Tables 46 (1990) 1",
     "1 - [H -base] J.F.Ziegler et al., Pergamon Press (1985)  (low energy)",
     "2 - ATIMA 1.2  LS-theory (recommended for high energy)", "3 - ATIMA 1.2  without LS-correction",
     "4 - Electronic component of method 1", "5 - Nuclear component of method 1"},
    {"4 - Range straggling - method [0] - KOVA", "5 - Range straggling - method [1] - ATIMA"},
    {"6 - Lateral range - method [0] - KOVA", "7 - Lateral range - method [1] - ATIMA",
     "8 - Lateral range - method [2] - PDG"},
    {"0 - KOVA", "1 - ATIMA 1.2 (LS-theory)", "2 - NO energy straggling   -  for deubug functions"},
    {"0 - R.Anne et al., Nucl.Instr.Meth. B34 (1988) 295  (default)", "1 - Moliere et al. (ATIMA 1.2)",
     "2 - Particle Data Group", "3 - NO angular straggling   -  for deubug functions"},
    {"0 - \"GLOBAL\": NIM B142(1998)441", "1 - \"Charge\": NIM B142(1998)441"}};

template <class Part>
static double Bragg(const Celement& ion, const Compound& material, Part part)
{
    return ion.GetZ() < 1 ? 0 : material.SumByMass(part);  // neutrons and photons lose nothing
}

double GetStoppingPower(const Celement& ion, const Compound& material, double E, int method)
{
    if (!(E >= 1e-50)) return 0;
    switch (method == -1 ? Options().energyLossMethod : method) {
        case 0:
            return StoppingHubert(ion, E, material);
        case 1:
            return StoppingZiegler(ion, E, material);
        case 2:
            return StoppingAtima(ion, E, material, 1);
        case 3:
            return StoppingAtima(ion, E, material, 0);
    }
    return 0;
}

double StoppingHubert(const Celement& ion, double E, const Compound& material)
{
    return Bragg(ion, material, [&](int Zt, double Mt) {
        return HubertStopping(ion.GetZ(), MassInMatter(ion), Zt, Mt, E, material.IsGas());
    });
}

double StoppingAtima(const Celement& ion, double E, const Compound& material, int ls)
{
    const double mass = MassInMatter(ion);
    return Bragg(ion, material, [&](int Zt, double Mt) {
        return dedx(ion.GetZ(), Zt, mass, Mt, nullptr, 0.0, 1.0, E, material.IsGas(), ls);
    });
}

double StoppingZiegler(const Celement& ion, double E, const Compound& material)
{
    return StoppingZieglerElectronic(ion, E, material) + StoppingZieglerNuclear(ion, E, material);
}

double StoppingZieglerElectronic(const Celement& ion, double E, const Compound& material)
{
    return Bragg(ion, material, [&](int Zt, double Mt) {
        return ZieglerStopping(ion.GetZ(), E, Zt, material.IsGas()) * PerAtom / Mt;
    });
}

double StoppingZieglerNuclear(const Celement& ion, double E, const Compound& material)
{
    return Bragg(ion, material, [&](int Zt, double Mt) { return StoppingNuclearComponent(ion, Zt, Mt, E); });
}

double StoppingNuclearComponent(const Celement& ion, int Zt, double Mt, double E)
{
    return NuclearStopping(ion.GetZ(), MassInMatter(ion), Zt, Mt, E);
}
