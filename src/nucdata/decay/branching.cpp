/*
 * Names the decay branches of a nucleus, looks up and stores the share of the first one, and
 * prints all this for an element. The shares live in one table in memory, loaded at first use.
 * SaveFirstBranch changes that table and writes it whole to the user's file, so memory and file
 * have to succeed or fail together.
 */
#include "nucdata/decay/branching.h"

#include "nucdata/decay/halflife.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>

static std::string GetUserFile()
{
    // Only the file name of the configured path is kept and placed in the user's folder.
    return AbsolutePath(ExtractFileName(Paths().branchingRatioFile, true), Paths().userBinDir);
}

s_me_table ReadBranchingRatios()
{
    s_me_table table;
    if (!table.Read(GetUserFile())) table.Read(Paths().branchingRatioFile);
    return table;
}

s_me_table& BranchingRatios()
{
    // Read once: later changes of the file on disk go unnoticed until the next start.
    static s_me_table table = ReadBranchingRatios();
    return table;
}

BranchNames GetBranchNames(int code)
{
    static constexpr const char *plus = "Beta +  ", *minus = "Beta -  ", *alpha = "Alpha   ", *proton = "Proton  ",
                                *fission = "SFission", *unbound = "Unbound ";
    // The order must follow IsotopeCode, as the code is the index. The padding to eight characters
    // keeps the columns of the wallet aligned.
    static constexpr BranchNames names[IsotopeCode::Count] = {
        {unbound}, {"Stable  "}, {plus}, {minus}, {plus, minus}, {alpha}, {alpha, plus}, {alpha, minus},
        {proton}, {proton, plus}, {proton, alpha}, {fission}, {fission, plus}, {fission, minus}, {fission, alpha},
        {unbound}, {"Unknown "}, {minus, "Beta - n"}, {plus, "Beta + p"}};
    return names[code >= 0 && code < IsotopeCode::Count ? code : 0];
}

double GetFirstBranch(const Celement& nucleus)
{
    const double share = BranchingRatios().GetForNucleus(nucleus);
    return HasValue(share) ? std::clamp(share, 0., 1.) : 0.5;
}

std::string SaveFirstBranch(const Celement& nucleus, double share)
{
    s_me_table& table = BranchingRatios();
    const std::string path = GetUserFile();
    // Checked before anything changes, because Write puts out only what the table holds.
    if (!table.IsComplete())
        return "Some lines of " + ExtractFileName(path, true) + " could not be read, and saving would lose them.\n"
               "Mend the file and start the program again.";
    // The old share and its error are kept, since the table must be changed before it can be
    // written; a failed write puts both back.
    double error = NoValue;
    const double before = table.GetForNucleus(nucleus, &error);
    table.SetForNucleus(nucleus, share, NoValue);
    if (table.Write(path)) return "";
    const std::string problem = TellWriteFailure(path);
    table.SetForNucleus(nucleus, before, error);
    return problem;
}

static std::string MakeWalletLine(const Celement& nucleus, int code)
{
    constexpr char empty[] = "...........|";
    const BranchNames names = GetBranchNames(code);
    std::string line = Format("|%3d | %s |", nucleus.GetA(), names.first);
    const double first = 100 * GetFirstBranch(nucleus);
    // The second branch gets the rest: a share of 0.3 prints as 30.00 and 70.00.
    line += names.second ? Format(" %6.2f | %s | %6.2f |", first, names.second, 100 - first)
                         : "..100...|..........|........|";
    if (code == IsotopeCode::Stable) {
        const double abundance = std::max(FindDatabaseHalfLife(nucleus).abundance, 0.);
        return line + empty + (IsInNuclideDatabase(nucleus) ? Format("..%7.3f..|", abundance) : empty);
    }
    const double halfLife_s = GetPartialHalfLife(nucleus.GetZ(), nucleus.GetN(), code);
    // A half-life that is not above 1e-20 s is printed as a limit.
    return line + (halfLife_s > 1e-20 ? Format(" %7.3e |", halfLife_s) : "..<.1e-20..|") + empty;
}

std::vector<std::string> MakeZWallet(int Z)
{
    const std::string rule(70, '-');
    std::vector<std::string> lines = {" ", Format("  Z=%d  (%s)", Z, Trim(ElementName(Z)).c_str()), " ", rule,
                                      "| A  |  decay1  |branch,%|  decay2  |branch,%|  T 1/2, s |Abundance,%|",
                                      "|----|----------|--------|----------|--------|-----------|-----------|"};
    // Codes of zero or less and unbound nuclei get no line.
    for (int N = 0; N <= MaxN; ++N)
        if (const int code = GetIsotopeCodeZN(Z, N); code > 0 && code != IsotopeCode::Unbound)
            lines.push_back(MakeWalletLine(Celement(Z, N), code));
    lines.insert(lines.end(), {rule, " ", " ", "T 1/2 : compilation of experimental and calculated values.",
                               "See the AME dialog for details"});
    return lines;
}
