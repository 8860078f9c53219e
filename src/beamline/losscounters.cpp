#include "beamline/losscounters.h"

int LossCounters::CountLoss(int reason)
{
    flag = false;
    if (entered <= lost[Block]) return -2;
    ++lost[Block];
    ++lost[0];
    if (reason < AngularAcceptance || reason > Decay) return -1;
    ++lost[reason];
    return 1;
}

int64_t LossCounters::GetArrived(int stage) const
{
    if (stage == Block) return entered - lost[Block];
    int64_t arrived = entered;
    for (int earlier = AngularAcceptance; earlier < stage; ++earlier) arrived -= lost[earlier];
    return arrived;
}

double LossCounters::GetPassPercent(int stage) const
{
    if (stage < Block || stage > Decay) return 0;
    if (lost[stage] <= 0) return 100;
    const int64_t arrived = stage == Block ? entered : GetArrived(stage);
    return 100.0 * double(arrived - lost[stage]) / double(arrived);
}
