#pragma once

#include "evaporation/excitednucleus.h"

#include <string>
#include <vector>

// The projectile loses nucleons of one kind and picks up others from the target while it passes. What comes out is an
// initial set for the evaporation calculator.

enum class PickupMode { Proton = 1, Neutron = 2, Both = 3 };

struct PickupChannel {
    int dN, dZ;                   // against the projectile; negative: abraded
    double abrasionFactor = 0;    // chance that the abraded nucleons are these
    double pickupFactor = 0;      // the same for those from the target
    double poissonFactor = 0;     // chance to pick up so many
    double weight = 0;            // their product
    double crossSection_mb = 0;
    double lower_MeV = 0, upper_MeV = 0;    // excitation energies at half maximum
};

// One to five nucleons of the chosen kind picked up, and from ten less to ten more of the other.
std::vector<PickupChannel> MakePickupChannels(PickupMode mode);

// The beam on the first element of the target, with the pick-up options. Unless those ask for geometrical cross
// sections, the channels share the total by their weights.
std::vector<PickupChannel> PickupModel(double total_mb);

// The channels with a cross section, as nuclei and as the text of a ".csev" file.
std::vector<ExcitedNucleus> GetPickupSet(const std::vector<PickupChannel>& channels);
std::string MakePickupFileText(const std::vector<ExcitedNucleus>& nuclei, double total_mb);
