#pragma once

#include "beamline/blocksnapshot.h"
#include "nucdata/distrfour.h"
#include "transport/calculatednucleus.h"

#include <deque>
#include <optional>

class BLOCK_Wedge;

// Where ions of the setting fragment arrive at a block, in the plane of the wedge, and with which energy. Both are
// taken before the cuts of that block: behind its slits every beam would look as wide as they are.
struct BeamAtBlock {
    struct Spread {
        double mean = NoValue, peak = NoValue, sigma = NoValue;
    };
    Spread position_mm, energy_MeVu;
};

// Tries degraders out: change the wedge, then ask what arrives at the block for which it is designed. When the probe is
// gone all blocks are as before, and nothing was added to the calculated nuclei.
class DegraderProbe {
public:
    DegraderProbe(BLOCK_Wedge& wedge, BLOCK& target);

    std::optional<BeamAtBlock> Transmit();    // nothing when no ion gets through the cuts of the block

    // From behind the place of the wedge up to the block, in the plane of the wedge. Ions that miss them count then too.
    void OpenLaterSlits();

    // Of the last transmission.
    double GetReducedDispersion();    // mm/%, by the line of the momenta against the positions
    double GetPositionPerMomentum() const { return slope; }    // mm per MeV/c, its magnitude

private:
    BeamAtBlock Measure();

    BLOCK_Wedge& wedge;
    BLOCK& target;
    SlitLimits slits;    // of that block, which stands open meanwhile
    std::deque<BlockSnapshot> line;
    Ccalc record;
    distrFour arriving, leaving;
    distribution energies;
    double slope = NoValue;
};
