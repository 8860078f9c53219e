#pragma once

// What a foil makes of the beam, by the depth of the reaction: the beam slows down before it, the product behind it. Each
// depth has its own momenta and its own way out.

#include "beamline/block.h"
#include "nucdata/matter/range.h"

#include <functional>
#include <vector>

class Celement;
class Compound;

// Of the ions that a foil receives.
struct ArrivingIons {
    double energy_MeVu = 0;
    double spread_mgcm2 = 0;    // one sigma of their ranges in the foil
};

// Around the most likely momentum (MeV/c): one sigma down and up from there, and the slope of a tail to low momenta.
struct MomentumShape {
    double peak = 0, down = 0, up = 0, tail = 0;

    double GetDensity(double momentum) const;
    void Widen(double sigma);
    // By what ions lose more or less than others on their way.
    void AddStraggling(double sigma);
};

class ProductsByDepth {
public:
    // All depths of the foil make as much of the product. The reaction tells its momenta by the energy of the beam (MeV/u).
    void Make(const Celement& beam, const Celement& product, const Compound& foil, ArrivingIons arriving,
              const std::function<MomentumShape(double)>& reaction);
    // Ions that cross the foil whole.
    void Send(const Celement& ion, const Compound& foil, ArrivingIons arriving);

    // A layer behind the foil.
    void Cross(const Celement& product, const Compound& layer);

    // Behind all matter: where nearly all momenta lie (MeV/c). From 0 on when some ions stop, and 0 to 0 when all do.
    DoubleRange GetMomenta() const;
    // Adds "weight" ions, less those that stop, as numbers per MeV/c.
    void AddTo(distribution& momenta, double weight) const;

    struct Depth {
        double depth_mgcm2 = 0, rest_mgcm2 = 0;    // before the reaction and behind it
        double arriving_MeVu = 0;                  // the beam; 0: it has stopped
        double made_MeVu = 0, behind_MeVu = 0;     // the product, at its peak; behind the foil
        MomentumShape made;                        // with what all of the way adds
        double selected = 1;                       // part that counts
    };
    // Evenly from one end to the other of the part from which products get out, and a little beyond.
    const std::vector<Depth>& GetDepths() const { return depths; }
    void Select(int i, double part) { depths[i].selected = part; }
    DoubleRange GetOpenDepths() const { return open; }    // that part, mg/cm2

private:
    double MomentumOf(double energy_MeVu) const;
    double EnergyOf(double momentum_MeVc) const;
    double GetRangeBehindFoil(double leaving_MeVc) const;
    double GetMomentumMade(double rangeBehindFoil, double rest_mgcm2) const;
    void SpreadBy(Depth& at, double rangeBehindFoil, double sigma_mgcm2, bool straggling) const;

    double mass_u = 1;
    IonRange ranges;
    std::vector<Depth> depths;
    DoubleRange open;
    double part = 1;    // of the foil that "depths" cover
    struct {
        bool exists = false;
        IonRange ranges;
        double thickness_mgcm2 = 0;
    } layer;    // behind the foil
    mutable std::vector<double> rangesBehindFoil, made;    // of the points of a spectrum
};
