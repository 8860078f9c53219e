#pragma once

#include <cmath>

class BLOCK;
class BLOCK_Optic;

// A rectangle or an ellipse through which rays pass: in position (mm) or in angle (mrad).
class Opening {
public:
    static Opening OfSlits(const BLOCK& block);
    static Opening OfAperture(const BLOCK& block);    // along the inside of an optical block
    static Opening OfAcceptance(const BLOCK_Optic& block);

    bool Cuts() const { return cuts; }
    bool Passes(double x, double y) const
    {
        if (!cuts) return true;
        const double u = std::abs(x - centre[0]), v = std::abs(y - centre[1]);
        if (!(u <= half[0] && v <= half[1])) return false;
        return !round || u * u * half[1] * half[1] + v * v * half[0] * half[0] <= half[0] * half[0] * half[1] * half[1];
    }

private:
    void Limit(int plane, double low, double high);
    void MakeRound(double smallest);    // where both planes are limited

    double centre[2] = {0, 0}, half[2] = {HUGE_VAL, HUGE_VAL};
    bool cuts = false, round = false;
};
