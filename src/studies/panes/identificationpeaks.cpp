#include "studies/panes/identificationpeaks.h"

#include "platform/options.h"
#include "studies/panes/curveswithshares.h"
#include "transport/registry.h"
#include "transport/settingfilter.h"

bool IsShownAsPeak(const Ccalc& fragment)
{
    const OptionRecord& options = Options();
    return MatchesFilter(fragment, {.charges = options.chargeStatesOn && options.plotChargeMode == 0,
                                    .mechanism = options.plotReactionMode == 0, .anyNucleus = true});
}

PeakMap& BuildIdentificationPeaks(TMyPlot& pane, std::span<const FragmentSpot> spots)
{
    const OptionRecord& options = Options();
    const NucleusRegistry& registry = CalculatedNuclei();
    const std::vector<Cisomer>& isomers = registry.isomers.GetIsomers();
    const double randomGammas = CalcIsomerDistribution(registry.rateSum);    // in the gate of any ion
    const int format = options.chargeStatesOn ? 2 : 0;

    std::vector<MapPeak> peaks;
    for (const auto& [fragment, x, sigmaX, y, sigmaY] : spots) {
        if (!IsShownAsPeak(*fragment)) continue;
        MapPeak& peak = peaks.emplace_back(MapPeak{x, sigmaX, y, sigmaY});
        peak.value = peak.rate = fragment->Get(ColRate);
        if (!isomers.empty() && peak.rate > 1e-99) {
            if (const int found = FindIsomer(*fragment); found >= 0 && !fragment->GetFlag())
                peak.isomerRate = peak.rate * isomers[found].SumLevelValues();
            peak.combinedRate = randomGammas * peak.rate + peak.isomerRate;
        }
        const int suffix = GetReactionSuffix(*fragment, ReactionName::Short);
        peak.name = fragment->GetName(format + 10, false, suffix);
        peak.label = fragment->GetName(format, false, suffix);
        peak.fragment = *fragment;
        peak.mechanism = fragment->GetMechanism();
    }
    PeakMap& map = pane.content.emplace<PeakMap>(std::move(peaks), Settings().plots.threshold);
    map.identification = map.peaks.size() <= 50;
    map.hasIsomers = !isomers.empty();
    return map;
}
