#pragma once

#include "nucdata/element.h"

class Fireball;

// From which prefragment a fragment most likely comes.
struct PrefragmentSearch {
    Celement last;                   // integer neighbours of the mean prefragment: the lighter one,
    Celement previous;               // and the one before it in the chain
    double finalMass = 0;            // mean prefragment mass
    double excitation_MeV = 0;
    double probability = 0;          // that the collision makes it
    double correctedProbability = 0; // and that it decays to the fragment
};

// Method 0 goes along the N/Z of the beam, 1 from the fragment up through its likeliest parents, -1 takes the settings.
PrefragmentSearch PrefragmentExcitationDistributions(const Fireball& geometry, const Celement& fragment,
                                                     int method = -1);
