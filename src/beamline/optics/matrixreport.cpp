/*
 * Turns block maps into lines of text and fit constraints into cards. The Make functions take the
 * map by value, convert that copy to the wanted units and then string together the shared pieces
 * for first, second and higher order. The aberration report first multiplies the map by the beam,
 * so that the same pieces print contributions instead of coefficients, and then ranks the largest
 * of them.
 */
#include "beamline/optics/matrixreport.h"

#include "beamline/blocks/block_drift.h"
#include "platform/text.h"

#include <cmath>

std::string ReportSeparator() { return std::string(87, '-'); }

std::string ReportHeading(const char* order) { return Format("                        * TRANSFORM %s *", order); }

std::string ReportUnitLine(OpticsUnits units)
{
    return std::string(59, ' ') + "transport format " + (units == OpticsUnits::Cm ? "[cm-mrad]" : "[mm-mrad]");
}

std::string ReportCells(const MATRIX& matrix, int row, int count, bool shortOnes)
{
    std::string text;
    for (int j = 0; j < count; ++j) {
        const double value = matrix(row, j);
        // Each of the three forms fills 13 characters, which keeps the columns aligned. A new form
        // has to keep that width.
        text += value == 0 ? "   0         " : value == 1 && shortOnes ? "   1         " : Format("  %+-11.4e", value);
    }
    return text;
}

namespace
{
constexpr char Letters[] = "XTYFLD";

void Add(ReportLines& lines, std::initializer_list<std::string> more) { lines.insert(lines.end(), more); }

void AddHigherOrderLines(ReportLines& lines, const std::vector<HighOrderElement>& terms)
{
    Add(lines, {ReportSeparator(), " ", ReportHeading("3 and higher"), " ",
                "          N   Order  Parameter   COSY        value"});
    int number = 0;
    for (const HighOrderElement& term : terms) {
        // The code counts how often each coordinate occurs in the term. Output 0 with the indices
        // 0, 0, 1 gives the inputs "XXT" and the code "1-210000".
        std::string inputs, code = std::to_string(term.output + 1) + "-000000";
        for (int i = 0; i < term.order; ++i) {
            inputs += Letters[term.index[i]];
            ++code[2 + term.index[i]];
        }
        lines.push_back(Format("          %-3d  %d     %c / %-6s  %s   %+-11.4e", ++number, term.order,
                               Letters[term.output], inputs.c_str(), code.c_str(), term.coefficient));
    }
}

void AddGlobalMap(ReportLines& lines, const BlockMap& map, OpticsUnits units)
{
    Add(lines, {" ", ReportUnitLine(units), " "});
    AddFirstOrderLines(lines, map.first);
    Add(lines, {" ", " "});
    AddSecondOrderLines(lines, map.second);
}

// The candidate of largest absolute value, kept with its sign. The first one wins a tie, and when
// all are 0 the index stays 0.
struct Largest {
    double value = 0;
    int index = 0;
    void Offer(double candidate, int itsIndex)
    {
        if (std::abs(candidate) > std::abs(value)) *this = {candidate, itsIndex};
    }
};

void AddAberrationAnalysis(ReportLines& lines, const BlockMap& sizes)
{
    Add(lines, {" ", ReportSeparator(), " ", "        *  Aberration analysis  *    (Absolute largest value)", " ",
                "       :     1st order        |     2nd order       |",
                "       : index     value      |  index     value    |   status", ReportSeparator()});
    for (int i = 0; i < 6; ++i) {
        Largest first, second;
        for (int j = 0; j < 6; ++j) {
            // The index is made of digits counted from 1: i = 0, j = 1 gives 12.
            first.Offer(sizes.first(i, j), 10 * i + j + 11);
            // Only the filled triangle is searched. The smaller coordinate comes first in the
            // index, so i = 0, j = 1, k = 0 gives 112.
            for (int k = 0; k <= j; ++k) second.Offer(sizes.second[i](j, k), 100 * i + 10 * k + j + 111);
        }
        const double m1 = std::abs(first.value), m2 = std::abs(second.value);
        // Three comparisons, each stricter than the one before, add up to the level. With m1 = 2
        // and m2 = 3 the first two hold (2 <= 9, 2 <= 3) and the third does not (6 <= 3), which
        // gives 2, "Critical". The first compares as float, so that rounding does not decide at
        // the limit. If either value is 0 the status stays blank.
        const int level = m1 > 0 && m2 > 0 ? (float(m1) <= float(3 * m2)) + (m1 <= m2) + (3 * m1 <= m2) : 0;
        static const char* const status[] = {" ", "attention", "Critical", "VERY Critical"};
        lines.push_back(Format("  %d [%c]:  %02d     %+8.2e    |   %03d    %+8.2e  |  %s", i + 1, Letters[i],
                               first.index, first.value, second.index, second.value, status[level]));
    }
}
}    // namespace

void AddFirstOrderLines(ReportLines& lines, const MATRIX& first, bool shortOnes, const char* note)
{
    Add(lines, {ReportHeading("1"), " "});
    if (note) Add(lines, {note, " ", " "});
    for (int i = 0; i < 6; ++i)
        lines.push_back(Format("  %d [%c]:  ", i + 1, Letters[i]) + ReportCells(first, i, 6, shortOnes));
}

void AddSecondOrderLines(ReportLines& lines, const SecondOrderMap& second)
{
    Add(lines, {ReportHeading("2"), " "});
    for (int k = 0; k < 6; ++k) {
        // Row i ends at the diagonal, because the elements above it are 0 by convention.
        for (int i = 0; i < 6; ++i)
            lines.push_back(Format("  %d   %d:  ", k + 1, i + 1) + ReportCells(second[k], i, i + 1));
        if (k < 5) lines.push_back(ReportSeparator());
    }
}

MapReport MakeBlockMapReport(const std::string& name, MapFamily family, BlockMap map, OpticsUnits units)
{
    map.SetUnits(units);
    const bool local = family == MapFamily::Local;
    const std::string title = Format("Block: \"%s\"    Matrices: \"%s\"", name.c_str(), local ? "LOCAL" : "GLOBAL");
    ReportLines lines = {title, ReportUnitLine(units), " "};
    AddFirstOrderLines(lines, map.first);
    Add(lines, {" ", ReportSeparator(), " "});
    AddSecondOrderLines(lines, map.second);
    // Terms of third and higher order are listed for the block alone, not for the line up to its
    // exit.
    if (local && map.hasHigher && !map.higher.empty()) AddHigherOrderLines(lines, map.higher);
    return {title, lines};
}

MapReport MakeGlobalMapReport(const std::string& name, BlockMap map, OpticsUnits units)
{
    map.SetUnits(units);
    const std::string title = "  Block: \"" + name + "\"    Matrices: \"GLOBAL\"";
    ReportLines lines = {" ", title};
    AddGlobalMap(lines, map, units);
    return {title, lines};
}

MapReport MakeAberrationReport(const std::string& name, BlockMap map, BEAM beam, OpticsUnits units)
{
    map.SetUnits(units);
    // The beam must be in the units of the map before the two are multiplied.
    beam.SetUnits(units);
    // Column j of the first order is multiplied by beam[j]. In the second order the element (j, k)
    // gets beam[j] through its row and beam[k] through its column, so a diagonal element gets the
    // square. The rows of the first order are not scaled, so each result is in the units of its
    // output coordinate.
    for (int j = 0; j < 6; ++j) {
        map.first.ScaleColumn(j, beam[j]);
        for (OPTICAL_MATRIX& output : map.second) {
            output.ScaleRow(j, beam[j]);
            output.ScaleColumn(j, beam[j]);
        }
    }
    const std::string title = "  Block: \"" + name + "\"    Aberrations (Elements normalized on Phase Space)";
    ReportLines lines = {" ", title,
                         "                    1st order : (a/b)*beam(b); 2nd order: (a/b/c)*beam(b)*beam(c)"};
    AddGlobalMap(lines, map, units);
    AddAberrationAnalysis(lines, map);
    return {title, lines};
}

std::string MakeConstraintCard(const BLOCK_Fit& fit)
{
    // An element of a map has a negative row, a size of the beam stands on the diagonal.
    const int element = fit.constraint;
    // Starts with the second-order case: the code 112 gives i = -1 and j = 12. The branches below
    // replace this for a first-order element, where 1 gives -1 and 2, and for a beam size, where
    // FirstSize + 2 gives 3 and 3. The order of the tests relies on FirstSize lying below
    // FirstSecondOrder.
    int i = -(fit.secondOrderCode / 100), j = fit.secondOrderCode % 100;
    if (element < BLOCK_Fit::FirstSize) i = -(element / 6 + 1), j = element % 6 + 1;
    else if (element < BLOCK_Fit::FirstSecondOrder) i = j = element - BLOCK_Fit::FirstSize + 1;
    return Format("10.%d   %d.  %d.   %g   %g   \"%s\"", fit.operand, i, j, fit.value, fit.precision,
                  fit.GetName().c_str());
}
