/*
 * Ties the cells for field, coil and tuning to a solenoid block, with the base class calling back
 * through the overrides when the reference row, the energy or the matrix is concerned.
 */
#pragma once

#include "beamline/blocks/block_sol.h"
#include "dialogs/optics/dob.h"

// Solenoid of the beam line: field, coil, and the quantity that tuning makes smallest.
class TSolDlg : public TDOB {
public:
    enum {
        TuningBlock = 102, FirstMean = 2850, FirstSigma = 2860, Method = 2870, FieldIntegral = 2871, Ratio = 2872,
        SoftEdges = 14794, BlockLength = 14857, CoilLength = 14865, EffectiveRadius = 14866, FirstHalf = 14867,
        SecondHalf = 14868, FieldConstant = 14875, FieldScale = 14876, TuningPlot = 14886, TuningParameter = 14887,
        GlobalMatrix = 14888, NonDrift = 14889, PositiveField = 14891, NegativeField = 14892, TwinSol = 19977
    };
    static constexpr char CoilTooLong[] = "Check geometry consistency!\n\nCells: 1st and 2nd halfs,\n vs. Coil lengths",
                          CoilTooLongCaption[] = "Error is the Solenoid Geometry!";
    TSolDlg(Host host, BLOCK_Sol& block);

private:
    QWidget* FieldBox();
    QWidget* GeometryBox();
    QWidget* BeamBox();
    QWidget* TuningBox();
    Live OfCoil(Live value);
    void FollowCoil();
    void CmTwinSol();

    void UpdateControls() override;
    // The row picked as reference, B or I, is kept in the coil itself.
    void UpdateReferenceRow() override { coil.fieldMode = selectedRow; }
    void CalcFromSettingFragment() override { magnet.SetEnergy(beam.momentum); }
    bool CmOpticalMatrix() override;
    bool MayAccept() override;

    BLOCK_Sol& magnet;
    // Refers to the solenoid inside `magnet`, so edits reach the block directly.
    o_solenoid& coil;
    // Filled by BeamBox; CalcFromSettingFragment tunes to its momentum.
    BLOCK_Sol::Incoming beam;
};
