#include "montecarlo/files/isotopelist.h"

#include "platform/files.h"
#include "platform/options.h"
#include "platform/text.h"
#include "transport/registry.h"

#include <cstring>

// Skips what follows the last item, so that a null cursor means that there is no other.
static const char* ScanItem(int& value, const char* cursor)
{
    value = 0;
    cursor = ScanInt(value, cursor);
    const char* const next = cursor ? SkipSeparators(cursor) : nullptr;
    return next && !Trim(next).empty() ? next : nullptr;
}

static void ReadLine(IsotopeList& list, const std::string& line)
{
    int Z = 0, N = 0, reaction = 0;
    const char* cursor = ScanItem(Z, line.c_str());
    if (cursor) cursor = ScanItem(N, cursor);
    if (cursor) {
        if (const char* const letter = std::strchr(cursor, 'R')) cursor = letter + 1;
        else list.lacksReactionLetter = true;
        cursor = ScanItem(reaction, cursor);
    }
    if (!cursor || Z < 1 || Z > 200 || N < 0 || N > 200 || reaction < 0 || reaction > Mechanism::Isol) {
        ++list.bad;
        return;
    }
    Ccalc nucleus(Z, N);
    nucleus.SetResultsToOne();
    nucleus.SetMechanism(reaction);
    ++list.perReaction[reaction];

    const int sections = nucleus.GetNumChargeStates();
    int section = 0;
    for (int charge; section < sections; ++section) {
        cursor = ScanItem(charge, cursor);
        if (charge < 1 || charge > Z || (!cursor && section < sections - 1)) break;
        nucleus.SetCharge(section, charge);
    }
    ++(section == sections ? list.good : list.trouble);
    if (list.nuclei.size() < NucleusRegistry::MaxPreviousArea) list.nuclei.push_back(nucleus);
}

std::optional<IsotopeList> ReadMCIsotopeList(const std::string& path)
{
    const std::optional<std::string> text = ReadWholeFile(path);
    if (!text) return std::nullopt;
    IsotopeList list;
    for (LineReader reader(*text); reader.Next(); ++list.total)
        if (!reader.line.starts_with('!') && !reader.line.starts_with(';')) ReadLine(list, reader.line);
    return list;
}

std::string IsotopeList::GetWarning() const
{
    if (trouble > 0)
        return "Number of charge states in file less the number of dispersive blocks in the current configuration!";
    return lacksReactionLetter ? "For one of isotopes the reaction parameter was absent!" : "";
}

std::vector<std::string> IsotopeList::MakeReport(const std::string& fileName) const
{
    std::vector<std::string> lines = {" ", "File: " + fileName, " ", " ", "_______LINES_______", " ",
                                      Format("Total:\t%d", total), Format("Good:\t%d", good), Format("Bad:\t%d", bad),
                                      Format("Trouble:\t%d", trouble), " ", " ", "______Reactions_____", " "};
    for (int i = 0; i <= Mechanism::Isol; ++i)
        if (perReaction[i] > 0)
            lines.push_back(Format("%02d__%s:\t%d", i, TransportMechanismShortNames[i], perReaction[i]));
    return lines;
}

bool WriteMCIsotopeList(const std::string& path, const std::vector<Ccalc>& nuclei)
{
    std::string text = "; Z\tN\tReaction\tQ1\tQ2.. \n";
    for (size_t i = 0; i < nuclei.size() && i < NucleusRegistry::MaxPreviousArea; ++i) {
        const Ccalc& nucleus = nuclei[i];
        AppendFormat(text, "%d\t%d\tR%d", nucleus.GetZ(), nucleus.GetN(), nucleus.GetMechanism());
        for (int section = 0; section < nucleus.GetNumChargeStates(); ++section)
            AppendFormat(text, "\t%d+", nucleus.GetCharge(section));
        text += '\n';
    }
    return WriteWholeFile(path, text);
}
