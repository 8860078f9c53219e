#pragma once

// The lowest and the highest value of a scan over two parameters, and where they were met. Of equal values the
// earlier one is kept.
struct MinMaxTracker {
    double minValue = 1e50, minFirst = 0, minWidth = 0;
    int minIndex = -1;    // -1: nothing was offered yet
    double maxValue = -1e50, maxFirst = 0, maxWidth = 0;
    int maxIndex = -1;

    bool SpansDecades() const { return minValue > 0 && maxValue > 25 * minValue; }    // worth a logarithmic scale
    void Reset() { *this = {}; }
    void Update(double value, double first, double width, int index)
    {
        if (value < minValue) minValue = value, minFirst = first, minWidth = width, minIndex = index;
        if (value > maxValue) maxValue = value, maxFirst = first, maxWidth = width, maxIndex = index;
    }
};
