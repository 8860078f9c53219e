#include "utilities/foil/foilpulses.h"

#include "numerics/numericutilities.h"
#include "platform/remainingtime.h"
#include "platform/user.h"

#include <algorithm>
#include <cmath>

// The first phase of a pulse or pause has fine steps, what is left of it coarse ones.
static void Divide(double length_s, double fineStep_s, double coarseStep_s, int steps[2], double duration_s[2])
{
    constexpr int FineSteps = 100, MostCoarseSteps = 300;
    steps[0] = FineSteps;
    duration_s[0] = std::min(length_s, FineSteps * fineStep_s);
    duration_s[1] = length_s - duration_s[0];
    steps[1] = static_cast<int>(std::min<double>(MostCoarseSteps, duration_s[1] / coarseStep_s));
}

PulseSchedule BuildPulseSchedule(const FoilResults& r, int plotMode)
{
    constexpr int sizes[] = {1000, 10000, 100000, 1000000, 10000000};
    PulseSchedule s;
    s.totalSteps = sizes[std::clamp(plotMode, 0, 4)];
    if (r.pulses.onRatio >= 1) {
        s.steps[0] = plotMode > 0 ? 2500 : 500;
        s.steps[1] = s.totalSteps - s.steps[0];
        s.duration_s[0] = s.steps[0] * 100 * r.rise_s;
        s.duration_s[1] = s.steps[1] * r.plateau_s;
    } else if (r.pulses.length_s > 0 && r.plateau_s > 0) {
        Divide(r.pulses.length_s, 100 * r.rise_s, r.plateau_s, s.steps, s.duration_s);
        Divide((1 / r.pulses.onRatio - 1) * r.pulses.length_s, 100 * r.fall_s, r.plateau_s, s.steps + 2,
               s.duration_s + 2);
    } else
        return s;
    const int periods = s.totalSteps / (s.steps[0] + s.steps[1] + s.steps[2] + s.steps[3]);
    s.range_s = std::isfinite(s.GetPeriod()) ? periods * s.GetPeriod() : 0;
    return s;
}

namespace {

// The centre of the foil as time goes on. A thin foil follows the beam in microseconds, while a step of the schedule
// may last seconds: the equation of its temperature is stiff.
class HeatedFoil {
public:
    HeatedFoil(const FoilSetup& setup, const FoilResults& results, double start_s)
        : s(setup.settings), pulses(results.pulses), m0(setup.GetThickness_gcm2()), power(results.lostPower),
          T(s.InitialTemperature), m(m0), time(start_s)
    {
        if (pulses.onRatio >= 1) return;
        phase = std::fmod(start_s, 1 / pulses.rate_Hz);
        beamOn = phase <= pulses.length_s;
    }

    bool HasEnded() const { return !(m >= 0.05 * m0 && T <= 1e6); }
    double GetPowerShare() const { return beamOn ? m / m0 : 0; }    // what is lost follows what is left

    void Advance(double length_s)    // from one edge of a pulse to the next
    {
        if (pulses.onRatio >= 1) return Relax(length_s);
        while (length_s > 0 && !HasEnded()) {
            const double toEdge = std::max((beamOn ? pulses.length_s : 1 / pulses.rate_Hz) - phase, 0.0);
            const double part = std::min(length_s, toEdge);
            Relax(part);
            phase += part;
            length_s -= part;
            if (length_s <= 0) break;
            beamOn = !beamOn;
            phase = beamOn ? 0 : pulses.length_s;
        }
    }

private:
    // Over a small change of the temperature the radiation is linear in it, and the foil relaxes exponentially. That
    // is stable at any length of the step, which only has to keep the changes small.
    void Relax(double length_s)
    {
        constexpr double MostHeating = 0.004, MostLoss = 0.0005;
        while (length_s > 0 && !HasEnded()) {
            const double rate = FoilHeatingRate(s, T, m, power * GetPowerShare());
            const double capacity = FoilHeatCapacity(s, T) * m;
            const double damping = capacity > 1e-30 ? 8 * s.epsilon * StefanBoltzmann * Cube(T) / capacity : 0;

            double h = length_s;
            const double linear_s = MostHeating * std::max(T, 10.0) / std::abs(rate);
            if (!(damping * linear_s >= 1)) h = std::min(h, linear_s);    // else it never gets that far

            double heating, loss;
            for (;; h *= 0.9 * MostLoss * m / loss) {
                const double x = damping * h, reached = x > 1e-4 ? -std::expm1(-x) / x : 1 - x / 2;
                heating = rate * h * reached;
                const double meanHeating = x > 1e-4 ? rate * h * (1 - reached) / x : heating / 2;
                loss = std::max(-SublimationRate1(s, T + meanHeating), 0.0) * h;
                if (!(loss > MostLoss * m)) break;
            }
            if (lifetime < 0 && m - loss < m0 / 2) lifetime = time + h * (m - m0 / 2) / loss;
            T = std::max(T + heating, s.InitialTemperature);
            m -= loss;
            time += h;
            length_s = h > 0 ? length_s - h : 0;
        }
    }

    const FoilSettings& s;
    const FoilPulses pulses;
    const double m0, power;
    double phase = 0;    // since the last pulse began
    bool beamOn = true;

public:
    double T, m;    // K, g/cm2
    double time, lifetime = -1;
};

}    // namespace

std::optional<FoilHistory> SimulateFoil(const FoilSetup& setup, const FoilResults& results, RunMonitor& monitor)
{
    const PulseSchedule schedule = BuildPulseSchedule(results, setup.settings.PlotMode);
    if (!(schedule.range_s > 0 && setup.GetThickness_gcm2() > 0)) return {};

    FoilHistory history;
    history.start_s = 0.01 * results.rise_s;
    history.stop_s = history.start_s + schedule.range_s;
    HeatedFoil foil(setup, results, history.start_s);
    const auto record = [&](bool inCurves) {
        history.temperatures.Include(foil.T);
        history.thicknesses.Include(1000 * foil.m);
        if (!inCurves) return;
        history.temperature.Add(foil.time, foil.T);
        history.power.Add(foil.time, 100 * foil.GetPowerShare());
        history.thickness.Add(foil.time, 1000 * foil.m);
    };
    record(true);

    const int total = schedule.totalSteps, stride = std::max(total / 10000, 1);
    RemainingTime progress(&monitor, total);
    for (int done = 0, phase = 0; done < total && !foil.HasEnded(); phase = (phase + 1) % 4) {
        const int steps = schedule.steps[phase];
        if (steps == 0) foil.Advance(schedule.duration_s[phase]);    // too short for a step of its own
        for (int i = 0; i < steps && done < total && !foil.HasEnded(); ++i) {
            if (done % 100000 == 0 && !progress.GoOn(done)) return {};
            foil.Advance(schedule.duration_s[phase] / steps);
            ++done;
            record(done % stride == 0 && !foil.HasEnded());
        }
    }
    if (foil.HasEnded()) {
        record(true);
        history.stop_s = foil.time;
    }
    history.lifetime_s = foil.lifetime;
    return history;
}
