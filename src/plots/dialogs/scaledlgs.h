#pragma once

#include "plotdata/plot.h"
#include "ui/dialog.h"

// Chooses one of several panes, from a list or by a button that stands where the pane does.
class TChoicePlotDlg : public Dialog {
public:
    enum { Pane = 18715, FirstButton = 18731 };
    static constexpr size_t MostPanes = 6;
    TChoicePlotDlg(Host host, const Plot& plot, int& pane);

protected:
    TChoicePlotDlg(Host host, const std::string& title) : Dialog(host, title) {}
    QList<Row> PaneRows(const Plot& plot, std::function<void()> pressed);    // a button has chosen its pane by then
};

// The limits of the chosen pane become its home view.
class TSetAxisDlg : public TChoicePlotDlg {
public:
    enum { XMin = 18711, XMax, YMin, YMax, XTitle = 18721, YTitle };
    TSetAxisDlg(Host host, Plot& plot);

private:
    void ShowLimits();
    double ReadLimit(int id) const;

    Plot& plot;
    double limits[4] = {};
    std::string shown[4];
};

class TPlotLinLogDlg : public Dialog {
public:
    enum { XLog = 7903, XLinear, YLog, YLinear };
    TPlotLinLogDlg(Host host, Scale& x, Scale& y);
};

// The colour levels, in equal steps or in equal ratios.
class TZscaleLinDlg : public Dialog {
public:
    enum { Minimum = 12076, Step };
    TZscaleLinDlg(Host host, double& minimum, double& step, const std::string& unit);
};

class TZscaleDlg : public Dialog {
public:
    enum { Threshold = 12063, Step };
    TZscaleDlg(Host host, double& threshold, double& step_decades, const std::string& unit);
};
