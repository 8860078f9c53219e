// Plain ASCII, with the coordinates of its channels, and ZARL ASCII, with their numbers.

#include "platform/clock.h"
#include "platform/date.h"
#include "platform/text.h"
#include "plotdata/axes.h"
#include "spectra/files/formats.h"

#include <algorithm>
#include <cmath>

namespace {

// The position in this list is the value of ElementKind: reader and writer cast between the two,
// so the order must follow that enumeration.
const char* const ZarlKindNames[4] = {"word", "long", "float", "double"};
// Tells a plain ASCII file with a header from one without. WriteAscii puts it into its three
// header lines, and the reader looks for it in them.
constexpr char AsciiHeaderMark[] = "- header:";

// Passes over lines that hold nothing but blanks, tabs, carriage returns or Ctrl-Z, the old DOS
// mark for the end of a text.
bool NextFilled(LineReader& lines)
{
    while (lines.Next())
        if (lines.line.find_first_not_of(" \t\r\x1a") != std::string::npos) return true;
    return false;
}

// Works on its own copy of the view, so the caller's line stays whole. Text behind the last number
// wanted is ignored, as in "0 - header:". On failure the first numbers may already be filled in.
bool TakeNumbers(std::string_view line, int count, double* numbers)
{
    for (int i = 0; i < count; ++i)
        if (!TakeNumber(line, numbers[i])) return false;
    return true;
}

int FindChannel(const SpectrumAxis& axis, double place)    // -1: outside
{
    // Adding a half rounds to the nearest centre. With first 10, step 2 and 5 channels, 12.9 gives
    // 1.95 and so channel 1, and places from 9 up to but not including 19 are inside. The range is
    // tested before the cast, which would turn -0.05 into channel 0.
    const double channel = (place - axis.first) / axis.step + 0.5;
    return channel >= 0 && channel < axis.count ? static_cast<int>(channel) : -1;
}

// How the numbers before a count name its channel: taken as they are, or cut to whole numbers. The
// last way, that of ZARL ASCII, also expects a closing line that starts with -1.
enum class Points { ByCoordinates, ByWholeCoordinates, ByChannelsUntilEndMark };

// The rest of a file: a channel and its count in each line. Returns what ended the reading early.
std::string ReadPoints(LineReader& lines, Spectrum& spectrum, Points points)
{
    const int dimension = spectrum.dimension;
    while (NextFilled(lines)) {
        double numbers[3];
        if (!TakeNumbers(lines.line, dimension + 1, numbers))
            return TellBadLine(lines.number, dimension == 1 ? "a channel and its count are expected"
                                                            : "x, y and a count are expected");
        // Must come before the search for the channel, where -1 would be reported as outside. The
        // end line needs its full set of numbers too, as in "(-1 -1) -1", or it counts as a bad
        // line.
        if (points == Points::ByChannelsUntilEndMark && numbers[0] == -1) return "";
        const auto place = [&](int i) { return points == Points::ByCoordinates ? numbers[i] : std::trunc(numbers[i]); };
        const int column = FindChannel(spectrum.x, place(0)),
                  row = dimension == 1 ? 0 : FindChannel(spectrum.y, place(1));
        if (column < 0 || row < 0) return TellBadLine(lines.number, "the channel lies outside the spectrum");
        // A channel that is listed twice keeps its last count. Whatever was stored before a bad
        // line stays in the spectrum.
        spectrum.At(column, row) = numbers[dimension];
    }
    // Plain ASCII simply ends with the text. For ZARL ASCII the missing mark gives a message, but
    // the spectrum is still returned with it.
    if (points != Points::ByChannelsUntilEndMark) return "";
    return Format("line %d: the end mark (-1) is missing; the file may have been cut.", lines.number);
}

// The first of the three header lines has been read.
SpectrumReading ReadAsciiWithHeader(LineReader& lines)
{
    double size[2];
    if (!TakeNumbers(lines.line, 2, size)) return Refuse(Format("line %d: the size is missing", lines.number));
    // Checked before the casts to int and before Spectrum takes memory for its channels.
    if (const std::string fault = FindSizeFault(size[0], size[1]); !fault.empty()) return Refuse(fault);
    SpectrumAxis axes[2];
    for (int i = 0; i < 2; ++i) {
        double limits[2];
        // The x line comes first, then y. The two limits are the centres of the outermost
        // channels, not their edges.
        const bool given = NextFilled(lines) && lines.line.find(AsciiHeaderMark) != std::string::npos &&
                           TakeNumbers(lines.line, 2, limits);
        if (given) axes[i] = SpectrumAxis::OfCentres(static_cast<int>(size[i]), limits[0], limits[1]);
        if (!given || !axes[i].IsValid())
            return Refuse(Format("line %d: the lowest and the highest %c are expected", lines.number, "xy"[i]));
    }
    SpectrumReading reading{Spectrum(axes[0], axes[1]), ""};
    reading.message = ReadPoints(lines, *reading.spectrum, Points::ByCoordinates);
    return reading;
}

// Six decimals, and more where the channels need them.
std::string PlaceText(const SpectrumAxis& axis, int channel)
{
    return Format("%.*f", 6 + axis.GetExtraDecimals(), axis.At(channel));
}

// Made once for each channel of an axis, so that WriteAscii need not format both coordinates again
// for every point of the grid.
std::vector<std::string> ListCoordinates(const SpectrumAxis& axis)
{
    std::vector<std::string> texts;
    const int decimals = 4 + axis.GetExtraDecimals();
    for (int i = 0; i < axis.count; ++i) texts.push_back(TidyNumberText(Format("%.*f", decimals, axis.At(i))));
    return texts;
}

// Channels without counts are left out; the sizes in the header let a reader restore them. When
// the spectrum holds whole counts, 3.9 is written as 3, and 0.7 becomes 0 and is left out too.
template <class F> void ForEachFilled(const Spectrum& spectrum, F write)    // write(column, row, text of the count)
{
    for (int row = 0; row < spectrum.y.count; ++row)
        for (int column = 0; column < spectrum.x.count; ++column) {
            const double count =
                spectrum.HoldsWholeCounts() ? std::trunc(spectrum.At(column, row)) : spectrum.At(column, row);
            if (count != 0) write(column, row, CountText(count));
        }
}

// Ends at the first blank, quote or line break and after 15 characters at most. A quote inside
// would end the name early when TakeQuoted reads it back. If none of these occurs, find_first_of
// gives npos and the 15 wins.
std::string ShortName(const std::string& name)
{
    return name.substr(0, std::min<size_t>(name.find_first_of(" \"\r\n"), 15));
}

}  // namespace

// Collects pairs of x and count, sorts them by x and keeps each x as the place of its channel, so
// the steps may be uneven. A bad line ends the reading, but the points before it still form a
// spectrum if there are at least two.
SpectrumReading ReadAscii1D(std::string_view text)
{
    LineReader lines(text);
    // Next and not NextFilled: an empty first line is a title as well.
    lines.Next();    // the title
    std::vector<std::pair<double, double>> points;
    std::string message;
    while (message.empty() && NextFilled(lines)) {
        // Stops before the list outgrows the limit; asking for one channel more yields the fitting
        // message.
        if (std::ssize(points) == Spectrum::MostChannels) return Refuse(FindSizeFault(points.size() + 1., 1));
        if (double numbers[2]; TakeNumbers(lines.line, 2, numbers)) points.emplace_back(numbers[0], numbers[1]);
        else message = TellBadLine(lines.number, "x and a count are expected");
    }
    if (points.size() < 2)
        return Refuse(
            Format("line %d: a title line and at least two lines of x and a count are expected", lines.number));

    // Lines may come in any order. Stable, so that points with equal x keep the order of the file.
    std::ranges::stable_sort(points, {}, &std::pair<double, double>::first);
    Spectrum spectrum(
        SpectrumAxis::OfCentres(static_cast<int>(points.size()), points.front().first, points.back().first));
    if (!spectrum.x.IsValid()) return Refuse("the values of x span no axis");
    // Emptied because the loop appends: places and counts must end up with one entry for each
    // point, under the same index.
    spectrum.counts.clear();
    for (const auto& [x, count] : points) {
        spectrum.x.places.push_back(x);
        spectrum.counts.push_back(count);
    }
    return {std::move(spectrum), message};
}

// Without a header the text is read twice: first to find the extent of the grid, then to fill it.
// Both passes stop at the same bad line; the second one reports it.
SpectrumReading ReadAscii2D(std::string_view text)
{
    LineReader lines(text);
    if (NextFilled(lines) && lines.line.find(AsciiHeaderMark) != std::string::npos) return ReadAsciiWithHeader(lines);

    // Without a header the coordinates are whole channels, and the points span the grid.
    ValueRange x, y;
    double numbers[3];
    for (lines = LineReader(text); NextFilled(lines) && TakeNumbers(lines.line, 3, numbers);) {
        x = {std::min(x.low, std::trunc(numbers[0])), std::max(x.high, std::trunc(numbers[0]))};
        y = {std::min(y.low, std::trunc(numbers[1])), std::max(y.high, std::trunc(numbers[1]))};
    }
    if (x.IsEmpty()) return Refuse(Format("line %d: x, y and a count are expected", std::max(lines.number, 1)));
    // Both ends count: x from 3 to 7 makes 5 columns.
    const double columns = x.high - x.low + 1, rows = y.high - y.low + 1;
    if (const std::string fault = FindSizeFault(columns, rows); !fault.empty()) return Refuse(fault);
    const SpectrumAxis xAxis = SpectrumAxis::OfCentres(static_cast<int>(columns), x.low, x.high);
    const SpectrumAxis yAxis = SpectrumAxis::OfCentres(static_cast<int>(rows), y.low, y.high);
    if (!xAxis.IsValid() || !yAxis.IsValid()) return Refuse("the coordinates are too large for channels");

    SpectrumReading reading{Spectrum(xAxis, yAxis), ""};
    lines = LineReader(text);
    reading.message = ReadPoints(lines, *reading.spectrum, Points::ByWholeCoordinates);
    return reading;
}

std::string WriteAscii(const Spectrum& spectrum)
{
    const SpectrumAxis &x = spectrum.x, &y = spectrum.y;
    // One dimension has no header with a size, so channels with zero counts are written too:
    // ReadAscii1D builds its axis from the lines alone.
    if (spectrum.dimension == 1) {
        std::string text = Format("%-16.16s Events\n", x.name.c_str());
        for (int i = 0; i < x.count; ++i) AppendFormat(text, "%s %f\n", PlaceText(x, i).c_str(), spectrum.At(i));
        return text;
    }
    std::string text = Format("%d %d 0 - header: dimension x,y \n", x.count, y.count);
    text += PlaceText(x, 0) + ' ' + PlaceText(x, x.count - 1) + " 0 - header: x-axis (min,max)\n";
    text += PlaceText(y, 0) + ' ' + PlaceText(y, y.count - 1) + " 0 - header: y-axis (min,max)\n";
    const std::vector<std::string> columns = ListCoordinates(x), rows = ListCoordinates(y);
    ForEachFilled(spectrum, [&](int column, int row, const std::string& count) {
        text += columns[column] + ' ' + rows[row] + ' ' + count + '\n';
    });
    return text;
}

// Six lines of header: name and size, date, revision, dimension and kind, parameters, dashes.
SpectrumReading ReadZarlAscii(std::string_view text)
{
    LineReader lines(text);
    std::string header[5];
    // A line that the text lacks stays empty and fails in the checks below. The second and third,
    // date and revision, are not looked at.
    for (std::string& line : header)
        if (lines.Next()) line = lines.line;

    std::string name;
    std::string_view first = header[0];
    if (!TakeQuoted(first, name))
        return Refuse("line 1: the name of the spectrum, in double quotes, is missing");
    // The size is looked for behind the closing quote, so parentheses within the name do no harm.
    const size_t open = first.find('('), close = first.find(')');
    std::string_view size = open < close && close != first.npos ? first.substr(open, close - open) : "";
    double columns = 0, rows = 1, stated = 0;
    if (!TakeNumber(size, columns)) return Refuse("line 1: the size, in parentheses, is missing");
    // A second number makes the spectrum two-dimensional: "(512)" has one dimension, "(512 256)"
    // two.
    const int dimension = TakeNumber(size, rows) ? 2 : 1;
    if (const std::string fault = FindSizeFault(columns, dimension == 2 ? rows : 1); !fault.empty())
        return Refuse(fault);

    std::string_view type = header[3];
    if (!TakeNumber(type, stated) || stated != dimension)
        return Refuse(Format("line 4: the dimension %d of line 1 is expected", dimension));
    // Three letters are enough, so "flo" counts as float. Capitals are not recognised.
    const auto kind = std::ranges::find_if(ZarlKindNames, [&](const char* known) {
        return Trim(type).starts_with(std::string_view(known, 3));
    });
    if (kind == std::end(ZarlKindNames)) return Refuse("line 4: word, long, float or double is expected");

    // In two dimensions the sixth line is skipped unseen. In one, the search starts with the line
    // read last, the fifth, so a file whose dashes stand there, without parameters, is read as
    // well.
    if (dimension == 2) lines.Next();
    else
        while (!lines.line.starts_with("----"))
            if (!lines.Next()) return Refuse("the line of dashes behind the header is missing");

    // Channels are numbered from 0, and the number of a channel is its centre.
    SpectrumAxis x = SpectrumAxis::OfCentres(static_cast<int>(columns), 0, columns - 1);
    SpectrumAxis y = SpectrumAxis::OfCentres(dimension == 2 ? static_cast<int>(rows) : 1, 0, rows - 1);
    x.name = "Param1", y.name = "Param2";
    // A name that is missing keeps its default, as TakeQuoted then leaves it alone.
    if (std::string_view names = header[4]; TakeQuoted(names, x.name)) TakeQuoted(names, y.name);
    x.name = ShortName(x.name), y.name = ShortName(y.name);

    Spectrum spectrum = dimension == 1 ? Spectrum(x) : Spectrum(x, y);
    spectrum.name = name.substr(0, 15);
    spectrum.kind = ElementKind(kind - ZarlKindNames);
    std::string message = ReadPoints(lines, spectrum, Points::ByChannelsUntilEndMark);
    return {std::move(spectrum), std::move(message)};
}

std::string WriteZarlAscii(const Spectrum& spectrum)
{
    const bool flat = spectrum.dimension == 1;
    const auto channel = [&](int column, int row) {
        return flat ? Format("(%d)", column) : Format("(%d %d)", column, row);
    };
    ElementKind kind = spectrum.kind;
    // A count of 32768 or more does not fit a signed 16-bit word, so the file states long instead.
    // The spectrum itself keeps its kind.
    if (kind == ElementKind::Word &&
        std::ranges::any_of(spectrum.counts, [](double c) { return std::abs(c) >= 32768; }))
        kind = ElementKind::Long;
    const TimeStamp now = GetTimeStamp();
    // Relies on the three letters of the month standing at the fourth to sixth character of that
    // text.
    const std::string month = DateDMY{now.day, now.month, now.year}.FormatWithMonthName().substr(3, 3);

    std::string text = '"' + ShortName(spectrum.name) + "\" " + channel(spectrum.x.count, spectrum.y.count) + '\n';
    AppendFormat(text, "*** %s %02d %02d:%02d:%02d %d\n 1\n%d %s\n", month.c_str(), now.day, now.hour, now.minute,
                 now.second, now.year, spectrum.dimension, ZarlKindNames[int(kind)]);
    text += "(\"" + ShortName(spectrum.x.name) + (flat ? "" : "\" \"" + ShortName(spectrum.y.name)) + "\")\n";
    text += std::string(44, '-') + '\n';
    ForEachFilled(spectrum, [&](int column, int row, const std::string& count) {
        text += channel(column, row) + ' ' + count + '\n';
    });
    // ReadPoints takes a file without this line for one that was cut.
    return text + channel(-1, -1) + " -1\n";
}
