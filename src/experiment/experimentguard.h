#pragma once

#include <memory>

// Gives the experiment back on every way out of a scope. Whoever must vary the set-up to find something out (a scan, a
// plot, a calculator) holds one:
//
//     {
//         ExperimentGuard guard;
//         for (...) { change the target, tune, transmit }
//     }
//     now change what is meant to stay, and invalidate the results
//
// It covers all blocks with their matter, profiles, matrices and distributions; projectile, emittance and offset of the
// beam; setting fragment and current nucleus; all of Settings(); mass model, user cross sections, fission regions and
// gates; the calculated nuclei with their columns and the work record; Experiment() with its modified flag. So let the
// user's dialog store its settings before the guard is made. File names (Paths()) and caches of models are left alone.
//
// Everything comes back in place: pointers to blocks, and to nuclei calculated before, are valid afterwards. Blocks may
// be inserted, swapped and switched meanwhile, but none of the guarded ones deleted. Guards may be nested.
class ExperimentGuard {
public:
    enum class Results {
        Copied,      // the work sees the calculated nuclei; what it does to them is taken back
        SetAside,    // it starts without any, which costs nothing however many there are
        Unguarded    // what it calculates stays
    };
    explicit ExperimentGuard(Results results = Results::Copied);
    ExperimentGuard(const ExperimentGuard&) = delete;
    ExperimentGuard& operator=(const ExperimentGuard&) = delete;
    ~ExperimentGuard();

    void Restore();    // back to the start, say between the points of a scan; the guard goes on

private:
    struct Saved;
    std::unique_ptr<Saved> saved;
};
