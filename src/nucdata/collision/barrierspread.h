#pragma once

#include <array>

class Celement;

// Two nuclei meet many barriers, not one: their surfaces vibrate, and a deformed nucleus may turn its tip or its side
// to the other. The low barriers let far more through than tunnelling alone. Rowley, Satchler, Stelson, Phys. Lett. B
// 254 (1991) 25.
class BarrierSpread {
public:
    // Height and place of the one barrier between the two as spheres.
    BarrierSpread(const Celement& projectile, const Celement& target, double barrier_MeV, double radius_fm);

    // The mean of a function of how much (MeV) a barrier lies above that one.
    template <class Function> double Average(Function function) const
    {
        double sum = 0;
        for (int i = 0; i < Count; ++i) sum += Weights()[i] * function(mean_MeV + GetDeviation(i) * sigma_MeV);
        return sum;
    }
    double GetMeanShift() const { return mean_MeV; }

private:
    static constexpr int Count = 41;
    static constexpr double GetDeviation(int i) { return 2.5 * (2. * i / (Count - 1) - 1); }    // in sigma
    static const std::array<double, Count>& Weights();

    double mean_MeV, sigma_MeV;
};
