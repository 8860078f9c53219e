/*
 * Reads the system clock for the local date and time and the steady clock for measuring, so that
 * setting the system time does not disturb elapsed times.
 */
#include "platform/clock.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>

TimeStamp GetTimeStamp()
{
    const auto now = std::chrono::system_clock::now();
    const std::time_t seconds = std::chrono::system_clock::to_time_t(now);
    const auto rest = now - std::chrono::system_clock::from_time_t(seconds);
    std::tm local{};
    localtime_r(&seconds, &local);
    const int hundredths = int(std::chrono::duration_cast<std::chrono::milliseconds>(rest).count() / 10);
    return {local.tm_year + 1900,
            local.tm_mon + 1,
            local.tm_mday,
            local.tm_hour,
            local.tm_min,
            local.tm_sec,
            std::clamp(hundredths, 0, 99),
            std::chrono::steady_clock::now()};
}

ElapsedTime GetElapsedTime(const TimeStamp& later, const TimeStamp& earlier)
{
    ElapsedTime elapsed;
    // The order of the two stamps does not matter.
    elapsed.seconds = std::abs(std::chrono::duration<double>(later.moment - earlier.moment).count());
    // Rounds once, before splitting: 59.999 s become 6000 hundredths and so 1 minute 0 seconds,
    // not 59 seconds and 100 hundredths.
    const long hundredths = std::lround(elapsed.seconds * 100);
    elapsed.hundredths = int(hundredths % 100);
    elapsed.second = int(hundredths / 100 % 60);
    elapsed.minute = int(hundredths / 6000 % 60);
    elapsed.hour = int(hundredths / 360000);
    return elapsed;
}
