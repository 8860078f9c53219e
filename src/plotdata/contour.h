#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

struct cPoint {
    double x, y;
    bool operator==(const cPoint&) const = default;
};

// What lies inside a gate. Widths are standard deviations.
struct ContourStatistics {
    double area = 0;    // of a density: the sum times the size of a bin
    double sum = 0;
    double maximum = 0, xOfMaximum = 0, yOfMaximum = 0;
    double meanX = 0, meanY = 0, widthX = 0, widthY = 0, momentXY = 0;
};

// A polygon gate on a two-dimensional plot, in the values of its axes.
class Contour {
public:
    static constexpr int MostPoints = 99;

    static Contour Rectangle(double x1, double y1, double x2, double y2);    // closed
    void AddPoint(double x, double y);                                       // a full one takes no more
    int GetCount() const { return static_cast<int>(points.size()); }
    const std::vector<cPoint>& GetPoints() const { return points; }
    void SwapAxes();
    void MovePoints(const std::function<cPoint(cPoint)>& move);

    // The boundary is inside. An open gate counts as closed.
    bool IsInside(double x, double y) const;

    // ".contour" files: comment lines that begin with "!", then a point in each line. Both give the gate its name.
    // Nothing for a file that cannot be read or holds no point.
    static std::optional<Contour> Read(const std::string& path, std::string* comment = nullptr);
    bool Write(const std::string& path, const std::optional<std::string>& comment = {});
    const std::string& GetName() const { return name; }    // "" while it is in no file
    void SetName(std::string file) { name = std::move(file); }

    bool closed = false;
    ContourStatistics statistics;    // TMyPlot::ComputeContourStats fills them

private:
    std::vector<cPoint> points;
    std::string name;
};
