/*
 * Chooses where an axis has ticks and what is written at them. MakeTicks puts even steps on a
 * linear axis and multiples of powers of ten on a logarithmic one, where it falls back to even
 * steps if too few numbers result. Positions stay in axis values; only the texts are turned into
 * channels where the axis shows those.
 */
#include "plotdata/drawing/ticks.h"

#include "platform/text.h"

#include <algorithm>

std::string FormatWithin(double value, double tolerance, int digits)
{
    // With five digits 12345.6 reads 12346; a tolerance of 0.02 asks for six. 17 digits give back
    // any finite double, so the loop can end there.
    for (;; ++digits) {
        const std::string text = Format("%.*g", digits, value);
        if (digits >= 17 || std::abs(std::strtod(text.c_str(), nullptr) - value) <= tolerance) return text;
    }
}

static std::string WriteNumber(const PlotAxis& axis, double value, double step)
{
    if (const Calibration* channels = axis.GetChannels()) {
        value = channels->ToChannel(value);
        step *= std::abs(channels->GetInverseSlope());
    }
    // Rounding can leave the tick at 0 slightly off, and it would then read like 1e-17.
    return std::abs(value) < 1e-6 * step ? "0" : TidyNumberText(FormatWithin(value, 0.02 * step, 5));
}

static std::vector<Tick> MakeEvenTicks(const PlotAxis& axis, Direction direction, double finestStep = 0)
{
    const double low = axis.GetLow(), high = axis.GetHigh(), tenth = 0.1 * (high - low);
    if (!(tenth > 0) || !std::isfinite(tenth)) return {};
    const double decade = std::pow(10., std::floor(std::log10(tenth) + 1e-9));
    double leading = tenth / decade + 1e-8;
    if (direction == Direction::Across && std::max(-low, high) > 10000) leading *= 2.5;    // long numbers need room
    // Rounds down to 1, 2, 5 or 10 times the decade: 0 to 30 has a tenth of 3, so the step is 2.
    // That makes 15 ticks, of which the stride below keeps every other.
    const double step = std::max(decade * (leading < 2 ? 1 : leading < 5 ? 2 : leading < 10 ? 5 : 10), finestStep);

    // A tick on the low end is kept, one on the high end is not.
    const double first = std::floor(low / step - 0.001) + 1, last = std::floor(high / step - 0.001) + 1;
    const int count = static_cast<int>(std::clamp(last - first, 0., 100.));
    const int stride = count > (direction == Direction::Across ? 10 : 9) ? 2 : 1;
    std::vector<Tick> ticks;
    for (int i = 0; i < count; i += stride) {
        const double value = (first + i) * step;
        ticks.push_back({value, WriteNumber(axis, value, step)});
    }
    return ticks;
}

std::vector<Tick> MakeTicks(const PlotAxis& axis, Direction direction, bool wholeNumbers)
{
    if (!axis.IsLog()) {
        const std::vector<Tick> ticks = MakeEvenTicks(axis, direction, wholeNumbers ? 1 : 0);
        // Between 0.2 and 0.8 there is no whole number, so finer steps are then allowed after all.
        return ticks.empty() ? MakeEvenTicks(axis, direction) : ticks;
    }

    const double first = std::log10(axis.GetLow()), last = std::log10(axis.GetHigh());
    // Counts the powers of ten on the axis: from 10^0.5 to 10^3.2 there are three, 10, 100 and
    // 1000.
    const int decades = static_cast<int>(std::floor(last + 1e-9) - std::ceil(first - 1e-9)) + 1;
    const int stride = decades > 40 ? decades / 20 : 1;
    const bool channels = axis.GetChannels();
    std::vector<Tick> ticks;
    for (int power = static_cast<int>(std::floor(first)); power <= last + 1e-9; ++power)
        for (int k = 1; k <= (decades > 25 ? 1 : 9) && power % stride == 0; ++k) {
            const double value = k * std::pow(10., power);
            if (!axis.Contains(value)) continue;
            Tick& tick = ticks.emplace_back(Tick{value, "", k == 1});
            const bool between = k == 2 || k == 5;
            // On an upright axis of less than five decades 2 and 5 are written as bare digits.
            // Otherwise they get a full number, and only with fewer than two powers in view.
            if (between && direction == Direction::Up && last - first < 5 && !channels) tick.text = std::to_string(k);
            else if (k == 1 || (between && decades < 2))
                tick.text = channels ? WriteNumber(axis, value, value) : TidyNumberText(Format("%.3e", value));
        }
    // Within a decade the numbers are better told in even steps.
    const auto numbers = std::ranges::count_if(ticks, [](const Tick& tick) { return !tick.text.empty(); });
    if (decades >= 1 && numbers >= 2) return ticks;
    ticks = MakeEvenTicks(axis, direction);
    // Zero and negative values have no place on a logarithmic axis.
    std::erase_if(ticks, [](const Tick& tick) { return tick.value <= 0; });
    return ticks;
}
