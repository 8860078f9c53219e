/*
 * Reads and writes spectrum files of several formats, choosing the format from the dimension and
 * the extension of the name. ReadSpectrum takes the whole file into memory and hands it to
 * ParseSpectrum, which lets the reader of that format build the spectrum, then sets its source and
 * kind and puts the file name before a message. WriteSpectrum goes the other way and builds the
 * full content before it writes. The rest derives output names for a peak search and holds the
 * parsing helpers that the readers share.
 */
#include "spectra/files/spectrumfile.h"

#include "platform/files.h"
#include "platform/text.h"
#include "spectra/files/formats.h"

#include <charconv>
#include <cmath>
#include <filesystem>

using enum SpectrumFormat;

// The order of the tests matters: the first three extensions count for both dimensions, the later
// ones depend on it. So "run.grd" is Surpher in two dimensions but Ascii in one.
SpectrumFormat G_spectre::GetFormat() const
{
    const std::string name = LowerCase(ExtractFileName(fileName, true));
    if (name.ends_with(".spa")) return ZarlAscii;
    if (name.ends_with(".spc")) return ZarlBinary;
    if (name.ends_with(".root")) return RootMacro;
    if (dimension == 1) return name.ends_with(".1d") ? Ganil : Ascii;
    if (name.ends_with(".grd")) return Surpher;
    if (name.ends_with(".txt") || name.ends_with(".dat")) return Ascii;
    return name.find(".2d") != name.npos ? Ganil : Ascii;    // a version may follow, as in "run.2d;1"
}

ElementKind G_spectre::GetKind() const
{
    const SpectrumFormat format = GetFormat();
    if (dimension == 1) return format == Ascii ? ElementKind::Float : ElementKind::Long;
    return format == Surpher ? ElementKind::Float : ElementKind::Word;
}

const char* G_spectre::GetFilter() const
{
    if (dimension == 1)
        return "1D: ASCII text  (*.txt)|*.txt|1D: ASCII text  (*.dat)|*.dat|1D: ZARL ASCII  (*.spa)|*.spa|"
               "1D: ZARL binary (*.spc)|*.spc|1D: GANIL /after FTP/ (*.1d)|*.1d|1D: ROOT - TH1F (*.root)|*.root";
    return "2D: ZARL ASCII  (*.spa)|*.spa|2D: ZARL binary (*.spc)|*.spc|2D: SURPHER    (*.grd)|*.grd|"
           "2D: GANIL /after FTP/ (*.2d)|*.2d*|2D: ASCII text  (*.txt)|*.txt|2D: ASCII text  (*.dat)|*.dat|"
           "2D: ROOT - TH2F (*.root)|*.root";
}

// ---- reading and writing

static SpectrumReading ParseFormat(SpectrumFormat format, int dimension, std::string_view content)
{
    switch (format) {
        case Ascii: return dimension == 1 ? ReadAscii1D(content) : ReadAscii2D(content);
        case ZarlAscii: return ReadZarlAscii(content);
        case RootMacro: return ReadRootMacro(content, dimension);
        case Surpher: return ReadSurpher(content);
        case Ganil: return ReadGanil(content, dimension);
        case ZarlBinary: break;
    }
    return Refuse(UnsupportedFormatText);
}

SpectrumReading ParseSpectrum(const G_spectre& file, std::string_view content)
{
    const SpectrumFormat format = file.GetFormat();
    SpectrumReading reading = ParseFormat(format, file.dimension, content);
    if (reading.spectrum) {
        reading.spectrum->source = format;
        // ReadZarlAscii has taken the kind from the file itself; for the rest the format decides.
        if (format != ZarlAscii) reading.spectrum->kind = file.GetKind();
        if (format != Ganil) reading.spectrum->WidenKind();
    }
    if (!reading.message.empty())
        reading.message.insert(
            0, ExtractFileName(file.fileName, true) + (reading.message.starts_with("line") ? ", " : ": "));
    return reading;
}

SpectrumReading ReadSpectrum(const G_spectre& file)
{
    // Refused before the disk is touched, so this message comes even when the file does not exist.
    if (file.GetFormat() == ZarlBinary) return Refuse(UnsupportedFormatText);
    const std::optional<std::string> content = ReadWholeFile(file.fileName);
    if (!content) return Refuse("Reading error!\n" + file.fileName + " cannot be opened, or is larger than a gigabyte");
    return ParseSpectrum(file, *content);
}

SpectrumWriting WriteSpectrum(const Spectrum& spectrum, const std::string& fileName, int* nextRunNumber)
{
    const SpectrumFormat format = G_spectre{spectrum.dimension, fileName}.GetFormat();
    if (format == ZarlBinary) return {false, UnsupportedFormatText};
    if (format == Surpher && std::max(spectrum.x.count, spectrum.y.count) > 65535)
        return {false, "A SURPHER file holds at most 65535 channels each way"};

    // WriteGanil counts here the channels that it had to limit. For the other formats it stays 0,
    // and no warning follows.
    int saturated = 0;
    // A spectrum that came from a ROOT macro keeps its own name in the new one; others are named
    // after the file.
    const std::string content =
        format == Ascii       ? WriteAscii(spectrum)
        : format == ZarlAscii ? WriteZarlAscii(spectrum)
        : format == Surpher   ? WriteSurpher(spectrum)
        : format == Ganil
            ? WriteGanil(spectrum, nextRunNumber, saturated)
            : WriteRootMacro(spectrum, spectrum.source == RootMacro ? spectrum.name : ExtractFileName(fileName));
    if (!WriteWholeFile(fileName, content)) return {false, TellWriteFailure(fileName)};
    if (saturated == 0) return {true, ""};
    return {true, Format("%s: %d channels hold more than the %d bits of this format take.\nThey were written as %s.",
                         ExtractFileName(fileName, true).c_str(), saturated, spectrum.dimension == 1 ? 32 : 16,
                         spectrum.dimension == 1 ? "2147483647" : "32767")};
}

// ---- names

namespace {
// Splits a path so that its parts joined give it back: "data/run.txt" has 12 characters, less 3
// and 4 leaves "data/". The directory is computed from the two other members, so it must stay
// declared behind them.
struct NameParts {
    explicit NameParts(const std::string& path)
        : stem(std::filesystem::path(path).stem()), extension(std::filesystem::path(path).extension()),
          directory(path.substr(0, path.size() - stem.size() - extension.size()))
    {}
    // With a "b" behind the stem where it would be the input again, on any file system.
    std::string OtherThan(const std::string& input) const
    {
        return directory + stem + (SameText(directory + stem + extension, input) ? "b" : "") + extension;
    }
    std::string stem, extension, directory;
};
}  // namespace

std::string DeriveModelName(const G_spectre& input)
{
    NameParts name(input.fileName);
    if (input.GetFormat() == Ganil) {    // the number of the run goes on
        name.extension = input.dimension == 1 ? ".1D" : ".2D";
        // The character behind the last "R" moves on by one, and 9 goes to 0: "SPR12" becomes
        // "SPR22". An "R" at the very start does not count. If it ends the stem, next is the
        // terminating zero, which is not alphanumeric and stays.
        const size_t letter = name.stem.rfind('R');
        if (letter != name.stem.npos && letter > 0) {
            char& next = name.stem[letter + 1];
            if (std::isalnum(static_cast<unsigned char>(next))) next = next == '9' ? '0' : next + 1;
        }
    }
    return name.OtherThan(input.fileName);
}

// "run.2d" gives "run.bir", while an input "run.bir" gives "runb.bir".
std::string DeriveResultName(const G_spectre& input)
{
    NameParts name(input.fileName);
    name.extension = ".bir";
    return name.OtherThan(input.fileName);
}

// ---- what the formats share

std::string FindSizeFault(double columns, double rows)
{
    // Written as a negation so that NaN fails too. Sizes come as doubles because a cast of a huge
    // value to int would be undefined; once this returns "", callers may cast them.
    if (!(columns >= 1 && rows >= 1) || columns != std::trunc(columns) || rows != std::trunc(rows))
        return Format("%g x %g is no number of channels", columns, rows);
    if (columns * rows > Spectrum::MostChannels)
        return Format("%.10g x %.10g channels are more than the %lld that a spectrum may have", columns, rows,
                      Spectrum::MostChannels);
    return "";
}

std::string TellBadLine(int number, const char* why)
{
    return Format("line %d: %s.\nOnly what stands before this line was read.", number, why);
}

bool TakeNumber(std::string_view& line, double& value)
{
    // The plus sign is skipped as well, since std::from_chars does not accept it before a number.
    const auto separates = [](char c) {
        return c == ' ' || c == '\t' || c == ',' || c == '(' || c == ')' || c == '[' || c == ']' || c == '{' ||
               c == '}' || c == '|' || c == '+';
    };
    while (!line.empty() && separates(line.front())) line.remove_prefix(1);
    const auto [end, error] = std::from_chars(line.data(), line.data() + line.size(), value);
    // The negated comparison also turns away NaN and infinity. On failure the separators are
    // already gone from the line, but the text that is no number remains.
    if (error != std::errc() || !(std::abs(value) < 1e100)) return false;
    line.remove_prefix(end - line.data());
    return true;
}

bool TakeQuoted(std::string_view& line, std::string& text)
{
    // Without a pair of quotes both line and text stay as they were, so a caller can preset a
    // default.
    const size_t open = line.find('"'), close = open == line.npos ? open : line.find('"', open + 1);
    if (close == line.npos) return false;
    text = line.substr(open + 1, close - open - 1);
    line.remove_prefix(close + 1);
    return true;
}

// From a million on, %g would shorten 1234567 to 1.23457e+06 and lose counts.
std::string CountText(double count) { return Format(std::abs(count) < 1e6 ? "%g" : "%.0f", count); }
