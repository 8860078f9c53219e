/*
 * Applies the losses of a block that holds fragments for a time, and reads tables of efficiency
 * against rate. SetFileName stores a name and may call Read at once; Read checks the header and
 * each point in a local table before it replaces the member. Interpolate then looks a rate up in
 * the scale of the file, linear or decimal logarithm, and returns a plain efficiency.
 */
#include "beamline/blocks/block_delay.h"

#include "beamline/numberlist.h"

#include <algorithm>

BLOCK_Delay::BLOCK_Delay() : BLOCK_Optic(BlockKind::Delay) { SetSlitsInUse(false, false); }

double BLOCK_Delay::GetTransmission(double* row) const
{
    return MultiplyFactors(BLOCK_Optic::GetTransmission(row), {survivalFactor, efficiencyFactor, rateFactor}, 5, row);
}

void BLOCK_Delay::ResetTransmission()
{
    BLOCK_Optic::ResetTransmission();
    survivalFactor = efficiencyFactor = rateFactor = 1;
}

// The limits are inclusive and have to rise: with 50 and 150, mass 50 takes the first region, 51
// the second and 151 the third.
const EfficiensyRegion& EfficiensyStruct::GetRegion(int A) const
{
    if (A <= regions[0].limit) return regions[0];
    return A <= regions[1].limit ? regions[1] : regions[2];
}

// ---- efficiency files

int EfficiensyRegionFile::SetFileName(const std::string& name, bool read)
{
    // Name, table and error are cleared before reading, so going back needs a copy of the whole
    // object.
    const EfficiensyRegionFile before = *this;
    fileName = FirstLine(name);
    table.reset();
    error.clear();
    if (!read || fileName.empty()) return 1;
    const int result = Read();
    if (result < -1) {    // a damaged file changes nothing; the name of a missing one is kept for later
        // The message is saved first, as restoring the object overwrites it.
        const std::string what = error;
        *this = before;
        error = what;
    }
    return result;
}

int EfficiensyRegionFile::Read()
{
    NumberFile file;
    if (!file.Open(fileName)) {
        error = fileName + " cannot be opened";
        return -1;
    }
    const auto damaged = [&](int code, const std::string& what) {
        error = file.Complain(what);
        return code;
    };
    double head[3] = {};
    // Two numbers are enough; a missing third one leaves the flag for logarithmic values at 0.
    const int count = file.Next(head, 3);
    if (count < 1) return damaged(-2, "the number of points is missing");
    if (count < 2) return damaged(-3, "the flag for logarithmic rates is missing");
    // Checked before the conversion to int, and written so that a value that is not a number fails
    // too.
    if (!(head[0] >= 2 && head[0] <= 1e6)) return damaged(-4, "at least two points are needed");

    const int n = int(head[0]);
    distribution2 read(0, 1, n - 1, "pps", "efficiency");
    double firstStep = 0;
    for (int i = 0; i < n; ++i) {
        double point[2];
        const int numbers = file.Next(point, 2);
        if (numbers < 0) return damaged(-5, Format("the file ends after %d of %d points", i, n));
        if (numbers < 2) return damaged(-6, "a rate and an efficiency are expected");
        if (i > 0) {
            const double step = point[0] - read.GetXAt(i - 1);
            if (i == 1) firstStep = step;
            // The first step sets the direction. Rates 10, 20, 15 fail with -5 * 10 < 0, and a
            // repeated rate fails with a product of 0.
            if (!(step * firstStep > 0)) return damaged(-6, "the rates have to rise, or to fall, from line to line");
        }
        read.SetXY(i, point[0], point[1]);
    }
    read.UpdateLimits();
    table = std::move(read);
    logRates = head[1] != 0;
    logValues = head[2] != 0;
    error.clear();
    return 1;
}

// A parabola through rates that lie decades apart swings far beyond its points, and below 0.
static double InterpolateWithinNeighbours(const distribution2& table, double u)
{
    // The search has no end check, so u must lie inside the table, as Interpolate ensures. The
    // product is positive while both points are on the same side of u, for rising and falling
    // rates alike: with 2, 3, 5 and u = 4 it stops at i = 1.
    int i = 0;
    while ((table.GetXAt(i) - u) * (table.GetXAt(i + 1) - u) > 0) ++i;
    const auto [low, high] = std::minmax({table.GetValueAt(i), table.GetValueAt(i + 1)});
    return std::clamp(table.Interpolate(u, FourPointMethod), low, high);
}

double EfficiensyRegionFile::Interpolate(double rate) const
{
    // A factor of 1 means no loss; the test also keeps log10 from a rate of 0 or below.
    if (!table || !(rate > 0)) return 1;
    const double u = logRates ? std::log10(rate) : rate;
    double value;
    // Outside the table the value at the nearer edge holds, without extrapolation.
    if (u <= table->GetLowEdge()) value = table->GetValueAt(table->GetLowIndex());
    else if (u >= table->GetHighEdge()) value = table->GetValueAt(table->GetHighIndex());
    else value = InterpolateWithinNeighbours(*table, u);
    return logValues ? std::pow(10, value) : value;
}
