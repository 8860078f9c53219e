#pragma once

#include "montecarlo/gates.h"
#include "nucdata/reglage.h"
#include "windows/lists/listshowwindow.h"

// What a Monte Carlo run counted, beside the counters of the blocks.
struct MonteCarloStatistics {
    struct Ions {
        Creglage nucleus;
        int mechanism = 0;
        int64_t passed = 0, started = 0;
    };
    std::string caption;                     // of the plot, with its lines below
    std::vector<std::string> texts;
    std::vector<Ions> ions;
    const BLOCK* lastBlock = nullptr;        // where the run ends
    std::array<o_gate, GateCount> gates;

    double GetExpectedPercent() const;       // product of the transmissions of all blocks and gates
    std::vector<std::string> MakeRows() const;
};

// Transmission of the rays of a Monte Carlo run, nucleus by nucleus and block by block, with the reasons of the losses.
class TShowMCtrans : public TListShowWindow {
public:
    TShowMCtrans(Host host, const MonteCarloStatistics& statistics);
};
