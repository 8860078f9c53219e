#pragma once

#include "platform/options.h"
#include "ui/dialog.h"

class TColorControl;

// How the scheme of the spectrometer is drawn.
class TSchemeOptDlg : public Dialog {
public:
    enum {
        InitialAngle = 648, Width = 1639, Height = 1640, MakeDefault = 5663, Margin = 5664, Kind = 5665, Swatch = 5666,
        Grey = 5671
    };
    TSchemeOptDlg(Host host, SchemeOptions& options);

private:
    void ShowKindColour();

    SchemeOptions edited;
    TColorControl* swatch;
};
