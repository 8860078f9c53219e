#include "beamline/losscounters.h"

void LossCounters::CountPassage()
{
    flag = false;
    for (int& a : arrived) ++a;
}

int LossCounters::CountLoss(int reason)
{
    flag = false;
    if (arrived[Block] <= 0) return -2;
    --arrived[Block];
    ++lost[Block];
    ++lost[0];
    if (reason < AngularAcceptance || reason > Gates) return -1;
    ++lost[reason];
    for (int later = reason + 1; later <= Gates; ++later) --arrived[later];    // it never got there
    return 1;
}

double LossCounters::GetPassPercent(int stage) const
{
    if (stage < Block || stage > Gates) return 0;
    if (lost[stage] <= 0) return 100;
    if (arrived[0] < 1) return 0;
    if (stage == Block) return 100.0 * arrived[Block] / arrived[0];
    if (arrived[stage] <= 0) return 100;
    const int passed = arrived[stage] - lost[stage];
    return passed > 0 ? 100.0 * passed / arrived[stage] : 0;
}
