// Look-ups and convolutions of distributions, with plain code for the same task beside them.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <new>
#include <vector>

#include "numerics/distribution/distribution2.h"
#include "numerics/distribution/distribution2p.h"
#include "numerics/distribution/fourier.h"
#include "numerics/random.h"

namespace {

// Calls of operator new since the start of the process. It is a plain number, so the count holds
// while one thread allocates.
long allocations = 0;

}    // namespace

// Replaces operator new for the whole program, so allocations inside the distributions count as
// well. Arrays and std::vector come here too, as the standard new[] calls this one.
__attribute__((noinline)) void* operator new(std::size_t size)
{
    allocations++;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
// Memory from malloc has to go back to free, so both forms of delete are replaced together with
// new.
__attribute__((noinline)) void operator delete(void* memory) noexcept { std::free(memory); }
__attribute__((noinline)) void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

namespace {

// Reports how many allocations a round of the loop makes.
class CountAllocations {
public:
    // Counting starts here, so the object has to be declared after the preparation and just before
    // the loop.
    explicit CountAllocations(benchmark::State& s) : state(s), before(allocations) {}
    // Runs when the benchmark function returns, while the state still exists. 3000 allocations in
    // 1000 rounds are shown as 3.
    ~CountAllocations()
    {
        state.counters["allocations"] = benchmark::Counter(double(allocations - before), benchmark::Counter::kAvgIterations);
    }

private:
    benchmark::State& state;
    long before;
};

// n intervals have n + 1 points. The curve reaches five sigma to both sides of 100: sigma 3 gives
// 85 to 115, the range from which Places draws.
distribution Gauss(int n, double sigma)
{
    distribution d(0, 1, n);
    d.FillGauss(-5 * sigma, 5 * sigma, 100, sigma);
    return d;
}

// Random places, so that the look-ups follow no simple pattern. They are drawn at the first call
// and kept. There are 1024 of them, so that "& 1023" brings a running index from 1024 back to 0.
const std::vector<double>& Places()
{
    static const std::vector<double> places = [] {
        std::vector<double> x(1024);
        for (double& v : x) v = 85 + 30 * RandomUniform();
        return x;
    }();
    return places;
}

// ---- look-ups

void LookUp(benchmark::State& state)
{
    const distribution d = Gauss(64, 3);
    d.BuildSpline();
    const int method = static_cast<int>(state.range(0));
    const bool log = state.range(1) != 0;
    std::size_t i = 0;
    CountAllocations count(state);
    for (auto _ : state) benchmark::DoNotOptimize(d.Value(Places()[i++ & 1023], method, log));
}
BENCHMARK(LookUp)->ArgNames({"method", "log"})->Args({2, 0})->Args({3, 0})->Args({4, 0})->Args({2, 1})->Args({3, 1});

void LookUpFreeAbscissae(benchmark::State& state)
{
    const distribution2 d(Gauss(64, 3));
    std::size_t i = 0;
    CountAllocations count(state);
    for (auto _ : state) benchmark::DoNotOptimize(d.Interpolate(Places()[i++ & 1023], static_cast<int>(state.range(0))));
}
BENCHMARK(LookUpFreeAbscissae)->Arg(2)->Arg(3)->Arg(4);

// A search for the interval and a straight line.
void PlainLookUp(benchmark::State& state)
{
    const distribution d = Gauss(64, 3);
    std::vector<double> x(65);
    for (int i = 0; i <= 64; i++) x[i] = d.GetBinX(i);
    std::size_t k = 0;
    for (auto _ : state) {
        const double at = Places()[k++ & 1023];
        // The first and last points are left out of the search, so i stays within 0 to 63 and x[i
        // + 1] exists: a place at 115 finds point 64 and i = 63, one at 85 finds point 1 and i =
        // 0.
        const auto next = std::upper_bound(x.begin() + 1, x.end() - 1, at);
        const auto i = next - x.begin() - 1;
        // The points are 30 / 64 = 0.46875 apart. At 85.3, i is 0 and the upper value has the
        // weight 0.3 / 0.46875 = 0.64.
        benchmark::DoNotOptimize(d.GetValueAt(i) + (at - x[i]) / (x[i + 1] - x[i]) * (d.GetValueAt(i + 1) - d.GetValueAt(i)));
    }
}
BENCHMARK(PlainLookUp);

// ---- convolutions

void Convolve(benchmark::State& state)
{
    const int n = static_cast<int>(state.range(0));
    distribution a = Gauss(n, 3), b = Gauss(n, 4), c = Gauss(n, 5), sum(0, 1, n);
    distribution* const list[] = {&a, &b, &c};
    // Convolved once before counting, so that what only a first call allocates is left out.
    sum.ConvolveList(2, list, SplineMethod, false, 0);
    CountAllocations count(state);
    for (auto _ : state) sum.ConvolveList(static_cast<int>(state.range(1)), list, SplineMethod, false, 0);
}
BENCHMARK(Convolve)->ArgNames({"points", "components"})->Args({64, 2})->Args({64, 3})->Args({256, 2});

void ConvolvePair(benchmark::State& state)
{
    const int n = static_cast<int>(state.range(0));
    distribution a = Gauss(n, 3), b = Gauss(n, 4), sum(0, 1, n);
    distribution* const pair[] = {&a, &b};
    CountAllocations count(state);
    for (auto _ : state) sum.ConvolvePair(pair, LinearMethod, true, 0);
}
BENCHMARK(ConvolvePair)->Arg(64);

// Two functions that stand on the common grid already: transform, multiply, transform back, maximum 1.
void ConvolveOnOneGrid(benchmark::State& state)
{
    const int n = static_cast<int>(state.range(0));
    const distribution a = Gauss(n, 3), b = Gauss(n, 4);
    // The working memory is allocated once and lent to the convolution of each round.
    std::vector<double> result(n + 1), memory(GridConvolution::MemorySize(n));
    CountAllocations count(state);
    for (auto _ : state) {
        GridConvolution convolution(n, memory.data());
        // Next gives the place for one function, which has to be filled with its n + 1 values
        // before Finish.
        std::copy_n(a.GetValues(), n + 1, convolution.Next());
        std::copy_n(b.GetValues(), n + 1, convolution.Next());
        convolution.Finish(result.data());
        const double peak = *std::max_element(result.begin(), result.end());
        for (double& v : result) v /= peak;
        benchmark::DoNotOptimize(result.data());
    }
}
BENCHMARK(ConvolveOnOneGrid)->Arg(64)->Arg(256);

// The double sum that a convolution is.
void PlainConvolution(benchmark::State& state)
{
    const int n = static_cast<int>(state.range(0));
    const distribution a = Gauss(n, 3), b = Gauss(n, 4);
    std::vector<double> result(n + 1);
    for (auto _ : state) {
        for (int i = 0; i <= n; i++) {
            double sum = 0;
            // The centre of b is at n / 2, so both j and the index i - j + n / 2 must stay within
            // 0 to n. For n = 64 and i = 10, j runs from 0 to 42 and the index of b from 42 down
            // to 0.
            for (int j = std::max(i - n / 2, 0); j <= std::min(i + n / 2, n); j++) {
                sum += a.GetValueAt(j) * b.GetValueAt(i - j + n / 2);
            }
            result[i] = sum;
        }
        // Brought to maximum 1 like the result of ConvolveOnOneGrid, so that both do the same
        // task.
        const double peak = *std::max_element(result.begin(), result.end());
        for (double& v : result) v /= peak;
        benchmark::DoNotOptimize(result.data());
    }
}
BENCHMARK(PlainConvolution)->Arg(64)->Arg(256);

// ---- shapes, moments, random numbers

void FillGauss(benchmark::State& state)
{
    distribution d(0, 1, 64);
    CountAllocations count(state);
    for (auto _ : state) d.FillGauss(-12, 12, 100, 3);
}
BENCHMARK(FillGauss);

void Moments(benchmark::State& state)
{
    distribution d = Gauss(64, 3);
    for (auto _ : state) benchmark::DoNotOptimize(d.ComputeMoments());
}
BENCHMARK(Moments);

void Uniform(benchmark::State& state)
{
    for (auto _ : state) benchmark::DoNotOptimize(RandomUniform());
}
BENCHMARK(Uniform);

void GaussNumber(benchmark::State& state)
{
    for (auto _ : state) benchmark::DoNotOptimize(RandomGauss(0, 1));
}
BENCHMARK(GaussNumber);

void DrawFromTable(benchmark::State& state)
{
    const distribution source = Gauss(64, 3);
    // Built before the loop, so that only the drawing is measured.
    const distribution2P table(64, 85, 115, LinearMethod, false, source);
    for (auto _ : state) benchmark::DoNotOptimize(table.Sample());
}
BENCHMARK(DrawFromTable);

}    // namespace
