#pragma once

#include "plotdata/contents/peakmap.h"

#include <optional>
#include <string>
#include <vector>

// What a density is a density of: three quantities, the one deposited and those of the x and the y axis.
struct SubclassLegendMode29 {
    std::string name, unit;
};
struct ClassLegendMode29 {
    enum Mode { PerX = 0, PerY = 1, PerBoth = 2 };
    SubclassLegendMode29 deposit, x, y;
    Mode mode = PerBoth;

    std::string MakeTitle() const;    // "dd( E [MeV] ) / d( Z [mm] ) / d( X [mm] ) "
};

struct GridLabel {
    double x, y;
    std::string text;
};

// A line of the boxes beside the frame of a run.
struct RateLine {
    std::string text;
    Colour colour = PlotColour::Black;
    int box = 0;    // 1: in a second box, below the first
};

// Two-dimensional spectra and Monte Carlo runs: even bins, column 0 at the lowest x and row 0 at the lowest y.
class CountGrid {
public:
    enum class Holds {
        Spectrum,    // SpectrumLevels of the colour scale; the sum in the window is shown
        Events,      // 15 whole-number levels that follow the largest count
        Density      // per unit of x and of y, on the 17 levels of the colour scale: see FitColourScale
    };
    static constexpr int SpectrumLevels = 15;
    CountGrid() = default;
    // The ranges are the outer edges of the first and the last bins.
    CountGrid(Holds holds, int columns, ValueRange x, int rows, ValueRange y) : holds(holds) { Reset(columns, x, rows, y); }
    void Reset(int columns, ValueRange x, int rows, ValueRange y);    // other bins, all empty

    int GetColumns() const { return columns; }
    int GetRows() const { return rows; }
    ValueRange GetXRange() const { return xRange; }
    ValueRange GetYRange() const { return yRange; }
    double GetBinWidth() const { return 1 / columnsPerX; }
    double GetBinHeight() const { return 1 / rowsPerY; }
    double GetX(int column) const { return xRange.low + (column + 0.5) / columnsPerX; }    // centres
    double GetY(int row) const { return yRange.low + (row + 0.5) / rowsPerY; }
    int FindColumn(double x) const { return Find((x - xRange.low) * columnsPerX, columns); }    // -1: outside
    int FindRow(double y) const { return Find((y - yRange.low) * rowsPerY, rows); }

    double& At(int column, int row) { return bins[size_t(row) * columns + column]; }
    double GetContent(int column, int row) const { return factor * bins[size_t(row) * columns + column]; }
    const double* GetRow(int row) const { return bins.data() + size_t(row) * columns; }    // without the factor
    // An event, by its two values in the order of the plot as it was made. False: outside.
    bool Add(double first, double second, double weight = 1)
    {
        const int column = FindColumn(swapped ? second : first), row = FindRow(swapped ? first : second);
        if (column < 0 || row < 0) return false;
        At(column, row) += weight;
        return true;
    }
    template <class F> void ForEachBin(F&& f) const    // f(x, y, content), for those that hold something
    {
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
                if (const double content = GetContent(column, row); content != 0) f(GetX(column), GetY(row), content);
    }

    std::vector<double> GetLevels() const;
    void FitColourScale();    // to the contents of a density

    void ToggleColour() { colours.colour = !colours.colour; }
    void ToggleLogScale(PlotAxes& axes) { holds == Holds::Events ? axes.ToggleYLog() : colours.ToggleLog(); }
    void SwapAxes();    // bins, labels, peaks and legend go along

    Holds holds = Holds::Events;
    double factor = 1;       // content = factor x bin: a run keeps sums, and divides here by its rays
    double rays = 0;         // those of all runs
    bool swapped = false;    // the first value of an event is y
    ColourScale colours;
    std::vector<GridLabel> labels;
    bool identification = true;                 // the labels are shown
    std::optional<PeakMap> peaks;               // that a cloud is drawn from: they give names and readout
    std::optional<ClassLegendMode29> legend;    // of a density: the title of a pane that has none
    std::vector<RateLine> rates;                // painted beside the frame

private:
    static int Find(double place, int count) { return place >= 0 && place < count ? static_cast<int>(place) : -1; }

    int columns = 0, rows = 0;
    ValueRange xRange{0, 1}, yRange{0, 1};
    double columnsPerX = 1, rowsPerY = 1;
    std::vector<double> bins;
};

// Where the events of a Monte Carlo plot come from; one for each kind of run.
struct EventSource {
    virtual ~EventSource() = default;
    virtual bool Run(int rays, CountGrid& grid) = 0;       // false: there are no more
    virtual void Restart() = 0;                            // all counters, when the grid is emptied
    virtual std::vector<RateLine> GetRates() const = 0;    // the box beside the frame
    virtual void Stop() {}                                 // the run pauses; it may go on later
};
