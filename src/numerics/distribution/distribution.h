#pragma once

#include <complex>
#include <string>
#include <utility>
#include <vector>

#include "numerics/distribution/arraymemory.h"

struct Samples;

using Complex = std::complex<double>;

// How a value between two points is found. The logarithmic flag that goes with it makes the interpolation geometric,
// which keeps the tails of a distribution straight over many decades.
enum InterpolationMethod {
    LinearMethod = 2,
    FourPointMethod = 3,    // two parabolas, blended
    SplineMethod = 4        // natural cubic spline; linear with the logarithmic flag
};

// What FillShape can draw.
enum ShapeCode { GaussShape = 0, CutGaussShape = 1, RectangleShape = 2, PolynomialShape = 3 };

// A sampled function on an even grid: a position, angle, momentum, energy or time distribution, a loss shape, an
// excitation curve. n intervals have n + 1 points, with the indices 0 to n.
//
// The axis may descend (mirror images do); Normalize puts it in ascending order. Mean, width and extremes are kept until
// a value changes. NoValue marks an undefined point for the functions that say so. Nothing here reports an error: an
// empty distribution has mean NoValue and width 0.
class distribution {
public:
    // A negative n takes the program-wide number of points. A range of zero width becomes n steps of 1e-5 around 0.
    distribution(double xmin, double xmax, int n, std::string name = {}, std::string label = {});
    distribution(const distribution& other);
    distribution(distribution&& other) = default;
    distribution& operator=(const distribution& other);
    virtual ~distribution() = default;
    void Assign(const distribution& other) { *this = other; }    // also takes a new number of points

    // ---- points
    double GetBinX(int i) const { return xmin + i * step; }
    double GetValueAt(int i) const { return values[i]; }
    double* GetValues() { return values.data(); }    // after writing: ResetStatistics
    const double* GetValues() const { return values.data(); }
    double GetFirstValue() const { return values[0]; }
    double GetLastValue() const { return values[n]; }
    int GetLastIndex() const { return n; }
    double GetBinWidth() const { return step; }    // negative on a descending axis
    double GetXmin() const { return xmin; }        // abscissa of point 0
    double GetMax() const { return xmax; }         // abscissa of point n, not a value

    // Each of these makes the statistics stale. Where it says so a negative result is stored as 0.
    void SetValueAt(int i, double value) { Change(i, value < 0 ? 0 : value); }    // never negative
    void SetBin(int i, double value) { Change(i, value); }
    void AddAt(int i, double value) { Change(i, values[i] + value); }
    void AddClamped(int i, double value) { SetValueAt(i, values[i] + value); }    // never negative
    void MultiplyAt(int i, double factor) { Change(i, values[i] * factor); }
    void ScaleBin(int i, double factor) { SetValueAt(i, values[i] * factor); }    // never negative

    // ---- names: the unit word and the dimension word of the quantity, "" when there is none
    void SetName(std::string text) { name = std::move(text); }
    void SetLabel(std::string text) { label = std::move(text); }
    const std::string& GetName() const { return name; }
    const std::string& GetLabel() const { return label; }
    std::string GetNameOrDefault() const { return name.empty() ? "unit" : name; }
    std::string GetLabelOrDefault() const { return label.empty() ? "dim" : label; }

    // ---- all values
    void ResetStatistics() const;
    void Clear();
    void SetValues(const double* array);
    void SetValuesToAxis();
    void MultiplyValues(double factor);    // keeps mean and width
    void AddConstant(double constant);
    void ClampNegative();      // a negative point between two positive ones takes their mean, others become 0
    int FillInnerZeros();      // gives zeros inside the populated part a tiny value; how many there were
    void MultiplyBy(const distribution& other, int method, bool log, bool trim);

    // ---- axis
    virtual void ScaleAxis(double factor, bool reorder);    // -1 mirrors; a factor near 0 leaves a narrow peak
    virtual void SetLimits(double x1, double x2);           // the values stay
    virtual void ShiftAxis(double offset);
    virtual void Normalize();                               // ascending axis
    virtual double GetLowEdge() const { return xmin < xmax ? xmin : xmax; }
    virtual double GetHighEdge() const { return xmin < xmax ? xmax : xmin; }
    virtual int GetDirection() const { return (xmin < xmax) - (xmin > xmax); }    // 0: no width
    virtual int GetLowIndex() const { return xmax > xmin ? 0 : n; }
    virtual int GetHighIndex() const { return xmax >= xmin ? n : 0; }
    int IndexOf(double x) const;    // nearest point, 0 to n

    // Points around x. 1: lo and hi enclose it; 0: x is a point, they are its neighbours; -1: outside, -2: no width,
    // -3: not found.
    int FindIndexRange(double x, int& lo, int& hi) const;

    // ---- value at any abscissa, 0 outside the range
    double Value(double x, int method = LinearMethod, bool log = false) const;
    double ValueAtX(double x, int method = LinearMethod, bool log = false) const { return Value(x, method, log); }
    double LinearValue(double x, bool log) const;    // x inside the range
    // Outside the range it goes on along the straight line from the edge point to the middle point.
    double ValueExtrapolated(double x, int method = LinearMethod, bool log = false, bool clamp = false) const;
    // As ValueExtrapolated, or, damped, almost the value at the edge.
    double ValueByMode(bool damped, double x, int method, bool log, bool clamp) const;
    // Spline (order 0, never negative) or its derivatives 1 to 3. With the shortcut equal neighbours make a flat step.
    virtual double SplineValue(double x, int order = 0, bool flatShortcut = false) const;
    virtual void BuildSpline() const;

    // ---- smoothing, between two point indices
    void Smooth(bool log, bool clamp);    // Savitzky-Golay, second order, whole range
    // Only the run of positive points that holds the maximum survives. halfWidth 0: automatic.
    void SmoothSavitzkyGolay(int first, int last, bool log, bool clamp, int halfWidth, int order);
    virtual void SmoothGauss(int first, int last, double width_steps);
    double GetSmoothedValue(int i) const;    // of a point and its neighbours, 1:2:1

    // ---- extremes; a plateau counts at its middle
    int GetMaxIndex() const;
    int GetMinIndex() const;
    double GetMaxValue() const { return values[GetMaxIndex()]; }
    double GetMinValue() const { return values[GetMinIndex()]; }
    double GetMaxPosition() const { return GetBinX(GetMaxIndex()); }
    double GetMinPosition() const { return GetBinX(GetMinIndex()); }
    double GetMaxDefinedValue() const;     // without points of NoValue; -1e50 when none is left
    double GetMinDefinedValue() const;     // 1e50 when none is left
    double GetMinPositiveValue() const;    // 1e50 when there is none
    double GetMaxCachedOrCompute() const;
    double GetMaxCached() const { return GetMaxCachedOrCompute(); }
    double GetRefinedMaxPosition(int k) const;    // centroid over k points around the smoothed maximum
    double GetRefinedMinPosition(int k) const;

    // ---- moments. Computing them removes negative values.
    double ComputeMoments();    // returns the rms width
    double GetMean();
    double GetSigma();
    double GetMaxRaw() const { return maxCache; }
    double GetMeanRaw() const { return mean; }
    double GetSigmaRaw() const { return sigma; }
    double RecomputeMax();
    double RecomputeMean();
    double RecomputeSigma();
    struct Summary {
        double mean, sigma;
        double first, last;    // abscissae of the first and the last positive point
    };
    double GetSummary(Summary& summary);    // returns the mean

    // ---- widths at half maximum. points receives the abscissae of the left half, the maximum and the right half.
    double GetSigmaFromFWHM(double* points = nullptr) const;
    double GetFWHM(double* points = nullptr) const;
    double GetLeftSigmaFromHalfMax() const;
    double GetRightSigmaFromHalfMax() const;
    // Half-maximum points and mean. Two humps, as products of fission and of two-body reactions have, give mean -+ sigma.
    void GetHalfMaxPoints(double& left, double& mean, double& right, bool hasTwoHumps);
    // Where the values reach a level, looked for from the first point (side 0) or the last; NoValue when they never do.
    double FindXAtValue(double level, int side) const;

    // ---- peaks and the populated part
    double GetPeakMean();                                             // drops the wings, returns the mean
    void GetHalfPeakMeans(double& lowMean, double& highMean) const;    // of the two halves of the points
    void GetPositivePartStats(double& fraction, double& mean, double& sigma, double& maxValue, double& maxPosition);
    double GetNonZeroRange(double& lo, double& hi) const;    // of the positive points; returns hi - lo
    void GetSupport(double& lo, double& hi) const;           // where values are above 1e-20 of the maximum
    void GetSupportCopy(int method, bool log);               // keeps that part, on all n + 1 points
    virtual void CropToNonZero();                            // drops the points of 0 at both ends

    // ---- integrals
    double Integral() const;             // Simpson, always positive for positive values
    double IntegralTrapezoid() const;    // negative on a descending axis
    double IntegralBetween(double x1, double x2, bool log = false) const;
    double IntegralBetweenResampled(double x1, double x2, bool log = false) const;
    // Share of the whole that lies between x1 and x2. Piecewise: the whole is the sum of the three parts.
    double IntegralFraction(double x1, double x2, bool log = false, bool piecewise = false) const;
    double GetMeanValue() const;    // integral over width
    double SumValues() const;       // without points of NoValue
    double OverlapFraction(const distribution& other, bool log) const;

    // ---- normalization, returns the divisor (maximum) or the factor (the others)
    double NormalizeToMax(bool keepSmall = false);    // else values below 1e-12 of the maximum become 0
    double NormalizeIntegral(double total);
    double NormalizeSum(double total);

    // ---- other grids and combinations
    void ResampleOntoGrid(const distribution& grid, int method, bool log);    // takes also its names
    // Onto the range between a and b, unless that encloses the present one already.
    void RestrictRange(double a, double b, int method = LinearMethod, bool log = false);
    void CutToWindow(double width, double centre, int method);
    virtual void AddInterpolated(const distribution& other, int method, bool log, bool clamp, bool extrapolate);
    void PointwiseMin(const distribution& a, const distribution& b, int method, bool log);
    void PointwiseMax(const distribution& a, const distribution& b, int method, bool log);
    // Sum on the union of the ranges, without those whose weight is not positive. The weight is the sum of the values
    // of a component (weightMode 0), a factor (1) or its integral (2).
    void SumOf(int count, const distribution* const list[], int method, bool log, const double* weights = nullptr,
               int weightMode = 0);
    // Every point becomes a Gaussian of its own width, or of two, left and right. Arrays of n + 1.
    void FoldVariableGauss(const double* leftWidths, const double* rightWidths, bool narrow);
    // The populated range of another one. Returns its integral (normalize) or 1; 0 when nothing is there.
    double CopyNonZeroPart(const distribution& source, bool normalize, int method, bool log);

    // ---- convolution: the distribution of a sum of independent quantities, on this one's points, with maximum 1.
    // Null entries are skipped. Components much narrower than the widest only shift the result. They keep their
    // place, but their axes end up ascending. mode 0: values below 1e-12 become 0, 1: they stay, 2: tails first.
    void ConvolveList(int count, distribution* const list[], int method, bool log, int mode);    // by Fourier transform
    void ConvolvePair(distribution* const pair[2], int method, bool log, int mode);              // by direct summation
    void ForwardSpectrum(Complex* spectrum) const;                // n entries; n a power of two
    void InverseSpectrum(Complex* spectrum, int factorCount);     // the product of this many spectra
    void AddGeometricTails();    // empty points beside populated ones fall off by factors of 3

    // ---- standard shapes with maximum 1. lo and hi are offsets from the centre, x1 and x2 abscissae.
    void FillGauss(double lo, double hi, double mean, double sigma);
    void FillGaussRange(double x1, double x2, double centre, double sigma);
    struct GaussRange {
        double centre, sigma, low, high;
    };
    void FillGaussRangeFrom(const GaussRange& range, bool clamp);    // clamp: a negative low becomes 0
    void FillAsymGauss(double x1, double x2, double centre, double leftSigma, double rightSigma);
    // normalize: both halves get the area 1/4 instead of the height 1
    void FillAsymGaussNormalized(double lo, double hi, double centre, double leftSigma, double rightSigma,
                                 bool normalize);
    void FillRectangleSharp(double width, double centre);
    void FillRectangle(double width, double centre, bool smooth = true);
    void FillRectangleGauss(double width, double centre, double sigma);    // rectangle folded with a Gaussian
    void FillTwoRectangles(double a1, double a2, double b1, double b2);    // b - a of two evenly spread quantities
    void FillRamp(double x1, double y1, double x2, double y2);
    void FillUnitRamp(double a, double b, bool rising);
    void FillPolynomialShape(double a, double b);
    void FillShape(int shape, double centre, double width);    // ShapeCode; width: sigma or half width

    // One line in "distrib.txt" of the user's folder while the dump switch of the preferences is on.
    void DebugDump(const std::string& title) const;
    static bool DebugDumpIsOpen();

protected:
    double xmin, xmax, step;
    int n;
    mutable double mean = -777, sigma = 0, maxCache = -1e50, minCache = 1e50;
    Array<double> values;
    std::string name, label;
    mutable Array<double> spline2nd;
    mutable bool splineValid = false;

    void Copy(const distribution& other);
    void SetAxis(double first, double last);
    std::pair<int, int> FindPopulatedPart() const;    // first and last point that is not 0; the same one for none
    // Every new even grid calls this, so that free abscissae can follow it.
    virtual void FollowGrid() {}

private:
    void Change(int i, double value)
    {
        values[i] = value;
        ResetStatistics();
    }
    double CentroidOfMaximum(int k) const;    // over k points on both sides
    double ScaleTo(double total, double present);
    void StretchOver(double lo, double hi, int method, bool log);    // all points onto a part of the range
    void Convolve(int count, distribution* const list[], int method, bool log, int mode, bool pairwise);
    void KeepPopulatedPart(int method, bool log);
    void AddShifted(const Samples& a, Samples b, double lo, double gridStep, int method, bool log, double* sum) const;
};

inline void distribution::ResetStatistics() const
{
    splineValid = false;
    mean = -777;
    sigma = 0;
    maxCache = -1e50;
    minCache = 1e50;
}

// Parabola through y0, y1, y2 at the offsets -1, 0, +1.
inline double Interpolate3Point(double t, double y0, double y1, double y2)
{
    return (t - 1) * t / 2 * y0 + (1 - t * t) * y1 + (t + 1) * t / 2 * y2;
}

void ReverseDoubleArray(int count, double* array);
