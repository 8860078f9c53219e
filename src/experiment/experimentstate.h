#pragma once

#include "nucdata/reglage.h"
#include "plotdata/calibration.h"

#include <string>

struct OptionRecord;

// The experiment as a whole: options, beam, target, line, results. Its parts belong to the folders of their subjects
// (Options(), Projectile(), Blocks(), CalculatedNuclei(), ...); here they are built, saved and freed together.
//
//     CreateDefaultSetup();             a fresh experiment, whatever was there before
//     ReadDocumentFile(user, ...);      or one from a file (document.h)

constexpr const char* UnnamedFile = "???";    // of a document that was saved without such a file

// What belongs to the experiment and to no other folder.
struct ExperimentState {
    Celement highest, lowest;                 // corners of the area calculated last
    Calibration tkeCalibration{"MeV"};        // of the detector of total kinetic energies
    std::string configurationName;            // current files, relative to their folders, or UnnamedFile
    std::string optionsName;
    bool isModified = false;                  // since the last load or save
    bool isOldFormat = false;                 // read from a file of an earlier form
};
ExperimentState& Experiment();

void CreateDefaultSetup();
// Beam, target, fragment, gates and results as a new experiment has them, and no spectrometer. The settings stay.
void ResetExperiment();
// Saves the current options and empties everything. Returns "" or why the options could not be saved.
std::string FreeGlobalSetup();

// Target and stripper alone, as a new experiment has them.
void ResetLine();

// Intervals of all distributions along the line.
void SetDistributionPoints(int points);
bool FollowDistributionPoints();    // the number that the options give with or without charge states; true: another one

// Files may hold codes of models that do not exist or do not go together.
void RepairModelCodes(OptionRecord& options);
