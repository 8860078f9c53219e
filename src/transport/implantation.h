#pragma once

#include "numerics/distribution/distribution.h"

#include <vector>

class BLOCK_Compound;
class Ccalc;
class Celement;
class Compound;

// Where ions come to rest in a layer. Reactions in that layer are left out.

enum class StragglingMethod {
    Convolution = 0,    // one width of the ranges, that at the middle of the spectrum
    SumOfGaussians      // each energy with its own
};
StragglingMethod& StragglingImplementation();    // as chosen in the range optimiser

// The depths at which the ions of a spectrum would stop in an endless layer, in the unit of its thickness.
class ImplantationDepths {
public:
    ImplantationDepths() = default;    // no ions
    ImplantationDepths(const Celement& ion, const distribution& momentum_MeVc, const Compound& layer, StragglingMethod);

    double GetFractionBelow(double depth) const;
    double GetDensity(double depth) const;    // per unit of depth; the integral over all depths is 1
    double GetLowest() const;                 // between them lie practically all; never below 0
    double GetHighest() const;

private:
    struct Slice {
        double share, range, sigma;
    };
    std::vector<Slice> slices;
};

struct Implantation {
    double arriving_pps = 0;    // at the block
    double entering_pps = 0;    // behind its slits
    double fraction = 0;        // of those that enter, stopped inside
    ImplantationDepths depths;
};

// Carries the nucleus to the block and leaves its record as it is. With stored, rates and charge fractions are those of
// the record, an entry of the registry; otherwise they are calculated for the line as it is now.
Implantation CalcImplantationDepthDistribution(const BLOCK_Compound& block, const Ccalc& nucleus, bool stored,
                                               StragglingMethod method = StragglingImplementation());
