#pragma once

#include "beamline/blocks/block_optic.h"

// A pole face: its curvature and its rotation against the sector edge.
struct DipoleFace {
    double curvature = 0;    // 1/m
    double angle_deg = 0;
    void Clear() { *this = {}; }
};

// Magnetic dipole. It selects ions by their rigidity; its map follows from body and pole faces in second order.
class BLOCK_D : public BLOCK_Optic {
public:
    BLOCK_D() : BLOCK_D(BlockKind::Dipole) {}

    double radius_m = 3;
    double angle_deg = 45;              // the sign gives the direction of the bend
    DipoleFace entrance, exit;
    bool useEntranceFace = true, useExitFace = true;
    bool calculateSecondOrder = true;
    double n = 0;                       // field index
    double beta = 0;                    // second-order field coefficient
    double halfGap_cm = 0;
    double K1 = 0.7, K2 = 4.4;          // integrals over the fringe field

    double GetBRead() const { return radius_m > 0 ? GetBrho() / radius_m : 0; }    // T
    double GetArcLength() const;        // m; the length of the block in element mode
    void CalcMatrix(bool secondOrder);  // body and faces, in cm; the working units come with UpdateCumulative
    virtual double GetSelectedBeta(const Creglage& ion) const;

    double CalcEnergyAt(const Creglage& ion, double energy_MeVu = -1, bool searchDownstream = false) const override;
    bool UpdateMatrix(bool onlyWhenPermitted = false) override;
    void SetCalculatedMatrix(ElementMode mode) override;
    void SetEnergy(double momentum) override;
    void SetBrho(double brho_Tm) override;
    double GetBrho() const override { return brho_Tm; }

protected:
    explicit BLOCK_D(BlockKind kind);
    double OwnLength() const override;

    double brho_Tm = 2;
};

// A dipole on a platform, between two straight legs. Radius and angle follow from the geometry.
class BLOCK_D6 : public BLOCK_D, public ClassCalculateForBlock {
public:
    BLOCK_D6();

    double L1_m = 0.4, L2_m = 0.4;
    double inclination_deg = 5;
    double minAngle_deg = 0, maxAngle_deg = 25;    // of the search for compensation
    int faceShape = 1;                             // 0 rectangle, 1 circle
    int paramToMinimize = 2;

    void UpdateGeometry();

    void SetCalculatedMatrix(ElementMode) override {}
};
