#pragma once

#include <string>

struct EvaporationSettings;

// Lines under plots that say what was calculated. "$" and "~" enclose raised and lowered parts.

enum class CaptionLine { SetUp = 0, Acceptance = 1 };
// Beam and target, with details also stripper, setting fragment and blocks; or momentum acceptance and wedges, with
// details also the rigidities.
std::string GetSettingsCaption(CaptionLine line, bool details);
std::string GetConfigurationLetters();    // a letter for each block up to the first Faraday cup: "DDWDD"

// Excitation energy of the prefragment by method 0 to 3, or with method 7 how the evaporation is calculated.
std::string GetExcitationMethodText(int method, const EvaporationSettings& settings, bool extended);

// Excitation energies (MeV) and cross section (mb) of the fusion; negative ones are taken from the target.
std::string GetFusionText(double lowest_MeV = -1, double highest_MeV = -1, double crossSection_mb = -1);
