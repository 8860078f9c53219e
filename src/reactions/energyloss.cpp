#include "reactions/energyloss.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "nucdata/compound.h"
#include "nucdata/element.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "numerics/distribution/distribution.h"

distribution TransportEnergyDistribution(const Celement& ion, const Compound& material, const distribution& energy)
{
    const double mass = ion.GetNuclearMass(), thickness = material.GetEntry3();
    const IonRange range = SelectRangeTable(ion, material);
    const int last = energy.GetLastIndex();

    // Each point of the spectrum becomes a Gaussian, wide enough to reach its neighbours.
    struct Line {
        double loss, width, weight;
    };
    std::vector<Line> lines;
    for (int i = 0; i <= last; ++i) {
        const double e = energy.GetBinX(i), weight = energy.GetValueAt(i) * std::abs(energy.GetBinWidth());
        if (e <= 0 || weight <= 0) continue;
        const double after = range.GetEnergyAfterLayer(e, thickness);
        const double width = after > 0 ? mass * GetEnergyStraggling(ion, e, material, thickness) : 0;
        lines.push_back({mass * (e - after), std::max(width, 0.), i == 0 || i == last ? weight / 2 : weight});
    }
    distribution result(0, 1, last, "MeV", "1/MeV");
    if (lines.empty()) return result;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const double toNext = i + 1 < lines.size() ? std::abs(lines[i + 1].loss - lines[i].loss) : 0;
        const double toPrevious = i > 0 ? std::abs(lines[i - 1].loss - lines[i].loss) : 0;
        lines[i].width = std::max(std::hypot(lines[i].width, std::max(toNext, toPrevious) / 2), 1e-6);
    }

    double low = 1e50, high = 0;
    for (const Line& line : lines) {
        low = std::min(low, line.loss - 4 * line.width);
        high = std::max(high, line.loss + 4 * line.width);
    }
    low = std::max(low, 0.);
    result.SetLimits(low, std::max(high, low + 1e-5));
    const double step = result.GetBinWidth();
    std::vector<double> values(last + 1, 0);
    for (const Line& line : lines) {
        // Per line the points add up to its weight, also where the grid is coarser than the line.
        const double width = std::max(line.width, step / 2);
        double sum = 0;
        std::vector<double> shape(last + 1, 0);
        for (int j = 0; j <= last; ++j) {
            const double x = (result.GetBinX(j) - line.loss) / width;
            if (std::abs(x) < 6) sum += shape[j] = std::exp(-x * x / 2);
        }
        if (sum > 0)
            for (int j = 0; j <= last; ++j) values[j] += line.weight * shape[j] / (sum * step);
    }
    for (int j = 0; j <= last; ++j) result.SetValueAt(j, values[j]);
    return result;
}
