/*
 * Keeps three tables on one grid across the beam and turns the slope of a surface into the
 * thickness that the beam meets. CalcFromThickness derives the thickness from the tangents, and
 * FollowThickness repeats that when the surrounding layer changes. The text format ties Write and
 * Read together: the names in the fifth header line decide which numbers stand in the sixth. Read
 * fills a separate profile and copies it over at the end, so an error leaves the present one
 * untouched.
 */
#include "beamline/blocks/curvedprofile.h"

#include "beamline/numberlist.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/user.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include <vector>

// Of a thickness in micron, mrad.
static double SlopeAtCentre(const distribution& t)
{
    // At an edge of the grid the missing neighbour is replaced by the centre itself, which makes
    // the slope one-sided.
    const int centre = t.IndexOf(0), before = std::max(centre - 1, 0), behind = std::min(centre + 1, t.GetLastIndex());
    // The lower bound keeps the division below from meeting a zero width.
    const double dx_mm = std::max(t.GetBinX(behind) - t.GetBinX(before), 0.01);
    // The factor 0.001 turns micron into mm, and 1000 turns rad into mrad: 100 to 120 micron
    // across 2 mm is 0.02 / 2 = 0.01, about 10 mrad.
    return 1000 * std::atan(0.001 * (t.GetValueAt(behind) - t.GetValueAt(before)) / dx_mm);
}

// The header of a custom shape names no height among its values.
static bool NamesHeight(const std::string& names) { return names.find(" h ") != names.npos; }

void CurvedProfileBase::Build(int n, double newX0_mm, double newL_mm, bool clearFirst)
{
    // Clearing also empties the header texts. Read fills those before it builds the grid, so it
    // leaves clearFirst off.
    if (clearFirst) Clear();
    X0_mm = std::max(newX0_mm, 0.005);
    L_mm = std::max(newL_mm, 0.01);
    // Without a known layer the next FollowThickness merely notes the thickness, so a profile just
    // read from a file keeps its own values until the layer changes.
    layer_um = NoValue;
    const auto create = [&](const char* name, const char* label) {
        return distribution(-X0_mm, L_mm - X0_mm, n > 0 ? n : -1, name, label);
    };
    height = create("height", "mm");
    thickness = create("thick", "micron");
    tangent = create("tangens", "abstract");
}

bool CurvedProfileBase::SetRange(double newX0_mm, double newL_mm)
{
    if (!HasData()) return false;
    X0_mm = std::max(newX0_mm, 0.005);
    L_mm = std::max(newL_mm, 0.01);
    for (distribution* d : {&*height, &*thickness, &*tangent}) d->SetLimits(-X0_mm, L_mm - X0_mm);
    return true;
}

void CurvedProfileBase::Clear()
{
    height.reset();
    thickness.reset();
    tangent.reset();
    texts = {};
}

const std::string* CurvedProfileBase::SetText(int i, std::string text)
{
    if (i < 0 || i >= int(texts.size())) return nullptr;
    if (text.size() > 1 && text.back() == '\n') text.pop_back();
    texts[i] = std::move(text);
    return &texts[i];
}

bool CurvedProfileBase::CalcFromThickness(double thickness_um)
{
    // The sign is dropped. e0_um may become the smallest thickness further down, while layer_um
    // keeps the value that was asked for; FollowThickness has to compare with the latter.
    e0_um = layer_um = std::abs(thickness_um);
    angle_mrad = h_mm = 0;
    if (!HasData()) return false;
    h_mm = height->GetMaxValue();

    // a layer of even thickness along its surface is thicker along the beam where the surface is steep
    distribution& t = *thickness;
    const int n = t.GetLastIndex();
    for (int i = 0; i <= n; ++i) {
        // The path through the layer grows by 1 / cosine: a tangent of 0.75 has the cosine 0.8,
        // hence the factor 1.25. A nearly vertical surface is capped at 1e10 instead of dividing
        // by zero.
        const double cosine = std::abs(std::cos(std::atan(tangent->GetValueAt(i))));
        t.SetBin(i, cosine > 1e-10 ? 1 / cosine : 1e10);
    }
    // Up to here the table holds bare factors. With 1 at position 0 and a layer of 100 micron, the
    // point with factor 1.25 becomes 125 micron.
    t.MultiplyValues(e0_um / std::max(t.Value(0, FourPointMethod), 1e-7));
    t.ResetStatistics();
    if (kind == Kind::CurvedProfile) e0_um = t.GetMinValue();
    X0_mm = -t.GetLowEdge();
    L_mm = std::max(t.GetHighEdge() - t.GetLowEdge(), 0.01);
    angle_mrad = SlopeAtCentre(t);
    return true;
}

void CurvedProfileBase::FollowThickness(double thickness_um)
{
    if (HasValue(layer_um) && layer_um != std::abs(thickness_um)) CalcFromThickness(thickness_um);
    layer_um = std::abs(thickness_um);
}

// ---- files

void CurvedProfileBase::Write(std::ostream& out) const
{
    // Repairs go into a copy, so writing leaves the user's texts as they are.
    std::array<std::string, 7> header = texts;
    // The reader needs these; the numbers are the present ones.
    if (header[0].find("Version ") == std::string::npos) header[0] = std::string("Curved profile*  Version ") + ProgramVersion;
    if (header[4].empty() || header[4][0] != 'N') header[4] = "NP      X0      L       h       E0 (as it was created)";
    const int n = HasData() ? thickness->GetLastIndex() : 0;
    // The height is written just when the names line lists it, because Read finds E0 by the same
    // test: fifth number with a height, fourth without.
    header[5] = Format("%-7d %-7.2f %-7.2f ", n, X0_mm, L_mm) + (NamesHeight(header[4]) ? Format("%-7.2f ", h_mm) : "") +
                Format("%-7.2f", e0_um);
    for (const std::string& text : header) out << "; " << text << '\n';
    // Read passes over these two lines as it does over any line in the table that begins with a
    // semicolon.
    out << ";========================== curved degrader ===============================\n"
           "; N\tX(mm)\tThick(um)\tH(mm)\tTan(reduced)\n";
    if (!HasData()) return;
    for (int i = 0; i <= n; ++i)
        out << Format("%d\t%.4f\t%.4f\t%.4f\t%.5g\n", i, thickness->GetBinX(i), thickness->GetValueAt(i),
                      height->GetValueAt(i), tangent->GetValueAt(i));
}

int CurvedProfileBase::Read(std::istream& in, std::string& error)
{
    int lineNumber = 0;
    std::string line;
    const auto next = [&] {
        if (!std::getline(in, line)) return false;
        if (!line.empty() && line.back() == '\r') line.pop_back();
        ++lineNumber;
        return true;
    };
    const auto damaged = [&](int code, const std::string& what) {
        error = Format("line %d: ", std::max(lineNumber, 1)) + what;
        return code;
    };

    // Everything lands in this object first, and returning early discards it.
    CurvedProfileBase read(kind);
    for (size_t i = 0; i < read.texts.size(); ++i) {
        if (!next()) return i == 0 ? damaged(-3, "the file is empty") : damaged(-4, "seven header lines are expected");
        if (i == 0 && (line.empty() || line[0] != ';' || line.find("Version ") == std::string::npos))
            return damaged(-2, "It is not curved\nprofile file!");
        read.texts[i] = line.size() > 2 ? line.substr(2) : "";
    }
    const auto at = [&](int text) { lineNumber = text + 1; };
    if (read.texts[4].empty()) return at(4), damaged(-5, "the names of the values are missing (NP X0 L h E0)");
    if (read.texts[4][0] != 'N') return at(4), damaged(-6, "the names of the values should begin with NP");
    if (read.texts[5].empty()) return at(5), damaged(-7, "the values NP X0 L h E0 are missing");
    double values[5] = {};
    if (ScanNumbers(read.texts[5], values, 5) < 1 || values[0] < 16 || values[0] > 1024)
        return at(5), damaged(-8, "the number of intervals should be between 16 and 1024");
    const int n = int(values[0]);
    // X0 and L missing from the header are still 0 here, and Build raises them to its smallest
    // values.
    read.Build(n, values[1], values[2]);

    // Points may come in any order. The loop ends after n + 1 different ones, which together with
    // the check for duplicates means that no bin is left unset.
    std::vector<bool> found(n + 1);
    for (int taken = 0, last = 0; taken <= n;) {
        if (!next()) return damaged(-(last + 10), Format("the file ends after %d of %d points", taken, n + 1));
        double point[5] = {};
        const int count = line.empty() || line[0] == ';' ? 0 : ScanNumbers(line, point, 5);
        if (count == 0) continue;
        // Written as a negation so that a NaN is refused too.
        if (!(point[0] >= 0 && point[0] <= n))
            return damaged(-100, Format("point %g does not exist (0 to %d)", point[0], n));
        const int i = last = int(point[0]);
        if (count < 5) {
            const char* const missing[] = {"position", "thickness", "height", "slope"};
            // The code tells the point and what it lacks: point 7 with nothing but a position has
            // count 2, which gives -(7 + 300) = -307 and "thickness". A missing height and a
            // missing slope share the 400.
            return damaged(-(i + std::min(100 * (count + 1), 400)), Format("point %d has no %s", i, missing[count - 1]));
        }
        if (found[i]) return damaged(-100, Format("point %d stands there twice", i));
        found[i] = true;
        // The position, point[1], has to be there but is not stored: the grid follows from X0 and
        // L in the header.
        read.thickness->SetBin(i, point[2]);
        read.height->SetBin(i, point[3]);
        read.tangent->SetBin(i, point[4]);
        ++taken;
    }
    const bool withHeight = NamesHeight(read.texts[4]);
    read.h_mm = withHeight ? values[3] : read.height->GetMaxValue();
    read.e0_um = values[withHeight ? 4 : 3];
    read.angle_mrad = SlopeAtCentre(*read.thickness);
    CopyFrom(read);
    return 1;
}

int CurvedProfileBase::Write(User& user, const std::string& path) const
{
    std::ostringstream out;
    Write(out);
    if (WriteWholeFile(path, out.str())) return 1;
    user.Show(Box::Error, "SAVE FILE: Can't open \nCURVED DEGRADER\nfile for \"wedge\" block!", path);
    return -1;
}

int CurvedProfileBase::Read(User& user, const std::string& path)
{
    const std::optional<std::string> text = ReadWholeFile(path);
    if (!text) {
        user.Show(Box::Error, "Can't open\nCURVED DEGRADER\nfile for \"wedge\" block!", path);
        // The parser's own codes start at -2, so -1 stands for a file that could not be read at
        // all.
        return -1;
    }
    std::istringstream in(*text);
    std::string error;
    const int result = Read(in, error);
    if (result != 1) user.Show(Box::Error, error, path);
    return result;
}
