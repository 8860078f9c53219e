#pragma once

#include "ui/dialog.h"

// A quantity with its units, each as a multiple of the first one.
struct UnitFamily {
    const char* name;
    std::vector<std::pair<const char*, double>> units;
};
const std::vector<UnitFamily>& UnitFamilies();

// Converts a value from one unit into all others of its kind.
class TUnitsDlg : public Dialog {
public:
    enum { Quantity = 10, FirstValue = 100, FirstUnit = 200, MostUnits = 10 };
    explicit TUnitsDlg(Host host);

private:
    void ShowUnits();
    void Convert(int from);
    const UnitFamily& Family() const { return UnitFamilies()[Chosen(Quantity)]; }
};
