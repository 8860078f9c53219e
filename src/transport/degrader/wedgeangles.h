#pragma once

// The slope of a wedge in a dispersive plane. With the achromatic one the setting fragment arrives at a later block in
// one spot whatever its momentum; with the monochromatic one all its ions leave the wedge with one energy.
//
//     BLOCK_Wedge_Dlg data(wedge);
//     data.FindUpstreamSlitLimits();
//     data.targetBlock = wedge.FindTargetBlock();
//     wedge.SetAngle(CalcDispersivePlaneOptics(data).achromatic_mrad);      // unless it is NoValue

#include "beamline/blocks/block_wedge.h"
#include "plotdata/contents/curveset.h"

struct RunMonitor;

struct DegraderAngles {
    double achromatic_mrad = NoValue, monochromatic_mrad = NoValue;    // NoValue: not found

    double For(ProfileAim aim) const { return aim == ProfileAim::Achromatic ? achromatic_mrad : monochromatic_mrad; }
};

// From ranges, the first-order optics and the layers up to data.targetBlock. It needs slits and a dispersion at the wedge.
DegraderAngles CalcDispersivePlaneOptics(const BLOCK_Wedge_Dlg& data);

// Against the angle (mrad); NoValue where nothing is transmitted.
struct WedgeAngleScan {
    Curve positionWidth{" "};          // mm, one sigma
    Curve energyWidth{" "};            // MeV/u
    Curve reducedDispersion{" "};      // mm/%
    Curve positionPerMomentum{" "};    // mm per MeV/c
    DegraderAngles angles;             // at the smallest widths
    bool transmitted = false;          // at any angle
    bool stopped = false;              // by the user; then there are no angles
};

// By transmitting the setting fragment to data.targetBlock for evenly spaced angles over the allowed range, and for
// some more around the two minima.
WedgeAngleScan ScanWedgeAngles(const BLOCK_Wedge_Dlg& data, int intervals, RunMonitor& monitor);

// Where the flanks of a V-shaped curve meet; points of NoValue are left out. NoValue when the smallest value lies at an
// end or a flank runs the wrong way.
double LocateMinimum(const Curve& curve);

// The thickness (mg/cm2 along the beam) that brings the setting fragment from the tuned block before the wedge to the
// one behind it, as both are set now.
double CalcThicknessFromNeighbours(const BLOCK_Wedge_Dlg& data);
