#pragma once

#include "ui/dialog.h"

class BLOCK;

// "Acceptances & Slits" of a block: openings, apertures and angular acceptances, and which of them cut the beam.
class TAccDlg : public Dialog {
public:
    enum {
        Title = 6072, SlitRectangle = 6002, SlitEllipse = 6003,
        XTogether = 6011, XApart = 6012, XShow = 6013, XUse = 6014,
        YTogether = 6016, YApart = 6017, YShow = 6018, YUse = 6019,
        LeftSlit = 6020, RightSlit, BottomSlit, TopSlit,
        LeftSlider = 6025, RightSlider, BottomSlider, TopSlider,
        LeftLimit = 6030, RightLimit, BottomLimit, TopLimit,
        XDispersion = 6035, XMomentum = 6036, YDispersion = 6038, YMomentum = 6039,
        Units = 6040, AngleX = 6041, AngleY = 6042, SolidAngle = 6043,
        AngleXUse = 6050, AngleXDispersion = 6051, AngleXMomentum = 6052,
        AngleYUse = 6060, AngleYDispersion = 6061, AngleYMomentum = 6062,
        ApertureRectangle = 6170, ApertureEllipse = 6171, ApertureXUse = 6172, ApertureYUse = 6173,
        AngleRectangle = 6176, AngleEllipse = 6177, AnalysisHelp = 6182
    };
    TAccDlg(Host host, BLOCK& block);
    int exec() override;    // strippers, wedges and rotations have nothing to set

private:
    // The controls of one slit, and of a plane.
    struct Edge {
        const char *letter, *name;
        int slit, slider, limit;
    };
    struct Plane {
        const char *title, *position, *slope;
        Edge low, high;
        int together, apart, show, use, dispersion, momentum;
        int angle, angleUse, angleDispersion, angleMomentum, apertureUse;
    };
    static const Plane planes[2];

    QWidget* SlitBox(int plane);
    QWidget* AngleBox();
    QWidget* ApertureBox();
    void ShowSlits(int plane);
    void ShowAngles();
    void ReadSlider(int plane, bool high);
    void AskPosition(int plane, bool high);
    void AskLimit(int plane, bool high);
    void SwitchSymmetry(int plane);
    void SwitchSlits(int plane);
    void StoreSwitches();

    BLOCK& block;
    int angleShape;
    double acceptance[2] = {0, 0};    // half widths, mrad
    // Of the line at the block, mm and mrad per percent.
    double dispersion[2] = {0, 0}, angularDispersion[2] = {0, 0};
};

// Asks for one number; NoValue as a limit means none.
class TAccLimitDlg : public Dialog {
public:
    enum { Minimum = 6064, Maximum = 6063, Value = 6070, Prompt = 6071 };
    TAccLimitDlg(Host host, double& value, double minimum, double maximum, const std::string& name,
                 const char* unit = "mm");
    void accept() override;

private:
    double& value;
    double minimum, maximum;
};

// Converts both angular acceptances (mrad) to degrees and back.
class TAngleDM_Dlg : public Dialog {
public:
    enum { XMrad = 6065, XDegrees, YMrad, YDegrees };
    TAngleDM_Dlg(Host host, double& x_mrad, double& y_mrad);

private:
    double edited[2];
};
