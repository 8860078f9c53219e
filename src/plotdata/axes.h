#pragma once

#include "plotdata/calibration.h"

#include <cmath>
#include <optional>
#include <string>

// The axes of a pane. Whatever a plot holds is a data value; logarithms are taken here and nowhere else.

// From low to high. As limits of a linear x axis, low above high makes one that grows to the left.
struct ValueRange {
    double low = 1e50, high = -1e50;

    void Include(double value);    // skips NoValue, NaN and infinity
    bool IsEmpty() const { return low > high && (low > 1e49 || high < -1e49); }
    bool operator==(const ValueRange&) const = default;
};

enum class Scale { Linear, Log };

struct AxisScale {
    std::string title;    // names the unit
    ValueRange range;
    Scale scale = Scale::Linear;
};

// Room above the curves: 15 % (and the axis reaches down to 1 % of its top), 5 %, none.
enum class Headroom { Wide = 0, Slight = 1, None = 2 };
ValueRange AddHeadroom(ValueRange range, Headroom headroom);

// A copy of the calibration of the detector that an axis shows, and where the original is found again.
struct AxisCalibration {
    enum class Of { Time, Energy, X, Y, TotalEnergy };    // the last one belongs to the experiment, not to a block
    Calibration calibration;
    Of quantity = Of::Energy;
    unsigned block = 0;    // its identity; that of the target for the total energy
};

class PlotAxis {
public:
    PlotAxis(std::string title, ValueRange limits) : title(std::move(title)) { SetHome(limits, Scale::Linear); }

    // The view that Unzoom returns to. Limits that are empty or not finite become 0 and 1.
    void SetHome(ValueRange limits, Scale scale);
    ValueRange GetHome() const { return home; }
    ValueRange GetLimits() const { return limits; }    // of the present view as they were given, ascending
    void SetScale(Scale scale);
    Scale GetScale() const { return log ? Scale::Log : Scale::Linear; }
    bool IsLog() const { return log; }
    bool IsReversed() const { return reversed; }

    // What is drawn, ascending: equal limits are moved apart, and a logarithmic axis has a tenth more at its top.
    double GetLow() const { return log ? std::pow(10., first) : first; }
    double GetHigh() const { return log ? std::pow(10., last) : last; }
    bool Contains(double value) const;

    // Place along the frame, 0 at the left or bottom, 1 at the other end; not limited to that. What has no logarithm
    // lies far beyond the low end.
    double ToFraction(double value) const
    {
        const double share = ((log ? value > 0 ? std::log10(value) : -1e4 : value) - first) / (last - first);
        return reversed ? 1 - share : share;
    }
    double FromFraction(double fraction) const;

    std::string title;
    std::optional<AxisCalibration> calibration;
    bool showChannels = false;    // the numbers are channels of the calibration
    const Calibration* GetChannels() const    // null: the numbers are the values
    {
        return showChannels && calibration ? &calibration->calibration : nullptr;
    }

private:
    friend struct PlotAxes;
    void View(ValueRange range);

    ValueRange home, limits;
    double first = 0, last = 1;    // logarithms on a logarithmic axis
    bool log = false, reversed = false, homeReversed = false;
};

struct PlotAxes {
    PlotAxis x{"X-Axis", {0, 10}}, y{"Y-Axis", {10, 100}};

    void Set(ValueRange xLimits, Scale xScale, ValueRange yLimits, Scale yScale);    // the home view
    bool Contains(double xValue, double yValue) const { return x.Contains(xValue) && y.Contains(yValue); }

    // Between two corners, in fractions of the frame. False, and nothing changes, when there is nothing between them.
    bool Zoom(double x1, double y1, double x2, double y2);
    void ResetZoom();
    void ReverseX() { x.reversed = !x.reversed; }
    void Swap();    // with titles, scales and calibrations; shows the home view
    void ToggleXLog() { x.SetScale(x.IsLog() ? Scale::Linear : Scale::Log); }
    void ToggleYLog() { y.SetScale(y.IsLog() ? Scale::Linear : Scale::Log); }
};
