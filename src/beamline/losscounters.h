#pragma once

// Counts the rays of a Monte Carlo run that arrive at the successive cuts of a block, and those lost there.
class LossCounters {
public:
    enum Reason {
        Block = 1,    // the block as a whole
        AngularAcceptance, Matrix, Slits, Reaction, Stopped, ChargeState, Aperture, Gates
    };

    bool flag = false;    // a mark of the user of the counters, cleared by every count

    void Reset() { *this = {}; }
    void CountPassage();          // a ray entered; until it is lost it counts as having passed every cut
    int CountLoss(int reason);    // 1; -1 for a reason that is no cut, -2 when nothing has entered

    int GetArrived(int stage) const { return arrived[stage]; }    // 0: entered the block
    int GetLost(int stage) const { return lost[stage]; }          // 0: all losses
    double GetPassPercent(int stage) const;

private:
    int arrived[10] = {};
    int lost[10] = {};
};
