#pragma once

#include "evaporation/excitednucleus.h"
#include "ui/dialog.h"

// Makes an initial set for the evaporation calculator by the pick-up model. What is typed holds at once.
class TPickupDlg : public Dialog {
public:
    enum {
        Calculate = Ok, Abrasion = 18640, Pickup, Start, Width, Lambda, Total, TotalLabel,
        Count = 18652, Sum = 18654, FirstMode = 18660, Geometrical = 18665, Manual,
        FileName = 1644, Save, View = 5965, PlotCrossSections = 5864, PlotEnergies, MakeDefault = 10519
    };
    explicit TPickupDlg(Host host);
    void accept() override;    // calculates

private:
    QWidget* NumberCell(int id, double& value);
    void Invalidate();
    void Refresh();
    void CmSave();

    double total_mb = 100;
    std::vector<ExcitedNucleus> nuclei;
    std::string text;          // of their file; empty: not calculated
    bool saved = false;        // it is in the file
    bool written;              // there is a file
};
