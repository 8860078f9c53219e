#include "utilities/calibration/targetangle.h"

#include "nucdata/kinematics.h"
#include "platform/novalue.h"

#include <algorithm>

TargetSteering CalcTargetSteering(double brho_Tm, double angle_deg)
{
    TargetSteering result{{0.395 * angle_deg + 30}, {1.395 * angle_deg, NoValue, NoValue}};

    double B = result.dp2.field_kG = 10 * brho_Tm * std::max(result.dp2.angle_deg, 1.0) / 60;
    // from 14.9 kG on the iron saturates
    result.dp2.current_A = B < 14.9 ? -0.057552 * B * B + 56.206913 * B - 25.124 : 79.26568 * B * B - 2291.50675 * B + 17346.1061;

    // The effective length of the second magnet shrinks with the rigidity; at 6.76 Tm nothing is left of it.
    const double length_m = 0.452961 - 0.067 * brho_Tm;
    if (brho_Tm >= 6.76) return result;
    B = result.m22.field_kG = 10 * brho_Tm * std::max(DegToRad(result.m22.angle_deg), 1e-6) / length_m;
    result.m22.current_A = 0.108544 * B * B + 30.38395 * B - 0.76498;
    return result;
}
