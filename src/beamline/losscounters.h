#pragma once

#include <cstdint>

// Counts the rays of a Monte Carlo run that arrive at the successive cuts of a block, and those lost there.
class LossCounters {
public:
    enum Reason {
        Block = 1,    // the block as a whole
        AngularAcceptance, Matrix, Slits, Reaction, Stopped, ChargeState, Aperture, Gates, Decay
    };

    bool flag = false;    // a mark of the user of the counters, cleared by every count

    void Reset() { *this = {}; }
    void CountPassage()    // a ray entered; until it is lost it counts as having passed every cut
    {
        flag = false;
        ++entered;
    }
    int CountLoss(int reason);    // 1; -1 for a reason that is no cut, -2 when nothing has entered

    int64_t GetArrived(int stage) const;                          // 0: entered the block, 1: left it
    int64_t GetLost(int stage) const { return lost[stage]; }      // 0: all losses
    double GetPassPercent(int stage) const;

private:
    int64_t entered = 0;
    int64_t lost[11] = {};
};
