#pragma once

#include "nucdata/element.h"

#include <functional>
#include <vector>

// Isomers with half-lives of microseconds, whose gamma rays a detector at the end of the line sees.

// The way from the target to the detector. An isomer decays by its own clock, which is the slower one.
struct IsomerFlight {
    double laboratory_ns = 0, proper_ns = 0;
};

// The ions of one nucleus that arrive after the same flight.
struct IsomerArrival {
    double rate_pps = 0;
    IsomerFlight flight;
};
using IsomerArrivals = std::vector<IsomerArrival>;

// One gamma ray of an isomer.
struct IsomerLevel {
    double efficiency = 0;          // of the detector at its energy; all as fractions
    double decayFraction = 0;       // decays while the gate is open
    double population = 0;          // isomeric ratio x gamma intensity
    double detectedFraction = 0;    // gamma rays seen per implanted ion
    double flightTime_us = 0;       // mean, in the laboratory
    double energy_keV = 0;
    double halfLife_us = 0;
    double isomericRatio = 0;
    double intensity = 0;
    int record = 0;                 // in the isomer database

    void Read(int record, const IsomerArrivals& arrivals);
    double UpdateDecayFraction(const IsomerArrivals& arrivals);
};

class Cisomer : public Celement {
public:
    static constexpr int MaxLevels = 49;

    Cisomer(const Celement& nucleus, int firstRecord, int count, const IsomerArrivals& arrivals);
    void SetArrivals(const IsomerArrivals& arrivals);

    int GetCount() const { return static_cast<int>(levels.size()); }
    const std::vector<IsomerLevel>& GetLevels() const { return levels; }
    double SumLevelValues() const;    // gamma rays seen per implanted ion
    double GetIonRate() const { return rate_pps; }
    int GetFirstRecord() const { return firstRecord; }

private:
    std::vector<IsomerLevel> levels;
    int firstRecord = 0;
    double rate_pps = 0;
};

// The isomers among the calculated nuclei.
class IsomerStore {
public:
    static constexpr int MaxCount = 4999;

    // Index of the nucleus, -1 when none arrive, -2 without a database, -3 without isomers, -4 when full. What was known of
    // its arrival is replaced.
    int Register(const Celement& nucleus, const std::function<IsomerArrivals()>& findArrivals);
    int FindIsomer(const Celement& nucleus) const;    // -1: not there
    const std::vector<Cisomer>& GetIsomers() const { return isomers; }
    void Clear() { isomers.clear(); }

private:
    std::vector<Cisomer> isomers;
};

// Reference line of the isomeric gamma plot, per unit rate: gamma rays of the detector settings spread evenly.
double GetReferenceGammaDensity(double energy_keV);    // per keV
double CalcIsomerDistribution(double rateSum_pps);     // over all energies

// Nuclei of "isomers.txt" with two numbers that the chart marks them by.
struct IsomerFlag {
    int code;      // Z x 1000 + N
    int number, flags;
};
const std::vector<IsomerFlag>& IsomerFlags();     // read at first use
int FindInNuclideList(const Celement& nucleus);   // index in IsomerFlags(), -1: not there
