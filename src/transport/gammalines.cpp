#include "transport/gammalines.h"

#include "platform/text.h"
#include "transport/registry.h"

std::vector<GammaLine> ListGammaLines(const Celement* only)
{
    std::vector<GammaLine> lines;
    for (const Cisomer& isomer : CalculatedNuclei().isomers.GetIsomers()) {
        if (FindCalculatedElement(isomer) < 0 || (only && !only->IsSameNucleus(isomer))) continue;
        for (const IsomerLevel& level : isomer.GetLevels())
            if (level.detectedFraction > 0) lines.push_back({isomer, level, isomer.GetIonRate()});
    }
    return lines;
}

std::string FormatGammaTable(const std::vector<GammaLine>& lines)
{
    std::string text =
        "A,Z\t  A   Z  \t E_gamma \t  T12    \t  ITrt&Ig\t Efficien\tg-AcqGate\t Product\tFragmRate\tGammaRate\n"
        "   \t         \t   KeV   \t  [mks]  \t    A    \t    B    \t    C    \t  A*B*C \t    1/s  \t    1/s  \n";
    for (const GammaLine& line : lines) {
        const IsomerLevel& level = line.level;
        AppendFormat(text, "%s \t %3d %3d \t%6.1f \t%8.3e\t  %6.1e\t% 7.2e\t% 7.2e\t% 7.2e\t% 7.2e\t% 7.2e\n",
                     line.nucleus.GetName().c_str(), line.nucleus.GetA(), line.nucleus.GetZ(), level.energy_keV,
                     level.halfLife_us, level.population, level.efficiency, level.decayFraction, level.detectedFraction,
                     line.fragments_pps, line.GetRate());
    }
    return text;
}
