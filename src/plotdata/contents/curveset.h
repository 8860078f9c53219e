#pragma once

#include "plotdata/axes.h"

#include <string>
#include <vector>

class distribution;

struct Curve {
    explicit Curve(std::string legend) : legend(std::move(legend)) {}
    // A distribution2 keeps its abscissae. One with the label "Reglage" is the setting fragment.
    Curve(const distribution& source, std::string legend, double weight = 1);

    void Add(double xValue, double yValue)    // y may be negative; NoValue breaks the line
    {
        x.push_back(xValue);
        y.push_back(yValue);
    }

    int GetCount() const { return static_cast<int>(x.size()); }
    bool HasPoint(int i) const;    // with two numbers
    bool IsShown() const { return visible && weight > 0; }

    std::vector<double> x, y, xError, yError;    // errors: empty, or one for each point
    std::string legend;
    double weight = 1;                           // multiplies y, never the errors
    bool settingFragment = false;                // a heavy red line
    bool visible = true;
};

// What the curves span, with their weights; for a logarithmic axis only the positive values count.
ValueRange GetXRange(const std::vector<Curve>& curves, Scale scale = Scale::Linear);
ValueRange GetYRange(const std::vector<Curve>& curves, Scale scale = Scale::Linear);

enum class Legend { AtPeaks = 0, Box = 1, None = 2 };
enum class CurveMethod { Line = 0, TwoPoints, ThreePoints, Spline, HorizontalSteps, VerticalSteps, NoLine };

struct CurveStyle {
    Legend legend = Legend::Box;
    bool colour = true;
    CurveMethod method = {};
    bool symbols = false;
};

// How well the curves meet measured points: those of this plot, and all. Shown once the second count is not 0.
struct chi2_box {
    std::string text;
    int count = 0, countAll = 0;
    double chi2 = 0, chi2All = 0, lod = 0, lodAll = 0;
};

// Curves and one-dimensional spectra.
struct CurveSet {
    void AddCurves(std::vector<Curve> more);    // leaves out those without a positive weight
    void SetChi2Box(std::string text, int count, int countAll, double chi2, double chi2All, double lod, double lodAll)
    {
        chi2Box = {std::move(text), count, countAll, chi2, chi2All, lod, lodAll};
    }
    void CycleLegend() { style.legend = Legend((int(style.legend) + 1) % 3); }
    void ToggleColour() { style.colour = !style.colour; }
    void ToggleLogScale(PlotAxes& axes) { axes.ToggleYLog(); }
    void SwapAxes();

    std::vector<Curve> curves;
    CurveStyle style;
    bool errors = true;          // error bars, where a curve has them
    bool methodFixed = false;    // the user cannot choose another method
    bool spectrum = false;       // its table holds the channels themselves, whatever the method
    chi2_box chi2Box;
};
