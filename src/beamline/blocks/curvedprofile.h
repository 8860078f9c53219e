#pragma once

// The thickness of a degrader across the beam, as a table.

#include "numerics/distribution/distribution.h"
#include "platform/novalue.h"

#include <array>
#include <iosfwd>
#include <optional>
#include <string>

class User;

// From -X0 to L - X0 (mm), on the same points: height (mm), thickness along the beam (micron) and slope of the surface
// (a tangent).
class CurvedProfileBase {
public:
    enum class Kind { CurvedProfile = 0, CustomShape = 1 };

    Kind kind;
    std::array<std::string, 7> texts;    // header of the profile file; the seventh is the user's comment
    std::optional<distribution> height, thickness, tangent;    // none before Build
    double e0_um = 0;           // thickness at position 0; of a curved profile the smallest thickness
    double X0_mm = 0.005;       // position 0 lies this far inside the low edge
    double L_mm = 0.01;         // width
    double h_mm = 0;            // greatest height
    double angle_mrad = 0;      // slope of the thickness at position 0

    explicit CurvedProfileBase(Kind kind) : kind(kind) {}
    void CopyFrom(const CurvedProfileBase& other) { *this = other; }

    bool HasData() const { return thickness.has_value(); }
    void Build(int n, double X0_mm, double L_mm, bool clearFirst = false);    // n intervals; 0: as other distributions
    bool SetRange(double X0_mm, double L_mm);    // moves the grid, the values stay; false without data
    void Clear();
    const std::string* SetText(int i, std::string text);    // null outside 0 to 6

    // Thickness from the slope of the surface, scaled so that it is the given one at position 0. False without data.
    bool CalcFromThickness(double thickness_um);
    void FollowThickness(double thickness_um);    // the same, only when the layer around it has changed since

    // The profile text file, or the same lines inside a document. Read returns 1 or a negative code; then the profile is
    // as it was, and the error tells the line and what is wrong there. Write returns 1 or -1.
    int Write(User& user, const std::string& path) const;
    int Read(User& user, const std::string& path);
    void Write(std::ostream& out) const;
    int Read(std::istream& in, std::string& error);

private:
    double layer_um = NoValue;    // the layer that the thickness follows
};

class CurvedProfile : public CurvedProfileBase {
public:
    CurvedProfile() : CurvedProfileBase(Kind::CurvedProfile) {}
};

class CustomShape : public CurvedProfileBase {
public:
    CustomShape() : CurvedProfileBase(Kind::CustomShape) {}
};
