#include "transport/degrader/wedgeangles.h"

#include "beamline/blocks/block_gfs.h"
#include "beamline/optics/lineoptics.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "numerics/fit/fits.h"
#include "numerics/numericutilities.h"
#include "platform/user.h"
#include "transport/degrader/degraderprobe.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>

namespace {

// An ion beside the central one of the setting fragment, and the energy of that one.
struct Neighbour {
    std::array<double, 6> at{};    // mm, mrad, % as in the matrices
    double energy_MeVu = 0;
};

// A layer takes more energy from slow ions than from fast ones, and so enlarges the relative deviation. A wedge on the
// way takes it by their place.
void CrossLayer(Neighbour& ion, const BLOCK_Compound& block)
{
    const Creglage& fragment = SettingFragment();
    const double before = MomentumFromEnergy(fragment, ion.energy_MeVu);
    const auto behind = [&](double part) {
        const double energy = EnergyFromMomentum(fragment, before * (1 + 0.01 * part * ion.at[5]));
        const double thickness = block.GetThicknessAt(part * ion.at[0], part * ion.at[2]);
        return MomentumFromEnergy(fragment, GetEnergyAfterLayer(fragment, energy, block.material, thickness));
    };
    constexpr double Part = 0.1;
    const double centre = behind(0);
    ion.energy_MeVu = EnergyFromMomentum(fragment, centre);
    ion.at[5] = centre > 0 ? 100 * (behind(Part) - behind(-Part)) / (2 * Part * centre) : 0;
}

// Through the blocks behind one up to another: to the exit of optics, or to the entrance of a layer.
Neighbour Follow(Neighbour ion, const BLOCK* from, const BLOCK* to)
{
    while (from != to && (from = from->GetNextEnabled())) {
        if (from->IsOptical()) {
            const std::array<double, 6> in = ion.at;
            for (int i = 0; i < 4; ++i) {
                ion.at[i] = 0;
                for (int k = 0; k < 6; ++k) ion.at[i] += static_cast<const BLOCK_Optic*>(from)->matrix(i, k) * in[k];
            }
        } else if (from != to && LayerOf(*from))
            CrossLayer(ion, static_cast<const BLOCK_Compound&>(*from));
    }
    return ion;
}

Neighbour FollowToWedge(const BLOCK_Wedge& wedge)
{
    const BLOCK& start = Blocks().Stripper();
    return Follow({{0, 0, 0, 0, 0, 1}, start.CalcEnergyAfter(SettingFragment(), -1, true)}, &start, &wedge);
}

double GetDispersion(const Neighbour& arriving, const BLOCK_Wedge& wedge)    // mm/%, in the plane of the wedge
{
    return arriving.at[2 * wedge.plane] / arriving.at[5];
}

bool IsDispersive(double dispersion) { return std::abs(dispersion) > 1e-10; }

}    // namespace

DegraderAngles CalcDispersivePlaneOptics(const BLOCK_Wedge_Dlg& data)
{
    const Creglage& ion = SettingFragment();
    const int row = 2 * data.wedge.plane;
    Neighbour arriving = FollowToWedge(data.wedge);
    const double dispersion = GetDispersion(arriving, data.wedge);
    if (!data.HasLeftSlit() || !data.HasRightSlit() || !IsDispersive(dispersion)) return {};

    // Behind the wedge: where an ion of the right energy arrives that left it 1 mm from the axis, and where the deviation
    // of 1 % leads one from the axis.
    for (double& coordinate : arriving.at) coordinate /= dispersion * arriving.at[5];
    arriving.at[5] = 0;
    arriving.energy_MeVu = data.energyBehind_MeVu;
    const BLOCK* const target = data.targetBlock ? data.targetBlock : &data.wedge;
    const double magnification = Follow(arriving, &data.wedge, target).at[row];
    const double onward = Follow({{0, 0, 0, 0, 0, 1}, data.energyBehind_MeVu}, &data.wedge, target).at[row];
    const bool dispersive = std::abs(onward) > 1.3e-5;

    const IonRange ranges = SelectRangeTable(ion, data.wedge.material);
    const auto rangeAt = [&](double energy_MeVu, double deviation_percent) {
        const double momentum = (1 + 0.01 * deviation_percent) * MomentumFromEnergy(ion, energy_MeVu);
        return ranges.GetRange(EnergyFromMomentum(ion, momentum));
    };

    // At each place the wedge must take away the range that the ions have there beyond the one they are to keep.
    constexpr int Points = 257;
    double x_mm[Points], achromatic[Points], monochromatic[Points];    // mg/cm2
    for (int i = 0; i < Points; ++i) {
        x_mm[i] = data.leftSlit_mm + i * std::abs(data.rightSlit_mm - data.leftSlit_mm) / (Points - 1);
        const double before = rangeAt(data.energyBefore_MeVu, x_mm[i] / dispersion);
        achromatic[i] = dispersive ? before - rangeAt(data.energyBehind_MeVu, -magnification / onward * x_mm[i]) : 0;
        monochromatic[i] = before - ranges.GetRange(data.energyBehind_MeVu);
    }
    const auto angleOf = [&](const double (&thickness)[Points]) {    // a micron per mm is a mrad
        const FitResult line = PolynomialFit(x_mm, thickness, 1);
        return line.status < 0 ? NoValue : 10 * line.coef[1] / data.wedge.material.GetDensity();
    };
    if (x_mm[Points - 1] - x_mm[0] < 1e-6) return {};
    return {dispersive ? angleOf(achromatic) : NoValue, angleOf(monochromatic)};
}

double LocateMinimum(const Curve& curve)
{
    std::vector<double> x, v;
    for (int i = 0; i < curve.GetCount(); ++i)
        if (curve.HasPoint(i)) x.push_back(curve.x[i]), v.push_back(curve.y[i]);
    const int n = int(v.size()) - 1;
    if (n < 2) return NoValue;
    const int first = int(std::ranges::min_element(v) - v.begin());
    int last = first;
    while (last < n && v[last + 1] == v[first]) ++last;
    const int h = (first + last) / 2;
    if (h == 0 || h == n) return NoValue;

    // The lowest point belongs to the flank of its higher neighbour. A flank without a second point mirrors the other.
    const auto slope = [&](int a, int b) { return (v[a] - v[b]) / (x[a] - x[b]); };
    double left, right;
    if (v[h - 1] < v[h + 1]) {
        right = slope(h + 1, h);
        left = h >= 2 ? slope(h - 1, h - 2) : -right;
    } else {
        left = slope(h - 1, h);
        right = h + 2 <= n ? slope(h + 1, h + 2) : -left;
    }
    if (!(left < 0 && right > 0)) return NoValue;
    return ((v[h - 1] - x[h - 1] * left) - (v[h + 1] - x[h + 1] * right)) / (right - left);
}

// The dispersion changes its sign at the achromatic angle. With both extremes on one side of it the farther one is a
// spike of the fit.
static void RemoveSpike(Curve& dispersion, double achromatic_mrad)
{
    int lowest = -1, highest = -1;
    for (int i = 0; i < dispersion.GetCount(); ++i) {
        if (!dispersion.HasPoint(i)) continue;
        if (lowest < 0 || dispersion.y[i] < dispersion.y[lowest]) lowest = i;
        if (highest < 0 || dispersion.y[i] > dispersion.y[highest]) highest = i;
    }
    const auto [first, second] = std::minmax(lowest, highest);
    if (achromatic_mrad > dispersion.x[second]) dispersion.y[first] = NoValue;
    if (achromatic_mrad < dispersion.x[first]) dispersion.y[second] = NoValue;
}

static constexpr int CoarsestGrid = 16;    // intervals

// On a fine grid the bottom of the curve is flat and rough; its flanks then show in fewer points. Behind narrow slits all is
// flat but for the lowest point.
static double EstimateMinimum(const Curve& widths)
{
    if (const double angle_mrad = LocateMinimum(widths); HasValue(angle_mrad)) return angle_mrad;
    Curve coarse(" ");
    const int stride = std::max((widths.GetCount() - 1) / CoarsestGrid, 1);
    for (int i = 0; i < widths.GetCount(); i += stride) coarse.Add(widths.x[i], widths.y[i]);
    if (const double angle_mrad = LocateMinimum(coarse); HasValue(angle_mrad)) return angle_mrad;
    int lowest = 0;
    for (int i = 0; i < widths.GetCount(); ++i)
        if (widths.HasPoint(i) && !(widths.y[i] >= widths.y[lowest] && widths.HasPoint(lowest))) lowest = i;
    const bool inside = lowest > 0 && lowest + 1 < widths.GetCount() && widths.HasPoint(lowest - 1) && widths.HasPoint(lowest + 1);
    return inside ? widths.x[lowest] : NoValue;
}

// The steps of the grid can be many times the angle sought, and its flanks bent by slits. But near its minimum the
// square of a width that no slit cuts is a parabola: what the wedge leaves of the dispersion, squared, and a constant.
// It is best read where the two are equal.
static double RefineMinimum(DegraderProbe& probe, const BLOCK_Wedge_Dlg& data, BeamAtBlock::Spread BeamAtBlock::*of,
                            double angle_mrad)
{
    if (!HasValue(angle_mrad)) return NoValue;
    const double low = data.minAngle_mrad, high = data.maxAngle_mrad;
    double step = (high - low) / CoarsestGrid;
    for (int round = 0; round < 4; ++round) {
        const double middle = std::clamp(angle_mrad, low + step, high - step);
        double square[3];
        for (int k = 0; k < 3; ++k) {
            data.wedge.SetAngle(middle + (k - 1) * step);
            const std::optional<BeamAtBlock> beam = probe.Transmit();
            if (!beam) return angle_mrad;
            square[k] = Sqr((*beam.*of).sigma);
        }
        const double slope = (square[2] - square[0]) / 2, curvature = (square[2] + square[0]) / 2 - square[1];
        if (!(curvature > 0)) return angle_mrad;
        const double shift = -slope / (2 * curvature), least = std::max(square[1] + slope * shift / 2, 0.0);
        angle_mrad = middle + shift * step;
        step = std::min(step * std::clamp(std::sqrt(least / curvature), 0.25, 2.0), (high - low) / 8);
    }
    return angle_mrad >= low && angle_mrad <= high ? angle_mrad : NoValue;
}

WedgeAngleScan ScanWedgeAngles(const BLOCK_Wedge_Dlg& data, int intervals, RunMonitor& monitor)
{
    assert(data.targetBlock != nullptr && intervals > 0);
    WedgeAngleScan scan;
    DegraderProbe probe(data.wedge, *data.targetBlock);
    data.wedge.SetProfileMode(WedgeProfile::Wedge);
    for (int i = 0; i <= intervals; ++i) {
        if ((scan.stopped = monitor.StopRequested())) return scan;
        monitor.Report(100.0 * i / intervals, "");
        const double angle_mrad = std::lerp(data.minAngle_mrad, data.maxAngle_mrad, double(i) / intervals);
        data.wedge.SetAngle(angle_mrad);
        const std::optional<BeamAtBlock> beam = probe.Transmit();
        scan.transmitted |= beam.has_value();
        scan.positionWidth.Add(angle_mrad, beam ? beam->position_mm.sigma : NoValue);
        scan.energyWidth.Add(angle_mrad, beam ? beam->energy_MeVu.sigma : NoValue);
        scan.reducedDispersion.Add(angle_mrad, beam ? probe.GetReducedDispersion() : NoValue);
        scan.positionPerMomentum.Add(angle_mrad, beam ? probe.GetPositionPerMomentum() : NoValue);
    }
    // Behind slits the energies go on getting narrower beyond the monochromatic slope.
    probe.OpenLaterSlits();
    Curve uncutEnergyWidth(" ");
    for (int i = 0; i <= CoarsestGrid; ++i) {
        const double angle_mrad = std::lerp(data.minAngle_mrad, data.maxAngle_mrad, double(i) / CoarsestGrid);
        data.wedge.SetAngle(angle_mrad);
        const std::optional<BeamAtBlock> beam = probe.Transmit();
        uncutEnergyWidth.Add(angle_mrad, beam ? beam->energy_MeVu.sigma : NoValue);
    }
    if (!IsDispersive(GetDispersion(FollowToWedge(data.wedge), data.wedge))) return scan;    // no angle sorts the momenta
    scan.angles = {RefineMinimum(probe, data, &BeamAtBlock::position_mm, EstimateMinimum(scan.positionWidth)),
                   RefineMinimum(probe, data, &BeamAtBlock::energy_MeVu, EstimateMinimum(uncutEnergyWidth))};
    if (HasValue(scan.angles.achromatic_mrad)) RemoveSpike(scan.reducedDispersion, scan.angles.achromatic_mrad);
    return scan;
}

double CalcThicknessFromNeighbours(const BLOCK_Wedge_Dlg& data)
{
    assert(data.tunedBefore != nullptr && data.tunedBehind != nullptr);
    const Creglage& ion = SettingFragment();
    double energy_MeVu = data.tunedBehind->CalcEnergyAfter(ion);
    for (const BLOCK* block = data.tunedBehind; block != &data.wedge; block = block->GetPrev())
        if (const Compound* layer = block->IsEnabled() ? LayerOf(*block) : nullptr)
            energy_MeVu = GetEnergyAfterLayer(ion, energy_MeVu, *layer, -layer->GetEntry3());
    const Compound& material = data.wedge.material;
    return GetRange(ion, data.energyBefore_MeVu, material) - GetRange(ion, energy_MeVu, material);
}
