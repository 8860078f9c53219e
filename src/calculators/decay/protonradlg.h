#pragma once

#include "calculators/decay/decaydialog.h"

// Widths and half-lives for the emission of one and two protons.
class TProtonRADlg : public DecayDialog {
public:
    enum {
        FirstSeparation = 7270,    // S1p, S2p, and both with the barrier
        Orbital = 7281, Configuration, Shells,
        Width1p = 7300, HalfLife1p = 7310, Width2p = 7320, HalfLife2p = 7330,    // + L
        Bound2p = 7346, Unbound2p, Momentum1p = 7350, Momentum2p, FinalUnit, Final, Use
    };
    explicit TProtonRADlg(Host host);

private:
    QComboBox* LiveList(int id, const std::vector<std::string>& lines, int& setting);
    QWidget* WidthBox(const char* title, int firstWidth, int bound);
    void ShowWidths(int protons, int firstWidth, int barrierClass, double separation_MeV);
    void OnNucleusValid() override;
};
