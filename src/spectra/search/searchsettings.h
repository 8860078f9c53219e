#pragma once

#include <string>

struct SpectrumAxis;

// Where peaks are looked for along one axis, and how wide they are expected; in the units of the axis.
struct SearchWindow {
    static constexpr double Open = 10000;    // a limit that nobody has set
    double min = -Open, max = Open;
    double sigma = 10;
    double channel = 1;    // width of the channels for which that was given

    void ClampTo(const SpectrumAxis& axis);
    void KeepChannels(const SpectrumAxis& axis);    // of another spectrum: peaks are as many of them wide as before
};

// The settings of the peak search, kept in "bi.ini", there with widths in channels. A line is a row of the spectrum.
struct PeakSearchSettings {
    SearchWindow x, y;
    int minbipeak = 4;        // a two-dimensional peak has more lines than this
    int bi_step = 2;          // largest distance between two of them
    int stepave = 3;          // half width of the smoothing, points
    double level = 10;        // least area of a reported peak
    double siglevel = 0.3;    // least ratio between its widths and the mean ones, either way
    double sigave = 0.8;      // sigma of the smoothing, points
    double piklev = 0.01;     // fraction of its height at which a peak ends
    double coefsi = 2.3;      // half width over which the slope is taken, in expected sigmas
    bool subtractBackground = false;
    int nextRunNumber = 100;    // of GANIL files

    static std::string GetPath();
    static PeakSearchSettings Read();    // the windows begin open
    bool Write() const;
};

// Three decimals, and more for a value that has them.
std::string SettingText(double value);
