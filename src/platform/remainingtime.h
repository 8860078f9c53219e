#pragma once

#include "platform/user.h"

#include <chrono>

// The gauge of a loop over points, with the time that it will still take.
//
//     RemainingTime progress(&monitor, points);
//     for (int i = 0; i < points && progress.GoOn(i); ++i) Calculate(i, progress.Inner());
class RemainingTime : private RunMonitor {
public:
    RemainingTime(RunMonitor* monitor, long points) : monitor(monitor), points(points) {}    // null: nobody watches

    bool GoOn(long done);                          // before each point; false once the user has stopped the loop
    bool WasStopped() const { return stopped; }
    RunMonitor* Inner() { return this; }           // for the work on one point: it may stop, but leaves the gauge alone

private:
    void Report(double, const std::string&) override {}
    bool StopRequested() override { return stopped = stopped || (monitor && monitor->StopRequested()); }

    RunMonitor* monitor;
    long points;
    bool stopped = false;
    std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};

std::string RemainingTimeText(long points, long done, double elapsed_s);    // "it remains 00:01:30"; "" at the start
