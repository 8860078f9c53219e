#pragma once

#include "evaporation/fissioncompare.h"
#include "plotdata/chains/chainplot.h"

class User;

// The yields from which a plot of fission fragments is made: those of the present mechanism, for abrasion-fission of the
// chosen regions. Coulomb fission gets yields of its own, since the user may choose its energy for the plot alone.
class FissionSources {
public:
    FissionSources(const FissionPlotChoice& choice, User& user);

    bool WasStopped() const { return stopped; }
    const std::vector<FissionCS*>& Get() const { return yields; }
    double GetCrossSection(const Celement& fragment, bool initial) const;    // mb, of all together

    // Sets which nuclei the chains hold, and the one that fissions as their mark.
    void Prepare(ChainPlot& chains) const;

private:
    CachedFission coulomb;
    std::vector<FissionCS*> yields;
    bool stopped = false;
};

// Of the beam, or the compound nucleus that it makes with the target.
Celement GetReactingNucleus();

// A map of Coulomb fission shows all that lies below the projectile.
void ShowAllFragmentsOfProjectile(TMyPlot& pane, const PlotTypeChoice& choice);

// Kinetic energies, excitation energies or emitted particles. Nothing when the user stopped it.
std::optional<Plot> MakeFissionDistributionPlot(const PlotTypeChoice& choice, const PlotTypeRange& range,
                                                const FissionPlotChoice& fission, User& user);
