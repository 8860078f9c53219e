#pragma once

#include <string>

// Where the program finds its files. Directories are absolute; userDir and programDir end with a slash, so a name can
// follow directly. File names without a directory belong to the directory of their kind. An empty name: none chosen.

// What the program was started with.
enum class StartMode { Plain = 0, Document, Configuration, Intersections, Traces, Other, LongExtension };

struct PathTable {
    StartMode startMode = StartMode::Plain;
    std::string commandLineFile;

    std::string userDir;                    // the user's own files
    std::string programDir;                 // the executable and the files that came with it
    bool settingsFileMissing = false;       // there was no "kovapp.ini" in the directory in use
    bool workInRoot = false;                // the user's files live in the program directory
    bool programDirWritable = false;
    bool newVersionInstalled = false;       // the user's settings were written by an older version

    std::string wedgeProfileFile = "no attached file!";
    std::string customShapeFile = "no attached file!";
    bool wedgeProfileChosen = false, customShapeChosen = false;    // by the user, when he was asked last
    std::string helpFile, peakSearchHelpFile;
    std::string pictures[11];

    // Directories last used for each kind of file.
    std::string calibrationDir, efficiencyDir;              // calibrations
    std::string excitationDir, crossSectionDir;             // CrossSections
    std::string degraderDir, configDir, optionsDir;
    std::string programBinDir;                              // bin of the program
    std::string userBinDir;                                 // bin of the user: maps and mass files
    std::string filesDir;                                   // documents
    std::string spectraDir;
    std::string fitResultsDir, batchResultsDir, optimisationResultsDir;    // results
    std::string moterDir;                                   // outside ray-tracing program
    std::string lastFileDir;                                // of the last document

    std::string configurationFile = "ZARL/R2600_2016.kcn";  // in configDir
    std::string optionsFile = "R2600_2016.kopt";            // in optionsDir
    std::string massExcessFile = "AME2012.kme";             // in userBinDir
    std::string isomerDatabaseFile = "isomer.dbf";          // in programBinDir
    std::string isotopeMapFile = "table2016.iso";           // in userBinDir
    std::string decayModeListFile = "decay_mode2012.isolist";    // in userBinDir
    std::string ionisationFile, betaHalfLifeFile, alphaHalfLifeFile, branchingRatioFile;    // whole paths
    std::string fissionBarrierFiles[4] = {"fis-barrier-user.dat", "fis-barrier-etfsi.dat", "fis-barrier-Moller08.dat",
                                          "fis-barrier-Moller15.dat"};
    std::string fitNetLog = "KOVA_net.fit", fitMinLog = "KOVA_min.fit";
    std::string batchFile = "batch_file.txt";
    std::string targetWedgeFile = "target_wedge.fit";
    std::string rfOptimisationFile = "RF_optimization.fit";
    std::string transportImportFile = "for001.dat";
    std::string twinsolFile = "twinsol_origin.twnsl";
    std::string catcherFile = "catcher_origin.isol";
    std::string isomerGammaFile = "isomer_gamma_ray.gamma";
    std::string evaporationInitialFile = "no file";
    std::string excitationFunctionFile = "exfunc.kexf";
    std::string monteCarloRayFile = "MC_KOVA.ray";
    std::string foilFile = "empty.foil";
    std::string moterIntersectionFile = ".motsec", moterTraceFile = ".motrace";
    std::string monteCarloIsotopeListFile, monteCarloInputRaysFile;
    std::string massTableConversionFile, radiationCalculatorFile, errorOfMeanFile;
    std::string userDatabaseFile;                           // the user's nuclide database

    std::string configurationShortName, optionsShortName;   // without directory and extension
    std::string commentText = "***";                        // title of the document

    // Addresses behind the choices in Options().
    std::string ManualSite[3], VersionServer[3], DownloadSite[1];
};

PathTable& Paths();

// Fills every directory and whole path of the table from the two directories; names that stand alone stay.
void SetDirectories(PathTable& paths, const std::string& programDir, const std::string& userDir);
