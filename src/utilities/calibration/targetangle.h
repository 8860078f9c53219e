#pragma once

// Two dipoles bring the beam onto the KOVA3 target at an angle: the first one bends it aside, the second one back to the
// target. Their fields and currents follow from fixed calibrations of these two magnets.

struct SteeringMagnet {
    double angle_deg, field_kG, current_A;    // NoValue for a field beyond the calibration
};

struct TargetSteering {
    SteeringMagnet dp2, m22;
};

TargetSteering CalcTargetSteering(double brho_Tm, double angle_deg);
