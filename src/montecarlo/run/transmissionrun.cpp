/*
 * Follows single rays of one or many nuclei through the beam line and books them into a plot grid
 * as points, as energy left along a layer, or as paths along the line. Nuclei are added first and
 * then prepared; only after that can value ranges be sought and passes of rays be run. Each ray
 * goes from the choice of a nucleus through its record into the grid, the ray file and the sums
 * behind labels and rates. The loss counters belong to the blocks and are shared with other runs,
 * so this run keeps its own copies and swaps them in and out around each pass.
 */
#include "montecarlo/run/transmissionrun.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/setuprevision.h"
#include "nucdata/proj.h"
#include "platform/files.h"
#include "platform/mechanismset.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/user.h"

TransmissionRun::TransmissionRun(User& user, const TransPlot_component& x, const TransPlot_component& y,
                                 const s_RayFileData* rayFile)
    : user(user), axes{x, y}, revision(SetupRevision())
{
    // The axis that asks for the envelope or the deposition is the one along the line or the
    // depth; the other holds the quantity across it. Deposition is tested last and wins if both
    // are asked for. With neither, the kind stays a plain transmission plot.
    for (const auto& [quantity, itsKind] : {std::pair{RayQuantity::Envelope, PlotKind::MonteCarloEnvelope},
                                            std::pair{RayQuantity::Deposition, PlotKind::MonteCarloDeposition}})
        if (x.quantity == quantity || y.quantity == quantity) {
            kind = itsKind;
            runAxis = x.quantity == quantity ? 0 : 1;
        }
    if (rayFile && kind == PlotKind::MonteCarloTransmission) fileSettings = RepairRayFileSettings(*rayFile);

    // Blocks and their kinds are noted so that a later change of the line can be recognised. The
    // counter pointers hold the blocks first and the target gates after them, and the run's own
    // copies follow the same order, index by index.
    for (BLOCK* block = Blocks().First(); block; block = block->GetNextActive()) {
        line.emplace_back(block, block->GetKind());
        blockCounters.push_back(&block->losses);
    }
    for (LossCounters& gate : Blocks().Target().gateLosses) blockCounters.push_back(&gate);
    ownCounters.resize(blockCounters.size());
}

// ---- preparation

void TransmissionRun::AddMCTransPlot(const Ccalc& nucleus, int mechanism, bool inputRays)
{
    auto record = std::make_unique<MC_TransPlot>(nucleus, mechanism, axes[0], axes[1],
                                                 fileSettings ? &*fileSettings : nullptr, inputRays);
    // This reference points into the record on the heap, so it stays valid when the pointer to the
    // record is moved into the list below.
    const Ccalc& own = record->GetNucleus();
    // The first nucleus fixes the block at which ions are compared. A later one that counts as the
    // same ion there is dropped together with its record.
    if (!ions) ions.emplace(*record->GetLastBlock(), !record->EndsInside());
    if (!ions->Add(own)) return;
    Nucleus& added = nuclei.emplace_back(Nucleus{std::move(record)});
    const bool namesReaction = CountEnabledMechanisms() > 1 || IsAbrasionFissionEnabled();
    // Input rays keep an empty label, and nuclei without a label are passed over when labels are
    // placed.
    if (!inputRays)
        added.label = own.GetName(10 + 2 * Options().chargeStatesOn, false,
                                  own.GetFlag()   ? 777
                                  : namesReaction ? 100 + mechanism
                                                  : -1);
}

bool TransmissionRun::InitMCIsotopeArray()
{
    const int count = int(nuclei.size());
    std::unique_ptr<RunMonitor> gauge = user.Watch("Isotopes for MC");
    runnable.clear();
    production_pps = 0;
    for (int i = 0; i < count; ++i) {
        // Progress and a request to stop are looked at for one nucleus in 25. With 200 nuclei, the
        // second report comes at index 25 and shows 2600 / 200 = 13 percent.
        if (i % 25 == 0) {
            gauge->Report((100 * i + 100) / count, Format("Initialization: %d from %d", i + 1, count));
            if (gauge->StopRequested()) return false;
        }
        if ((i + 1) % 50 == 0)
            user.SetStatus(Format(
                "Initialization %d. Sometimes the Counter is stocked. Do not panic! Check CPU for speed", i + 1));
        MC_TransPlot& record = *nuclei[i].record;
        if (const int result = record.Prepare(); result < 0) {
            gauge.reset();
            user.Show(Box::Error, "MC array initalization error! Please contact to KOVA++ authors. Sorry",
                      Format("Error = %d", result));
            return false;
        }
        // A record may end without an error and still not be prepared. It then keeps its place in
        // the list but gets no rays, which is why runnable holds indices into nuclei and not the
        // records themselves.
        if (record.IsPrepared()) runnable.push_back(i);
        production_pps += record.GetProduction();
    }
    gauge.reset();
    if (runnable.empty()) {
        user.Show(Box::Error, "None of the chosen nuclei is made by a reaction\nthat single rays can follow.",
                  "Check settings!");
        return false;
    }

    const OptionRecord& o = Options();
    // Nuclei are drawn by their production only if cross sections are in use and there is a
    // choice. With productions of 3 and 1 pps the first gets about three rays of four. If the
    // weights can't be normalised, the nuclei take turns instead.
    if (o.CS_use == 1 && runnable.size() > 1) {
        pick.emplace(int(runnable.size()));
        for (size_t i = 0; i < runnable.size(); ++i) (*pick)[int(i)] = nuclei[runnable[i]].record->GetProduction();
        if (!pick->Normalize()) pick.reset();
    }
    beam_pps = Projectile().GetIntensity(IntensityUnit::pps);
    showsRate = o.CS_use == 1 && production_pps > 0;
    lacksChargeShares = o.chargeStatesOn && !o.charge;
    if (kind == PlotKind::MonteCarloEnvelope) envelope.emplace(*nuclei[0].record, axes[1 - runAxis].quantity);
    return true;
}

double TransmissionRun::GetEnvelopeLength() const
{
    return GetPathLengthBetween(&Blocks().Stripper(), axes[runAxis].block);
}

// False for a ray that the plot does not show.
bool TransmissionRun::IncludeNextRay(MC_TransPlot& record, std::array<ValueRange, 2>& ranges)
{
    // The range across the run axis. An envelope extends only this one, since its other axis is
    // the length along the line.
    ValueRange& across = ranges[1 - runAxis];
    double x, y;
    const bool arrived = record.TransportRay(x, y) > 0;
    if (envelope) {
        // Pixels of 1 to 100 give 10000 down to 100 places along the line, so a setting of 4
        // samples 2500. The clamp also keeps a setting of 0 from dividing by zero.
        const int places = 10000 / std::clamp(Options().MCpixel, 1, 100);
        const std::vector<double>& path = envelope->Sample(record, arrived, 0, GetEnvelopeLength() / places, places);
        for (const double value : path) across.Include(value);
        // A ray that was lost on its way still counts here if it left a path, unlike in the other
        // two kinds of plot.
        return !path.empty();
    }
    if (!arrived) return false;
    if (kind == PlotKind::MonteCarloDeposition)
        for (const MC_TransPlot::Deposit& deposit : record.ScanEnergyDeposition())
            across.Include(deposit.other), ranges[runAxis].Include(deposit.to_mm);
    else
        ranges[0].Include(x), ranges[1].Include(y);
    return true;
}

// A nucleus of which few rays arrive may be made so often that it fills the plot, and a file may be sorted. So behind
// the first rays the search goes on for the nuclei that have not yet shown themselves, and to the end of the file.
std::array<ValueRange, 2> TransmissionRun::FindValueRanges()
{
    constexpr int OfEachNucleus = 3;
    const int picks = envelope ? 5000 : kind == PlotKind::MonteCarloDeposition ? 50000 : 200000;
    // The first runnable nucleus is read here without a test, so the preparation must have
    // succeeded before.
    const int enough = envelope ? 10 : 50, inFile = nuclei[runnable[0]].record->GetInputRayCount();
    std::array<ValueRange, 2> ranges;
    std::vector<int> shown(runnable.size());
    for (int i = 0, ofAll = 0; i < picks; ++i) {
        // With weights, every second pick still ignores them, so that a nucleus of tiny production
        // gets its chance. In the other picks it would hardly ever be drawn.
        const size_t turn = pick && i % 2 ? pick->Draw() : size_t(RayStream().Uniform() * double(runnable.size()));
        // Once enough rays were found, a nucleus is followed only while it has shown fewer than
        // three. Picks that are not wanted cost a random number but no transport, so the large
        // number of picks stays affordable.
        const bool wanted = ofAll < enough || shown[turn] < OfEachNucleus || i < inFile;
        if (wanted && IncludeNextRay(*nuclei[runnable[turn]].record, ranges)) ++shown[turn], ++ofAll;
    }
    // The trial rays have moved the records on and raised the counters; this rewinds the first and
    // clears the second before the real run.
    Restart();
    hasFoundRays = !ranges[0].IsEmpty();
    return ranges;
}

// ---- the run

// A line that was put aside and brought back may be the same set-up in other blocks.
bool TransmissionRun::IsOutdated() const
{
    const BLOCK* block = Blocks().First();
    for (const auto& [known, itsKind] : line) {
        // The stored pointer is only compared, never followed, as its block may be gone. Comparing
        // first also covers a line that has become shorter: the null block differs from the known
        // one before its kind is asked for.
        if (block != known || block->GetKind() != itsKind) return true;
        block = block->GetNextActive();
    }
    return revision != SetupRevision();
}

void TransmissionRun::ShowCounters() const
{
    // After a change the stored pointers may lead to counters that no longer exist, so nothing may
    // be written through them.
    if (IsOutdated()) return;
    for (size_t i = 0; i < ownCounters.size(); ++i) *blockCounters[i] = ownCounters[i];
}

void TransmissionRun::Restart()
{
    CountingSource::Restart();
    for (Nucleus& nucleus : nuclei) {
        nucleus.tried = nucleus.accepted = 0;
        nucleus.sumX = nucleus.sumY = 0;
        nucleus.record->Rewind();
    }
    for (LossCounters& counters : ownCounters) counters.Reset();
    ShowCounters();
}

bool TransmissionRun::OpenRayFile()
{
    const std::string& name = Paths().monteCarloRayFile;
    file.emplace(AbsolutePath(name, Paths().filesDir), *fileSettings, *nuclei[0].record);
    // The settings are used up whether or not the file opens. A later pass therefore goes on with
    // the open file or without any, and does not start the file again.
    fileSettings.reset();
    if (file->IsOpen()) return true;
    file.reset();
    user.Show(Box::Error, "Can't open rays file!", ExtractFileName(name, true));
    return false;
}

void TransmissionRun::Stop()
{
    // Without an open file nothing happens, so this can be called repeatedly and from each way out
    // of a pass.
    if (!file) return;
    const int lost = file->Close();
    file.reset();
    onFileProgress(-1);
    if (lost > 0)
        user.Show(Box::Note, Format("%d errors have been counted during writing to disk!", lost), "Some lines lost!");
}

bool TransmissionRun::Run(int rays, CountGrid& grid)
{
    // The file is opened last, so a run that is outdated or has no nuclei does not create one.
    if (IsOutdated() || runnable.empty() || (fileSettings && !OpenRayFile())) {
        Stop();
        return false;
    }
    const int64_t before = GetAccepted();

    // Transport counts losses directly in the blocks. The counts of this run are put there before
    // the pass and fetched back after it, as another run may have used the blocks in between.
    ShowCounters();
    const bool goesOn = CountingSource::Run(rays, grid) && !(file && file->IsComplete());
    for (size_t i = 0; i < ownCounters.size(); ++i) ownCounters[i] = *blockCounters[i];

    if (kind == PlotKind::MonteCarloDeposition) {
        // The grid sums energy over all passes, and the factor turns it into a mean per accepted
        // ray. After two passes of 100 accepted rays it is 1 / 200; the lower limit of 1 covers a
        // grid without rays.
        grid.rays += double(GetAccepted() - before);
        grid.factor = 1 / std::max(grid.rays, 1.0);
        grid.FitColourScale();
    }
    grid.labels.clear();
    if (kind == PlotKind::MonteCarloTransmission) PlaceLabels(grid);
    if (file) onFileProgress(file->GetPercent());
    if (!goesOn) Stop();
    return goesOn;
}

CountingSource::Event TransmissionRun::TryEvent(CountGrid& grid)
{
    if (file && file->IsComplete()) return Event::NoMore;
    // Taking turns follows the number of tries: with three runnable nuclei and none tried yet, the
    // first is index 1, then come 2 and 0.
    const size_t turn = pick ? pick->Draw() : runnable.size() > 1 ? (GetTried() + 1) % runnable.size() : 0;
    Nucleus& nucleus = nuclei[runnable[turn]];
    MC_TransPlot& record = *nucleus.record;
    double x, y;
    const int code = record.TransportRay(x, y);
    // The end of the input is no ray, so it must be noticed before the try is counted.
    if (code == RayCode::NoMoreRays) return Event::NoMore;

    ++nucleus.tried;
    // File and envelope also receive the rays that were refused, so both come before the return
    // for those. The sums and the other plots take only what passes it.
    if (file) file->Add(record, code > 0);
    if (envelope) AddEnvelope(record, code > 0, grid);
    if (code < 0) return Event::Refused;

    ++nucleus.accepted;
    nucleus.sumX += x;
    nucleus.sumY += y;
    if (kind == PlotKind::MonteCarloTransmission) grid.Add(x, y);
    else if (kind == PlotKind::MonteCarloDeposition) AddDeposits(record, grid);
    return Event::Accepted;
}

namespace {

// A grid as seen along one of its axes.
struct GridAlong {
    // Lets deposition and envelope be written once for both orientations: "along" is the run axis,
    // "across" the other, and At puts them back into column and row.
    GridAlong(CountGrid& grid, int axis)
        : grid(grid),
          alongX(axis == 0),
          count(alongX ? grid.GetColumns() : grid.GetRows()),
          low((alongX ? grid.GetXRange() : grid.GetYRange()).low),
          width(alongX ? grid.GetBinWidth() : grid.GetBinHeight())
    {
    }
    int FindAcross(double value) const { return alongX ? grid.FindRow(value) : grid.FindColumn(value); }
    double& At(int along, int across) const { return alongX ? grid.At(along, across) : grid.At(across, along); }

    CountGrid& grid;
    bool alongX;
    int count;
    double low, width;
};

}    // namespace

// The energy of a slice is shared among the cells that it covers, so that the plot holds all of it.
void TransmissionRun::AddDeposits(MC_TransPlot& record, CountGrid& grid) const
{
    const GridAlong depth(grid, runAxis);
    const double perArea = 1 / (grid.GetBinWidth() * grid.GetBinHeight());
    for (const MC_TransPlot::Deposit& deposit : record.ScanEnergyDeposition()) {
        const int across = depth.FindAcross(deposit.other);
        // Both ends are measured in cells. With cells of 2 mm from 0, a slice from 3 to 7 mm runs
        // from 1.5 to 3.5, and cells 1, 2 and 3 get a quarter, a half and a quarter of its energy.
        const double from = (deposit.from_mm - depth.low) / depth.width, to = (deposit.to_mm - depth.low) / depth.width;
        // Written as a negation so that an end that is not a number is skipped too. It also drops
        // slices without thickness, which would divide by zero below, and those that start behind
        // the grid.
        if (across < 0 || !(from < depth.count && to > from)) continue;
        const double perCell = deposit.energy_MeV * perArea / (to - from);
        for (int k = int(std::max(from, 0.0)); k < depth.count && k < to; ++k)
            depth.At(k, across) += perCell * (std::min(to, k + 1.0) - std::max(from, double(k)));
    }
}

void TransmissionRun::AddEnvelope(const MC_TransPlot& record, bool arrived, CountGrid& grid)
{
    const GridAlong cells(grid, runAxis);
    const std::vector<double>& path =
        envelope->Sample(record, arrived, cells.low + cells.width / 2, cells.width, cells.count);
    for (size_t k = 0; k < path.size(); ++k)
        if (const int across = cells.FindAcross(path[k]); across >= 0 && HasValue(path[k])) ++cells.At(int(k), across);
}

void TransmissionRun::PlaceLabels(CountGrid& grid) const
{
    for (const Nucleus& nucleus : nuclei) {
        // A label stands at the mean position of its accepted rays, and five or fewer are too few
        // to place it.
        if (nucleus.accepted <= 5 || nucleus.label.empty()) continue;
        const double x = nucleus.sumX / double(nucleus.accepted), y = nucleus.sumY / double(nucleus.accepted);
        grid.labels.push_back({grid.swapped ? y : x, grid.swapped ? x : y, nucleus.label});
    }
}

// ---- the box

double TransmissionRun::GetRate() const
{
    // Production times the accepted share of all tries: 1e4 pps with 20 of 1000 rays accepted
    // gives 200 pps.
    return production_pps * double(GetAccepted()) / double(std::max<int64_t>(GetTried(), 1));
}

const char* TransmissionRun::GetSpeedFormat() const
{
    return kind == PlotKind::MonteCarloTransmission ? "%.2e pps" : CountingSource::GetSpeedFormat();
}

std::vector<RateLine> TransmissionRun::GetRates() const
{
    std::vector<RateLine> lines = CountingSource::GetRates();
    if (!ShowsRate()) return lines;
    if (!HasCrossSection()) {
        lines.push_back(NoCrossSection);
        return lines;
    }
    lines.push_back({"Rate (pps)", {48, 101, 48}});
    lines.push_back({Format("%.3e", GetRate()), {32, 136, 96}});
    if (nuclei[0].record->GetInputRayCount() > 0) return lines;    // nobody knows from how much beam they come
    if (!lacksChargeShares)
        lines.push_back({Format("Beam: %5.1e", beam_pps / production_pps * double(GetTried())), {48, 64, 95}});
    else
        lines.push_back({"if all had this q", PlotColour::Red});
    return lines;
}
