#pragma once

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/curvedprofile.h"

enum class WedgeProfile { Wedge = 0, Homogeneous = 1, Curved = 2, Custom = 3 };
extern const char* const WedgeProfileNames[4];

enum class ProfileAim { Achromatic = 0, Monochromatic = 1, User = 2 };    // what the profile is designed for

// Polynomial of a degrader profile.
struct WedgeAngles {
    double coef[5] = {};    // mm^1 to mm^-3
    int order = 2;          // 1 to 4
    void Init() { *this = {}; }
    void CopyFrom(const WedgeAngles& other) { *this = other; }
};

// A profile or none, which is copied with its owner.
template <class Profile>
struct OwnedProfile : std::unique_ptr<Profile> {
    using std::unique_ptr<Profile>::operator=;
    OwnedProfile() = default;
    OwnedProfile(const OwnedProfile& other) : std::unique_ptr<Profile>() { *this = other; }
    OwnedProfile& operator=(const OwnedProfile& other)
    {
        if (*this && other)
            **this = *other;
        else
            this->reset(other ? new Profile(*other) : nullptr);
        return *this;
    }
};

// A degrader whose thickness may vary across the beam in one plane. The line before it has spread the ions by their
// momentum there, so each loses an energy of its own.
class BLOCK_Wedge : public BLOCK_Compound_CS, public ClassCalculateForBlock {
public:
    BLOCK_Wedge();

    ProfileAim aim = ProfileAim::User;
    int plane = 0;          // in which the thickness varies: 0 x, 1 y
    int orientation = 0;    // 0 direct, 1 mirrors curved and custom profiles, 2 COSY
    WedgeAngles polynomial;

    // The profiles, null for none. They follow the thickness of the material.
    OwnedProfile<CurvedProfile> profile;
    OwnedProfile<CustomShape> customShape;

    WedgeProfile GetProfileMode() const { return mode; }
    void SetProfileMode(WedgeProfile value) { mode = value; }
    const char* GetProfileModeName() const { return WedgeProfileNames[int(mode)]; }
    double GetAngle() const { return angle_mrad; }    // slope of a linear wedge, mrad
    void SetAngle(double value_mrad) { angle_mrad = value_mrad; }
    double GetSlope() const;    // of the present mode at the centre, mrad

    bool HasProfile() const { return profile != nullptr; }
    bool HasCustomShape() const { return customShape != nullptr; }
    bool HasProfileData() const { return profile && profile->HasData(); }
    bool HasCustomShapeData() const { return customShape && customShape->HasData(); }

    // Kept in the document itself, or in a file of the folder "degrader" ("" for none).
    bool IsProfileReadInternal() const { return profileInside; }
    void SetProfileReadInternal(bool on) { profileInside = on; }
    bool IsCustomReadInternal() const { return customInside; }
    void SetCustomReadInternal(bool on) { customInside = on; }
    const std::string& GetProfileFileName() const { return profileFile; }
    void SetProfileFileName(const std::string& name);
    const std::string& GetCustomFileName() const { return customFile; }
    void SetCustomFileName(const std::string& name);

    double GetThicknessAt(double x_mm, double y_mm = NoValue) const override;
    // Thickness (mg/cm2 along the beam) of a linear wedge; without a slope with the present one.
    double GetWedgeThicknessAt(double x_mm, double slope_mrad = NoValue) const;
    double GetUnlimitedThicknessAt(double x_mm, double slope_mrad) const;    // negative beyond the edge of the wedge
    // Sets the thickness of the material and scales the profile in use to it.
    void SetThicknessParams(double value, int unit);

private:
    WedgeProfile mode = WedgeProfile::Homogeneous;
    double angle_mrad = 0;
    bool profileInside = true, customInside = true;
    std::string profileFile, customFile;

    const CurvedProfileBase* ProfileInUse() const;
};

// What the wedge dialogs work on: the wedge, and what the line around it allows.
class BLOCK_Wedge_Dlg {
public:
    explicit BLOCK_Wedge_Dlg(BLOCK_Wedge& wedge);

    BLOCK_Wedge& wedge;
    BLOCK_Optic *tunedBefore, *tunedBehind;    // null for none

    BLOCK* targetBlock = nullptr;    // for which the degrader is designed

    double energyBefore_MeVu = 0, energyBehind_MeVu = 0;    // of the setting fragment
    double leftSlit_mm = -1000, rightSlit_mm = 1000;        // what reaches the wedge or leaves it
    double minAngle_mrad = 0, maxAngle_mrad = 0;            // a tenth of the thickness is left at these positions

    bool HasLeftSlit() const { return leftSlit_mm != -1000; }
    bool HasRightSlit() const { return rightSlit_mm != 1000; }
    double CalcThicknessAt(double x_mm, double slope_mrad = NoValue) const;    // mg/cm2 along the beam
    void FindUpstreamSlitLimits();    // slits, angles and the energy behind the wedge
};
