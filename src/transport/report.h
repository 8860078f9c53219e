#pragma once

#include <string>

struct RunMonitor;

// The report "Calculation results": the set-up, its blocks, and tables of all calculated nuclei.

struct ReportTitle {
    std::string file, configuration, options, title;    // of the document
};

enum class ReportPart { All = 0, Distributions = 1, Ellipses = 2, BlocksOnly = 3 };

// Sorts the calculated nuclei first.
std::string MakeResultsReport(const ReportTitle& title, ReportPart part, RunMonitor* monitor = nullptr);
// Into a file, whose old content stays until the new one is complete. An empty text, or why it could not be written.
std::string WriteResultsReport(const std::string& path, const ReportTitle& title, ReportPart part,
                               RunMonitor* monitor = nullptr);

// Decimals with which a percentage, or a value in a column of the given width, is printed.
int PercentDecimals(double percent);
int FitDecimals(double value, int width);
