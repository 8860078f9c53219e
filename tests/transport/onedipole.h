#pragma once

#include "ca48line.h"
#include "nucdata/collision/fusioncompound.h"

// A thin target, and a dipole with 30 mm per percent.
struct OneDipole {
    BLOCK_D* dipole;

    OneDipole(int mechanism, const Cproj& beam, const Compound& target)
    {
        Settings() = {};
        Options().EnergyStragShape = 0;
        Options().mechanism = mechanism;
        Projectile() = beam;
        Blocks() = BlockList();
        Blocks().Target().material = target;
        Blocks().Target().material.SetDefect(0, true);
        FusionCompound().Set(beam, target);
        Blocks().Stripper().material.SetThickness(0, ThicknessUnit::MgCm2);
        BeamEmittance() = BEAM(0.1, 0.1, 0.1, 0.1, 0, 0.01);
        BeamAxisOffset() = BEAM();
        dipole = static_cast<BLOCK_D*>(CreateBlock(BlockKind::Dipole));
        dipole->SetLength(8.75, true);
        dipole->StoreSEMethod(ElementMode::Section);
        dipole->matrix.SetUnit();
        for (int k = 0; k < 4; ++k) dipole->matrix(k, k) = -1;
        dipole->matrix(0, 5) = 30;
        dipole->acceptanceShape = 0;
        for (BLOCK_Component& plane : dipole->planes) plane.slits.SetUsed(false);
        ResultColumns().InitTable();
        AssignChargeSections();
        RecalculateOptics();
    }

    static Ccalc Transmit(int Z, int N)
    {
        SettingFragment().SetBareZN(Z, N);
        TuneForSettingFragment();
        Ccalc record(Creglage(Z, N));
        record.SetResultsToOne();
        TransmitNucleus(record, {.store = true, .keepAllRates = true});
        return record;
    }
};
