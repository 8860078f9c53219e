#pragma once

#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/calcblock.h"
#include "beamline/optics/lineoptics.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "scripteduser.h"
#include "transport/registry.h"
#include "transport/transmission.h"

#include <cmath>

// 48Ca at 140 MeV/u on beryllium, two achromatic halves of two dipoles each with a degrader between them, set on 42S.
// Every dipole images point to point with magnification -1 and a dispersion of 30 mm per percent.
struct Ca48Line {
    static constexpr double Dispersion_mm[4] = {30, -30, -30, 30};
    BLOCK_D* dipoles[4];
    BLOCK_Wedge* wedge;

    explicit Ca48Line(double wedge_mgcm2 = 450)
    {
        Settings() = {};
        Options().EnergyStragShape = 0;    // layers this thick make Gaussians
        Projectile() = Cproj(20, 28, 20, 140, 1, IntensityUnit::pnA);
        Blocks() = BlockList();
        Compound& target = Blocks().Target().material;
        target = Compound(4, 700, ThicknessUnit::MgCm2);
        target.SetDefect(0, true);
        Blocks().Stripper().material.SetThickness(0, ThicknessUnit::MgCm2);
        BeamEmittance() = BEAM(1, 1, 1, 1, 0, 0.07);
        BeamAxisOffset() = BEAM();

        for (int i = 0; i < 4; ++i) {
            if (i == 2) {
                wedge = static_cast<BLOCK_Wedge*>(CreateBlock(BlockKind::Wedge));
                wedge->material = Compound(13, wedge_mgcm2, ThicknessUnit::MgCm2);
                wedge->material.SetDefect(0, true);
            }
            BLOCK_D& d = *static_cast<BLOCK_D*>(CreateBlock(BlockKind::Dipole));
            dipoles[i] = &d;
            d.SetLength(8.75, true);
            d.StoreSEMethod(ElementMode::Section);
            d.matrix.SetUnit();
            for (int k = 0; k < 4; ++k) d.matrix(k, k) = -1;
            d.matrix(0, 5) = Dispersion_mm[i];
            for (BLOCK_Component& plane : d.planes) plane.slits.SetUsed(false);
        }
        SetSlit(*dipoles[1], 30);
        SetSlit(*dipoles[3], 5);
        ResultColumns().InitTable();
        AssignChargeSections();
        SettingFragment().SetBareZN(16, 26);
        RecalculateOptics();
        TuneForSettingFragment();
        if (wedge_mgcm2 > 0) MakeAchromatic();
    }

    // A slope that leaves the setting fragment with the relative momentum deviation it had before the degrader, or with
    // this part of it: 0 is monochromatic.
    void MakeAchromatic(double part = 1)
    {
        wedge->SetProfileMode(WedgeProfile::Wedge);
        const Celement fragment = SettingFragment();
        const double p0 = MomentumFromBrho(dipoles[1]->GetBrho(), fragment.GetZ());
        const auto behind = [&](double percent) {
            const double E = EnergyFromMomentum(fragment, p0 * (1 + 0.01 * percent));
            const double thickness = wedge->GetThicknessAt(-60 * percent, 0);
            return MomentumFromEnergy(fragment, GetEnergyAfterLayer(fragment, E, wedge->material, thickness));
        };
        double low = -50, high = 50;    // mrad
        for (int i = 0; i < 50; ++i) {
            wedge->SetAngle((low + high) / 2);
            const double kept = (behind(0.3) - behind(-0.3)) / behind(0) / 0.006;
            (kept > part ? high : low) = wedge->GetAngle();    // a thicker layer for the fast ones, at lower positions
        }
        TuneForSettingFragment();
    }

    static void SetSlit(BLOCK& block, double half_mm)
    {
        block.planes[0].slits.SetSlits(-half_mm, half_mm, true);
        block.planes[0].slits.SetUsed(true);
    }

    static Ccalc Transmit(int Z, int N, bool store = true)
    {
        Ccalc record(Creglage(Z, N));
        TransmitNucleus(record, {.store = store});
        return record;
    }
};
