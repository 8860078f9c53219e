// SURPHER grids and GANIL run files: a header of fixed size, then the cells row after row, all little-endian.

#include "platform/clock.h"
#include "platform/text.h"
#include "spectra/files/formats.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>

// Fields are copied byte for byte without swapping, so the machine must have the byte order of the
// files; elsewhere the build stops here.
static_assert(std::endian::native == std::endian::little);

namespace {

// Offsets of the fields. Pairs are x, then y.
namespace SpectrumHeader {
// Nx and Ny take two bytes each, the limits eight as doubles, and the cells start at Size. Bytes
// that have no name here are not interpreted, but the header is kept whole for writing.
enum { Nx = 4, Ny = 6, Xmin = 8, Xmax = 16, Ymin = 24, Ymax = 32, Size = 200 };
}
namespace RunHeader {
// Some text fields have less room than the 16 bytes that PutText may write: Time has 8 before
// Unit, which "hh:mm:ss" fills exactly.
enum {
    Version = 0, Run = 2, RunText = 18, Number = 34, Dimension = 38, Name = 50, Date = 66, Time = 78, Unit = 86,
    XFullScale = 90, YFullScale = 94, Bits = 98, Kind = 102, Nx = 106, Ny = 110, Xmin = 114, Ymin = 118, Xmax = 122,
    Ymax = 126, XName = 210, YName = 226, End = 258, Size = 260
};
}
constexpr size_t GanilBlock = 2048, GanilFiller = 2;    // bytes of cells, and those between two such blocks

// Copies instead of casting a pointer, because fields such as Run at offset 2 are not aligned. The
// caller must have checked that the bytes reach past the field.
template <class T> T Get(std::string_view bytes, size_t offset)
{
    T value;
    std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}

template <class T>
void Put(std::string& bytes, size_t offset, T value)
{
    std::memcpy(&bytes[offset], &value, sizeof value);
}
// Writes at most 16 characters and no closing null; after a shorter text the bytes stay as they
// were, blanks in a new header.
void PutText(std::string& bytes, size_t offset, const std::string& text) { text.copy(&bytes[offset], 16); }

// The name ends at the first blank or control character, so "DE 1" is read as "DE". As unsigned
// char, letters above 127 do not count as negative and thus do not end it.
std::string GetName(std::string_view header, size_t offset)
{
    const std::string_view field = header.substr(offset, 16);
    return {field.begin(), std::ranges::find_if(field, [](unsigned char c) { return c <= ' '; })};
}

std::string TellCut(size_t has, size_t needs)
{
    return Format("Reading error!\nThe file has %zu bytes, but needs %zu: it was cut, or is of another format.", has,
                  needs);
}

// Byte 2047 of the cells lies at 2307 in the file, byte 2048 at 2310, with two bytes of filler
// between them. Cells of two or four bytes divide a block evenly, so none is split by the filler.
size_t GanilOffset(size_t dataByte) { return RunHeader::Size + dataByte + dataByte / GanilBlock * GanilFiller; }

// Starts from blanks and leaves the sizes and limits of the axes unset; PutGanilAxis or the branch
// for one dimension has to fill them afterwards.
std::string FillRunHeader(const Spectrum& spectrum, int run)
{
    using namespace RunHeader;
    const bool flat = spectrum.dimension == 1;
    const TimeStamp now = GetTimeStamp();
    std::string header(Size, ' ');
    Put<int16_t>(header, Version, 3);
    Put<int32_t>(header, Run, run);
    PutText(header, RunText, Format("RUN = %-4d", run));
    Put<int32_t>(header, Number, 1);
    PutText(header, Dimension, flat ? "1D" : "2D");
    PutText(header, Name, spectrum.name);
    PutText(header, Date, Format("%02d-%02d-%04d", now.day, now.month, now.year));
    PutText(header, Time, Format("%02d:%02d:%02d", now.hour, now.minute, now.second));
    Put<int32_t>(header, Unit, 1);
    Put<int32_t>(header, XFullScale, 32767);
    Put<int32_t>(header, YFullScale, flat ? 0 : 32767);
    Put<int32_t>(header, Bits, flat ? 32 : 16);
    PutText(header, Kind, ElementKindNames[int(flat ? ElementKind::Long : ElementKind::Word)]);
    PutText(header, XName, spectrum.x.name);
    PutText(header, YName, spectrum.y.name);
    Put<int16_t>(header, End, 1);
    return header;
}

// The header holds whole limits only. Rounded ones would move every peak, so other axes become channel numbers.
void PutGanilAxis(std::string& header, const SpectrumAxis& axis, int count, int min, int max)
{
    // The limits are the numbers of the first and last whole channel, both included: 1024 cells of
    // step 0.5 from 0 are stored as 0 and 511. The bound of 2e9 keeps the rounded limits within 32
    // bits. If either limit is not whole, both are given up, and the axis becomes 0 to 1023.
    const double low = axis.first, high = axis.first + axis.count * axis.step - 1;
    const auto whole = [&](double x) { return std::abs(x) < 2e9 && std::abs(x - std::round(x)) < 1e-3 * axis.step; };
    const bool held = whole(low) && whole(high);
    Put<int32_t>(header, count, axis.count);
    Put<int32_t>(header, min, held ? std::lround(low) : 0);
    Put<int32_t>(header, max, held ? std::lround(high) : axis.count - 1);
}

template <class Cell> void PutGanilCells(std::string& bytes, const std::vector<double>& counts, int& saturated)
{
    using Limits = std::numeric_limits<Cell>;
    // Ends right after the last cell, with no filler behind a full last block: 1024 cells of two
    // bytes give 2308 bytes. There must be at least one cell, since 1 is subtracted from an
    // unsigned size. The header in front is kept.
    bytes.resize(GanilOffset(counts.size() * sizeof(Cell) - 1) + 1);
    for (size_t i = 0; i < counts.size(); ++i) {
        // Dropping the fraction does not count as saturation: 2.9 becomes 2 unnoticed, while 40000
        // in 16 bits becomes 32767 and is counted. The counter is added to, never reset here.
        const double count = std::trunc(counts[i]), held = std::clamp<double>(count, Limits::min(), Limits::max());
        saturated += held != count;
        Put(bytes, GanilOffset(i * sizeof(Cell)), static_cast<Cell>(held));
    }
}

}  // namespace

SpectrumReading ReadSurpher(std::string_view bytes)
{
    using namespace SpectrumHeader;
    // The order of the checks matters: no field is read before the header is known to be complete,
    // and no cell before the size that follows from the header is. Extra bytes at the end are
    // accepted.
    if (bytes.size() < Size) return Refuse(TellCut(bytes.size(), Size));
    const int columns = Get<uint16_t>(bytes, Nx), rows = Get<uint16_t>(bytes, Ny);
    if (const std::string fault = FindSizeFault(columns, rows); !fault.empty()) return Refuse(fault);
    const size_t needed = Size + size_t(columns) * rows * sizeof(float);
    if (bytes.size() < needed) return Refuse(TellCut(bytes.size(), needed));
    const auto x = SpectrumAxis::OfChannelNumbers(columns, Get<double>(bytes, Xmin), Get<double>(bytes, Xmax));
    const auto y = SpectrumAxis::OfChannelNumbers(rows, Get<double>(bytes, Ymin), Get<double>(bytes, Ymax));
    if (!x.IsValid() || !y.IsValid()) return Refuse("the limits in the header span no axes");

    Spectrum spectrum(x, y);
    spectrum.header = bytes.substr(0, Size);
    for (size_t i = 0; i < spectrum.counts.size(); ++i)
        if (!std::isfinite(spectrum.counts[i] = Get<float>(bytes, Size + i * sizeof(float))))
            return Refuse(Format("cell %zu of row %zu holds no number", i % columns, i / columns));
    return {std::move(spectrum), ""};
}

std::string WriteSurpher(const Spectrum& spectrum)
{
    using namespace SpectrumHeader;
    const SpectrumAxis &x = spectrum.x, &y = spectrum.y;
    // A header that was read from this format is reused, so that its uninterpreted bytes survive;
    // otherwise the resize fills them with zeros.
    std::string bytes = spectrum.source == SpectrumFormat::Surpher ? spectrum.header : "";
    bytes.resize(Size + spectrum.counts.size() * sizeof(float));
    Put<uint16_t>(bytes, Nx, x.count);
    Put<uint16_t>(bytes, Ny, y.count);
    Put(bytes, Xmin, x.first);
    // The inverse of reading: 512 channels of step 2 from 0 end at 1023.
    Put(bytes, Xmax, x.first + x.count * x.step - 1);
    Put(bytes, Ymin, y.first);
    Put(bytes, Ymax, y.first + y.count * y.step - 1);
    // The bounds lie just inside the range of a float. Without them a larger count could become
    // infinite, which ReadSurpher refuses.
    for (size_t i = 0; i < spectrum.counts.size(); ++i)
        Put(bytes, Size + i * sizeof(float), static_cast<float>(std::clamp(spectrum.counts[i], -3e38, 3e38)));
    return bytes;
}

// The caller's dimension decides whether cells have four or two bytes; the fields Dimension and
// Bits in the header are not consulted.
SpectrumReading ReadGanil(std::string_view bytes, int dimension)
{
    using namespace RunHeader;
    if (bytes.size() < Size) return Refuse(TellCut(bytes.size(), Size));
    const auto field = [&](int offset) { return Get<int32_t>(bytes, offset); };
    const bool flat = dimension == 1;
    // One-dimensional files carry 0 rows, as WriteGanil writes them.
    const int columns = field(Nx), rows = field(Ny) == 0 ? 1 : field(Ny);
    if (const std::string fault = FindSizeFault(columns, rows); !fault.empty()) return Refuse(fault);
    if (flat && rows > 1) return Refuse("this spectrum has two dimensions");
    const size_t cellSize = flat ? sizeof(int32_t) : sizeof(int16_t);
    const size_t needed = GanilOffset(size_t(columns) * rows * cellSize - 1) + 1;
    if (bytes.size() < needed) return Refuse(TellCut(bytes.size(), needed));
    SpectrumAxis x = SpectrumAxis::OfChannelNumbers(columns, field(Xmin), field(Xmax));
    SpectrumAxis y = SpectrumAxis::OfChannelNumbers(rows, field(Ymin), field(Ymax));
    if (!x.IsValid() || (!flat && !y.IsValid())) return Refuse("the limits in the header span no axes");
    x.name = GetName(bytes, XName);
    y.name = GetName(bytes, YName);

    Spectrum spectrum = flat ? Spectrum(x) : Spectrum(x, y);
    // An empty name in the file leaves the one that the Spectrum already has.
    if (!y.name.empty()) spectrum.y.name = y.name;
    spectrum.name = GetName(bytes, Name);
    spectrum.header = bytes.substr(0, Size);
    size_t negative = 0;
    for (size_t i = 0; i < spectrum.counts.size(); ++i) {
        const size_t offset = GanilOffset(i * cellSize);
        spectrum.counts[i] = flat ? Get<int32_t>(bytes, offset) : Get<int16_t>(bytes, offset);
        negative += spectrum.counts[i] < 0;
    }
    // A count of 40000 that wrapped in 16 bits reads as -25536. The spectrum is still delivered,
    // with the text as a warning.
    if (flat || negative == 0) return {std::move(spectrum), ""};
    return {std::move(spectrum), Format("%zu channels are negative: they may have run over the 32767 counts\n"
                                        "that this format holds.", negative)};
}

std::string WriteGanil(const Spectrum& spectrum, int* nextRunNumber, int& saturated)
{
    using namespace RunHeader;
    std::string bytes = spectrum.header;
    // A kept header retains its run number, name and date, and uses up no new number; only the
    // axis fields are rewritten below.
    if (spectrum.source != SpectrumFormat::Ganil || bytes.size() != Size) {
        const int run = nextRunNumber ? std::clamp(*nextRunNumber, 1, 9999) : 1;
        // Numbers go round from 9999 to 1; 41 is followed by 42.
        if (nextRunNumber) *nextRunNumber = run % 9999 + 1;
        bytes = FillRunHeader(spectrum, run);
    }
    PutGanilAxis(bytes, spectrum.x, Nx, Xmin, Xmax);
    if (spectrum.dimension == 1) {
        // Overwrites whatever a kept header had here; ReadGanil takes the 0 in Ny as one row.
        for (int offset : {Ny, Ymin, Ymax}) Put<int32_t>(bytes, offset, 0);
        PutGanilCells<int32_t>(bytes, spectrum.counts, saturated);
    } else {
        PutGanilAxis(bytes, spectrum.y, Ny, Ymin, Ymax);
        PutGanilCells<int16_t>(bytes, spectrum.counts, saturated);
    }
    return bytes;
}
