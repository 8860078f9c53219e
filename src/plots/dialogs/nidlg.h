#pragma once

#include "ui/dialog.h"

// What the plot of the excitation functions of fission fragments shows.
// showMode: 0 final results, 1 also the steps before. isotopes: how many, 0 for all of the element.
class T_NI_Dlg : public Dialog {
public:
    enum { Fragment = 11340, FinalResults = 11342, Intermediate, AllIsotopes = 11345, UsersNumber, Count };
    T_NI_Dlg(Host host, int& showMode, int& isotopes);

private:
    void UpdateChoices();
};
