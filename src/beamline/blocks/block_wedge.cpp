/*
 * Gives the thickness of a degrader at a position across the beam, and finds for the dialogs which
 * wedge angles the slits leave room for. GetThicknessAt chooses by mode between a constant, a
 * linear slope and a profile. Profiles are reached through ProfileInUse, which first fits them to
 * the thickness of the material; without usable data the degrader counts as flat. BLOCK_Wedge_Dlg
 * reads the energies when it is constructed, but its slit and angle limits keep their defaults
 * until FindUpstreamSlitLimits is called.
 */
#include "beamline/blocks/block_wedge.h"

#include "beamline/blocks/block_optic.h"
#include "nucdata/reglage.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

const char* const WedgeProfileNames[4] = {"Wedge degrader", "Homogeneous", "Curved profile", "Custom shape"};

BLOCK_Wedge::BLOCK_Wedge() : BLOCK_Compound_CS(BlockKind::Wedge, 4), ClassCalculateForBlock(this)
{
    material.SetDefect(0.1, false);
}

void BLOCK_Wedge::SetProfileFileName(const std::string& name) { profileFile = FirstLine(name); }

void BLOCK_Wedge::SetCustomFileName(const std::string& name) { customFile = FirstLine(name); }

// Null in the modes without a profile and for a profile without data. Although const, it changes
// the profile it returns, since that belongs to a pointer.
const CurvedProfileBase* BLOCK_Wedge::ProfileInUse() const
{
    CurvedProfileBase* used = nullptr;
    if (mode == WedgeProfile::Curved) used = profile.get();
    if (mode == WedgeProfile::Custom) used = customShape.get();
    if (!used || !used->HasData()) return nullptr;
    used->FollowThickness(material.GetThicknessInUnit(ThicknessUnit::MicronPath));
    return used;
}

double BLOCK_Wedge::GetSlope() const
{
    if (mode == WedgeProfile::Wedge) return angle_mrad;
    const CurvedProfileBase* used = ProfileInUse();
    return used ? used->angle_mrad : 0;
}

double BLOCK_Wedge::GetThicknessAt(double x_mm, double y_mm) const
{
    if (mode == WedgeProfile::Homogeneous) return GetThickness();
    double position = HasValue(y_mm) && plane == 1 ? y_mm : x_mm;
    // Backwards through a wedge that was not mirrored, its thick side gives more energy back.
    if (mode == WedgeProfile::Wedge) return GetWedgeThicknessAt(orientation == 2 ? -position : position);
    const CurvedProfileBase* used = ProfileInUse();
    if (!used) return GetThickness();
    if (orientation == 1) position = -position;
    // From microns to mg/cm2: 100 microns at 2.7 g/cm3 are 27. The sign is that of the centre,
    // which is negative in a reversed line.
    return std::copysign(used->thickness->Value(position) * 0.1 * material.GetDensity(), GetThickness());
}

double BLOCK_Wedge::GetWedgeThicknessAt(double x_mm, double slope_mrad) const
{
    // Without material at the centre the slope alone would still give a thickness on one side.
    if (GetThickness() == 0) return 0;
    const double thickness = GetUnlimitedThicknessAt(x_mm, HasValue(slope_mrad) ? slope_mrad : GetSlope());
    // Beyond its edge there is no wedge. That of a reversed line has a thickness below 0.
    return GetThickness() > 0 ? std::max(thickness, 0.0) : std::min(thickness, 0.0);
}

double BLOCK_Wedge::GetUnlimitedThicknessAt(double x_mm, double slope_mrad) const
{
    // A slope of 10 mrad adds 50 microns at x = 5 mm, which is 13.5 mg/cm2 at a density of 2.7
    // g/cm3.
    return GetThickness() + std::tan(0.001 * slope_mrad) * 1000 * x_mm * 0.1 * material.GetDensity();
}

void BLOCK_Wedge::SetThicknessParams(double value, int unit)
{
    material.SetThickness(value, unit);
    // Called for its effect alone: the profile in use is scaled to the new thickness at once.
    ProfileInUse();
}

BLOCK_Wedge_Dlg::BLOCK_Wedge_Dlg(BLOCK_Wedge& wedge)
    : wedge(wedge), tunedBefore(FindTunedUpstream(&wedge)), tunedBehind(FindTunedDownstream(&wedge))
{
    Creglage fragment = SettingFragment();
    fragment.SetQ(fragment.GetCharge(tunedBefore ? std::max(tunedBefore->GetChargeSection(), 0) : 0));
    if (const BLOCK* before = wedge.GetPrevEnabled()) energyBefore_MeVu = before->CalcEnergyAfter(fragment);
    energyBehind_MeVu = wedge.CalcEnergyAfter(fragment);
}

double BLOCK_Wedge_Dlg::CalcThicknessAt(double x_mm, double slope_mrad) const
{
    if (!HasValue(slope_mrad)) slope_mrad = wedge.GetSlope();
    const double centre = wedge.GetThickness();
    if (!(centre > 0)) return 0;
    return tunedBefore && slope_mrad != 0 ? wedge.GetWedgeThicknessAt(x_mm, slope_mrad) : centre;
}

void BLOCK_Wedge_Dlg::FindUpstreamSlitLimits()
{
    leftSlit_mm = -1000;
    rightSlit_mm = 1000;
    const int p = wedge.plane;

    // The beam keeps its place only where the blocks have no length.
    const auto narrow = [&](const BLOCK* b) {
        const SlitLimits& slits = b->planes[p].slits;
        if (!slits.IsUsed()) return;
        leftSlit_mm = std::max(leftSlit_mm, slits.GetLeft());
        rightSlit_mm = std::min(rightSlit_mm, slits.GetRight());
    };
    // The first block with a length still counts, as its slits are narrowed before the loop ends.
    // Downstream such a block is left out.
    for (const BLOCK* b = &wedge; b; b = b->GetPrevEnabled()) {
        narrow(b);
        if (b->GetLength() > 0 || b == &Blocks().Stripper()) break;
    }
    for (const BLOCK* b = wedge.GetNextEnabled(); b && !(b->GetLength() > 0); b = b->GetNextEnabled()) narrow(b);

    const double thickness_mm = 0.001 * wedge.material.GetThicknessInUnit(ThicknessUnit::MicronPath);
    const auto steepest_mrad = [&](double slit_mm) {
        return 1000 * std::atan(0.9 * thickness_mm / std::max(std::abs(slit_mm), 0.01));
    };
    // A falling slope thins the right side, so the right slit limits the negative angle and the
    // left slit the positive one. For 1 mm of material and a slit at 30 mm that is about 30 mrad.
    minAngle_mrad = -steepest_mrad(rightSlit_mm);
    maxAngle_mrad = steepest_mrad(leftSlit_mm);
    energyBehind_MeVu = wedge.CalcEnergyAfter(SettingFragment());
}
