#pragma once

#include "nucdata/element.h"

#include <vector>

// A nucleus that fissions at an excitation energy.
class FissileNucleus : public Celement {
public:
    FissileNucleus() = default;
    explicit FissileNucleus(const Celement& nucleus, double crossSection_mb = 1, double excitation_MeV = 0)
        : Celement(nucleus), crossSection_mb(crossSection_mb), excitation_MeV(excitation_MeV) {}

    double crossSection_mb = 1;      // of its fission
    double excitation_MeV = 0;
    double width_MeV = 5;            // spread of the excitation energy

    double GetCrossSection() const { return crossSection_mb; }
    double GetEnergy1() const { return excitation_MeV; }
    double GetEnergy2() const { return width_MeV; }

    // k (MeV) of the liquid-drop potential k (n - N/2)^2 against the neutron number n of a fragment.
    double GetLDCurvature() const;
};

// The nuclei and energies that one prefragment stands for when its excitation energy has this standard deviation. They
// share its cross section and have its mean energy. Without a width it stands for itself.
std::vector<FissileNucleus> SpreadOverPrefragments(const FissileNucleus& mean, double width_MeV);

// The fissile nucleus that stands for one region of excitation energies in abrasion-fission.
class AF_FissileNucleus : public FissileNucleus {
public:
    AF_FissileNucleus() = default;
    // The guess that serves until the region is calculated: 0 low, 1 middle, 2 high, 3 electromagnetic.
    AF_FissileNucleus(int region, const Celement& projectile);

    void SetParameters(const Celement& nucleus, double crossSection_mb, double excitation_MeV, double width_MeV);

    bool isDefault = true;
};
