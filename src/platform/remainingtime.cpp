/*
 * Estimates the time left in a loop from the average time per finished point and passes it to the
 * monitor, if there is one.
 */
#include "platform/remainingtime.h"

#include "platform/text.h"

#include <algorithm>

std::string RemainingTimeText(long points, long done, double elapsed_s)
{
    if (done < 1) return {};
    // With 10 points, 4 done and 8 s elapsed this is 7 * 8 / 4 = 14 s.
    const long left_s = static_cast<long>((points - done + 1) * elapsed_s / done);
    return Format("it remains %02ld:%02ld:%02ld", left_s / 3600, left_s / 60 % 60, left_s % 60);
}

bool RemainingTime::GoOn(long done)
{
    if (!monitor) return true;
    const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
    // At least 1 as divisor, for a loop without points.
    monitor->Report(100.0 * done / std::max(points, 1L), RemainingTimeText(points, done, elapsed.count()));
    return !StopRequested();
}
