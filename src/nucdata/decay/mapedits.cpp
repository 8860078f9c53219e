#include "nucdata/decay/mapedits.h"

#include "nucdata/decay/decaymodels.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/user.h"

std::string SaveIsotopeCodes(const std::vector<Celement>& nuclei, int code)
{
    const IsotopeMap before = KnownIsotopes();
    for (const Celement& nucleus : nuclei) SetIsotopeCode(nucleus, code);
    if (WriteIsotopeTable()) return "";
    const std::string problem = TellWriteFailure("the map of isotopes in " + Paths().userBinDir);
    for (const Celement& nucleus : nuclei) SetIsotopeCode(nucleus, before.Get(nucleus.GetZ(), nucleus.GetN()));
    return problem;
}

std::string SaveDiscoveryCode(const Celement& nucleus, int code)
{
    const int before = GetDiscoveryCode(nucleus);
    SetDiscoveryCode(nucleus, code);
    if (WriteDiscoveryTable()) return "";
    const std::string problem = TellWriteFailure("the map of discoveries in " + Paths().userBinDir);
    SetDiscoveryCode(nucleus, before);
    return problem;
}

std::vector<Celement> FindIsotopesWithCode(int code)
{
    std::vector<Celement> nuclei;
    for (int Z = 0; Z <= MaxZ; ++Z)
        for (int N = 0; N <= MaxN; ++N)
            if (GetIsotopeCodeZN(Z, N) == code) nuclei.emplace_back(Z, N, -1, false);
    return nuclei;
}

static bool IsBound(const Celement& nucleus)
{
    int mode = 0;
    if (IsParticleUnbound(nucleus, &mode)) return false;
    const bool protonEmitter = mode == 5 || mode == 6;
    return !protonEmitter ||
           (Options().IncludeUnbound && CalcProtonEmissionHalfLife(nucleus) >= Options().HalflifeThresholdUnbound);
}

std::optional<std::vector<Celement>> SearchParticleBoundIsotopes(RunMonitor* monitor)
{
    // Clusters of neutrons or protons alone have no binding energy, and rounding would decide their fate.
    std::vector<Celement> nuclei;
    for (int Z = 1; Z <= MaxZ; ++Z) {
        if (monitor) {
            monitor->Report(100.0 * Z / MaxZ, "");
            if (monitor->StopRequested()) return std::nullopt;
        }
        for (int N = 1; N <= MaxN; ++N)
            if (GetIsotopeCodeZN(Z, N) == IsotopeCode::None && IsBound(Celement(Z, N))) nuclei.emplace_back(Z, N);
    }
    return nuclei;
}
