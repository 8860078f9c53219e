#pragma once

#include "nucdata/element.h"
#include "ui/dialog.h"

// How the fragments are calculated that are made in materials behind the target.
class TSecondaryTargetDlg : public Dialog {
public:
    enum {
        Points16 = 12511, Points8, Tertiary = 12521, NoTertiary, Distribution = 12531, Gaussian, Dispersion,
        Accurate = 12540, Fast, Threshold = 12550, Statistics,
        Corner = 12560,    // + 0, 1
        ZMin = 12562, ZMax, NMin, NMax, MakeDefault = 5663
    };
    explicit TSecondaryTargetDlg(Host host);

private:
    QWidget* MethodBox();
    QWidget* RectangleBox();
    void UpdateControls();
    void Preset(std::initializer_list<int> buttons);
    void CmCorner(int corner);
    void StoreAll();

    Celement corners[2];    // of the daughters
};
