#pragma once

#include "montecarlo/run/transmissionrun.h"

// Several runs in one plot. The one that was added last goes on alone; once the plot is emptied, all count again, in turns.
class JoinedRuns : public CountingSource {
public:
    explicit JoinedRuns(std::unique_ptr<TransmissionRun> first) { Add(std::move(first)); }
    void Add(std::unique_ptr<TransmissionRun> run);
    const std::vector<std::unique_ptr<TransmissionRun>>& GetRuns() const { return runs; }

    bool Run(int rays, CountGrid& grid) override;
    void Restart() override;
    void Stop() override;
    bool IsOutdated() const override { return runs.back()->IsOutdated(); }
    Counts GetCounts() const override;
    std::vector<RateLine> GetRates() const override;

private:
    Event TryEvent(CountGrid&) override { return Event::NoMore; }    // the runs try their own

    std::vector<std::unique_ptr<TransmissionRun>> runs;
    std::vector<TransmissionRun*> counting;
};
