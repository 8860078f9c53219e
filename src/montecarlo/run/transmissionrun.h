#pragma once

#include "montecarlo/files/rayfile.h"
#include "montecarlo/line/transplot.h"
#include "montecarlo/run/rayenvelope.h"
#include "numerics/distribution/montecarloplot.h"
#include "plotdata/countingsource.h"
#include "plotdata/plot.h"
#include "transport/differentions.h"

class User;

inline const RateLine NoCrossSection{"no cross section", PlotColour::Red};

// Rays of one or many nuclei as the events of a plot: points, the energy that they leave along a layer, or their paths
// along the line, as the two axes ask.
//
//     TransmissionRun run(user, x, y);
//     run.AddMCTransPlot(nucleus, mechanism);
//     if (run.InitMCIsotopeArray()) run.Run(100000, grid);
//
// It has no more rays once the set-up has changed.
class TransmissionRun : public CountingSource {
public:
    // With ray-file settings it writes the program's ray file from its first ray until it is stopped.
    TransmissionRun(User& user, const TransPlot_component& x, const TransPlot_component& y,
                    const s_RayFileData* rayFile = nullptr);

    // Not those that differ from earlier ones only by charges that they take on behind the last block.
    void AddMCTransPlot(const Ccalc& nucleus, int mechanism, bool inputRays = false);
    // Prepares all records. False when nothing can run; the user was told why.
    bool InitMCIsotopeArray();
    // Where the first few rays of every nucleus lie; empty when none arrives. It leaves nothing counted.
    std::array<ValueRange, 2> FindValueRanges();
    bool HasFoundRays() const { return hasFoundRays; }    // then

    bool Run(int rays, CountGrid& grid) override;
    void Restart() override;
    void Stop() override;
    std::vector<RateLine> GetRates() const override;

    struct Nucleus {
        std::unique_ptr<MC_TransPlot> record;
        std::string label = {};
        int64_t tried = 0, accepted = 0;
        double sumX = 0, sumY = 0;
    };
    const std::vector<Nucleus>& GetNuclei() const { return nuclei; }
    PlotKind GetKind() const { return kind; }
    int GetRunAxis() const { return runAxis; }    // 0 x, 1 y: that of the depth, or of the length along the line
    const TransPlot_component& GetAxis(int axis) const { return axes[axis]; }
    double GetEnvelopeLength() const;             // m
    double GetRate() const;                       // pps, behind the last block and the gates
    bool ShowsRate() const { return showsRate && GetTried() > 0; }
    bool HasCrossSection() const { return production_pps > 1e-50; }    // one of 0 is kept as a very small one
    void PlaceLabels(CountGrid& grid) const;      // beside those that are there
    bool IsOutdated() const override;
    void ShowCounters() const;                    // the counters of the blocks become those of this run

    std::function<void(double percent)> onFileProgress = [](double) {};    // below 0: the file is closed

private:
    Event TryEvent(CountGrid& grid) override;
    const char* GetSpeedFormat() const override;
    bool IncludeNextRay(MC_TransPlot& record, std::array<ValueRange, 2>& ranges);
    void AddDeposits(MC_TransPlot& record, CountGrid& grid) const;
    void AddEnvelope(const MC_TransPlot& record, bool arrived, CountGrid& grid);
    bool OpenRayFile();

    User& user;
    std::array<TransPlot_component, 2> axes;
    PlotKind kind = PlotKind::MonteCarloTransmission;
    int runAxis = 0;
    unsigned revision;
    std::vector<std::pair<const BLOCK*, BlockKind>> line;

    std::vector<Nucleus> nuclei;
    std::optional<DifferentIons> ions;        // at the end of the rays
    std::vector<int> runnable;                // the prepared ones
    std::optional<distributionRint> pick;     // among them, by their production; without it they take turns
    double production_pps = 0;                // of all
    double beam_pps = 0;
    bool showsRate = false;
    bool hasFoundRays = false;
    bool lacksChargeShares = false;           // every ray is given the charges that the line selects

    std::vector<LossCounters*> blockCounters;
    std::vector<LossCounters> ownCounters;    // while other runs use those of the blocks
    std::optional<RayEnvelope> envelope;
    std::optional<s_RayFileData> fileSettings;
    std::optional<RayFileWriter> file;
};
