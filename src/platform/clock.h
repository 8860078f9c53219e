/*
 * Pairs a local time for display with a steady moment, the only part that elapsed times are
 * computed from.
 */
#pragma once

#include <chrono>

struct TimeStamp {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, hundredths = 0;    // local time
    std::chrono::steady_clock::time_point moment;
};

struct ElapsedTime {
    int hour = 0, minute = 0, second = 0, hundredths = 0;
    double seconds = 0;
};

TimeStamp GetTimeStamp();
ElapsedTime GetElapsedTime(const TimeStamp& later, const TimeStamp& earlier);
