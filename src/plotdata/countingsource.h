#pragma once

#include "plotdata/contents/countgrid.h"

#include <cstdint>

// What all Monte Carlo runs share: the counts of tried and accepted events, their speed, and the first lines of the
// box.
class CountingSource : public EventSource {
public:
    bool Run(int rays, CountGrid& grid) override;
    void Restart() override;
    std::vector<RateLine> GetRates() const override;    // sum, speed and GetEfficiencyLine

    virtual bool IsOutdated() const { return false; }    // what it draws from is gone: it has no more events
    struct Counts {
        int64_t tried = 0, accepted = 0;
        double running_s = 0;
    };
    virtual Counts GetCounts() const { return counts; }
    int64_t GetTried() const { return GetCounts().tried; }
    int64_t GetAccepted() const { return GetCounts().accepted; }

protected:
    enum class Event { Accepted, Refused, NoMore };
    virtual Event TryEvent(CountGrid& grid) = 0;    // one outside the grid is accepted all the same
    virtual RateLine GetEfficiencyLine() const;     // "Eff: 12.3%"
    virtual const char* GetSpeedFormat() const { return "%.0f pps"; }

private:
    Counts counts;
};

// A source whose events are points:
//
//     bool DrawPoint(double& x, double& y) override { return cloud.FillAngularPlot(x, y) >= 0; }
class PointSource : public CountingSource {
protected:
    virtual bool DrawPoint(double& x, double& y) = 0;    // false, or NoValue in either: refused

private:
    Event TryEvent(CountGrid& grid) override;
};

// Cells each way over the view of a run, for the option "MCpixel" or "MCpixelTrans".
constexpr int GetRunGridSize(int pixels) { return 900 / (pixels < 1 ? 1 : pixels > 900 ? 900 : pixels); }
