#include "reactions/residues/exactdecay.h"

#include "reactions/radiation.h"

#include <algorithm>
#include <cmath>

// The matrix exponential by repeated squaring. It starts from a step so short that a single decay is all that happens,
// and each time is put together from the steps of its binary digits. All terms are positive, so nothing cancels; the
// diagonal is computed anew for each step, as by Al-Mohy and Higham, SIAM J. Matrix Anal. Appl. 31 (2009) 970.

namespace {

constexpr double Negligible = 1e-150;    // products of smaller numbers are slow to compute with

// What becomes of one atom of each nuclide in one step. The beam is a last nuclide that never runs out.
class Propagator {
public:
    Propagator(const Radiation& network, bool irradiated) : count(network.GetCount())
    {
        // The derivative for a single atom tells where its decays lead.
        std::vector<double> atoms(count), change(count);
        for (int from = 0; from <= count; ++from) {
            const bool beam = from == count;
            if (!beam) atoms[from] = 1;
            network.Derivative(beam && irradiated ? -1 : network.irradiationEnd, atoms.data(), change.data());
            if (!beam) atoms[from] = 0;
            decayConstants.push_back(beam ? 0 : std::max(-change[from], 0.));
            std::vector<Share>& column = columns.emplace_back();
            for (int to = 0; to < count; ++to)
                if (change[to] > 0) column.push_back({to, change[to]});
        }
    }

    double GetFastestDecay() const { return std::ranges::max(decayConstants); }
    double GetStep() const { return step_s; }

    void SetFirstStep(double time_s)
    {
        for (std::vector<Share>& column : columns)
            for (Share& share : column) share.value *= time_s;
        SetStep(time_s);
    }

    void DoubleStep()
    {
        std::vector<std::vector<Share>> doubled(columns.size());
        std::vector<double> sum(count);
        std::vector<int> touched;
        const auto add = [&](int to, double value) {
            if (sum[to] == 0 && value > 0) touched.push_back(to);
            sum[to] += value;
        };
        for (int from = 0; from <= count; ++from) {
            for (const auto [between, first] : columns[from]) {
                add(between, first * (survival[from] + survival[between]));
                for (const auto [to, second] : columns[between]) add(to, first * second);
            }
            doubled[from].reserve(touched.size());
            for (const int to : touched) {
                if (sum[to] > Negligible) doubled[from].push_back({to, sum[to]});
                sum[to] = 0;
            }
            touched.clear();
        }
        columns = std::move(doubled);
        SetStep(2 * step_s);
    }

    std::vector<double> Apply(const std::vector<double>& atoms) const
    {
        std::vector<double> after(count);
        for (int from = 0; from <= count; ++from) {
            const double number = from == count ? 1 : atoms[from];
            if (number < Negligible) continue;
            if (from < count) after[from] += survival[from] * number;
            for (const auto [to, share] : columns[from]) after[to] += share * number;
        }
        return after;
    }

private:
    struct Share {
        int to;
        double value;
    };

    void SetStep(double time_s)
    {
        step_s = time_s;
        survival.clear();
        for (const double lambda : decayConstants)
            survival.push_back(lambda * step_s < 340 ? std::exp(-lambda * step_s) : 0);
    }

    int count;
    double step_s = 0;
    std::vector<double> decayConstants, survival;
    std::vector<std::vector<Share>> columns;    // of the atoms that have decayed
};

}    // namespace

std::vector<std::vector<double>> SolveDecay(const Radiation& network, bool irradiated, const std::vector<double>& start,
                                            const std::vector<double>& times_s)
{
    std::vector<std::vector<double>> atoms(times_s.size(), start);
    Propagator propagator(network, irradiated);
    double shortest = 1 / std::max(propagator.GetFastestDecay(), 1e-30), longest = 0;
    for (const double time : times_s)
        if (time > 0) shortest = std::min(shortest, time), longest = std::max(longest, time);

    propagator.SetFirstStep(std::ldexp(1, std::ilogb(shortest) - 32));
    for (; propagator.GetStep() <= longest; propagator.DoubleStep())
        for (size_t i = 0; i < times_s.size(); ++i)
            if (std::fmod(std::floor(times_s[i] / propagator.GetStep()), 2) == 1) atoms[i] = propagator.Apply(atoms[i]);
    return atoms;
}
