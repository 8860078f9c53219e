#pragma once

#include <vector>

// Network of radioactive nuclides that decay into each other, implanted at constant rates. Times in s, rates in atoms/s,
// decay constants in 1/s.

constexpr int NuclideCode(int z, int n) { return z * 200 + n; }
constexpr int NuclideCodeZ(int code) { return code / 200; }
constexpr int NuclideCodeN(int code) { return code % 200; }

class Radiation {
public:
    static constexpr int MaxNuclides = 10000;
    static constexpr int Absent = -777;
    static constexpr int OutsideLink = -1;    // a daughter that the network does not hold
    static constexpr int FissionLink = -2;    // no daughter

    struct Link {
        int index = OutsideLink;
        double branching = 0;
    };
    struct Nuclide {
        int code;
        int classification;                   // how it decays
        double implantationRate = 0;
        double decayConstant;
        int modeCount = 0;
        Link daughters[2];
    };

    // All known nuclides, or those of a list of codes in its order (ended by a 0 or by its end).
    Radiation();
    explicit Radiation(const std::vector<int>& codes);

    int GetCount() const { return static_cast<int>(nuclides.size()); }
    Nuclide& GetNuclide(int i) { return nuclides[i]; }
    const Nuclide& GetNuclide(int i) const { return nuclides[i]; }
    int GetNuclideCode(int i) const;                  // Absent beyond the network
    int FindNuclideIndex(int code) const;             // Absent when it is not in the network
    int IndexOfNuclide(int z, int n) const;

    // Above the ceiling a nuclide decays at once, below the threshold it counts as stable.
    double GetUnboundCeiling() const { return unboundCeiling; }
    double GetStableThreshold() const { return stableThreshold; }
    void SetLimits(double stable, double unbound) { stableThreshold = stable; unboundCeiling = unbound; }
    bool IsUnbound(int i) const { return nuclides[i].decayConstant > unboundCeiling; }
    bool IsStable(int i) const { return nuclides[i].decayConstant <= stableThreshold; }

    // The codes of these nuclides and of all that their decays lead to, in the order of the network.
    std::vector<int> FindDescendants(const std::vector<int>& indexes) const;

    std::vector<double> values;                       // atoms of each nuclide
    double irradiationEnd = 0, finalTime = 0;

    void ResetValues();                               // no atoms, no implantation
    void ClearBelow(double threshold);
    double SumValues();
    double WeightedSum() const;                       // activity (1/s)

    struct Statistics {
        int count = 0, minZ = 0, maxZ = 0, minN = 0, maxN = 0;
        double minValue = 0, maxValue = 0, sum = 0;
    };
    const Statistics& CollectStatistics(std::vector<int>* codes = nullptr);
    const Statistics& GetStatistics() const { return statistics; }

    // Atoms per second that each nuclide gains, for the atoms given. An unbound one gains none: with the option
    // "Conservation" all that reaches it goes on to its daughters, otherwise it is lost.
    void Derivative(double time, const double* atoms, double* change) const;

private:
    void Build(const std::vector<int>& codes);
    void PassOnRate(int index, double rate, double* change, int depth) const;
    void AddToDaughter(int index, double rate, double* change, int depth) const;

    std::vector<Nuclide> nuclides;
    std::vector<int> indexOfCode;
    double stableThreshold = 0, unboundCeiling = 1e20;
    Statistics statistics;
};

// Brings the options for the shortest and longest half-life into order and sets the limits of the network from them.
void InitRadiationConstants(Radiation& network);
