#pragma once

#include "transport/calculatednucleus.h"
#include "windows/listshowwindow.h"

#include <vector>

// Everything known of one nucleus: rates and transmissions of all its calculated charge states block by block, masses,
// decay, cross sections, isomers. It shows the state in which it was opened.
//
//     (new TShowCalc(host, nucleus, TShowCalc::AfterCalculation))->show();
class TShowCalc : public TListShowWindow {
public:
    enum Mode {
        AfterCalculation = 0,    // calculates the nucleus itself when that has not been done
        ViewOnly = 1
    };
    TShowCalc(Host host, const Celement& nucleus, Mode mode);

private:
    void AddButtons(Mode mode, const Celement& nucleus, bool isCalculated);
};

// The report of the window, a row each.
struct IsotopeReport {
    Celement nucleus;
    bool viewOnly = false;
    std::vector<const Ccalc*> entries;    // of the nucleus, the highest charge states first
    Ccalc empty;                          // stands for them when the nucleus is not calculated
    bool calculated = false;

    IsotopeReport(const Celement& nucleus, bool viewOnly);
    std::vector<std::string> MakeRows() const;
};
