#pragma once

#include "numerics/distribution/distribution.h"

// A distribution with an abscissa of its own for every point: an energy spectrum on an energy grid, a curve against
// another quantity, a table of quantiles. Interpolation wants the abscissae in order, ascending or descending; SortByX
// puts them so. xmin and xmax are the first and the last abscissa, the bin width is the mean spacing.
class distribution2 : public distribution {
public:
    distribution2(double xmin, double xmax, int n, std::string name = {}, std::string label = {});
    explicit distribution2(const distribution& other);    // on its even grid
    distribution2(const distribution2& other) = default;
    distribution2(distribution2&& other) = default;
    distribution2& operator=(const distribution2& other);
    void AssignValues(const distribution2& other) { *this = other; }
    void AssignFromDistribution(const distribution& other);

    // ---- points
    double GetXAt(int i) const { return abscissae[i]; }
    const double* GetAxis() const { return abscissae.data(); }    // n + 1 abscissae
    void SetX(int i, double x)    // after the last one: UpdateLimits
    {
        ResetStatistics();
        abscissae[i] = x;
        order.known = false;
    }
    void SetPoint(int i, double x, double value)    // a negative value becomes 0
    {
        SetX(i, x);
        SetValueAt(i, value);
    }
    void SetXY(int i, double x, double value)    // any value
    {
        SetX(i, x);
        SetBin(i, value);
    }

    // ---- order and extremes of the abscissae
    void UpdateLimits();
    int CheckOrder() const;    // +1 or -1, whichever way the abscissae run on the whole
    void ReverseIfDescending();
    bool SortByX(int* order = nullptr);    // true when it had to sort; order: which point went to each place
    int GetMinXIndex() const;              // without abscissae of NoValue, as the next three
    int GetMaxXIndex() const;
    double GetMinX() const { return abscissae[GetMinXIndex()]; }
    double GetMaxX() const { return abscissae[GetMaxXIndex()]; }
    // Over the points whose weight is not 0; the weights are the values unless others are given.
    double GetMinPopulatedX(const double* weights = nullptr) const;
    double GetMaxPopulatedX(const double* weights = nullptr) const;

    // ---- all abscissae
    void SetXArray(const double* array);
    void TakeXArray(double* array);    // hands them out and lays an even grid instead
    void CopyXFrom(const distribution2& other);
    void SetXFromGrid(const distribution& other);
    void SwapAxes();      // abscissa and value of every point
    void Regularize();    // drops undefined points, merges equal abscissae, fills gaps
    void ScaleAxis(double factor, bool reorder) override;
    void SetLimits(double x1, double x2) override;
    void ShiftAxis(double offset) override;
    void Normalize() override { ReverseIfDescending(); }
    void CropToNonZero() override;
    double GetLowEdge() const override { return abscissae[GetOrder().low]; }
    double GetHighEdge() const override { return abscissae[GetOrder().high]; }
    int GetDirection() const override { return GetOrder().direction; }
    int GetLowIndex() const override { return GetOrder().low; }
    int GetHighIndex() const override { return GetOrder().high; }

    // ---- value at any abscissa, 0 outside the range. log: geometric, clamp: never negative.
    double Interpolate(double x, int method = LinearMethod, bool log = false, bool clamp = false) const;
    double InterpolateBracket(double x, int method, bool log, bool clamp) const;
    double InterpolateBlended(double x, int method, bool log, bool clamp) const;
    double InterpolateBetween(double x, int i, bool log, bool clamp) const;    // between the points i and i + 1
    // Outside the range it goes on along the straight line from the edge point to the middle point.
    double ValueExtrapolated(double x, int method = LinearMethod, bool log = false, bool clamp = false) const;
    double SplineValue(double x, int order = 0, bool flatShortcut = false) const override;
    void BuildSpline() const override;    // sorts the points where needed
    void SmoothGauss(int first, int last, double width_steps) override;

    // ---- other grids and combinations
    void AddInterpolatedX(const distribution2& other, int method, bool log, bool clamp, bool extrapolate);
    // These keep the names of this one.
    void ResampleOnto(const distribution2& grid, int method, bool log, bool clamp, bool extrapolate);
    void ResampleOntoUniform(const distribution& grid, int method, bool log, bool clamp, bool extrapolate);
    void CombineWeighted(double xmin, double xmax, int method, bool log, bool clamp, bool extrapolate);
    // The values and names of another one on the abscissae of this one.
    void SampleFrom(const distribution2& source, int method, bool log, bool clamp, bool extrapolate);
    // Sum on an even grid (gridMode 0) or on one that widens with the abscissa, as energies want it. Each component
    // first gets its weight as integral where weights are given.
    void SumOf(int count, const distribution2* const list[], int method, bool log, int gridMode,
               const double* integralWeights = nullptr);

    // The same distribution in another variable, known at every point of this one (n + 1 values, ascending or
    // descending). The integral stays. Mode 0 drops the part below 0 and returns the share above it, 1 keeps all,
    // 2 puts the result on a grid of n + 1 points. 0: this one is empty.
    double ChangeVariable(const double* newX, int mode, const double* grid = nullptr, bool polynomial = false);
    // The case of a new variable that turns back: +1 or -1 when it does not, and nothing is done; else 0.
    int RemapUnordered(const double* newX, bool allowNegative);

    // ---- measurements that know the free abscissae
    double GetMaxPositionX() const { return abscissae[GetMaxIndex()]; }
    double GetMinPositionX() const { return abscissae[GetMinIndex()]; }
    double GetMaxPosition() const { return GetMaxPositionX(); }
    double GetMinPosition() const { return GetMinPositionX(); }
    double GetRefinedMaxPosition(int k) const;
    double ComputeMoments();       // weighted by the integral of every interval
    double ComputeAbsMoments();    // weighted by the magnitude of the values at the points
    double GetMean();
    double GetSigma();
    double GetSigmaFromFWHM(double* points = nullptr);    // the axis ends up ascending, as with the next three
    double GetFWHM(double* points = nullptr);
    double GetLeftSigmaFromHalfMax();
    double GetRightSigmaFromHalfMax();
    double GetAverageValue() const;    // integral over width
    double IntervalIntegral(int i, double* centroid = nullptr) const;
    double Integral() const;    // sum over the intervals
    double GetIntegral() const { return Integral(); }
    double GetIntegralAlt() const { return Integral(); }
    double GetIntervalWidth(int i) const;
    double IntegralBetween(double x1, double x2, bool log = false) const;
    double IntegralBetweenDefault(double x1, double x2) const { return IntegralBetween(x1, x2, false); }
    double CellIntegral(int i, bool log) const;    // over the half intervals on both sides of a point
    double IntegralUniform(bool log) const;
    void NormalizeIntegral(double total, bool exact = true, bool log = false);

    void DebugDump(const std::string& title) const;

protected:
    Array<double> abscissae;

    void FollowGrid() override;

private:
    // How the abscissae run, found once and kept until one of them changes.
    struct Order {
        bool known = false;
        int direction, low, high;    // +1, -1 or 0; places of the smallest and the largest
    };
    mutable Order order;
    const Order& GetOrder() const
    {
        if (!order.known) FindOrder();
        return order;
    }
    void FindOrder() const;
    void AbscissaeChanged();    // brings limits and statistics up to date

    // The interval that holds x, or, exact, the point at x. false: x is outside or the abscissae are in no order.
    bool Locate(double x, int& i, bool& exact) const;
};

// +1 ascending (or constant), -1 descending, 0 mixed.
int GetArrayDirection(const double* array, int count);

// Sorts values ascending and carries an index array along, which starts as 0, 1, 2 ...
void SortIndex(int count, double* values, short* index = nullptr);
// The same; index then holds the place in the order of every original element.
void SortRanks(int count, double* values, short* index = nullptr);

// Count ascending energies between lower and upper, denser at the low end. shift: laid out from 0.001 and moved.
void BuildEnergyGrid(double* grid, int count, double upper, double lower, bool shift);
