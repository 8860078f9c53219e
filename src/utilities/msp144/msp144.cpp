#include "utilities/msp144/msp144.h"

#include "experiment/windowsettings.h"
#include "nucdata/matter/range.h"
#include "numerics/numericutilities.h"
#include "platform/novalue.h"

#include <algorithm>

// The coefficient falls as the iron saturates.
constexpr TablePoint Coefficients[] = {
    {-10000, 13.15}, {0.001, 13.15},  {0.53, 13.15},   {0.55, 13.15},  {0.56, 13.15},  {0.59, 13.145},  {0.6, 13.145},
    {0.62, 13.14},   {0.635, 13.13},  {0.65, 13.125},  {0.68, 13.1},   {0.73, 13.05},  {0.75, 13.025},  {0.765, 13.01},
    {0.775, 12.995}, {0.8, 12.965},   {0.82, 12.935},  {0.83, 12.925}, {0.835, 12.92}, {0.84, 12.915},  {0.85, 12.905},
    {0.855, 12.895}, {0.875, 12.875}, {0.89, 12.855},  {0.9, 12.845},  {0.915, 12.83}, {0.92, 12.82},   {0.93, 12.8},
    {0.94, 12.775},  {0.95, 12.75},   {0.96, 12.73},   {0.97, 12.715}, {0.98, 12.675}, {0.99, 12.64},   {1.0, 12.6},
    {1.085, 12.34},  {1.1, 12.3},     {1.13, 12.2},    {1.18, 12.08},  {1.3, 11.79},   {2.0, 9.9},      {5.0, 1.8}};

constexpr double StrongestField_T = 34.0 / 9;    // where k B^2 is largest, on the last straight piece of the table

double MspCoefficient(double B)
{
    const TablePoint* const last = std::end(Coefficients) - 1;
    const TablePoint* p = std::ranges::lower_bound(Coefficients + 1, last, B, {}, &TablePoint::x);
    const double k = p == last ? InterpolateLinear(p[-1].x, p[-1].y, p->x, p->y, B)
                               : InterpolateQuadratic(p[-1].x, p[-1].y, p->x, p->y, p[1].x, p[1].y, B);
    return std::max(k, 0.1);
}

double MspEnergy(double B, double X, double Q, double m)
{
    return std::max(MspCoefficient(B) * Sqr(B * X * Q / m), 1e-7);
}

double MspDistance(double E, double B, double Q, double m) { return m * std::sqrt(E / MspCoefficient(B)) / (Q * B); }

double MspField(double E, double X, double Q, double m)
{
    double low = 1e-8, high = StrongestField_T;
    if (!(MspEnergy(high, X, Q, m) >= E)) return NoValue;
    while (high - low > 1e-9 * high) {
        const double middle = (low + high) / 2;
        (MspEnergy(middle, X, Q, m) < E ? low : high) = middle;
    }
    return (low + high) / 2;
}

double MspGasPressure(const Celement& ion, double E, const Compound& detector)
{
    return 760 * GetRange(ion, E, detector) / std::max(detector.GetEntry3(), 1e-10);
}

static double CountChannels(const MspFocalScale& scale)
{
    return std::abs(scale.x2 - scale.x1) < 1e-8 ? 0.01 : scale.x2 - scale.x1;
}

double MspMetresToChannel(MspFocalScale& scale, double X)
{
    if (std::abs(scale.a) < 1e-8) scale.a = 0.01;
    return (X - scale.b) * CountChannels(scale) / scale.a + scale.x1;
}

double MspChannelToMetres(const MspFocalScale& scale, double channel)
{
    return scale.a * (channel - scale.x1) / CountChannels(scale) + scale.b;
}

bool IsOnDetector(const MspFocalScale& scale, double X)
{
    return X >= scale.b - 1e-12 && X <= scale.b + scale.a + 1e-12;
}
