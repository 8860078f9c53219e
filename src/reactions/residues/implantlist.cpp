#include "reactions/residues/implantlist.h"

#include "platform/files.h"
#include "platform/halfnumber.h"
#include "platform/text.h"
#include "reactions/radiation.h"

#include <cmath>

double GetTotalRate(const ImplantList& list)
{
    double sum = 0;
    for (const ImplantedIsotope& isotope : list) sum += isotope.rate_pps;
    return sum;
}

ImplantList RemoveOutsiders(ImplantList& list, const Radiation& network)
{
    ImplantList inside, outside;
    for (const ImplantedIsotope& isotope : list) {
        const int index = network.IndexOfNuclide(isotope.Z, isotope.N);
        const bool known = index != Radiation::Absent && network.GetNuclide(index).classification != 0;
        (known ? inside : outside).push_back(isotope);
    }
    list = std::move(inside);
    return outside;
}

std::string TellOutsiders(const ImplantList& outsiders)
{
    if (outsiders.empty()) return "";
    return Format("Left out: %zu isotope%s outside the decay network, %.3e pps", outsiders.size(),
                  outsiders.size() == 1 ? "" : "s", GetTotalRate(outsiders));
}

std::optional<ImplantList> ReadImplantedIsotopeList(const std::string& path, std::string* leftOut)
{
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) return std::nullopt;
    ImplantList list;
    RowComplaints complaints(path);
    for (LineReader lines(*text); lines.Next();) {
        if (lines.line.starts_with('!') || lines.line.starts_with(';')) continue;
        int Z = 0, N = -1;
        double rate = 0;
        ScanDouble(rate, ScanInt(N, ScanInt(Z, lines.line.c_str())));
        const bool valid = Z >= 1 && Z <= 200 && N >= 0 && N <= 200 && rate > 0 && std::isfinite(rate);
        const std::string fault = FindRowFault(lines.line, 3);
        if (!fault.empty()) complaints.Add(lines.number, fault);
        else if (valid) list.push_back({Z, N, rate});
    }
    if (leftOut) *leftOut = complaints.Text();
    return list;
}

bool WriteImplantedIsotopeList(const std::string& path, const ImplantList& list)
{
    std::string text = "; Z\tN\tRate\n";
    for (const auto& [Z, N, rate] : list) AppendFormat(text, "%d\t%d\t%.4e\n", Z, N, rate);
    return WriteWholeFile(path, text);
}
