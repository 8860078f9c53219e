#pragma once

#include "nucdata/compound.h"
#include "numerics/distribution/distribution2p.h"
#include "reactions/reactioncinematique.h"

#include <optional>

// Choices for the picture of one outgoing fragment. Kept while the program runs.
struct MonteCarloFissionSettings {
    enum Quantities {
        VzVx, VzVxy, AxAy, VzPhi, VzAx, VzAy, EA, EAx, EAy,    // laboratory: cm/ns, mrad, MeV/u, azimuth in degrees
        CmVzVx, CmAPhi, CmAxAy                                 // centre of mass: cm/ns, degrees
    };
    int plotKind = EAx;
    double acceptanceX_mrad = 3000, acceptanceY_mrad = 3000;   // half widths, and how blurred their edges are
    double energySpread_MeVu = 0;                              // of the beam
    double energyStraggling_MeVu = 0.1;                        // behind the reaction
    double varianceX_mrad = 0.5, varianceY_mrad = 0.5;
    double beamAngleX_mrad = 0, beamAngleY_mrad = 0;
    double settingEnergy_MeVu = 0;
    double energyAcceptance_percent = 1000;
    int acceptanceShape = 1;                                   // 0 ellipse, 1 rectangle
    int useTargetThickness = 0;
    int excitationSource = 0;                                  // 0 systematics, 1 as set in the calculator
    int fragmentChoice = 0;                                    // 0 the excited fragment, 1 the final one
    int status = 0;                                            // 1 once the user has confirmed them
    double emissionEnergy_MeVu = 0, emissionAngle_mrad = 0;    // broadening by the evaporated particles
};
MonteCarloFissionSettings& FragmentPlotSettings();             // of this document
inline void InitMonteCarloFissionSettings() { FragmentPlotSettings() = {}; }

// Draws fragments of a two-body reaction or a break-up, one event at a time.
class MonteCarloFissionPlot {
public:
    // The energy is that of the beam (MeV/u). Isotropic without a distribution of centre-of-mass angles (degrees).
    MonteCarloFissionPlot(const ReactionCinematique& reaction, const MonteCarloFissionSettings& settings, double energy_MeVu,
                          const Compound* target = nullptr, const distribution* perTheta = nullptr);

    // The two quantities of one event. Below 0 there is none: -1 settings not confirmed, -2 not possible or stopped in the
    // target, -3 outside the angular acceptance, -4 outside that of the energy.
    int FillAngularPlot(double& x, double& y);

    double xLow = 0, xHigh = 1, yLow = 0, yHigh = 1;           // where the events lie

private:
    struct Flight;
    bool PrepareBeam(double& rest_mgcm2);
    int LeaveTarget(Flight& fragment, double rest_mgcm2) const;

    ReactionCinematique reaction;
    MonteCarloFissionSettings settings;
    double energy_MeVu;
    std::optional<Compound> target;
    std::optional<distribution2P> angles;
    Celement final;
    double emissionSlope;                                      // tangent of the broadening of the angle
};
