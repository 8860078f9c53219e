#include "numerics/random.h"

#include <array>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <ctime>
#include <utility>

namespace {

// The minimal standard generator (Park and Miller, Comm. ACM 31 (1988) 1192): word = 16807 word mod (2^31 - 1). It
// passes all words from 1 to 2^31 - 2 before one comes back, so it simply goes on however long a run takes: a new seed
// on the way would land among numbers that the run has seen already.
constexpr std::uint64_t Modulus = 2147483647;
constexpr std::uint64_t Multiplier = 16807;
constexpr std::uint32_t SeedMask = 123459876;    // spreads the small seeds of the clock
constexpr double TwoPi = 6.28318530717958;

constexpr std::uint64_t Reduce(std::uint64_t product)
{
    product = (product & Modulus) + (product >> 31);
    return product >= Modulus ? product - Modulus : product;
}

std::uint64_t word = 13 ^ SeedMask;

// The next twelve words follow from the present one independently of each other, which the processor likes better than
// a chain of twelve.
constexpr auto TwelvePowers = [] {
    std::array<std::uint64_t, 12> powers{};
    std::uint64_t power = 1;
    for (std::uint64_t& p : powers) p = power = Reduce(power * Multiplier);
    return powers;
}();

// Sum of twelve uniform numbers less 6: close to a unit normal, and never beyond 6 sigma.
double DrawUnitNormal()
{
    std::uint64_t sum = 0, last = 0;
    for (const std::uint64_t power : TwelvePowers) sum += last = Reduce(word * power);
    word = last;
    return static_cast<double>(sum) / Modulus - 6;
}

}    // namespace

void SeedRandom()
{
    using namespace std::chrono;
    const auto now = system_clock::now();
    const std::time_t seconds = system_clock::to_time_t(now);
    const auto hundredths = duration_cast<milliseconds>(now.time_since_epoch()).count() / 10 % 100;
    const std::tm* local = std::localtime(&seconds);
    SeedRandom((local->tm_hour * 60 + local->tm_min) * 60 + local->tm_sec + static_cast<int>(hundredths));
}

void SeedRandom(int seed)
{
    word = (static_cast<std::uint32_t>(seed) ^ SeedMask) & Modulus;
    if (word == 0 || word == Modulus) word = SeedMask;    // the two words that lead nowhere
}

double RandomUniform()
{
    word = Reduce(word * Multiplier);
    return static_cast<double>(word) / Modulus;
}

double RandomGauss(double mean, double sigma) { return sigma > 0 ? mean + sigma * DrawUnitNormal() : mean; }

double RandomAsymGauss(double mean, double leftSigma, double rightSigma)
{
    const double left = std::abs(leftSigma), right = std::abs(rightSigma);
    if (left + right < 1e-90) return mean;
    const double width = RandomUniform() * (left + right) < left ? -left : right;
    return mean + width * std::abs(DrawUnitNormal());
}

double RandomTruncGauss(double mean, double sigma, double bound)
{
    sigma = std::abs(sigma);
    bound = std::abs(bound);
    if (0.1 * sigma >= bound) bound = sigma;
    double offset = DrawUnitNormal();
    if (sigma == 0) return mean;
    while (std::abs(offset) > bound / sigma) offset = DrawUnitNormal();
    return mean + sigma * offset;
}

double RandomPolarAngle() { return std::acos(2 * RandomUniform() - 1); }
double RandomAzimuth() { return TwoPi * RandomUniform(); }

double RandomPointInDisk(int type, double radius, double& x, double& y, double sigma)
{
    if (type == DiskArea) radius *= std::sqrt(RandomUniform());
    if (type == DiskGaussRing) radius = RandomGauss(radius, sigma);
    const double azimuth = RandomAzimuth();
    x = radius * std::cos(azimuth);
    y = radius * std::sin(azimuth);
    return radius;
}

void RandomPointOnRectangle(int type, double x1, double x2, double y1, double y2, double& x, double& y, double sigmaX,
                            double sigmaY)
{
    x = y = 0;
    if (x1 > x2) std::swap(x1, x2);
    if (y1 > y2) std::swap(y1, y2);
    if (x1 == x2) x2 += 0.1;
    if (y1 == y2) y2 += 0.1;
    const double u1 = RandomUniform(), u2 = RandomUniform();

    if (type == RectangleArea) {
        x = x1 + u1 * (x2 - x1);
        y = y1 + u2 * (y2 - y1);
    }
    if (type != RectangleBorder && type != RectangleBlurredBorder) return;

    // each side is as likely as the others, whatever its length
    const int side = static_cast<int>(4 * u1);
    if (side < 2) {
        x = x1 + u2 * (x2 - x1);
        y = side == 0 ? y1 : y2;
    } else {
        x = side == 2 ? x1 : x2;
        y = y1 + u2 * (y2 - y1);
    }
    if (type == RectangleBlurredBorder) {
        x = RandomGauss(x, sigmaX);
        y = RandomGauss(y, sigmaY);
    }
}
