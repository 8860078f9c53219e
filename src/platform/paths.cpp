/*
 * Keeps the one path table and derives its directories and whole paths from two roots by plain
 * concatenation. Without the closing slash on a root, "/a" would give "/abin".
 */
#include "platform/paths.h"

PathTable& Paths()
{
    static PathTable paths;
    return paths;
}

// A second call overwrites directories chosen since the first; nothing on disk is checked or
// created.
void SetDirectories(PathTable& paths, const std::string& programDir, const std::string& userDir)
{
    paths.programDir = programDir;
    paths.userDir = userDir;
    paths.helpFile = programDir + "Kova.hlp";
    paths.peakSearchHelpFile = programDir + "Bi.hlp";

    const char* const pictures[] = {"kova.bmp", "m5678.bmp", "r2600.bmp",        "RIPS.bmp",    "mars.bmp", "frs.bmp",
                                    "ribf.bmp", "GraphTwinsol.bmp", "levels4.bmp", "ed.bmp", "FitConstraints.bmp"};
    // The bound must match both the list above and the size of PathTable::pictures.
    for (int i = 0; i < 11; ++i) {
        paths.pictures[i] = programDir + "bin/" + pictures[i];
    }

    // Kinds that share a directory get separate copies, so one can change alone. Unlike the roots,
    // these end without a slash: "/u/" gives "/u/calibrations".
    paths.calibrationDir = paths.efficiencyDir = userDir + "calibrations";
    paths.excitationDir = paths.crossSectionDir = userDir + "CrossSections";
    paths.degraderDir = userDir + "degrader";
    paths.configDir = userDir + "config";
    paths.optionsDir = userDir + "options";
    paths.programBinDir = programDir + "bin";
    paths.userBinDir = userDir + "bin";
    paths.filesDir = userDir + "files";
    paths.spectraDir = userDir + "spectra";
    paths.fitResultsDir = paths.batchResultsDir = paths.optimisationResultsDir = userDir + "results";
    paths.moterDir = userDir + "files/MOTER";

    paths.ionisationFile = programDir + "bin/ionization.csv";
    paths.betaHalfLifeFile = programDir + "bin/beta_halflives.ltime";
    paths.alphaHalfLifeFile = programDir + "bin/alpha_halflives.ltime";
    paths.branchingRatioFile = programDir + "bin/branching_ratio.lbase";
}
