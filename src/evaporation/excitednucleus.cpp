#include "evaporation/excitednucleus.h"

#include "nucdata/element.h"
#include "platform/files.h"
#include "platform/halfnumber.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "platform/text.h"

std::vector<ExcitedNucleus> ReadInitialSet(const std::string& path, std::string& problem)
{
    std::vector<ExcitedNucleus> result;
    const std::string file = AbsolutePath(path, Paths().crossSectionDir);
    const std::optional<std::string> text = ReadTextFile(file);
    if (!text) {
        problem += "Can't read " + file + "\n";
        return result;
    }
    for (LineReader lines(*text); lines.Next();) {
        const std::string& line = lines.line;
        if (line[0] == '!' || Trim(line).empty()) continue;

        ExcitedNucleus nucleus{-1, -1, -1, NoValue, NoValue};
        double error;
        std::string shape;
        const char* next = ScanDouble(nucleus.crossSection_mb, ScanInt(nucleus.N, ScanInt(nucleus.Z, line.c_str())));
        next = ScanWord(shape, ScanDouble(error, next));
        ScanDouble(nucleus.upper_MeV, ScanDouble(nucleus.lower_MeV, next));
        std::string fault = FindRowFault(line, 4);
        if (fault.empty() && next) fault = FindRowFault(next, 2);
        if (!fault.empty()) {
            AppendFormat(problem, "%s, line %d: %s\n", ExtractFileName(file, true).c_str(), lines.number, fault.c_str());
            continue;
        }
        if (!shape.empty() && (shape[0] == 'R' || shape[0] == 'r')) shape.erase(0, 1);
        const int code = ReadInteger(shape).value_or(-1);
        if (nucleus.Z <= 0 || nucleus.Z > MaxZ || nucleus.N < 0 || nucleus.N > MaxN || nucleus.crossSection_mb < 0 ||
            code < 0 || code > 3 || !HasValue(nucleus.lower_MeV) || !HasValue(nucleus.upper_MeV)) {
            AppendFormat(problem, "%s, line %d: not \"Z N cross-section error R0 lower upper\"\n",
                         ExtractFileName(file, true).c_str(), lines.number);
            continue;
        }
        nucleus.shape = static_cast<WindowShape>(code);
        result.push_back(nucleus);
    }
    return result;
}
