/*
 * Writes the user's cross sections and the calculated nuclei as sections of a text document, and
 * reads them back into the two global lists. Rows hold bare numbers after a key with their count,
 * so writer and reader must agree on the order within a row. Cross sections may stay in an
 * attached file; the document then holds a count of 0 and the reader goes to that file. Calculated
 * rates are taken back only if the layout, the number of charge states and, where stored, a sum
 * over the set-up still match. Rows read before a faulty one are kept.
 */
#include "experiment/storedresults.h"

#include "beamline/calcblock.h"
#include "experiment/documenttext.h"
#include "experiment/setuptext.h"
#include "nucdata/collision/csfile.h"
#include "numerics/distribution/distribution2.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/text.h"
#include "transport/registry.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr int MostPoints = 2002;

const DocumentSection* FindSection(const std::vector<DocumentSection>& sections, const std::string& name)
{
    const auto found = std::find_if(sections.begin(), sections.end(),
                                    [&](const DocumentSection& s) { return SameText(s.name, name); });
    return found == sections.end() ? nullptr : &*found;
}

// Number 7 gives DiffCS0007. The same number ends the row of its entry, which is how the reader
// finds the section.
std::string SectionName(int number) { return Format("DiffCS%04d", number); }

// "%.7g" in a tenth of the time.
void AppendNumber(std::string& text, double value)
{
    char digits[40];
    // to_chars and from_chars ignore the locale, so the decimal point stays a point on every
    // system. Seven digits with sign and exponent, such as -1.234567e-300, take 14 characters,
    // well within the buffer.
    const auto end = std::to_chars(digits, digits + sizeof digits, FiniteOrNoValue(value), std::chars_format::general, 7).ptr;
    text += ' ';
    text.append(digits, end);
}

// Walks through rows of numbers between blanks.
class NumberReader {
public:
    explicit NumberReader(std::string_view rows) : next(rows.data()), end(rows.data() + rows.size()) {}

    // False at the end and where the text is no number.
    bool Read(double& value)
    {
        SkipBlanks();
        // Where no number starts, from_chars leaves both the position and the value as they were,
        // so each further Read fails at the same place. It also accepts inf and nan, which is why
        // the result passes FiniteOrNoValue.
        const auto [rest, error] = std::from_chars(next, end, value);
        next = rest;
        value = FiniteOrNoValue(value);
        return error == std::errc();
    }
    // Stops at the first character that is not part of an integer: 2.5 gives 2, and the next
    // number starts at .5.
    bool Read(int& value)
    {
        SkipBlanks();
        const auto [rest, error] = std::from_chars(next, end, value);
        next = rest;
        return error == std::errc();
    }

private:
    // Line ends count as blanks, so the rows form one stream. A row that is a number short takes
    // it from the next row.
    void SkipBlanks()
    {
        while (next != end && (*next == ' ' || *next == '\r' || *next == '\n' || *next == '\t')) ++next;
    }
    const char *next, *end;
};

// A number that makes no sense is told, and all rows that follow it are taken.
int Count(const DocumentSection& section, const char* key, int most, std::string& problems)
{
    const DocumentKey* found = section.Find(key);
    // A missing key is 0 and no problem, which callers use for optional keys. A count above 0
    // therefore proves that Find returns a key.
    if (!found) return 0;
    const std::string text = found->Text(), fault = FindNumberFault(text, 0, most);
    if (fault.empty()) return ReadInteger(text).value_or(0);
    problems += "[" + std::string(section.name) + "] " + key + ": " + fault + "\n";
    int rows = 0;
    // Blank rows and those that begin with ';' do not count. A switch with a refused number and no
    // rows beneath becomes 0.
    for (LineReader lines(found->rows); lines.Next();) rows += !Trim(lines.line).empty() && Trim(lines.line)[0] != ';';
    return std::min(rows, most);
}

void WriteDifferential(DocumentWriter& writer, const DifCcross& differential, int number)
{
    writer.Section(SectionName(number));
    writer.Key("File", DocumentWriter::Protect(differential.GetFileName()));
    writer.Key("Text", DocumentWriter::Protect(differential.GetComment()));
    writer.Key("ExFragment", Format("%.7g", differential.fragmentExcitation_MeV), "MeV");
    writer.Key("ExResidue", Format("%.7g", differential.residueExcitation_MeV), "MeV");
    const distribution2* values = differential.GetOmegaDistribution();
    const int points = values ? std::min(values->GetLastIndex() + 1, MostPoints) : 0;
    writer.Key("Points", std::to_string(points), "", "degrees, mb/sr");
    for (int i = 0; i < points; ++i) {
        std::string row;
        AppendNumber(row, values->GetXAt(i));
        AppendNumber(row, values->GetValueAt(i));
        writer.Row(row.substr(1));
    }
}

bool ReadDifferential(const DocumentSection& section, DifCcross& differential, std::string& problems)
{
    const int points = Count(section, "Points", MostPoints, problems);
    // Covers a missing key too, so Find below has something to return. One point is no curve.
    if (points < 2) return false;
    distribution2 values(0, 180, points - 1);
    NumberReader rows(section.Find("Points")->rows);
    for (int i = 0; i < points; ++i) {
        double angle = 0, value = 0;
        // One bad pair drops the whole curve. differential is changed only after the loop, so it
        // stays as it was on failure.
        if (!rows.Read(angle) || !rows.Read(value)) return false;
        values.SetPoint(i, angle, value);
    }
    values.UpdateLimits();
    const auto text = [&](const char* key) { return section.Find(key) ? section.Find(key)->Text() : ""; };
    differential.SetOmegaDistribution(values, text("File"), text("Text"));
    differential.fragmentExcitation_MeV = ReadNumber(text("ExFragment")).value_or(0);
    differential.residueExcitation_MeV = ReadNumber(text("ExResidue")).value_or(0);
    return true;
}

// Whether reading the attached file brings the list back, to the digits of such a file. It has no place for differential
// cross sections, and its lines without a reaction go to whichever is the main one.
bool IsInAttachedFile(const CSfile& list)
{
    if (list.CountEntries(-1, 2) > 0) return false;
    CSfile attached;
    attached.SetFileName(list.GetFileName());
    // Both lists are compared as WriteText prints them, so digits beyond those do not count. A
    // file that cannot be read gives false, and the entries then go into the document.
    return attached.Read() > 0 && attached.WriteText("") == list.WriteText("");
}

// Without entries the list would be read from its file again. A file that is only out of reach now keeps that right.
bool IsEmptied(const CSfile& list)
{
    if (list.AttachedInside || !list.GetEntries().empty()) return false;
    CSfile attached;
    attached.SetFileName(list.GetFileName());
    return attached.Read() > 0 && !attached.GetEntries().empty();
}

// Its comment takes the place of the stored one. Returns what could not be read.
std::string ReadAttachedFile(CSfile& list)
{
    const std::string stored = list.GetComment();
    // Cleared so that a comment found after Read can only have come from the file; otherwise the
    // stored one is put back.
    list.SetComment("");
    const bool read = list.Read() > 0;
    if (list.GetComment().empty()) list.SetComment(stored);
    if (read) return list.GetReport();
    return "the file of user cross sections " + list.GetFullPath(true) + " could not be read\n";
}

}  // namespace

// ---- cross sections of the user

void WriteUserCrossSections(DocumentWriter& writer)
{
    const CSfile& list = UserCrossSections();
    writer.Section("cross_sections");
    writer.Key("AppendOverwrite", std::to_string(list.AppendOverwrite));
    writer.Key("AttachedInside", std::to_string(list.AttachedInside), "", "0-attached file, 1-inside the document");
    writer.Key("ShowCSinPlot", std::to_string(list.ShowCSinPlot));
    writer.Key("Chi2", std::to_string(list.Chi2));
    std::string name = list.GetFileName();
    std::replace(name.begin(), name.end(), '/', '\\');
    writer.Key("CSfile", name.empty() ? "NULL" : DocumentWriter::Protect(name));

    std::vector<std::string> comments;
    for (LineReader lines(list.GetComment()); lines.Next();) comments.push_back(Trim(lines.line));
    writer.Key("Comment", std::to_string(comments.size()));
    for (const std::string& comment : comments) writer.Row("; " + comment);

    const std::vector<Ccross>& entries = list.GetEntries();
    // With a list equal to its file, 0 entries are written and the reader opens the file. An
    // emptied list beside a file that still has entries also writes 0, but adds Emptied = 1 to
    // stop that.
    const bool isInside = list.AttachedInside || !IsInAttachedFile(list);
    writer.Key("Entries", std::to_string(isInside ? entries.size() : 0), "", "Z, N, mb, error, reaction, extra values, DiffCS");
    if (!isInside) return;
    if (IsEmptied(list)) writer.Key("Emptied", "1", "", "the attached file is not read");
    int differentials = 0;
    for (const Ccross& entry : entries) {
        std::string row = Format("%d %d", entry.nucleus.GetZ(), entry.nucleus.GetN());
        AppendNumber(row, entry.value);
        AppendNumber(row, entry.error);
        AppendFormat(row, " %d", entry.reaction);
        for (const double value : entry.extra) AppendNumber(row, value);
        // Entries with an angular distribution are numbered from 1 in list order, the others get
        // 0. With, without, with gives 1, 0, 2.
        AppendFormat(row, " %d", entry.differential ? ++differentials : 0);
        writer.Row(row);
    }
    // Counts again in the same order, so the numbers match those in the rows. The sections wait
    // until here because a new section would split the rows of Entries.
    differentials = 0;
    for (const Ccross& entry : entries) {
        if (entry.differential) WriteDifferential(writer, *entry.differential, ++differentials);
    }
}

std::string ReadUserCrossSections(const std::vector<DocumentSection>& sections)
{
    // Works on a copy, which replaces the global list at the end, even after problems. Without the
    // section the global list is left alone.
    CSfile list = UserCrossSections();    // empty, with the switches of the user
    const DocumentSection* section = FindSection(sections, "cross_sections");
    if (section == nullptr) return "";
    std::string problems;
    const std::pair<const char*, int*> switches[] = {{"AppendOverwrite", &list.AppendOverwrite},
                                                     {"AttachedInside", &list.AttachedInside},
                                                     {"ShowCSinPlot", &list.ShowCSinPlot},
                                                     {"Chi2", &list.Chi2}};
    for (auto [key, value] : switches) *value = section->Find(key) ? Count(*section, key, 1, problems) : *value;

    std::string name = section->Find("CSfile") ? section->Find("CSfile")->Text() : "NULL";
    std::replace(name.begin(), name.end(), '\\', '/');
    std::string comment;
    if (const int count = Count(*section, "Comment", 100000, problems); count > 0) {
        LineReader rows(section->Find("Comment")->rows);
        while (rows.number < count && rows.Next()) {
            const std::string line = Trim(rows.line);
            // starts_with gives 1 or 0, so at most one leading ';' is cut: "; run 12" becomes "run
            // 12".
            comment += Trim(line.substr(line.starts_with(';'))) + "\r\n";
        }
    }
    list.SetFileName(name == "NULL" ? "" : name, comment);

    const int entries = Count(*section, "Entries", CSfile::MaxEntries, problems);
    if (entries > 0) {
        NumberReader rows(section->Find("Entries")->rows);
        for (int i = 0; i < entries; ++i) {
            int Z, N, reaction, differential;
            double value, error;
            std::array<double, 4> extra;
            // The ten numbers come in the order in which the writer puts them; || stops at the
            // first that fails.
            if (!rows.Read(Z) || !rows.Read(N) || !rows.Read(value) || !rows.Read(error) || !rows.Read(reaction) ||
                !rows.Read(extra[0]) || !rows.Read(extra[1]) || !rows.Read(extra[2]) || !rows.Read(extra[3]) ||
                !rows.Read(differential)) {
                problems += Format("only %d of %d user cross sections could be read\n", i, entries);
                break;
            }
            // Checked after the whole row has been read, so skipping it leaves the reader at the
            // start of the next one. Such rows are dropped without a message.
            if (Z < 0 || Z > MaxZ || N < 0 || N > MaxN || reaction < 0 || reaction > 8) continue;
            const Celement nucleus(Z, N);
            list.SetEntry(nucleus, value, error, reaction, extra);
            DifCcross read;
            // 0 means no angular distribution. If the section is missing or cannot be read, the
            // entry keeps its plain value.
            const DocumentSection* source = differential > 0 ? FindSection(sections, SectionName(differential)) : nullptr;
            if (source && ReadDifferential(*source, read, problems)) list.SetDifEntry(nucleus, reaction, &read);
        }
    } else if (!list.AttachedInside && !list.GetFileName().empty() && Count(*section, "Emptied", 1, problems) == 0) {
        problems += ReadAttachedFile(list);
    }
    UserCrossSections() = std::move(list);
    return problems;
}

// ---- calculated nuclei

// Whoever changes what SumOfSetup counts gives this key another name: then older documents keep their rates.
static constexpr const char* SetupKey = "SetupSum";

// The column counts with blanks between them, such as "4 2 7". They are compared as text, so a
// change in number or order shows.
static std::string LayoutText()
{
    std::string text;
    for (const int columns : ResultColumns().GetLayout()) text += (text.empty() ? "" : " ") + std::to_string(columns);
    return text;
}

void WriteResults(DocumentWriter& writer)
{
    SortCalculatedNuclei();
    ResultColumns().IsChainUnchanged();    // follows the line
    const NucleusRegistry& results = CalculatedNuclei();
    const int charges = Options().chargeSectionCount;
    writer.Section("calculations");
    writer.Key("Sections", std::to_string(charges), "", "charge states per row");
    writer.Key("Layout", LayoutText());
    // Sums over the text written so far, while the reader sums over the sections it is given.
    // Whatever SumOfSetup counts must therefore be written before this point.
    if (!results.nuclei.empty()) writer.Key(SetupKey, SumOfSetup(ParseSections(writer.text)), "", "sum over what the rates rest on");
    writer.Key("Nuclei", std::to_string(results.nuclei.size()));
    // Rows go straight to the text of the writer, so each needs its own line end. A row has 4 +
    // charges + columns numbers: 3 charge states and 20 columns make 27.
    std::string& text = writer.text;
    for (const Ccalc& nucleus : results.nuclei) {
        AppendFormat(text, "%d %d %d %d", nucleus.GetA(), nucleus.GetZ(), nucleus.GetFlag(), nucleus.secondaryCoefApplied);
        for (int i = 0; i < charges; ++i) AppendFormat(text, " %d", nucleus.GetCharge(i));
        for (int i = 0; i < nucleus.GetColumnCount(); ++i) AppendNumber(text, nucleus.Get(i));
        text += "\r\n";
    }
}

std::string ReadResults(const std::vector<DocumentSection>& sections)
{
    const DocumentSection* section = FindSection(sections, "calculations");
    std::string problems;
    const int count = section ? Count(*section, "Nuclei", NucleusRegistry::MaxNuclei, problems) : 0;
    if (count == 0) return problems;
    const int charges = Options().chargeSectionCount;
    const std::string layout = section->Find("Layout") ? section->Find("Layout")->Text() : "";
    // The rows carry no names, so a number has meaning only by its place. With another layout or
    // number of charge states, values would land in the wrong columns.
    if (layout != LayoutText() || Count(*section, "Sections", 10000, problems) != charges) {
        return problems + "the calculated rates belong to another line and were left out\n";
    }
    if (const DocumentKey* sum = section->Find(SetupKey); sum && sum->Text() != SumOfSetup(sections)) {
        return problems + "the calculated rates were left out: the set-up has changed since, here or in a file that it names\n";
    }

    // Nuclei are added and rateSum grows with them; nothing is cleared here, so nuclei already in
    // the registry stay.
    NucleusRegistry& results = CalculatedNuclei();
    results.nuclei.reserve(size_t(count));
    NumberReader rows(section->Find("Nuclei")->rows);
    for (int i = 0; i < count; ++i) {
        int A = 0, Z = 0, onBeam = 0, applied = 0;
        bool isWhole = rows.Read(A) && rows.Read(Z) && rows.Read(onBeam) && rows.Read(applied);
        // A - Z is N: A = 32 and Z = 16 give 16. A nucleus out of range ends the reading, since
        // the reader then stands in the middle of a row.
        isWhole = isWhole && Z >= 0 && Z <= MaxZ && A > 0 && A - Z >= 0 && A - Z <= MaxN;
        if (isWhole) {
            Ccalc nucleus(Z, A - Z);
            for (int k = 0; k < charges && isWhole; ++k) {
                int charge = 0;
                isWhole = rows.Read(charge);
                nucleus.SetCharge(k, charge);
            }
            for (int k = 0; k < nucleus.GetColumnCount() && isWhole; ++k) isWhole = rows.Read(nucleus.GetRow()[k]);
            if (isWhole) {
                nucleus.secondaryCoefApplied = applied != 0;
                nucleus.fromDocument = true;
                results.rateSum += nucleus.Get(ColRate);
                results.nuclei.push_back(std::move(nucleus));
            }
        }
        // i counts the complete nuclei, as a failure returns at once; those stay in the registry.
        if (!isWhole) return problems + Format("only %d of %d calculated nuclei could be read\n", i, count);
    }
    return problems;
}
