/*
 * Keeps the nuclei made in a material together with links to the parents that make them, and sums
 * over these links. AddLink and DropLinks count changes, which shows when earlier totals or rates
 * no longer hold. ComputeTotal derives rate, mean cross section, energy and widths from the links,
 * and in DispersionMethod merges their position-dependent sets. On request that merge also makes a
 * matrix of position against energy, from which D2matrix_MC draws rays. Links hold the address of
 * a parent, so the parent must outlive them.
 */
#include "transport/productiontarget.h"

#include "numerics/fit/fits.h"
#include "numerics/numericutilities.h"
#include "numerics/rayrandom.h"
#include "platform/options.h"

#include <algorithm>
#include <cmath>
#include <numeric>

// DistributionMethod has all five distributions. GaussianMethod has only the energy, unless full
// is set. DispersionMethod has the two angles, while positions and energy are in the set.
Trans2block::Trans2block(bool full)
{
    const SecTargetOptions& o = Settings().secTarget;
    const bool angles = full || o.method != GaussianMethod;
    const bool positions = o.method == DistributionMethod || (full && o.method == GaussianMethod);
    const bool hasSlot[SlotCount] = {angles, angles, positions, positions, o.method != DispersionMethod};
    for (int slot = 0; slot < SlotCount; ++slot)
        if (hasSlot[slot]) slots[slot].emplace(0, 1, o.NP2);
    if (o.method == DispersionMethod) set.emplace(DistrFourCount, 2);
}

int Trans2block::StoreSlot(const distribution& shape, int slot)
{
    if (slot < 0 || slot >= SlotCount) return -1;
    // The statistics below are kept even when this mode has no distribution for the slot.
    if (slots[slot]) slots[slot]->CopyNonZeroPart(shape, true, LinearMethod, false);
    distribution copy = shape;
    distribution::Summary summary;
    copy.GetSummary(summary);
    statistics[slot] = {summary.mean, summary.sigma, summary.first, summary.last};
    // ComputeTotal takes the greatest upper limit of the links, so one huge value would set it for
    // the whole product.
    if (slot == XAngle && statistics[slot].high > 1e10) statistics[slot].high = 1000;
    return 1;
}

bool P2calc::operator==(const P2calc& other) const
{
    if (!IsSameNucleus(other) || mechanism != other.mechanism) return false;
    // The number of charges compared is that of the left entry; in P2calcArray::Find this is the
    // one in the list.
    for (int i = 0; i < sectionCount; ++i)
        if (GetCharge(i) != other.GetCharge(i)) return false;
    return true;
}

P2calc* P2calcArray::Find(const P2calc& parent)
{
    const auto found = std::find(begin(), end(), parent);
    return found == end() ? nullptr : &*found;
}

// ---- lists

D2calc* FindD2calcForNucleus(D2calcArray& list, const Celement& nucleus)
{
    const auto found = std::ranges::find_if(list, [&](const D2calc& d) { return d.IsSameNucleus(nucleus); });
    return found == list.end() ? nullptr : &*found;
}

double SumP2calcRates(const P2calcArray& list, bool all)
{
    double sum = 0;
    for (const P2calc& parent : list)
        if (all || parent.productCount != 0) sum += parent.arriving_pps;
    return sum;
}

double SumD2calcList(D2calcArray& list)
{
    double sum = 0;
    // SumRate also renews the rate and mean cross section stored in the product, but does not mark
    // its other totals as up to date.
    for (D2calc& product : list) sum += product.SumRate();
    return sum;
}

int CountD2calcList(const D2calcArray& list)
{
    return std::accumulate(list.begin(), list.end(), 0, [](int n, const D2calc& d) { return n + d.GetCount(); });
}

int CountLinksOfParent(const D2calcArray& list, const Creglage& parent, bool withChargeStates, int mechanism)
{
    // Without charge states the mechanism is ignored as well, and every link from the same nucleus
    // counts.
    int count = 0;
    for (const D2calc& product : list)
        for (const P2D& link : product.links)
            count += withChargeStates
                         ? link.parent->IsSame(parent) && (mechanism < 0 || link.parent->mechanism == mechanism)
                         : link.parent->IsSameNucleus(parent);
    return count;
}

const P2calc* FindD2calcEntry(const D2calcArray& list, const Celement& parent, int mechanism)
{
    for (const D2calc& product : list)
        for (const P2D& link : product.links)
            if (link.parent->IsSameNucleus(parent) && (mechanism < 0 || link.parent->mechanism == mechanism))
                return link.parent;
    return nullptr;
}

// At a place between the points, which count from 0.
static double ValueAt(const distrFour& set, int component, double place)
{
    // The index ends one before the last point so that a right neighbour exists, which needs at
    // least two points. Place 2.25 gives three quarters of point 2 and one quarter of point 3;
    // places outside give the end value.
    const int last = set[e4I].GetLastIndex(), i = std::clamp(static_cast<int>(place), 0, last - 1);
    const double low = set[component].GetValueAt(i), high = set[component].GetValueAt(i + 1);
    return low + std::clamp(place - i, 0.0, 1.0) * (high - low);
}

static double CountIonsAt(const distrFour& set, double place, double step)
{
    // At the ends ValueAt holds the momentum, so the span there is shorter. With step 1, momenta
    // 1.0, 1.1, 1.2 and intensity 5 give 0.5, 1 and 0.5. These are weights that callers scale, not
    // rates. The absolute value allows for momenta that fall along the set.
    const double momenta = ValueAt(set, e4P, place + step) - ValueAt(set, e4P, place - step);
    return std::max(ValueAt(set, e4I, place), 0.0) * std::abs(momenta);
}

std::vector<double> CountIons(const distrFour& set)
{
    std::vector<double> ions(set[e4I].GetLastIndex() + 1);
    for (int i = 0; i < int(ions.size()); ++i) ions[i] = CountIonsAt(set, i, 1);
    return ions;
}

// ---- totals of a product

const P2D* D2calc::GetStrongestLink() const
{
    const auto strongest = std::ranges::max_element(links, {}, &P2D::rate_pps);
    return strongest == links.end() ? nullptr : &*strongest;
}

void D2calc::AddLink(P2D link)
{
    links.push_back(std::move(link));
    // Makes the present totals and a kept rate out of date; nothing is summed until someone asks.
    ++changes;
}

void D2calc::DropLinks(const P2calc& parent)
{
    // Compares addresses, not nuclei. The counter moves only if a link was removed, so dropping a
    // parent that has none here leaves a kept rate valid.
    if (std::erase_if(links, [&](const P2D& link) { return link.parent == &parent; }) > 0) ++changes;
}

double D2calc::SumRate()
{
    rate_pps = crossSection_mb = 0;
    for (const P2D& link : links) {
        rate_pps += link.rate_pps;
        crossSection_mb += link.rate_pps * link.crossSection_mb;
    }
    // Rates 3 and 1 with 10 and 30 mb give 60 / 4 = 15 mb. Without any rate there is nothing to
    // divide by.
    if (rate_pps > 0) crossSection_mb /= rate_pps;
    return rate_pps;
}

// The distributions of all links together, weighted with their rates.
distribution& D2calc::SumSlot(int slot)
{
    // All links and the product itself must have this slot. That holds for every slot in
    // DistributionMethod and for the angles in DispersionMethod, the two cases in which this is
    // called.
    std::vector<const distribution*> parts;
    std::vector<double> weights;
    for (const P2D& link : links) {
        parts.push_back(&*link.transfer.slots[slot]);
        weights.push_back(link.rate_pps);
    }
    distribution& sum = *transfer.slots[slot];
    sum.SumOf(static_cast<int>(parts.size()), parts.data(), LinearMethod, false, weights.data(), 2);
    return sum;
}

double D2calc::ComputeTotal(bool withMatrix)
{
    const int method = Settings().secTarget.method;
    // Set before the early return, so that UpdateTotal does not calculate a product without rate
    // again and again.
    totalled = changes;
    // Dropped first, so after a request it is null when there is no rate or the mode merges no
    // sets.
    if (withMatrix) matrix.reset();
    energy_MeVu = energyWidth_MeVu = width_mm[0] = width_mm[1] = 0;
    if (SumRate() <= 0) return rate_pps;
    // Needs the rate from SumRate, to which the matrix is scaled.
    if (method == DispersionMethod) MergeSets(withMatrix);

    for (int slot = 0; slot < Trans2block::SlotCount; ++slot) {
        Trans2block::Statistics& total = transfer.statistics[slot];
        // The total variance is the mean variance inside the links plus the variance of their
        // means. Equal rates with means 10 and 14 and widths 3 give mean 12, variance 9 + 4 and
        // width 3.6. The second part needs a loop of its own because the mean must be complete
        // first.
        double mean = 0, variance = 0, between = 0, low = 1e50, high = -1e50;
        for (const P2D& link : links) {
            const Trans2block::Statistics& s = link.transfer.statistics[slot];
            mean += link.rate_pps * s.mean / rate_pps;
            variance += link.rate_pps * s.width * s.width / rate_pps;
            low = std::min(low, s.low);
            high = std::max(high, s.high);
        }
        for (const P2D& link : links)
            between += link.rate_pps * Sqr(link.transfer.statistics[slot].mean - mean) / rate_pps;
        total = {mean, std::sqrt(variance + between), low, high};
    }
    // Here the summed distributions are at hand, and their own statistics replace those combined
    // above.
    if (method == DistributionMethod)
        for (int slot = 0; slot < Trans2block::SlotCount; ++slot) {
            distribution& sum = SumSlot(slot);
            transfer.statistics[slot] = {sum.GetMean(), sum.GetSigma(), sum.GetLowEdge(), sum.GetHighEdge()};
        }
    energy_MeVu = transfer.statistics[Trans2block::Energy].mean;
    energyWidth_MeVu = transfer.statistics[Trans2block::Energy].width;
    for (int plane = 0; plane < 2; ++plane) {
        // Spots combine by the mean of their squares: equal rates with 1 and 3 mm give the root of
        // 5, about 2.2 mm. Distances between parents do not enter.
        double variance = 0;
        for (const P2D& link : links) variance += link.rate_pps / rate_pps * Sqr(link.parent->width_mm[plane]);
        width_mm[plane] = std::sqrt(variance);
    }
    return rate_pps;
}

// Replaces a component by its straight line, on which each point counts by its ions. The residuals are what the line
// leaves out.
static void FitLine(distribution2& component, const distribution2& ions, std::vector<double>* residuals = nullptr)
{
    std::vector<double> x, y, errors;
    for (int i = 0; i <= component.GetLastIndex(); ++i) {
        // Points without ions have no say in the line, but they are still set to it at the end.
        if (!(ions.GetValueAt(i) > 0)) continue;
        x.push_back(component.GetXAt(i));
        y.push_back(component.GetValueAt(i));
        errors.push_back(1 / std::sqrt(ions.GetValueAt(i)));
    }
    // Without ions the component stays as it is and the residuals stay empty, which MergeSets
    // tests for.
    if (x.empty()) return;
    Extrapolation line(x, y, errors);
    // If no line can be found, a level one through the first point with ions is used.
    if (line.Compute() < 0) line.slope = 0, line.intercept = y[0];
    // The slope gets a least size of a millionth of the intercept, with its sign kept, so the
    // result is not constant: intercept 200 and slope 0 give 0.0002.
    const double least = std::abs(line.intercept) * 1e-6;
    if (std::abs(line.intercept) > 1e-15 && std::abs(line.slope) < least)
        line.slope = std::copysign(least, line.slope);
    if (residuals) residuals->assign(component.GetLastIndex() + 1, 0);
    for (int i = 0; i <= component.GetLastIndex(); ++i) {
        const double fitted = line.intercept + line.slope * component.GetXAt(i);
        // Has to be read before SetBin overwrites the value.
        if (residuals && ions.GetValueAt(i) > 0) (*residuals)[i] = component.GetValueAt(i) - fitted;
        component.SetBin(i, fitted);
    }
}

namespace {

// Ions of a product that one of its parents makes near a position.
struct Group {
    // Here down and up are the widths of the energy below and above its mean.
    double ions, energy, down, up, across;    // the last: their position in the other plane
};

// At n + 1 positions from low to high. Parents often stand in thin lines side by side. Each group goes to the two positions
// next to it, so none is lost between them and the mean place stays.
std::vector<std::vector<Group>> CollectGroups(const D2calc& product, double low, double high, int n, int across)
{
    std::vector<std::vector<Group>> at(n + 1);
    for (const P2D& link : product.links) {
        const distrFour& set = *link.transfer.set;
        // Rounded up so that each set is read in at least n steps: n = 64 and 25 intervals give 3
        // parts and 76 places.
        const int intervals = set[e4I].GetLastIndex(), parts = (n + intervals - 1) / intervals;
        std::vector<double> shares(intervals * parts + 1);
        for (int i = 0; i < int(shares.size()); ++i) shares[i] = CountIonsAt(set, double(i) / parts, 1.0 / parts);
        const double all = std::accumulate(shares.begin(), shares.end(), 0.0);
        for (int i = 0; i < int(shares.size()); ++i) {
            const auto value = [&](int k) { return ValueAt(set, k, double(i) / parts); };
            if (!(shares[i] > 0 && value(e4E) > 0)) continue;
            // The total includes places where the energy is not above 0. These are skipped, so
            // their share of the rate is missing from the groups.
            const double ions = link.rate_pps * shares[i] / all;
            const double place = std::clamp((value(set.GetArgumentIndex()) - low) / (high - low), 0.0, 1.0) * n;
            // At most n - 1, so that the upper edge also has two positions next to it.
            const int below = std::min(static_cast<int>(place), n - 1);
            // Place 3.25 gives 0.75 to position 3 and 0.25 to position 4. A place right on a point
            // fills that one only.
            for (int j : {below, below + 1})
                if (const double share = 1 - std::abs(place - j); share > 1e-9)
                    at[j].push_back({ions * share, value(e4E), std::abs(value(e4Ed)), std::abs(value(e4Eu)),
                                     value(across)});
        }
    }
    return at;
}

// The energies of a product at one position, over all ways in which it is made.
struct EnergyBand {
    distribution energies;
    double ions, position;    // their number, and their mean position in the other plane
    // Without groups these stay at 1e50 and 0, so an empty band does not widen the range in
    // MakeBandMatrix.
    double bottom, top;
};

EnergyBand SumGroups(const std::vector<Group>& groups, int points)
{
    double ions = 0, bottom = 1e50, top = 0, position = 0;
    for (const Group& g : groups) {
        ions += g.ions;
        position += g.ions * g.across;
        bottom = std::min(bottom, std::max(g.energy - 2 * g.down, 0.0));
        top = std::max(top, g.energy + 2 * g.up);
    }
    // The range never has zero length: without groups it runs from 0 to 0.001, otherwise it is at
    // least 0.001 long.
    distribution band(std::min(bottom, top), std::max(top, groups.empty() ? 1e-3 : bottom + 1e-3), points);
    for (const Group& g : groups) {
        distribution gauss(0, 1, points);
        const double down = std::max(g.down, 1e-4), up = std::max(g.up, 1e-4);
        // Each curve spans three widths to both sides but does not start below energy 0. Its area
        // is then set to the ions of the group, so wide and narrow groups count by their ions
        // alone.
        gauss.FillAsymGaussNormalized(std::max(-3 * down, -g.energy), 3 * up, g.energy, down, up, true);
        gauss.NormalizeIntegral(g.ions);
        for (int i = 0; i <= points; ++i) band.AddClamped(i, gauss.Value(band.GetBinX(i)));
    }
    return {std::move(band), ions, ions > 0 ? position / ions : 0, bottom, top};
}

std::vector<EnergyBand> MakeBands(const D2calc& product, double low, double high, int n, int across)
{
    std::vector<EnergyBand> bands;
    // Empty positions get a band too, so the index of a band is still its position.
    for (const std::vector<Group>& groups : CollectGroups(product, low, high, n, across))
        bands.push_back(SumGroups(groups, n));
    return bands;
}

// The bands side by side, from one position to the other. Null when all are empty.
std::shared_ptr<D2matrix> MakeBandMatrix(const std::vector<EnergyBand>& bands, double low, double high, double rate_pps)
{
    double lowest = 1e50, highest = 0;
    for (const EnergyBand& band : bands) lowest = std::min(lowest, band.bottom), highest = std::max(highest, band.top);
    // True for no range at all, which is the case when every band is empty.
    if (!(highest > lowest)) return nullptr;
    const int n = static_cast<int>(bands.size()) - 1;
    auto cells = std::make_shared<D2matrix>(n, low, high, lowest, highest);
    for (int i = 0; i <= n; ++i)
        for (int j = 0; j <= n; ++j) (*cells)(i, j) = std::max(bands[i].energies.Value(cells->yAxis.GetBinX(j)), 0.0);
    cells->NormalizeTo(rate_pps);
    return cells;
}

}    // namespace

// All ways in which the product is made together: at every position the energies of all of them.
void D2calc::MergeSets(bool withMatrix)
{
    if (links.empty() || !links[0].transfer.set || !transfer.set) return;
    distrFour& sum = *transfer.set;
    // The first link decides for all: the others are expected to have the same argument.
    const int argument = links[0].transfer.set->GetArgumentIndex();
    const int across = argument == e4X ? e4Y : e4X;
    sum.SetArgumentIndex(argument);
    sum.SetNucleus(*this);

    double low = 1e50, high = -1e50;
    for (const P2D& link : links) {
        const distribution2& axis = (*link.transfer.set)[argument];
        low = std::min(low, axis.GetLowEdge());
        high = std::max(high, axis.GetHighEdge());
    }
    for (int slot : {Trans2block::XAngle, Trans2block::YAngle}) SumSlot(slot);
    // The least length keeps the division by high - low in CollectGroups away from zero.
    sum[argument].SetLimits(low, std::max(high, low + 1e-6));
    sum.MapToArgument();
    sum.ClearAll();
    sum.ResetArgument();

    const int n = sum[e4I].GetLastIndex();
    // Read back from the set, so that the bands stand at the very positions of its points.
    low = sum[argument].GetLowEdge();
    high = sum[argument].GetHighEdge();
    std::vector<EnergyBand> bands = MakeBands(*this, low, high, n, across);
    for (int j = 0; j <= n; ++j) {
        EnergyBand& band = bands[j];
        // Positions without ions keep intensity 0; the fits below still give them values of the
        // other components.
        if (!(band.ions > 0)) continue;
        sum[e4I].SetValueAt(j, band.ions);
        sum[e4E].SetBin(j, band.energies.GetMean());
        for (int width : {e4Ed, e4Eu}) sum[width].SetBin(j, band.energies.GetSigma());
        sum[across].SetBin(j, band.position);
    }
    // Finer than the sums where n is below 64, hence bands of its own.
    if (withMatrix)    // narrow slits ask rays for more than the sums do
        matrix = MakeBandMatrix(MakeBands(*this, low, high, std::max(n, 64), across), low, high, rate_pps);

    std::vector<double> residuals;
    // The fits weight points by the ions, so the intensity has to be filled before.
    FitLine(sum[across], sum[e4I]);
    FitLine(sum[e4E], sum[e4I], &residuals);
    // What the energy line leaves out goes into the widths: a mean of 97 where the line gives 100
    // adds 3 to the lower width. This comes before the widths are fitted, so that their lines
    // include it.
    for (int j = 0; j <= n && !residuals.empty(); ++j)
        sum[residuals[j] < 0 ? e4Ed : e4Eu].AddAt(j, std::abs(residuals[j]));
    FitLine(sum[e4Ed], sum[e4I]);
    FitLine(sum[e4Eu], sum[e4I]);
    sum.CombineComponent1(true);
}

// Many parents stand side by side, each with energies of its own. What their product has at one position is no normal
// distribution, and rare ions come from its tails, so the energies are summed link by link.
ProductByEnergy D2calc::SumByEnergy(int points) const
{
    struct Part {
        double ions, energy, down, up, place;
    };
    constexpr double Reach = 5;    // sigma
    std::vector<Part> parts;
    double lowest = 1e50, highest = 0, left = 1e50, right = -1e50;
    for (const P2D& link : links) {
        const distrFour& set = *link.transfer.set;
        const int intervals = set[e4I].GetLastIndex(), between = (points + intervals - 1) / intervals;
        // Marks where the parts of this link begin, because they can be scaled only when their sum
        // is known.
        const size_t first = parts.size();
        double all = 0;
        for (int i = 0; i <= intervals * between; ++i) {
            const auto at = [&](int k) { return ValueAt(set, k, double(i) / between); };
            const double ions = CountIonsAt(set, double(i) / between, 1.0 / between);
            if (!(ions > 0 && at(e4E) > 0)) continue;
            parts.push_back({ions, at(e4E), std::max(std::abs(at(e4Ed)), 1e-4), std::max(std::abs(at(e4Eu)), 1e-4),
                             at(set.GetArgumentIndex())});
            // Counts only the parts that were kept, so together they carry the full rate of the
            // link.
            all += ions;
        }
        for (size_t i = first; i < parts.size(); ++i) {
            Part& part = parts[i];
            part.ions *= link.rate_pps / all;
            lowest = std::min(lowest, std::max(part.energy - Reach * part.down, 0.0));
            highest = std::max(highest, part.energy + Reach * part.up);
            left = std::min(left, part.place), right = std::max(right, part.place);
        }
    }
    // Replaces the starting limits, which would make no usable range when nothing was found.
    if (parts.empty()) lowest = left = right = 0;
    right = std::max(right, left + 1e-6);
    const double width = right - left;
    // An ion and the mean place both lie between left and right, so they are never farther apart
    // than the width.
    ProductByEnergy sum{distribution(lowest, std::max(highest, lowest + 1e-3), points), std::vector<double>(points + 1),
                        distribution(-width, width, points), distribution(left, right, points)};
    const auto forEnergies = [&](const Part& part, const auto& add) {
        const distribution& grid = sum.energies;
        const double bin = grid.GetBinWidth(), start = grid.GetXmin();
        // Starts at the lowest energy within reach instead of at 0, and the loop breaks above the
        // highest. This keeps the cost down with many parts.
        const int from = std::max(int((part.energy - Reach * part.down - start) / bin), 0);
        for (int j = from; j <= points; ++j) {
            const double E = start + j * bin, offset = (E - part.energy) / (E < part.energy ? part.down : part.up);
            if (offset > Reach) break;
            // The area under both halves is proportional to down + up, so dividing by it lets each
            // part count by its ions. The common factor, the root of pi / 2, is left in: these
            // values are relative, not pps.
            add(j, part.ions * std::exp(-offset * offset / 2) / (part.down + part.up));
        }
    };
    for (const Part& part : parts)
        forEnergies(part, [&](int j, double ions) {
            sum.energies.AddAt(j, ions);
            sum.place_mm[j] += ions * part.place;
        });
    // Turns the sums into mean places; energies without ions keep 0.
    for (int j = 0; j <= points; ++j)
        if (sum.energies.GetValueAt(j) > 0) sum.place_mm[j] /= sum.energies.GetValueAt(j);
    const auto put = [&](distribution& shape, double x, double ions) {    // to the two points next to it
        // Places outside go to the end points, so no ions are lost.
        const double place = std::clamp((x - shape.GetXmin()) / shape.GetBinWidth(), 0.0, double(points));
        const int below = std::min(int(place), points - 1);
        shape.AddAt(below, ions * (below + 1 - place));
        shape.AddAt(below + 1, ions * (place - below));
    };
    // A second pass, since the distance from the mean place needs all means finished. The places
    // are filled with full rates, the distances with the relative values of forEnergies.
    for (const Part& part : parts) {
        put(sum.places, part.place, part.ions);
        forEnergies(part, [&](int j, double ions) { put(sum.aside, part.place - sum.place_mm[j], ions); });
    }
    return sum;
}

// ---- position and energy against each other

D2matrix::D2matrix(int count, double xLow, double xHigh, double yLow, double yHigh)
    : n(std::max(count, 1)), cells((n + 1) * (n + 1), 0), xAxis(xLow, xHigh, n), yAxis(yLow, yHigh, n)
{
}

void D2matrix::NormalizeTo(double total)
{
    const double sum = std::accumulate(cells.begin(), cells.end(), 0.0);
    // Without a rate or without content the cells stay as they are.
    if (total > 0 && sum > 0)
        for (double& cell : cells) cell *= total / sum;
}

// Running sum, for drawing.
static std::vector<double> Accumulate(const double* values, size_t count)
{
    // The values must not be negative, or the sums would not rise and the search in Draw would
    // fail.
    std::vector<double> sums(count);
    std::partial_sum(values, values + count, sums.begin());
    return sums;
}

static size_t Draw(const std::vector<double>& sums)
{
    const double u = RayStream().Uniform() * sums.back();
    // Finds the first sum above u. Weights 2, 0, 3 give sums 2, 2, 5, and u = 2 leads to index 2,
    // so an entry of weight 0 is passed over. The limit catches u equal to the total.
    return std::min<size_t>(std::upper_bound(sums.begin(), sums.end(), u) - sums.begin(), sums.size() - 1);
}

// The product must have a matrix, so ComputeTotal with the matrix requested has to come first. It
// is shared, so it lives on here if the product drops its own. The sums over its cells read the
// member, which is declared and thus set before them.
D2matrix_MC::D2matrix_MC(const D2calc& product)
    : matrix(product.matrix), cumulative(Accumulate(matrix->cells.data(), matrix->cells.size())),
      shapes{distribution(0, 1, 1), distribution(0, 1, 1), distribution(0, 1, 1), distribution(0, 1, 1)},
      positionIsY(product.transfer.set && product.transfer.set->GetArgumentIndex() == e4Y),
      width_mm{product.width_mm[0], product.width_mm[1]}
{
    // Angles and positions only; the energy is drawn from the matrix.
    for (int slot = 0; slot < 4; ++slot) {
        if (product.transfer.slots[slot])
            shapes[slot] = *product.transfer.slots[slot];
        else if (product.transfer.set) {    // intensity by position
            const distrFour& set = *product.transfer.set;
            const distribution2& intensity = set[e4I];
            const distribution2& position = set[slot == Trans2block::XPosition ? e4X : e4Y];
            // The intensity is given point by point along the set, where positions need not rise
            // or be evenly spaced. It is therefore sorted by position and read off on an even
            // grid, which Sample needs for its steps.
            distribution2 byPosition = intensity;
            byPosition.SetXArray(position.GetValues());
            byPosition.SortByX();
            shapes[slot] = distribution(byPosition.GetMinX(), byPosition.GetMaxX(), intensity.GetLastIndex());
            for (int i = 0; i <= shapes[slot].GetLastIndex(); ++i)
                shapes[slot].SetValueAt(i, byPosition.Interpolate(shapes[slot].GetBinX(i)));
        }
        sums[slot] = Accumulate(shapes[slot].GetValues(), shapes[slot].GetLastIndex() + 1);
    }
}

D2matrix_MC::Ray D2matrix_MC::Sample() const
{
    RayRandom& random = RayStream();
    const size_t cell = Draw(cumulative);
    // Undoes the index i + j (n + 1): with n = 64, cell 200 is position 5 and energy 3.
    const int ix = static_cast<int>(cell) % (matrix->n + 1), iy = static_cast<int>(cell) / (matrix->n + 1);
    const auto within = [&](const distribution& axis, int i) {    // linear between the points
        // The sum of two uniform numbers minus 1 reaches one step to both sides and is most often
        // near 0. Overlapping with the neighbours, this gives straight lines between the points
        // instead of stairs.
        return axis.GetBinX(i) + (random.Uniform() + random.Uniform() - 1) * axis.GetBinWidth();
    };
    const auto draw = [&](int slot) {
        const distribution& shape = shapes[slot];
        // Spread evenly over half a step to each side, so rays do not pile up on the grid points.
        return shape.GetBinX(static_cast<int>(Draw(sums[slot]))) + (random.Uniform() - 0.5) * shape.GetBinWidth();
    };
    const int other = positionIsY ? Trans2block::XPosition : Trans2block::YPosition;
    // This position comes from the same cell as the energy, which keeps the two correlated. The
    // other plane and the angles are drawn independently. The spot width is added to both
    // positions, as the distributions hold only the place of each momentum.
    const double along = random.Gauss(within(matrix->xAxis, ix), width_mm[positionIsY]);
    const double across = random.Gauss(draw(other), width_mm[!positionIsY]);
    // Puts the two positions back in the order x, y. The lowest energy row can reach a step below
    // its point, hence the limit at 0.
    return {positionIsY ? across : along, positionIsY ? along : across, draw(Trans2block::XAngle),
            draw(Trans2block::YAngle), std::max(within(matrix->yAxis, iy), 0.0)};
}
