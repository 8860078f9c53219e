/*
 * Holds a polygon gate, tests points against it, and reads and writes it as text. Adding or moving
 * points clears the statistics, while SwapAxes exchanges their x and y parts. Reading skips lines
 * that give no usable point, and writing adds the comment marks that reading takes off. Whether
 * the gate is closed is not written: Read closes one with more than a single point.
 */
#include "plotdata/contour.h"

#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/text.h"

#include <algorithm>

Contour Contour::Rectangle(double x1, double y1, double x2, double y2)
{
    Contour gate;
    gate.points = {{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}};
    gate.closed = true;
    return gate;
}

void Contour::AddPoint(double x, double y)
{
    if (GetCount() < MostPoints) points.push_back({x, y});
    statistics = {};
}

void Contour::SwapAxes()
{
    for (cPoint& point : points) std::swap(point.x, point.y);
    std::swap(statistics.xOfMaximum, statistics.yOfMaximum);
    std::swap(statistics.meanX, statistics.meanY);
    std::swap(statistics.widthX, statistics.widthY);
}

void Contour::MovePoints(const std::function<cPoint(cPoint)>& move)
{
    for (cPoint& point : points) point = move(point);
    statistics = {};
}

// Counts the edges that pass below the point. An edge owns its left end and not its right one, so a corner on the
// vertical line counts once where the boundary goes on, and twice or never where it turns back.
bool Contour::IsInside(double x, double y) const
{
    bool inside = false;
    for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++) {
        cPoint a = points[before], b = points[i];
        // Going from left to right makes above positive when the point lies over the edge.
        if (a.x > b.x) std::swap(a, b);
        if (x < a.x || x > b.x) continue;
        const double above = (y - a.y) * (b.x - a.x) - (b.y - a.y) * (x - a.x);
        // On a vertical edge above is 0 for every y, so the span of y decides.
        if (above == 0 && y >= std::min(a.y, b.y) && y <= std::max(a.y, b.y)) return true;
        // For a square from 0 to 2, the point (1, 1) lies over the bottom edge only, so inside
        // flips once.
        if (x < b.x && above > 0) inside = !inside;
    }
    return inside;
}

std::optional<Contour> Contour::Read(const std::string& path, std::string* comment)
{
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) return {};
    Contour gate;
    std::string remarks;
    for (LineReader lines(*text); lines.Next();) {
        if (lines.line.starts_with('!')) {
            remarks += lines.line.substr(1) + "\r\n";
            continue;
        }
        const char* first = SkipSeparators(lines.line.c_str());
        const char* second = SkipSeparators(FindSeparator(first));
        if (!second) continue;
        const double x = ReadNumber(first).value_or(NoValue), y = ReadNumber(second).value_or(NoValue);
        // Text that is no number, or an infinite one, drops the line; AddPoint ignores points
        // after the 99th.
        if (HasValue(FiniteOrNoValue(x)) && HasValue(FiniteOrNoValue(y))) gate.AddPoint(x, y);
    }
    if (gate.points.empty()) return {};
    if (!remarks.empty()) remarks.replace(remarks.size() - 2, 2, "  ");
    if (comment) *comment += remarks;
    gate.closed = gate.GetCount() > 1;
    gate.name = ExtractFileName(path);
    return gate;
}

bool Contour::Write(const std::string& path, const std::optional<std::string>& comment)
{
    std::string text;
    if (comment) {
        // Each line with text gets a mark unless it has one; carriage return and line feed both
        // count as line ends, so none lands between them.
        bool lineBegins = true;
        for (char c : *comment) {
            const bool lineEnds = c == '\r' || c == '\n';
            if (lineBegins && !lineEnds && c != '!') text += '!';
            text += c;
            lineBegins = lineEnds;
        }
        text += '\n';
    }
    // Five significant digits are kept, so 1234.567 comes back as 1234.6.
    for (const cPoint& point : points)
        AppendFormat(text, "%-10.5g %-10.5g%s", point.x, point.y, &point == &points.back() ? "" : "\n");
    if (!WriteWholeFile(path, text)) return false;
    name = ExtractFileName(path);
    return true;
}
