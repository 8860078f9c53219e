#pragma once

#include "studies/distributions/blockplot.h"

// What the panes of every kind of plot at a block show.

enum class PaneSource {
    AngleBefore, Angle,                     // behind the block before, and behind this one
    PositionBefore, Uncut, Cut,
    MomentumBefore, Entrance, Exit,
    Component,                              // of the set of distributions that walks along the line
    SetIntensity,                           // its intensity against the energy
    KinematicEnergy, KinematicBase, KinematicSpread, KinematicAngle    // of fission fragments
};

// What is on the x axis. Momenta are converted to those from Momentum on.
enum class PaneQuantity { Angle, Position, Momentum, Energy, TKE, Brho, Erho, Debug, FissionEnergy, FissionAngle };

// How far into the block the ions are counted.
enum class PaneRate { Arriving, Accepted, BehindSlits, Leaving };

enum class PaneMarker { None, Acceptance, Slits, Rigidity };

struct PaneRule {
    static constexpr int Dispersive = 2, OfWedge = 3;    // planes that the line decides

    const char* title;
    PaneSource source;
    int plane;              // 0 x, 1 y; of PaneSource::Component its number
    PaneQuantity quantity;
    PaneRate rate = PaneRate::Arriving;
    PaneMarker marker = PaneMarker::None;
    bool share = false;     // the legends tell how much passes the slits, or for angles the acceptance, of the plane
    const char* yTitle = "";    // of debug panes
};

struct BlockPlotRule {
    const char* suffix;     // of the title
    std::vector<PaneRule> panes;
};

const BlockPlotRule& GetBlockPlotRule(BlockPlotKind kind);

// Without slits the middle one of three panes shows nothing new and leaves its room to the others.
PanePlace GetPanePlace(int pane, int count, bool slits);
