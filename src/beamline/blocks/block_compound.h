#pragma once

// Blocks that are a layer of matter: target, strippers, detectors, degraders, Faraday cups.

#include "beamline/block.h"
#include "nucdata/compound.h"
#include "nucdata/distrfour.h"
#include "plotdata/calibration.h"

class BLOCK_Compound : public BLOCK {
public:
    Compound material;

    // Transmission of the present ion through the matter.
    double unreactedFactor = 1;    // without a nuclear reaction
    double chargeFactor = 1;       // in the charge state selected behind it
    double unstoppedFactor = 1;

    // mg/cm2 along the beam at a position across the block (mm). Without y the position counts in the plane in which
    // the layer varies.
    virtual double GetThicknessAt(double x_mm, double y_mm = NoValue) const;

    // The charge states behind this material are used by the calculations.
    bool GetUseForChargeStates() const { return useForChargeStates; }
    void SetUseForChargeStates(int value) { useForChargeStates = value > 0; }

    double GetTransmission(double* row = nullptr) const override;
    void ResetTransmission() override;

protected:
    BLOCK_Compound(BlockKind kind, int Z);

private:
    bool useForChargeStates = true;
};

class BLOCK_Compound_CS : public BLOCK_Compound {
public:
    double reactionScale = 1;    // times the atoms of the material in the calculation of reactions

    double GetThickness() const { return material.GetEntry3(); }    // mg/cm2 along the beam
    // Reactions in this material are calculated.
    bool IsProductionTarget() const { return productionTarget; }
    void SetProductionTarget(bool on) { productionTarget = on; }

protected:
    using BLOCK_Compound::BLOCK_Compound;

private:
    bool productionTarget = false;
};

// Position and angle of the fragment behind the target in one plane, and what later cuts leave of each part.
struct BLOCK_Cible_Component {
    double meanPosition_mm = 0, meanAngle_mrad = 0;
    distribution currS{0, 1, -1}, currA{0, 1, -1};
};

// The production target. What carries the present fragment down the line hangs on it as BlockUser::Transport.
class BLOCK_Cible : public BLOCK_Compound_CS {
public:
    BLOCK_Cible();

    BLOCK_Cible_Component components[2];    // X, Y
    distrFour current;                      // the present fragment behind the target, and on its way down the line
    distrFour entry;                        // the same at the entrance of the present block
    LossCounters gateLosses[4];             // of the gates of a Monte Carlo run

    void CopyFourDistributions() { entry = current; }

    double GetReactionFactor() const { return reactionFactor; }    // gain by secondary reactions, never 0
    void SetReactionFactor(double factor);

    double GetTransmission(double* row = nullptr) const override;
    void ResetTransmission() override;
    void ResetDistributions() override;

private:
    double reactionFactor = 1;
};

class BLOCK_Stripper : public BLOCK_Compound_CS {
public:
    BLOCK_Stripper();
};

// A material or detector.
class BLOCK_M : public BLOCK_Compound_CS {
public:
    BLOCK_M() : BLOCK_M(BlockKind::Material, 14) {}

    Calibration calibrTime{"ns"}, calibrEnergy{"MeV"}, calibrX{"mm"}, calibrY{"mm"};

protected:
    BLOCK_M(BlockKind kind, int Z) : BLOCK_Compound_CS(kind, Z) {}
};

// A Faraday cup ends the line: a block of tungsten in which every ion stops.
class BLOCK_FC : public BLOCK_M {
public:
    BLOCK_FC();
    double GetTransmission(double* row = nullptr) const override;
};
