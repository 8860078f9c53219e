#include "beamline/optics/cosymap.h"

#include "beamline/blocks/block_optic.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

int ParseCosyExponents(std::string_view line, std::vector<int>& indices)
{
    indices.clear();
    line = line.substr(0, line.find_last_not_of(" \t\r\n") + 1);
    size_t digits = 0;
    for (;; ++digits) {
        if (digits == 10) return -4;
        if (digits == line.size()) return -1;
        const char c = line[line.size() - 1 - digits];
        if (c == ' ' || c == '\t') break;
        if (c < '0' || c > '5') return -2;
    }
    if (digits < 6) return -3;
    const std::string_view field = line.substr(line.size() - digits);
    if (field.find_first_not_of('0', 6) != field.npos) return -5;
    for (int k = 0; k < 6; ++k) indices.insert(indices.end(), field[k] - '0', k);
    return int(indices.size());
}

namespace
{
// The numbers before the field of powers. The columns are so narrow that a minus sign touches the number before it.
bool ReadCoefficients(const std::string& line, double coefficients[5])
{
    const std::string trimmed = Trim(line), numbers = trimmed.substr(0, trimmed.find_last_of(" \t") + 1);
    const char* cursor = numbers.c_str();
    for (int j = 0; j < 5; ++j) {
        const char* start = SkipSeparators(cursor);
        if (!start) return false;
        char* end = nullptr;
        coefficients[j] = std::strtod(start, &end);
        if (end == start || !std::isfinite(coefficients[j])) return false;
        if (*end != '-' && *end != '+' && SkipSeparators(end) == end) return false;
        // Fortran writes 0.5E-100 as 0.5-100, which must not pass for two numbers.
        if (j > 0 && start == cursor && std::find<const char*>(start, end, '.') == end) return false;
        cursor = end;
    }
    return true;
}

// A line of coefficients that ends before its powers are complete.
bool IsCutTerm(const std::string& line)
{
    const std::string trimmed = Trim(line), last = trimmed.substr(trimmed.find_last_of(" \t") + 1);
    const bool hasPowers = last.size() >= 6 && last.find_first_not_of("0123456789") == last.npos;
    return !hasPowers && ReadNumber(trimmed) && trimmed.find('.') < trimmed.find_first_of(" \t");
}

void AddTerm(BlockMap& map, const std::vector<int>& inputs, int output, double coefficient)
{
    if (inputs.size() == 1) {
        map.first(output, inputs[0]) = coefficient;
    } else if (inputs.size() == 2) {
        map.second[output](inputs[1], inputs[0]) = coefficient;
        map.hasSecond |= coefficient != 0;
    } else if (coefficient != 0) {
        std::array<int, 6> indices = {};
        std::ranges::copy(inputs, indices.begin());
        map.higher.emplace_back().Init(int(inputs.size()), output, OpticsUnits::Cm, indices, coefficient);
        map.hasSecond = map.hasHigher = true;    // higher orders count only on top of a second, be it 0
    }
}
}    // namespace

CosyListing ReadCosyMap(std::string_view text)
{
    CosyListing listing;
    listing.map.first = OPTICAL_MATRIX(OpticsUnits::Cm);
    listing.map.second.Clear(OpticsUnits::Cm);
    std::vector<int> inputs;
    for (LineReader lines(text); lines.Next();) {
        const int order = ParseCosyExponents(lines.line, inputs);
        const bool isTerm = order >= 1 && order <= 5, endsInLine = lines.rest.empty() && text.back() != '\n';
        double coefficients[5];
        if (isTerm ? !ReadCoefficients(lines.line, coefficients) : endsInLine && IsCutTerm(lines.line))
            return {{}, CosyBadLine, lines.number};
        if (!isTerm) continue;
        ++listing.result;
        for (int j = 0; j < 5; ++j) AddTerm(listing.map, inputs, j, coefficients[j]);
    }
    if (listing.result == 0) listing.result = CosyNoTerms;
    return listing;
}

CosyListing ReadCosyFile(const std::string& path)
{
    const auto text = ReadWholeFile(path);
    return text ? ReadCosyMap(*text) : CosyListing{{}, CosyCannotOpen, 0};
}

std::string CosyListing::TellFailure() const
{
    switch (result) {
        case CosyCannotOpen: return "Can't open the matrix file to read!";
        case CosyNoTerms: return "This is not a COSY map: the file has no terms of order 1 to 5.";
        case CosyBadLine:
            return Format("Line %d of the COSY map is damaged:\na term has five coefficients and six powers.", badLine);
        default: return "";
    }
}

int UpdateFromCosyLink(BLOCK_Optic& block)
{
    const CosyListing listing = ReadCosyFile(AbsolutePath(block.GetCosyFileName(), Paths().filesDir));
    if (listing.result > 0) listing.map.PutInto(block);
    return listing.result;
}
