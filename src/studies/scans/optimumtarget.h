#pragma once

#include "nucdata/compound.h"
#include "nucdata/reglage.h"
#include "platform/novalue.h"
#include "studies/scans/scanchoices.h"
#include "studies/scans/scantable.h"

// The rate of a fragment against the thickness of the target, or against its inclination. A thicker target makes more
// fragments, but spreads their momenta beyond the acceptance and in the end stops them.

class BLOCK_Optic;
struct RunMonitor;

struct OptimumTargetSettings {
    Creglage fragment;
    OptimalTargetChoice choice = {};    // with the search for charge states the thickness is that for bare ions
    BLOCK_Optic* kept = nullptr;        // keeps its setting; without one the line is tuned at every point
    bool angleVaries = false;
    bool thirdStep = false;             // the scan once more, with the charge states that the search found
};

struct OptimumTarget {
    enum Quantity {
        Setting, All, SettingSecondary, AllSecondary,             // pps, in the order of the searching modes
        XAngle, YAngle, XSpace, YSpace, Dead, React, Second,      // percent
        FirstBrho, LastBrho,                                      // Tm
        Energy, EnergySpread,                                     // MeV/u, behind the stripper
        CrossSection,                                             // mb
        QuantityCount
    };
    OptimumTargetSettings settings;
    ScanTable table;                  // against mg/cm2 or degrees; with more points at a narrow peak
    int searched = Setting;           // the rate whose maximum is the optimum
    double optimum = NoValue;         // none without any rate
    Compound target, stripper;        // at the optimum
    bool noPrimaryCrossSection = false;    // only secondary reactions make the fragment
    bool stopped = false;
    std::string captions[2];          // of the line at the optimum

    Creglage bestCharges;             // by the search for charge states, at the optimum
    double bestChargesRate_pps = 0;   // 0: there was no search, or nothing arrives

    double GetThickness() const { return HasValue(optimum) ? target.GetEntry3() : NoValue; }    // mg/cm2 along the beam
};

OptimumTarget FindOptimumTarget(const OptimumTargetSettings& settings, RunMonitor& monitor);

Plot MakeRatePlot(const OptimumTarget& scan);
Plot MakeTransmissionPlot(const OptimumTarget& scan);
Plot MakeCrossSectionPlot(const OptimumTarget& scan);
