#pragma once

#include "windows/choosers/cnsdlg.h"

// The masses of an atom, its ion and its bare nucleus, and the shells and ionisation energies of all its charge states.
// Modeless.
class TIonisationCalculDlg : public TCN1Dlg {
public:
    enum {
        Title = 100, List, Link, IonHeading,
        Shells = 110, Binding = 120, Mass = 130, MassInGeV = 140    // + 0 the atom, 1 the ion, 2 the nucleus
    };
    explicit TIonisationCalculDlg(Host host);
    void accept() override { CheckNucleus(); }

private:
    void CheckNucleus(bool refuse = false) override;
    QWidget* MassBox();
    void FillList();

    int listedZ = 0;
};
