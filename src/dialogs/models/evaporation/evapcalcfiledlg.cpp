/*
 * Lets the user pick the file of excited nuclei for the evaporation calculator and shows what was
 * read from it. The path is stored relative to the cross section directory, and GetInitialSetPath
 * makes it absolute again for reading, viewing and plotting. The constructor and a new choice both
 * end in ReadStatistics, which refills the caller's statistics and sets the labels and buttons.
 */
#include "dialogs/models/evaporation/evapcalcfiledlg.h"

#include "dialogs/models/crosssections/plotcsfile.h"
#include "dialogs/models/modeldialog.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "ui/windowtools.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

bool& RenameEvaporationOutput()
{
    static bool rename = false;
    return rename;
}

std::string GetInitialSetPath() { return AbsolutePath(Paths().evaporationInitialFile, Paths().crossSectionDir); }

// A file of another kind has a problem in every line.
static std::string ShortenProblems(const std::string& problems)
{
    constexpr int most = 4;
    std::string text;
    LineReader lines(problems);
    // The loop runs on past the fourth line because the count of all lines is needed: ten problems
    // give four lines and "... and 6 more".
    while (lines.Next())
        if (lines.number <= most) text += lines.line + "\n";
    if (lines.number > most) AppendFormat(text, "... and %d more", lines.number - most);
    return Trim(text);
}

TEvapCalcFileDlg::TEvapCalcFileDlg(Host host, InitialSetStatistics& statistics)
    : Dialog(host, "File with initial settings for the Evaporation calculator  (CSEV)"), statistics(statistics)
{
    Tint(this, {195, 195, 200}, {40, 0, 0});

    Arrange({{Beside({Button(Browse, "Browse", "open"), Button(View, "View", "text"), Label(FileName)})},
             {Label(Problem)},
             {Group("Statistics of the initial set",
                    {{"Number of initial excitied nuclei =", Label(Count)},
                     {"Sum of CS =", Beside({Label(Sum), "mb"})},
                     {Beside({Button(Plot2D, "2D-Plot of initial CS of excited nuclei", "plot2d")})}})},
             {Group("Format of the file",
                    {{"Z", "N", "CS value\nmb", "CS error\nmb", "Ex.En.Shape", "Lower\nMeV", "Upper\nMeV"},
                     {"Comment lines begin with \"!\". Separators: blank, tab or comma.\n"
                      "Shapes: 0 Gaussian, 1 rectangle, 2 up-left triangle, 3 up-right triangle.\n"
                      "For the Gaussian the bounds give the FWHM.\n"
                      "The error column is not used by the calculator."}})},
             {SettingBox(Rename, "Automatically rename output files", RenameEvaporationOutput())}});
    SetText(Ok, "Calculate");
    SetText(Cancel, "Quit");
    On(Browse, &TEvapCalcFileDlg::CmBrowse);
    On(View, [this] { ShowTextFile(Here(), GetInitialSetPath()); });
    On(Plot2D, [this] { PlotInitialSet(Here(), GetInitialSetPath(), CSfileMode::CrossSections, ProjectileMark::On); });
    // Comes last because it writes to labels and buttons that Arrange has just been given.
    ReadStatistics();
}

void TEvapCalcFileDlg::ReadStatistics()
{
    const std::string path = GetInitialSetPath();
    std::string problems;
    // This overwrites the caller's object on each reading, so it holds the last file chosen even
    // after "Quit".
    statistics = InitialSetStatistics(ReadInitialSet(path, problems));
    fileRead = ReadWholeFile(path).has_value();
    // Problems are shown only when the path differs from the built-in default, so nobody is told
    // of faults in a file they did not choose.
    const bool chosen = Paths().evaporationInitialFile != PathTable().evaporationInitialFile;

    // Only a file that cannot be read blocks the calculation; one with faulty lines does not.
    for (int id : {int(Ok), int(View), int(Plot2D)}) Enable(id, fileRead);
    SetText(FileName, fileRead ? ExtractFileName(path, true) : " ");
    SetText(Count, std::to_string(statistics.count));
    SetNumber(Sum, "%.4g", statistics.sum_mb);
    SetText(Problem, chosen ? ShortenProblems(problems) : "");
    Show(Problem, !Text(Problem).empty());
}

void TEvapCalcFileDlg::CmBrowse()
{
    const std::string& directory = Paths().crossSectionDir;
    const std::string chosen =
        user.OpenName("EvapCS files (*.csev)|*.csev", fileRead ? GetInitialSetPath() : directory);
    if (chosen.empty()) return;
    // Must be relative to the same directory that GetInitialSetPath uses, or the file would not be
    // found again.
    Paths().evaporationInitialFile = RelativePath(chosen, directory);
    ReadStatistics();
}
