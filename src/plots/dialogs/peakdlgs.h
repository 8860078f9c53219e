#pragma once

#include "plotdata/contents/peakmap.h"
#include "ui/dialog.h"

// Up to how many sigmas the rings of the peaks reach, 1 to 4.
class TSigmaDlg : public Dialog {
public:
    enum { OneSigma = 5811 };
    TSigmaDlg(Host host, int& rings);

private:
    int place;
};

// Which rate the peaks of an identification plot show.
class TGammaPlotDlg : public Dialog {
public:
    enum { Fragments = 5830, WithIsomericGamma, WithAnyGamma };
    TGammaPlotDlg(Host host, PeakValue& which);
};

// A peak found in a spectrum.
class TEditPeakDlg : public Dialog {
public:
    enum { PeakNumber = 11310, Available, Name };
    TEditPeakDlg(Host host, MapPeak& peak);
};
