/*
 * Turns the bins of a plot into the text of a two-dimensional spectrum. WriteGridAsSpectrum picks
 * the format by extension, lets one of two functions write the header and appends a line for each
 * bin that the grid hands out. The layouts must match what ReadZarlAscii and ReadAscii2D expect.
 */
#include "spectra/gridexport.h"

#include "platform/clock.h"
#include "platform/date.h"
#include "platform/files.h"
#include "platform/text.h"
#include "plotdata/contents/countgrid.h"

static std::string WriteZarlHeader(const CountGrid& grid)
{
    const TimeStamp now = GetTimeStamp();
    const std::string month = DateDMY{now.day, now.month, now.year}.FormatWithMonthName().substr(3, 3);
    // Densities have fractions and are declared float; other contents are rounded to whole numbers
    // below and declared long.
    return Format("\"X_Y\" (%d %d)\n*** %s %02d %02d:%02d:%02d %d\n 1\n2 %s\n(\"X\" \"Y\")\n", grid.GetColumns(),
                  grid.GetRows(), month.c_str(), now.day, now.hour, now.minute, now.second, now.year,
                  grid.holds == CountGrid::Holds::Density ? "float" : "long") + std::string(44, '-') + '\n';
}

static std::string WriteAsciiHeader(const CountGrid& grid)
{
    return Format(
        "%d %d 0 - header: dimension x,y \n%f %f 0 - header: x-axis (min,max)\n%f %f 0 - header: y-axis (min,max)\n",
        grid.GetColumns(), grid.GetRows(), grid.GetX(0), grid.GetX(grid.GetColumns() - 1), grid.GetY(0),
        grid.GetY(grid.GetRows() - 1));
}

std::string WriteGridAsSpectrum(const CountGrid& grid, const std::string& fileName)
{
    const bool zarl = SameText(ExtractExtension(fileName), "spa");
    std::string text = zarl ? WriteZarlHeader(grid) : WriteAsciiHeader(grid);
    grid.ForEachBin([&](double x, double y, double content) {
        text += zarl ? Format("(%d %d)", grid.FindColumn(x), grid.FindRow(y)) : Format("%g %g", x, y);
        AppendFormat(text, grid.holds == CountGrid::Holds::Density ? " %g\n" : " %.0f\n", content);
    });
    // ReadZarlAscii needs this end mark; plain ASCII has none.
    return zarl ? text + "(-1 -1) -1\n" : text;
}
