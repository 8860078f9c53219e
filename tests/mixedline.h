#pragma once

#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocks/block_sol.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/blocks/block_wien.h"
#include "beamline/calcblock.h"
#include "examplesetup.h"

// Lines for the tests and timings of scans and of the optics.

template <class Block>
Block& AddBlock(BlockKind kind, BLOCK* after = nullptr)
{
    return static_cast<Block&>(*CreateBlock(kind, {}, after));
}

inline BLOCK_Drift& AddDrift(double length_m)
{
    auto& drift = AddBlock<BLOCK_Drift>(BlockKind::Drift);
    drift.SetLength(length_m);
    return drift;
}

inline BLOCK_Drift& AddQuadrupole(double length_m, double field_kG, AutoUpdate update = AutoUpdate::KeepField)
{
    BLOCK_Drift& quadrupole = AddDrift(length_m);
    quadrupole.quadField_kG = field_kG;
    quadrupole.automatic = update;
    quadrupole.SetElementType(DriftMode::Multipole);
    quadrupole.UpdateLengthFromType();
    quadrupole.UpdateMatrix(true);
    return quadrupole;
}

// The element of row and column, counted from 1, shall have this value at the present end of the line.
inline BLOCK_Fit& AddConstraint(int row, int column, double value)
{
    auto& constraint = AddBlock<BLOCK_Fit>(BlockKind::Fit);
    constraint.constraint = 6 * (row - 1) + column - 1;
    constraint.value = value;
    return constraint;
}

// After blocks were added or deleted.
inline void TuneNewLine()
{
    AssignChargeSections();
    SettingFragment().SetChargesFromStrippers();
    ResultColumns().Rebuild();
    WorkCalc().ResizeResults();
    RecalculateOptics();
    TuneForSettingFragment();
}

// The example, and behind it one of every block whose fields follow the tuning.
inline void BuildMixedLine()
{
    OpenExample();
    AddQuadrupole(0.3, 1, AutoUpdate::KeepField);
    AddQuadrupole(0.3, -1, AutoUpdate::KeepMatrix);
    CreateBlock(BlockKind::Wien);
    CreateBlock(BlockKind::Solenoid);
    CreateBlock(BlockKind::RFsepar);
    AddBlock<BLOCK_GFS>(BlockKind::GasFS).SetPressure(1);
    for (BLOCK* b = FindBlockOfKind(BlockKind::Wien, 1); b; b = b->GetNext())
        for (BLOCK_Component& plane : b->planes) plane.slits.Disable();
    TuneNewLine();
}

// Behind one dipole without optics, two triplets that shall image both planes with magnification -1.
inline void BuildSixQuadrupoles()
{
    OpenExample();
    while (Blocks().Last() != FindFirstTuned()) DeleteBlock(Blocks().Last());
    static_cast<BLOCK_Optic*>(Blocks().Last())->matrix.SetUnit();
    for (const double field_kG : {3.0, -5.0, 3.5, 3.0, -4.5, 3.0}) {
        AddDrift(1);
        AddQuadrupole(0.4, field_kG).bFit.use = 1;
    }
    AddDrift(1);
    for (const int row : {1, 3}) {
        AddConstraint(row, row, -1);
        AddConstraint(row, row + 1, 0);
        AddConstraint(row + 1, row, 0);
    }
    TuneNewLine();
}
