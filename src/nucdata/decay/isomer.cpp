#include "nucdata/decay/isomer.h"

#include "nucdata/decay/gammadetector.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/dbase.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

namespace {

double FieldOr(int record, int field, double factor, double standard)
{
    const double value = d_getnum(IsomerDatabase(), record, field);
    return value > 0 ? value * factor : standard;
}

double SumRates(const IsomerArrivals& arrivals)
{
    double sum = 0;
    for (const IsomerArrival& arrival : arrivals) sum += arrival.rate_pps;
    return sum;
}

std::vector<IsomerFlag> ReadIsomerList()
{
    std::vector<IsomerFlag> flags;
    const std::string text = ReadTextFile(Paths().programBinDir + "/isomers.txt").value_or("");
    for (LineReader lines(text); lines.Next();) {
        const std::string& line = lines.line;
        const size_t comma = line.find(',');
        if (line.starts_with('!') || comma == std::string::npos) continue;
        Celement nucleus;
        nucleus.Parse(line.substr(0, comma));
        IsomerFlag flag{nucleus.GetCode(), 0, 0};
        ScanInt(flag.flags, ScanInt(flag.number, line.c_str() + comma));
        flags.push_back(flag);
    }
    return flags;
}

}  // namespace

void IsomerLevel::Read(int number, const IsomerArrivals& arrivals)
{
    record = number;
    energy_keV = FieldOr(record, 4, 1, 0);
    isomericRatio = FieldOr(record, 6, 0.01, 1);
    halfLife_us = FieldOr(record, 8, 1, 0.001);
    intensity = FieldOr(record, 13, 0.01, 1);
    UpdateDecayFraction(arrivals);
}

double IsomerLevel::UpdateDecayFraction(const IsomerArrivals& arrivals)
{
    const GammaDetector& detector = Settings().gammaDetector;
    const double lambda = 0.693 / halfLife_us, ions_pps = SumRates(arrivals);
    flightTime_us = decayFraction = 0;
    for (const auto& [rate_pps, flight] : arrivals) {
        const double share = rate_pps / ions_pps, opens = detector.start + 0.001 * flight.proper_ns;
        flightTime_us += share * 0.001 * flight.laboratory_ns;
        decayFraction += share * (std::exp(-lambda * opens) - std::exp(-lambda * (opens + detector.gate)));
    }
    efficiency = GammaDetectorEfficiency(detector, energy_keV) * 0.01;
    population = isomericRatio * intensity;
    detectedFraction = efficiency * population * decayFraction;
    return detectedFraction;
}

Cisomer::Cisomer(const Celement& nucleus, int firstRecord, int count, const IsomerArrivals& arrivals)
    : Celement(nucleus), levels(count > 0 && count <= MaxLevels ? count : 0), firstRecord(firstRecord),
      rate_pps(SumRates(arrivals))
{
    int record = firstRecord;
    for (IsomerLevel& level : levels) level.Read(record++, arrivals);
}

void Cisomer::SetArrivals(const IsomerArrivals& arrivals)
{
    rate_pps = SumRates(arrivals);
    for (IsomerLevel& level : levels) level.UpdateDecayFraction(arrivals);
}

double Cisomer::SumLevelValues() const
{
    double sum = 0;
    for (const IsomerLevel& level : levels) sum += level.detectedFraction;
    return sum;
}

int IsomerStore::Register(const Celement& nucleus, const std::function<IsomerArrivals()>& findArrivals)
{
    if (!IsomerDatabase().isOpen) return -2;
    const int present = FindIsomer(nucleus);
    int index = 1;
    const int count = present >= 0 ? 1 : FindIsomerRecords(nucleus, index);
    if (count < 1) return -3;
    const IsomerArrivals arrivals = findArrivals();
    if (!(SumRates(arrivals) > 0)) return -1;
    if (present >= 0) {
        isomers[present].SetArrivals(arrivals);
        return present;
    }
    if (isomers.size() >= MaxCount) return -4;
    isomers.emplace_back(nucleus, IsomerDatabase().current, count, arrivals);
    return static_cast<int>(isomers.size()) - 1;
}

int IsomerStore::FindIsomer(const Celement& nucleus) const
{
    const auto same = [&](const Cisomer& one) { return one.IsSameNucleus(nucleus); };
    const auto found = std::find_if(isomers.begin(), isomers.end(), same);
    return found == isomers.end() ? -1 : static_cast<int>(found - isomers.begin());
}

double GetReferenceGammaDensity(double energy_keV)
{
    // each of 4000 keV gets the same share of the gamma rays
    const GammaDetector& detector = Settings().gammaDetector;
    return GammaDetectorEfficiency(detector, energy_keV) * detector.GammaPerFragment * 0.00025 * detector.gate * 1e-6;
}

double CalcIsomerDistribution(double rateSum_pps)
{
    if (rateSum_pps < 1e-99) return 0;
    constexpr int steps = 500;
    constexpr double width_keV = 8;
    double sum = 0;
    for (int i = 0; i <= steps; ++i) {
        sum += (i == 0 || i == steps ? 0.5 : 1) * GetReferenceGammaDensity(i * width_keV);
    }
    return sum * width_keV;
}

const std::vector<IsomerFlag>& IsomerFlags()
{
    static const std::vector<IsomerFlag> flags = ReadIsomerList();
    return flags;
}

int FindInNuclideList(const Celement& nucleus)
{
    const std::vector<IsomerFlag>& flags = IsomerFlags();
    const auto same = [&](const IsomerFlag& one) { return one.code == nucleus.GetCode(); };
    const auto found = std::find_if(flags.begin(), flags.end(), same);
    return found == flags.end() ? -1 : static_cast<int>(found - flags.begin());
}
