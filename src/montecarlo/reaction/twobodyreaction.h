#pragma once

#include "montecarlo/rays/raytables.h"
#include "montecarlo/reaction/rayreaction.h"
#include "reactions/reactioncinematique.h"
#include "transport/breakup.h"

#include <optional>

class MatrixKinem;

constexpr bool IsTwoBodyMechanism(int mechanism) { return mechanism >= 2 && mechanism <= 7; }

// Finds the fission or two-body reaction that makes the nucleus from the beam by the mechanism. False when it has no
// partner, or the energy does not suffice.
bool PrepareFissionKinematics(MatrixKinem& kinematics, const Celement& nucleus, int mechanism);

// Fission and two-body reactions, by the mechanism of the options: the fragment leaves at a drawn centre-of-mass angle.
class TwoBodyReaction : public RayReaction {
public:
    TwoBodyReaction(const Celement& fragment, BeamEnergies energies);
    bool React(Ray& ray, RayRandom& random) override;    // always false for a fragment without a partner

private:
    std::optional<ReactionCinematique> reaction;
    std::optional<SampledDensity> userAngles;    // degrees
    EvenTable breakupOverBeam;                   // energy per nucleon of what breaks up, against that of the beam
    double excitation_MeV[2] = {}, excitationSigma_MeV = 0;
    bool solvedAtMiddle;
};
