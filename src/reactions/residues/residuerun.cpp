#include "reactions/residues/residuerun.h"

#include "numerics/ode/integrators.h"
#include "platform/options.h"
#include "platform/text.h"
#include "platform/user.h"
#include "plotdata/grid.h"
#include "reactions/residues/exactdecay.h"

#include <algorithm>

namespace {

constexpr double ShortestTime_s = 1e-7, FirstPoint_s = 1e-8;
constexpr double FastestSource = 1e9;    // decay constant; a faster nucleus never reaches a material

// The integrator of the options, for one phase: its clock starts at 0, and the implantation is on or off throughout.
class Stepper {
public:
    enum { Reached = 2, WorkLimit = 4 };    // other flags are failures

    Stepper(ResidueResults& run, bool irradiated, std::vector<double> start)
        : atoms(std::move(start)), run(run), work(100 + 21 * atoms.size()),
          derivative([&network = run.network, irradiated](double, const double* y, double* change) {
              network.Derivative(irradiated ? 0 : network.irradiationEnd, y, change);
          })
    {
    }

    int Advance(double until)
    {
        switch (run.model) {
        case 0: return AdvanceAdams(until);
        case 1: return AdvanceFehlberg(until);
        case 2: return AdvanceCashKarp(until);
        default: return flag;
        }
    }

    std::vector<double> atoms;
    int workDone = 0;

private:
    int GetCount() const { return static_cast<int>(atoms.size()); }

    int AdvanceAdams(double until)
    {
        double relative = run.relativeError, absolute = run.absoluteError;
        OdeSolve(derivative, GetCount(), atoms.data(), time, until, relative, absolute, flag, work.data(), state);
        workDone = SharedIntegratorWork().count;
        return flag == 5 ? WorkLimit : flag;
    }

    int AdvanceFehlberg(double until)
    {
        constexpr int ToleranceRaised = 3, PointsTooDense = 7;    // neither has reached the time asked for
        do {
            flag = R8_RKF45(derivative, GetCount(), atoms.data(), work.data(), time, until, run.relativeError,
                            run.absoluteError, flag == PointsTooDense ? Reached : flag);
        } while (flag == ToleranceRaised || flag == PointsTooDense);
        workDone = SharedIntegratorWork().count;
        return flag;
    }

    int AdvanceCashKarp(double until)
    {
        int good = 0, bad = 0;
        const OdeStatus status =
            odeint(atoms.data(), GetCount(), time, until, run.relativeError, until, 0, good, bad, derivative);
        time = until;
        workDone = good + bad;
        return status == OdeStatus::Failed ? WorkLimit : Reached;
    }

    ResidueResults& run;
    std::vector<double> work;
    OdeFunction derivative;
    int state[5] = {}, flag = 1;
    double time = 0;
};

// Output points in equal ratios, counted from the start of the phase.
std::vector<double> GetPhaseTimes(const ResidueResults& run, bool irradiated)
{
    const double end = run.network.irradiationEnd;
    if (irradiated) return LogGrid(FirstPoint_s, end, run.implantPoints - 1);
    std::vector<double> times;
    for (int k = 1; k < run.decayPoints; ++k)
        times.push_back(end * std::expm1(std::log1p(run.decayTime / end) * k / run.decayPoints));
    times.push_back(run.decayTime);
    return times;
}

void AddPoint(ResidueResults& run, double time, const std::vector<double>& atoms)
{
    run.network.values = atoms;
    run.network.ClearBelow(run.threshold);
    run.times.push_back(time);
    run.atoms.push_back(run.network.values);
    run.activity.push_back(run.network.WeightedSum());
}

// Carries the atoms through a phase. Returns the flag of the integrator; 0 after Esc.
int RunPhase(ResidueResults& run, bool irradiated, std::vector<double>& atoms, RunMonitor& monitor)
{
    const std::vector<double> times = GetPhaseTimes(run, irradiated);
    const double start = irradiated ? 0 : run.network.irradiationEnd;
    const auto goOn = [&](int k, int work) {
        monitor.Report(100 * (int(run.times.size()) - 2) / (run.implantPoints + run.decayPoints),
                       Format("%s: %.02e sec  (n=%i,s=%i)", irradiated ? "Implantation" : "Decay ", start + times[k],
                              k + 1, work));
        return !monitor.StopRequested();
    };

    int k = 0;
    const int count = static_cast<int>(times.size());
    for (Stepper stepper(run, irradiated, atoms); k < count && run.stiffFrom[0] < 0; ++k) {
        const int flag = stepper.Advance(times[k]);
        if (flag == Stepper::WorkLimit) {
            run.stiffFrom[!irradiated] = k;
            break;
        }
        if (flag != Stepper::Reached) return flag;
        AddPoint(run, start + times[k], stepper.atoms);
        if (k + 1 == count) atoms = stepper.atoms;
        if (!goOn(k, stepper.workDone)) return 0;
    }
    if (k == count) return Stepper::Reached;

    for (std::vector<double>& point : SolveDecay(run.network, irradiated, atoms, {times.begin() + k, times.end()})) {
        AddPoint(run, start + times[k], point);
        atoms = std::move(point);
        if (!goOn(k++, 0)) return 0;
    }
    return Stepper::Reached;
}

// The network of what the sources lead to, with their rates; nothing to implant gives an empty one.
ResidueResults PrepareRun(Radiation& full, const ResidueSource& source)
{
    OptionRecord& options = Options();
    options.IrrTime = std::max(options.IrrTime, ShortestTime_s);
    options.DecayTime = std::max(options.DecayTime, ShortestTime_s);
    InitRadiationConstants(full);

    ImplantList isotopes = source.isotopes;
    const ImplantList outsiders = RemoveOutsiders(isotopes, full);
    std::vector<int> indexes;
    for (const ImplantedIsotope& isotope : isotopes) indexes.push_back(full.IndexOfNuclide(isotope.Z, isotope.N));

    ResidueResults run{.source = source, .outsiders = outsiders, .totalRate_pps = GetTotalRate(isotopes),
                       .network = Radiation(full.FindDescendants(indexes)), .model = options.model,
                       .implantPoints = std::clamp(options.Nimplant, 2, MostResiduePoints),
                       .decayPoints = std::clamp(options.Nfinal, 2, MostResiduePoints), .decayTime = options.DecayTime,
                       .absoluteError = options.AbsErr, .relativeError = options.RelErr,
                       .threshold = options.Y_threshold, .shortestHalfLife = options.T12min,
                       .longestHalfLife = options.T12max};
    Radiation& network = run.network;
    for (const auto& [Z, N, rate] : isotopes) network.GetNuclide(network.IndexOfNuclide(Z, N)).implantationRate += rate;
    network.irradiationEnd = options.IrrTime;
    network.finalTime = options.IrrTime + options.DecayTime;
    return run;
}

const char* FindSourceFault(const ResidueResults& run)
{
    const Radiation& network = run.network;
    if (run.source.mode != ImplantMode::OneNucleus)
        return network.GetCount() == 0 ? "No implanted isotopes\n in this mode!" : nullptr;
    const int index = network.IndexOfNuclide(run.source.isotopes.at(0).Z, run.source.isotopes.at(0).N);
    const bool unbound = index == Radiation::Absent || network.GetNuclide(index).decayConstant > FastestSource;
    return unbound ? "MODE=1 => \nImplanted isotope is unbound!" : nullptr;
}

}    // namespace

std::optional<ResidueResults> CalcResidues(User& user, Radiation& fullNetwork, const ResidueSource& source)
{
    ResidueResults run = PrepareRun(fullNetwork, source);
    if (const char* fault = FindSourceFault(run)) {
        user.Show(Box::Error, fault, "Error!");
        return std::nullopt;
    }

    std::unique_ptr<RunMonitor> monitor = user.Watch("Radioactive decay");
    std::vector<double> atoms(run.network.GetCount());
    AddPoint(run, 0, atoms);
    int flag = RunPhase(run, true, atoms, *monitor);
    if (flag == Stepper::Reached) flag = RunPhase(run, false, atoms, *monitor);
    monitor.reset();
    if (flag != Stepper::Reached) {
        if (flag != 0) user.Show(Box::Error, Format("Return Flag is %d", flag), "Integrator Error!");
        return std::nullopt;
    }
    run.network.CollectStatistics();
    return run;
}
