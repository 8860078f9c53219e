#pragma once

#include "nucdata/reglage.h"
#include "windows/lists/listshowwindow.h"

// Everything known of one nucleus (isotopereport.h), and buttons that open it in other dialogs and in web pages. It shows
// the state in which it was opened.
//
//     (new TShowCalc(host, nucleus, TShowCalc::AfterCalculation))->show();
class TShowCalc : public TListShowWindow {
public:
    enum Mode { AfterCalculation = 0, ViewOnly = 1 };
    enum {
        TransmissionAnalysis = 14320, Databases = 12052, DecayAnalysis = 12837, BranchingRatio = 12838,
        ElementData = 14324, NuclideData = 14323, NuclideInfo = 14325, NuclideTable = 12044, Chemistry = 14319,
        IsomerPicture = 12040, IsomerDatabase = 14322, Discovery = 12051
    };
    TShowCalc(Host host, const Celement& nucleus, Mode mode);

private:
    void AddButtons(const Celement& nucleus, const Creglage* analysed);
    void AddCommand(int id, const char* text, const Celement& nucleus, int command);
};

// Opens the transmission statistics of one calculated nucleus. Set by the folder of that dialog; until then the button
// is grey.
std::function<void(Host, const Creglage&)>& TransmissionStatistics();
